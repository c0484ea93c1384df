#pragma once
#include "game/core/ATARV_Component.h"
#include "game/missions/TARV_Marker_MultiplayerMission.h"

// Starts the mission of the marker in which the player stands, by key or button.
class TARV_MissionMarkerInputHandler : public ATARV_Component {
public:
    Ref<TARV_Marker_MultiplayerMission> currentMultiplayerMarker;

    static Ref<TARV_MissionMarkerInputHandler> Instance(); // created when the scene has none

    bool IsMarkerActive() const { return bool(currentMultiplayerMarker); }
    void Interact();
    void OnEnteredMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker) { currentMultiplayerMarker = marker; }
    void OnExitedMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker);

    void Frame() override;

    FIELDS(ATARV_Component)
};
