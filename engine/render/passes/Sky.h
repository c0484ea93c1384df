#pragma once
#include "engine/core/Object.h"
#include <cstdint>

class Pen;
class Texture;

// Drawn behind all solid things; paint and glass mirror its clouds.
class Sky {
public:
    explicit Sky(Pen&);
    ~Sky();
    uint32_t Noise() const; // the picture of clouds, roofs and frayed edges
    void Draw();

private:
    Pen& pen;
    Ref<Texture> noise;
};
