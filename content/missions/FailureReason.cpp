#include "content/missions/FailureReason.h"
#include "engine/core/Node.h"
#include "game/core/TARV.h"
#include "game/missions/ATARV_Mission.h"

void FailureReason::Enabled()
{
    if (const Ref<ATARV_Mission> mission = node->Get<ATARV_Mission>())
        mission->missionFailedInfo = TARV::IsMultiplayer() ? "Failed!" : alone;
}
