#include "vehicle/damage/VOKA_Joint.h"

void VOKA_Joint::GetProperties(const SixAxisJoint& joint)
{
    connectedBody = joint.connectedBody;
    anchor = joint.anchor;
    axis = joint.axis;
    jointMotionAngularX = joint.angularMotionX;
    jointMotionAngularY = joint.angularMotionY;
    jointMotionAngularZ = joint.angularMotionZ;
    jointMotionX = joint.motionX;
    jointMotionY = joint.motionY;
    jointMotionZ = joint.motionZ;
    linearLimit = joint.linearLimit;
    lowAngularXLimit = joint.lowAngularXLimit;
    highAngularXLimit = joint.highAngularXLimit;
    angularYLimit = joint.angularYLimit;
    angularZLimit = joint.angularZLimit;
    orgLocalPosition = joint.node->LocalPosition();
    orgLocalRotation = joint.node->LocalRotation();
    orgParent = joint.node->Parent();
}

void VOKA_Joint::SetProperties(SixAxisJoint& joint) const
{
    joint.node->SetParent(orgParent);
    joint.node->SetLocalPose(orgLocalPosition, orgLocalRotation);
    joint.connectedBody = connectedBody;
    joint.anchor = anchor;
    joint.axis = axis;
    SetMotions(joint);
    joint.linearLimit = linearLimit;
    joint.lowAngularXLimit = lowAngularXLimit;
    joint.highAngularXLimit = highAngularXLimit;
    joint.angularYLimit = angularYLimit;
    joint.angularZLimit = angularZLimit;
    joint.projectionMode = JointProjection::PositionAndRotation;
    joint.projectionDistance = joint.projectionAngle = 0;
}

void VOKA_Joint::SetMotions(SixAxisJoint& joint) const
{
    joint.angularMotionX = jointMotionAngularX;
    joint.angularMotionY = jointMotionAngularY;
    joint.angularMotionZ = jointMotionAngularZ;
    joint.motionX = jointMotionX;
    joint.motionY = jointMotionY;
    joint.motionZ = jointMotionZ;
}

static void SetAll(SixAxisJoint& joint, JointMotion motion)
{
    joint.angularMotionX = joint.angularMotionY = joint.angularMotionZ = motion;
    joint.motionX = joint.motionY = joint.motionZ = motion;
}

void VOKA_Joint::LockPart(SixAxisJoint& joint) { SetAll(joint, JointMotion::Locked); }
void VOKA_Joint::LoosePart(SixAxisJoint& joint) { SetAll(joint, JointMotion::Free); }
