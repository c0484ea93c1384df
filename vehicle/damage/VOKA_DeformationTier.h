#pragma once

// How much a vehicle's soft body may cost.
enum class VOKA_DeformationTier {
    Full,
    Softened, // steps, but its normals follow only when it comes to rest
    Legacy,   // does not step: the damage module dents the meshes itself
    Dormant,  // holds no memory
};
