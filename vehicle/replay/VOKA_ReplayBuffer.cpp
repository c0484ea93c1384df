#include "vehicle/replay/VOKA_ReplayBuffer.h"
#include "engine/core/Clock.h"
#include <algorithm>

VOKA_ReplayBuffer::VOKA_ReplayBuffer(int capacityFrames, int vehicles, int maxWheelsPerVehicle, int props,
                                     int maxEvents, float step)
    : capacity(std::max(capacityFrames, 1)), maxVehicles(std::max(vehicles, 1)),
      maxWheels(std::max(maxWheelsPerVehicle, 1)), maxProps(std::max(props, 0)),
      stepSeconds(step > 0 ? step : Clock::fixedStep), vehicleFrames(size_t(capacity) * size_t(maxVehicles)),
      wheelFrames(vehicleFrames.size() * size_t(maxWheels)), propFrames(size_t(capacity) * size_t(maxProps)),
      cutFlags(size_t(capacity)), events(size_t(std::max(maxEvents, 1)))
{
    approximateBytes = int64_t(
        vehicleFrames.size() * sizeof(VOKA_ReplayVehicleFrame) + wheelFrames.size() * sizeof(VOKA_ReplayWheelFrame) +
        propFrames.size() * sizeof(VOKA_ReplayPropFrame) + cutFlags.size() + events.size() * sizeof(VOKA_ReplayEvent));
}

int64_t VOKA_ReplayBuffer::BeginFrame()
{
    const int64_t frame = newest = nextFrame++;
    count = std::min(count + 1, capacity);

    for (int slot = 0; slot < maxVehicles; slot++) Vehicle(frame, slot).flags = 0;
    for (int prop = 0; prop < maxProps; prop++) Prop(frame, prop).present = false;
    const bool cut = pendingCutFrame >= 0 && frame >= pendingCutFrame;
    cutFlags[Row(frame)] = cut;
    if (cut) pendingCutFrame = -1;

    while (eventCount > 0 && EventAt(0).frame < OldestFrame()) DropOldestEvent();
    return frame;
}

void VOKA_ReplayBuffer::MarkCut(int64_t frame)
{
    if (Contains(frame)) cutFlags[Row(frame)] = true;
    else if (frame >= nextFrame && (pendingCutFrame < 0 || frame < pendingCutFrame)) pendingCutFrame = frame;
}

int64_t VOKA_ReplayBuffer::FirstSinceCut() const
{
    int64_t frame = NewestFrame();
    while (frame > OldestFrame() && !IsCut(frame)) frame--;
    return frame;
}

void VOKA_ReplayBuffer::DropOldestEvent()
{
    events[size_t(eventHead)] = {};
    eventHead = (eventHead + 1) % MaxEvents();
    eventCount--;
}

void VOKA_ReplayBuffer::AddEvent(const VOKA_ReplayEvent& event)
{
    const VOKA_ReplayEvent added = event; // it may be one of the ring's own
    if (eventCount == MaxEvents()) DropOldestEvent();
    EventAt(eventCount++) = added;
}

void VOKA_ReplayBuffer::Clear()
{
    count = eventHead = eventCount = 0;
    newest = -1;
    std::fill(events.begin(), events.end(), VOKA_ReplayEvent{});
    pendingCutFrame = nextFrame;
}

void VOKA_ReplayBuffer::TruncateAfter(int64_t frame)
{
    if (count == 0 || frame >= newest) return;
    if (frame < OldestFrame()) return Clear();
    count -= int(newest - frame);
    newest = frame;
    nextFrame = frame + 1;
    while (eventCount > 0 && EventAt(eventCount - 1).frame > frame) EventAt(--eventCount) = {};
    if (pendingCutFrame > frame) pendingCutFrame = -1;
}
