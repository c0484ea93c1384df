#include "vehicle/customization/ProjectorSetup.h"
#include "engine/core/Node.h"
#include "engine/render/Decal.h"
#include "engine/render/Material.h"

Ref<Decal> FindProjector(Ref<Decal>& known, const Node& node)
{
    return known ? known : known = node.InTree<Decal>(Which::All);
}

void SetUpProjector(Ref<Decal> projector, Ref<Material> standIn)
{
    if (!projector) return;
    projector->scaleWithNode = true;
    projector->pivot = {};
    projector->drawDistance = 500;
    const Ref<Material> material = projector->material;
    if (!material || material->name.find("Default") != std::string::npos) projector->material = standIn;
}
