#pragma once
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include <vector>

class Clip;
class Source;

// The sounds of a vehicle as they are authored. VOKA_Audio makes a source for each.
struct VOKA_AudioRecords {
    // One layer of the engine: a loop recorded under load and one recorded while coasting.
    struct EngineSound {
        Ref<Source> audioSourceOn;
        Ref<Clip> audioClipOn;
        Ref<Source> audioSourceOff;
        Ref<Clip> audioClipOff;
        Vec3 localPosition{0, 0, 1.5f};      // m, from the sound module
        float minPitch = 0.1f, maxPitch = 1; // at minRPM and maxRPM; Legacy blend
        float minRPM = 600, maxRPM = 8000;
        float minDistance = 10, maxDistance = 200; // m
        float maxVolume = 1;
        float referenceRPM = 0;    // speed of the recording; EqualPower blend
        float referenceRPMOff = 0; // of the one while coasting; 0: the same

        FIELDS(void, audioSourceOn, audioClipOn, audioSourceOff, audioClipOff, localPosition, minPitch, maxPitch,
               minRPM, maxRPM, minDistance, maxDistance, maxVolume, referenceRPM, referenceRPMOff)
    };

    struct Sound {
        Ref<Source> audioSource;        // the latest that was made for it
        Vec3 localPosition;             // m, from the sound module
        float minDistance, maxDistance; // m
        float maxVolume;

        Sound(Vec3 place, float from, float to, float volume)
            : localPosition(place), minDistance(from), maxDistance(to), maxVolume(volume)
        {
        }
        FIELDS(void, audioSource, localPosition, minDistance, maxDistance, maxVolume)
    };
    struct SingleSound : Sound {
        Ref<Clip> audioClips;

        using Sound::Sound;
        FIELDS(Sound, audioClips)
    };
    struct VariedSound : Sound {
        std::vector<Ref<Clip>> audioClips; // one is picked at random

        using Sound::Sound;
        FIELDS(Sound, audioClips)
    };

    struct EngineStart : SingleSound {
        float pitch = 1;

        EngineStart() : SingleSound({0, 0, 1.5f}, 5, 65, 1) {}
        FIELDS(SingleSound, pitch)
    };
    struct ReverseSound : SingleSound {
        float minPitch = 0.8f, maxPitch = 1; // standing and at 40 km/h

        ReverseSound() : SingleSound({}, 5, 60, 0.8f) {}
        FIELDS(SingleSound, minPitch, maxPitch)
    };
    struct TurboSound : SingleSound {
        float minPitch = 1, maxPitch = 1; // without and with full charge

        TurboSound() : SingleSound({0, 0, 1.5f}, 5, 50, 0.2f) {}
        FIELDS(SingleSound, minPitch, maxPitch)
    };
    struct WindSound : SingleSound {
        WindSound() : SingleSound({}, 5, 50, 0.1f) {}
    };
    struct BrakeSound : SingleSound {
        BrakeSound() : SingleSound({}, 10, 100, 0.25f) {}
    };
    struct NosSound : SingleSound {
        NosSound() : SingleSound({0, 0, -1.5f}, 5, 70, 1) {}
    };
    struct DeflateSound : SingleSound {
        DeflateSound() : SingleSound({}, 5, 25, 1) {}
    };
    struct InflateSound : SingleSound {
        InflateSound() : SingleSound({}, 5, 25, 1) {}
    };
    struct FlatSound : SingleSound {
        FlatSound() : SingleSound({}, 5, 50, 1) {}
    };

    struct GearboxSound : VariedSound {
        GearboxSound() : VariedSound({0, -0.25f, 0.5f}, 3, 15, 1) {}
    };
    struct CrashSound : VariedSound {
        CrashSound() : VariedSound({}, 10, 100, 1) {}
    };
    struct ExhaustFlameSound : VariedSound {
        ExhaustFlameSound() : VariedSound({0, -0.35f, -1.75f}, 5, 80, 1) {}
    };
    struct BlowSound : VariedSound {
        BlowSound() : VariedSound({0, -0.2f, -1.5f}, 3, 20, 0.2f) {}
    };
    struct LimiterSound : VariedSound {
        LimiterSound() : VariedSound({0, 0, 1.5f}, 5, 60, 0.8f) {}
    };
};
