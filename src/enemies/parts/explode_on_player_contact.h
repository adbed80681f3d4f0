#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Animator;
class PlatformerCharacter2D;

// A living bomb. A hero who comes near arms it, and nothing stops it after that. It also goes off when it is killed.
class ExplodeOnPlayerContact : public Component, public IOnDestroy {
public:
    int damage = 0;
    float explosionDistance = 1; // the range for both arming and damage
    float timeToExplode = 0;     // seconds, once it is armed
    Ref<Animator> anim;          // gets the trigger Warning; a state Bounce arms the bomb, too
    bool GoingToBlow = false;
    FIELDS(damage, explosionDistance, timeToExplode, anim, GoingToBlow)
    NEEDS("anim parameters: Warning?")

    void Explode();

    void Update() override;
    void OnDestroyCustom() override;

private:
    bool Reaches(const PlatformerCharacter2D& hero) const;
    bool IsArmedBy(const PlatformerCharacter2D& hero) const;
    void CountDown();
    void HurtHeroesInReach() const;

    Ref<PlatformerCharacter2D> triggeringPlayer; // the hero credited with the kill
    bool exploded = false;
};
