#include "vehicle/customization/VOKA_VehicleUpgrade_Spoiler.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/render/Model.h"

void VOKA_VehicleUpgrade_Spoiler::UpdatePaint(Colour color)
{
    if (index == -1) return;
    if (!bodyRenderer) return LogError("Body renderer of this spoiler is not selected!", this);
    if (const Ref<Material> material = bodyRenderer->Own(index)) material->Set(id, color);
}

void VOKA_VehicleUpgrade_Spoiler::SetDefaults() { bodyRenderer = node->InTree<Model>(Which::All); }
