/*
 * Checks burning, poison, frost and stun on a practice dummy: how often they bite, how long they
 * last, what they switch off and how they displace one another. Put builds the dummy with a
 * Patient on it, which records damage and changes of state and can itself be disabled by frost or
 * stun. The tests then apply effects directly, let time run, and compare the enemy's flags, its
 * visible effects and what its Patient has noted.
 */
#include "allocations.h"
#include "engine/render/particle_system.h"
#include "fight_test.h"

#include <nlohmann/json.hpp>

namespace {
// Stands for an enemy's mind, and notes the hits that it takes.
class Patient : public Component,
                public IDisableOnFreeze,
                public IDisableOnStun,
                public IOnDamage,
                public IOnChangeIsFrozen,
                public IOnChangeIsPoison {
public:
    std::vector<int> hits;
    bool feelsFrost = false, feelsPoison = false;
    // The call carries no amount, so it is read from the damageable component on the same object.
    // A Patient placed elsewhere can be told of frost and poison, but needs such a neighbour to be
    // told of damage.
    void OnDamage() override { hits.push_back(GetComponent<DamageableObjectBase>()->lastDamageTakenValue); }
    void OnChangeIsFrozen(bool isFrozen) override { feelsFrost = isFrozen; }
    void OnChangeIsPoison(bool isPoisoned) override { feelsPoison = isPoisoned; }
};
COMPONENT(Patient)

class StatusEffectsTest : public FightTest {
protected:
    using Enemy = DamageableObjectEnemy;

