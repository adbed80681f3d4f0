/*
 * Lets an enemy drop ink, gold and hearts again and again without dying, and checks amounts,
 * chances and who collects them. DropAnew clears the pools and runs the drop code, Pooled finds
 * what lies there, and Worth and CountIn add it up; Lay puts down a single drop by hand. Drops are
 * objects that are used again, so what one test round leaves on them matters to the next. The
 * online tests add a host and a client on top, and Use says which of the two the game plays at the
 * moment.
 */
#include "bosses/boss_state_machine.h"
#include "combat/combo_system.h"
#include "coop/messages/world_messages.h"
#include "coop/two_devices.h"
#include "core/run/run_life_cycle.h"
#include "engine/render/particle_system.h"
#include "fight_test.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/powers/super_power.h"
#include "pooled.h"
#include "world/world.h"

namespace {
using enum Modifier;

class DropsTest : public FightTest {
protected:
    Ref<DamageableObjectEnemy> enemy; // too far away for its drops to be taken
    Ref<SpawnCollectiblesOnDestroy> drops;

    // The game mode has to be set before SetGlobalValues, which brings it into effect. A base of
    // 100 ink lets the tests read a percentage directly as an amount, and two frames let the enemy
    // start before it drops anything.
    void SetUp() override {
        FightTest::SetUp();
        GameData::FindInstance()->gameMode = GameData::GameMode::Normal;
        GameplayTools::SetGlobalValues();
        World::FindInstance()->worldSubIndex = 1;
        enemy = PutAhead("Enemy", 30);
        drops = enemy->GetComponent<SpawnCollectiblesOnDestroy>();
        drops->enemyBaseInk = 100;
        game.Frames(2);
    }
    // All three kinds are cleared first, so what is found afterwards comes from this one drop.
    void DropAnew() {
        for (const char* kind : {"InkDrop", "GoldDrop", "HealthDrop"}) ClearAway(kind);
        drops->OnDestroyCustom();
    }
    int CountIn(int kills, const char* kind) {
        size_t count = 0;
        for (int i = 0; i < kills; ++i) DropAnew(), count += Pooled(kind).size();
        return int(count);
    }
    static int Worth(const char* kind) {
        int sum = 0;
        for (const Ref<SceneObject>& drop : Pooled(kind)) sum += drop->GetComponent<Collectible>()->ink;
        return sum;
    }
    // The drop is stopped where it is laid, so distances to the hero are exact at the start. A
    // negative distance lies behind him.
    Ref<Collectible> Lay(const char* kind, float ahead) {
        const auto drop = SpawnCollectiblesOnDestroy::InstantiateCollectible(Templates::Find(kind),
                                                                             hero->Position() + Vec3(ahead, 0.5f));
        drop->rigidbody2D->velocity = {};
        return drop;
    }
    Ref<PlatformerCharacter2D> Join() {
        GameMaster::SetCoopActive(true, {}, false);
        game.Seconds(0.3f);
        return SessionData::FindInstance()->players[1];
    }
};

TEST_F(DropsTest, ItemsAddInkOnlyForTheirKindOfKillAndTheBubblesShareAllOfIt) {
    struct Case {
        Modifier item;
        DamageInfo hit;
        int percent;
    };
    const DamageInfo stomp{.type = DamageType::Stomp}, blow{.weaponType = WeaponType::Melee};
    hero->playerData.Health = hero->playerData.MaxHealth / 2;
    // This bonus counts per kill: 20 for each of 3 kills makes 60, hence the 160 below.
    hero->comboSystem->enemyDeathCounter = 3;
    for (const Case& c : {Case{StompInkBonus, {}, 100},
                          {StompInkBonus, stomp, 120},
                          {BonusInkMelee, stomp, 100},
                          {BonusInkMelee, blow, 120},
                          {InkBonusAfterCritical, {}, 100},
                          {InkBonusAfterCritical, {.isCritical = true}, 120},
                          {ElementalInkBonus, {}, 100},
                          {LowHpInkBonus, {}, 120},
                          {KilledEnemiesBonusInk, {}, 160},
                          {BonusBaseInk, {}, 120}}) {
        // A stomp with StompInkBonus at 20 turns 100 into 120, and any other hit leaves it at 100.
        // The combo multiplier comes on top, and the result is cut to whole ink.
        Item(c.item) = 20;
        enemy->lastDamageInfo = c.hit;
        const int before = Stat(StatsNames::InkDropped), ink = int(c.percent * hero->comboSystem->getInkMultiplier());
        DropAnew();
        EXPECT_EQ(Worth("InkDrop"), ink) << Index(c.item);
        EXPECT_EQ(Stat(StatsNames::InkDropped) - before, ink);
        // There are always three bubbles here. 100 doesn't divide by 3, so equal shares of 33
        // would lose one ink and fail the sum above.
        EXPECT_EQ(Pooled("InkDrop").size(), 3u);
        // The item is taken away again, or its bonus would add to the next case.
        Item(c.item) = 0;
    }
}

TEST_F(DropsTest, GoldAndHealthFallByTheirChances) {
    // 200 from 500 kills is 0.4 for each. The tolerance of 35 is about three standard deviations
    // if a kill gives one at most.
    EXPECT_NEAR(CountIn(500, "GoldDrop"), 200, 35);
    EXPECT_EQ(CountIn(100, "HealthDrop"), 0);
    hero->comboSystem->actualCombo = 3;
    // Hearts need a combo: none in 100 kills without one, about one in five kills at 3.
    EXPECT_NEAR(CountIn(500, "HealthDrop"), 100, 30);
    Item(StreamBonusChallengeNoHealing) = 1;
    EXPECT_EQ(CountIn(100, "HealthDrop"), 0);

    drops->enemyBaseInk = 0;
    // An enemy without ink gives gold more often, about 0.75 for each kill.
    EXPECT_NEAR(CountIn(500, "GoldDrop"), 375, 35);
    EXPECT_TRUE(Pooled("InkDrop").empty());
    drops->isElite = true;
    EXPECT_EQ(CountIn(1, "GoldDrop"), 6);
    World::FindInstance()->isSketchbook = true;
    EXPECT_EQ(CountIn(1, "GoldDrop"), 0);
}

TEST_F(DropsTest, WhileTimeHealsEachKillLeavesOneHeart) {
    hero->SetSuperPower(Powers::HealingTime);
    hero->superPowers[0]->isActive = true;
    Item(HealerDropFromEnemies) = 2;
    // One kill has to be enough here, so the heart can't be left to chance; the next line also
    // needs it to exist.
    ASSERT_EQ(CountIn(1, "HealthDrop"), 1);
    EXPECT_EQ(Pooled("HealthDrop")[0]->GetComponent<Collectible>()->bonusHealth, 5);
}

TEST_F(DropsTest, WhatABossLeavesComesByItself) {
    // The boss component is switched off, so it never acts. It only has to be there when Start
    // looks at the enemy again, since the first Start ran in SetUp.
    enemy->Object().AddComponent<BossStateMachine>()->SetEnabled(false);
    drops->Start();
    DropAnew();
    // The worth is read while the drops still lie there; after they are collected it could no
    // longer be added up.
    const int ink = Worth("InkDrop"), gold = Worth("GoldDrop");
    EXPECT_EQ(Pooled("GoldDrop").size(), 8u);
    EXPECT_EQ(Pooled("HealthDrop").size(), 2u);
    game.Seconds(1.7f);
    EXPECT_EQ(Stat(StatsNames::InkCollected), 0);
    game.Seconds(0.7f);
    EXPECT_EQ(Stat(StatsNames::InkCollected), ink);
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, gold);
}

