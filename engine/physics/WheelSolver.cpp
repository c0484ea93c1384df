#include "engine/physics/WheelSolver.h"
#include <algorithm>

namespace {

constexpr float slowestDivisor = 1.f; // m/s: keeps slips small near standstill
constexpr float holdingSpeed = 0.25f; // m/s: below it tyres grip like a joint
constexpr float holdingStrength = 20.f;
constexpr float stopReturn = 0.2f;   // share of the overrun taken back in one step
constexpr float fastestReturn = 2.f; // m/s

float Hypotenuse(float a, float b) { return std::sqrt(a * a + b * b); }

struct Motion {
    Vec3 velocity, angularVelocity;
    float inverseMass;

    float Along(const SprungWheel::Row& row) const
    {
        return Dot(velocity, row.direction) + Dot(angularVelocity, row.lever) - row.groundSpeed;
    }
    void Push(SprungWheel::Row& row, float impulse)
    {
        velocity += row.direction * (impulse * inverseMass);
        angularVelocity += row.turn * impulse;
        row.impulse += impulse;
    }
};

SprungWheel::Row MakeRow(const SprungBody& body, const SprungWheel& wheel, Vec3 direction, float h)
{
    SprungWheel::Row row;
    row.direction = direction;
    row.lever = Cross(wheel.arm, direction);
    row.turn = {Dot(body.inverseInertia[0], row.lever), Dot(body.inverseInertia[1], row.lever),
                Dot(body.inverseInertia[2], row.lever)};
    const float lightness = 1.f / body.mass + Dot(row.lever, row.turn);
    row.mass = 1.f / lightness;
    row.yield = h * lightness;
    row.groundSpeed = Dot(wheel.groundVelocity, direction);
    row.impulse = 0;
    return row;
}

void PushSuspension(SprungWheel& w, Motion& motion, float h, float step)
{
    const float leaving = motion.Along(w.lift);
    const float x = w.compression, rest = w.restCompression;
    float load = 0;
    if (x > 0) {
        float stiffness = w.spring;
        float force = w.staticLoad + stiffness * (x - rest);
        if (x < rest && w.staticLoad * x / rest < force) { // no jump in force at full droop
            stiffness = w.staticLoad / rest;
            force = stiffness * x;
        }
        const float resistance = stiffness * h + w.damper;
        load = std::max(0.f, (force - resistance * leaving) / (1.f + resistance * w.lift.yield));
    }
    if (x > w.travel) {
        const float back = std::min(stopReturn * (x - w.travel) / step, fastestReturn);
        load = std::max(load, (back - leaving) * w.lift.mass / h);
    }
    w.force = load;
    motion.Push(w.lift, load * h);
}

// Spin after h under this torque; a brake stops the wheel but never turns it back.
float Braked(float momentum, float resistance, float brake)
{
    const float lightness = 1 / resistance, spin = momentum * lightness, most = brake * lightness;
    return std::abs(spin) <= most ? 0.f : spin - std::copysign(most, spin);
}

void TurnFreely(SprungWheel& w, float h, float groundTorque)
{
    const float inertia = w.spinInertia / h;
    w.spin = Braked(inertia * w.spin + w.motorTorque + groundTorque, inertia + w.damping, w.brakeTorque);
}

// Grip divided by slip, as a function of the combined slip q; 1 is the peak.
float GripPerSlip(const TyreCurve& curve, float q)
{
    if (q <= 1.f) return curve.peak * curve.perPeakSlip * (3.f - 3.f * q + q * q);
    const float slip = q * curve.peakSlip;
    return curve.At(slip) / slip;
}

void PushTyre(SprungWheel& w, Motion& motion, float h)
{
    w.compression -= h * motion.Along(w.lift) * w.perHeight;
    const float load = w.force, radius = w.radius;
    const float vx = motion.Along(w.drive) + w.pullForward, vy = motion.Along(w.side) + w.pullRight;
    const float sliding = Hypotenuse(vx, vy);
    const float most = std::max(sliding, std::abs(w.spin * radius));
    const float perSpeed = 1 / std::max(most, slowestDivisor);
    const float limitX = w.along.peak * load, limitY = w.across.peak * load;

    if (limitX > 0 && limitY > 0) {
        const float q = Hypotenuse((w.spin * radius - vx) * w.along.perPeakSlip, vy * w.across.perPeakSlip) * perSpeed;
        float kx = load * GripPerSlip(w.along, q) * perSpeed, ky = load * GripPerSlip(w.across, q) * perSpeed;
        if (most < holdingSpeed) {
            const float hold = holdingStrength * (1.f - most / holdingSpeed) / h;
            kx += hold * w.drive.mass;
            ky += hold * w.side.mass;
        }
        kx /= 1.f + kx * w.drive.yield; // implicit: a tyre never overshoots
        ky /= 1.f + ky * w.side.yield;

        const float before = w.spin, inertia = w.spinInertia / h;
        w.spin = Braked(inertia * before + w.motorTorque + radius * kx * vx, inertia + radius * radius * kx + w.damping,
                        w.brakeTorque);
        float fx = kx * (w.spin * radius - vx), fy = -ky * vy;
        const float squares = fx * fx * limitY * limitY + fy * fy * limitX * limitX, most = limitX * limitY;
        if (squares > most * most) {
            const float excess = std::sqrt(squares) / most;
            fx /= excess;
            fy /= excess;
            w.spin = before;
            TurnFreely(w, h, -radius * fx);
        }
        motion.Push(w.drive, fx * h);
        motion.Push(w.side, fy * h);
    } else {
        TurnFreely(w, h, 0);
    }
    const float perSeen = 1 / std::max({sliding, std::abs(w.spin * radius), slowestDivisor});
    w.forwardSlip += (w.spin * radius - vx) * perSeen;
    w.sidewaysSlip += vy * perSeen;
}

} // namespace

