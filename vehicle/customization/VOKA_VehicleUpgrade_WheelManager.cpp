#include "vehicle/customization/VOKA_VehicleUpgrade_WheelManager.h"
#include "engine/core/Log.h"
#include "engine/physics/PhysicsWheel.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_GetBounds.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/customization/VOKA_ChangableWheels.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"

Ref<Node> VOKA_VehicleUpgrade_WheelManager::DefaultWheelObj()
{
    if (defaultWheelObj || !CarController()) return defaultWheelObj;
    const auto& wheels = CarController()->AllWheelColliders();
    if (wheels.empty() || !wheels.front() || !wheels.front()->wheelModel) return {};
    defaultWheelObj = Instantiate(wheels.front()->wheelModel, node);
    defaultWheelObj->SetLocalPose({}, {});
    defaultWheelObj->SetLocalScale(Vec3::One());
    defaultWheelObj->SetActive(false);
    return defaultWheelObj;
}

void VOKA_VehicleUpgrade_WheelManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    if (defaultWheelObj) defaultWheelObj->SetActive(false);
    defaultWheelIndex = -1;
    wheelIndex = loadout->wheel;
    if (wheelIndex == -1) return Restore();
    const Ref<VOKA_ChangableWheels> offered = VOKAChangableWheels();
    if (offered && wheelIndex >= 0 && wheelIndex < int(offered->wheels.size()))
        ChangeWheels(offered->wheels[size_t(wheelIndex)].wheel, true);
}

void VOKA_VehicleUpgrade_WheelManager::ShowOwnWheels(bool on)
{
    if (!CarController()) return;
    for (const Ref<VOKA_WheelCollider>& wheel : CarController()->AllWheelColliders()) {
        if (!wheel || !wheel->wheelModel) continue;
        for (int i = 0; i < wheel->wheelModel->ChildCount(); ++i) wheel->wheelModel->Child(i)->SetActive(on);
    }
}

void VOKA_VehicleUpgrade_WheelManager::ChangeWheels(Ref<Node> model, bool applyRadius)
{
    if (!model || !model->OwnActive() || !CarController() || CarController()->AllWheelColliders().empty()) return;
    CleanupInstantiatedWheels();
    ShowOwnWheels(false);
    float radius = 0;
    for (const Ref<VOKA_WheelCollider>& wheel : CarController()->AllWheelColliders()) {
        if (!wheel || !wheel->wheelModel) continue;
        const Ref<Node> copy = Instantiate(model, wheel->wheelModel);
        copy->SetLocalPose({}, {});
        copy->SetActive(true);
        copy->SetLayerInTree(wheel->wheelModel->layer);
        instantiatedWheels.push_back(copy);

        if (radius == 0) radius = VOKA_GetBounds::MaxBoundsExtent(*copy); // templates are not drawn and have no bounds
        if (const Ref<PhysicsWheel> physics = wheel->WheelCollider(); physics && radius > 0) {
            const float inflated = wheel->deflated ? wheel->defRadius : physics->radius;
            if (fitToCar) copy->SetLocalScale(copy->LocalScale() * (inflated / radius));
            else if (applyRadius) physics->radius = radius;
        }
        if (wheel->node->LocalPosition().x > 0) {
            const Vec3 scale = copy->LocalScale();
            copy->SetLocalScale({-scale.x, scale.y, scale.z}); // the outer side faces right
        }
    }
}

bool VOKA_VehicleUpgrade_WheelManager::Show(int index)
{
    wheelIndex = index;
    const Ref<VOKA_ChangableWheels> offered = VOKAChangableWheels();
    if (!offered || index < 0 || index >= int(offered->wheels.size())) {
        LogError("VOKA_ChangableWheels doesn't have wheelIndex " + std::to_string(index), this);
        return false;
    }
    const Ref<Node> model = offered->wheels[size_t(index)].wheel;
    if (!model) {
        LogError("VOKA_ChangableWheels wheel at index " + std::to_string(index) + " is null", this);
        return false;
    }
    ChangeWheels(model, true);
    return true;
}

void VOKA_VehicleUpgrade_WheelManager::UpdateWheelWithoutSave(int index)
{
    if (index != -1) {
        Show(index);
        return;
    }
    wheelIndex = index;
    Restore();
}

void VOKA_VehicleUpgrade_WheelManager::UpdateWheel(int index)
{
    if (index == -1) return UpdateWheelWithoutSave(index);
    if (Show(index)) KeepChoice();
}

void VOKA_VehicleUpgrade_WheelManager::Restore()
{
    wheelIndex = defaultWheelIndex;
    CleanupInstantiatedWheels();
    ShowOwnWheels(true);
}

void VOKA_VehicleUpgrade_WheelManager::CleanupInstantiatedWheels()
{
    for (const Ref<Node>& wheel : instantiatedWheels)
        if (wheel) DestroyNow(wheel);
    instantiatedWheels.clear();
}

void VOKA_VehicleUpgrade_WheelManager::Destroyed()
{
    CleanupInstantiatedWheels();
    if (defaultWheelObj) DestroyNow(defaultWheelObj);
}
