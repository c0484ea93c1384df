#pragma once
#include "engine/core/Node.h"
#include "engine/physics/SixAxisJoint.h"

// How a part was hung on its vehicle when it was built.
struct VOKA_Joint {
    Ref<Body> connectedBody;
    Vec3 anchor, axis;
    JointMotion jointMotionAngularX{}, jointMotionAngularY{}, jointMotionAngularZ{};
    JointMotion jointMotionX{}, jointMotionY{}, jointMotionZ{};
    JointLimit linearLimit, lowAngularXLimit, highAngularXLimit, angularYLimit, angularZLimit;
    Vec3 orgLocalPosition;
    Quat orgLocalRotation;
    Ref<Node> orgParent;

    void GetProperties(const SixAxisJoint& joint);
    void SetProperties(SixAxisJoint& joint) const; // puts the joint's object back in its place too
    void SetMotions(SixAxisJoint& joint) const;
    static void LockPart(SixAxisJoint& joint);
    static void LoosePart(SixAxisJoint& joint);
};
