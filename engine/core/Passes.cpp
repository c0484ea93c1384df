// The passes over all components that override a callback, sorted by execution order, then by creation.
#include "engine/core/Frame.h"
#include "engine/core/ObjectModel.h"

#include <algorithm>

namespace {
struct Pass {
    std::vector<Component*> members; // sleeping ones stay for a while: switching on and off is cheap
    std::vector<Component*> joining;
};
Pass passes[4];
uint32_t passNumber = 1;
std::vector<Component*> awaitingStart, starting;

bool Earlier(const Component* a, const Component* b)
{
    const int first = a->Class().order, second = b->Class().order;
    return first != second ? first < second : ObjectAccess::Sequence(*a) < ObjectAccess::Sequence(*b);
}
} // namespace

void Model::JoinPasses(Component* c)
{
    c->joinedPass = passNumber;
    const uint32_t wanted = c->info->callbacks & 15 & ~c->passLists;
    if (!wanted) return;
    for (int i = 0; i < 4; ++i)
        if (wanted & 1u << i) passes[i].joining.push_back(c);
    c->passLists |= uint8_t(wanted);
}

void Model::RunPass(uint32_t callback)
{
    int index = 0;
    while (1u << index != callback) ++index;
    Pass& pass = passes[index];
    if (!pass.joining.empty()) {
        pass.members.insert(pass.members.end(), pass.joining.begin(), pass.joining.end());
        pass.joining.clear();
        std::sort(pass.members.begin(), pass.members.end(), Earlier);
    }
    ++passNumber;
    size_t sleeping = 0;
    for (Component* c : pass.members) {
        if (!c->awake) {
            ++sleeping;
            continue;
        }
        if (c->joinedPass == passNumber) continue; // enabled during this pass: joins the next one
        try {
            if (callback == callsPhysicsStep) c->PhysicsStep();
            else if (callback == callsFrame) c->Frame();
            else c->AfterFrame();
        } catch (...) {
            ReportException(c, callback == callsPhysicsStep ? "PhysicsStep" : callback == callsFrame ? "Frame" : "AfterFrame");
        }
    }
    if (sleeping > 32 + pass.members.size() / 4)
        std::erase_if(pass.members, [&](Component* c) {
            if (!c->awake) c->passLists &= uint8_t(~callback);
            return !c->awake;
        });
}

void DrawPanels(Panel& panel, void (*begin)(Panel&, const Component&))
{
    Pass& pass = passes[3];
    pass.members.insert(pass.members.end(), pass.joining.begin(), pass.joining.end());
    pass.joining.clear();
    std::sort(pass.members.begin(), pass.members.end(), Earlier);
    for (Component* c : pass.members)
        if (c->IsActiveAndEnabled()) {
            try {
                if (begin) begin(panel, *c);
                c->DrawPanel(panel);
            } catch (...) { ReportException(c, "DrawPanel"); }
        }
}

void Model::AwaitStart(Component* c) { awaitingStart.push_back(c); }

void Model::RunStarted()
{
    while (!awaitingStart.empty()) {
        starting.swap(awaitingStart);
        std::sort(starting.begin(), starting.end(), Earlier);
        for (Component* c : starting) {
            if (c->started || !c->awake) continue;
            c->started = true;
            try {
                c->Started();
            } catch (...) { ReportException(c, "Started"); }
        }
        starting.clear();
    }
}

void Model::ForgetFreed()
{
    auto dead = [](Component* c) { return !c->Alive(); };
    for (Pass& pass : passes) {
        std::erase_if(pass.members, dead);
        std::erase_if(pass.joining, dead);
    }
    std::erase_if(awaitingStart, dead);
}