TEST_F(DropsTest, WhatFliesToAHeroIsHisAtOnceWhenHeMovesOnAndOnlyOnce) {
    drops->isCustomInkDrop = true;
    drops->externalInkAmmount = 77;
    DropAnew();
    drops->DropGold(4, 20, 0.2f, 1);
    // Deliver must leave this one out: the hero gets 77 and not 127.
    Lay("InkDrop", 9)->SetInkAmmount(50, 1); // this one only lies there
    EXPECT_EQ(Stat(StatsNames::InkCollected), 0);
    Collectible::Deliver();
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 20);
    EXPECT_EQ(Stat(StatsNames::InkCollected), 77);
    // The drops still have their flight to finish, and must not pay a second time when it ends.
    game.Seconds(3);
    EXPECT_EQ(Stat(StatsNames::InkCollected), 77);
}

TEST_F(DropsTest, AGiftOfGoldIsSharedOutAndComesByItselfInItsTime) {
    drops->DropGold(4, 22, 0.2f, 1);
    EXPECT_EQ(Pooled("GoldDrop").size(), 4u);
    game.Seconds(0.9f);
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 0);
    game.Seconds(0.2f);
    // 22 among 4 drops is 5 each in whole numbers, so 20 arrive, all of them between 0.9 and 1.1
    // s.
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 20);
}

