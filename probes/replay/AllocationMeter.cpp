#include "probes/replay/AllocationMeter.h"

Routine AllocationMeter::MeasureQuiet()
{
    quietMin = unmeasured, quietMax = 0;
    for (int frame = 0; frame < ALLOC_BASELINE_FRAMES; frame++) {
        co_await NextFrame();
        quietMin = std::min(quietMin, LastFrame());
        quietMax = std::max(quietMax, LastFrame());
    }
}

Routine AllocationMeter::MeasureControl()
{
    return Measure(control, [this] { RunPositiveControl(); });
}

void AllocationMeter::RunPositiveControl()
{
    for (std::unique_ptr<Empty>& slot : controlSink) slot = std::make_unique<Empty>();
}
