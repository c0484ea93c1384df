#pragma once
// Shared by the physics tests: a started game on the test clock with one step a frame, and short ways to build things.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Scene.h"
#include "engine/math/Random.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contact.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Queries.h"

#include <gtest/gtest.h>

struct Physics : testing::Test {
    void SetUp() override
    {
        StartGame();
        Clock::UseTestClock(0.02f);
    }
    void TearDown() override { EndGame(); }
};

inline void Steps(int count)
{
    while (count-- > 0) OneFrame();
}

inline Ref<Node> Block(Vec3 centre, Vec3 size, std::string name = "block")
{
    Authoring build;
    Ref<Node> node = NewNode(std::move(name));
    node->SetPosition(centre);
    node->Add<BoxCollider>()->size = size;
    return node;
}

inline Ref<Body> LooseBlock(Vec3 centre, Vec3 size, float mass, std::string name = "loose")
{
    Authoring build;
    Ref<Node> node = NewNode(std::move(name));
    node->SetPosition(centre);
    node->Add<BoxCollider>()->size = size;
    Ref<Body> body = node->Add<Body>();
    body->SetMass(mass);
    return body;
}

inline Ref<Node> Ground() { return Block({0, -0.5f, 0}, {1000, 1, 1000}, "ground"); }

struct Reports : Component { // what a node was told, and what a test wants to happen then
    struct Hit {
        char kind; // b, s, e
        Vec3 impulse, normal, relativeVelocity, point;
        Ref<Collider> other;
    };
    std::vector<Hit> hits;
    std::string triggers; // e, s, l and the other node's name
    void (*onBegan)(Reports&) = nullptr;

    int Count(char kind) const
    {
        return int(std::count_if(hits.begin(), hits.end(), [kind](const Hit& h) { return h.kind == kind; }));
    }
    void Note(char kind, const Contact& c)
    {
        const ContactPoint first = c.points.empty() ? ContactPoint{} : c.points[0];
        hits.push_back({kind, c.impulse, first.normal, c.relativeVelocity, first.point, c.other});
    }
    void ContactBegan(const Contact& c) override
    {
        Note('b', c);
        if (onBegan) onBegan(*this);
    }
    void ContactStayed(const Contact& c) override { Note('s', c); }
    void ContactEnded(const Contact& c) override { Note('e', c); }
    void TriggerEntered(Ref<Collider> c) override { triggers += "+" + c->node->name + " "; }
    void TriggerStayed(Ref<Collider> c) override { triggers += "=" + c->node->name + " "; }
    void TriggerLeft(Ref<Collider> c) override { triggers += "-" + c->node->name + " "; }
};
