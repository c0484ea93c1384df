#include "content/missions/SignHint.h"
#include "engine/ui/Optional.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/missions/TARV_Marker_MultiplayerMission.h"

void SignHint::Frame()
{
    using Marker = TARV_Marker_MultiplayerMission;
    const Ref<Marker> marker = node->InParents<Marker>();
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    const bool open =
        marker && marker->logicalState == Marker::MarkerLogicalState::Ready && gameplay && !gameplay->OnMission();
    const Hint now = !open ? Hint::None : marker->playerInZone ? Hint::Press : Hint::DriveIn;
    if (std::exchange(shown, now) == now) return;
    if (now == Hint::Press)
        Write(line, "Press " + Marker::GetConfirmKeyName() + " to begin");
    else
        Write(line, now == Hint::DriveIn ? "Drive into the ring" : "");
}
