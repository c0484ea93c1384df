#include "content/sounds/Music.h"
#include <array>

using namespace synthesis;

namespace music {
namespace {

struct Song {
    double beatsPerMinute;
    std::array<int, 4> roots;     // of two bars each, as semitones above A
    std::array<int, 3> chord;     // semitones above the root
    std::array<int, 8> melody;    // steps of the chord, over an octave each three; -9 rests
    float pad, pluck, bass, beat; // strengths
    bool kickOnEachBeat;
};

constexpr Song garage[] = {{76, {0, -4, 3, -2}, {0, 3, 7}, {0, 2, 4, 2, 5, 4, 2, -9}, 1, 0.45f, 0.5f, 0.35f, false},
                           {84, {-4, 3, -2, 0}, {0, 4, 7}, {2, -9, 4, 3, -9, 5, 4, -9}, 1, 0.4f, 0.5f, 0.4f, false}};
constexpr Song casual[] = {{104, {0, -4, 3, -2}, {0, 3, 7}, {0, 3, 2, 5, 4, 2, 3, 1}, 0.6f, 0.55f, 0.8f, 0.8f, true},
                           {112, {3, -2, 0, -4}, {0, 4, 7}, {3, -9, 2, 4, -9, 5, 3, 2}, 0.6f, 0.5f, 0.8f, 0.8f, true}};
constexpr Song pursuit[] = {{138, {0, 0, -4, -2}, {0, 3, 7}, {0, 0, 3, 0, 4, 0, 3, 2}, 0.35f, 0.5f, 1, 1, true},
                            {146, {0, 1, 0, -2}, {0, 3, 7}, {3, 0, 0, 4, 0, 0, 5, 3}, 0.35f, 0.5f, 1, 1, true}};

class Player {
public:
    explicit Player(const Song& s) : song(s), beat(60 / s.beatsPerMinute), sound(Silence(beat * 32)) {}

    Samples Play()
    {
        for (int bar = 0; bar < 8; ++bar) {
            const int root = song.roots[size_t(bar) / 2];
            if (bar % 2 == 0) Pad(bar * 4, root);
            for (int eighth = 0; eighth < 8; ++eighth) {
                const double at = bar * 4 + eighth * 0.5;
                Bass(at, root, eighth);
                Pluck(at, root, song.melody[size_t(eighth + bar / 4 * 3) % 8]);
                Drums(at, eighth);
            }
        }
        Level(sound, 0.09f, 0.6f);
        return std::move(sound);
    }

private:
    static double Pitch(int semitones, double a) { return a * std::pow(2, semitones / 12.); }

    // A note of a few harmonics; what runs over the end begins the loop.
    void Note(double atBeat, double frequency, double rise, double decay, double length, float strength,
              std::initializer_list<float> harmonics)
    {
        const size_t start = size_t(atBeat * beat * rate), count = size_t(length * rate);
        float number = 1;
        for (const float share : harmonics) {
            const double turn = fullTurn * frequency * number++ / rate, twice = 2 * std::cos(turn);
            double last = -std::sin(turn), now = 0;
            const double fade = std::exp(-1 / (decay * rate)), rising = 1 / (rise * rate), ending = 1 / (0.02 * rate);
            double level = strength * share;
            for (size_t i = 0, at = start % sound.size(); i < count; ++i) {
                sound[at] += float(now * level * std::min({double(i) * rising, double(count - i) * ending, 1.}));
                const double next = twice * now - last;
                last = now, now = next, level *= fade;
                if (++at == sound.size()) at = 0;
            }
        }
    }
    void Pad(double at, int root)
    {
        for (const int step : song.chord)
            for (const double detune : {0.9975, 1.0025})
                Note(at, Pitch(root + step, 220 * detune), 0.5, 4, beat * 8 + 0.3, song.pad * 0.09f, {1, 0.4f, 0.22f, 0.1f});
    }
    void Bass(double at, int root, int eighth)
    {
        if (!song.kickOnEachBeat && eighth % 4 != 0 && eighth != 3) return;
        const int octave = song.kickOnEachBeat && eighth % 2 ? 12 : 0;
        Note(at, Pitch(root + octave, 55), 0.004, 0.22, beat * 0.48, song.bass * 0.5f, {1, 0.55f, 0.3f, 0.16f, 0.08f});
    }
    void Pluck(double at, int root, int step)
    {
        if (step < 0) return;
        const double pitch = Pitch(root + song.chord[size_t(step) % 3] + step / 3 * 12, 440);
        Note(at, pitch, 0.003, 0.16, 0.6, song.pluck * 0.2f, {1, 0.35f, 0.15f});
        Note(at + 0.75, pitch, 0.003, 0.16, 0.6, song.pluck * 0.07f, {1, 0.3f}); // its echo
    }
    void Drums(double at, int eighth)
    {
        const double start = at * beat;
        if (song.kickOnEachBeat ? eighth % 2 == 0 : eighth == 0 || eighth == 5) Kick(start);
        if (eighth % 4 == 2)
            Burst(sound, start, 0.001, 0.05, song.beat * 0.35f, Filter::BandPass(1900, 0.7), 7u + uint32_t(eighth));
        if (eighth % 2 || song.kickOnEachBeat)
            Burst(sound, start, 0.001, 0.018, song.beat * (eighth % 2 ? 0.22f : 0.1f), Filter::HighPass(7500),
                  90u + uint32_t(eighth));
    }
    void Kick(double start)
    {
        double phase = 0;
        for (size_t i = 0; i < size_t(0.28 * rate); ++i) {
            const double t = double(i) / rate;
            phase += (48 + 110 * std::exp(-t / 0.025)) / rate;
            sound[(size_t(start * rate) + i) % sound.size()] +=
                float(std::sin(phase * fullTurn) * std::exp(-t / 0.09)) * song.beat * 0.8f;
        }
    }

    const Song& song;
    double beat; // s
    Samples sound;
};
} // namespace

Samples Garage(int variant) { return Player(garage[variant]).Play(); }
Samples Casual(int variant) { return Player(casual[variant]).Play(); }
Samples Pursuit(int variant) { return Player(pursuit[variant]).Play(); }
} // namespace music
