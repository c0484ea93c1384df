#include "content/places/town/House.h"
#include "engine/math/Rotation.h"

using facades::Tile;

namespace {
void AddClock(MeshBuilder& mesh, Vec3 face, Quat way) // lies in its own x and z
{
    const Vec2 dial[] = {{1.5f, 0}, {1.45f, 0.06f}, {0, 0.06f}};
    mesh.smoothSides = 20;
    mesh.colour = {0.95f, 0.94f, 0.90f, 1};
    mesh.At(face, way).Lathe(dial, 20);
    mesh.colour = {0.12f, 0.12f, 0.14f, 1};
    mesh.Box({0.1f, 0.02f, 1.1f}, {0, 0.08f, 0.5f}).Box({0.75f, 0.02f, 0.12f}, {0.32f, 0.08f, 0}).At({});
}
} // namespace

void BuildChurch(Vec3 corner, Vec3 along, Vec3 inward, HouseMeshes& meshes)
{
    Dice dice(77);
    House nave;
    nave.along = along, nave.inward = inward;
    nave.corner = corner + along * 7;
    nave.width = 23, nave.depth = 13, nave.bays = 6, nave.floors = 2;
    nave.groundHeight = 4.6f, nave.floorHeight = 4.6f;
    nave.window = Tile::Arch;
    nave.wall = {0.90f, 0.86f, 0.76f, 1}, nave.trim = {0.80f, 0.76f, 0.68f, 1}, nave.roof = {0.48f, 0.50f, 0.55f, 1};
    nave.roofKind = RoofKind::Gable;
    nave.leftOpen = nave.rightOpen = nave.backOpen = true;
    BuildHouse(nave, dice, meshes);

    House tower = nave;
    tower.corner = corner + inward * 3;
    tower.width = 7, tower.depth = 7, tower.bays = 2, tower.floors = 5;
    tower.roofKind = RoofKind::Flat;
    BuildHouse(tower, dice, meshes);

    const float top = tower.WallHeight() + 0.5f;
    const Vec3 middle = tower.corner + along * 3.5f + inward * 3.5f;
    const Vec2 spire[] = {{4.6f, 0}, {2.6f, 3.4f}, {0, 14}};
    meshes.plain.colour = {0.36f, 0.52f, 0.46f, 1}; // old copper
    meshes.plain.smoothSides = 4;
    meshes.plain.At(middle + Vec3{0, top, 0}, LookAlong(inward) * Euler(0, 45, 0)).Lathe(spire, 10).At({});
    for (const float turn : {0.f, 90.f, 180.f, 270.f}) {
        const Quat way = LookAlong(inward) * Euler(0, turn, 0) * Euler(-90, 0, 0);
        AddClock(meshes.plain, middle + Vec3{0, top - 3.2f, 0} + way * Vec3{0, 3.56f, 0}, way);
    }
}
