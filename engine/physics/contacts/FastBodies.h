#pragma once
struct BodyCore;

// Holds a small thing that falls or flies fast where it went into the road or a wall: in one step it would be past it.
void StopAtSurface(BodyCore&, float dt);

