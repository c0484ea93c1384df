#pragma once
#include "engine/net/NetCalls.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/multiplayer/ATARV_NetComponent.h"
#include "traffic_ai/police/TARV_AI_Cop.h"

class VOKA_CarController;

// Knows the police cars of the scene, those below its object, and brings wrecked ones back when nobody is near.
class TARV_CopsManager : public ATARV_NetComponent, public ITARV_CheckEditorError, public NetCallable {
public:
    std::vector<Ref<TARV_AI_Cop>> allCops;

    static Ref<TARV_CopsManager> Instance() { return FoundInScene<TARV_CopsManager>(); }
    void AddNewCop(Ref<TARV_AI_Cop> cop) { allCops.push_back(cop); }
    void GetAllCops() { allCops = node->AllInTree<TARV_AI_Cop>(Which::All); }

    void RestoreCop(Ref<TARV_AI_Cop> cop); // in a room: on all machines
    static void RestoreCopLocal(Ref<TARV_AI_Cop> cop);
    void RPC_RestoreCop(int viewId);

    std::vector<std::string> CheckErrors() override;

    void Created() override { GetAllCops(); }
    void Frame() override;
    void SetDefaults() override { GetAllCops(); }

    FIELDS(ATARV_NetComponent, allCops)
    CALLS((RPC_RestoreCop, FromMaster, Heavy))

private:
    bool NobodyNear(const TARV_AI_Cop& cop);
};
