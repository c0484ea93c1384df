// What houses of each kind have in common, and what chance decides.
#include "content/places/town/House.h"

using facades::Tile;

namespace {
constexpr Colour plasters[] = {{0.95f, 0.90f, 0.78f, 1}, {0.93f, 0.83f, 0.65f, 1}, {0.91f, 0.74f, 0.62f, 1},
                               {0.86f, 0.87f, 0.86f, 1}, {0.80f, 0.85f, 0.80f, 1}, {0.96f, 0.95f, 0.92f, 1},
                               {0.78f, 0.82f, 0.88f, 1}, {0.92f, 0.80f, 0.72f, 1}, {0.88f, 0.68f, 0.54f, 1}};
constexpr Colour bricks[] = {
    {0.74f, 0.46f, 0.38f, 1}, {0.80f, 0.58f, 0.46f, 1}, {0.66f, 0.42f, 0.36f, 1}, {0.84f, 0.74f, 0.62f, 1}};
constexpr Colour tiles[] = {{0.74f, 0.40f, 0.30f, 1}, {0.66f, 0.38f, 0.31f, 1}, {0.80f, 0.48f, 0.34f, 1}};
constexpr Colour slate{0.48f, 0.50f, 0.55f, 1};
} // namespace

House House::Townhouse(Dice& dice)
{
    constexpr Tile windows[] = {Tile::Sash,  Tile::Shutters,    Tile::Double, Tile::Arch,
                                Tile::Brick, Tile::BrickDouble, Tile::Sash};
    House h;
    h.window = dice.Pick(windows);
    h.wall = facades::IsBrick(h.window) ? dice.Pick(bricks) : dice.Pick(plasters);
    h.trim = dice.Chance(0.7f) ? Colour{0.92f, 0.90f, 0.85f, 1} : h.wall * Colour{0.85f, 0.85f, 0.85f, 1};
    h.bays = dice.Range(3, 6);
    h.floors = dice.Range(3, 6);
    h.depth = dice.Range(11.f, 13.f);
    h.floorHeight = dice.Range(2.95f, 3.3f);
    const float kind = dice.Range(0.f, 1.f);
    h.roofKind = kind < 0.4f ? RoofKind::Gable : kind < 0.68f ? RoofKind::Mansard : RoofKind::Flat;
    h.roof = h.roofKind == RoofKind::Gable && dice.Chance(0.75f) ? dice.Pick(tiles) : slate;
    h.shops = dice.Chance(0.55f);
    h.balconies = !facades::IsBrick(h.window) && dice.Chance(0.3f);
    return h;
}

House House::Office(Dice& dice)
{
    House h;
    const bool glass = dice.Chance(0.5f);
    h.window = glass ? Tile::Curtain : Tile::Ribbon;
    h.wall = glass ? Colour{0.86f, 0.92f, 0.96f, 1} : dice.Pick(plasters);
    h.trim = {0.72f, 0.73f, 0.75f, 1};
    h.bays = dice.Range(6, 9);
    h.floors = dice.Range(6, 11);
    h.depth = 16;
    h.groundHeight = 4.4f;
    h.floorHeight = 3.3f;
    h.shops = !glass;
    h.leftOpen = h.rightOpen = h.backOpen = true;
    return h;
}

House House::Cottage(Dice& dice)
{
    House h = Townhouse(dice);
    h.bays = dice.Range(3, 5);
    h.floors = dice.Range(1, 3);
    if (dice.Chance(0.4f)) ++h.floors;
    h.depth = 9;
    h.groundHeight = 3;
    h.roofKind = RoofKind::Gable;
    h.roof = dice.Chance(0.8f) ? dice.Pick(tiles) : slate;
    h.shops = h.balconies = false;
    h.leftOpen = h.rightOpen = true;
    return h;
}