TEST_F(DropsTest, InkInRangeStreamsIntoTheHeroAndTheRestDriesUp) {
    const Ref<Collectible> near = Lay("InkDrop", -6), far = Lay("InkDrop", 9);
    near->SetInkAmmount(5, 1);
    far->SetInkAmmount(50, 1);
    ASSERT_TRUE(game.Until([&] { return near->isCollected; }, 1));
    game.Seconds(0.55f);
    const auto& droplets = Pooled("InkStream").at(0)->GetComponent<ParticleSystem>()->particles;
    ASSERT_FALSE(droplets.empty());
    // By now the stream has reached him: each droplet left is within 1 of his collection point.
    for (const Particle& droplet : droplets) EXPECT_LT(Vec2(droplet.position - hero->GetCollectionPoint()).Length(), 1);

    Item(DevilPernamentInk) = 1;
    game.Seconds(8);
    EXPECT_TRUE(far->Object().IsActive());
    Item(DevilPernamentInk) = 0;
    // The item alone kept the far drop for 8 s. Its time is long over, so it goes in the first
    // frame without it.
    game.Frames(1);
    EXPECT_FALSE(far->Object().IsActive());
    EXPECT_EQ(Stat(StatsNames::InkCollected), 5);
}

TEST_F(DropsTest, AHeroWhoExplodesTakesEnemiesAlongAndTheirInk) {
    Item(PlayerExplode) = 1;
    const Ref<DamageableObjectEnemy> near = PutAhead("W01_Skeleton_01", 6);
    game.Frames(2);
    const int ink = GameData::FindInstance()->ink();
    hero->DamagePlayer(10000, {}, {});
    // The enemy may be destroyed already, so the reference is checked before isDead is read.
    EXPECT_TRUE(game.Until([&] { return !near || near->isDead; }, 1));
    EXPECT_TRUE(game.Until([&] { return GameData::FindInstance()->ink() > ink; }, 3));
}

TEST_F(DropsTest, ADropThatIsUsedAgainIsLikeANewOne) {
    Item(AcidInk) = 7;
    const Ref<DamageableObjectEnemy> victim = PutEnemy(15);
    game.Frames(2);
    // A drop laid on the victim takes 7 of its 1000 in the first round. In the second the item is
    // gone, so 993 must stay: the acid may not cling to the used drop.
    for (const int health : {993, 993}) { // the second time without the item
        const Ref<Collectible> drop = Lay("InkDrop", 15);
        EXPECT_EQ(drop->extraLifeTime, 0);
        EXPECT_FALSE(drop->autoCollection || drop->isCollected || drop->overwrittenAutoCollectingPlayer);
        game.Frames(3);
        EXPECT_EQ(victim->Health, health);
        // These values are left on the drop on purpose; the checks at the top of the next round
        // see whether they were reset.
        drop->extraLifeTime = 9;
        drop->autoCollection = true;
        drop->overwrittenAutoCollectingPlayer = hero;
        ASSERT_TRUE(game.Until([&] { return !drop->Object().IsActive(); }, 3));
        Item(AcidInk) = 0;
        // The pool is cut down to this one object, so the next Lay is sure to get it back.
        ObjectPool::Get()->GetObjectsListFromPool(World::FindInstance()->inkPoolIdx) = {drop->Object()};
    }
}

