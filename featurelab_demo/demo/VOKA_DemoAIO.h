#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"
#include <string>
#include <vector>

struct Scene;

// The menu of the demo scenes. It outlives them all: in a demo only its back button shows.
class VOKA_DemoAIO : public VOKA_GenericComponent {
public:
    Ref<Node> content, loading, credits, back;
    std::vector<Ref<Node>> realtimeButtons, sharedAssetsButtons, cityTrafficButtons;
    Ref<Node> realtimeInfo, sharedAssetsInfo, cityTrafficInfo; // shown when their group is not available

    static inline Ref<VOKA_DemoAIO> Instance;
    static void ResetStatics() { Instance = {}; }

    void LoadScene(const std::string& path);

    void Created() override;
    void Started() override;
    void Destroyed() override;

    FIELDS(VOKA_GenericComponent, content, loading, credits, back, realtimeButtons, sharedAssetsButtons,
           cityTrafficButtons, realtimeInfo, sharedAssetsInfo, cityTrafficInfo)

private:
    void OnSceneChanged();
};
