#pragma once
#include "combat/damage_info.h"
#include "engine/objects/component.h"

class Inventory;
class PlatformerCharacter2D;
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
    FIELDS(meleeDamage, damageInfo, meleeKnockBackModifier, particlesColor, particlesLightColor, meleeGibsPossible)

    // Of this strike.
    bool hitDone = false; // an enemy or a wall
    std::vector<Ref<DamageableObjectEnemy>> enemiesInRange;
    int killedEnemies = 0;

    std::vector<Ref<SpriteRenderer>> swordBloodRenderers;
};
