#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Node.h"
#include "engine/render/AuthorDrawing.h"

// A place around which no traffic car appears, while it is switched on.
class NIVO_DontSpawnAround : public Component, public ForAuthors {
public:
    float radius = 25; // m

    static inline Event<Ref<NIVO_DontSpawnAround>> OnDontSpawnAroundSpawned, OnDontSpawnAroundDisabled;
    static void ResetStatics() { OnDontSpawnAroundSpawned.Clear(), OnDontSpawnAroundDisabled.Clear(); }

    void Enabled() override { OnDontSpawnAroundSpawned.Raise(this); }
    void Disabled() override { OnDontSpawnAroundDisabled.Raise(this); }
    void DrawForAuthors(AuthorDrawing& drawing) override { drawing.WireSphere(node->Position(), radius, {1, 0, 0, 1}); }

    FIELDS(Component, radius)
};
