#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/ObjectModel.h"

#include <algorithm>

namespace {
struct Condemned {
    Ref<Object> target;
    double due;
};
std::vector<Condemned> queue;
std::vector<Object*> buried; // references are dead, memory is freed at the frame's end
} // namespace

void Destroy(Ref<Object> target, float afterGameSeconds)
{
    Object* object = target.Pointer();
    if (!object) return;
    const bool later = afterGameSeconds > 0;
    if (auto* c = dynamic_cast<Component*>(object)) {
        if (c->node->IsTemplate() && !Model::Holding()) return;
        if (!later) Model::Hide(c);
    } else if (auto* node = dynamic_cast<Node*>(object); node && node->IsTemplate() && !Model::Holding()) return;
    queue.push_back({target, later ? Clock::time + afterGameSeconds : -1e300});
}

void DestroyNow(Ref<Object> target)
{
    if (Object* object = target.Pointer()) Model::DestroyTarget(object);
}

// Destroyed alone, a component is out of all searches at once, while references and callbacks go on.
void Model::Hide(Component* c)
{
    c->hidden = true;
    Unlist(c);
}

void Model::DestroyTarget(Object* object)
{
    if (auto* node = dynamic_cast<Node*>(object)) {
        if (node->dying) return;
        DestroyTrees({&node, 1});
    } else if (auto* c = dynamic_cast<Component*>(object)) DestroyComponent(c);
    else {
        Kill(*object);
        buried.push_back(object);
    }
}

void Model::DestroyComponent(Component* c)
{
    if (c->dying) return;
    c->dying = true;
    Hide(c);
    EndRoutines(c);
    c->enabled = false;
    SwitchOff(c);
    if (c->created) {
        c->created = false;
        try {
            c->Destroyed();
        } catch (...) { ReportException(c, "Destroyed"); }
    }
    std::erase(c->node->components, c);
    Bury(c);
}

void Model::Bury(Component* c)
{
    EndRoutines(c);
    EndCalls(c);
    Unlist(c);
    c->awake = false;
    if (BoundRoutines(*c)) EndRoutinesOf(*c);
    Kill(*c);
    buried.push_back(c);
}

void Model::Bury(Node& node)
{
    for (Node* child : node.children) Bury(*child);
    for (Component* c : node.components) Bury(c);
    node.dying = true;
    ForgetMoved(node);
    Kill(node);
    buried.push_back(&node);
}

void Model::WorkOffDestroyQueue()
{
    if (queue.empty()) return;
    for (size_t i = 0; i < queue.size(); ++i) { // grows while callbacks run
        if (queue[i].due > Clock::time) continue;
        if (Object* object = std::exchange(queue[i].target, {}).Pointer()) DestroyTarget(object);
    }
    std::erase_if(queue, [](const Condemned& c) { return !c.target; });
}

void Model::FreeMemory()
{
    while (!buried.empty()) {
        ForgetFreed();
        std::vector<Object*> dead;
        dead.swap(buried);
        for (Object* object : dead) delete object;
    }
}