TyreCurve TyreCurve::From(float peakSlip, float peak, float farSlip, float far, float stiffness)
{
    TyreCurve curve;
    curve.peakSlip = std::max(peakSlip, 0.01f);
    curve.perPeakSlip = 1 / curve.peakSlip;
    curve.farSlip = std::max(farSlip, curve.peakSlip + 0.001f);
    curve.peak = std::max(peak * stiffness, 0.f);
    curve.far = std::max(far * stiffness, 0.f);
    return curve;
}

float TyreCurve::At(float slip) const
{
    if (slip <= peakSlip) {
        const float rest = 1.f - slip / peakSlip;
        return peak * (1.f - rest * rest * rest);
    }
    const float t = std::min((slip - peakSlip) / (farSlip - peakSlip), 1.f);
    return peak + (far - peak) * t * t * (3.f - 2.f * t);
}

// The smallest loads whose sum is the weight and whose moments about the centre of mass cancel. Wheels in one
// line can't balance the weight alone (a trailer's axle); they share it evenly along the missing direction.
void ShareWeight(float weight, std::span<const Vec2> places, std::span<float> loads)
{
    if (places.empty()) return;
    const float count = float(places.size());
    Vec2 middle;
    for (Vec2 p : places) middle += p / count;
    constexpr float smallest = 0.01f; // m²: keeps the equations solvable for wheels in one line
    float xx = smallest, xy = 0, yy = smallest;
    for (Vec2 p : places) {
        const Vec2 d = p - middle;
        xx += d.x * d.x;
        xy += d.x * d.y;
        yy += d.y * d.y;
    }
    const float scale = -weight / (xx * yy - xy * xy);
    const Vec2 slope{scale * (yy * middle.x - xy * middle.y), scale * (xx * middle.y - xy * middle.x)};
    for (size_t i = 0; i < places.size(); ++i)
        loads[i] = std::clamp(weight / count + Dot(slope, places[i] - middle), 0.f, weight);
}

void SolveWheels(SprungBody& body, std::span<SprungWheel> wheels, float step, int substeps)
{
    const float h = step / float(substeps);
    for (SprungWheel& w : wheels) {
        w.force = w.forwardSlip = w.sidewaysSlip = 0;
        w.impulse = {};
        if (!w.onGround) continue;
        w.lift = MakeRow(body, w, w.normal, h);
        w.drive = MakeRow(body, w, w.forward, h);
        w.side = MakeRow(body, w, w.right, h);
        w.perHeight = 1 / Dot(w.normal, w.up);
    }

    Motion motion{body.velocity, body.angularVelocity, 1.f / body.mass};
    const int count = int(wheels.size());
    for (int pass = 0; pass < substeps; ++pass) {
        motion.velocity += body.acceleration * h;
        motion.angularVelocity += body.angularAcceleration * h;
        const bool reversed = pass & 1; // no wheel is always served first
        for (int i = 0; i < count; ++i) {
            SprungWheel& w = wheels[reversed ? count - 1 - i : i];
            if (w.onGround) PushSuspension(w, motion, h, step);
        }
        for (int i = 0; i < count; ++i) {
            SprungWheel& w = wheels[reversed ? count - 1 - i : i];
            if (w.onGround) PushTyre(w, motion, h);
            else TurnFreely(w, h, 0);
        }
    }

    body.impulse = body.angularImpulse = {};
    for (SprungWheel& w : wheels) {
        w.grounded = w.onGround && (w.compression > 0 || w.lift.impulse > 0);
        if (!w.onGround) continue;
        w.force = w.lift.impulse / step;
        w.forwardSlip /= float(substeps);
        w.sidewaysSlip /= float(substeps);
        w.impulse = w.normal * w.lift.impulse + w.forward * w.drive.impulse + w.right * w.side.impulse;
        body.impulse += w.impulse;
        body.angularImpulse += Cross(w.arm, w.impulse);
    }
}
