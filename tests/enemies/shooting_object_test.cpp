/*
 * Places single shooters at a distance from a hero and records when and how they fire, strike,
 * turn and see. The fixture takes the chance out of their reaction time, and its watch runs the
 * game frame by frame while it drains the firearm's list of projectiles into plain records of time
 * and velocity. Distances are signed: positive puts the shooter to the right of the hero, negative
 * to the left. Tests about shots keep the hero invulnerable so that hits don't disturb them, while
 * tests about harm wait for his health to fall below its maximum.
 */
#include "enemies/shooters/shooting_object.h"

#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "engine/time.h"
#include "fight_test.h"
#include "world/world.h"

namespace {
class ShootingObjectTest : public FightTest {
protected:
    struct Shot {
        // Seconds since the watch began, taken at the start of the frame in which the shot
        // appeared, so it is exact to one frame.
        float time;
        Vec2 velocity;
    };

    Ref<ShootingObject> PutShooter(const char* name, float ahead) {
        World::FindInstance()->levelTimer = 10;
        const Ref<DamageableObjectEnemy> enemy = PutAhead(name, ahead);
        enemy->isIsEliteDefined = true;
        enemy->GetComponent<ShootingObject>()->randomReactionTime = 0;
        return enemy->GetComponent<ShootingObject>();
    }
    // Empties the list in every frame, so a shot is recorded once and a later watch begins without
    // the shots of an earlier one. Health is filled up before each frame to keep the hero alive
    // through long watches.
    std::vector<Shot> Watch(const Ref<ShootingObject>& shooter, float seconds, float frame = GameBench::kFrame) {
        std::vector<Shot> shots;
        for (float time = 0; time < seconds; time += frame) {
            hero->playerData.Health = hero->playerData.MaxHealth;
            Engine::Frame(frame);
            // Read after the frame has run, because a shooter that was just put there may not have
            // its firearm before.
            for (const Ref<Body>& shot : std::exchange(shooter->firearm->projectilesList, {}))
                shots.push_back({time, shot->velocity});
        }
        return shots;
    }
    // Heights count from the hero's position, so a bottom above 0 leaves a gap below. From 1.5 to
    // 10 the box is 8.5 high with its middle at 5.75.
    Ref<SceneObject> PutWall(float ahead, float bottom, float top) const {
        const Ref<SceneObject> wall = SceneObject::Make("Wall");
        wall->SetPosition(hero->Position() + Vec3(ahead, (bottom + top) / 2));
        wall->AddComponent<BoxCollider>()->size = {1, top - bottom};
        return wall;
    }
};

TEST_F(ShootingObjectTest, BothSkeletonsHitAHeroWhoStandsStillAndAimAlikeFromBothSides) {
    for (auto [name, source] :
         {std::pair{"W01_Skeleton_01", DamageSource::Skeleton01}, {"W01_Skeleton_03", DamageSource::Skeleton03}}) {
        std::vector<Vec2> ways;
        for (float side : {1.f, -1.f}) {
            hero->invulnerabilityTime = 100;
            const Ref<ShootingObject> shooter = PutShooter(name, 12 * side);
            const std::vector<Shot> shots = Watch(shooter, 5);
            ASSERT_FALSE(shots.empty()) << name;
            EXPECT_EQ(shooter->GetComponent<FlippableObject>()->facingRight, side < 0);
            // Multiplying x by the side mirrors the shots of the left shooter onto those of the
            // right one. Both then have to fly towards negative x and can be compared directly.
            ways.push_back(shots.back().velocity * Vec2(side, 1));

            // Noted before the hero can be hurt, since a hit may move him, and the second side
            // must find him at the same place as the first.
            const Vec3 place = hero->Position();
            hero->invulnerabilityTime = 0;
            EXPECT_TRUE(game.Until([&] { return hero->playerData.Health < hero->playerData.MaxHealth; }, 5));
            EXPECT_EQ(hero->lastReceivedDamageInfo.source, source);
            hero->invulnerabilityTime = 100;
            DestroyNow(shooter->Object());
            game.Seconds(1);
            Stand(place);
        }
        EXPECT_LT(ways[0].x, 0);
        EXPECT_LT((ways[0] - ways[1]).Length(), 0.2f) << name;
    }
}

TEST_F(ShootingObjectTest, ASeriesKeepsItsRhythmAtAnyFrameRate) {
    hero->invulnerabilityTime = 1000;
    for (int framesPerSecond : {30, 60, 240}) {
        const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_03", 12);
        const float frame = 1 / float(framesPerSecond);
        const std::vector<Shot> shots = Watch(shooter, 8, frame);
        ASSERT_GE(shots.size(), 4u);
        // Times after the first shot: a series has three shots 0.2 seconds apart, and the next
        // series begins 2.3 seconds after the third, divided by the danger factor. With a factor
        // of 1 the fourth shot comes at 2.7.
        const float expected[] = {0.2f, 0.4f, 0.4f + 2.3f / GameMaster::EnemiesGlobalDangerFactor};
        // A shot can only appear with a frame, which shifts each time by up to one frame, 0.033
        // seconds at 30 a second. The error must not grow along the series.
        for (size_t i = 0; i < 3; ++i) EXPECT_NEAR(shots[i + 1].time - shots[0].time, expected[i], frame * 1.1f);
        DestroyNow(shooter->Object());
    }
}

TEST_F(ShootingObjectTest, WhoHidesGetsTheShotThatWasOwedAndNoOther) {
    hero->invulnerabilityTime = 1000;
    const Ref<SceneObject> wall = PutWall(6, 0, 8);
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_01", 12);
    EXPECT_TRUE(Watch(shooter, 5).empty());
    wall->SetActive(false);
    // Two frames of clear sight are enough for the shooter to notice the hero but not to fire. The
    // one shot owed for it must still come after the wall is back, and then none for the rest of
    // the eight seconds.
    game.Frames(2);
    EXPECT_TRUE(shooter->SeePlayer());
    wall->SetActive(true);
    EXPECT_EQ(Watch(shooter, 8).size(), 1u);
}

TEST_F(ShootingObjectTest, ADiscIsBowledUnderWhatHangsLow) {
    // The barrier hangs between the two and leaves 1.5 units open above the level of the hero's
    // position.
    PutWall(5, 1.5f, 10);
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_Elite_02", 9);
    EXPECT_TRUE(game.Until([&] { return shooter->anim->IsIn("ShootLow"); }, 6));
    EXPECT_TRUE(game.Until([&] { return hero->playerData.Health < hero->playerData.MaxHealth; }, 3));
}

TEST_F(ShootingObjectTest, WhoLeapsOverAShieldBearerHasASecondAtItsBack) {
    hero->invulnerabilityTime = 1000;
    const Ref<ShootingObject> bearer = PutShooter("W01_Skeleton_Elite_01", 8);
    const Ref<FlippableObject> body = bearer->GetComponent<FlippableObject>();
    Watch(bearer, 4);
    // Waits for a pause between attacks, so that an attack already under way can't fire during the
    // leap.
    ASSERT_TRUE(game.Until([&] { return bearer->anim->IsIn("Idle"); }, 3));
    bearer->firearm->projectilesList.clear(); // it shot those before the leap
    // The bearer stood 8 units to the right, and after 14 units the hero is 6 beyond it. It may
    // neither shoot nor turn for 0.6 seconds but must face him within one more.
    Stand(hero->Position() + Vec3(14, 0));
    EXPECT_TRUE(Watch(bearer, 0.6f).empty());
    EXPECT_FALSE(body->facingRight);
    EXPECT_TRUE(game.Until([&] { return body->facingRight; }, 1));
}

TEST_F(ShootingObjectTest, ABileBellKeepsItsBeatAlsoWhenItSeesNobody) {
    hero->invulnerabilityTime = 1000;
    PutWall(5, 0, 20);
    const Ref<ShootingObject> bell = PutShooter("W03_Drone_02", 8);
    // Keeps the bell from flying to a place where the wall no longer blocks its sight.
    bell->GetComponent<FlyingObject>()->SetEnabled(false);
    std::vector<float> beats;
    for (const Shot& shot : Watch(bell, 10))
        if (beats.empty() || shot.time > beats.back()) beats.push_back(shot.time);
    ASSERT_GE(beats.size(), 3u);
    for (size_t i = 1; i < beats.size(); ++i) EXPECT_NEAR(beats[i] - beats[i - 1], bell->timeToFire, 0.1f);
}

TEST_F(ShootingObjectTest, ASlitTooNarrowForAShotHidesAndSoDoesCamouflage) {
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_03", 12);
    game.Frames(3);
    EXPECT_TRUE(shooter->SeePlayer());
    Item(Modifier::Camouflage) = 100;
    game.Frames(2);
    EXPECT_FALSE(shooter->SeePlayer());
    // Camouflage goes off first, so that the last check depends on the walls alone.
    Item(Modifier::Camouflage) = 0;
    // The two walls leave a slit of 0.3 units around height 1.5. A thin line of sight could pass
    // through it, so seeing must take the width of a shot into account.
    PutWall(9, 0, 1.35f);
    PutWall(9, 1.65f, 8);
    game.Frames(2);
    EXPECT_FALSE(shooter->SeePlayer());
}

TEST_F(ShootingObjectTest, HitsPutAShotOffAndPoisonHalvesTheRate) {
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_01", 12);
    game.Frames(3);
    const Ref<DamageableObjectEnemy> enemy = shooter->GetComponent<DamageableObjectEnemy>();
    const float left = shooter->timeToFireNow, interval = shooter->timeToFire;
    // No frame runs between reading the timer and comparing it, so the whole difference comes from
    // the hit: two fifths of the health cost four delays.
    enemy->Hit(enemy->initialHealth * 2 / 5, {}, {}, enemy->Position(), hero, 0);
    EXPECT_NEAR(shooter->timeToFireNow - left, 4 * shooter->shootDelayOnDamage, 0.01f);
    // Each state is reported twice to show that a repeated report changes nothing. Doubling again
    // on the second would give four times the interval.
    for (bool isPoisoned : {true, true, false, false}) {
        shooter->OnChangeIsPoison(isPoisoned);
        EXPECT_FLOAT_EQ(shooter->timeToFire, interval * (isPoisoned ? 2 : 1));
    }
}

TEST_F(ShootingObjectTest, WhoComesNearIsClawedOrBreathedOnInsteadOfShot) {
    for (auto [name, ahead] : {std::pair{"W01_Skeleton_01", 2.5f}, {"W01_Skeleton_03", -3.5f}}) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        const Ref<ShootingObject> shooter = PutShooter(name, ahead);
        EXPECT_TRUE(game.Until([&] { return hero->playerData.Health < hero->playerData.MaxHealth; }, 3)) << name;
        // Nothing in this test empties the list, so a shot fired before the hero was hurt would be
        // expected to show up here.
        EXPECT_TRUE(shooter->firearm->projectilesList.empty()) << name;
        DestroyNow(shooter->Object());
        game.Seconds(2);
    }
}

