#include "engine/nav/NavAgent.h"
#include "engine/math/Rotation.h"

// Corners closer together than this are one: the bevel that the mesh has at a street corner would look like a very
// tight bend.
static constexpr float sameCorner = 3; // m

void NavAgent::SetSimulatedPosition(Vec3 newPosition)
{
    if (Identical(position, newPosition)) return;
    position = newPosition;
    searched = 0;
}

void NavAgent::SetDestination(Vec3 newDestination)
{
    if (hasDestination && Identical(destination, newDestination)) return;
    destination = newDestination;
    hasDestination = true;
    searched = 0;
}

void NavAgent::Search() const
{
    if (searched == NavMesh::Version()) return;
    searched = NavMesh::Version();
    way.clear();
    if (way.capacity() == 0) way.reserve(64);
    start = NavMesh::Nearest(position);
    if (!hasDestination || !NavMesh::FindWay(start, NavMesh::Nearest(destination), way)) return;
    way.front() = {position.x, start.at.y, position.z};
    size_t kept = 1;
    for (size_t i = 1; i < way.size(); ++i)
        if (i + 1 == way.size() || Distance(way[i], way[kept - 1]) >= sameCorner) way[kept++] = way[i];
    way.resize(kept);
}

bool NavAgent::OnMesh() const
{
    Search();
    return start.face != 0;
}

bool NavAgent::HasPath() const
{
    Search();
    return !way.empty();
}

int NavAgent::Corners(std::span<Vec3> corners) const
{
    Search();
    const size_t count = std::min(corners.size(), way.size());
    std::copy_n(way.begin(), count, corners.begin());
    return int(count);
}
