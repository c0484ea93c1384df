#include "content/cars/body/BodyMeshes.h"
#include "content/cars/CarData.h"
#include <unordered_map>

namespace {

constexpr Colour white{1, 1, 1, 1}, black{0.12f, 0.12f, 0.13f, 1}, gap{0.03f, 0.03f, 0.03f, 1};
constexpr Colour cloth{0.34f, 0.33f, 0.32f, 1};
constexpr float archDepth = 0.33f, liningDepth = 0.03f;

struct Finish { // of one kind of surface
    float depth; // m below the body's surface
    Colour colour;
};
Finish FinishOf(Look look)
{
    switch (look) {
    case Look::Trim: return {0, {0.16f, 0.16f, 0.17f, 1}};
    case Look::Glass: return {0.004f, white};
    case Look::Bezel: return {0.004f, {0.2f, 0.2f, 0.21f, 1}};
    case Look::HeadlampRing: return {0.014f, {0.95f, 0.96f, 1, 1}};
    case Look::HeadlampFloor: return {0.05f, {0.30f, 0.31f, 0.33f, 1}};
    case Look::TailRing: return {0.010f, {0.85f, 0.10f, 0.09f, 1}};
    case Look::BrakeLamp: return {0.022f, {0.62f, 0.06f, 0.06f, 1}};
    case Look::RearIndicator: return {0.016f, {0.95f, 0.62f, 0.30f, 1}};
    case Look::ReverseLamp: return {0.016f, {0.85f, 0.85f, 0.86f, 1}};
    case Look::Grille: return {0.045f, {0.10f, 0.10f, 0.10f, 1}};
    case Look::Paint:
    case Look::Hole: break;
    }
    return {0, white};
}

BodyMeshes::Place PlaceOf(Piece piece, bool left)
{
    switch (piece) {
    case Piece::Bonnet: return BodyMeshes::Bonnet;
    case Piece::Boot: return BodyMeshes::Boot;
    case Piece::FrontBumper: return BodyMeshes::FrontBumper;
    case Piece::RearBumper: return BodyMeshes::RearBumper;
    case Piece::FrontDoor: return left ? BodyMeshes::FrontLeftDoor : BodyMeshes::FrontRightDoor;
    case Piece::RearDoor: return left ? BodyMeshes::RearLeftDoor : BodyMeshes::RearRightDoor;
    case Piece::Body: break;
    }
    return BodyMeshes::Body;
}

// Cuts the meshes out of the skin, for the right side and mirrored for the left one.
class Tailor {
public:
    Tailor(BodyMeshes& meshes, const BodyLines& lines, const Skin& skin, float rootHeight)
        : meshes(meshes), lines(lines), skin(skin), rootHeight(rootHeight)
    {
        for (const Skin::Vertex& v : skin.vertices) normals.push_back(skin.shape.Normal(v.place));
        for (const Skin::Triangle& t : skin.triangles) {
            const Vec3 middle = skin.Middle(t);
            looks.push_back(lines.LookAt(middle));
            pieces.push_back(lines.PieceAt(middle));
        }
    }

    void AddSurfaces()
    {
        for (size_t i = 0; i < skin.triangles.size(); ++i)
            for (bool left : {false, true}) AddSurface(i, left);
    }

    // Where surfaces of different depth meet stands a wall; arches go in as tunnels.
    void AddWalls()
    {
        std::unordered_map<uint64_t, uint32_t> sides; // the triangle that has the side from a to b
        const auto key = [](uint32_t a, uint32_t b) { return uint64_t(a) << 32 | b; };
        for (uint32_t i = 0; i < skin.triangles.size(); ++i)
            for (int k = 0; k < 3; ++k)
                sides[key(skin.triangles[i].corners[k], skin.triangles[i].corners[(k + 1) % 3])] = i;
        for (const auto& [side, i] : sides) {
            const uint32_t a = uint32_t(side >> 32), b = uint32_t(side);
            const auto other = sides.find(key(b, a));
            if (other == sides.end()) {
                if (looks[i] != Look::Hole && skin.vertices[a].place.x + skin.vertices[b].place.x > 0) AddSkirt(i, a, b);
                continue;
            }
            const Look here = looks[i], there = looks[other->second];
            for (bool left : {false, true}) {
                if (there == Look::Hole && here != Look::Hole) AddTunnel(i, a, b, left);
                else if (here != Look::Hole && FinishOf(here).depth + 0.003f < FinishOf(there).depth)
                    AddWall(other->second, a, b, FinishOf(here).depth, FinishOf(there).depth, left);
            }
        }
    }

private:
    void AddSurface(size_t index, bool left)
    {
        const Look look = looks[index];
        const Skin::Triangle& t = skin.triangles[index];
        const Finish finish = FinishOf(look);
        const BodyMeshes::Place place = PlaceOf(pieces[index], left);
        switch (look) {
        case Look::Hole: return;
        case Look::Paint: Add(meshes.panels[place], t, finish, left, BodyMeshes::paint); break;
        case Look::Trim:
        case Look::Bezel:
        case Look::Grille:
        case Look::HeadlampFloor: Add(meshes.panels[place], t, finish, left, BodyMeshes::plain); break;
        case Look::Glass: Add(meshes.windows[place], t, finish, left, 0); break;
        case Look::HeadlampRing: AddLamp(t, finish, left, left ? BodyMeshes::HeadLeft : BodyMeshes::HeadRight); break;
        case Look::TailRing: AddLamp(t, finish, left, BodyMeshes::Tail); break;
        case Look::BrakeLamp: AddLamp(t, finish, left, BodyMeshes::Brake); break;
        case Look::ReverseLamp: AddLamp(t, finish, left, BodyMeshes::Reverse); break;
        case Look::RearIndicator:
            AddLamp(t, finish, left, left ? BodyMeshes::IndicatorLeft : BodyMeshes::IndicatorRight);
            break;
        }
        if (look >= Look::Bezel && look <= Look::ReverseLamp) Add(meshes.lampGlass, t, {0, white}, left, 0);
        if (look <= Look::Trim && lines.IsCabin(skin.Middle(t))) Add(meshes.lining, t, {liningDepth, cloth}, left, 0, true);
    }

