#include "probes/replay/ClipSamples.h"
#include "engine/core/NumberText.h"
#include "engine/math/Numbers.h"

// ---- Making clips ----

namespace {
class Counter { // gives each float the next value
public:
    template<class... Field> void Fill(Field&... fields) { (FillOne(fields), ...); }

private:
    void FillOne(float& x) { x = ClipSamples::Synth(++k); }
    void FillOne(Vec3& v) { Fill(v.x, v.y, v.z); }
    void FillOne(Quat& q) { Fill(q.x, q.y, q.z, q.w); }
    int k = 0;
};

void FillRecords(VOKA_ReplayClip& clip)
{
    Counter counter;
    for (int i = 0; i < 6; i++) {
        VOKA_ReplayVehicleFrame& f = clip.vehicleFrames.emplace_back();
        counter.Fill(f.position, f.rotation, f.velocity, f.angularVelocity, f.throttleP, f.brakeP, f.steerP,
                     f.handbrakeP, f.clutchP, f.nosP, f.throttleV, f.brakeV, f.steerV, f.handbrakeV, f.clutchV,
                     f.gearInputV, f.fuelV, f.nosV, f.engineRPM, f.turboPsi);
        f.gear = int8_t(i == 0 ? -128 : i - 1);
        f.gearState = uint8_t(250 + i);
        f.flags = uint16_t(~(2 * i));
    }
    for (int i = 0; i < 6 * VOKA_ReplayClip::WheelsPerVehicle; i++) {
        VOKA_ReplayWheelFrame& wheel = clip.wheelFrames.emplace_back();
        counter.Fill(wheel.rpm, wheel.forwardSlip, wheel.sidewaysSlip, wheel.temperature);
        wheel.flags = uint8_t(i % 4);
    }
    for (int i = 0; i < 3; i++) {
        VOKA_ReplayPropFrame& prop = clip.propFrames.emplace_back();
        counter.Fill(prop.position, prop.rotation);
        prop.present = i % 2 == 0;
    }
    clip.events = {{.frame = 0, .slot = 1, .filterFlags = 3}, {.frame = 2, .slot = 0, .filterFlags = 1}};
    for (VOKA_ReplayEvent& e : clip.events)
        counter.Fill(e.localPoint, e.localNormal, e.localImpulse, e.relativeVelocity);
}
} // namespace

VOKA_ReplayClip ClipSamples::SyntheticClip()
{
    Clip clip;
    clip.name = "VOKA_ReplayProbe synthetic Çğ✓";
    clip.sceneName = "Probe/Scène ★";
    clip.createdUtcTicks = 638912345678901234;
    clip.fixedDeltaTime = 0.0166667f;
    clip.frameCount = 3;
    clip.vehicleNames = {"Probe Car Ünicöde", "Probe Car 2(Clone)"};
    clip.vehicleWheelCounts = {4, 8};
    clip.vehicleFirstFrame = {0, 1};
    clip.vehicleLastFrame = {2, 2};
    clip.propPaths = {"Root/Child/Prop ★"};
    FillRecords(clip);
    clip.vehicleFrames[0].turboPsi = notANumber;
    clip.vehicleFrames[1].velocity.x = -0.f;
    clip.vehicleFrames[2].engineRPM = smallestFloat;
    clip.vehicleFrames[3].fuelV = std::numeric_limits<float>::max();
    clip.vehicleFrames[4].nosV = -infinity;
    return clip;
}

VOKA_ReplayClip ClipSamples::CopyClipWithStep(const Clip& source, float step)
{
    Clip copy = source;
    copy.fixedDeltaTime = step;
    return copy;
}

VOKA_ReplayClip ClipSamples::DoctorClip(const Clip& source, int sourceVehicle, const std::vector<std::string>& names,
                                        const std::vector<Vec3>& offsets)
{
    const size_t v = size_t(sourceVehicle);
    Clip clip = source;
    clip.name += " (probe spawn-skip)";
    clip.vehicleNames = names;
    clip.vehicleWheelCounts.assign(names.size(), source.vehicleWheelCounts.at(v));
    clip.vehicleFirstFrame.assign(names.size(), source.vehicleFirstFrame.at(v));
    clip.vehicleLastFrame.assign(names.size(), source.vehicleLastFrame.at(v));
    clip.vehicleFrames.clear();
    clip.wheelFrames.clear();
    for (int k = 0; k < source.frameCount; k++) {
        const auto wheels =
            source.wheelFrames.begin() + (k * source.VehicleCount() + sourceVehicle) * Clip::WheelsPerVehicle;
        for (const Vec3 offset : offsets) {
            clip.vehicleFrames.emplace_back(FrameOf(source, k, sourceVehicle)).position += offset;
            clip.wheelFrames.insert(clip.wheelFrames.end(), wheels, wheels + Clip::WheelsPerVehicle);
        }
    }
    std::erase_if(clip.events, [&](const VOKA_ReplayEvent& impact) { return impact.slot != sourceVehicle; });
    for (VOKA_ReplayEvent& impact : clip.events) impact.slot = 0;
    return clip;
}