TEST_F(ShootingObjectTest, ThePitcherSwellsBeforeItsSporesHurt) {
    // The plant has an animator of its own on the child "Gun", apart from that of the skeleton
    // that carries it.
    const Ref<Animator> plant =
        PutShooter("W01_Skeleton_03", 3.5f)->Object().FindChild("Gun")->GetComponent<Animator>();
    float swollen = 0;
    ASSERT_TRUE(game.Until([&] {
        // Adds up the frames spent swelling until the hero is hurt. The warning has to last more
        // than 0.4 seconds, about 24 frames, and be over when the harm comes.
        if (plant->IsIn("Swells")) swollen += GameBench::kFrame;
        return hero->playerData.Health < hero->playerData.MaxHealth;
    }));
    EXPECT_GT(swollen, 0.4f);
    EXPECT_FALSE(plant->IsIn("Swells"));
}

TEST_F(ShootingObjectTest, EachStrikeHurtsInItsMiddleAndNotWhileTheArmIsRaised) {
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_01", 2.5f);
    const Vec3 place = hero->Position();
    for (int strike = 0; strike < 3; ++strike) {
        hero->playerData.Health = hero->playerData.MaxHealth;
        ASSERT_TRUE(game.Until([&] {
            // Put back in every frame, because a strike may push the hero out of reach, and freed
            // of both protections, which would otherwise swallow the next strike.
            hero->SetPosition(place);
            hero->invulnerabilityTime = hero->skillInvulnerabilityTime = 0;
            return hero->playerData.Health < hero->playerData.MaxHealth;
        }));
        EXPECT_TRUE(shooter->anim->IsIn("AttackClose"));
        // The wait ends with the frame that hurts, so the state's time then is the moment of the
        // harm within the strike. Three rounds show that it stays the same when strikes follow
        // each other.
        EXPECT_NEAR(shooter->anim->StateTime(), 0.53f, 0.05f) << strike;
    }
}

