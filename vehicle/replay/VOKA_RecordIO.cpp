#include "vehicle/replay/VOKA_RecordIO.h"
#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/math/Numbers.h"
#include <algorithm>
#include <cmath>

using Clip = VOKA_Recorder::RecordedClip;

static std::string Folder() { return Files::Join(Application::dataFolder, "Replays"); }

static std::string PathOf(std::string_view recordName)
{
    return Files::Join(Folder(), (recordName.empty() ? "record" : Files::SafeName(recordName)) + ".json");
}

bool VOKA_RecordIO::Exists(std::string_view recordName) { return Files::Exists(PathOf(recordName)); }

void VOKA_RecordIO::Save(const Clip& clip)
{
    FileResult result = Files::CreateFolders(Folder());
    if (result) result = Files::WriteText(PathOf(clip.recordName), ToJson(clip));
    if (!result) LogWarning("VOKA_RecordIO: failed to save replay '" + clip.recordName + "': " + result.error);
}

// Whatever a file says, the live vehicle must be able to bear it.
static void Clean(Clip& clip)
{
    constexpr float edge = 100000; // m
    const size_t steps = std::min({clip.inputs.size(), clip.transforms.size(), clip.rigids.size()});
    clip.inputs.resize(steps);
    clip.transforms.resize(steps);
    clip.rigids.resize(steps);
    const auto finite = [](Vec3& v) {
        if (!IsFinite(v)) v = {};
    };
    for (VOKA_Recorder::VehicleInput& input : clip.inputs) {
        for (float* value : {&input.throttleInput, &input.brakeInput, &input.steerInput, &input.handbrakeInput,
                             &input.clutchInput, &input.nosInput, &input.gearInput})
            if (!std::isfinite(*value)) *value = 0;
        input.gearState = VOKA_Gearbox::GearState(std::clamp(int(input.gearState), 0, 3));
    }
    for (VOKA_Recorder::VehicleTransform& pose : clip.transforms) {
        finite(pose.position);
        pose.position = Min(Max(pose.position, {-edge, -edge, -edge}), {edge, edge, edge});
        pose.rotation = Normalized(pose.rotation);
    }
    for (VOKA_Recorder::VehicleVelocity& motion : clip.rigids) finite(motion.velocity), finite(motion.angularVelocity);
}

std::vector<Clip> VOKA_RecordIO::LoadAll()
{
    std::vector<Clip> clips;
    if (!Files::FolderExists(Folder())) return clips;
    for (const std::string& path : Files::List(Folder(), "*.json")) {
        Clip clip;
        if (!ReadJsonFile(path, clip)) continue;
        Clean(clip);
        if (clip.inputs.empty()) continue; // one of the three arrays is missing
        clips.push_back(std::move(clip));
    }
    return clips;
}
