#include "combat/melee_weapon.h"

#include "combat/damage_enemy_on_contact.h"
#include "combat/player_weapon_controller.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

namespace {
// Tints through the material's colour, because the hero's hit flash uses the sprite's own.
void PaintTrace(SceneObject& layer, const Asset<Sprite>& sprite, Color color, const Asset<Material>& material) {
    SpriteRenderer& picture = *layer.GetComponent<SpriteRenderer>();
    picture.sprite = sprite;
    picture.materialColor = color;
    picture.material = material;
}

// The trail of a strike has two layers, of which the inner one is a child of the outer one.
void PaintTraces(const SceneObject& trail, const MeleeWeapon& weapon) {
    const Ref<SceneObject> outer = trail.Child(0);
    const Ref<SceneObject> inner = outer->Child(0);
    PaintTrace(*outer, weapon.meleeTrace01Sprite, weapon.meleeTrace01Color, weapon.meleeTrace01Material);
    PaintTrace(*inner, weapon.meleeTrace02Sprite, weapon.meleeTrace02Color, weapon.meleeTrace02Material);
}

// No blood of the last weapon's victims sticks to the new one.
void WipeBlood(const DamageEnemyOnContact& hitBox) {
    for (const Ref<SpriteRenderer>& blood : hitBox.swordBloodRenderers) {
        const Ref<Animator> drying = blood->GetComponent<Animator>();
        if (drying && drying->IsActiveAndEnabled()) drying->CrossFade("Idle", 0);
    }
}

void SetUpHitBox(DamageEnemyOnContact& hitBox, const MeleeWeapon& weapon) {
    hitBox.meleeDamage = weapon.meleeAttackDamage;
    hitBox.particlesColor = weapon.meleeTrace01Color;
    hitBox.particlesLightColor = weapon.meleeHitGlowColor;
    hitBox.onHitMiniPauseTime = weapon.hitMiniPauseTime;
    hitBox.onKillMiniPauseTime = weapon.killMiniPauseTime;
    hitBox.meleeGibsPossible = weapon.meleeGibsPossible;
    WipeBlood(hitBox);
}
}

// Makes it the hero's weapon: from now on his strikes hurt and look as it says.
void MeleeWeapon::Assign(const Ref<PlatformerCharacter2D>& player) {
    // Lying on the floor it was seen by itself. From now on it is seen as part of the hero's figure.
    if (const Ref<SpriteRenderer> onFloor = GetComponent<SpriteRenderer>()) onFloor->SetEnabled(false);
    player->meleeWeapon = *this;
    const PlayerWeaponController& hands = *player->playerWeaponController;
    SetUpHitBox(*hands.meleeWeaponCollider, *this);
    PaintTraces(*hands.meleeTrace, *this);
    for (const Ref<SpriteRenderer>& edge : player->GetSpritesToSwapByName("Sword_01_Magic", ItemType::Melee))
        edge->materialColor = meleeMagicColor;
}
COMPONENT(MeleeWeapon)
