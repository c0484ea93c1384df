#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <vector>

class Renderer;

// Small things that nobody sees from afar: drawn only near the camera. One component holds a whole list.
class DrawDistance : public Component {
public:
    float distance = 120; // m
    std::vector<Ref<Renderer>> things;

    void Frame() override;

    FIELDS(Component, distance, things)

private:
    size_t next = 0; // looked at next: each gets its turn every 16 frames
};
