#include "engine/render/Model.h"

#include "engine/render/RenderList.h"

Model::~Model() { RenderList::Remove(this); }

void Model::Enabled() { RenderList::Add(this); }

void Model::Disabled() { RenderList::Remove(this); }

Ref<Mesh> Model::OwnMesh()
{
    if (!mesh) return {};
    if (!ownMesh || !(ownMesh == mesh)) mesh = ownMesh = Mesh::Copy(mesh);
    return ownMesh;
}

Box Model::LocalBounds() const { return mesh ? mesh->bounds : Box{}; }
