#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include <vector>

class NIVO_CarController;
class NIVO_SceneManager;

// Drivetrain of a traffic car: from the speed that its lane asks for to torque at its wheels. Once each physics step.
class NIVO_Core : public Component {
public:
    Ref<NIVO_CarController> carController; // itself
    Ref<NIVO_SceneManager> NIVOSceneManager();

    void ResetVehicle(); // all but its place in the lanes
    void ShiftUp();
    void ShiftToGear(int gear);
    std::vector<float> FindTargetSpeed() const; // km/h, top of each gear's band
    int FindEligibleGear() const;
    void CreateEngineTorqueCurve();
    static float AngleDir(Vec3 forward, Vec3 target, Vec3 up); // above 0: the target lies to the right
    void DestroyAllAudioSources();
    void DisableAllAudioSources() { DestroyAllAudioSources(); }

    FIELDS(Component)

protected:
    void Throttle();
    void Brake();
    void Engine();
    void Clutch();
    void Gearbox();
    void Steering();
    void WheelTorques(bool runsLogic);

private:
    float BandOf(int gear) const; // km/h
    Routine Shift(int gear);

    Ref<NIVO_SceneManager> sceneManager;
};
