#include "engine/core/ObjectState.h"
#include "engine/core/RoutineLoop.h"

#include <cstdlib>
#include <vector>

namespace {
uint32_t slotCount = 0, slotCapacity = 0;
std::vector<uint32_t>& FreeSlots()
{
    static std::vector<uint32_t> free;
    return free;
}
ObjectSlot nothing[1]; // before the first object exists, references test slot 0 here

uint32_t TakeSlot()
{
    auto& free = FreeSlots();
    if (!free.empty()) {
        const uint32_t slot = free.back();
        free.pop_back();
        return slot;
    }
    if (slotCount == slotCapacity) {
        const uint32_t capacity = slotCapacity ? slotCapacity * 2 : 4096;
        auto* larger = static_cast<ObjectSlot*>(std::calloc(capacity, sizeof(ObjectSlot)));
        for (uint32_t i = 0; i < slotCount; ++i) larger[i] = objectSlots[i];
        if (slotCapacity) std::free(objectSlots);
        objectSlots = larger;
        slotCapacity = capacity;
        if (!slotCount) slotCount = 1; // slot 0 stays empty: the target of references to nothing
    }
    return slotCount++;
}
} // namespace

ObjectSlot* objectSlots = nothing;

MissingTarget::MissingTarget(std::string_view type)
    : std::runtime_error("a reference to " + std::string(type) + " is used that has no target")
{
}

Object::Object()
{
    slot = TakeSlot();
    ObjectSlot& s = objectSlots[slot];
    s.object = this;
    ++s.generation; // first use: 1
}

Object::~Object()
{
    if (boundRoutines) model::EndRoutinesOf(*this);
    if (Alive()) ObjectState::EndReferences(*this);
    FreeSlots().push_back(slot);
}

void ObjectState::EndReferences(Object& object)
{
    ObjectSlot& s = objectSlots[object.slot];
    if (s.object != &object) return;
    s.object = nullptr;
    ++s.generation;
}
