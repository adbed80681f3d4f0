#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class Collider;
class PlatformerCharacter2D;
class SoundTrigger;
class SpriteRenderer;

// The hit box of a hero's melee attack: a trigger that is enabled for a moment and hits each enemy once. Ink drops that
// an item has made acid carry one too.
class DamageEnemyOnContact : public Component {
public:
    Ref<PlatformerCharacter2D> player; // the parent hero, unless one is assigned
    int meleeDamage = 101;
    DamageInfo damageInfo;
    // Copied from the weapon; all hit-stops are equally long anyway.
    float onHitMiniPauseTime = 0.06f, onKillMiniPauseTime = 0.06f;
    float meleeKnockBackModifier = 20;         // units a second
    Color particlesColor, particlesLightColor; // of the hit effect
    bool meleeGibsPossible = true;
    Ref<SoundTrigger> soundThud;
    FIELDS(meleeDamage, damageInfo, meleeKnockBackModifier, particlesColor, particlesLightColor, meleeGibsPossible,
           soundThud)

    // The state of the current attack.
    bool hitDone = false; // the attack has hit an enemy or a wall
    std::vector<Ref<DamageableObjectEnemy>> enemiesInRange;
    int killedEnemies = 0;

    std::vector<Ref<SpriteRenderer>> swordBloodRenderers;

    int GetFinalDamage() const;
    void CreateDebris(int debrisCount) const; // from the wall that the attack points at

    void Created() override;
    void Enabled() override;
    void Start() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;

private:
    // The steps of a hit.
    void ChipIfWall(const Collider& touched);
    bool CanHit(const Ref<DamageableObjectEnemy>& enemy, Vec2 place) const;
    bool Reaches(Vec2 target) const;
    void StrikeEnemy(DamageableObjectEnemy& enemy, const Collider& touched);
    void ShowHit(DamageableObjectEnemy& enemy) const;
    void PlayHitSounds(const DamageableObjectEnemy& enemy) const;
    void StainBlade(Color bloodColor) const;
    void Hurt(DamageableObjectEnemy& enemy, const Collider& touched) const;
    void ApplyElements(DamageableObjectEnemy& enemy) const;
    void CountKill(const Collider& touched);

    Ref<Collider> box_;
    bool isInHand_ = false;
};
