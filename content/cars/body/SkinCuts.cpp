// Lines cut into the skin.
#include "content/cars/body/Skin.h"
#include <unordered_map>

void Skin::Cut(const Field& line)
{
    PullOnto(line, 0.2f * spacing);
    Split(line, 0, [](Vertex&) {});
}

void Skin::Edge(const Field& line)
{
    PullOnto(line, 0.2f * spacing);
    Split(line, 0, [](Vertex& v) { v.edge = true; });
}

void Skin::Gap(const Field& line, float width, float depth)
{
    PullOnto(line, 0.2f * spacing);
    Split(line, 0, [depth](Vertex& v) { v.sunk = depth; });
    Split(line, width / 2, [](Vertex&) {});
    Split(line, -width / 2, [](Vertex&) {});
}

// Vertices close to the line move onto it: no slivers beside it.
void Skin::PullOnto(const Field& line, float reach)
{
    constexpr float step = 0.002f;
    for (Vertex& v : vertices) {
        float off = line(v.place);
        if (v.onLine || std::fabs(off) > reach) continue;
        Vec3 p = v.place;
        for (int i = 0; i < 3 && std::fabs(off) > 1e-5f; ++i) {
            Vec3 slope;
            for (int axis = 0; axis < 3; ++axis) {
                Vec3 near = p;
                near[axis] += step;
                slope[axis] = (line(near) - off) / step;
            }
            slope = ProjectOnPlane(slope, shape.Normal(p));
            if (v.place.x == 0) slope.x = 0;
            if (LengthSquared(slope) < 0.05f) break;
            p = shape.OnSurface(p - slope * (off / LengthSquared(slope)));
            off = line(p);
        }
        if (std::fabs(off) > 1e-4f || Distance(p, v.place) > 2 * reach) continue;
        v.place = p;
        v.onLine = true;
    }
}

void Skin::Split(const Field& line, float at, const std::function<void(Vertex&)>& mark)
{
    constexpr float on = 1.5e-4f;
    std::vector<float> off(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i) {
        off[i] = line(vertices[i].place) - at;
        if (std::fabs(off[i]) < on) off[i] = 0, vertices[i].onLine = true, mark(vertices[i]);
    }

    std::unordered_map<uint64_t, uint32_t> made;
    const auto crossing = [&](uint32_t a, uint32_t b) -> uint32_t { // 0 when the line does not cross
        if (off[a] * off[b] >= 0) return 0;
        if (a > b) std::swap(a, b);
        uint32_t& vertex = made[uint64_t(a) << 32 | b];
        if (vertex) return vertex;
        const Vec3 p = vertices[a].place, q = vertices[b].place;
        float near = 0, far = 1, atNear = off[a], atFar = off[b], t = 0;
        for (int i = 0; i < 4; ++i) {
            t = near + (far - near) * Clamp(atNear / (atNear - atFar), 0.02f, 0.98f);
            const float value = line(p + (q - p) * t) - at;
            if (value * atNear > 0) near = t, atNear = value;
            else far = t, atFar = value;
        }
        Vec3 place = shape.OnSurface(p + (q - p) * t);
        if (p.x == 0 && q.x == 0) place.x = 0;
        vertex = AddVertex(place);
        off.push_back(0);
        vertices[vertex].onLine = true;
        mark(vertices[vertex]);
        return vertex;
    };

    std::vector<Triangle> before;
    before.swap(triangles);
    triangles.reserve(before.size() + before.size() / 4);
    for (const Triangle& t : before) {
        uint32_t cut[3];
        int count = 0;
        for (int i = 0; i < 3; ++i) count += (cut[i] = crossing(t.corners[i], t.corners[(i + 1) % 3])) != 0;
        if (count == 0) {
            triangles.push_back(t);
            continue;
        }
        int i = 0; // turned so that the first side is cut, and the last one too when two are
        while (!cut[i] || (count == 2 && !cut[(i + 2) % 3])) ++i;
        const uint32_t a = t.corners[i], b = t.corners[(i + 1) % 3], c = t.corners[(i + 2) % 3], ab = cut[i];
        if (count == 1) AddTriangle(a, ab, c), AddTriangle(ab, b, c);
        else AddTriangle(a, ab, cut[(i + 2) % 3]), AddQuad(ab, b, c, cut[(i + 2) % 3]);
    }
}
