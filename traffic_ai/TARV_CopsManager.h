#pragma once
#include "game/core/ATARV_Manager.h"
#include "traffic_ai/TARV_AI_Cop.h"

// Knows the police cars of the scene: those below its object.
class TARV_CopsManager : public ATARV_Manager {
public:
    std::vector<Ref<TARV_AI_Cop>> allCops;

    static Ref<TARV_CopsManager> Instance() { return FoundInScene<TARV_CopsManager>(); }
    void GetAllCops() { allCops = node->AllInTree<TARV_AI_Cop>(Which::All); }
    void AddNewCop(Ref<TARV_AI_Cop> cop) { allCops.push_back(cop); }

    void Created() override { GetAllCops(); }

    FIELDS(ATARV_Manager, allCops)
};
