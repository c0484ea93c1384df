#include "probes/replay/RestoreSample.h"
#include "vehicle/core/VOKA_Gearbox.h"
#include "vehicle/core/VOKA_Input.h"
#include "vehicle/damage/VOKA_Damage.h"

RestoreSample::Motion RestoreSample::MotionNow() const
{
    const Body& body = *car->Rigid();
    return {body.Position(), body.Rotation(), body.Velocity(), body.AngularVelocity(),
            car->Gearbox() ? car->Gearbox()->currentGear : 0};
}

RestoreSample::Settings RestoreSample::SettingsNow() const
{
    return {CopyZones(car), car->Rigid()->Kinematic(), car->Inputs()->overridePlayerInputs,
            car->Damage() ? car->Damage()->damageFilter : 0, Clock::timeScale};
}

void RestoreSample::Remember()
{
    before = MotionNow();
    const Ref<VOKA_Gearbox> gearbox = car->Gearbox();
    if (gearbox && gearbox->shiftingNow) // a replay completes the shift; reverse counts as the first gear
        before.gear = std::clamp(gearbox->TargetGear, 0, std::max(int(gearbox->gearRatios.size()) - 1, 0));
    settingsBefore = SettingsNow();
}

Routine RestoreSample::Take()
{
    restoreSampleRequested = true;
    restoreSampled = false;
    for (const Timer timer; !restoreSampled && timer.Real() < 5;) co_await NextFrame();
}

void RestoreSample::PhysicsStep()
{
    if (!restoreSampleRequested || !car || !car->Rigid()) return;
    restoreSampleRequested = false;
    restored = MotionNow();
    Body& body = *car->Rigid();
    body.SetPosition(before.position);
    body.SetRotation(before.rotation);
    apiRoundTripPosition = body.Position();
    apiRoundTripRotation = body.Rotation();
    restoreSampled = true;
}

bool RestoreSample::IsRestored() const
{
    return restoreSampled && PositionError() <= positionLimit && RotationError() <= rotationLimit &&
           VelocityError() <= velocityLimit && AngularError() <= velocityLimit && restored.gear == before.gear &&
           SettingsNow() == settingsBefore;
}
