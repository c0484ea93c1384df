#include "game/core/TARV.h"
#include "engine/core/Event.h"
#include "engine/core/Frame.h"
#include "engine/core/Log.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_Settings.h"

static AtStartFunction forgetTimeScale{[] { TARV::defaultTimeScale = -1; }};

// The markup is for the developers' console.
static void Write(LogKind kind, std::string_view colour, std::string_view message, const Object* context = nullptr)
{
    std::string line = "<color=";
    line.append(colour).append(">[TARV]</color> ").append(message);
    Log(kind, line, context);
    TARV_Events::Event_OnDebugLog(message, kind);
}

void TARV::DebugLog(std::string_view message)
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->enableDebugMessages) Write(LogKind::Message, "blue", message);
}
void TARV::DebugLogWarning(std::string_view message, const Object* context)
{
    Write(LogKind::Warning, "yellow", message, context);
}
void TARV::DebugLogError(std::string_view message, const Object* context)
{
    Write(LogKind::Error, "red", message, context);
}

// ---- layers ----

int TARV::GetLayerIndex(std::string_view layerName) { return layerName.empty() ? -1 : LayerNamed(layerName); }
bool TARV::LayerExists(std::string_view layerName) { return GetLayerIndex(layerName) != -1; }
LayerMask TARV::GetLayerMask(std::string_view layerName) { return LayerBit(GetLayerIndex(layerName)); }
bool TARV::IsOnLayer(Ref<Node> obj, std::string_view layerName)
{
    return obj && LayerExists(layerName) && obj->layer == GetLayerIndex(layerName);
}

void TARV::SetLayerRecursively(Ref<Node> obj, std::string_view layerName, bool recursive)
{
    if (!obj) return;
    const int layer = GetLayerIndex(layerName);
    if (layer == -1)
        return DebugLogWarning("SetLayerRecursively: Layer '" + std::string(layerName) +
                                   "' does not exist in the project. Please add it to Tags and Layers.",
                               obj.Pointer());
    if (recursive) obj->SetLayerInTree(layer);
    else obj->layer = layer;
}

static bool MoveToLayer(Node& node, int layer, bool recursive)
{
    bool moved = node.layer != layer;
    node.layer = layer;
    for (int i = 0; recursive && i < node.ChildCount(); ++i) moved |= MoveToLayer(*node.Child(i), layer, true);
    return moved;
}

bool TARV::EnsureLayer(Ref<Node> obj, std::string_view layerName, bool recursive)
{
    if (!obj) return false;
    if (const Ref<TARV_Settings> settings = TARV_Settings::Instance(); settings && !settings->enableAutoLayerManagement)
        return false;
    const int layer = GetLayerIndex(layerName);
    if (layer != -1) return MoveToLayer(*obj, layer, recursive);
    DebugLogWarning("EnsureLayer: Layer '" + std::string(layerName) + "' does not exist in the project.",
                    obj.Pointer());
    return false;
}
