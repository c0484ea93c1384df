#include "content/cars/PlainCar.h"
#include "content/cars/CarData.h"
#include "content/cars/body/BodyLines.h"
#include "content/cars/body/MeshParts.h"
#include <map>
#include <utility>

namespace {

constexpr Colour black{0.10f, 0.10f, 0.11f, 1}, glass{0.13f, 0.15f, 0.18f, 1}, rubber{0.17f, 0.17f, 0.18f, 1},
    lens{0.86f, 0.88f, 0.92f, 1}, red{0.72f, 0.08f, 0.07f, 1};
constexpr Colour paint{1, 1, 1, 0}; // stands for any

class Builder {
public:
    Builder(const CarData& car, PlainCar detail)
        : car(car), shape(car), lines(shape), skin(shape, detail == PlainCar::Near ? 0.18f : 0.32f),
          near(detail == PlainCar::Near)
    {
    }

    MeshParts BuildWheel(float side)
    {
        AddWheel({}, side);
        return std::move(mesh);
    }

    MeshParts Build(bool withWheels = true)
    {
        CutLines();
        for (const Skin::Triangle& t : skin.triangles) AddSurface(t);
        skin.EachSide([&](uint32_t i, uint32_t a, uint32_t b, int other) { AddEdge(i, a, b, other); });
        for (float side : {-1.f, 1.f})
            for (const CarData::Axle* axle : {&car.front, &car.rear})
                if (withWheels) AddWheel({side * axle->trackWidth / 2, car.RestHeight(), axle->z}, side);
        return std::move(mesh);
    }

private:
    void CutLines()
    {
        const auto cut = [&](float (BodyLines::*line)(Vec3) const) {
            skin.Cut([&](Vec3 p) { return (lines.*line)(p); });
        };
        skin.Refine([&](Vec3 p) { return std::max(lines.Cabin(p), car.body.belt - 0.06f - p.y); },
                    near ? 0.16f : 0.34f);
        cut(&BodyLines::Arch);
        if (near) {
            skin.Cut([&](Vec3 p) { return shape.RidgeAt(p).off; });
            for (auto line : {&BodyLines::Headlamp, &BodyLines::TailLamp, &BodyLines::Grille}) {
                skin.Refine([&](Vec3 p) { return (lines.*line)(p)-0.03f; }, 0.075f);
                cut(line);
            }
        }
        cut(near ? &BodyLines::SideGlass : &BodyLines::SideWindow);
        cut(&BodyLines::WindscreenGlass);
        cut(&BodyLines::RearGlass);
        skin.Join(near ? 0.012f : 0.04f);
    }

    Colour ColourAt(Vec3 p) const
    {
        if (lines.Arch(p) < 0) return black;
        if ((near ? lines.SideGlass(p) : lines.SideWindow(p)) < 0) return glass;
        if (lines.WindscreenGlass(p) < 0 || lines.RearGlass(p) < 0) return glass;
        if (!near) return paint;
        return lines.Headlamp(p) < 0 ? lens : lines.TailLamp(p) < 0 ? red : lines.Grille(p) < 0 ? black : paint;
    }

    // The openings of the arches stay closed, a little further in.
    void AddSurface(const Skin::Triangle& t)
    {
        const Vec3 middle = skin.Middle(t);
        const bool hole = lines.Arch(middle) < 0;
        const Colour colour = ColourAt(middle);
        for (float side : {1.f, -1.f}) {
            uint32_t corners[3];
            for (int k = 0; k < 3; ++k) corners[k] = Corner(t.corners[k], colour, side, hole);
            if (side < 0) std::swap(corners[1], corners[2]);
            mesh.Triangle(corners[0], corners[1], corners[2]);
        }
    }

    Vec3 Place(uint32_t index, float side, bool inside) const
    {
        const Vec3 p = skin.vertices[index].place;
        return {side * (inside ? p.x - 0.26f : p.x), p.y - car.rootHeight, p.z};
    }

    uint32_t Corner(uint32_t index, Colour colour, float side, bool hole)
    {
        const auto key =
            std::tuple(index, int(colour.r * 255) << 16 | int(colour.g * 255) << 8 | int(colour.b * 255), side, hole);
        const auto [entry, isNew] = made.try_emplace(key, 0);
        if (isNew) {
            const Vec3 normal = shape.Normal(skin.vertices[index].place);
            entry->second = mesh.Add(Place(index, side, hole), {normal.x * side, normal.y, normal.z}, colour);
        }
        return entry->second;
    }

    // Arches go in, and the lower edge goes to the middle: so no light falls through.
    void AddEdge(uint32_t triangle, uint32_t a, uint32_t b, int other)
    {
        if (lines.Arch(skin.Middle(skin.triangles[triangle])) < 0) return;
        const bool arch = other >= 0 && lines.Arch(skin.Middle(skin.triangles[size_t(other)])) < 0;
        if (!arch && (other >= 0 || skin.vertices[a].place.x + skin.vertices[b].place.x == 0)) return;
        for (float side : {1.f, -1.f}) {
            const auto inner = [&](uint32_t i) {
                const Vec3 p = Place(i, side, false);
                return arch ? Place(i, side, true) : Vec3{0, p.y + 0.03f, Clamp(p.z, -1.8f, 1.8f)};
            };
            Vec3 p = Place(a, side, false), q = Place(b, side, false), deepP = inner(a), deepQ = inner(b);
            if (side < 0) std::swap(p, q), std::swap(deepP, deepQ);
            const Vec3 normal = Normalized(Cross(p - q, deepQ - q));
            const uint32_t first = mesh.Add(p, normal, black);
            mesh.Add(q, normal, black), mesh.Add(deepQ, normal, black), mesh.Add(deepP, normal, black);
            mesh.Triangle(first, first + 3, first + 2), mesh.Triangle(first, first + 2, first + 1);
        }
    }

