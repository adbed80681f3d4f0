/*
 * Checks which enemies become elites, how much health that gives them and how they then behave. An
 * enemy gets its marks before its first frame, because the decision falls when it starts; the
 * frame is then played and the result read. The room, the page and the hero's combo are shared
 * state that can forbid an elite, so tests set them first. A message from the host can make one
 * later, with the same result.
 */
#include "combat/damage/elites.h"

#include "combat/combo_system.h"
#include "combat/projectiles/ammo.h"
#include "coop/messages/enemy_messages.h"
#include "fight_test.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "ui/hud/health_bar.h"

namespace {
TEST(EliteHealth, IsFewerTimesAsMuchInLaterBooks) {
    // A modifier of 6 is cut to 5, 4 and 3 times the health of 55 in worlds 0, 1 and 2, while 2
    // stays as it is. When rhythm based, the limit is 3.5: 192.5 is cut to 192, and in world 2 the
    // lower 3 still holds.
    const struct {
        float modifier;
        int world;
        bool isRhythmBased;
        int health;
    } cases[] = {{6, 0, false, 275}, {6, 1, false, 220}, {6, 2, false, 165}, {2, 0, false, 110},
                 {6, 0, true, 192},  {6, 1, true, 192},  {6, 2, true, 165}};
    for (const auto& c : cases) EXPECT_EQ(EliteHealth(55, c.modifier, c.world, c.isRhythmBased), c.health);
}

class ElitesTest : public FightTest {
protected:
    using Enemy = DamageableObjectEnemy;
    static Level& Room() { return *World::FindInstance()->currentLevel; }

    Ref<Enemy> Put(const std::function<void(Enemy&)>& prepare = {}) {
        const Ref<Enemy> enemy = PutAhead("PracticeWalker", 10);
        enemy->Health = 50;
        if (prepare) prepare(*enemy);
        game.Frames(1);
        return enemy;
    }
    static void ExpectElite(const Enemy& enemy) {
        EXPECT_TRUE(enemy.isElite);
        // Five times the 50 that Put gives.
        EXPECT_EQ(enemy.Health, 250);
        EXPECT_EQ(enemy.initialHealth, 250);
        EXPECT_FALSE(enemy.canPlayerStomp);
        EXPECT_TRUE(enemy.eliteEnemyBackground && enemy.healthBar->Object().IsActive());
        EXPECT_EQ(enemy.healthBar->healthBarMinimumAlpha, 1);
        EXPECT_TRUE(enemy.GetComponent<SpawnCollectiblesOnDestroy>()->isElite);
    }
};

TEST_F(ElitesTest, ARoomHasOneAtMostHoweverMuchTheAudienceAsks) {
    Item(Modifier::StreamBonusChallengeEveryRoomEilte) = 1;
    Room().eliteEnemiesCount = 0;
    ExpectElite(*Put());
    EXPECT_FALSE(Put()->isElite);
}

TEST_F(ElitesTest, WhereAndWhoNoneCanBe) {
    Item(Modifier::StreamBonusChallengeEveryRoomEilte) = 1;
    World& world = *World::FindInstance();
    // An enemy is expected to stay plain unless a case says otherwise. The two cases of threat
    // show the price: with 4 left below the maximum even a marked one is refused, with 5 he is
    // allowed.
    const struct {
        const char* why;
        std::function<void(Enemy&)> prepare;
        bool isElite = false;
    } cases[] = {
        {"near the beginning",
         [](Enemy&) {
             Room().gridPosition = {2, 3};
         }},
        {"a tall room reaches up to it",
         [](Enemy&) {
             Room().gridSize = {1, 2};
         }},
        {"the same place on the next page",
         [&](Enemy&) {
             Room().gridPosition = {2, 3}, world.worldSubIndex = 1;
         },
         true},
        {"the epilogue", [&](Enemy&) { world.worldIndex = 3; }},
        {"a boss's room", [](Enemy&) { Room().chosenBoss = DamageSource::BossSpider01; }},
        {"the general's room", [](Enemy&) { Room().hasNPC = NPCType::General; }},
        {"too much threat", [](Enemy& it) { it.isElite = true, Room().threatLevel = Room().maxThreatLevel - 4; }},
        {"just enough room", [](Enemy&) { Room().threatLevel = Room().maxThreatLevel - 5; }, true},
        {"a trap of sketches", [](Enemy&) { Room().isSketchTrapLevel = true; }},
        {"a combo challenge", [&](Enemy&) { hero->comboSystem->comboChallengeActive = true; }},
        {"a minion", [](Enemy& it) { it.isSpawn = true; }},
        {"a contract", [](Enemy& it) { it.isNinjaContractTarget = true; }},
        {"a kind without elites", [](Enemy& it) { it.eliteHealthModifier = 1; }},
        {"its maker has decided", [](Enemy& it) { it.isIsEliteDefined = true; }}};
    Room().eliteEnemiesCount = 0;
    // Copied once and put back before each case, which undoes changes to the room and its count of
    // elites. The page and the challenge lie outside the room and are reset separately.
    const Level plain = Room();
    for (const auto& c : cases) {
        Room() = plain;
        world.worldIndex = world.worldSubIndex = 0;
        hero->comboSystem->comboChallengeActive = false;
        EXPECT_EQ(Put(c.prepare)->isElite, c.isElite) << c.why;
    }
}

TEST_F(ElitesTest, WhoTakesAnElitesPlaceIsNotMadeTougherAgain) {
    const Ref<Enemy> first = Put([](Enemy& it) { it.isElite = true; });
    // The values are copied before the first frame. Were the health multiplied by five again, it
    // would be 1250 and not 250.
    ExpectElite(*Put([&](Enemy& it) { it.CopyValues(*first); }));
}

TEST_F(ElitesTest, AnEliteDoesntFlinch) {
    for (const bool isElite : {false, true}) {
        const Ref<Enemy> enemy = Put([&](Enemy& it) { it.isElite = isElite; });
        enemy->Hit(1, {1, 0}, {}, {}, hero, 1);
        game.Frames(2);
        EXPECT_EQ(enemy->animator->IsIn("Well", 1), isElite);
    }
}

// The skeleton's throw comes from its animation.
TEST_F(ElitesTest, AnEliteThrowsOnInTheIce) {
    const Ref<Enemy> enemy = PutAhead("W01_Skeleton_01", 10);
    enemy->isElite = true;
    game.Frames(3);
    // The ice outlasts the wait of 6 seconds, so a projectile seen in that time was thrown while
    // frozen.
    enemy->SetIsFrozen(true, 20);
    EXPECT_TRUE(game.Until([] { return bool(FindFirst<Ammo>()); }, 6));
}

TEST_F(ElitesTest, TheHostsWordMakesOneOnce) {
    const Ref<Enemy> enemy = Put();
    const Ref<HealthBar> plainBar = enemy->healthBar;
    MakeEliteMessage message;
    message.objectID = enemy->objectID;
    message.Process();
    // The second time must change nothing, so the health stays at 250. The old bar is destroyed,
    // which empties the reference kept to it.
    message.Process();
    game.Frames(1);
    ExpectElite(*enemy);
    EXPECT_TRUE(plainBar == nullptr);
}
}
