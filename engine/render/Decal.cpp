#include "engine/render/Decal.h"

#include "engine/render/RenderList.h"

Decal::~Decal() { RenderList::Remove(RenderList::decals, this); }
void Decal::Enabled() { RenderList::Add(RenderList::decals, this); }
void Decal::Disabled() { RenderList::Remove(RenderList::decals, this); }
