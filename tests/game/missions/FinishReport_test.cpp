#include "game/missions/FinishReport.h"
#include "tests/game/TestGame.h"

TEST(FinishReport, IsSentTwiceMoreAndGivenUpAfterHalfAMinute)
{
    StartGameWithCars();
    const TestLog log;
    FinishReport report;
    report.Sent();
    std::vector<std::pair<long, FinishReport::Due>> steps;
    for (const double start = Clock::RealTime(); Clock::RealTime() - start < 45; OneFrame())
        if (const FinishReport::Due due = report.Check("Race_MP"); due != FinishReport::Due::Nothing)
            steps.emplace_back(std::lround(Clock::RealTime() - start), due);
    using enum FinishReport::Due;
    EXPECT_EQ(steps, (decltype(steps){{10, Resend}, {20, Resend}, {30, GiveUp}}));
    EXPECT_EQ(log.faults.size(), 3u);
}
