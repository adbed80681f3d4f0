#pragma once
#include "engine/objects/component.h"

// The grenades of one hero, which count as one of its super powers.
class Granades : public Component {
public:
    Ref<SceneObject> usedGranade; // the item that is thrown next

    int GetMaxCarriedGrenades() const;
};
