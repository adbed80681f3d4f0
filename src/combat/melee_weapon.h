#pragma once
#include "engine/objects/component.h"
#include "engine/render/material.h"
#include "engine/render/sprite.h"

class PlatformerCharacter2D;

// A hero's melee weapon. The InventoryItem on the same object shows it in the hand. All attacks take equally long.
class MeleeWeapon : public Component {
public:
    CLASS_ENUM(MeleeWeaponType, Light, Medium, Heavy, FryingPan) // chooses the swing sound

    int meleeAttackDamage = 35;
    // The two layers of the swing's trail. Hit particles take the colour of the first.
    Asset<Sprite> meleeTrace01Sprite, meleeTrace02Sprite;
    Color meleeTrace01Color, meleeTrace02Color;
    Asset<Material> meleeTrace01Material, meleeTrace02Material;
    Color meleeHitGlowColor, meleeMagicColor; // of the light on the target, and of the blade's edge
    float animationSpeedModifier = 1;
    float hitMiniPauseTime = 0.03f, killMiniPauseTime = 0.05f;
    MeleeWeaponType meleeWeaponType = MeleeWeaponType::Medium;
    bool meleeGibsPossible = true;
    FIELDS(meleeAttackDamage, meleeTrace01Sprite, meleeTrace01Color, meleeTrace01Material, meleeTrace02Sprite,
           meleeTrace02Color, meleeTrace02Material, meleeHitGlowColor, meleeMagicColor, animationSpeedModifier,
           hitMiniPauseTime, killMiniPauseTime, meleeWeaponType, meleeGibsPossible)

    void Assign(const Ref<PlatformerCharacter2D>& player);
};
