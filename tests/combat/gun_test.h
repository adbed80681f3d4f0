/*
 * Gives gun tests the means to put a gun in the hero's hands, hold the trigger and step through
 * frames noting each shot. The helpers work through the hero's weapon controller, which SetUp can
 * fetch only after the base class has run.
 */
#pragma once
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/ammo.h"
#include "common/prefab_reference.h"
#include "engine/input/scripted_input.h"
#include "fight_test.h"

// The hero aims to the right, about level.
class GunTest : public FightTest {
protected:
    void SetUp() override {
        FightTest::SetUp();
        hands = hero->playerWeaponController;
        Hands::MoveMouse({1200, 120});
        game.Frames(2);
    }
    static Ref<Firearm> Make(std::string_view name) {
        return Instantiate(PrefabReference::GetPrefab(name))->GetComponent<Firearm>();
    }
    // Of a pair, this returns the gun that was handed over; both are in hands->firearms.
    Ref<Firearm> Take(std::string_view name) {
        const Ref<Firearm> gun = Make(name);
        hero->ChangeWeaponTo(gun->Object());
        hero->inventory->RecalculateModifiers();
        game.Frames(2);
        return gun;
    }
    void Fire(float seconds) {
        game.Hold("Fire1");
        game.Seconds(seconds);
        game.Release("Fire1");
    }
    // Plays on; the times at which a gun in hand fired, and which one it was.
    struct Shot {
        float time;
        size_t hand;
    };
    std::vector<Shot> Watch(float seconds, int framesASecond = 60) {
        std::vector<Shot> shots;
        // Rounded to whole frames: 0.76 seconds at 60 are 45.6, so 46 are played.
        for (int frame = 0; frame < Round(seconds * float(framesASecond)); ++frame) {
            Engine::Frame(1 / float(framesASecond));
            for (size_t i = 0; i < hands->firearms.size(); ++i)
                if (hands->firearms[i]->didFireLastFrame) shots.push_back({float(frame) / float(framesASecond), i});
        }
        return shots;
    }
    static Ammo& LastShot(const Ref<Firearm>& gun) { return *gun->projectilesList.at(0)->GetComponent<Ammo>(); }

    Ref<PlayerWeaponController> hands;
};
