/*
 * Tests what bosses share: the growth of anger, the timing and order of volleys, messages from a
 * peer, the choice of a target and the reward. Instead of a real boss, PutBoss builds a
 * GunneryBoss whose guns only note in `shots` which of them was asked to fire and when.
 * PlayOneAttack then lets one attack pass, and GunsFired takes the notes, so that each attack can
 * be judged by itself.
 */
#include "bosses/boss_state_machine_2.h"
#include "combat/firearm.h"
#include "coop/messages/enemy_messages.h"
#include "fight_test.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "ui/hud/boss_ui.h"
#include "ui/ui_root.h"

namespace {
TEST(BossAnger, GrowsWithTimeAndWoundsOnceItIsReallyHurt) {
    const struct {
        float lifeTime, health, rage, wounds;
    } cases[] = {{30, 1, 0, 0},           {30, 0.95f, 0, 0.035f}, {30, 0.9f, 0.309f, 0.07f},
                 {30, 0.5f, 0.5f, 0.35f}, {3, 0.5f, 0.1f, 0.35f}, {0.05f, 0.01f, 0.25f, 0.693f}};
    // Wounds come to 0.7 of the lost health: at a health of 0.5 that is 0.35, at 0.01 it is 0.693.
    // Time counts only once the boss is hurt enough: after the same 30, it adds nothing at 0.95
    // but 0.309 at 0.9.
    for (const auto& [lifeTime, health, rage, wounds] : cases) {
        const Anger anger = AngerOf(lifeTime, health, 60, false);
        EXPECT_NEAR(anger.fromTime, rage, 0.001f) << health;
        EXPECT_NEAR(anger.fromWounds, wounds, 0.001f) << health;
    }
}

// Notes when it is asked to fire.
class NotingGun : public Firearm {
public:
    // Must be set before the gun is asked to fire, since calling an empty function throws. Start
    // and Update do nothing, so that no real shot is prepared or fired.
    std::function<void()> onShot;
    void InitShoot() override { onShot(); }
    void Start() override {}
    void Update() override {}
};
COMPONENT(NotingGun)

class GunneryBoss : public BossStateMachine2 {
public:
    Volleys volleys;
    void Start() override {
        // The order gives the states their indices, 0 to 2, which the tests of messages rely on.
        // `volleys` must be filled before Start runs.
        Add<StateInactive>(*this);
        Add<StateShooting>(*this, volleys);
        Add<StateShooting2>(*this, volleys);
        BossStateMachine2::Start();
    }
};
COMPONENT(GunneryBoss)

class BossTest : public FightTest {
protected:
    struct Shot {
        int gun;
        float time; // in the state
    };

    // The boss's damage model is on a child, which is the harder case.
    void PutBoss(Volleys volleys, int guns) {
        GameMaster::EnemiesGlobalDangerFactor = 1;
        const Ref<SceneObject> top = SceneObject::Make("Boss");
        // Keeps the boss asleep until its guns and volleys are in place, because Start hands the
        // volleys to its states.
        top->SetActive(false);
        body = Instantiate(Templates::Find("W01_Skeleton_01"), hero->Position() + Vec3(15, 0), Rotation(0), top)
                   ->GetComponent<DamageableObjectEnemy>();
        body->damageInfo.source = DamageSource::BossSpider01;
        for (int i = 0; i < guns; ++i) {
            const Ref<NotingGun> gun = SceneObject::Make("Gun", top)->AddComponent<NotingGun>();
            gun->firePoint = gun->Object();
            // The index is captured by value, one for each gun. `boss` is still to be assigned
            // here, but is only read when a shot comes.
            gun->onShot = [this, i] { shots.push_back({i, boss->TimeInActiveState()}); };
            volleys.firearms.push_back(gun);
        }
        boss = top->AddComponent<GunneryBoss>();
        boss->volleys = volleys;
        top->SetActive(true);
        game.Frames(4);
        UIRoot::Get()->BossUI()->ReturnToGame();
    }

    void PlayOneAttack() {
        // The boss delays changes of state for as long as it attacks, so the flag going up and
        // down again encloses exactly one attack.
        ASSERT_TRUE(game.Until([this] { return boss->delayStateChanges; }));
        ASSERT_TRUE(game.Until([this] { return !boss->delayStateChanges; }));
    }

    std::vector<int> GunsFired() {
        std::vector<int> guns;
        // Empties `shots` as it reads them, so the next call lists only what was fired since.
        for (const Shot& shot : std::exchange(shots, {})) guns.push_back(shot.gun);
        return guns;
    }

