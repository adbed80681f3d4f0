/*
 * Checks that the self-playing hero evades what would hurt him. The fixture sends a hand-made shot
 * at the hero and plays the scene with and without Dodge, so that a shot which misses anyway can't
 * pass for a success. In each frame the bot is given the hero, its pilot looks around, Dodge may
 * act, and the keys are sent last. The second test plays a boss fight and wants the totems gone in
 * time.
 */
#include "devtools/self_play/dodge.h"

#include "boss_fight.h"
#include "combat/projectiles/ammo.h"
#include "devtools/self_play/errand.h"
#include "enemies/shamans/shamans_totem.h"
#include "fight_test.h"

namespace {
class DodgeTest : public FightTest {
protected:
    // A shot that comes straight at the hero from there.
    void ShootFrom(Vec2 way) const {
        const Ref<SceneObject> object = SceneObject::Make("Shot");
        // Inactive until its parts are complete, so that it can't touch anything half-built.
        object->SetActive(false);
        object->tag = "EnemyAmmo";
        object->layer = Layers::Find("EnemyAmmo");
        object->SetPosition(Vec2(hero->playerCenter->Position()) + way);
        object->AddComponent<CircleCollider>()->isTrigger = true;
        const Ref<Body> body = object->AddComponent<Body>();
        body->isSwept = true;
        body->gravityScale = 0;
        object->AddComponent<Ammo>()->damageInfo.source = DamageSource::Skeleton01;
        object->SetActive(true);
        // Turns the offset round and scales it to a speed of 20: from (10, 0) the shot flies at
        // (-20, 0) and needs about half a second. `way` must not be zero, as it is divided by its
        // length.
        body->velocity = way * (-20 / way.Length());
    }
    bool IsHitWithin(float seconds, bool dodges) {
        Bot bot;
        Dodge dodge;
        const int health = hero->playerData.Health;
        return game.Until(
            [&] {
                bot.hero = hero;
                bot.pilot.Look(hero);
                if (dodges) dodge.Play(bot);
                bot.controls.Send();
                return hero->playerData.Health < health;
            },
            seconds);
    }
};

TEST_F(DodgeTest, TheHeroGetsOutOfTheWayOfShots) {
    for (const Vec2 way : {Vec2(10, 0), Vec2(-10, 0), Vec2(0, 9), Vec2(7, 7)}) {
        for (const bool dodges : {false, true}) {
            ShootFrom(way);
            // The two must differ: a hero who stands still is hit, one who dodges isn't.
            EXPECT_NE(IsHitWithin(1.2f, dodges), dodges) << way.x << ' ' << way.y;
            game.Seconds(0.5f);
        }
    }
}

// The boss's thorns are on the shortest way from one totem to the others.
TEST(CarefulSelfPlayerTest, ItFindsAWayRoundWhatStandsThereAndHurts) {
    BossFight fight(DamageSource::BossShamanGreen);
    fight.player.emplace(SelfPlayOptions{.isMortal = true, .staysInRoom = true});
    const auto isTotemLeft = [] {
        return std::ranges::any_of(FindAll<ShamansTotem>(), [](const auto& totem) { return totem->Stands(); });
    };
    while (isTotemLeft() && fight.seconds < 30) ASSERT_TRUE(fight.Play());
    // The loop also ends when 30 seconds are over, so this tells whether the totems really fell.
    EXPECT_FALSE(isTotemLeft());
}
}
