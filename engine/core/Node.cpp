#include "engine/core/Log.h"
#include "engine/core/ObjectModel.h"
#include "engine/math/Matrix.h"
#include "engine/math/Rotation.h"

#include <array>

// ---- layers ----

namespace {
std::array<std::string, 32>& LayerNames()
{
    static std::array<std::string, 32> names = [] {
        std::array<std::string, 32> n;
        n[0] = "Default", n[layerIgnoreRaycast] = "Ignore Raycast", n[layerUI] = "UI";
        return n;
    }();
    return names;
}
} // namespace

int LayerNamed(std::string_view name)
{
    if (!name.empty())
        for (int i = 0; i < 32; ++i)
            if (LayerNames()[i] == name) return i;
    return -1;
}
std::string_view LayerName(int layer) { return layer >= 0 && layer < 32 ? LayerNames()[layer] : std::string_view(); }
void NameLayer(int layer, std::string name)
{
    if (layer >= 0 && layer < 32) LayerNames()[layer] = std::move(name);
}

void Node::SetLayerInTree(int value)
{
    layer = value;
    for (Node* child : children) child->SetLayerInTree(value);
}

// ---- components ----

namespace {
Node* nodeUnderConstruction = nullptr;
uint64_t nextSequence = 1;
} // namespace

Component::Component() : node(nodeUnderConstruction) {}

Component* Model::MakeComponent(const ClassInfo& info, Node& node)
{
    Node* outer = std::exchange(nodeUnderConstruction, &node);
    Component* component = nullptr;
    try {
        component = info.make(node);
    } catch (...) {
        nodeUnderConstruction = outer;
        throw;
    }
    nodeUnderConstruction = outer;
    component->info = &info;
    component->sequence = nextSequence++;
    node.components.push_back(component);
    if (!node.isTemplate) List(component);
    return component;
}

Component* Node::AddComponent(const ClassInfo& info)
{
    if (info.onePerNode)
        for (Component* present : components)
            if (present->info == &info && !present->hidden) {
                LogWarning("\"" + name + "\" has a " + info.name + " already; a second one is not added", this);
                return present;
            }
    if (!info.make) {
        LogError("\"" + name + "\": " + info.name + " is abstract and can't be added", this);
        return nullptr;
    }
    info.addNeeded(*this);
    Component* component = Model::MakeComponent(info, *this);
    if (Model::Holding()) {
        Model::HoldAuthored(component);
        Model::Hold(*this);
    } else if (activeInTree) Model::WakeOne(component);
    return component;
}

void Model::List(Component* c)
{
    if (c->listed) return;
    auto& info = const_cast<ClassInfo&>(*c->info);
    c->listed = true;
    Component* after = info.last;
    while (after && after->sequence > c->sequence) after = after->previousOfClass; // a template that came to life
    c->previousOfClass = after;
    c->nextOfClass = after ? after->nextOfClass : info.first;
    (c->previousOfClass ? c->previousOfClass->nextOfClass : info.first) = c;
    (c->nextOfClass ? c->nextOfClass->previousOfClass : info.last) = c;
}

void Model::Unlist(Component* c)
{
    if (!c->listed) return;
    auto& info = const_cast<ClassInfo&>(*c->info);
    (c->previousOfClass ? c->previousOfClass->nextOfClass : info.first) = c->nextOfClass;
    (c->nextOfClass ? c->nextOfClass->previousOfClass : info.last) = c->previousOfClass;
    c->previousOfClass = c->nextOfClass = nullptr;
    c->listed = false;
}

std::string Component::DisplayText() const { return node->name + " (" + info->name + ")"; }

// ---- tree ----

Node* Model::NewBareNode(std::string name)
{
    Node* node = new Node;
    node->name = std::move(name);
    return node;
}

Ref<Node> NewNode(std::string name, Ref<Node> parent, bool active)
{
    Node* node = Model::NewBareNode(std::move(name));
    node->ownActive = active;
    Model::Attach(*node, parent.Pointer());
    if (parent) node->isTemplate = parent->isTemplate;
    Model::UpdateActiveFlags(*node);
    return node;
}

