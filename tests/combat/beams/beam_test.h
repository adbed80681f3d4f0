#pragma once
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/prefab_reference.h"
#include "engine/input/scripted_input.h"
#include "engine/physics/physics.h"
#include "engine/render/camera.h"
#include "fight_test.h"
#include "hero/crosshair.h"

// The hero with one of the guns that shoot rays, and without luck: no hit is critical.
class BeamTest : public FightTest {
protected:
    template <class Gun = Firearm> Ref<Gun> Give(std::string_view name) {
        const Ref<Firearm> before = Weapons().firearms.at(0);
        const Ref<Gun> gun = Instantiate(PrefabReference::GetPrefab(name))->GetComponent<Gun>();
        Weapons().AssignNewWeapon(gun, 1);
        Destroy(before->Object());
        game.Frames(2);
        Item(Modifier::CriticalChance) = -1000;
        return gun;
    }

    // Level, with the arms up: 1 is to the right, -1 to the left.
    void Aim(float side) {
        for (int i = 0; i < 50; ++i) {
            Hands::MoveMouse(Camera::Main()->WorldToScreen(hero->Position() + Vec3(9 * side, 2.2f)));
            Weapons().timeSinceWasInCombat = 0;
            game.Frames(1);
        }
    }
    Vec2 Muzzle() const { return Weapons().firearms.at(0)->firePoint->Position(); }

    // Something thin in the way of a level shot.
    Ref<SceneObject> PutBox(float ahead, std::string_view layer, const Ref<SceneObject>& parent = {}) const {
        return PutBlock(hero->Position() + Vec3(ahead, 2), {0.2f, 6}, layer, "", parent);
    }
    Ref<Ammo> PutEnemyShot(float ahead, bool isDestroyable) {
        const Ref<Ammo> shot = game.Put<Ammo>("EnemyBullet", Vec2(hero->Position().x + ahead, Muzzle().y));
        shot->isDestroyable = isDestroyable;
        shot->GetComponent<CircleCollider>()->radius = 0.8f;
        shot->GetComponent<CircleCollider>()->Apply();
        return shot;
    }
    static int Lost(const Ref<DamageableObjectEnemy>& enemy) { return 1000 - enemy->Health; }
    static bool IsGone(const Ref<Ammo>& shot) { return !shot || shot->isBeingDestroyed; }
};
