// Assets by name, and copies that leave the asset and each other alone.
#include "engine/core/Assets.h"
#include "engine/core/Frame.h"

#include <gtest/gtest.h>

namespace {
struct Preset {
    std::string name;
    float grip = 1;
    FIELDS(void, name, grip)
};
struct Tuning : Asset {
    std::vector<Preset> presets;
    std::shared_ptr<Preset> chosen;
    Ref<Tuning> shared;
    FIELDS(Asset, presets, chosen, shared)
};
struct Other : Asset {
    FIELDS(Asset)
};

TEST(Assets, FoundOnceOfferedAndOnlyAsWhatTheyAre)
{
    StartGame();
    EXPECT_FALSE(LoadAsset<Tuning>("Late tuning"));
    OfferAsset<Tuning>("Late tuning", [](Tuning& t) { t.presets = {{"Race", 1.2f}}; });
    EXPECT_FALSE(LoadAsset<Other>("Late tuning"));
    const Ref<Tuning> found = LoadAsset<Tuning>("Late tuning");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->presets.at(0).name, "Race");
    EXPECT_EQ(found, LoadAsset<Tuning>("Late tuning"));
    EXPECT_FALSE(LoadAsset<Tuning>("late tuning"));
}

TEST(Assets, AChangedCopyLeavesAssetAndOtherCopiesAlone)
{
    StartGame();
    const Ref<Tuning> asset = NewAsset<Tuning>("Asset"), partner = NewAsset<Tuning>("Partner");
    asset->presets = {{"Race", 1.2f}};
    asset->chosen = std::make_shared<Preset>(Preset{"Drift", 0.8f});
    asset->shared = partner;
    const Ref<Tuning> copy = CopyAsset(asset), second = CopyAsset(asset);
    copy->presets[0].grip = 5;
    copy->chosen->grip = 6;
    for (const Ref<Tuning>& untouched : {asset, second}) {
        EXPECT_EQ(untouched->presets[0].grip, 1.2f);
        EXPECT_EQ(untouched->chosen->grip, 0.8f);
    }
    EXPECT_EQ(copy->shared, partner) << "referenced assets are shared";
}
} // namespace