void Model::Attach(Node& node, Node* parent)
{
    node.parent = parent;
    if (parent) parent->children.push_back(&node);
    else {
        node.scene = &CurrentScene();
        node.scene->roots.push_back(&node);
    }
}

void Model::Detach(Node& node)
{
    if (!node.parent && !node.scene) return; // root of a template
    auto& siblings = node.parent ? node.parent->children : node.scene->roots;
    siblings.erase(std::find(siblings.begin(), siblings.end(), &node));
    node.parent = nullptr;
    node.scene = nullptr;
}

void Model::SetTemplate(Node& node, bool on)
{
    node.isTemplate = on;
    for (Component* c : node.components) on ? Unlist(c) : List(c);
    for (Node* child : node.children) SetTemplate(*child, on);
}

void Node::SetParent(Ref<Node> newParent, Keep keep)
{
    Node* target = newParent.Pointer();
    if (target == parent || dying) return;
    if (target && target->IsBelow(*this)) {
        LogError("\"" + name + "\" can't be put below itself", this);
        return;
    }
    const Pose before = World();
    Model::Detach(*this);
    Model::Attach(*this, target);
    if (keep == Keep::World) {
        const Vec3 scale = target ? target->Scale() : Vec3::One();
        for (int axis = 0; axis < 3; ++axis) local.scale[axis] = scale[axis] != 0 ? before.scale[axis] / scale[axis] : 0;
        SetPose(before.position, before.rotation);
    } else PoseChanged();
    TellParentChanged(keep);

    const bool intoTemplate = target && target->isTemplate;
    if (intoTemplate != isTemplate) Model::SetTemplate(*this, intoTemplate);
    const bool active = ownActive && (target ? target->activeInTree : !isTemplate);
    if (active && !activeInTree) Model::Activate(*this);
    else if (!active && activeInTree) Model::Deactivate(*this);
}

void Node::SetActive(bool on)
{
    if (ownActive == on || dying) return;
    if (isTemplate && !Model::Holding()) return;
    ownActive = on;
    if (on && (parent ? parent->activeInTree : !isTemplate)) Model::Activate(*this);
    else if (!on && activeInTree) Model::Deactivate(*this);
}

bool Node::SurvivesLoads() const
{
    const Node* top = this;
    while (top->parent) top = top->parent;
    return top->scene == &Model::Survivors();
}

Ref<Node> Node::TopParent() const
{
    const Node* top = this;
    while (top->parent) top = top->parent;
    return const_cast<Node*>(top);
}

Ref<Node> Node::Child(int index) const
{
    return index >= 0 && index < ChildCount() ? Ref<Node>(children[index]) : Ref<Node>();
}

Ref<Node> Node::ChildNamed(std::string_view path) const
{
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    for (Node* child : children)
        if (child->name == first) {
            if (slash == path.npos) return child;
            if (Ref<Node> found = child->ChildNamed(path.substr(slash + 1))) return found;
        }
    return {};
}

int Node::SiblingIndex() const
{
    auto& siblings = parent ? parent->children : scene->roots;
    return int(std::find(siblings.begin(), siblings.end(), this) - siblings.begin());
}

void Node::SetSiblingIndex(int index)
{
    auto& siblings = parent ? parent->children : scene->roots;
    const int from = SiblingIndex();
    const int to = std::clamp(index, 0, int(siblings.size()) - 1);
    if (from < to) std::rotate(siblings.begin() + from, siblings.begin() + from + 1, siblings.begin() + to + 1);
    else std::rotate(siblings.begin() + to, siblings.begin() + from, siblings.begin() + from + 1);
    TellParentChanged(Keep::Local);
}

void Node::TellParentChanged(Keep keep)
{
    for (size_t i = 0; i < components.size(); ++i) components[i]->ParentChanged(keep);
}

bool Node::IsBelow(const Node& root) const
{
    for (const Node* n = this; n; n = n->parent)
        if (n == &root) return true;
    return false;
}

