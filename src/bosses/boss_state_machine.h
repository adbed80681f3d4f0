#pragma once
#include "engine/objects/component.h"

// Base of the bosses' state machines.
// TODO: the states, the start and end of a fight, and its co-op messages; only the fields that others read exist.
class BossStateMachine : public Component {
public:
    Ref<SceneObject> bossUI;                                 // the object that has the BossUI
    bool isDoubleBoss = false;                               // two bosses fight together
    bool flawlessVictory = false, hasBeenChallenged = false; // no hero was hit; the heroes chose the harder fight
    FIELDS(bossUI, isDoubleBoss)

    static void DestroyBossAmmo() {} // TODO: takes the shots of bosses out of the air
};
