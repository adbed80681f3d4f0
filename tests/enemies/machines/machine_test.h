#pragma once
#include "combat/firearm.h"
#include "enemies/machines/shooting_state_machine.h"
#include "engine/time.h"
#include "fight_test.h"
#include "world/world.h"

// A fight in which enemies may attack at once, and none is an elite by chance.
class MachineTest : public FightTest {
protected:
    struct Shot {
        float time;
        Vec2 from, direction;
    };

    void SetUp() override {
        FightTest::SetUp();
        World::FindInstance()->levelTimer = 10;
    }

    // From the hero's feet. It stays there, also in the air.
    template <class Machine = ShootingStateMachine> Ref<Machine> Put(std::string_view name, Vec2 offset) {
        const Ref<Machine> machine = game.Put<Machine>(name, Vec2(hero->Position()) + offset);
        if (const Ref<Body> body = machine->template GetComponent<Body>()) body->isKinematic = true;
        Damage(machine)->isIsEliteDefined = true;
        return machine;
    }
    static Ref<DamageableObjectEnemy> Damage(const Ref<Component>& machine) {
        return machine->GetComponent<DamageableObjectEnemy>();
    }
    static void Remove(const Ref<Component>& machine) { DestroyNow(machine->Object().Root()); }
    void Hit(const Ref<Component>& machine, int damage) { Damage(machine)->Hit(damage, {}, {}, {}, hero, 0); }
    int Health() const { return SessionData::FindInstance()->GetActualPlayerHP(hero); }

    // Plays on, and takes its shots out of the air before they disturb the hero.
    static std::vector<Shot> ShotsOf(const Ref<ShootingStateMachine>& machine, float seconds, int rate = 60) {
        std::vector<Shot> shots;
        for (int frame = 1; frame <= Round(seconds * float(rate)); ++frame) {
            Engine::Frame(1 / float(rate));
            if (!machine->firearm->didFireLastFrame) continue;
            const std::vector<Ref<Body>>& fan = machine->firearm->projectilesList;
            const Ref<Body> middle = fan.at(fan.size() / 2);
            shots.push_back({float(frame) / float(rate), middle->Position(), middle->velocity.Unit()});
            for (const Ref<Body>& shot : fan) shot->Object().SetActive(false);
        }
        return shots;
    }
};
