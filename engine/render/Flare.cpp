#include "engine/render/Flare.h"

#include "engine/render/RenderList.h"

void Flare::Enabled() { RenderList::flares.push_back(this); }
void Flare::Disabled() { std::erase(RenderList::flares, this); }
