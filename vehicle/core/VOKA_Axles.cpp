#include "vehicle/core/VOKA_Axles.h"
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_Axle.h"

std::vector<Ref<VOKA_Axle>>& VOKA_Axles::Axles()
{
    if (_axles.empty()) node->EachInTree<VOKA_Axle>(Which::All, [this](VOKA_Axle& axle) { _axles.push_back(&axle); });
    return _axles;
}

void VOKA_Axles::SetDefaults()
{
    if (node->InTree<VOKA_Axle>(Which::All)) return;
    const Ref<VOKA_Axle> front = NewNode("VOKA_Axle_Front", node)->Add<VOKA_Axle>();
    front->isSteer = front->isBrake = true;
    const Ref<VOKA_Axle> rear = NewNode("VOKA_Axle_Rear", node)->Add<VOKA_Axle>();
    rear->isBrake = rear->isHandbrake = true;
    rear->brakeMultiplier = 0.65f;
}