TEST_F(DropsTest, HealthThatIsLeftOverGoesIntoTheBottle) {
    Item(HealthDropBottle) = 20;
    hero->playerData.Health = hero->playerData.MaxHealth - 2;
    Lay("HealthDrop", 3)->SetHealthAmmount(5, 1);
    game.Seconds(0.5f);
    EXPECT_EQ(hero->playerData.Health, hero->playerData.MaxHealth);
    EXPECT_EQ(Stat(StatsNames::HealthOrbsRegen), 2);
    // The hero lacks 2 and the heart gives 5, so 3 go into the bottle.
    EXPECT_EQ(Stat(StatsNames::HealthDropBottleVolume), 3);

    Item(HealthDropCollectionRange) = 30;
    for (const bool isFull : {false, true}) {
        const Ref<Collectible> distant = Lay("HealthDrop", 15);
        distant->SetHealthAmmount(17, 1);
        game.Seconds(0.5f);
        // His health is full in both rounds, so only the bottle decides. The first heart fills it,
        // 3 + 17 = 20, and the second stays where it is.
        EXPECT_EQ(distant->isCollected, !isFull);
    }
    EXPECT_EQ(Stat(StatsNames::HealthDropBottleVolume), 20);
}

TEST_F(DropsTest, HeartsHealMoreInTheEasyMode) {
    GameData::FindInstance()->gameMode = GameData::GameMode::Easy;
    GameplayTools::SetGlobalValues();
    hero->playerData.Health = 10;
    Lay("HealthDrop", 3)->SetHealthAmmount(5, 1);
    game.Seconds(0.5f);
    // The heart of 5 heals 10 in this mode, and 10 + 10 = 20.
    EXPECT_EQ(hero->playerData.Health, 20);
}

TEST_F(DropsTest, TwoHeroesTakeTurnsAndLeaveHealthToWhoNeedsIt) {
    const Ref<PlatformerCharacter2D> other = Join();
    other->playerData.Health = 10;
    const Ref<Collectible> heart = Lay("HealthDrop", 0);
    game.Seconds(0.5f);
    EXPECT_EQ(other->playerData.Health, 10 + heart->bonusHealth);
    hero->playerData.Health = 10;
    for (int i = 0; i < 2; ++i) { // whoever has earned a heart takes no turns
        const int before = other->playerData.Health;
        const Ref<Collectible> earned = Lay("HealthDrop", 0);
        earned->autoCollection = true;
        earned->overwrittenAutoCollectingPlayer = other;
        game.Seconds(0.3f);
        EXPECT_EQ(other->playerData.Health, before + earned->bonusHealth);
    }

    int firstHerosShare = 0;
    for (int i = 0; i < 4; ++i) {
        const Ref<Collectible> drop = Lay("InkDrop", 20);
        drop->autoCollection = true;
        ASSERT_TRUE(game.Until([&] { return drop->isCollected; }, 1));
        // Each drop is collected before the next is laid, so the turns can be counted: two of
        // four, whoever begins.
        firstHerosShare += drop->collector == hero;
    }
    EXPECT_EQ(firstHerosShare, 2);
}

// Both devices share one scene here, so a drop is put away once it has told of itself: what lies there then is the
// copy.
class OnlineDropsTest : public DropsTest {
protected:
    std::optional<HostedGame> devices;

    void SetUp() override {
        DropsTest::SetUp();
        devices.emplace();
    }
    // The devices were made after the game was set up, so they go before it is torn down.
    void TearDown() override {
        devices.reset();
        DropsTest::TearDown();
    }
    // Updates the drop by hand, without a frame of the game, then hides it. The frames of the
    // devices carry the message across.
    void Tell(Collectible& drop) {
        drop.Update();
        drop.Update();
        drop.Object().SetActive(false);
        devices->Frames(5);
    }
};