    Ref<GunneryBoss> boss;
    Ref<DamageableObjectEnemy> body;
    std::vector<Shot> shots;
};

TEST_F(BossTest, ItWaitsForAMomentAndThenFiresItsVolleysInTime) {
    PutBoss({.minNumBulletsInRow = 4, .startNumberOfBullets = 3, .minSpeed = 10}, 1);
    game.Seconds(1.8f);
    EXPECT_TRUE(shots.empty());
    PlayOneAttack();
    ASSERT_EQ(shots.size(), 4u);
    // The four volleys are due at 0.1, 0.34, 0.58 and 0.82 seconds.
    for (size_t i = 0; i < shots.size(); ++i) EXPECT_NEAR(shots[i].time, 0.1f + 0.24f * float(i), 0.02f);
    const Firearm& gun = *boss->volleys.firearms[0];
    EXPECT_EQ(std::tuple(gun.minSpeed, gun.numberOfBullets, gun.angle), std::tuple(13, 3, 20.f));
}

TEST_F(BossTest, ASequenceGoesOnWhereItStoppedAndLosesTheVolleyOfADestroyedGun) {
    PutBoss({.shootingType = Volleys::ShootingType::SingleFirearmSequence, .minNumBulletsInRow = 5}, 3);
    PlayOneAttack();
    EXPECT_EQ(GunsFired(), (std::vector{0, 1, 2, 0, 1}));
    DestroyNow(boss->volleys.firearms[0]->Object());
    PlayOneAttack();
    // The second attack has the turns 2, 0, 1, 2, 0. Gun 0 is gone, and its two turns are dropped
    // rather than passed on, which leaves three shots.
    EXPECT_EQ(GunsFired(), (std::vector{2, 1, 2}));
}

TEST_F(BossTest, WhatAPeerSaysIsFollowedOnlyIfTheBossHasIt) {
    PutBoss({.shootingType = Volleys::ShootingType::NthFirearmSequence, .minNumBulletsInRow = 1}, 2);
    BossStateChangedMessage state;
    state.bossObjectID = body->objectID;
    // The boss has the states 0 to 2, so these are the nearest indices outside on either side.
    for (const int missing : {-1, 3}) {
        state.newStateIndex = missing;
        EXPECT_THROW(state.Process(), GameError);
    }
    ChosenBossFirearmMessage guns;
    guns.bossObjectID = body->objectID;
    guns.stateIndex = 1;
    guns.chosenFirearms = {0, 2};
    EXPECT_THROW(guns.Process(), GameError);
    guns.stateIndex = 0; // it doesn't shoot
    EXPECT_ANY_THROW(guns.Process());
    body->syncedRandomValues = {1, 9, -4};
    // Each value is asked for with a limit of 2: 1 fits, 9 and -4 are out of range, and a fourth
    // was never sent. Whatever can't be used becomes 0.
    EXPECT_EQ(
        std::tuple(boss->SharedValue(0, 2), boss->SharedValue(1, 2), boss->SharedValue(2, 2), boss->SharedValue(3, 2)),
        std::tuple(1, 0, 0, 0));

    state.newStateIndex = 2;
    state.Process();
    game.Frames(1);
    EXPECT_EQ(boss->StateName(), "StateShooting2");
}

TEST_F(BossTest, ItTakesTurnsOnTwoHeroesAndComesBackWhenTheSecondLeaves) {
    GameMaster::SetCoopActive(true, {}, false);
    PutBoss({.minNumBulletsInRow = 1}, 1);
    ASSERT_TRUE(game.Until([this] { return boss->player != hero; }, 4));
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(2);
    EXPECT_EQ(boss->player, hero);
}

TEST_F(BossTest, AVictoryIsFlawlessUnlessAHeroWasHitAndThenPaysTwice) {
    for (const bool wasHit : {false, true}) {
        PutBoss({}, 0);
        hero->playerHitOnBossLevel = wasHit;
        const Ref<SpawnCollectiblesOnDestroy> drops = body->GetComponent<SpawnCollectiblesOnDestroy>();
        const int ink = drops->enemyBaseInk;
        body->Kill({}, hero);
        EXPECT_EQ(drops->enemyBaseInk, wasHit ? ink : 2 * ink);
        // The statistics run on over both rounds: the first win is flawless, and the second adds
        // only to the bosses killed.
        EXPECT_EQ(Stat(StatsNames::FlawlessVictories), 1);
        EXPECT_EQ(Stat(StatsNames::BossesKilled), wasHit ? 2 : 1);
        DestroyNow(boss->Object());
    }
}
}
