#include "engine/nav/NavSurface.h"
#include "engine/nav/NavMesh.h"

void NavSurface::Enabled() { NavMesh::SurfacesChanged(); }
void NavSurface::Disabled() { NavMesh::SurfacesChanged(); }
