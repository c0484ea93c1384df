#include "featurelab_demo/demo/CinematicSweep.h"
#include "engine/math/Rotation.h"
#include "vehicle/input_camera_hud/camera/VOKA_CinematicCamera.h"

void CinematicSweep::Frame()
{
    constexpr Vec3 car{0, 0.3f, 10}; // seen from the rig
    const float phase = 2 * pi * float(Clock::sceneTime) / period;
    const Quat turn = Euler(9 + 5 * std::sin(2 * phase), swing * std::sin(phase), 0);
    node->SetLocalPose(car - turn * Vec3{0, 0, 9}, turn);
    node->Get<VOKA_FOVForCinematicCamera>()->FOV = 32 + 9 * std::cos(3 * phase);
}
