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

Thing::Thing() {
    if (auto& free = FreeSlots(); !free.empty()) {
        slot_ = free.back();
        free.pop_back();
    } else {
        if (firstUnused == things::kMost) throw GameError("too many objects and components exist");
        slot_ = firstUnused++;
    }
    // The generation is odd while somebody lives in the slot.
    generation_ = ++things::generations[slot_];
    things::all[slot_] = this;
}

Thing::~Thing() {
    Expire();
    FreeSlots().push_back(slot_);
}

void Thing::Expire() {
    if (!things::Exists(slot_, generation_)) return;
    ++things::generations[slot_];
    things::all[slot_] = nullptr;
}
