#pragma once
// Ties the body on its own node to another body, or to the world, axis by axis. Every field may change
// while simulating; a change counts from the next step.
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"

class Body;

enum class JointMotion { Locked, Limited, Free };
enum class JointProjection { None, PositionAndRotation };

struct JointLimit {
    float limit = 0;      // m or degrees
    float bounciness = 0; // 0..1
    float contactDistance = 0;

    FIELDS(void, limit, bounciness, contactDistance)
};

class SixAxisJoint : public Component {
public:
    Ref<Body> connectedBody;         // none: held by the world
    Vec3 anchor;                     // in the own node's frame
    Vec3 connectedAnchor;            // in the connected body's frame, or in the world
    bool autoConnectedAnchor = true; // take connectedAnchor from the pose at rest; off: its last value stays
    Vec3 axis{1, 0, 0};              // x of the joint
    Vec3 secondaryAxis{0, 1, 0};     // y of the joint; zero: any
    bool worldAxes = false;          // the axes are the connected body's, taken while joining

    JointMotion motionX = JointMotion::Free, motionY = JointMotion::Free, motionZ = JointMotion::Free;
    JointMotion angularMotionX = JointMotion::Free, angularMotionY = JointMotion::Free,
                angularMotionZ = JointMotion::Free;

    JointLimit linearLimit;                         // m, each way
    JointLimit lowAngularXLimit, highAngularXLimit; // degrees
    JointLimit angularYLimit, angularZLimit;        // degrees, each way

    float massScale = 1, connectedMassScale = 1; // 0 or 1; 0: this side is hardly pushed by the other

    JointProjection projectionMode = JointProjection::None; // stored only, like the next two
    float projectionDistance = 0, projectionAngle = 0;

    FIELDS(Component, connectedBody, anchor, connectedAnchor, autoConnectedAnchor, axis, secondaryAxis, worldAxes,
           motionX, motionY, motionZ, angularMotionX, angularMotionY, angularMotionZ, linearLimit, lowAngularXLimit,
           highAngularXLimit, angularYLimit, angularZLimit, massScale, connectedMassScale, projectionMode,
           projectionDistance, projectionAngle)
};
