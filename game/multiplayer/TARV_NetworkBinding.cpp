#include "game/multiplayer/TARV_NetworkBinding.h"
#include "engine/net/NetView.h"
#include "game/multiplayer/TARV_RealtimeBindingRuntime.h"

Ref<TARV_NetworkBinding> TARV_NetworkBinding::Ensure(Node& node, Use use)
{
    if (const Ref<TARV_NetworkBinding> present = node.Get<TARV_NetworkBinding>()) return present;
    const Ref<TARV_NetworkBinding> binding = node.Add<TARV_NetworkBinding>();
    binding->synchronization = int(use == Use::Streams ? NetView::Sync::Unreliable : NetView::Sync::Off);
    binding->observableSearch = int(use == Use::Streams ? NetView::Search::All : NetView::Search::Manual);
    return binding;
}

void TARV_NetworkBinding::Created()
{
    if (preparation == Preparation::None)
        TARV_RealtimeBindingRuntime::Prepare(node->TopParent(), TARV_NetworkObjectOrigin::LocalClone);
}
