#include "content/sounds/EngineLoop.h"

using namespace synthesis;

namespace {

constexpr int cylinders = 4;
constexpr double loopLength = 2.2; // s, about

// No two cylinders are alike: that is what makes an engine growl and not hum.
constexpr float cylinderStrength[cylinders] = {1.00f, 0.83f, 1.10f, 0.91f};
constexpr double manifoldLength[cylinders] = {0.33, 0.50, 0.44, 0.37}; // m
constexpr double gasSpeed = 520;                                       // m/s, sound in hot exhaust gas

struct Firing {
    double start; // samples, when its exhaust valve opens
    float strength;
    float late; // an after-fire while coasting: burns in the pipe, 0 for none
};

// A share of the way through a span, as a smooth hump.
float Hump(double time, double length)
{
    if (time <= 0 || time >= length) return 0;
    const double s = std::sin(fullTurn / 2 * time / length);
    return float(s * s);
}

} // namespace

Samples EngineLoop(const EngineRecording& r)
{
    const double cycle = 120.0 / r.rpm * rate; // samples, two turns
    const int cycles = std::max(int(std::lround(loopLength * rate / cycle)), 1);
    const size_t length = size_t(std::lround(cycles * cycle));
    const double stroke = double(length) / cycles / cylinders;
    const double speed = std::min(r.rpm / 8000.0, 1.1);

    // Every firing a little different, most of all at idle.
    Noise chance(uint32_t(r.rpm) * 2 + r.underLoad);
    const float unrest = r.underLoad ? 0.05f + 0.10f * float(std::exp(-r.rpm / 900)) : 0.16f;
    std::vector<Firing> firings(size_t(cycles) * cylinders);
    for (size_t i = 0; i < firings.size(); i++) {
        const int cylinder = int(i % cylinders);
        Firing& firing = firings[i];
        firing.start =
            (double(i) + 0.012 * chance.Next() * unrest / 0.1) * stroke + manifoldLength[cylinder] / gasSpeed * rate;
        firing.strength = cylinderStrength[cylinder] * (1 + unrest * chance.Next());
        const bool afterFire = !r.underLoad && r.rpm > 1500 && chance.Next() > 0.7f;
        firing.late = afterFire ? chance.Between(0.3f, 1.f) * std::min(1.f, 1500 / r.rpm) : 0;
    }

    // What leaves the cylinders: a burst when the valve opens, then what the piston pushes out.
    const double burst = 0.00022 * rate + stroke * 0.022;
    const float burstStrength = r.underLoad ? 1 : 0.34f;
    Samples exhaust(length), intake(length), ticks(length);
    const auto add = [length](Samples& to, double start, double span, auto shape) {
        for (long i = long(std::ceil(start)); i < long(start + span); i++) {
            to[size_t((i % long(length) + long(length)) % long(length))] += shape(double(i) - start);
        }
    };
    for (const Firing& firing : firings) {
        add(exhaust, firing.start, burst * 10,
            [&](double t) { return burstStrength * firing.strength * float(t / burst * std::exp(1 - t / burst)); });
        add(exhaust, firing.start + 0.25 * stroke, stroke,
            [&](double t) { return 0.22f * firing.strength * Hump(t, stroke); });
        if (firing.late > 0) {
            const double delay = 0.6 * stroke, width = 0.0011 * rate;
            add(exhaust, firing.start + delay, width * 8,
                [&](double t) { return 0.6f * firing.late * float(t / width * std::exp(1 - t / width)); });
        }
        add(intake, firing.start + 2.1 * stroke, 1.15 * stroke,
            [&](double t) { return -firing.strength * Hump(t, 1.15 * stroke); });
        for (const double valve : {0.15, 0.65}) { // valve gear
            add(ticks, firing.start + valve * stroke, 0.004 * rate,
                [&](double t) { return float(std::exp(-t / (0.0009 * rate))); });
        }
    }

    Samples hiss(length);
    for (float& h : hiss) h = chance.Next();

    Pipe pipe(2.9, gasSpeed, r.underLoad ? 0.2f : 0.35f), tail(0.55, 430, 0.3f);
    Filter muffler = Filter::LowPass(r.underLoad ? 3200 + 2000 * speed : 750 + 450 * speed, 0.6);
    Filter body = Filter::Peak(150, 0.9, 3), throat = Filter::Peak(300, 0.8, 5),
           bark = r.underLoad ? Filter::Peak(1500, 0.8, 6) : Filter::Peak(700, 1, 2);
    Filter open = Filter::HighPass(520, 0.5); // the open end sends out highs better than lows
    Filter steady = Filter::HighPass(38), airbox = Filter::BandPass(230, 1.4), snorkel = Filter::BandPass(620, 1.1),
           breath = Filter::BandPass(2200, 0.7), clatter = Filter::BandPass(3600, 0.9), top = Filter::LowPass(9500);

    const float drive = r.underLoad ? 1.6f : 0.7f; // strong waves steepen on their way
    const float intakeGain = r.underLoad ? 0.3f : 0.08f;
    Samples loop = Loop(length, [&](size_t i) {
        const float gas = pipe(exhaust[i] * (1 + 0.1f * hiss[i]));
        const float steep = std::tanh(drive * gas) / drive;
        const float pipeEnd = tail(muffler(steep));
        float sound = bark(throat(body(0.38f * pipeEnd + open(pipeEnd))));
        const float air = intake[i] * (1 + 0.25f * hiss[i]);
        sound += intakeGain * (airbox(air) + 0.8f * snorkel(air) + 0.12f * breath(air * hiss[i]));
        sound += (r.underLoad ? 0.05f : 0.025f) * clatter(ticks[i] * hiss[(i * 7) % length]);
        return top(steady(sound));
    });
    Level(loop, r.level);
    return loop;
}
