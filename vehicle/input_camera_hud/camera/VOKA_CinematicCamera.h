#pragma once
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_Singleton.h"

// Stays 10 m ahead of the vehicle and faces it; its pivot may be animated inside.
class VOKA_CinematicCamera : public VOKA_Singleton<VOKA_CinematicCamera> {
public:
    Ref<Node> pivot;
    float targetFOV = 60; // degrees
    Vec3 targetPosition;

    Ref<Node> Pivot(); // created when missing

    void Created() override { Frame(); } // it may be made when its view is chosen
    void Started() override { Pivot(); }
    void Frame() override;

    FIELDS(VOKA_GenericComponent, pivot, targetFOV)
};

// Lets an animation drive the view's width.
class VOKA_FOVForCinematicCamera : public VOKA_GenericComponent {
public:
    float FOV = 30; // degrees
    Ref<VOKA_CinematicCamera> cinematicCamera;

    void Created() override { cinematicCamera = node->InParents<VOKA_CinematicCamera>(); }
    void Frame() override
    {
        if (cinematicCamera) cinematicCamera->targetFOV = FOV;
    }

    FIELDS(VOKA_GenericComponent, FOV)
};
