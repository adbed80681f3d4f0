/*
 * Gives the tests of powers and grenades a hero's gun, a way to hand over and start a power, and a
 * second hero. Starting goes through StartPower directly, without a button, and the power has to
 * belong to a hero already.
 */
#pragma once
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/prefab_reference.h"
#include "fight_test.h"
#include "hero/crosshair.h"
#include "hero/powers/hand_over.h"
#include "hero/powers/super_power.h"

class PowersTest : public FightTest {
protected:
    using Hero = Ref<PlatformerCharacter2D>;

    Firearm& Gun() const { return *hero->playerWeaponController->firearms.at(0); }

    template <class T = SuperPower> Ref<T> Give(std::string_view item, Hero to = {}) {
        if (!to) to = hero;
        HandOver(*to, PrefabReference::GetPrefab(item));
        // The swap needs frames to settle before the component is looked up.
        game.Frames(2);
        return to->GetComponent<T>();
    }
    // With the crosshair that way from the hero's middle.
    static void Use(const Ref<SuperPower>& power, Vec2 aim = {10, 0}) {
        power->player->crosshair->SetPosition(Vec2(power->player->playerCenter->Position()) + aim);
        power->StartPower();
    }
    Hero Join() {
        GameMaster::SetCoopActive(true, {}, false);
        // The second hero is in the list only after a few frames.
        game.Frames(3);
        return SessionData::FindInstance()->players.at(1);
    }
};