TEST_F(ShootingObjectTest, TheRingOfAShotThatIsHeldBackStaysShut) {
    hero->invulnerabilityTime = 1000;
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_03", 4);
    // At 4 units this skeleton holds its fire for the whole watch, though the same kind shoots at
    // 12. The marker must not stay open for a shot that doesn't come.
    EXPECT_TRUE(Watch(shooter, 8).empty());
    EXPECT_EQ(shooter->shootMarker->LocalScale().x, 0);
}

TEST_F(ShootingObjectTest, ASlowOneTurnsRoundAfterHalfASecondAndLaterAfterAWholeOne) {
    hero->invulnerabilityTime = 1000;
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_03", -10);
    const Ref<FlippableObject> body = shooter->GetComponent<FlippableObject>();
    shooter->hasDelay = true;
    // The order matters, as the first turn has the shorter delay and the later one the longer.
    // Each is checked a tenth of a second before and after its time, so at 0.4 and 0.6 and then at
    // 0.9 and 1.1.
    for (float delay : {0.5f, 1.f}) {
        body->SetFacingRight(false);
        game.Seconds(delay - 0.1f);
        EXPECT_FALSE(body->facingRight) << delay;
        game.Seconds(0.2f);
        EXPECT_TRUE(body->facingRight) << delay;
    }
}

