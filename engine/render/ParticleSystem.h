#pragma once
class Particles;

// Moves all particles once a frame, with pictures or without.
class ParticleSystem {
public:
    static void Step(float dt);
    static void Add(Particles*); // while it plays or has live particles
    static void Remove(Particles*);
};
