#include "content/cars/body/Ties.h"
#include "engine/render/Mesh.h"
#include <algorithm>
#include <array>
#include <numeric>
#include <tuple>

namespace {

constexpr float reach = 0.06f;    // m, furthest that a fitting stands off
constexpr int tiesPerCorner = 3;

// The separate pieces of a mesh. Vertices in one place count as one.
class Pieces {
public:
    explicit Pieces(const Mesh& mesh) : vertices(mesh.Vertices()), root(vertices.size()), size(vertices.size(), 0)
    {
        std::iota(root.begin(), root.end(), 0u);
        corners = root;
        const auto place = [this](uint32_t i) { return std::tie(vertices[i].x, vertices[i].y, vertices[i].z); };
        std::sort(corners.begin(), corners.end(), [&](uint32_t a, uint32_t b) { return place(a) < place(b); });
        for (size_t i = 1; i < corners.size(); ++i)
            if (place(corners[i]) == place(corners[i - 1])) Join(corners[i], corners[i - 1]);
        for (int part = 0; part < mesh.PartCount(); ++part) {
            const std::span<const uint32_t> indices = mesh.Indices(part);
            for (size_t i = 0; i + 2 < indices.size(); i += 3)
                Join(indices[i], indices[i + 1]), Join(indices[i], indices[i + 2]);
        }
        corners.erase(std::unique(corners.begin(), corners.end(),
                                  [&](uint32_t a, uint32_t b) { return place(a) == place(b); }),
                      corners.end());
        for (const uint32_t corner : corners) ++size[Of(corner)];
    }

    // The nearest vertices of larger pieces.
    template<class F> void EachTie(F&& tie)
    {
        for (size_t i = 0; i < corners.size(); ++i) {
            std::array<std::pair<float, uint32_t>, tiesPerCorner> nearest;
            nearest.fill({reach * reach, corners[i]});
            const int own = size[Of(corners[i])];
            const auto look = [&](uint32_t other) { // false: too far along x, as all that follow
                const Vec3 way = vertices[other] - vertices[corners[i]];
                if (std::fabs(way.x) > reach) return false;
                if (LengthSquared(way) < nearest.back().first && size[Of(other)] > own) {
                    nearest.back() = {LengthSquared(way), other};
                    std::sort(nearest.begin(), nearest.end());
                }
                return true;
            };
            for (size_t k = i + 1; k < corners.size() && look(corners[k]); ++k) {}
            for (size_t k = i; k > 0 && look(corners[k - 1]); --k) {}
            for (const auto& [distance, other] : nearest)
                if (other != corners[i]) tie(corners[i], other);
        }
    }

private:
    uint32_t Of(uint32_t vertex)
    {
        while (root[vertex] != vertex) vertex = root[vertex] = root[root[vertex]];
        return vertex;
    }
    void Join(uint32_t a, uint32_t b) { root[Of(a)] = Of(b); }

    std::span<const Vec3> vertices;
    std::vector<uint32_t> root, corners; // corners: one vertex of each place, by x
    std::vector<int> size;               // corners of each piece, at its root
};

} // namespace

void TieFittings(Mesh& panel)
{
    std::vector<uint32_t> indices(panel.Indices().begin(), panel.Indices().end());
    Pieces(panel).EachTie([&](uint32_t corner, uint32_t below) { indices.insert(indices.end(), {corner, below, below}); });
    panel.SetIndices(indices);
}
