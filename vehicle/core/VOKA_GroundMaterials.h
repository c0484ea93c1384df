#pragma once
#include "engine/core/Fields.h"
#include "engine/core/Object.h"
#include <vector>

class Clip;
class Node;
class SurfaceMaterial;
class VOKA_Skidmarks;

// Grip, sound, particles and marks of every ground surface.
class VOKA_GroundMaterials : public Asset {
public:
    struct GroundMaterialFrictions {
        Ref<SurfaceMaterial> groundMaterial; // the surface this entry is for
        float forwardStiffness = 1, sidewaysStiffness = 1;
        float slip = 0.25f;           // above it the tyre skids: marks, sound, particles
        float damp = 1;               // wheel damping rate
        float volume = 1;             // of the skid sound at full slip
        float volumeSlipRange = 0.4f; // slip over which the skid sound fades in
        Ref<Node> groundParticles;    // template
        Ref<Clip> groundSound;
        Ref<VOKA_Skidmarks> skidmark; // template

        FIELDS(void, groundMaterial, forwardStiffness, sidewaysStiffness, slip, damp, volume, volumeSlipRange,
               groundParticles, groundSound, skidmark)
    };

    struct TerrainFrictions {
        struct SplatmapIndexes {
            int index = 0; // of frictions

            FIELDS(void, index)
        };
        Ref<SurfaceMaterial> groundMaterial;          // of the terrain's collider
        std::vector<SplatmapIndexes> splatmapIndexes; // one for each texture layer

        FIELDS(void, groundMaterial, splatmapIndexes)
    };

    std::vector<GroundMaterialFrictions> frictions; // entry 0 is the ground where nothing else fits
    std::vector<TerrainFrictions> terrainFrictions;

    static Ref<VOKA_GroundMaterials> Instance(); // the authored asset, or none
    void CheckWheelPrefabsForMissingScript();    // authoring: ground particles carry a VOKA_WheelSlipParticles

    FIELDS(Asset, frictions, terrainFrictions)
};
