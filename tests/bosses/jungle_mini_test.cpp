/*
 * Plays fights against smaller bosses and checks the rhythm of their attacks, the warning before
 * each blow, their shields and what happens around their death. Waits poll a condition on each
 * step, and many conditions also heal the hero or put him back in place, so that the distance to
 * the boss stays fixed while time passes. Tests of a dodge play the same scene twice, with a hero
 * who stands and one who runs, and expect opposite results.
 */
#include "bosses/move_to_point.h"
#include "combat/firearm.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "coop/messages/enemy_messages.h"
#include "enemies/orbits/on_circle_keep_distance_between.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "enemies/shamans/shamans_totem.h"
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "engine/physics/collider.h"
#include "engine/render/sprite_renderer.h"
#include "ui/panels/game_over_panel.h"
#include "ui/ui_root.h"
#include "watched_fight.h"

namespace {
// Compares the whole name, so StateShooting2 doesn't satisfy a wait for StateShooting. It returns
// false after 30 seconds, and callers have to assert on it.
bool AwaitState(WatchedFight& fight, std::string_view state) {
    return fight.game.Until([&] { return fight.Heal(), fight.boss->StateName() == state; }, 30);
}

// Three fights of half a minute each make this a slow one.
TEST(JungleMiniBoss, ItOpensWithThreeSmallAttacksAndThenHasTwoOrThreeBetweenBigOnes) {
    // Pairs each boss with the name of its big attack; any other attack counts as small.
    const std::pair<DamageSource, std::string> bigAttacks[] = {{DamageSource::BossSpider02, "StateShooting"},
                                                               {DamageSource::BossSpider03, "StateShooting2"},
                                                               {DamageSource::BossSundew02, "StateShooting2"}};
    for (const auto& [kind, big] : bigAttacks) {
        SCOPED_TRACE(NameOf(kind));
        WatchedFight fight(kind);
        for (int round = 0; round < 3; ++round) {
            // Counting stops at 5, so a boss that doesn't get to its big attack fails the upper
            // limit below and doesn't hang the test. Three small ones and then a big one give 3.
            int small = 0;
            while (small < 5 && fight.NextAttack() != big) ++small;
            EXPECT_GE(small, round == 0 ? 3 : 2);
            EXPECT_LE(small, 3);
        }
    }
}

TEST(JungleMiniBoss, ItsCloseAttackWarnsForHalfASecondAndThenHurts) {
    for (const DamageSource kind :
         {DamageSource::BossSpider03, DamageSource::BossSundew01, DamageSource::BossSundew02}) {
        SCOPED_TRACE(NameOf(kind));
        WatchedFight fight(kind);
        // With the guns off, a hit can be put down to the close attack.
        for (const Ref<Firearm>& gun : fight.boss->GetComponentsInChildren<Firearm>()) gun->SetEnabled(false);
        // Also moves the hero at each poll, so he stays in reach even if the boss moves.
        const auto isHitNearby = [&] {
            fight.hero->SetPosition(fight.boss->Position() + Vec3(3, -1));
            return fight.hero->playerHitOnBossLevel;
        };
        // Running out of time is the wanted result here: no hit in the first half second. The
        // second wait goes on from there and must see one.
        EXPECT_FALSE(fight.game.Until(isHitNearby, 0.5f));
        EXPECT_TRUE(fight.game.Until(isHitNearby, 0.5f));
    }
}

TEST(JungleMiniBoss, ACloseAttackThatItHadAnnouncedDoesNotHurtAfterItsDeath) {
    WatchedFight fight(DamageSource::BossSpider03);
    for (const Ref<Firearm>& gun : fight.boss->GetComponentsInChildren<Firearm>()) gun->SetEnabled(false);
    const auto showsToHeroNearby = [&](std::string_view part) {
        return fight.game.Until([&] {
            fight.hero->SetPosition(fight.boss->Position() + Vec3(3, -1));
            return fight.Shows(part);
        });
    };
    ASSERT_TRUE(showsToHeroNearby("Coil"));
    fight.boss->Body()->Kill({}, fight.hero);
    // The blow still plays after the death, so the boss is not merely gone; it just mustn't hurt
    // the hero, who was last put within its reach.
    ASSERT_TRUE(showsToHeroNearby("Sweep"));
    fight.game.Seconds(0.2f);
    EXPECT_FALSE(fight.hero->playerHitOnBossLevel);
}

TEST(DyingBoss, ItFallsApartAlthoughAnAttackWasTriggeredAsItDied) {
    // Once in the very frame of the death and once 30 frames into it.
    for (const int framesLate : {0, 30}) {
        WatchedFight fight(DamageSource::BossSpider03);
        fight.boss->Body()->Kill({}, fight.hero);
        fight.game.Frames(framesLate);
        fight.boss->animator->SetTrigger("Attack_02");
        EXPECT_TRUE(fight.game.Until([&] { return !fight.room->HasBoss(); }, 5)) << framesLate;
    }
}

TEST(DyingBoss, ItsInkReachesAHeroWhoFallsBeforeOrAfterIt) {
    // The two deaths are half a second apart in either order. Whichever comes second must still
    // leave the ink credited by the time the panel shows.
    for (const bool isBossFirst : {false, true}) {
        WatchedFight fight(DamageSource::BossSpider03);
        const auto killBoss = [&] { fight.boss->Body()->Kill({}, fight.hero); };
        if (isBossFirst) killBoss();
        fight.game.Seconds(0.5f);
        fight.hero->playerData.Health = 0;
        fight.hero->CheckIfIsDead({});
        fight.game.Seconds(0.5f);
        if (!isBossFirst) killBoss();
        ASSERT_TRUE(fight.game.Until([] { return UIRoot::Get()->GameOverPanel()->Object().IsActive(); }, 10));
        EXPECT_GT(SessionData::FindInstance()->heroStats.GetInkCollected(), 0) << isBossFirst;
    }
}

TEST(LordPeckish, HisBiteHitsAHeroWhoStandsAndMissesOneWhoRunsAway) {
    for (const bool runs : {false, true}) {
        WatchedFight fight(DamageSource::BossSpider01);
        fight.boss->Object().FindChild("Face")->SetActive(false); // only the bite is left to hurt
        // The key stays held once he runs, so that case is good for one bite. A standing hero is
        // bitten three times, to cover later bites too.
        for (int bites = 0; bites < (runs ? 1 : 3); ++bites) {
            ASSERT_TRUE(AwaitState(fight, "StateFollowing"));
            // Puts the boss 12 to the left, so that running right leads away from it.
            fight.boss->SetPosition(fight.hero->playerCenter->Position() + Vec3(-12, 0));
            ASSERT_TRUE(AwaitState(fight, "StateAttacking"));
            fight.hero->playerHitOnBossLevel = false;
            fight.game.Seconds(0.25f); // a player's time to react
            if (runs) fight.game.Hold("Horizontal", 1);
            fight.game.Seconds(0.7f);
            EXPECT_EQ(fight.hero->playerHitOnBossLevel, !runs) << "bite " << bites;
        }
    }
}

TEST(LordPeckish, HisLegsDoNotTwitchBeforeEachBiteAtAHeroWhoStaysBesideHim) {
    WatchedFight fight(DamageSource::BossSpider01);
    // He has to last through 600 frames in which nothing heals him.
    fight.hero->isInvulnerable = true;
    const auto parts = fight.boss->GetComponentsInChildren<SpriteRenderer>();
    // An iterator into parts, which therefore has to outlive it unchanged.
    const auto leg = std::ranges::find_if(parts, [](const auto& part) { return part->Name() == "left-3"; });
    ASSERT_NE(leg, parts.end());
    int bites = 0;
    float sharpest = 0; // turn of the leg from one frame to the next, in degrees
    for (int frame = 0; frame < 600; ++frame) {
        const std::string state = fight.boss->StateName();
        const Rotation before = (*leg)->Object().LocalRotation();
        fight.boss->SetPosition(fight.hero->playerCenter->Position() + Vec3(-4, 0));
        fight.game.Frames(1);
        // Counts the step into the state, not the frames spent in it, so a long bite counts once.
        bites += state != "StateAttacking" && fight.boss->StateName() == "StateAttacking";
        // Wraps the difference, so a step from 359 to 1 degrees counts as 2 and not as 358.
        const float turn = Rotation((*leg)->Object().LocalRotation().Degrees() - before.Degrees()).Signed();
        sharpest = std::max(sharpest, std::abs(turn));
    }
    // Without several bites the limit on the leg's turn would prove little.
    EXPECT_GE(bites, 3);
    EXPECT_LT(sharpest, 8);
}

TEST(NanaPurl, HerDartsReachWhoeverStandsOnTheFloor) {
    WatchedFight fight(DamageSource::BossSpider03);
    for (const float x : {-26.f, -16.f, 0.f, 16.f, 26.f}) {
        // Puts the hero back at each poll, so that a knock or a fall can't carry him from the
        // tested place. One fight serves all five places, hence the cleared flag.
        const auto isHit = [&] {
            fight.Heal();
            fight.hero->SetPosition({x, -9});
            return fight.hero->playerHitOnBossLevel;
        };
        fight.hero->playerHitOnBossLevel = false;
        EXPECT_TRUE(fight.game.Until(isHit, 8)) << x;
    }
}

TEST(GreatSundew, HerBudsAreKilledWithHerAndHerSeedsVanish) {
    WatchedFight fight(DamageSource::BossSundew01);
    const auto hasSeed = [&] { return fight.Heal(), bool(FindFirst<SpawnObjectOnCollision>()); };
    ASSERT_TRUE(fight.game.Until(hasSeed, 20));
    fight.hero->SetPosition(fight.hero->Position() + Vec3(25, 0)); // a seed that hits a hero doesn't sprout
    ASSERT_TRUE(fight.game.Until([] { return bool(FindObject("SundewBud(Clone)")); }));
    // A second seed is needed: at her death there must be both a grown bud and a seed still about,
    // or the last check would pass for want of seeds.
    ASSERT_TRUE(fight.game.Until(hasSeed, 20));
    const auto bud = FindObject("SundewBud(Clone)")->GetComponent<DamageableObjectEnemy>();
    fight.boss->Body()->Kill({}, fight.hero);
    EXPECT_TRUE(bud->isDead); // not merely taken away
    EXPECT_FALSE(FindFirst<SpawnObjectOnCollision>());
}

TEST(GreatSundew, HerSwingFollowsTheHostButNoNonsense) {
    WatchedFight fight(DamageSource::BossSundew01);
    HeadAnimationSyncMessage message;
    message.objectID = fight.boss->Body()->objectID;
    // Of 3.25 the fraction 0.25 counts. The -1 must be ignored: taken as a fraction it would give
    // 0, but the time stays at 0.25. No frame is played in between that could move it on.
    for (const float progress : {3.25f, -1.f}) {
        message.animationProgress = progress;
        message.Process();
        EXPECT_FLOAT_EQ(fight.boss->Body()->headAnimator->StateTime(), 0.25f);
    }
}

TEST(ElderMildew, HisLastTotemHoldsTheWardAndHeReappearsNearTheHero) {
    WatchedFight fight(DamageSource::BossShamanGreen);
    // The ward is checked before each kill, so the last pass sees it held by one totem alone.
    for (const Ref<ShamansTotem>& totem : FindAll<ShamansTotem>()) {
        fight.game.Seconds(3.2f);
        fight.Heal();
        EXPECT_TRUE(fight.boss->Body()->isInvulnerable && fight.Shows("Ward"));
        totem->damageableObject->Kill({}, fight.hero);
    }
    fight.game.Seconds(3.2f);
    EXPECT_TRUE(!fight.boss->Body()->isInvulnerable && !fight.Shows("Ward"));

    ASSERT_TRUE(AwaitState(fight, "StateTeleporting"));
    // The order matters: the collider goes off while he is away and must be on again once he has
    // reached the point.
    ASSERT_TRUE(fight.game.Until([&] { return !fight.boss->GetComponent<Collider>()->IsEnabled(); }));
    ASSERT_TRUE(AwaitState(fight, "StateInactive"));
    fight.game.Frames(2);
    EXPECT_EQ(fight.boss->Position(), FindObject("TeleportPoint_5")->Position()); // the floor at the left
    EXPECT_TRUE(fight.boss->GetComponent<Collider>()->IsEnabled());
}

TEST(WidowStilt, SheNeverRepeatsAShotWithoutFlyingAndRaisesThornsOnlyWhereSheStands) {
    WatchedFight fight(DamageSource::BossShamanBlue);
    // Starting with a flight makes a flight as her first attack fail too.
    std::string last = "StateTeleporting";
    for (int i = 0; i < 20; ++i) {
        const Vec2 before = fight.boss->Position();
        const std::string attack = fight.NextAttack();
        const bool hasFlown = attack == "StateTeleporting";
        EXPECT_NE(attack, last);
        // More than 1 from the place before counts as having flown, which must agree with the
        // attack's name. The thorns show in exactly the other case.
        EXPECT_EQ((Vec2(fight.boss->Position()) - before).Length() > 1, hasFlown);
        EXPECT_EQ(fight.Shows("Trap"), !hasFlown);
        last = attack;
    }
}

// A client's mover that has heard of no new point waits at the very end of its flight.
TEST(WidowStilt, SheFliesTheWholeWayAlsoWhenHerMoverWasWaiting) {
    WatchedFight fight(DamageSource::BossShamanBlue);
    while (fight.NextAttack() != "StateTeleporting") ASSERT_FALSE(HasFailure());
    fight.game.Frames(3);
    const Ref<MoveToPoint> mover = fight.boss->GetComponent<MoveToPoint>();
    const Vec2 before = fight.boss->Position();
    mover->SetEnabled(false);
    // Sets the mover near the end of its way. If the new flight went on from 0.99, she would
    // arrive almost at once; four frames later she must still be flying and within 1 of her start.
    mover->speedInterpolator = 0.99f;
    fight.boss->Shift(3);
    fight.game.Frames(4);
    EXPECT_TRUE(mover->isFlying);
    EXPECT_LT((Vec2(fight.boss->Position()) - before).Length(), 1);
}

TEST(UncleRumpus, HisMasksCloseTheirGapsAndSpeedUpUntilTheLastDropsTheWard) {
    WatchedFight fight(DamageSource::BossShamanRed);
    // A reference to the shield's own list, not a copy. Dead masks drop out of it, so at(0) is a
    // living one in each round.
    const auto& masks = fight.boss->GetComponent<DependentOnObjectsEnemyShield>()->activeObjectsGeneratingShield;
    fight.game.Seconds(2);
    ASSERT_EQ(masks.size(), 5u);
    for (int lost = 0; lost < 5; ++lost) {
        const auto spacing = masks.at(0)->GetComponent<OnCircleKeepDistanceBetween>();
        EXPECT_TRUE(fight.boss->Body()->isInvulnerable);
        // Those left share the circle evenly: 72 degrees for five, then 90, 120, 180 and 360. The
        // speed rises from 0.4 by 0.1 for each mask lost, in whichever direction they turn.
        EXPECT_FLOAT_EQ(spacing->demandedAngle, 360.f / float(5 - lost));
        if (lost < 4) // the last one may be left while it is closing a gap, and then keeps its speed
            EXPECT_FLOAT_EQ(std::abs(spacing->storedSpeed), 0.4f + 0.1f * float(lost));
        masks.at(0)->GetComponent<DamageableObjectEnemy>()->Kill({}, fight.hero);
        fight.game.Seconds(3);
        fight.Heal();
    }
    EXPECT_TRUE(!fight.boss->Body()->isInvulnerable && !fight.Shows("Ward"));
}

TEST(WaspNest, ItKeepsAFewWaspsWithOneShooterUntilItIsEmpty) {
    WatchedFight fight(DamageSource::W01BossNest);
    const auto killWasps = [&] {
        fight.game.Seconds(1.5f); // until the last ones have landed
        // The list is gathered before the first kill, so deaths don't disturb the loop over it.
        // Entries without a body that can be damaged are passed over.
        const std::vector<Ref<SpawnCountedOnScene>> wasps = FindAll<SpawnCountedOnScene>();
        EXPECT_LE(std::ranges::count_if(wasps, [](const auto& wasp) { return wasp->isShooter; }), 1);
        for (const Ref<SpawnCountedOnScene>& wasp : wasps)
            if (const auto body = wasp->GetComponent<DamageableObjectEnemy>()) body->Kill({}, fight.hero);
    };
    while (SpawnCountedOnScene::ActiveCount() < 3) ASSERT_EQ(fight.NextAttack(), "StateShooting2");
    // With three wasps out, seven fans must pass before it sends another.
    for (int fans = 0; fans < 7; ++fans) ASSERT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(fight.NextAttack(), "StateShooting2");

    // Kills what is there before each new attack, which makes room for more until the supply runs
    // out. After that a nest without wasps must still go on with fans alone.
    for (int i = 0; i < 12; ++i) killWasps(), fight.NextAttack();
    killWasps();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(fight.NextAttack(), "StateShooting");
    EXPECT_EQ(SpawnCountedOnScene::ActiveCount(), 0);
}

TEST(WaspNest, ItsStingsHitAHeroWhoStandsOnEitherSideAndMissOneWhoRunsAtItsWarning) {
    for (const auto& [side, runs] : {std::pair{-1.f, false}, {1.f, false}, {1.f, true}}) {
        WatchedFight fight(DamageSource::W01BossNest);
        fight.hero->SetPosition({fight.boss->Position().x + 20 * side, fight.hero->Position().y});
        fight.game.Seconds(1.6f); // until it is awake
        fight.boss->Shift(1);
        fight.game.Seconds(0.25f); // a player's time to react
        // Runs towards the nest and not away from it: with the hero at its right, side is 1 and
        // the key is -1.
        if (runs) fight.game.Hold("Horizontal", -side);
        fight.game.Seconds(2.7f);
        // The flag isn't cleared in this test, so a hit at any time since the fight began counts,
        // including the first 1.6 seconds.
        EXPECT_EQ(fight.hero->playerHitOnBossLevel, !runs) << side;
    }
}
}
