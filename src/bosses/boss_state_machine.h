#pragma once
#include "engine/objects/component.h"

// What a boss does.
class BossStateMachine : public Component {
public:
    Ref<SceneObject> bossUI;                                 // with a BossUI
    bool isDoubleBoss = false;                               // two fight together
    bool flawlessVictory = false, hasBeenChallenged = false; // no hero was hit; they asked for the harder fight
    FIELDS(bossUI, isDoubleBoss)
};
