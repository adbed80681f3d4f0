#pragma once
#include "engine/objects/component.h"

// Choosers that change a room's outline, by naming corners that it loses.

// A niche that is open or walled up.
class ChooseGeometrySimple : public Component {
public:
    std::vector<int> removedVerts;
    bool testClosed = false, testOpen = false;
    std::vector<Ref<SceneObject>> DisableIfActive, DisableIfInactive; // hidden while it is open; while it is closed
    int chosenVariant = 0;                                            // 0 is open, 1 closed
    FIELDS(removedVerts, testClosed, testOpen, DisableIfActive, DisableIfInactive, chosenVariant)

    void Apply();
};

// One of several shapes, at random.
class ChooseGeometryVariant : public Component {
public:
    struct ListWrapper {
        std::vector<int> list;
        FIELDS(list)
    };
    int testVariant = -1, chosenVariant = 0;
    std::vector<ListWrapper> variantsVertices;
    std::vector<Ref<SceneObject>> variants; // what is shown with each shape
    FIELDS(testVariant, chosenVariant, variantsVertices, variants)

    void Apply();

private:
    int ChooseShape() const;
};
