/*
 * Lays a damage trigger on a living hero and checks how often it hurts him and whom it believes to
 * be inside. SetUp builds the trap asleep, each test sets its options, PlaceOnHero wakes it on the
 * hero, and Hits counts the damage frame by frame. The last test uses a saw from a scene instead
 * of the trap.
 */
#include "hazards/check_player_trigger.h"

#include "combat/damageable_object_enemy.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/physics/collider.h"
#include "engine/time.h"
#include "hero/hero_test.h"

#include <nlohmann/json.hpp>

namespace {
class CheckPlayerTriggerTest : public HeroTest {
protected:
    Ref<CheckPlayerTrigger> trigger;
    // The factor is static and outlives a test. The first one leaves it at 2, so it has to be set
    // back before each trap is timed.
    CheckPlayerTriggerTest() { GameMaster::EnemiesGlobalDangerFactor = 1; }

    void SetUp() override {
        Enter("Slopes");
        const Ref<SceneObject> trap = SceneObject::Make("Trap");
        // The trap sleeps until PlaceOnHero, so it gets its collider, values and place before it
        // can touch anybody.
        trap->SetActive(false);
        trap->layer = 4; // EnemyTrigger
        trap->AddComponent<BoxCollider>()->isTrigger = true;
        trigger = trap->AddComponent<CheckPlayerTrigger>();
        trigger->attackDamage = 5;
        trigger->damageCooldownStart = 1;
    }
    void PlaceOnHero() {
        trigger->SetPosition(hero->playerCenter->Position());
        trigger->Object().SetActive(true);
    }
    // How often the hero, whom nothing else protects, is hurt in that time. Each hit slows the game down for a moment.
    int Hits(float seconds) {
        int hits = 0;
        // The end is in game time, so a slowdown adds frames instead of cutting hits. Full health
        // and no invulnerability in each frame leave the trigger's own cooldown as the limit, and
        // keep the hero alive however long it runs.
        for (const double end = Time::GameNow() + seconds; Time::GameNow() < end;) {
            const int before = hero->playerData.Health = 100;
            hero->invulnerabilityTime = 0;
            trigger->SetPosition(hero->playerCenter->Position());
            game.Frames(1);
            hits += hero->playerData.Health < before;
        }
        return hits;
    }
};

TEST_F(CheckPlayerTriggerTest, HurtsAgainAndAgainAsFastAsTheDangerIs) {
    trigger->dealDamage = true;
    PlaceOnHero();
    EXPECT_EQ(Hits(0.1f), 1); // at once
    EXPECT_EQ(Hits(2), 2);
    GameMaster::EnemiesGlobalDangerFactor = 2;
    // A cooldown of 1 s gives 2 hits in 2 s. At twice the danger it is halved, which makes about
    // 4; one more or less depends on where the stretch begins.
    EXPECT_NEAR(Hits(2), 4, 1);
    trigger->SetEnabled(false); // as a stun does
    EXPECT_EQ(Hits(2), 0);
}

TEST_F(CheckPlayerTriggerTest, AFrozenEnemyHurtsNobodyUntilItThaws) {
    const Ref<SceneObject> body = SceneObject::Make("Enemy");
    const auto enemy = body->AddComponent<DamageableObjectEnemy>();
    enemy->damageInfo.source = DamageSource::Spider;
    enemy->isFrozen = true;
    enemy->freezeTimer = 100;
    // As a child of the enemy the trigger follows its frozen state and passes on its damage
    // source, here Spider.
    trigger->Object().SetParent(body);
    trigger->dealDamage = true;
    PlaceOnHero();
    EXPECT_EQ(Hits(0.5f), 0);
    enemy->isFrozen = false;
    EXPECT_EQ(Hits(0.1f), 1);
    EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::Spider);
}

TEST_F(CheckPlayerTriggerTest, HurtsOnceInEachPassOfAState) {
    trigger->dealDamage = trigger->damageOnAnimatorState = true; // the state decides
    trigger->animatorStateName = "Bite";
    PlaceOnHero();
    EXPECT_EQ(Hits(0.5f), 0); // no animator, no bite
    const auto jaws = trigger->Object().AddComponent<Animator>();
    jaws->controller = AnimatorController::Add(Json::parse(R"({"animator": "Jaws", "start": "Rest", "states": {
        "Rest": {"length": 0.5, "next": ["Bite"]}, "Bite": {"length": 0.5, "next": ["Rest"]}}})"));
    // Rest and Bite last 0.5 s each, so 3 s hold three rounds and one hit in each.
    EXPECT_EQ(Hits(3), 3);
}

TEST_F(CheckPlayerTriggerTest, KnowsWhoIsStillInsideAfterTheOtherHasLeft) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    for (const auto& [leaves, stays] : {std::pair{hero, second}, {second, hero}}) {
        second->SetPosition(hero->Position());
        PlaceOnHero();
        game.Frames(3);
        leaves->SetPosition(hero->Position() + Vec3(8, 0));
        game.Frames(3);
        EXPECT_TRUE(trigger->playerInside);
        EXPECT_TRUE(trigger->playerInsidePlatformerCharacter2D == stays);
        // The hero goes back to the one who stayed, and the trap is put to sleep, so the second
        // round starts with both together and nobody inside.
        hero->SetPosition(second->Position());
        trigger->Object().SetActive(false);
    }
}

TEST_F(CheckPlayerTriggerTest, RemembersTheHeroOverAPauseOnlyWhenAsked) {
    for (bool remembers : {false, true}) {
        trigger->rememberPlayerState = remembers;
        PlaceOnHero();
        game.Frames(3);
        EXPECT_TRUE(trigger->playerInside);
        // Disabling the component keeps the hero only if it is asked to; putting the whole object
        // to sleep forgets him in both rounds.
        trigger->SetEnabled(false);
        EXPECT_EQ(trigger->playerInside, remembers);
        EXPECT_EQ(trigger->playerInsidePlatformerCharacter2D != nullptr, remembers);
        trigger->SetEnabled(true);
        trigger->Object().SetActive(false); // the hero may leave a room that sleeps
        EXPECT_FALSE(trigger->playerInside);
        trigger->Object().SetActive(true);
    }
}

TEST_F(HeroTest, ASawHurtsWhoStandsInItsWay) {
    Enter("Saws");
    Stand(At("GroundSaw") + Vec3(2, 0));
    hero->invulnerabilityTime = 0;
    ASSERT_TRUE(game.Until([&] { return hero->playerData.Health < 100; }, 3));
    EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::Saw);
}
}
