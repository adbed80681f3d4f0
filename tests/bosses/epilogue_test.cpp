/*
 * Plays the three bosses of the epilogue and compares their rooms, rewards and attacks with what
 * is expected. The tests watch the state of the boss and the guns frame by frame through
 * predicates given to Until. Many of these predicates also heal the hero, who would otherwise have
 * to survive long waits without anybody steering him.
 */
#include "combat/firearm.h"
#include "common/parts/activators.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "enemies/orbits/moving_circle_firearm.h"
#include "engine/physics/body.h"
#include "engine/render/terrain_renderer.h"
#include "npcs/epilogue/package_choose_npc.h"
#include "watched_fight.h"

namespace {
TEST(EpilogueBosses, EachFightsOnItsOwnGroundWhateverTheRoomHadDrawn) {
    using enum Level::EpilogueSetting;
    for (const auto& [boss, setting, look] : {std::tuple(DamageSource::W04DemonBoss, Demon, "Pit"),
                                              {DamageSource::W04VampireBoss, Vampire, "Crypt"},
                                              {DamageSource::W04VikingBoss, Viking, "Fjord"}}) {
        const BossFight fight(boss);
        EXPECT_EQ(fight.room->chosenEpilogueSetting, setting);
        // Not every ground has a terrain material; those that do must have one whose name begins
        // with the look of this boss.
        for (const Ref<TerrainRenderer>& ground : FindAllIn<TerrainRenderer>(*fight.room->loadedScene))
            if (ground->terrainMaterial) EXPECT_TRUE(ground->terrainMaterial->name.starts_with(look)) << ground->Name();
    }
}

// Beside the way to the boss's letter, which everybody gets.
TEST(EpilogueBosses, EachLeavesTheBellhopToAHeroWhoHasDiedThere) {
    for (const auto& [kind, deaths] : {std::pair(DamageSource::W04DemonBoss, 0),
                                       {DamageSource::W04DemonBoss, 1},
                                       {DamageSource::W04VampireBoss, 1},
                                       {DamageSource::W04VikingBoss, 1}}) {
        WatchedFight fight(kind);
        // Has to be written before the boss dies, since the count decides what he leaves behind.
        GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = deaths;
        EXPECT_FALSE(FindFirst<InteractableItem>());
        fight.boss->Body()->Kill({}, fight.hero);
        // Only once the letters have appeared does it mean anything that the bellhop is absent.
        ASSERT_TRUE(fight.game.Until([] { return bool(FindObject("EpilogComicPortal_Variant_Letters(Clone)")); }));
        EXPECT_EQ(bool(FindFirst<PackageChooseNPC>()), deaths > 0) << NameOf(kind);
    }
}

TEST(PrintersDevil, HeSlamsRightBothLeftWithThreeBurstsFromASingleHand) {
    WatchedFight fight(DamageSource::W04DemonBoss);
    const auto groundGun = [&](std::string_view hand) {
        return fight.boss->Object().FindChild(hand)->FindChild("Ground")->GetComponent<Firearm>();
    };
    const Ref<Firearm> left = groundGun("HandLeft"), right = groundGun("HandRight");
    // Heals the hero whenever it is asked, so he lives through the whole round; the result is that
    // of the comparison after the comma.
    const auto slams = [&] { return fight.Heal(), fight.boss->StateName() == "StateHandAttackDown"; };
    // Bullets of the left and the right hand in one slam. The fourth entry repeats the first,
    // which shows that the round begins again after three.
    for (const std::pair<int, int>& expected : {std::pair(0, 27), {5, 5}, {27, 0}, {0, 27}}) {
        ASSERT_TRUE(fight.game.Until(slams, 60));
        std::pair bullets(0, 0);
        // A slam may fire more than once, so the bullets are added up over all the frames of the
        // state.
        for (; slams(); fight.game.Frames(1)) {
            if (left->didFireLastFrame) bullets.first += int(left->projectilesList.size());
            if (right->didFireLastFrame) bullets.second += int(right->projectilesList.size());
        }
        EXPECT_EQ(bullets, expected);
    }
}

TEST(LordBlotter, HeOpensWithTheRingAndThenTakesTurns) {
    WatchedFight fight(DamageSource::W04VampireBoss);
    // Even turns are the ring and odd ones are shots, beginning with the ring.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(fight.NextAttack(), i % 2 ? "StateShooting" : "StateAttack");
}

TEST(LordBlotter, HisFangsGoForTheHeroWhomHeIsAfter) {
    WatchedFight fight(DamageSource::W04VampireBoss);
    GameMaster::SetCoopActive(true, {}, false);
    SessionData& session = *SessionData::FindInstance();
    const Ref<PlatformerCharacter2D> second = session.players[1];
    fight.boss->onePlayerAttackingTime = 1000; // he changes to the second hero, and stays with him
    const Ref<MovingCircleFirearm> ring = fight.boss->GetComponentInChildren<MovingCircleFirearm>();
    ASSERT_TRUE(fight.game.Until(
        [&] {
            // Both are put back in every frame, one far to the left and one far to the right, so
            // the sign of the fang's direction tells whom it is meant for.
            for (const auto& [hero, x] : {std::pair(fight.hero, -30.f), {second, 30.f}}) {
                session.AddHP(hero, hero->playerData.MaxHealth);
                hero->SetPosition({x, hero->Position().y});
            }
            // One fewer on the orbit than the ring holds: exactly one fang has left, and
            // shootingDirection still belongs to it.
            const bool hasThrownOne = int(ring->projectilesOnOrbit.size()) == ring->numberOfBullets - 1;
            return fight.boss->player == second && !ring->launchAllAtOnce && hasThrownOne;
        },
        60));
    EXPECT_GT(ring->shootingDirection.x, 0);
}

TEST(Fortissima, HerSpearDrawsBackAndThenHitsAHeroWhoStands) {
    WatchedFight fight(DamageSource::W04VikingBoss);
    fight.hero->SetPosition(fight.boss->Position() + Vec3(4, 0.5f)); // no ledge is in the way here
    const Ref<Firearm> staff = fight.boss->GetComponentInChildren<Firearm>();
    ASSERT_TRUE(fight.game.Until([&] { return staff->didFireLastFrame; }));
    const Ref<Body> spear = staff->projectilesList.at(0);
    fight.game.Seconds(0.2f);
    // After 0.2 seconds the spear still moves upwards and hasn't hit. The hit has to come within
    // the 0.8 seconds that follow.
    EXPECT_GT(spear->velocity.y, 0);
    ASSERT_FALSE(fight.hero->playerHitOnBossLevel);
    fight.game.Seconds(0.8f);
    EXPECT_TRUE(fight.hero->playerHitOnBossLevel);
}

TEST(Fortissima, ThreeBoltsStrikeAroundTheHeroAndGoWithHer) {
    WatchedFight fight(DamageSource::W04VikingBoss);
    const auto distances = [&] {
        std::vector<float> found;
        // Searches by the beginning of the name and gives each bolt's distance from the hero,
        // negative to his left. Sorting makes the order left, middle, right, whatever order they
        // are found in.
        for (const Ref<EnableObjectAfterTime>& bolt : FindAll<EnableObjectAfterTime>())
            if (bolt->Name().starts_with("FortissimaBolt"))
                found.push_back(bolt->Position().x - fight.hero->Position().x);
        std::ranges::sort(found);
        return found;
    };
    // The first bolts are left to end by themselves, within 2.8 seconds. In the second round she
    // is killed while they are there, and they must be gone within 0.1.
    for (const bool isKilled : {false, true}) {
        ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), !distances().empty(); }));
        const std::vector<float> bolts = distances();
        ASSERT_EQ(bolts.size(), 3u);
        EXPECT_NEAR(bolts[0], -10, 2);
        EXPECT_NEAR(bolts[1], 0, 1);
        EXPECT_NEAR(bolts[2], 10, 2);
        if (isKilled) fight.boss->Body()->Kill({}, fight.hero);
        EXPECT_TRUE(fight.game.Until([&] { return fight.Heal(), distances().empty(); }, isKilled ? 0.1f : 2.8f));
    }
}
}
