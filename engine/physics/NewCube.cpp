#include "engine/physics/NewCube.h"
#include "engine/physics/Collider.h"

static void (*addCubeLook)(Node&) = nullptr;
void SetCubeLook(void (*addLook)(Node&)) { addCubeLook = addLook; }

Ref<Node> NewCube(std::string name, Ref<Node> parent)
{
    Ref<Node> cube = NewNode(std::move(name), parent);
    cube->Add<BoxCollider>();
    if (addCubeLook) addCubeLook(*cube);
    return cube;
}