VOKA_ReplayClip ClipSamples::WithSingleWeakImpact(const Clip& source, int v, int frame, bool damaging)
{
    Clip clip = source;
    clip.events = {{.frame = frame,
                    .slot = v,
                    .localPoint = {0, 0.5f, 2},
                    .localNormal = {0, 0, -1},
                    .localImpulse = {0, 0, -100},
                    .relativeVelocity = 1,
                    .filterFlags = damaging ? Clip::ImpactFlagDamaging : 0}};
    return clip;
}

int ClipSamples::VehicleIndex(const Clip& clip, const std::string& name)
{
    const auto found = std::ranges::find(clip.vehicleNames, name);
    return found == clip.vehicleNames.end() ? -1 : int(found - clip.vehicleNames.begin());
}

// ---- Comparing them ----

// Not-a-number equals itself, and -0 is not 0.
template<class T> static bool Same(const T& a, const T& b)
{
    if constexpr (std::is_trivially_copyable_v<T>) return std::memcmp(&a, &b, sizeof a) == 0;
    else return a == b;
}
#define COMPARE(field)                                                                                                 \
    if (!Same<decltype(a.field)>(a.field, b.field)) return #field

std::string ClipSamples::VehicleFrameDiff(const VOKA_ReplayVehicleFrame& a, const VOKA_ReplayVehicleFrame& b)
{
    COMPARE(position);
    COMPARE(rotation);
    COMPARE(velocity);
    COMPARE(angularVelocity);
    COMPARE(throttleP);
    COMPARE(brakeP);
    COMPARE(steerP);
    COMPARE(handbrakeP);
    COMPARE(clutchP);
    COMPARE(nosP);
    COMPARE(throttleV);
    COMPARE(brakeV);
    COMPARE(steerV);
    COMPARE(handbrakeV);
    COMPARE(clutchV);
    COMPARE(gearInputV);
    COMPARE(fuelV);
    COMPARE(nosV);
    COMPARE(gear);
    COMPARE(gearState);
    COMPARE(engineRPM);
    COMPARE(turboPsi);
    COMPARE(flags);
    return "";
}

std::string ClipSamples::WheelFrameDiff(const VOKA_ReplayWheelFrame& a, const VOKA_ReplayWheelFrame& b)
{
    COMPARE(rpm);
    COMPARE(forwardSlip);
    COMPARE(sidewaysSlip);
    COMPARE(temperature);
    COMPARE(flags);
    return "";
}

std::string ClipSamples::PropFrameDiff(const VOKA_ReplayPropFrame& a, const VOKA_ReplayPropFrame& b)
{
    COMPARE(position);
    COMPARE(rotation);
    COMPARE(present);
    return "";
}

std::string ClipSamples::EventDiff(const VOKA_ReplayEvent& a, const VOKA_ReplayEvent& b)
{
    if (a.frame != b.frame) return Format("frame {0}!={1}", a.frame, b.frame);
    COMPARE(slot);
    COMPARE(localPoint);
    COMPARE(localNormal);
    COMPARE(localImpulse);
    COMPARE(relativeVelocity);
    COMPARE(filterFlags);
    return a.snapshotId != b.snapshotId ? Format("snapshotId {0}!={1}", a.snapshotId, b.snapshotId) : "";
}

template<class Record, class Diff>
static std::string TableDiff(const char* table, const std::vector<Record>& a, const std::vector<Record>& b, Diff diff)
{
    for (size_t i = 0; i < a.size(); i++)
        if (const std::string field = diff(a[i], b[i]); !field.empty()) return Format("{0}[{1}].{2}", table, i, field);
    return "";
}

std::string ClipSamples::ClipDiff(const Clip& a, const Clip& b)
{
    if (a.name != b.name) return "name '" + a.name + "'!='" + b.name + "'";
    COMPARE(sceneName);
    COMPARE(createdUtcTicks);
    COMPARE(fixedDeltaTime);
    COMPARE(frameCount);
    COMPARE(vehicleNames);
    COMPARE(vehicleWheelCounts);
    COMPARE(vehicleFirstFrame);
    COMPARE(vehicleLastFrame);
    COMPARE(propPaths);
    if (a.vehicleFrames.size() != b.vehicleFrames.size()) return "vehicleFrames.Length";
    if (a.wheelFrames.size() != b.wheelFrames.size()) return "wheelFrames.Length";
    if (a.propFrames.size() != b.propFrames.size()) return "propFrames.Length";
    if (a.events.size() != b.events.size()) return "events.Length";
    std::string diff = TableDiff("vehicleFrames", a.vehicleFrames, b.vehicleFrames, VehicleFrameDiff);
    if (diff.empty()) diff = TableDiff("wheelFrames", a.wheelFrames, b.wheelFrames, WheelFrameDiff);
    if (diff.empty()) diff = TableDiff("propFrames", a.propFrames, b.propFrames, PropFrameDiff);
    return diff.empty() ? TableDiff("events", a.events, b.events, EventDiff) : diff;
}
