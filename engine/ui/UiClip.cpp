#include "engine/ui/UiClip.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include <algorithm>

namespace {
std::vector<Ref<UiClip>> clips; // playing
const AtStartFunction forgetClips{[] { clips.clear(); }};

float Length(const Curve& curve) { return curve.keys.empty() ? 0 : curve.keys.back().time; }
} // namespace

void UiClip::Play()
{
    time = 0;
    if (!playing) clips.push_back(this);
    playing = true;
    Apply();
}

void UiClip::Finish()
{
    time = std::max(Length(alpha), Length(scale));
    Apply();
}

void UiClip::Apply()
{
    if (!alpha.keys.empty()) node->Get<UiGroup>()->SetAlpha(alpha.At(time));
    if (!scale.keys.empty()) {
        const float s = scale.At(time);
        node->SetLocalScale({s, s, s});
    }
}

void UiClip::UpdateAll()
{
    for (size_t i = 0; i < clips.size(); ++i) {
        UiClip* clip = clips[i].Pointer();
        if (!clip || !clip->IsActiveAndEnabled()) continue;
        clip->time += Clock::unscaledDelta;
        clip->Apply();
        clip->playing = clip->time < std::max(Length(clip->alpha), Length(clip->scale));
    }
    std::erase_if(clips, [](Ref<UiClip> c) { return !c || !c->playing; });
}
