#include "content/screens/garage/PartPictures.h"
#include "content/cars/CarData.h"
#include "content/cars/PlainCar.h"
#include "content/cars/body/WheelMesh.h"
#include "content/screens/Drawing.h"
#include "content/screens/garage/MeshPicture.h"
#include "engine/core/Assets.h"
#include "engine/math/Rotation.h"
#include "engine/render/Model.h"
#include "engine/render/Texture.h"
#include "engine/ui/Looks.h"
#include "vehicle/customization/VOKA_ChangableWheels.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Spoiler.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"

#include <map>

static const std::string model = "Sedan"; // the car that poses

Ref<Sprite> WheelPicture(int index)
{
    static std::map<int, Ref<Sprite>> made;
    if (made[index]) return made[index];
    const Ref<Mesh> wheel = index < 0 ? BuildWheelMesh(CarData::Of(model), -1)
                                      : VOKA_ChangableWheels::Instance()->wheels.at(index).wheel->Get<Model>()->mesh;
    return made[index] = MeshPicture({}, Euler(4, 108, 0), wheel->bounds.Size().y * 1.06f).Add(*wheel).Finish();
}

Ref<Sprite> SpoilerPicture(int index)
{
    static std::map<int, Ref<Sprite>> made;
    if (made[index]) return made[index];
    static const Ref<Mesh> body = BuildPlainCar(model, {0.72f, 0.75f, 0.8f, 1}, PlainCar::Near);
    MeshPicture picture({0, 0.45f, -2.05f}, Euler(14, 28, 0), 1.6f);
    picture.Add(*body);
    if (index >= 0) {
        const Ref<Node> car = LoadAsset<Node>("Player Vehicles/" + model);
        const auto spoilers = car->InTree<VOKA_VehicleUpgrade_SpoilerManager>(Which::All);
        picture.Add(*spoilers->spoilers.at(index)->bodyRenderer->mesh, looks::accent);
    }
    return made[index] = picture.Finish();
}

Ref<Sprite> DecalPicture(Ref<Material> decal)
{
    static std::map<std::string, Ref<Sprite>> made;
    if (!made[decal->name]) made[decal->name] = Sprite::Create(decal->GetTexture("Base_Map"));
    return made[decal->name];
}

Ref<Sprite> NothingPicture()
{
    static const Ref<Sprite> made = Drawing()
                                        .Add([](Vec2 p) { return shape::Ring(p, {}, 0.8f, 0.14f); })
                                        .Add([](Vec2 p) {
                                            return shape::Line(p, {-0.54f, -0.54f}, {0.54f, 0.54f}, 0.14f);
                                        })
                                        .Finish();
    return made;
}
