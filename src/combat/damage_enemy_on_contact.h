#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Collider;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// What a hero's strike hits with: a trigger that is enabled for a moment, and in that time strikes each enemy once. Ink
// that an item has made acid carries one too.
class DamageEnemyOnContact : public Component {
public:
    Ref<PlatformerCharacter2D> player; // the hero above it, or else the one it is given
    int meleeDamage = 101;
    DamageInfo damageInfo;
    float onHitMiniPauseTime = 0.06f, onKillMiniPauseTime = 0.06f; // the weapon's; all pauses are equally long
    float meleeKnockBackModifier = 20;                             // units a second
    Color particlesColor, particlesLightColor;                     // of what a hit shows
    bool meleeGibsPossible = true;
    Ref<SoundTrigger> soundThud;
    FIELDS(meleeDamage, damageInfo, meleeKnockBackModifier, particlesColor, particlesLightColor, meleeGibsPossible,
           soundThud)

    // Of this strike.
    bool hitDone = false; // an enemy or a wall
    std::vector<Ref<DamageableObjectEnemy>> enemiesInRange;
    int killedEnemies = 0;

    std::vector<Ref<SpriteRenderer>> swordBloodRenderers;

    int GetFinalDamage() const;
    void CreateDebris(int debrisCount) const; // of the wall that the strike points at

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    // The steps of a hit.
    bool Reaches(Vec2 target) const;
    void ShowHit(DamageableObjectEnemy& enemy) const;
    void Strike(DamageableObjectEnemy& enemy, const Collider& touched) const;
    void ApplyElements(DamageableObjectEnemy& enemy) const;
    void CountKill(const Collider& touched);

    Ref<Collider> box_;
    bool isInHand_ = false;
};
