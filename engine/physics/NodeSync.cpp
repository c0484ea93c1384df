#include "engine/physics/NodeSync.h"
#include "engine/physics/BodyCore.h"
#include "engine/physics/ColliderCore.h"

NodeUse& NodeSync::Use(Node& node)
{
    auto [use, added] = uses.try_emplace(&node);
    if (added) node.Watch(watcherPhysics);
    return use->second;
}

void NodeSync::Forget(Node& node, BodyCore* body, ColliderCore* collider)
{
    const auto use = uses.find(&node);
    if (use == uses.end()) return;
    if (body && use->second.body == body) use->second.body = nullptr; // its successor may be there already
    if (collider) std::erase(use->second.colliders, collider);
    if (use->second.body || !use->second.colliders.empty()) return;
    uses.erase(use);
    node.Unwatch(watcherPhysics);
}

void NodeSync::NoteMoves()
{
    for (Node* node : TakeMoved(watcherPhysics))
        if (auto found = uses.find(node); found != uses.end()) {
            NodeUse& use = found->second;
            if (!std::exchange(use.moved, true)) moved.push_back(node);
            use.outside = !inCallbacks;
            use.written = use.body && use.body->NodeWasWritten();
        }
}

NodeUse* NodeSync::Find(const Node& node)
{
    const auto use = uses.find(&node);
    return use == uses.end() ? nullptr : &use->second;
}

bool NodeSync::TakeOver()
{
    NoteMoves();
    bool depthsChanged = false;
    for (size_t i = 0; i < moved.size(); ++i) {
        const auto found = uses.find(moved[i]);
        if (found == uses.end() || !found->second.moved) continue;
        NodeUse& use = found->second;
        use.moved = use.written = false;
        if (BodyCore* body = use.body) {
            const int depth = body->depth;
            body->FindAbove();
            depthsChanged = depthsChanged || depth != body->depth;
            if (body->carrier && !body->IsFitted()) body->Release();
            if (body->carrier) body->PlaceObjects();
            else if (body->NodeWasWritten()) body->PlaceFromNode(use.outside);
        }
        for (ColliderCore* c : use.colliders) {
            c->FindBody();
            c->Moved();
        }
    }
    moved.clear();
    return depthsChanged;
}
