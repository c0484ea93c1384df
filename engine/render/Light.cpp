#include "engine/render/Light.h"

#include "engine/render/RenderList.h"

Light::~Light() { RenderList::Remove(RenderList::lights, this); }
void Light::Enabled() { RenderList::Add(RenderList::lights, this); }
void Light::Disabled() { RenderList::Remove(RenderList::lights, this); }
