#pragma once
#include "combat/damage_info.h"
#include "engine/objects/component.h"

class PlatformerCharacter2D;

// What everything has that heroes can hurt: enemies, bosses and their parts, barrels, things that break.
class DamageableObjectBase : public Component {
public:
    int Health = 100;
    Ref<SceneObject> onDeathParticlePoint; // where effects appear; the object's own place if there is none
    DamageInfo damageInfo;                 // its source says what this is
    bool isBurning = false, isFrozen = false, isPoisoned = false;
    float burningDuration = 2, freezeTimer = 0, poisonDuration = 2; // seconds
    int burningDamage = 0, poisonDamage = 0;
    DamageInfo lastDamageInfo;
    bool isDead = false;
    int initialHealth = 0; // what it had when it appeared
    bool isInvulnerable = false;
    FIELDS(Health, onDeathParticlePoint, damageInfo, isBurning, isFrozen, burningDuration, freezeTimer, isPoisoned,
           poisonDamage, poisonDuration, lastDamageInfo, isDead, initialHealth, isInvulnerable)

    // `velocity` is the way the hit came, `pushForceModifier` how strongly it pushes.
    virtual void Hit(int damage, Vec3 velocity, DamageInfo attackerDamageInfo, Vec3 lasthitposition,
                     const Ref<PlatformerCharacter2D>& damageSourcePlatformerCharacter2D, float pushForceModifier);
    virtual void Kill(Vec3 velocity, const Ref<PlatformerCharacter2D>& killerPlatformerCharacter2D);
    float getHealthPercentage() const { return float(Health) / float(initialHealth); } // 1 is unhurt

    void Ignite(const DamageInfo& info);
    void SetIsFrozen(bool frozen, float duration = 2);
    void Poison(int damage, float duration, const DamageInfo& info);
    void RecalculateElementalTimers(const Ref<PlatformerCharacter2D>& player); // by the hero's items

    void Created() override;
};
