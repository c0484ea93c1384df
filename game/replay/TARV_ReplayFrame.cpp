#include "game/replay/TARV_ReplayFrame.h"
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Gearbox.h"
#include "vehicle/core/VOKA_TrailerController.h"
#include "vehicle/effects/VOKA_Lights.h"

const TARV_VehicleFrameData* TARV_ReplayFrame::Find(int vehicleId) const
{
    const auto found = std::ranges::find(vehicleData, vehicleId, &TARV_VehicleFrameData::vehicleId);
    return found != vehicleData.end() ? &*found : nullptr;
}

// The generation counts too, or a new car in the slot of a dead one would pass for it.
int ReplayIdOf(const VOKA_CarController& car)
{
    const auto slot = uint32_t(car.Key()), generation = uint32_t(car.Key() >> 32);
    return int(slot ^ generation << 20);
}

static TARV_InputData InputsOf(const VOKA_CarController& c, TARV_InputRecordMode mode)
{
    if (mode == TARV_InputRecordMode::VehicleInputs)
        return {c.throttleInput_V, c.brakeInput_V, c.steerInput_V, c.handbrakeInput_V, c.clutchInput_V, c.nosInput_V};
    return {c.throttleInput_P, c.brakeInput_P, c.steerInput_P, c.handbrakeInput_P, c.clutchInput_P, c.nosInput_P};
}

static std::optional<TARV_TrailerData> TrailerOf(VOKA_CarController& car)
{
    const Ref<VOKA_TrailerController> trailer = car.ConnectedTrailer();
    if (!trailer) return {};
    const Ref<Body> body = trailer->Rigid();
    return TARV_TrailerData{body, body->Position(), body->Rotation(), body->Velocity(), body->AngularVelocity()};
}

TARV_VehicleFrameData CaptureVehicle(VOKA_CarController& car, TARV_InputRecordMode mode, bool withLights)
{
    TARV_VehicleFrameData data{.vehicleId = ReplayIdOf(car),
                               .vehicleName = car.node->name,
                               .position = car.node->Position(),
                               .rotation = car.node->Rotation(),
                               .inputs = InputsOf(car, mode),
                               .direction = car.direction,
                               .trailer = TrailerOf(car)};
    if (const Ref<Body> body = car.Rigid()) {
        data.velocity = body->Velocity();
        data.angularVelocity = body->AngularVelocity();
    }
    if (const Ref<VOKA_Gearbox> gearbox = car.Gearbox())
        data.gearData = {gearbox->currentGear, gearbox->gearInput, int(gearbox->currentGearState.gearState)};
    if (const Ref<VOKA_Lights> lights = withLights ? car.Lights() : nullptr)
        data.lightData = {lights->lowBeamHeadlights, lights->highBeamHeadlights, lights->indicatorsLeft,
                          lights->indicatorsRight};
    return data;
}
