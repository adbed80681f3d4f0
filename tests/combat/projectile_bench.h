/*
 * Gives tests a spot in the open air, ten units along x and eleven along y from the hero, and
 * places shots, enemies and blocks relative to it. A test launches a shot with its damage and
 * owner already set, runs the game until the shot ends or time is up, reads positions back through
 * the same origin, and switches all shots off before the next case.
 */
#pragma once
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/explosion.h"
#include "engine/random.h"
#include "fight_test.h"
#include "pooled.h"

// Projectiles that no gun has to shoot, in the open air of the flat room. Places count from a point there.
class ProjectileBench : public FightTest {
protected:
    void SetUp() override {
        FightTest::SetUp();
        origin = Vec2(hero->Position()) + Vec2{10, 11};
    }
    Vec2 Where(const Component& thing) const { return Vec2(thing.Position()) - origin; }

    Ref<Ammo> Launch(std::string_view name, Vec2 from, Vec2 velocity, WeaponType weapon = WeaponType::Revolver) const {
        int slot = -1;
        const Ref<Ammo> shot = GameplayTools::InstantiateOrRestoreAmmoObject(Templates::Find(name), origin + from,
                                                                             Rotation(velocity.Angle()), slot)
                                   ->GetComponent<Ammo>();
        // A restored object may still carry values from its last flight, so velocity, damage,
        // owner and critical state are set anew on each launch.
        shot->GetComponent<Body>()->velocity = velocity;
        shot->damageInfo = {.source = DamageSource::Player, .weaponType = weapon};
        shot->sourcePlayer = hero;
        shot->isCritical = false;
        if (const Ref<Explosion> blast = shot->GetComponent<Explosion>()) blast->SetDamage(100);
        return shot;
    }
    // Thin, and six units high. It can be hit after its first frame.
    Ref<DamageableObjectEnemy> Target(Vec2 place, int health = 1000) const {
        const Ref<DamageableObjectEnemy> enemy = PutEnemy(0, health);
        enemy->SetPosition(origin + place);
        return enemy;
    }
    Ref<SceneObject> Wall(Vec2 middle, Vec2 size) const {
        return PutBlock(origin + middle, size, "Default", "Collision");
    }
    bool Ends(const Ref<Ammo>& shot, float longest = 4) {
        // False means the shot was still flying after that many seconds, which several tests
        // expect.
        return game.Until([&] { return shot->isBeingDestroyed; }, longest);
    }
    static void ClearAllShots() {
        for (const Ref<Ammo>& shot : FindAll<Ammo>()) shot->Object().SetActive(false);
    }

    Vec2 origin;
};
