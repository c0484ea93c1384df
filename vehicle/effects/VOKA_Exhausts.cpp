#include "vehicle/effects/VOKA_Exhausts.h"

#include "engine/core/Node.h"
#include "vehicle/effects/VOKA_Exhaust.h"

void VOKA_Exhausts::Created()
{
    VOKA_Component::Created();
    GetAllExhausts();
}

void VOKA_Exhausts::GetAllExhausts() { _exhausts = node->AllInTree<VOKA_Exhaust>(Which::All); }