    // A dummy that bears a lot. `prepare` comes before its start.
    Ref<Enemy> Put(const std::function<void(Enemy&)>& prepare = {}) {
        const Ref<Enemy> enemy = PutAhead("PracticeDummy", 8);
        // Enough that no series of bites here kills the dummy and ends its effects early.
        enemy->Health = 10000;
        // Added before the first frame, so that it is already there when the enemy starts.
        enemy->Object().AddComponent<Patient>();
        if (prepare) prepare(*enemy);
        game.Frames(1);
        return enemy;
    }
    static Patient& Mind(const Ref<Enemy>& enemy) { return *enemy->GetComponent<Patient>(); }
    static bool IsInIce(const Ref<Enemy>& enemy) { return enemy->Object().FindChild("Ice")->IsActive(); }
    // A spawned effect bears its prefab's name with "(Clone)" added, so the prefab itself is not
    // taken for one.
    static bool IsShown(const std::string& effect) { return bool(FindObject(effect + "(Clone)")); }
};

TEST_F(StatusEffectsTest, FireAndPoisonBiteAsOftenAtEveryFrameRate) {
    for (const int rate : {30, 60, 144}) {
        SCOPED_TRACE(rate);
        const Ref<Enemy> burning = Put(), poisoned = Put();
        burning->Ignite({});
        poisoned->Poison(2, 3, {});
        // Steps the engine by a chosen frame length. Poison bites in its first frame, while fire
        // waits for its first interval.
        Engine::Frame(1.f / float(rate));
        EXPECT_EQ(Mind(poisoned).hits.size(), 1u);
        EXPECT_EQ(Mind(burning).hits.size(), 0u);
        // Runs 3.2 seconds more, which is 96 frames at 30 and 461 at 144. Poison bites every half
        // second from 0 to 2.5, six times in its 3 seconds; fire begins half a second in and bites
        // four times.
        for (int i = 0; i < rate * 3.2; ++i) Engine::Frame(1.f / float(rate));
        EXPECT_EQ(Mind(burning).hits.size(), 4u);
        EXPECT_EQ(Mind(poisoned).hits.size(), 6u);
        for (const int bite : Mind(burning).hits) EXPECT_TRUE(bite >= 3 && bite <= 6) << bite;
        for (const int bite : Mind(poisoned).hits) EXPECT_TRUE(bite >= 1 && bite <= 3) << bite;
        EXPECT_EQ(burning->lastDamageInfo.type, DamageType::Burning);
        EXPECT_EQ(poisoned->lastDamageInfo.type, DamageType::Poison);
        EXPECT_FALSE(burning->isBurning || poisoned->isPoisoned || Mind(poisoned).feelsPoison);
    }
}

TEST_F(StatusEffectsTest, EachElementEndsTheOthersUnlessItIsImmune) {
    // Pairs each element with the flag that wards it off; the position in this table is also the
    // position in the expected arrays below.
    const struct {
        void (*apply)(Enemy&);
        bool Enemy::*isImmune;
    } elements[] = {{[](Enemy& it) { it.Ignite({}); }, &Enemy::isImmuneToFire},
                    {[](Enemy& it) { it.Poison(2, 6, {}); }, &Enemy::isImmuneToPoison},
                    {[](Enemy& it) { it.SetIsFrozen(true); }, &Enemy::isImmuneToCold}};
    // Nine ordered pairs, each with no shield, with immunity to the second element, and with
    // invulnerability: 27 cases. The casts give the three member pointers the single type that the
    // braced list needs.
    for (int first = 0; first < 3; ++first)
        for (int second = 0; second < 3; ++second)
            for (bool Enemy::*shield :
                 {(bool Enemy::*)nullptr, elements[second].isImmune, (bool Enemy::*)&Enemy::isInvulnerable}) {
                const Ref<Enemy> enemy = Put();
                elements[first].apply(*enemy);
                // Raised only after the first element has taken hold, or invulnerability would
                // keep that one off too.
                if (shield) (*enemy).*shield = true;
                elements[second].apply(*enemy);
                // Fire then poison leaves index 1, poison alone; with a shield it leaves index 0,
                // fire alone. When both are the same element, it stays either way.
                const int left = shield ? first : second;
                const std::array expected{left == 0, left == 1, left == 2};
                EXPECT_EQ((std::array{enemy->isBurning, enemy->isPoisoned, enemy->isFrozen}), expected);
                EXPECT_EQ((std::array{enemy->burningParticlesInstance->Object().IsActive(),
                                      enemy->poisonParticlesInstance->Object().IsActive(), IsInIce(enemy)}),
                          expected);
                DestroyNow(Ref<SceneObject>(enemy->Object()));
            }
    // Neither being displaced by another element nor being removed with its enemy may play an
    // element's ending effect.
    for (const char* end : {"Enemy_Fire_End", "Enemy_Poison_End", "Enemy_Frozen_End"})
        EXPECT_FALSE(IsShown(end)) << end;
}

TEST_F(StatusEffectsTest, AFrostIsNeverShortenedAndEndsInSplinters) {
    const Ref<Enemy> enemy = Put();
    enemy->SetIsFrozen(true, 1);
    enemy->SetIsFrozen(true, 0.2f, Powers::IceBlast);
    // The second frost asks for 0.2 seconds while about 1 is left, so the longer time stands. At
    // 0.9 the ice is still there, and at 1.05 it is gone.
    game.Seconds(0.9f);
    EXPECT_TRUE(IsInIce(enemy));
    EXPECT_EQ(enemy->damageInfo.activeSuperPower, Powers::None); // the blast holds only for its own time
    game.Seconds(0.15f);
    EXPECT_FALSE(IsInIce(enemy));
    EXPECT_TRUE(IsShown("Enemy_Frozen_End"));
}

TEST_F(StatusEffectsTest, WhoIsStoppedByFrostAndWhoByAStun) {
    const struct {
        const char* who;
        void (*prepare)(Enemy&);
        // The first three describe frost: whether the mind and the animator stay enabled, and
        // whether the mind hears of it. The last tells whether a stun switches the mind off. The
        // ice itself is shown in all five cases.
        bool thinks, moves, isTold, isStunned;
    } cases[] = {
        {"anybody", [](Enemy&) {}, false, false, true, true},
        {"an elite", [](Enemy& it) { it.isElite = true; }, true, true, true, false},
        {"a machine", [](Enemy& it) { it.damageInfo.source = DamageSource::W02Tank; }, true, true, true, false},
        {"a boss", [](Enemy& it) { it.isBoss = true; }, true, true, false, false},
        {"a crate", [](Enemy& it) { it.damageInfo.source = DamageSource::DestroyableItem; }, false, false, true,
         false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.who);
        const Ref<Enemy> enemy = Put(c.prepare);
        enemy->SetIsFrozen(true);
        EXPECT_TRUE(IsInIce(enemy));
        EXPECT_EQ(Mind(enemy).IsEnabled(), c.thinks);
        EXPECT_EQ(enemy->animator->IsEnabled(), c.moves);
        EXPECT_EQ(Mind(enemy).feelsFrost, c.isTold);
        // Thawed before the stun, so that a disabled mind below can only be the stun's doing.
        enemy->SetIsFrozen(false);
        EXPECT_TRUE(Mind(enemy).IsEnabled() && enemy->animator->IsEnabled());
        enemy->Stun(true, 1);
        EXPECT_EQ(Mind(enemy).IsEnabled(), !c.isStunned);
    }
}

TEST_F(StatusEffectsTest, AMachineTellsItsMindAboveIt) {
    const Ref<Enemy> turret = Put([](Enemy& it) { it.damageInfo.source = DamageSource::W02WallTurret; });
    const Ref<Patient> mind = SceneObject::Make("Mount")->AddComponent<Patient>();
    // The mount becomes the parent after the turret's first frame, so the mind above has to be
    // found when there is news, not remembered from the start.
    turret->Object().SetParent(mind->Object());
    turret->Poison(1, 1, {});
    EXPECT_TRUE(mind->feelsPoison);
    turret->SetIsFrozen(true);
    // Frost drives the poison out, and the mind has to hear of both changes. No frame runs in
    // between, so the news comes within the calls themselves.
    EXPECT_TRUE(mind->feelsFrost && !mind->feelsPoison);
}

TEST_F(StatusEffectsTest, FrostAndStunEachHoldForTheirOwnTime) {
    for (const auto& [frost, stun] : {std::pair{0.1f, 0.4f}, {0.4f, 0.1f}}) {
        const Ref<Enemy> enemy = Put();
        enemy->SetIsFrozen(true, frost);
        enemy->Stun(true, stun);
        // At 0.3 seconds one effect has ended and the other still holds, so the first to end must
        // not wake the mind. At 0.45 both are over.
        game.Seconds(0.3f);
        EXPECT_FALSE(Mind(enemy).IsEnabled());
        game.Seconds(0.15f);
        EXPECT_TRUE(Mind(enemy).IsEnabled());
    }
}

TEST_F(StatusEffectsTest, WhatIsPutAwayInTheIceIsNoLongerStunnedAfterwards) {
    const Ref<Enemy> enemy = Put();
    const Ref<Patient> beam = SceneObject::Make("Beam")->AddComponent<Patient>();
    beam->Object().SetParent(enemy->Object());
    enemy->Stun(true, 0.1f);
    // The stun runs out while the beam is inactive. Its end must reach inactive children too, or
    // the beam would come back disabled.
    beam->Object().SetActive(false);
    game.Seconds(0.2f);
    beam->Object().SetActive(true);
    EXPECT_TRUE(beam->IsEnabled());
}

TEST_F(StatusEffectsTest, NobodyTakesAnotherOnesStars) {
    std::vector<Ref<Enemy>> enemies;
    // The enemies stand one unit apart, so stars within 0.01 of an enemy can't be over its
    // neighbour.
    for (int i = 0; i < 5; ++i)
        enemies.push_back(Put([&](Enemy& it) { it.SetPosition(it.Position() + Vec3(float(i), 0)); }));
    // Each is stunned and released in turn before all are stunned together. If an enemy still held
    // on to stars it had given up, two of them would now move the same ones.
    for (const Ref<Enemy>& enemy : enemies) {
        enemy->Stun(true, 0.05f);
        game.Seconds(0.1f);
        EXPECT_FALSE(IsShown("StunStars"));
    }
    for (const Ref<Enemy>& enemy : enemies) enemy->Stun(true, 1);
    game.Frames(2);
    for (const Ref<Enemy>& enemy : enemies) EXPECT_NEAR(enemy->stunStars->Position().x, enemy->Position().x, 0.01f);
}

TEST_F(StatusEffectsTest, ItemsLengthenOnlyWhatIsRunning) {
    Item(Modifier::ElementalBonus) = 50;
    const Ref<Enemy> enemy = Put();
    // A bonus of 50 makes 2 seconds into 3. Repeating it must neither shorten that to 2 nor
    // stretch it to 4.5.
    for (int hit = 0; hit < 3; ++hit) {
        enemy->SetIsFrozen(true, 2);
        enemy->RecalculateElementalTimers(hero);
    }
    // Fire ends the frost, so the next call may lengthen only the burning, from 4 to 6. The
    // frost's timer keeps its 3.
    enemy->Ignite(5, 4, {});
    enemy->RecalculateElementalTimers(hero);
    EXPECT_FLOAT_EQ(enemy->freezeTimer, 3);
    EXPECT_FLOAT_EQ(enemy->burningTimer, 6);
}

TEST_F(StatusEffectsTest, AStoredFireBurnsOnAsItDid) {
    World::FindInstance()->worldIndex = 2;
    const Ref<Enemy> before = Put();
    before->Ignite({});
    EXPECT_EQ(before->burningDamage, 20);
    // The record is read in before the start, without a call to Ignite, so the start itself has to
    // bring back the flames and the bites from the stored fields.
    const Ref<Enemy> after = Put([&](Enemy& it) {
        std::string record;
        before->Class().Fields().Write(before.Get(), record);
        it.Class().Fields().Read(&it, Json::parse(record), nullptr);
    });
    EXPECT_TRUE(after->burningParticlesInstance->Object().IsActive());
    game.Seconds(0.6f);
    EXPECT_NEAR(Mind(after).hits.at(0), 20, 2);
    EXPECT_EQ(after->lastDamageInfo.type, DamageType::Burning);
}

TEST_F(StatusEffectsTest, ManyThatBurnAndArePoisonedAllocateNothing) {
    // The counter is a running total, so the difference is what one second of play allocates.
    const auto inASecond = [&] {
        const size_t before = Allocations();
        game.Seconds(1);
        return Allocations() - before;
    };
    const size_t without = inASecond();
    // Twenty burn and twenty are poisoned, each biting twice a second, for 100 seconds so that
    // none stops during the measurement.
    for (int i = 0; i < 40; ++i) {
        const Ref<Enemy> enemy = PutAhead("PracticeDummy", 3 + float(i) / 3);
        enemy->Health = 10000;
        game.Frames(1);
        i % 2 ? enemy->Ignite(5, 100, {}) : enemy->Poison(2, 100, {});
    }
    // Lets first-time allocations happen before the second that is measured.
    game.Seconds(6);
    EXPECT_LT(inASecond(), without + 20); // of 80 bites; a list of particles may still grow
}
}