Ref<Node> NodeNamed(std::string_view wanted)
{
    const bool path = wanted.starts_with('/');
    if (path) wanted.remove_prefix(1);
    const std::string_view first = wanted.substr(0, wanted.find('/'));

    struct Search {
        static Node* Below(Node* node, std::string_view name)
        {
            if (!node->ActiveInTree()) return nullptr;
            if (node->name == name) return node;
            for (int i = 0; i < node->ChildCount(); ++i)
                if (Node* found = Below(node->Child(i).Pointer(), name)) return found;
            return nullptr;
        }
    };
    auto inScene = [&](const Scene& scene) -> Ref<Node> {
        for (Node* root : scene.roots) {
            if (!path) {
                if (Node* found = Search::Below(root, wanted)) return found;
            } else if (root->ActiveInTree() && root->name == first) {
                Ref<Node> found = first == wanted ? Ref<Node>(root) : root->ChildNamed(wanted.substr(first.size() + 1));
                if (found && found->ActiveInTree()) return found;
            }
        }
        return {};
    };
    if (Ref<Node> found = inScene(Model::CurrentScene())) return found;
    for (const Scene* scene : OfferedScenes())
        if (scene->loaded && scene != &Model::CurrentScene())
            if (Ref<Node> found = inScene(*scene)) return found;
    return inScene(Model::Survivors());
}

// ---- poses ----

namespace {
std::vector<Node*> moved[watcherCount], taken[watcherCount];

Quat CleanRotation(Quat q) // written rotations keep their bits unless they are clearly off
{
    const float square = Dot(q, q);
    if (square == 0) return {};
    return std::abs(square - 1) > 1e-6f ? Normalized(q) : q;
}
Vec3 Divided(Vec3 v, Vec3 scale)
{
    return {scale.x != 0 ? v.x / scale.x : 0, scale.y != 0 ? v.y / scale.y : 0, scale.z != 0 ? v.z / scale.z : 0};
}
} // namespace

void Node::Refresh() const
{
    if (parent) {
        const Pose& p = parent->World();
        world.position = p.position + p.rotation * Scaled(p.scale, local.position);
        world.rotation = p.rotation * local.rotation;
        world.scale = Scaled(p.scale, local.scale);
    } else world = local;
    stale = false;
}

void Node::MarkMoved()
{
    for (int w = 0; w < watcherCount; ++w)
        if (watchers & ~noted & 1 << w) moved[w].push_back(this);
    noted |= watchers;
}

void Node::MarkStale()
{
    if (stale) return; // then all below are, too
    stale = true;
    if (watchers & ~noted) MarkMoved();
    for (Node* child : children) child->MarkStale();
}

void Node::PoseChanged()
{
    stale = false;
    MarkStale();
}

const std::vector<Node*>& TakeMoved(PoseWatcher watcher)
{
    std::swap(moved[watcher], taken[watcher]);
    moved[watcher].clear();
    for (Node* node : taken[watcher]) {
        Model::TakeNote(*node, watcher);
        node->Position(); // fresh again: later writes are noted
    }
    return taken[watcher];
}

void Model::TakeNote(Node& node, int watcher) { node.noted &= uint8_t(~(1 << watcher)); }

void Model::ForgetMoved(Node& node)
{
    for (int w = 0; w < watcherCount; ++w) {
        if (node.noted & 1 << w) std::erase(moved[w], &node);
        if (node.watchers & 1 << w) std::erase(taken[w], &node);
    }
}

void Node::SetPose(Vec3 position, Quat rotation)
{
    rotation = CleanRotation(rotation);
    if (parent) {
        const Pose& p = parent->World();
        local.position = Divided(Conjugate(p.rotation) * (position - p.position), p.scale);
        local.rotation = Conjugate(p.rotation) * rotation;
        PoseChanged();
        world = {position, rotation, Scaled(p.scale, local.scale)}; // read back as written, free of rounding
        stale = false;
    } else {
        local.position = position;
        local.rotation = rotation;
        PoseChanged();
        Refresh();
    }
}

void Node::SetPosition(Vec3 position)
{
    const Pose before = World();
    if (parent) local.position = Divided(Conjugate(parent->world.rotation) * (position - parent->world.position), parent->world.scale);
    else local.position = position;
    PoseChanged();
    world = {position, before.rotation, before.scale};
    stale = false;
}

