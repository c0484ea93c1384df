#include "engine/render/Decal.h"

#include "engine/render/RenderList.h"

void Decal::Enabled() { RenderList::decals.push_back(this); }
void Decal::Disabled() { std::erase(RenderList::decals, this); }
