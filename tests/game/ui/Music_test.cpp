// Music changes with the situation and keeps to the player's volume.
#include "engine/audio/Source.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/ui/TARV_SoundtrackManager.h"
#include "tests/game/TestGame.h"

TEST(Soundtrack, FollowsThePursuitAndTheVolume)
{
    StartGameWithCars();
    BuildTestPlane();
    const Ref<Clip> road = NewClip("Road", std::vector<float>(44100)),
                    chase = NewClip("Chase", std::vector<float>(44100));
    const Ref<TARV_SoundtrackManager> music = NewNode("Music")->Add<TARV_SoundtrackManager>();
    music->casualSountracks = {road};
    music->pursuitSoundtracks = {chase};
    TARV_Settings::Instance()->mainMenuSceneIndex = 99;
    OneFrame();
    EXPECT_FALSE(music->SoundtrackSource()->GetClip()); // nobody drives
    const Ref<TARV_GameplayManager> gameplay = NewNode("Gameplay")->Add<TARV_GameplayManager>();
    for (int i = 0; i < 5 && !gameplay->player; ++i) OneFrame();
    OneFrame();
    EXPECT_TRUE(music->SoundtrackSource()->GetClip() == road);
    gameplay->player->inPursue = true;
    music->Frame();
    EXPECT_TRUE(music->SoundtrackSource()->GetClip() == chase && music->SoundtrackSource()->IsPlaying());
    for (const auto& [chosen, heard] : {std::pair{1.f, 0.65f}, {0.3f, 0.3f}}) {
        TARV::SetMusicVolume(chosen);
        TARV_Events::Event_OnAudioChanged();
        music->Frame();
        EXPECT_FLOAT_EQ(music->SoundtrackSource()->Volume(), heard);
    }
    const Ref<Node> second = NewNode("Music");
    second->Add<TARV_SoundtrackManager>();
    OneFrame();
    EXPECT_FALSE(second);
    EXPECT_TRUE(TARV_SoundtrackManager::Instance() == music);
}