    // A tyre with a disc in which spokes are bright and gaps dark.
    void AddWheel(Vec3 middle, float side)
    {
        const int spokes = near ? car.rim.spokes : 5, sides = near ? spokes * 4 : 10;
        const float r = car.tyre.radius, rim = car.tyre.rimRadius, half = car.tyre.width / 2;
        const auto at = [&](float radius, float out, float step) {
            const float angle = 2 * pi * step / float(sides);
            return middle + Vec3{side * out, radius * std::cos(angle), radius * std::sin(angle)};
        };
        const auto quad = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d, Colour colour, Vec3 normal) {
            const uint32_t first = mesh.Add(a, normal, colour);
            mesh.Add(b, normal, colour), mesh.Add(c, normal, colour), mesh.Add(d, normal, colour);
            const bool outwards = Dot(Cross(b - a, c - a), normal) > 0;
            mesh.Triangle(first, first + (outwards ? 1 : 2), first + (outwards ? 2 : 1));
            mesh.Triangle(first, first + (outwards ? 2 : 3), first + (outwards ? 3 : 2));
        };
        const Vec3 out{side, 0, 0};
        for (int i = 0; i < sides; ++i) {
            const float s = float(i), e = float(i + 1);
            const Vec3 up = Normalized(at(1, 0, s + 0.5f) - at(0, 0, 0));
            quad(at(r, -half, s), at(r, -half, e), at(r, half * 0.8f, e), at(r, half * 0.8f, s), rubber, up);
            quad(at(r, half * 0.8f, s), at(r, half * 0.8f, e), at(rim, half, e), at(rim, half, s), rubber,
                 Normalized(out + up * 0.4f));
            const bool gap = near && i % 4 >= 2;
            quad(at(rim, half, s), at(rim, half, e), at(0.06f, half * 0.6f, e), at(0.06f, half * 0.6f, s),
                 gap ? black : car.rim.colour, out);
        }
    }

    const CarData& car;
    const BodyShape shape;
    const BodyLines lines;
    Skin skin;
    const bool near;
    MeshParts mesh;
    std::map<std::tuple<uint32_t, int, float, bool>, uint32_t> made;
};

} // namespace

Ref<Mesh> BuildPlainCar(const std::string& name, Colour colour, PlainCar detail)
{
    static std::map<std::pair<std::string, PlainCar>, MeshParts> shapes;
    const auto [shape, isNew] = shapes.try_emplace({name, detail});
    if (isNew) {
        const CarData car = CarData::Of(name);
        shape->second = Builder(car, detail).Build();
    }
    MeshParts painted = shape->second;
    for (Colour& c : painted.colours)
        if (c.a == 0) c = colour;
    return painted.Build(name);
}

namespace {
// Lamps are told by their colours; their outer thirds are indicators.
TrafficPart PartOf(Colour colour, Vec3 place, float lampsEnd)
{
    const bool front = Same(colour, lens), lamp = front || Same(colour, red);
    if (colour.a == 0) return TrafficPart::Paint;
    if (!lamp) return TrafficPart::Rest;
    if (std::fabs(place.x) > lampsEnd) return place.x < 0 ? TrafficPart::LeftIndicators : TrafficPart::RightIndicators;
    return front ? TrafficPart::Headlamps : TrafficPart::TailLamps;
}
} // namespace

static Ref<Mesh> SplitBody(MeshParts body, const std::string& name, PlainCar detail)
{
    float inner = 10, outer = 0; // m, of all lamps
    for (size_t i = 0; i < body.places.size(); ++i)
        if (Same(body.colours[i], lens) || Same(body.colours[i], red)) {
            inner = std::min(inner, std::fabs(body.places[i].x));
            outer = std::max(outer, std::fabs(body.places[i].x));
        }
    const std::vector<uint32_t> all = std::exchange(body.parts[0], {});
    body.parts.resize(detail == PlainCar::Far ? 2 : 6);
    for (size_t i = 0; i < all.size(); i += 3) {
        const Vec3 middle = (body.places[all[i]] + body.places[all[i + 1]] + body.places[all[i + 2]]) / 3;
        const TrafficPart part = PartOf(body.colours[all[i]], middle, Lerp(inner, outer, 0.64f));
        body.Triangle(all[i], all[i + 1], all[i + 2], size_t(part));
    }
    for (Colour& c : body.colours)
        if (c.a == 0) c = {1, 1, 1, 1};
    return body.Build(name);
}

const TrafficShape& TrafficShapeOf(const std::string& name)
{
    static std::map<std::string, TrafficShape> shapes;
    const auto [entry, isNew] = shapes.try_emplace(name);
    TrafficShape& shape = entry->second;
    if (!isNew) return shape;
    const CarData car = CarData::Of(name);
    Builder near(car, PlainCar::Near);
    shape.near = SplitBody(near.Build(false), name, PlainCar::Near);
    shape.far = SplitBody(Builder(car, PlainCar::Far).Build(), name, PlainCar::Far);
    for (const int right : {0, 1}) shape.wheels[right] = near.BuildWheel(right ? 1.f : -1.f).Build(name + " wheel");
    return shape;
}
