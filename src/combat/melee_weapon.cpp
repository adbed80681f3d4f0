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
    if (const Ref<SpriteRenderer> onFloor = GetComponent<SpriteRenderer>()) onFloor->SetEnabled(false);
    player->meleeWeapon = *this;
    const PlayerWeaponController& hands = *player->playerWeaponController;
    SetUpHitBox(*hands.meleeWeaponCollider, *this);

    const Ref<SceneObject> outerTrace = hands.meleeTrace->Child(0);
    const Ref<SceneObject> innerTrace = outerTrace->Child(0);
    PaintTrace(*outerTrace, meleeTrace01Sprite, meleeTrace01Color, meleeTrace01Material);
    PaintTrace(*innerTrace, meleeTrace02Sprite, meleeTrace02Color, meleeTrace02Material);
    for (const Ref<SpriteRenderer>& edge : player->GetSpritesToSwapByName("Sword_01_Magic", ItemType::Melee))
        edge->materialColor = meleeMagicColor;
}
COMPONENT(MeleeWeapon)
