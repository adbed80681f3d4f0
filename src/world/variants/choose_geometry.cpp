#include "world/variants/choose_geometry.h"

#include "common/current.h"
#include "engine/random.h"
#include "world/level.h"
#include "world/variants/choose_variant.h"

namespace {
// The room cuts them out of its outline when all choosers have spoken.
void RemoveCorners(const std::vector<int>& corners) {
    std::ranges::copy(corners, std::back_inserter(CurrentRoom()->removedEntranceVerts));
}
}

// Opens the niche or walls it up, as it was drawn, or as whoever tries the room out wants it. Of the objects that were
// drawn there, `DisableIfActive` belong to the wall, and `DisableIfInactive` to the open niche.
void ChooseGeometrySimple::Apply() {
    constexpr int kOpen = 0, kClosed = 1;
    if (removedVerts.empty()) return;
    if (testOpen) chosenVariant = kOpen;
    if (testClosed) chosenVariant = kClosed;
    CurrentRoom()->chosenVariants[Name()] = chosenVariant;

    const bool isClosed = chosenVariant == kClosed;
    if (isClosed) {
        RemoveCorners(removedVerts);
        ShowAll(DisableIfInactive, /*isShown=*/false);
        ShowAll(DisableIfActive, /*isShown=*/true);
    } else {
        ShowAll(DisableIfActive, /*isShown=*/false);
        ShowAll(DisableIfInactive, /*isShown=*/true);
    }
}

// Gives the room's rock one of several shapes, by chance. A continued run keeps the one that it had: in another one the
// hero could wake up inside the rock. `variantsVertices` has the corners that each shape lacks.
void ChooseGeometryVariant::Apply() {
    if (variantsVertices.empty()) return;
    const bool isTriedOut = testVariant != -1;
    const std::optional<int> stored = StoredChoice(Name());
    const bool canKeepStored = stored && size_t(*stored) < variantsVertices.size();
    if (isTriedOut)
        chosenVariant = testVariant;
    else if (canKeepStored)
        chosenVariant = *stored;
    else
        chosenVariant = Random(0, int(variantsVertices.size()));
    CurrentRoom()->chosenVariants[Name()] = chosenVariant; // for a stored run
    RemoveCorners(variantsVertices.at(size_t(chosenVariant)).list);
    ShowOnly(variants, chosenVariant);
}

COMPONENT(ChooseGeometrySimple)
COMPONENT(ChooseGeometryVariant)
