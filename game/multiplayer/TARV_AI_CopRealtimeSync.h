#pragma once
#include "game/multiplayer/ATARV_NetComponent.h"

class TARV_AI_Cop;
class TARV_Player;

// Tells the room what only the master knows of a police car: its health, whom it chases, and its siren.
class TARV_AI_CopRealtimeSync : public ATARV_NetComponent, public NetStreamed {
public:
    float healthInterpolationSpeed = 10; // 1/s

    // Received
    float syncedHealth = 100;
    int syncedTargetViewID = -1; // none
    bool syncedSirenActive = false;

    void ApplySyncedValues();
    static Ref<TARV_Player> FindPlayerByViewID(int viewID);

    void WriteStream(StreamWriter&) override;
    void ReadStream(StreamReader&, const MessageInfo&) override;

    void Created() override;
    void Started() override;
    void Frame() override;

    FIELDS(ATARV_NetComponent, healthInterpolationSpeed)

private:
    Ref<TARV_AI_Cop> aiCop;
};
