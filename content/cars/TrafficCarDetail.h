#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <vector>

class Renderer;

// Draws a traffic car no better than it can be seen: its parts when near, one coarse mesh further on, nothing behind
// houses.
class TrafficCarDetail : public Component {
public:
    std::vector<Ref<Renderer>> near;
    Ref<Renderer> far; // none: the near ones always

    void Started() override;

    FIELDS(Component, near, far)
};
