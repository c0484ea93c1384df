#include "vehicle/effects/DriverAnimator.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include <cmath>
#include <utility>

void DriverAnimator::SetFloat(std::string_view name, float value)
{
    for (Parameter& parameter : parameters)
        if (parameter.name == name) {
            parameter.value = value;
            return;
        }
    parameters.push_back({std::string(name), value});
}

float DriverAnimator::Get(std::string_view name) const
{
    for (const Parameter& parameter : parameters)
        if (parameter.name == name) return parameter.value;
    return 0;
}

void DriverAnimator::Started()
{
    if (steeringWheel) wheelAtRest = steeringWheel->LocalRotation();
}

void DriverAnimator::Frame()
{
    const float dt = Clock::deltaTime;
    const Vec4 before{steer, shift, brace, back};
    steer = Follow(steer, Get(steering), 12, dt);
    shift = Follow(shift, Get(shifting), 14, dt);
    brace = Follow(brace, Get(danger), 18, dt);
    back = Follow(back, Get(reversing), 5, dt);
    const auto still = [](float a, float b) { return std::fabs(a - b) < 1e-4f; };
    if (std::exchange(placed, true) && still(before.x, steer) && still(before.y, shift) && still(before.z, brace) &&
        still(before.w, back))
        return;

    if (torso) torso->SetLocalRotation(Euler(-8 * brace, 22 * back, -5 * steer));
    if (head) head->SetLocalRotation(Euler(14 * brace, 75 * back + 14 * steer * (1 - back), 6 * steer));
    if (!steeringWheel) return;

    // The hands go along with the rim until the arms would cross.
    const Ref<Node> cabin = steeringWheel->Parent();
    const auto onRim = [&](float degrees) {
        const float angle = (degrees - 70 * steer) * degreesToRadians;
        const Vec3 place = wheelAtRest * (Vec3{std::cos(angle), std::sin(angle), 0} * rimRadius);
        return cabin->PointToWorld(steeringWheel->LocalPosition() + place);
    };
    Reach(leftArm, onRim(170));
    const Vec3 rim = onRim(10);
    Reach(rightArm, rim + (node->PointToWorld(gearLever) - rim) * shift);
}

void DriverAnimator::Reach(Ref<Node> arm, Vec3 hand) const
{
    if (!arm) return;
    arm->LookAt(hand, node->Up());
    arm->SetLocalScale({1, 1, Distance(arm->Position(), hand)});
}
