#include "engine/objects/ref.h"

#include "engine/log.h"

#include <vector>

namespace things {
uint32_t generations[kMost];
Thing* all[kMost];

void ThrowEmpty(std::string_view type) {
    throw GameError(Join("used an empty reference to a ", type));
}
}

namespace {
std::vector<uint32_t>& FreeSlots() {
    static std::vector<uint32_t> slots;
    return slots;
}
uint32_t firstUnused = 1;
}

// Returns a slot that nobody lives in. Those of things that are gone come first, because their number is limited.
static uint32_t TakeSlot() {
    std::vector<uint32_t>& free = FreeSlots();
    if (!free.empty()) {
        const uint32_t slot = free.back();
        free.pop_back();
        return slot;
    }
    if (firstUnused == things::kMost) throw GameError("too many objects and components exist");
    const uint32_t slot = firstUnused;
    ++firstUnused;
    return slot;
}

Thing::Thing() : slot_(TakeSlot()) {
    uint32_t& generation = things::generations[slot_];
    ++generation; // it is odd while somebody lives in the slot
    generation_ = generation;
    things::all[slot_] = this;
}

Thing::~Thing() {
    Expire();
    FreeSlots().push_back(slot_);
}

void Thing::Expire() {
    if (!things::Exists(slot_, generation_)) return;
    ++things::generations[slot_]; // by which all references know that it is gone
    things::all[slot_] = nullptr;
}
