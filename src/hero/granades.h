#pragma once
#include "hero/super_power.h"

// The grenades of one hero, which count as one of its super powers.
class Granades : public SuperPower {
public:
    Ref<SceneObject> usedGranade; // the item that is thrown next

    Granades() { powerType = PowerType::OnRelease; }
    int GetMaxCarriedGrenades() const;
};
