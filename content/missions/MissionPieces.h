#pragma once
// What missions are made of in every place: the sign where one starts, gates and cones.
#include "engine/core/Node.h"

class ATARV_Mission;
class HiddenThings;
class TARV_MissionObjective_Race_Finisher_MP;

void OfferMissionPieces(); // the templates that the game makes by itself: a sign's panel, the arrow

struct MissionSign {
    const char *name, *text;
};
Ref<Node> AddMissionSign(Vec3 onTheGround, const MissionSign&, Ref<ATARV_Mission>, Ref<Node> parent);
void AddLightRing(Ref<Node> place, float radius, float height, Colour); // marks a zone
void AddGate(Vec3 onTheRoad, float yaw, float half, Ref<Node> mission); // half: m from its middle to each post
Ref<TARV_MissionObjective_Race_Finisher_MP> AddFinishLine(Vec3 onTheRoad, float yaw, Ref<Node> race);
void AddTrailCone(Vec3 onTheRoad, float yaw, Ref<Node> mission, Ref<HiddenThings>);
