#pragma once
#include "game/core/ATARV_Vehicle.h"
#include <vector>

class Source;
class TARV_Player;
class VOKA_PoliceLights;

// A police car: looks for wanted players, chases and arrests them.
class TARV_AI_Cop : public ATARV_Vehicle {
public:
    std::vector<Ref<TARV_Player>> targetsInZone; // in range at the last look
    float detectorRadius = 100;                  // m
    Ref<TARV_Player> targetChase;
    Ref<VOKA_PoliceLights> policeSiren;
    Ref<Source> sirenAudio;

    bool InPursue() const { return bool(targetChase); }

    FIELDS(ATARV_Vehicle, detectorRadius, policeSiren, sirenAudio)
};
