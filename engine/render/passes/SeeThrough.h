#pragma once

// Drawn after the solid things, far ones first: a model's part, or what a renderer has painted.
struct SeeThrough {
    float distance; // m from the camera
    int call = -1;  // of Surfaces; else batches of Stream
    int first = 0, end = 0;
};