void Node::SetRotation(Quat rotation)
{
    const Pose before = World();
    rotation = CleanRotation(rotation);
    local.rotation = parent ? Conjugate(parent->world.rotation) * rotation : rotation;
    PoseChanged();
    world = {before.position, rotation, before.scale};
    stale = false;
}

void Node::SetAngles(Vec3 degrees) { SetRotation(Euler(degrees)); }
void Node::SetLocalPosition(Vec3 position) { local.position = position, PoseChanged(); }
void Node::SetLocalRotation(Quat rotation) { local.rotation = CleanRotation(rotation), PoseChanged(); }
void Node::SetLocalPose(Vec3 position, Quat rotation)
{
    local.position = position;
    local.rotation = CleanRotation(rotation);
    PoseChanged();
}
void Node::SetLocalAngles(Vec3 degrees) { SetLocalRotation(Euler(degrees)); }
void Node::SetLocalScale(Vec3 scale) { local.scale = scale, PoseChanged(); }
Vec3 Node::Angles() const { return ::Angles(Rotation()); }
Vec3 Node::LocalAngles() const { return ::Angles(local.rotation); }
void Node::Move(Vec3 alongOwnAxes) { SetPosition(Position() + Rotation() * alongOwnAxes); }
void Node::Turn(Vec3 degrees) { SetLocalRotation(local.rotation * Euler(degrees)); }
void Node::LookAt(Vec3 point, Vec3 up)
{
    if (!IsZero(point - Position())) SetRotation(LookAlong(point - Position(), up));
}

Vec3 Node::PointToLocal(Vec3 p) const
{
    return Divided(Conjugate(World().rotation) * (p - World().position), World().scale);
}
Matrix Node::LocalToWorld() const { return Matrix::Pose(World().position, World().rotation, World().scale); }
Matrix Node::WorldToLocal() const { return Inverse(LocalToWorld()); }

// ---- copies ----

namespace {
Node* CopyTree(Node& source, CopyMap& map, std::vector<std::pair<Component*, Component*>>& pairs)
{
    Node* copy = Model::NewBareNode(source.name);
    copy->tag = source.tag;
    copy->layer = source.layer;
    map.Note(source, *copy);
    for (Component* c : source.Components())
        if (!ObjectAccess::Hidden(*c)) {
            Component* made = Model::MakeComponent(c->Class(), *copy);
            map.Note(*c, *made);
            pairs.push_back({c, made});
        }
    return copy;
}
} // namespace

Ref<Node> Model::Copy(Node& source, Node* parent, const Vec3* position, const Quat* rotation)
{
    CopyMap map;
    std::vector<std::pair<Component*, Component*>> pairs;
    struct Below {
        static Node* Copy(Node& from, CopyMap& map, std::vector<std::pair<Component*, Component*>>& pairs)
        {
            Node* copy = CopyTree(from, map, pairs);
            copy->ownActive = from.ownActive;
            copy->local = from.local;
            copy->stale = true;
            for (size_t i = 0; i < from.children.size(); ++i) {
                Node* child = Copy(*from.children[i], map, pairs);
                child->parent = copy;
                copy->children.push_back(child);
            }
            return copy;
        }
    };
    Node* copy = Below::Copy(source, map, pairs);
    for (auto& [from, made] : pairs) {
        CopyFields(made, from, from->info->Fields(*from), &map);
        made->enabled = from->enabled;
    }
    copy->name += "(Clone)";
    Attach(*copy, parent);
    if (parent && parent->isTemplate) SetTemplate(*copy, true);
    if (position) copy->SetPose(*position, *rotation);
    if (copy->ownActive && (parent ? parent->activeInTree : true)) Activate(*copy);
    return copy;
}

Ref<Node> Instantiate(Ref<Node> source, Vec3 position, Quat rotation, Ref<Node> parent)
{
    if (source) return Model::Copy(*source, parent.Pointer(), &position, &rotation);
    LogError("Instantiate: there is nothing to copy");
    return {};
}

Ref<Node> Instantiate(Ref<Node> source, Ref<Node> parent)
{
    if (source) return Model::Copy(*source, parent.Pointer(), nullptr, nullptr);
    LogError("Instantiate: there is nothing to copy");
    return {};
}
