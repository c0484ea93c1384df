#include "game/replay/TARV_ReplayClip.h"
#include "engine/core/Log.h"
#include "engine/math/Numbers.h"

float TARV_ReplayClip::Duration() const
{
    return frames.size() < 2 ? 0 : frames.back().timestamp - frames.front().timestamp;
}

void TARV_ReplayClip::AddFrame(TARV_ReplayFrame frame)
{
    if (isFinalized) return LogWarning("Cannot add frames to finalized clip.");
    if (frames.empty()) startTimestamp = frame.timestamp;
    frame.timestamp -= startTimestamp;
    frames.push_back(std::move(frame));
}

const TARV_ReplayFrame* TARV_ReplayClip::GetFrame(int index) const
{
    return index >= 0 && index < FrameCount() ? &frames[size_t(index)] : nullptr;
}

const TARV_ReplayFrame* TARV_ReplayClip::GetFrameAtTime(float time) const
{
    if (frames.empty()) return nullptr;
    time = Clamp(time, 0.f, Duration());
    return &*std::ranges::lower_bound(frames.begin(), frames.end() - 1, time, {}, &TARV_ReplayFrame::timestamp);
}

TARV_ReplayClip::FramePair TARV_ReplayClip::GetInterpolationFrames(float time) const
{
    if (frames.size() < 2) return {GetFrame(0)};
    time = Clamp(time, 0.f, Duration());
    const auto b =
        std::ranges::upper_bound(frames.begin() + 1, frames.end() - 1, time, {}, &TARV_ReplayFrame::timestamp);
    const auto a = b - 1;
    const float span = b->timestamp - a->timestamp;
    return {&*a, &*b, span > 0 ? (time - a->timestamp) / span : 0};
}

TARV_ReplayClip::FramePair TARV_ReplayClip::FramesToShow(float time, bool interpolate) const
{
    return interpolate ? GetInterpolationFrames(time) : FramePair{GetFrameAtTime(time)};
}

std::set<int> TARV_ReplayClip::GetRecordedVehicleIds() const
{
    std::set<int> ids;
    for (const TARV_ReplayFrame& frame : frames)
        for (const TARV_VehicleFrameData& vehicle : frame.vehicleData) ids.insert(vehicle.vehicleId);
    return ids;
}

std::vector<std::string> TARV_ReplayClip::GetRecordedVehicleNames() const
{
    std::vector<std::string> names;
    for (const TARV_ReplayFrame& frame : frames)
        for (const TARV_VehicleFrameData& vehicle : frame.vehicleData)
            if (std::ranges::find(names, vehicle.vehicleName) == names.end()) names.push_back(vehicle.vehicleName);
    return names;
}

int64_t TARV_ReplayClip::GetApproximateMemoryUsage() const
{
    constexpr int64_t bytesPerVehicle = 100;
    return frames.empty() ? 0 : int64_t(frames.front().vehicleData.size()) * FrameCount() * bytesPerVehicle;
}
