#include "probes/NewCube.h"
#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"

Ref<Node> NewCube(std::string name, Ref<Node> parent)
{
    static const Ref<Mesh> mesh = MeshBuilder().Box(Vec3::One()).Build("Cube");
    static const Ref<Material> material = Material::Create("Lit");
    const Ref<Node> cube = NewNode(std::move(name), parent);
    cube->Add<BoxCollider>();
    const Ref<Model> model = cube->Add<Model>();
    model->mesh = mesh;
    model->materials = {material};
    return cube;
}
