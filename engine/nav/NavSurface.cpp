#include "engine/nav/NavSurface.h"
#include "engine/nav/NavMesh.h"

void NavSurface::Enabled()
{
    NavMesh::SurfacesChanged();
    NavMesh::Prepare();
}
void NavSurface::Disabled() { NavMesh::SurfacesChanged(); }
