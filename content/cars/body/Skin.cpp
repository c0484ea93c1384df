// The net of triangles over the whole body: a wall around it, and a lid over bonnet, cabin and boot.
#include "content/cars/body/Skin.h"

Skin::Skin(const BodyShape& shape, float spacing) : shape(shape), spacing(spacing)
{
    const float length = shape.data.nose.z - shape.data.tail.z;
    const int across = int(0.95f / spacing), along = int(length / spacing), rows = int(0.68f / spacing);
    const std::vector<Column> columns = Columns(across, along);
    AddWall(columns, rows);

    std::vector<uint32_t> rim;
    for (size_t i = 0; i < columns.size(); ++i) rim.push_back(uint32_t(i * (rows + 1) + rows));
    AddLid(rim, across, along);
}

uint32_t Skin::AddVertex(Vec3 place)
{
    vertices.push_back({place});
    return uint32_t(vertices.size() - 1);
}

void Skin::AddTriangle(uint32_t a, uint32_t b, uint32_t c)
{
    const Vec3 p = vertices[a].place, q = vertices[b].place, r = vertices[c].place;
    if (LengthSquared(Cross(q - p, r - p)) < 1e-14f) return;
    triangles.push_back({{a, b, c}});
}

void Skin::AddQuad(uint32_t a, uint32_t b, uint32_t c, uint32_t d)
{
    const auto length = [&](uint32_t i, uint32_t j) { return LengthSquared(vertices[i].place - vertices[j].place); };
    if (length(a, c) <= length(b, d)) AddTriangle(a, b, c), AddTriangle(a, c, d);
    else AddTriangle(a, b, d), AddTriangle(b, c, d);
}

Vec3 Skin::Middle(const Triangle& t) const
{
    return (vertices[t.corners[0]].place + vertices[t.corners[1]].place + vertices[t.corners[2]].place) / 3;
}

// From the middle of the nose along the right side to the middle of the tail, evenly spaced. The corners of the lid are
// where the outline turns by half a right angle.
std::vector<Skin::Column> Skin::Columns(int across, int along) const
{
    constexpr float inset = 0.9f, height = 0.55f;
    constexpr int fan = 60, side = 100;
    const float front = shape.data.nose.z - inset, back = shape.data.tail.z + inset;

    struct Sample {
        float originZ, angle, way;
        Vec3 place;
    };
    std::vector<Sample> samples;
    const auto add = [&](float originZ, float angle) {
        const Vec3 origin{0, height, originZ}, way{std::sin(angle), 0, std::cos(angle)};
        const Vec3 place = origin + way * shape.Along(origin, way, 1.6f);
        const float length = samples.empty() ? 0 : samples.back().way + Distance(place, samples.back().place);
        samples.push_back({originZ, angle, length, place});
    };
    for (int i = 0; i < fan; ++i) add(front, pi / 2 * float(i) / fan);
    for (int i = 0; i < side; ++i) add(front + (back - front) * float(i) / side, pi / 2);
    for (int i = 0; i <= fan; ++i) add(back, pi / 2 + pi / 2 * float(i) / fan);

    size_t frontCorner = 0, backCorner = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const auto reach = [&](size_t k, float sign) { return samples[k].place.x + sign * samples[k].place.z; };
        if (reach(i, 1) > reach(frontCorner, 1)) frontCorner = i;
        if (reach(i, -1) > reach(backCorner, -1)) backCorner = i;
    }

    std::vector<Column> columns;
    const auto place = [&](float way) {
        size_t i = 1;
        while (i + 1 < samples.size() && samples[i].way < way) ++i;
        const Sample &a = samples[i - 1], &b = samples[i];
        const float s = InverseLerp(a.way, b.way, way);
        const Vec3 p = Lerp(a.place, b.place, s);
        const BodyData& data = shape.data;
        const float belt = data.belt - data.wedge * p.z - 0.03f;
        const float deck = shape.DeckHeight(p.z) - data.deckCrown * p.x * p.x / 0.64f - data.deckEdge;
        columns.push_back({Lerp(a.originZ, b.originZ, s), Lerp(a.angle, b.angle, s), shape.SillHeight(p.z),
                           -RoundedMax(-belt, -deck, 0.04f)});
    };
    const float c1 = samples[frontCorner].way, c2 = samples[backCorner].way, end = samples.back().way;
    for (int i = 0; i < across; ++i) place(c1 * float(i) / float(across));
    for (int i = 0; i < along; ++i) place(c1 + (c2 - c1) * float(i) / float(along));
    for (int i = 0; i <= across; ++i) place(c2 + (end - c2) * float(i) / float(across));
    columns.front().angle = 0;
    columns.back().angle = pi;
    return columns;
}

