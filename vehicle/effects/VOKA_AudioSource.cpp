#include "vehicle/effects/VOKA_AudioSource.h"

#include "engine/audio/Filters.h"
#include "engine/audio/Source.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "vehicle/effects/VOKA_AudioSourceAutoDestroy.h"

Ref<Source> VOKA_AudioSource::NewAudioSource(Ref<MixerGroup> audioMixer, Ref<Node> go, std::string audioName,
                                             float minDistance, float maxDistance, float volume, Ref<Clip> audioClip,
                                             bool loop, bool playNow, bool destroyAfterFinished, int priority)
{
    Ref<Node> container = go->ChildNamed("All Audio Sources");
    if (!container) container = NewNode("All Audio Sources", go);
    const Ref<Node> node = NewNode(std::move(audioName), container);
    node->SetPose(go->Position(), go->Rotation());

    const Ref<Source> source = node->Add<Source>();
    source->output = audioMixer;
    source->minDistance = minDistance;
    source->maxDistance = maxDistance;
    source->SetVolume(volume);
    source->SetClip(audioClip);
    source->loop = loop;
    source->dopplerLevel = 0.5f;
    source->priority = Clamp(priority, 0, 256);
    source->spatialBlend = minDistance == 0 && maxDistance == 0 ? 0 : 1;
    source->playOnAwake = playNow;
    if (playNow) source->Play();

    if (destroyAfterFinished && audioClip) node->Add<VOKA_AudioSourceAutoDestroy>();
    else if (destroyAfterFinished) Destroy(node);
    return source;
}

Ref<Source> VOKA_AudioSource::NewAudioSource(Ref<Node> go, std::string audioName, float minDistance, float maxDistance,
                                             float volume, Ref<Clip> audioClip, bool loop, bool playNow,
                                             bool destroyAfterFinished, int priority)
{
    return NewAudioSource({}, go, std::move(audioName), minDistance, maxDistance, volume, audioClip, loop, playNow,
                          destroyAfterFinished, priority);
}

void VOKA_AudioSource::NewLowPassFilter(Ref<Source> source, float freq)
{
    if (source) source->node->Add<LowPass>()->cutoff = freq;
}

void VOKA_AudioSource::NewHighPassFilter(Ref<Source> source, float freq, int level)
{
    if (!source) return;
    const Ref<HighPass> filter = source->node->Add<HighPass>();
    filter->cutoff = freq;
    filter->resonance = float(level);
}
