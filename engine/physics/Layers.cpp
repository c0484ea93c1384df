#include "engine/physics/Layers.h"
#include "engine/core/Frame.h"
#include "engine/physics/BodyCore.h"
#include "engine/physics/ColliderCore.h"
#include "engine/physics/PhysicsWorld.h"

namespace {
LayerMask layersTogether[32];
void ResetLayers()
{
    for (LayerMask& mask : layersTogether) mask = allLayers;
}
const bool layersReady = (ResetLayers(), AtStart(ResetLayers), true);
} // namespace

void SetLayersCollide(int a, int b, bool on)
{
    if (!LayerBit(a) || !LayerBit(b) || LayersCollide(a, b) == on) return;
    if (on) layersTogether[a] |= LayerBit(b), layersTogether[b] |= LayerBit(a);
    else layersTogether[a] &= ~LayerBit(b), layersTogether[b] &= ~LayerBit(a);
    for (BodyCore* body : PhysicsWorld::Get().bodies)
        for (const ColliderCore* c : body->solids)
            if ((LayerBit(a) | LayerBit(b)) & LayerBit(c->owner.node->layer)) body->Wake();
}

bool LayersCollide(int a, int b) { return LayerBit(a) && layersTogether[a] & LayerBit(b); }
