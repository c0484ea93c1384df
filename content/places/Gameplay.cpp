#include "content/places/Gameplay.h"
#include "content/places/Surfaces.h"
#include "engine/core/Scene.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"
#include "engine/render/Text3D.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_RepairStation.h"
#include "game/core/TARV_SaveGameManager.h"
#include "game/core/TARV_SceneManager.h"
#include "game/missions/TARV_SpawnPoint.h"

void AddGameplay(Vec3 onTheRoad, float yaw, Daytime time)
{
    Authoring build;
    NewNode("TARV_SceneManager")->Add<TARV_SceneManager>()->levelType = TARV_SceneManager::LevelType::Gameplay;
    NewNode("TARV_SaveGameManager")->Add<TARV_SaveGameManager>();

    const Ref<TARV_GameplayManager> gameplay = NewNode("TARV_GameplayManager")->Add<TARV_GameplayManager>();
    gameplay->spawnPoint->node->SetPose(onTheRoad + Vec3{0, 0.5f, 0}, Euler(0, yaw, 0));
    gameplay->isDay = time == Daytime::Day;
    gameplay->countdownToStart = 0; // just driving needs none
}

void AddRepairStation(Vec3 onTheGround, Ref<Node> parent)
{
    constexpr Colour sign{0.16f, 0.78f, 0.42f, 1};
    constexpr float radius = 2.5f, width = 0.2f, height = 0.12f; // m
    const Ref<Node> station = NewNode("Repair station", parent);
    station->SetPosition(onTheGround);
    const Ref<BoxCollider> zone = station->Add<BoxCollider>();
    zone->trigger = true;
    zone->size = {radius * 1.6f, 3, radius * 1.6f};
    zone->centre = {0, 1.5f, 0};

    MeshBuilder ring; // high enough to stand out from the road far away
    ring.colour = sign;
    constexpr int steps = 48;
    for (int i = 0; i < steps; ++i) {
        const auto at = [&](int step, float r, float y) {
            const float angle = float(step) * 2 * pi / steps;
            return Vec3{std::sin(angle) * r, y, std::cos(angle) * r};
        };
        const float inner = radius - width;
        ring.Quad(at(i, inner, height), at(i, radius, height), at(i + 1, radius, height), at(i + 1, inner, height));
        ring.Quad(at(i, radius, height), at(i, radius, 0), at(i + 1, radius, 0), at(i + 1, radius, height));
        ring.Quad(at(i, inner, 0), at(i, inner, height), at(i + 1, inner, height), at(i + 1, inner, 0));
    }
    const Ref<Model> paint = NewNode("Ring", station)->Add<Model>();
    paint->mesh = ring.Build("Repair station");
    paint->materials = {surfaces::Ground()};
    paint->castsShadows = false;

    const Ref<Node> label = NewNode("Label", station);
    label->SetLocalPosition({0, 2.6f, 0});
    const Ref<Text3D> text = label->Add<Text3D>();
    text->text = "REPAIR";
    text->height = 0.7f;
    text->colour = sign;
    text->bold = true;
    station->Add<TARV_RepairStation>()->UI = label;
}
