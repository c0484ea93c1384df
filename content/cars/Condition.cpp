#include "content/cars/Condition.h"
#include "content/effects/Effects.h"
#include "engine/core/Assets.h"
#include "engine/render/Particles.h"
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "game/ui/TARV_EngineSmoke.h"
#include "game/ui/TARV_HealthBar.h"
#include "vehicle/effects/VOKA_Particles.h"

namespace {
void BuildBar(Node& root)
{
    root.layer = layerUI;
    root.Add<Canvas>()->kind = CanvasKind::World;
    UiRect::Of(root)->SetSizeDelta({110, 12}); // cm
    root.SetLocalScale({0.01f, 0.01f, 0.01f});
    const Ref<Image> back = NewImage("Back", &root, {0.03f, 0.035f, 0.05f, 0.6f});
    back->Rect().Fill();
    back->SetRadius(6);
    const Ref<Slider> bar = NewSlider("Health", &root);
    UiRect::Of(*bar->node)->Fill();
    bar->transition = Transition::None;
    bar->handle->node->SetActive(false);
    bar->fill->node->Get<Image>()->SetColour(looks::good);
    root.Add<TARV_HealthBar>()->positionOffset = {0, 1.7f, 0};
}

void BuildSmoke(Node& root)
{
    AddEmitters(root, "Engine smoke");
    const Ref<TARV_EngineSmoke> smoke = root.Add<TARV_EngineSmoke>();
    smoke->engineSmokeParticle = root.Get<Particles>();
    smoke->minimumEmission = 4, smoke->maximumEmission = 28; // large puffs
    smoke->positionOffset = {0, 0.55f, 1.6f};
}
} // namespace

void OfferConditionMarks()
{
    OfferTemplate("Health bar", BuildBar);
    OfferTemplate("Health smoke", BuildSmoke);
}

void AddConditionMarks(Node& car)
{
    if (const Ref<VOKA_Particles> own = car.InTree<VOKA_Particles>(Which::All)) own->enableDamageSmoke = false;
    BuildBar(*NewNode("Health bar", &car));
    BuildSmoke(*NewNode("Health smoke", &car));
}
