#include "world/variants/choose_geometry.h"

#include "common/current.h"
#include "engine/random.h"
#include "world/level.h"
#include "world/variants/choose_variant.h"

namespace {
// The room cuts these corners out of its outline when all choosers have spoken.
void RemoveCorners(const std::vector<int>& corners) {
    std::ranges::copy(corners, std::back_inserter(CurrentRoom()->removedEntranceVerts));
}

void SwitchObjects(const std::vector<Ref<SceneObject>>& hidden, const std::vector<Ref<SceneObject>>& shown) {
    ShowAll(hidden, false);
    ShowAll(shown, true);
}
}

// Leaves a niche in the rock open or walls it up, as it was drawn, or as whoever tries the room out wants it. An open
// niche is what the lists of objects call active.
void ChooseGeometrySimple::Apply() {
    constexpr int kOpen = 0, kClosed = 1;
    if (removedVerts.empty()) return;
    if (testOpen) chosenVariant = kOpen;
    if (testClosed) chosenVariant = kClosed;
    CurrentRoom()->chosenVariants[Name()] = chosenVariant; // for a stored run

    if (chosenVariant == kClosed) {
        RemoveCorners(removedVerts); // without those of the niche the rock goes straight on
        SwitchObjects(/*hidden=*/DisableIfInactive, /*shown=*/DisableIfActive);
    } else {
        SwitchObjects(/*hidden=*/DisableIfActive, /*shown=*/DisableIfInactive);
    }
}

// Returns the shape of the rock that the room gets: the one that somebody tries out, the one that a continued run had,
// because in another one its hero could wake up inside the rock, or any.
int ChooseGeometryVariant::ChooseShape() const {
    const bool isTriedOut = testVariant != -1;
    if (isTriedOut) return testVariant;
    const int count = int(variantsVertices.size());
    const int stored = StoredChoice(Name()).value_or(-1);
    const bool exists = stored >= 0 && stored < count;
    return exists ? stored : Random(0, count);
}

// Gives the room's rock one of several shapes, by removing the corners that this one lacks.
void ChooseGeometryVariant::Apply() {
    if (variantsVertices.empty()) return;
    chosenVariant = ChooseShape();
    CurrentRoom()->chosenVariants[Name()] = chosenVariant; // for a stored run
    RemoveCorners(variantsVertices.at(size_t(chosenVariant)).list);
    ShowOnly(variants, chosenVariant);
}

COMPONENT(ChooseGeometrySimple)
COMPONENT(ChooseGeometryVariant)
