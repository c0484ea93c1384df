#include "vehicle/effects/VOKA_Visual_Dashboard.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "engine/render/Text3D.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/effects/VOKA_Lights.h"
#include <cstdio>

void VOKA_Visual_Dashboard::RPMDial::Init()
{
    if (dial) dialOrgRotation = dial->LocalRotation();
}

void VOKA_Visual_Dashboard::RPMDial::Update(float value)
{
    const Vec3 axis = rotateAround == RotateAround::X   ? Vec3::Right()
                      : rotateAround == RotateAround::Y ? Vec3::Up()
                                                        : Vec3::Forward();
    dial->SetLocalRotation(dialOrgRotation * AxisAngle(-multiplier * value, axis));
    if (!text) return;
    char number[16];
    std::snprintf(number, sizeof number, "%.0f", std::round(value)); // halves away from zero
    text->text = number;
}

void VOKA_Visual_Dashboard::InteriorLight::Init()
{
    if (lightSource) lightSource->mode = renderMode;
}

void VOKA_Visual_Dashboard::InteriorLight::Update(bool state)
{
    if (!lightSource) return;
    lightSource->SetEnabled(true);
    lightSource->intensity = state ? intensity : 0;
}

void VOKA_Visual_Dashboard::Started()
{
    VOKA_Component::Started();
    rPMDial.Init();
    speedDial.Init();
    for (InteriorLight& light : interiorLights) light.Init();
}

void VOKA_Visual_Dashboard::TurnSteeringWheel(float steerAngle)
{
    if (!restIsKnown) orgSteeringWheelRot = steeringWheel->LocalRotation();
    restIsKnown = true;

    Quat target;
    const float angle = steerAngle * steeringAngleMultiplier;
    switch (steeringWheelRotateAround) {
    case SteeringWheelRotateAround::XAxis: target = orgSteeringWheelRot * AxisAngle(angle, -Vec3::Right()); break;
    case SteeringWheelRotateAround::YAxis: target = orgSteeringWheelRot * AxisAngle(angle, -Vec3::Up()); break;
    case SteeringWheelRotateAround::ZAxis: target = orgSteeringWheelRot * AxisAngle(angle, -Vec3::Forward()); break;
    }
    steeringWheel->SetLocalRotation(
        Slerp(steeringWheel->LocalRotation(), target, Clock::deltaTime * steeringAngleSmoother * 3));
}

void VOKA_Visual_Dashboard::Frame()
{
    VOKA_CarController* const car = CarController().Pointer();
    if (!car) return;
    if (steeringWheel) TurnSteeringWheel(car->steerAngle);
    if (rPMDial.dial) rPMDial.Update(car->engineRPM);
    if (speedDial.dial) speedDial.Update(car->absoluteSpeed());
    if (car->Lights())
        for (InteriorLight& light : interiorLights) light.Update(car->Lights()->lowBeamHeadlights);
}

void VOKA_Visual_Dashboard::Validate()
{
    for (InteriorLight& light : interiorLights)
        if (light.intensity < 0.01f) light.intensity = 1;
}