void Skin::AddWall(const std::vector<Column>& columns, int rows)
{
    for (const Column& column : columns) {
        const bool middle = &column == &columns.front() || &column == &columns.back();
        for (int row = 0; row <= rows; ++row) {
            const Vec3 origin{0, LerpFree(column.bottom, column.top, float(row) / float(rows)), column.originZ};
            const Vec3 way{middle ? 0 : std::sin(column.angle), 0, std::cos(column.angle)};
            AddVertex(origin + way * shape.Along(origin, way, 1.6f));
        }
    }
    const uint32_t step = uint32_t(rows) + 1;
    for (uint32_t i = 0; i + 1 < columns.size(); ++i)
        for (uint32_t row = 0; row < uint32_t(rows); ++row) {
            const uint32_t a = i * step + row;
            AddQuad(a, a + step, a + step + 1, a + 1);
        }
}

// Sections from side to side, placed evenly along the middle line from the nose to the tail.
void Skin::AddLid(const std::vector<uint32_t>& rim, int across, int along)
{
    const Vec3 first = vertices[rim.front()].place, last = vertices[rim.back()].place;
    constexpr int count = 300;
    std::vector<Vec3> middle;
    std::vector<float> way;
    for (int i = 0; i <= count; ++i) {
        const float s = (1 - std::cos(pi * float(i) / count)) / 2; // dense at the ends, where it is steep
        const Vec3 low{0, LerpFree(first.y, last.y, s), LerpFree(first.z, last.z, s)};
        Vec3 place = i == 0 ? first : i == count ? last : low + Vec3::Up() * shape.Along(low, Vec3::Up(), 2);
        way.push_back(middle.empty() ? 0 : way.back() + Distance(place, middle.back()));
        middle.push_back(place);
    }

    std::vector<uint32_t> before(rim.begin(), rim.begin() + across + 1);
    for (int i = 1; i <= along; ++i) {
        std::vector<uint32_t> row;
        if (i == along) row.assign(rim.rbegin(), rim.rbegin() + across + 1);
        else {
            const float wanted = way.back() * float(i) / float(along);
            size_t k = 1;
            while (way[k] < wanted) ++k;
            row.push_back(rim[size_t(across + i)]);
            AddSection(row, Lerp(middle[k - 1], middle[k], InverseLerp(way[k - 1], way[k], wanted)), across);
        }
        for (int j = 0; j < across; ++j) AddQuad(before[j], before[j + 1], row[j + 1], row[j]);
        before = row;
    }
}

// Fills the row from the middle (first) to the rim, which it holds already.
void Skin::AddSection(std::vector<uint32_t>& row, Vec3 middle, int across)
{
    const uint32_t rim = row[0];
    const Vec3 side = vertices[rim].place;
    float axis = side.y - 0.25f; // height of the point from which the section is seen; it lies within the body
    while (axis < side.y - 0.03f && shape.At({0, axis, middle.z}) > -0.01f) axis += 0.03f;
    const float widest = std::atan2(side.x, side.y - axis);
    const auto at = [&](float angle) {
        const Vec2 way{std::sin(angle), std::cos(angle)};
        const auto place = [&](float t) {
            const float part = t * way.x / side.x;
            return Vec3{t * way.x, axis + t * way.y, LerpFree(middle.z, side.z, part * part)};
        };
        float near = 0, far = 1.6f;
        for (int i = 0; i < 18; ++i) (shape.At(place((near + far) / 2)) < 0 ? near : far) = (near + far) / 2;
        return place((near + far) / 2);
    };

    constexpr int fine = 40;
    std::vector<Vec3> line;
    std::vector<float> length;
    for (int i = 0; i <= fine; ++i) {
        const Vec3 p = i == fine ? side : at(widest * float(i) / fine);
        length.push_back(line.empty() ? 0 : length.back() + Distance(p, line.back()));
        line.push_back(p);
    }
    row.clear();
    size_t k = 1;
    for (int j = 0; j < across; ++j) {
        const float wanted = length.back() * float(j) / float(across);
        while (k < fine && length[k] < wanted) ++k;
        Vec3 p = at(widest * (float(k) - 1 + InverseLerp(length[k - 1], length[k], wanted)) / fine);
        if (j == 0) p.x = 0;
        row.push_back(AddVertex(p));
    }
    row.push_back(rim);
}
