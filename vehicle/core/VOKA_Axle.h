#pragma once
#include "vehicle/core/VOKA_Component.h"

class Node;
class VOKA_WheelCollider;

// A pair of wheels: turns the driver's inputs into requests to them, and holds the anti-roll bar.
class VOKA_Axle : public VOKA_Component {
public:
    static constexpr int executionOrder = -2;

    Ref<Node> leftWheelModel, rightWheelModel;
    Ref<VOKA_WheelCollider> leftWheelCollider, rightWheelCollider;
    float antirollForce = 500; // N
    bool isPower = false;      // a differential that feeds the axle sets it too
    bool isSteer = false, isBrake = false, isHandbrake = false;
    float powerMultiplier = 1, steerMultiplier = 1, brakeMultiplier = 1, handbrakeMultiplier = 1;
    float steerSpeed = 1;        // times 150 degrees per second
    float maxBrakeTorque = 5000; // N·m, both wheels together
    float maxSteerAngle = 40;    // degrees

    // State
    float throttleInput = 0, brakeInput = 0, steerInput = 0, handbrakeInput = 0; // the driver's
    float steerAngle = 0;                                                        // degrees
    bool isGrounded = false;                                                     // either wheel
    float tractionHelpedSidewaysStiffness = 1;                                   // written by the stability aids
    float producedMotorTorqueNM_Left = 0, producedMotorTorqueNM_Right = 0;
    float producedBrakeTorqueNM = 0, producedHandbrakeTorqueNM = 0; // both wheels together

    void ReceiveOutput(float left, float right); // N·m, from the differential
    void Reload() override;

    void PhysicsStep() override;
    void Frame() override;
    void SetDefaults() override; // two new wheels below it

    FIELDS(VOKA_Component, leftWheelModel, rightWheelModel, leftWheelCollider, rightWheelCollider, antirollForce,
           isPower, isSteer, isBrake, isHandbrake, powerMultiplier, steerMultiplier, brakeMultiplier,
           handbrakeMultiplier, steerSpeed, maxBrakeTorque, maxSteerAngle)

private:
    void ApplyAntiRollBar();
    void HandOn();
    void ReadInputs();
    void FeelGround();
};