TEST_F(OnlineDropsTest, OnlyTheHostDropsAndItsFriendGetsACopy) {
    devices->client.Use();
    // On the client a kill and a gift of gold both leave nothing.
    EXPECT_EQ(CountIn(1, "InkDrop"), 0);
    drops->DropGold(2, 10, 0, 0);
    EXPECT_TRUE(Pooled("GoldDrop").empty());

    devices->host.Use();
    const Ref<Collectible> gold = Lay("GoldDrop", 20);
    gold->SetInkAmmount(6, 1.15f);
    Tell(*gold);
    EXPECT_EQ(Pooled("GoldDrop").size(), 1u);
    EXPECT_EQ(Worth("GoldDrop"), 6);
}

TEST_F(OnlineDropsTest, TheFriendPicksUpItsCopies) {
    hero->playerData.Health = 10;
    const Ref<Collectible> heart = Lay("HealthDrop", 3);
    Tell(*heart);
    const int health = heart->bonusHealth;
    devices->host.Use();
    const Ref<Collectible> ink = Lay("InkDrop", 20);
    ink->SetInkAmmount(9, 1);
    ink->autoCollection = true;
    Tell(*ink);

    devices->client.Use();
    game.Seconds(1);
    EXPECT_EQ(hero->playerData.Health, 10 + health);
    // After one second the heart is taken, but the ink from 20 away is still on its way; it counts
    // only in the check after that.
    EXPECT_EQ(GameData::FindInstance()->inkGainedWhileCoopClient, 0);
    game.Seconds(1.5f);
    EXPECT_EQ(GameData::FindInstance()->inkGainedWhileCoopClient, 9);
}

// What a guest picks up goes into his own profile.
TEST_F(OnlineDropsTest, NoHostCanRuinItsFriendsInk) {
    constexpr int kMost = std::numeric_limits<int>::max();
    const GameData& data = *GameData::FindInstance();
    for (const int worth : {kMost, kMost, 9}) {
        devices->host.Use();
        DropCollecitbleMessage::Send(DropCollecitbleMessage::CollecitbleType::Ink, hero->Position(), {}, worth, 1, 9,
                                     true, 0, 0);
        devices->Frames(5);
        devices->client.Use();
        game.Seconds(2.5f);
    }
    // The two huge amounts must add nothing at all, and the honest 9 after them must still count.
    EXPECT_EQ(data.inkGainedWhileCoopClient, 9);
    // Two rewards of the largest int would overflow a plain sum and turn it negative, so the total
    // has to be held at a limit.
    for (int rewards = 0; rewards < 2; ++rewards) hero->ConsumeInk(kMost, false);
    EXPECT_GT(data.inkGainedWhileCoopClient, 9);
}

TEST_F(OnlineDropsTest, AFriendGetsWhatHeHearsOfWhenThePageTurnsAlready) {
    devices->host.Use();
    DropCollecitbleMessage::Send(DropCollecitbleMessage::CollecitbleType::Ink, hero->Position(), {}, 6, 1, 9, true, 0,
                                 0);
    devices->Frames(5);
    devices->client.Use();
    // The client has not played a frame with the copy yet, so the 6 can only come from the turn of
    // the page.
    World::OnGoToNextWorld();
    EXPECT_EQ(GameData::FindInstance()->inkGainedWhileCoopClient, 6);
}

TEST_F(OnlineDropsTest, OnlyTheHostIsBelievedAndOnlyAboutASizeThatThereIs) {
    // The valid message comes last, since its copy would still be lying there when a later case
    // was counted.
    for (const auto& [from, size, copies] :
         {std::tuple{&devices->client, 1.f, 0u}, {&devices->host, 1e5f, 0u}, {&devices->host, 1.f, 1u}}) {
        from->Use();
        const DropCollecitbleMessage::CollecitbleType unknown{7}; // whatever isn't known is gold
        DropCollecitbleMessage::Send(unknown, {}, {}, 0, size, 0, false, 0, 0);
        devices->Frames(5);
        EXPECT_EQ(Pooled("GoldDrop").size(), copies);
    }
}
}