    void AddLamp(const Skin::Triangle& t, Finish finish, bool left, BodyMeshes::Lamp lamp)
    {
        Add(meshes.lamps, t, finish, left, size_t(lamp));
    }

    void Add(MeshParts& mesh, const Skin::Triangle& t, Finish finish, bool left, size_t part, bool inside = false)
    {
        uint32_t corners[3];
        for (int i = 0; i < 3; ++i) corners[i] = Corner(mesh, t, t.corners[i], finish, left, inside);
        if (left != inside) std::swap(corners[1], corners[2]);
        mesh.Triangle(corners[0], corners[1], corners[2], part);
    }

    Vec3 Place(uint32_t index, float depth, bool left) const
    {
        Vec3 place = skin.vertices[index].place - normals[index] * depth;
        place.y -= rootHeight;
        if (left) place.x = -place.x;
        return place;
    }

    uint32_t Corner(MeshParts& mesh, const Skin::Triangle& t, uint32_t index, Finish finish, bool left, bool inside)
    {
        const Skin::Vertex& v = skin.vertices[index];
        Vec3 normal = v.edge ? skin.shape.Normal(Lerp(v.place, skin.Middle(t), 0.2f)) : normals[index];
        if (left) normal.x = -normal.x;
        if (inside) normal = -normal;
        const Vec3 place = Place(index, std::max(v.sunk, finish.depth), left);
        const Colour colour = v.sunk > finish.depth ? gap : finish.colour;

        std::vector<uint32_t>& copies = made[&mesh][index];
        for (uint32_t copy : copies)
            if (Same(mesh.colours[copy], colour) && Dot(mesh.normals[copy], normal) > 0.998f &&
                Same(mesh.places[copy], place))
                return copy;
        copies.push_back(mesh.Add(place, normal, colour));
        return copies.back();
    }

    // The side from a to b runs clockwise round the higher surface, so that the wall faces the deeper one.
    void AddQuad(MeshParts& mesh, Vec3 a, Vec3 b, Vec3 deepB, Vec3 deepA, Colour colour, bool left)
    {
        if (left) std::swap(a, b), std::swap(deepA, deepB);
        const Vec3 normal = Normalized(Cross(a - b, deepB - b));
        const uint32_t first = mesh.Add(a, normal, colour);
        mesh.Add(b, normal, colour), mesh.Add(deepB, normal, colour), mesh.Add(deepA, normal, colour);
        mesh.Triangle(first, first + 3, first + 2, BodyMeshes::plain);
        mesh.Triangle(first, first + 2, first + 1, BodyMeshes::plain);
    }

    void AddWall(uint32_t deeper, uint32_t a, uint32_t b, float depth, float deep, bool left)
    {
        MeshParts& mesh = meshes.panels[PlaceOf(pieces[deeper], left)];
        AddQuad(mesh, Place(a, depth, left), Place(b, depth, left), Place(b, deep, left), Place(a, deep, left), black, left);
    }

    void AddTunnel(uint32_t index, uint32_t a, uint32_t b, bool left)
    {
        MeshParts& mesh = meshes.panels[PlaceOf(pieces[index], left)];
        const auto inwards = [&](uint32_t i, float way) { return Place(i, 0, left) - Vec3{left ? -way : way, 0, 0}; };
        const Vec3 lipA = inwards(a, 0.025f), lipB = inwards(b, 0.025f);
        AddQuad(mesh, Place(a, 0, left), Place(b, 0, left), lipB, lipA, black, left);
        AddQuad(mesh, lipA, lipB, inwards(b, archDepth), inwards(a, archDepth), {0.07f, 0.07f, 0.07f, 1}, left);
    }

    // The lower edge turns in, and a floor closes the body.
    void AddSkirt(uint32_t index, uint32_t a, uint32_t b)
    {
        for (bool left : {false, true}) {
            MeshParts& mesh = meshes.panels[PlaceOf(pieces[index], left)];
            const auto floor = [&](uint32_t i) {
                Vec3 p = Place(i, 0, left);
                return Vec3{p.x * 0.3f, p.y + 0.03f, Clamp(p.z, -1.9f, 1.9f)};
            };
            AddQuad(mesh, Place(a, 0, left), Place(b, 0, left), floor(b), floor(a), {0.08f, 0.08f, 0.08f, 1}, left);
        }
    }

    BodyMeshes& meshes;
    const BodyLines& lines;
    const Skin& skin;
    const float rootHeight;
    std::vector<Vec3> normals;
    std::vector<Look> looks;
    std::vector<Piece> pieces;
    std::unordered_map<MeshParts*, std::unordered_map<uint32_t, std::vector<uint32_t>>> made;
};

} // namespace

BodyMeshes::BodyMeshes(const BodyShape& shape, const BodyLines& lines, const CarData& car)
{
    lamps.parts.resize(lampCount);
    Skin skin(shape);
    lines.CutInto(skin);
    Tailor tailor(*this, lines, skin, car.rootHeight);
    tailor.AddSurfaces();
    tailor.AddWalls();
}
