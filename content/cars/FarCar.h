#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <vector>

class Model;
class Renderer;

// Shows a car of many parts as one mesh of few triangles while it is far from the camera. Sits on the car's root.
class FarCar : public Component {
public:
    float distance = 64; // m
    Ref<Model> plain;

    void Started() override;
    void Frame() override;

    FIELDS(Component, distance, plain)

private:
    void Show(bool far);

    std::vector<Ref<Renderer>> hidden;
    bool isFar = false;
};

void AddFarCar(Node& root); // once all parts are there
