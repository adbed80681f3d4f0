#include "combat/melee_weapon.h"

#include "combat/damage_enemy_on_contact.h"
#include "combat/player_weapon_controller.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "hero/platformer_character_2d.h"

namespace {
// Tints through the material's colour, because the hero's hit flash uses the sprite's own.
void Paint(SceneObject& layer, const Asset<Sprite>& sprite, Color color, const Asset<Material>& material) {
    SpriteRenderer& picture = *layer.GetComponent<SpriteRenderer>();
    picture.sprite = sprite;
    picture.materialColor = color;
    picture.material = material;
}
}

void MeleeWeapon::Assign(const Ref<PlatformerCharacter2D>& player) {
    if (const Ref<SpriteRenderer> lying = GetComponent<SpriteRenderer>()) lying->SetEnabled(false);
    player->meleeWeapon = *this;
    const PlayerWeaponController& weapons = *player->playerWeaponController;

    DamageEnemyOnContact& hitBox = *weapons.meleeWeaponCollider;
    hitBox.meleeDamage = meleeAttackDamage;
    hitBox.particlesColor = meleeTrace01Color;
    hitBox.particlesLightColor = meleeHitGlowColor;
    hitBox.onHitMiniPauseTime = hitMiniPauseTime;
    hitBox.onKillMiniPauseTime = killMiniPauseTime;
    hitBox.meleeGibsPossible = meleeGibsPossible;

    const Ref<SceneObject> stroke = weapons.meleeTrace->Child(0);
    Paint(*stroke, meleeTrace01Sprite, meleeTrace01Color, meleeTrace01Material);
    Paint(*stroke->Child(0), meleeTrace02Sprite, meleeTrace02Color, meleeTrace02Material);
    for (const Ref<SpriteRenderer>& blood : hitBox.swordBloodRenderers)
        if (const Ref<Animator> drying = blood->GetComponent<Animator>(); drying && drying->IsActiveAndEnabled())
            drying->CrossFade("Idle", 0);
    for (const Ref<SpriteRenderer>& edge : player->GetSpritesToSwapByName("Sword_01_Magic", ItemType::Melee))
        edge->materialColor = meleeMagicColor;
}
COMPONENT(MeleeWeapon)
