#include "content/cars/TrafficCarDetail.h"
#include "content/places/HiddenThings.h"
#include "engine/core/Node.h"
#include "engine/render/Renderer.h"

void TrafficCarDetail::Started()
{
    const Ref<HiddenThings> hidden = Any<HiddenThings>();
    if (!hidden) {
        if (far) far->SetEnabled(false);
        return;
    }
    constexpr float nearReach = 32, farReach = 260; // m
    for (Ref<Renderer> part : near) hidden->Add(part, far ? nearReach : farReach);
    if (far) hidden->Add(far, farReach, nearReach);
}
