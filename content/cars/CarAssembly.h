#pragma once
#include "engine/core/Node.h"

struct CarData;
class VOKA_CarController;

// The wheels as they are seen, in the order front left, front right, rear left, rear right.
struct CarWheels {
    Ref<Node> models[4];
};

// Puts all modules of a vehicle below the root: drive, steering, aids, addons, sound.
Ref<VOKA_CarController> AssembleCar(Node& root, const CarData& car, const CarWheels& wheels);

template<class T> Ref<T> Module(Node& parent, const char* name) { return NewNode(name, &parent)->Add<T>(); }
