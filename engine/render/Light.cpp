#include "engine/render/Light.h"

#include "engine/render/RenderList.h"

void Light::Enabled() { RenderList::lights.push_back(this); }
void Light::Disabled() { std::erase(RenderList::lights, this); }
