// Waking and switching off: flags first, then the callbacks, sorted by execution order and tree order.
#include "engine/core/Frame.h"
#include "engine/core/ObjectModel.h"

#include <algorithm>
#include <climits>

namespace {
// Nested calls stack their lists here, so that nothing is allocated once the stack has grown.
std::vector<WakeEntry> stack;

struct SortedComponents {
    size_t first = stack.size(), count = 0;
    ~SortedComponents() { stack.resize(first); }

    void Add(Component* c, int order) { stack.push_back({c, order, uint32_t(count++)}); }
    void Sort()
    {
        std::sort(stack.begin() + first, stack.end(), [](const WakeEntry& a, const WakeEntry& b) {
            return a.order != b.order ? a.order < b.order : a.index < b.index;
        });
    }
    Component* operator[](size_t i) const { return stack[first + i].component; }
};

int OffOrder(const ClassInfo& info) { return info.order <= engineOrder ? INT_MAX : info.order; }
} // namespace


void Model::UpdateActiveFlags(Node& node)
{
    const bool active = node.ownActive && !node.isTemplate && !node.dying && (!node.parent || node.parent->activeInTree);
    if (active == node.activeInTree) return;
    node.activeInTree = active;
    for (Node* child : node.children) UpdateActiveFlags(*child);
}

void Model::Activate(Node& node)
{
    UpdateActiveFlags(node);
    if (Holding()) Hold(node);
    else {
        Node* root = &node;
        Wake({&root, 1});
    }
}

void Model::Deactivate(Node& node)
{
    UpdateActiveFlags(node);
    Node* root = &node;
    SwitchOff({&root, 1});
}

namespace {
template<class F> void EachComponent(Node& node, F&& visit)
{
    for (Component* c : node.Components()) visit(c);
    for (int i = 0, n = node.ChildCount(); i < n; ++i) EachComponent(*node.Child(i).Pointer(), visit);
}
} // namespace

void Model::Wake(std::span<Node* const> roots)
{
    SortedComponents woken;
    for (Node* root : roots)
        EachComponent(*root, [&](Component* c) {
            if (c->node->activeInTree && !(c->created && c->awake)) woken.Add(c, c->info->order);
        });
    woken.Sort();
    for (size_t i = 0; i < woken.count; ++i) WakeOne(woken[i]);
}

// Asks anew before each callback: those before it may have switched off, destroyed or moved this one.
void Model::WakeOne(Component* c)
{
    if (!c->Alive() || !c->node->activeInTree) return;
    if (!c->created) {
        c->created = true;
        try {
            c->Created();
        } catch (...) { ReportException(c, "Created"); }
        if (!c->Alive() || !c->node->activeInTree) return;
    }
    if (!c->enabled || c->awake) return;
    c->awake = true;
    JoinPasses(c);
    if (!c->started) AwaitStart(c);
    try {
        c->Enabled();
    } catch (...) { ReportException(c, "Enabled"); }
}

void Model::SwitchOff(std::span<Node* const> roots)
{
    SortedComponents off;
    for (Node* root : roots)
        EachComponent(*root, [&](Component* c) {
            if (c->awake || c->routines) off.Add(c, OffOrder(*c->info));
        });
    off.Sort();
    for (size_t i = 0; i < off.count; ++i) // while every component there still works
        if (off[i]->routines && !off[i]->node->activeInTree) EndRoutines(off[i]);
    for (size_t i = 0; i < off.count; ++i)
        if (!(off[i]->enabled && off[i]->node->activeInTree)) SwitchOff(off[i]); // active again: left alone
}

void Model::SwitchOff(Component* c)
{
    if (!c->awake) return;
    c->awake = false;
    try {
        c->Disabled();
    } catch (...) { ReportException(c, "Disabled"); }
}

void Component::SetEnabled(bool on)
{
    if (enabled == on || (node->IsTemplate() && !Model::Holding())) return;
    enabled = on;
    if (!on) Model::SwitchOff(this);
    else if (created && node->ActiveInTree()) Model::WakeOne(this); // not created yet: its turn is still to come
}

void Model::DestroyTrees(std::span<Node* const> roots)
{
    for (Node* root : roots) {
        root->dying = true;
        UpdateActiveFlags(*root);
    }
    SwitchOff(roots);

    SortedComponents gone;
    for (Node* root : roots)
        EachComponent(*root, [&](Component* c) { gone.Add(c, OffOrder(*c->info)); });
    gone.Sort();
    for (size_t i = 0; i < gone.count; ++i)
        if (Component* c = gone[i]; c->created) {
            c->created = false;
            try {
                c->Destroyed();
            } catch (...) { ReportException(c, "Destroyed"); }
        }
    for (Node* root : roots) {
        Detach(*root);
        Bury(*root);
    }
}
