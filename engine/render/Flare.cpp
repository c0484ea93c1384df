#include "engine/render/Flare.h"

#include "engine/render/RenderList.h"

Flare::~Flare() { RenderList::Remove(RenderList::flares, this); }
void Flare::Enabled() { RenderList::Add(RenderList::flares, this); }
void Flare::Disabled() { RenderList::Remove(RenderList::flares, this); }
