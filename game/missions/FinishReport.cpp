#include "game/missions/FinishReport.h"
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "game/core/NamedLog.h"

void FinishReport::Sent() { finishRequestSentTime = Clock::RealTime(); }

FinishReport::Due FinishReport::Check(std::string_view speaker)
{
    if (finishRequestSentTime < 0 || Clock::RealTime() - finishRequestSentTime < MASTER_RESPONSE_TIMEOUT)
        return Due::Nothing;
    const NamedLog log{speaker};
    if (finishRetryCount >= MAX_FINISH_RETRIES) {
        log.Warn("Master response timeout - max retries reached, completing locally as fallback.");
        Answered();
        return Due::GiveUp;
    }
    log.Warn(Format("Master response timeout - retrying ({0}/{1}).", ++finishRetryCount, MAX_FINISH_RETRIES));
    Sent();
    return Due::Resend;
}
