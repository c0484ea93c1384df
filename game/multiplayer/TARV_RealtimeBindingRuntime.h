#pragma once
#include "game/multiplayer/TARV_NetworkBinding.h"

// Turns bindings into network views: all of a batch, or none when one of them is unsound. Misuse throws.
struct TARV_RealtimeBindingRuntime {
    using Bindings = std::vector<Ref<TARV_NetworkBinding>>;

    static void Prepare(Ref<Node> root, TARV_NetworkObjectOrigin);
    static Bindings PrepareScene(const Scene&); // all that the scene holds
    static void PrepareBindings(const Bindings&, TARV_NetworkObjectOrigin);
    static void InstallPrefabPool(); // nothing inside a room

private:
    static void Check(const Bindings& batch, const Bindings& pending, TARV_NetworkObjectOrigin);
    static void CheckObserved(const TARV_NetworkBinding&, const Bindings& batch);
    static void MakeViews(const Bindings& pending);
    static void Configure(TARV_NetworkBinding&);
};
