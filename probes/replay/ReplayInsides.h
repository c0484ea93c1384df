#pragma once
#include "vehicle/replay/VOKA_ReplayPlayback.h"
#include "vehicle/replay/VOKA_UI_ReplayDragSurface.h"

// The private state of the replay's classes that gates look at. They name this struct as their friend.
struct ReplayInsides {
    struct Pinch {
        bool hasA, hasB;
        int pointerA, pointerB;
        float pinchDistance;
    };
    static Pinch PinchOf(const VOKA_UI_ReplayDragSurface& surface)
    {
        return {surface.a.down, surface.b.down, surface.a.id, surface.b.id, surface.pinchDistance};
    }

    // The damage that a clip's vehicle goes back to when seeking backwards; null without such a slot.
    static std::unique_ptr<VOKA_DamageData::VOKA_DamageSnapshot>* ClipBaseSnapshot(VOKA_ReplayPlayback& playback,
                                                                                   int slot)
    {
        return playback.Valid(slot) ? &playback.slots[size_t(slot)].clipBase : nullptr;
    }
};
