#include "engine/core/Log.h"
#include "engine/core/Node_Tree.h"
#include "engine/core/ObjectState.h"
#include "engine/core/Waking.h"

namespace {
struct Copying {
    CopyMap map;
    std::vector<std::pair<Component*, Component*>> components; // of the source, of the copy

    Node* Tree(Node& source)
    {
        const NodeState& from = StateOf(source);
        Node* copy = model::NewBareNode(source.name);
        NodeState& to = StateOf(*copy);
        copy->tag = source.tag;
        copy->layer = source.layer;
        to.ownActive = from.ownActive;
        to.local = from.local;
        map.Note(source, *copy);
        for (Component* c : from.components)
            if (!c->IsCondemned()) {
                Component* made = model::MakeComponent(c->Class(), *copy);
                map.Note(*c, *made);
                components.push_back({c, made});
            }
        for (size_t i = 0; i < from.children.size(); ++i) {
            Node* child = Tree(*from.children[i]);
            StateOf(*child).parent = copy;
            to.children.push_back(child);
        }
        return copy;
    }

    void Fields()
    {
        for (auto& [from, made] : components) {
            CopyFields(made, from, from->Class().Fields(*from), &map);
            StateOf(*made).enabled = from->IsEnabled();
        }
    }
};

Ref<Node> Copy(Ref<Node> source, Ref<Node> below, const Vec3* position = nullptr, const Quat* rotation = nullptr)
{
    if (!source) {
        LogError("Instantiate: there is nothing to copy");
        return {};
    }
    Copying copying;
    Node* copy = copying.Tree(*source);
    copying.Fields();
    copy->name += "(Clone)";
    Node* parent = below.Pointer();
    model::Attach(*copy, parent);
    if (parent && parent->IsTemplate()) model::SetTemplate(*copy, true);
    if (position) copy->SetPose(*position, *rotation);
    if (copy->OwnActive() && (!parent || parent->ActiveInTree())) model::Activate(*copy);
    return copy;
}
} // namespace

Ref<Node> Instantiate(Ref<Node> source, Vec3 position, Quat rotation, Ref<Node> parent)
{
    return Copy(source, parent, &position, &rotation);
}

Ref<Node> Instantiate(Ref<Node> source, Ref<Node> parent) { return Copy(source, parent); }
