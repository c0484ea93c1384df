#include "content/places/SceneMeshes.h"
#include "engine/core/Node.h"
#include "engine/physics/Collider.h"
#include "engine/render/Model.h"

void SceneMeshes::Destroyed()
{
    node->EachInTree<Model>(Which::All, [](Model& model) { DestroyNow(model.mesh); });
    node->EachInTree<MeshCollider>(Which::All, [](MeshCollider& collider) { DestroyNow(collider.mesh); });
}
