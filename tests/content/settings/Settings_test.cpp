#include "content/Content.h"
#include "content/surfaces/Grounds.h"
#include "engine/audio/Mixer.h"
#include "engine/core/Assets.h"
#include "engine/core/Event.h"
#include "engine/core/Frame.h"
#include "engine/core/Log.h"
#include "vehicle/core/VOKA_GroundMaterials.h"
#include "vehicle/core/VOKA_Settings.h"

#include <gtest/gtest.h>

namespace {
std::string faults;
void OnLine(std::string_view text, std::string_view, LogKind kind)
{
    if (kind != LogKind::Message) faults += text;
}
} // namespace

// The files are read without a complaint, and hold what the code looks up by name or place.
TEST(SettingsTest, VehiclesFindTheirSettings)
{
    StartGame();
    OfferContent();
    faults.clear();
    onLog.Add<OnLine>();
    const Ref<VOKA_Settings> settings = VOKA_Settings::Instance();
    const Ref<VOKA_GroundMaterials> grounds = VOKA_GroundMaterials::Instance();
    onLog.Remove<OnLine>();
    ASSERT_EQ(faults, "");

    ASSERT_EQ(settings->behaviorTypes.size(), 2u);
    EXPECT_EQ(settings->SelectedBehaviorType()->behaviorName, "Race");
    EXPECT_EQ(settings->behaviorTypes[1].behaviorName, "Drift");
    EXPECT_TRUE(settings->behaviorTypes[1].driftMode);
    for (const VOKA_BehaviorType& preset : settings->behaviorTypes) EXPECT_EQ(preset.steeringCurve.At(0), 1);
    EXPECT_EQ(settings->audioMixer->mixer->Get("VOKA_Pitch"), 1);
    EXPECT_EQ(settings->audioMixer->mixer->Get("volume"), 0);

    ASSERT_GE(grounds->frictions.size(), 3u);
    EXPECT_EQ(grounds->frictions[0].groundMaterial, SurfaceNamed("Asphalt"));
    for (const auto& ground : grounds->frictions) {
        EXPECT_TRUE(ground.groundMaterial);
        EXPECT_TRUE(ground.groundSound);
        EXPECT_LE(ground.sidewaysStiffness, grounds->frictions[0].sidewaysStiffness);
    }
    EndGame();
}
