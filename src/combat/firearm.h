#pragma once
#include "engine/objects/component.h"

class Ammo;

// A gun, of a hero or of an enemy.
class Firearm : public Component {
public:
    // What the hero's items make of the colour of its light: their element's or a plain one, the element's or its own,
    // always its own.
    CLASS_ENUM(GunLightColorPolicy, Default, Custom, CustomWithoutElementals)

    int damage = 0; // of one projectile
    float enemyPushKnockbackModifier = 1;
    int handHolding = 1; // one hand, two hands, a pair, the second of a pair
    Ref<Ammo> ammo;      // the template of what it shoots
    int ammoListIdx = -1, numberOfBullets = 1;
    bool hasExplodingAmmo = false, keepCustomAmmo = false, isPiercing = false;
    Color gunLightColor{0, 0, 0, 0}, gunGlowColor;           // of its flash and shots, and of the light that they give
    Color savedGunLightColor{0, 0, 0, 0}, savedGunGlowColor; // as it was made
    GunLightColorPolicy gunLightColorPolicy = GunLightColorPolicy::Default;
    int slot = 1;                                    // of the hero's two
    float playerRecoil = 0;                          // how strongly a shot pushes the hero back
    Ref<SceneObject> currentlyPlayedSoundGameObject; // while it sounds
    Ref<SceneObject> firePoint;
    int minSpeed = 0, maxSpeed = 0, predictionSpeedOverride = 0; // of its shots; who aims may count on another one
    FIELDS(damage, enemyPushKnockbackModifier, handHolding, ammo, numberOfBullets, hasExplodingAmmo, keepCustomAmmo,
           isPiercing, gunLightColor, gunGlowColor, gunLightColorPolicy, slot, playerRecoil, firePoint, minSpeed,
           maxSpeed, predictionSpeedOverride)

    int GetDamage() const { return damage; }
    float GetRecoil() const { return playerRecoil; }
    virtual void SetDamage(int tDamage) { damage = tDamage; }

    void Created() override {
        savedGunLightColor = gunLightColor;
        savedGunGlowColor = gunGlowColor;
    }
};
