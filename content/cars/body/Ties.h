#pragma once

class Mesh;

// Joins whatever is screwed onto a panel to the sheet below by triangles without area. Nobody sees them, but the panel
// then bends together with its plate, slats and handles.
void TieFittings(Mesh& panel);
