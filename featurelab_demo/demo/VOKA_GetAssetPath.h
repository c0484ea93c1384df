#pragma once
#include "engine/core/Object.h"

// Only authoring tools know where an asset lies. The game goes by the paths that the registries hold.
struct VOKA_GetAssetPath {
    static std::string GetAssetPath(Ref<Asset>) { return {}; }
};
struct VOKA_RealtimeGetAssetPath {
    static std::string GetAssetPath(Ref<Asset>) { return {}; }
};