TEST_F(ShootingObjectTest, AFriendInTheWayIsNoCover) {
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(2);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players.at(1);
    // Places the second hero on the line between the first and the shooter, which stands 12 units
    // away.
    other->SetPosition(hero->Position() + Vec3(3, 0));
    game.Seconds(0.5f);
    // Eight shooters make it unlikely that the farther hero, who has the friend in front of him,
    // is never the one chosen.
    for (int i = 0; i < 8; ++i) { // each chooses its hero by chance
        const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_03", 12);
        ASSERT_TRUE(game.Until([&] { return bool(shooter->firearm); }));
        EXPECT_TRUE(shooter->SeePlayer());
        DestroyNow(shooter->Object());
    }
}

TEST_F(ShootingObjectTest, TheHeadLooksUpAtAHeroAboveOnWhicheverSide) {
    for (bool facingRight : {false, true})
        for (float ahead : {-5.f, 5.f}) {
            const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_01", ahead);
            const Ref<SceneObject> head = shooter->enemyHead;
            shooter->GetComponent<FlippableObject>()->SetFacingRight(facingRight);
            // Moves the whole shooter by the distance that its head lacks, so that the head itself
            // ends 5 units below and 5 beside the hero's centre. That is a slope of 45 degrees, of
            // which the head takes half. The sign follows the facing and not the side on which the
            // hero is.
            shooter->SetPosition(shooter->Position() + hero->playerCenter->Position() + Vec3(ahead, -5) -
                                 head->Position());
            ShootingObject::HeadRotation(head, hero->playerCenter);
            EXPECT_NEAR(head->WorldRotation().Signed(), facingRight ? 22.5f : -22.5f, 2) << ahead;
            DestroyNow(shooter->Object());
        }
}

TEST_F(ShootingObjectTest, AFightGoesOnWhenItsRoomWakesAndEndsQuietlyWithTheLastHero) {
    hero->invulnerabilityTime = 1000;
    const Ref<ShootingObject> shooter = PutShooter("W01_Skeleton_01", 12);
    ASSERT_TRUE(game.Until([&] { return shooter->anim && shooter->anim->IsIn("Shoot"); }));
    // Switched off in the middle of a shot. After waking, the shooter must fire again and not wait
    // for the end of the attack that was cut off.
    shooter->Object().SetActive(false);
    game.Seconds(1);
    shooter->Object().SetActive(true);
    EXPECT_FALSE(Watch(shooter, 4).empty());
    hero->PlatformerCharacterKillPlayer({});
    // No check follows: the two seconds only have to pass without an error while the shooter has
    // no living hero left to aim at.
    game.Seconds(2);
}
}
