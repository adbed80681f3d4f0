/*
 * Checks what the ordinary shooting enemies have in common: whom they notice, how they aim, when
 * they fire and what interrupts them. Each enemy is put at an offset from the hero, and ShotsOf
 * then plays the game on and returns the time, place and direction of each shot, counted from the
 * start of that call. Many tests run a table of cases, or the same scene on both sides, and remove
 * the enemy at the end of a round so that it does not disturb the next. Timings are compared with
 * a tolerance, as shots can only fall on whole frames.
 */
#include "enemies/parts/flippable_object.h"
#include "engine/objects/type_name.h"
#include "engine/render/sprite_renderer.h"
#include "machine_test.h"

namespace {
using ShootingMachineTest = MachineTest;
constexpr const char *kSoldier = "W02_Soldier_01", *kRocketSoldier = "W02_RocketSoldier_01", *kSpitter = "W03_Alien_01",
                     *kPiper = "W03_Alien_02", *kTurret = "W02_WallTurret_Right";
constexpr const char* kWalkers[] = {kSoldier, kRocketSoldier, kSpitter, kPiper};

TEST(AimingTest, AGunStopsAtItsLimitsOnBothSides) {
    struct Case {
        Vec2 ahead;
        float turn;
    };
    // Upward turns are negative, with limits of 60 up and 30 down. Straight up would need -90 and
    // is cut to -60. For the other side both the direction and the facing are mirrored, and the
    // turn must come out the same.
    for (const Case& c : {Case{{1, 0}, 0}, {{1, 1}, -45}, {{0, 1}, -60}, {{-1, 1}, -60}, {{1, -1}, 30}, {{-1, -1}, 30}})
        for (const float side : {1.f, -1.f})
            EXPECT_NEAR(Aiming::TurnAlong({c.ahead.x * side, c.ahead.y}, side > 0, 60, 30).Signed(), c.turn, 0.01f);
}

TEST_F(ShootingMachineTest, StatesHaveThePlacesByWhichDevicesNameThem) {
    const std::string plain = "Initial IdleSeeing IdleNotSeeing Shooting CloseAttack ";
    for (const auto& [name, expected] : {std::pair{kSoldier, plain},
                                         {kPiper, plain + "Shooting "},
                                         {kTurret, "Initial " + plain + "Shooting IdleNotSeeing "}}) {
        const auto machine = Put(name, {20, 0});
        game.Frames(1);
        std::string names;
        // Each state fills two neighbouring places in the list, so the loop goes by twos and
        // compares each pair. Devices name a state by its place, so a new state must not shift the
        // ones before it.
        for (size_t i = 0; i < machine->GetStates().size(); i += 2) {
            const auto* state = machine->GetStates()[i];
            EXPECT_EQ(state, machine->GetStates().at(i + 1));
            const std::string type = TypeName(typeid(*state));
            // Keeps what follows the last "State" in the type name, five letters long:
            // StateIdleSeeing becomes IdleSeeing.
            names += type.substr(type.rfind("State") + 5) + " ";
        }
        EXPECT_EQ(names, expected);
    }
}

TEST_F(ShootingMachineTest, RightAndLeftFacingEnemiesAimAlikeAndAtTheHero) {
    for (const char* name : kWalkers)
        for (const float height : {0.f, 2.f, -1.f}) {
            SCOPED_TRACE(Join(name, " at ", height));
            Vec2 directions[2];
            float heads[2];
            for (const int side : {0, 1}) {
                const auto machine = Put(name, {side ? -11.f : 11.f, height});
                const std::vector<Shot> shots = ShotsOf(machine, 1.8f);
                ASSERT_FALSE(shots.empty());
                EXPECT_EQ(machine->flippableObject->facingRight, side == 1);
                // The direction has length 1, so its cross product with the way to the hero is the
                // distance by which the line of fire passes him. A level shot at a hero 10 away
                // and 1 higher would give 1 and fail. A shot straight away from him would give 0,
                // which is why the dot product is checked too.
                const Vec2 toHero = Vec2(hero->playerCenter->Position()) - shots[0].from;
                EXPECT_LT(std::abs(shots[0].direction.Cross(toHero)), 0.5f) << "it would miss by so much";
                EXPECT_GT(shots[0].direction.Dot(toHero), 0);
                directions[side] = shots[0].direction;
                heads[side] = machine->enemyHead->WorldRotation().Signed();
                Remove(machine);
            }
            EXPECT_NEAR(directions[0].x, -directions[1].x, 0.01f);
            EXPECT_NEAR(directions[0].y, directions[1].y, 0.015f);
            EXPECT_NEAR(heads[0], -heads[1], 0.5f);
        }
}

TEST_F(ShootingMachineTest, WhoeverOfTwoHeroesComesNearIsNoticed) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    const Vec3 ahead = hero->Position(), behind = ahead - Vec3(22, 0);
    for (const auto& [near, far] : {std::pair{hero, second}, {second, hero}}) {
        const auto machine = Put(kSoldier, {8, 0});
        EXPECT_TRUE(game.Until(
            [&] {
                // Both heroes are put back at each check, so that neither drifts from his place
                // while the machine makes up its mind. The near one is 8 units away and the far
                // one 30.
                near->SetPosition(ahead);
                far->SetPosition(behind);
                return machine->SeePlayer() && machine->player == near;
            },
            1));
        Remove(machine);
    }
}

TEST_F(ShootingMachineTest, WhoStandsBetweenTwoHeroesWithoutSeeingThemDoesNotShake) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    const Vec3 left = hero->Position();
    // The walls at 4 and 12 hide the heroes, at 0 and 16, from an enemy at 7.5. Its distances to
    // them are almost equal, which is where a choice could flip from frame to frame.
    for (const float place : {4.f, 12.f}) {
        const Ref<SceneObject> wall = SceneObject::Make("Wall");
        wall->SetPosition(left + Vec3(place, 0));
        wall->AddComponent<BoxCollider>()->size = {1, 40};
    }
    for (const char* name : {kSoldier, kRocketSoldier, kSpitter, kPiper, "W04_Demon_02"}) {
        const auto machine = Put(name, {7.5f, 0});
        game.Frames(1);
        int turns = 0;
        // Used as a loop: the condition returns false each time, so the full second is played. The
        // captured facedRight keeps the last direction between calls, and the exchange stores the
        // new one while comparing it with the old.
        game.Until(
            [&, facedRight = machine->flippableObject->facingRight]() mutable {
                hero->SetPosition(left);
                second->SetPosition(left + Vec3(16, 0));
                const bool facesRight = machine->flippableObject->facingRight;
                turns += std::exchange(facedRight, facesRight) != facesRight;
                return false;
            },
            1);
        EXPECT_FALSE(machine->SeePlayer());
        EXPECT_LE(turns, 1) << name;
        Remove(machine);
    }
}

TEST_F(ShootingMachineTest, AHeadLooksUpAndDownAsFarOnBothSides) {
    const Ref<SceneObject> head = SceneObject::Make("Head");
    for (const float side : {1.f, -1.f})
        for (const auto& [rise, turn] : {std::pair{1.f, 22.5f}, {9.f, 30.f}, {-1.f, -10.f}, {0.f, 0.f}}) {
            Aiming::TurnHead(*head, 0, {side, rise}, 30, 10);
            EXPECT_NEAR(head->WorldRotation().Signed(), side * turn, 0.01f);
        }
}

TEST_F(ShootingMachineTest, TheFrameRateDoesNotMatter) {
    for (const char* name : {kSoldier, kPiper}) {
        std::vector<Shot> usual;
        // The rate of 60 has to come first, because its shots are the standard for the other two.
        for (const int rate : {60, 30, 240}) {
            SCOPED_TRACE(Join(name, " at ", rate));
            const Vec3 start = hero->Position();
            const auto machine = Put(name, {12, 5});
            std::vector<Shot> shots = ShotsOf(machine, 1.3f, rate);
            hero->SetPosition(start + Vec3(6, 0)); // the piper's aim has to follow
            // ShotsOf counts from zero again in its second call, so the 1.3 seconds already played
            // are added.
            for (const Shot& shot : ShotsOf(machine, 1.35f, rate))
                shots.push_back({shot.time + 1.3f, shot.from, shot.direction});
            if (rate == 60) usual = shots;
            ASSERT_EQ(shots.size(), usual.size());
            ASSERT_GE(shots.size(), 3u);
            for (size_t i = 0; i < shots.size(); ++i) {
                EXPECT_NEAR(shots[i].time, usual[i].time, 0.13f);
                EXPECT_LT((shots[i].direction - usual[i].direction).Length(), 0.06f);
            }
            Remove(machine);
            Stand(start);
        }
    }
}

TEST_F(ShootingMachineTest, TheWaitBetweenShotsDependsOnWhatBefellIt) {
    struct Case {
        const char* what;
        bool isElite, isPoisoned, isFrozen;
        float challenge, wait;
    };
    // Poison, being an elite and a challenge of 50 each halve the wait of two seconds. Frost
    // doubles it, which brings a frozen elite back to two.
    for (const Case& c : {Case{"plain", false, false, false, 0, 2},
                          {"poisoned", false, true, false, 0, 1},
                          {"elite", true, false, false, 0, 1},
                          {"frozen elite", true, false, true, 0, 2},
                          {"challenge", false, false, false, 50, 1}}) {
        Item(Modifier::StreamBonusChallengeFasterEnemies) = c.challenge;
        const auto machine = Put(kSpitter, {10, 0});
        // Multiplied by the factor so that the plain wait comes out at two seconds whatever the
        // factor is. The first reaction and the wind-up are made tiny below, so the gap between
        // two shots is the wait alone.
        machine->timeToFire = 2 * GameMaster::EnemiesGlobalDangerFactor;
        machine->reactionTimeFirst = machine->firearm->shootDelay = 0.01f;
        Damage(machine)->isElite = c.isElite;
        game.Frames(2);
        machine->OnChangeIsPoison(c.isPoisoned);
        machine->OnChangeIsFrozen(c.isFrozen);
        // The same news comes twice on purpose and may count only once; counted twice, the frozen
        // elite would wait four seconds.
        machine->OnChangeIsFrozen(c.isFrozen);
        const std::vector<Shot> shots = ShotsOf(machine, 2.5f);
        ASSERT_GE(shots.size(), 2u) << c.what;
        EXPECT_NEAR(shots[1].time - shots[0].time, c.wait, 0.08f) << c.what;
        EXPECT_EQ(machine->firearm->isElite, c.isElite);
        Remove(machine);
    }
}

TEST_F(ShootingMachineTest, AHitPutsTheShotOffButNeverBeyondTheWholeWait) {
    float times[3];
    // Three runs: no hit, one hit of 20, and four hits of 20.
    const int damages[] = {0, 20, 20}, hits[] = {0, 1, 4};
    for (int i = 0; i < 3; ++i) {
        const auto machine = Put(kSpitter, {10, 0}); // a fifth of its health counts as two hits
        machine->delayOnDamage = 0.2f;
        ASSERT_EQ(ShotsOf(machine, 2).size(), 1u); // and has waited about 0.85 s since
        for (int hit = 0; hit < hits[i]; ++hit) Hit(machine, damages[i]);
        times[i] = ShotsOf(machine, 3.2f).at(0).time;
        if (i == 2) {
            // One hit costs two delays of 0.2 seconds, so four would cost 1.6. The enemy has
            // waited only about 0.85 by then, so the wait is merely set back to its start and the
            // shot comes after one full wait and the wind-up.
            EXPECT_NEAR(times[i], machine->TimeToFire() + machine->firearm->shootDelay, 0.08f);
        }
        Remove(machine);
    }
    EXPECT_NEAR(times[1] - times[0], 0.4f, 0.04f);
}

TEST_F(ShootingMachineTest, ItSeesWhoIsNearAndNeitherCoveredNorCamouflaged) {
    struct Case {
        float distance, wallHeight, camouflage;
        bool isSeen;
    };
    // Sight ends at 19 units. A camouflage of 50 halves that to 9.5, so 9 is seen and 10 is not,
    // and 100 hides the hero even at 2.5, where a blow would otherwise be due.
    for (const Case& c : {Case{18.9f, 0, 0, true},
                          {19.1f, 0, 0, false},
                          {10, 6, 0, false},
                          {10, 2, 0, true},
                          {9, 0, 50, true},
                          {10, 0, 50, false},
                          {2.5f, 0, 100, false}}) {
        SCOPED_TRACE(Join(c.distance, " ", c.wallHeight, " ", c.camouflage));
        Item(Modifier::Camouflage) = c.camouflage;
        const Ref<SceneObject> wall = SceneObject::Make("Wall");
        wall->SetPosition(hero->Position() + Vec3(5, 0));
        // The block is centred at foot height, so half of it lies below the floor and the doubled
        // size makes it stand as tall as the case says. Without a height there is no collider and
        // nothing blocks the view.
        if (c.wallHeight > 0) wall->AddComponent<BoxCollider>()->size = {1, 2 * c.wallHeight};
        const auto machine = Put(kSoldier, {c.distance, 0});
        game.Frames(3);
        EXPECT_EQ(machine->SeePlayer(), c.isSeen);
        EXPECT_FALSE(machine->PlayerInCloseRange());
        Remove(machine);
        DestroyNow(wall);
    }
}

TEST_F(ShootingMachineTest, ItFinishesItsBurstAtAHeroWhoIsGoneAndWarnsBeforeTheNext) {
    const auto machine = Put(kSoldier, {10, 0});
    ASSERT_TRUE(game.Until([&] { return machine->firearm->shoot; }));
    // The hero vanishes after the burst has begun. All three shots still come, and no second burst
    // follows in the three seconds.
    Item(Modifier::Camouflage) = 100;
    EXPECT_EQ(ShotsOf(machine, 3).size(), 3u);
    const Ref<SceneObject> glint = machine->glint;
    EXPECT_FALSE(glint->IsActive());
    Item(Modifier::Camouflage) = 0;
    // Once he is visible again the glint has to show for the whole reaction time before a shot
    // falls.
    EXPECT_TRUE(ShotsOf(machine, machine->reactionTime).empty());
    EXPECT_TRUE(glint->IsActive());
    EXPECT_EQ(ShotsOf(machine, 1).size(), 3u);

    ASSERT_TRUE(game.Until([&] { return machine->firearm->shoot; }));
    // Frost, unlike a vanished hero, does cut the burst short and puts out the glint at once.
    // Firing resumes only after it has worn off.
    Damage(machine)->SetIsFrozen(true, 1);
    EXPECT_FALSE(glint->IsActive());
    EXPECT_TRUE(ShotsOf(machine, 0.9f).empty());
    EXPECT_FALSE(ShotsOf(machine, 3).empty());
}

TEST_F(ShootingMachineTest, ABlowLandsOnceHalfWayThroughAndIsBegunAnewWhenCutShort) {
    const auto machine = Put(kSoldier, {2.5f, 0});
    machine->closeAttackTime = 0.02f;
    machine->closeAttackFeedbackModifier = 0;
    const int health = Health();
    const auto isSwinging = [&] { return machine->animator->IsIn("AttackClose"); };
    ASSERT_TRUE(game.Until(isSwinging));
    // The stun comes in mid-swing, before the damage is due. The cut-off blow must not land later
    // on; a new one has to be begun.
    Damage(machine)->Stun(true, 1);
    game.Seconds(1);
    EXPECT_EQ(Health(), health);

    ASSERT_TRUE(game.Until([&] { return Health() < health; }, 1));
    EXPECT_NEAR(machine->animator->StateTime(), 0.53f, 0.04f);
    EXPECT_EQ(hero->lastReceivedDamageInfo.source, DamageSource::W02Soldier01);
    const int wounded = Health();
    // The comma clears the hero's protection after damage at each check, so that a second hit from
    // the same swing would really cost health and be noticed.
    ASSERT_TRUE(game.Until([&] { return hero->damageTimeAvoidance = 0, !isSwinging(); }, 1));
    EXPECT_EQ(Health(), wounded);
}

TEST_F(ShootingMachineTest, ASeriesIsEvenlySpacedAndDoesNotTurnRound) {
    const auto piper = Put(kPiper, {8, 0});
    ASSERT_TRUE(game.Until([&] { return piper->StateName() == "StateShooting"; }));
    game.Frames(1);
    // The hero jumps from 8 units in front of the piper to 6 behind it. The series under way must
    // go on to the left, and only afterwards may the piper turn.
    hero->SetPosition(hero->Position() + Vec3(14, 0));
    const std::vector<Shot> shots = ShotsOf(piper, 1.8f);
    ASSERT_EQ(shots.size(), 9u);
    for (size_t i = 0; i < shots.size(); ++i) {
        // Shot number i + 1 is due after that many steps of 0.14 seconds, shortened by the factor;
        // with a factor of 1 the third comes at 0.42.
        EXPECT_NEAR(shots[i].time, float(i + 1) * 0.14f / GameMaster::EnemiesGlobalDangerFactor, 0.06f);
        EXPECT_LT(shots[i].direction.x, 0);
    }
    game.Seconds(0.3f);
    EXPECT_TRUE(piper->flippableObject->facingRight);
}

TEST_F(ShootingMachineTest, ARoomLeftInMidFightGoesOnSoundly) {
    hero->isInvulnerable = true;
    struct Case {
        const char* name;
        Vec2 place;
    };
    for (const Case& c : {Case{kSoldier, {10, 0}}, {kPiper, {-10, 0}}, {kTurret, {9, 2}}})
        for (const float when : {0.6f, 1.2f, 1.7f}) { // as it comes out or takes aim, winds up, shoots
            SCOPED_TRACE(Join(c.name, " after ", when));
            const auto machine = Put(c.name, c.place);
            Scene& room = machine->Object().GetScene();
            // Called only to pass the time without shots hitting the hero; its result is not
            // needed.
            ShotsOf(machine, when);
            // Switching the room off and on, with one frame between, cuts the enemy off at
            // whatever it was doing. It must not stay stuck there: it has to fire again within
            // four seconds, with its collider enabled.
            room.SetRootsActive(false);
            Engine::Frame(0.02f);
            room.SetRootsActive(true);
            Stand(At("SpawnPoint_01"));
            EXPECT_FALSE(ShotsOf(machine, 4, 30).empty());
            EXPECT_TRUE(machine->GetComponent<Collider>()->IsEnabled());
            Remove(machine);
        }
}

TEST_F(ShootingMachineTest, ItTurnsToTheOtherHeroAndRestsWhenTheLastIsDead) {
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players.at(1);
    const Ref<ShootingStateMachine> machines[] = {Put(kSoldier, {10, 0}), Put(kSpitter, {-2.5f, 0}),
                                                  Put(kPiper, {-12, 0}), Put(kTurret, {14, 2})};
    hero->isInvulnerable = other->isInvulnerable = true;
    game.Seconds(1.2f);
    // Kills him directly, in spite of his invulnerability, which only keeps the enemies from
    // deciding the outcome. Within two frames the machines must have chosen the other hero.
    hero->PlatformerCharacterKillPlayer({});
    game.Frames(2);
    for (const auto& machine : machines) EXPECT_EQ(machine->player, other);

    other->PlatformerCharacterKillPlayer({});
    // Put down when nobody is alive any more, so it has to cope with that from its first frame.
    const auto late = Put(kRocketSoldier, {6, 0});
    game.Seconds(3);
    for (const auto& machine : {machines[0], machines[1], machines[2], machines[3], late})
        EXPECT_FALSE(machine->SeePlayer() || machine->PlayerInCloseRange()) << machine->Name();
}

TEST_F(ShootingMachineTest, WhoIsKilledWhileWindingUpDoesNotShoot) {
    const auto machine = Put(kRocketSoldier, {10, 0});
    // Keeps the dead soldier in the scene for longer than the five seconds that are watched, so
    // that a late shot would be seen.
    Damage(machine)->destructionDelay = 10;
    ASSERT_TRUE(game.Until([&] { return machine->firearm->shoot; }));
    const Ref<Firearm> gun = machine->firearm;
    Hit(machine, 1000);
    EXPECT_FALSE(game.Until([&] { return gun && gun->didFireLastFrame; }, 5));
}

TEST_F(ShootingMachineTest, ARocketHurtsUnlessItIsShotDown) {
    for (const bool shoots : {true, false}) {
        const int health = Health();
        const auto machine = Put(kRocketSoldier, {16, 0});
        ASSERT_TRUE(game.Until([&] { return machine->firearm->didFireLastFrame; }));
        const Ref<SceneObject> rocket = machine->firearm->projectilesList.at(0)->Object();
        // Without the soldier only the rocket is left to hurt the hero.
        Remove(machine);
        // The bullet starts 4 units to the left of the rocket and flies right, against its course.
        if (shoots) game.Put<Body>("RevolverBullet", Vec2(rocket->Position()) - Vec2{4, 0})->velocity = {60, 0};
        ASSERT_TRUE(game.Until([&] { return !rocket || !rocket->IsActive(); }));
        game.Seconds(0.2f);
        EXPECT_EQ(Health() < health, !shoots);
    }
}

TEST_F(ShootingMachineTest, ARocketSoldierWhoIsTouchedWarnsAndBlowsUpWhoeverStays) {
    for (const bool stays : {false, true}) {
        const int health = Health();
        const auto machine = Put(kRocketSoldier, {2, 0});
        // Keeps him from firing in the ordinary way. The Shoot trigger is then pulled by hand, and
        // he must be in Primed all the same.
        machine->canShoot = false;
        game.Seconds(0.6f);
        machine->animator->SetTrigger("Shoot");
        game.Seconds(0.1f);
        EXPECT_TRUE(machine->animator->IsIn("Primed"));
        if (!stays) hero->SetPosition(hero->Position() - Vec3(2, 0));
        // The reference turns null when he blows up. The hero who has stepped back 2 units must
        // keep his health, and the one who stayed must lose some.
        ASSERT_TRUE(game.Until([&] { return !machine; }, 1));
        EXPECT_EQ(Health() < health, stays);
    }
}

TEST_F(ShootingMachineTest, EveryKindKnowsWhatItIsAndHasATwinInPencil) {
    using enum DamageSource;
    std::vector kinds{W02Soldier01, W02RocketSoldier, W02HeavyGunner, W03Alien01, W03Alien02, W03AlienLaser};
    // Tries the first 200 values and keeps those that count as wall turrets. Together with the six
    // named above there must be 18, so a new turret changes the number below.
    for (int kind = 0; kind < 200; ++kind)
        if (DamageInfo::IsWallTurret(DamageSource(kind))) kinds.push_back(DamageSource(kind));
    ASSERT_EQ(kinds.size(), 18u);
    for (const DamageSource kind : kinds)
        for (const bool isSketch : {false, true}) {
            // Set before the template is asked for, since the setting decides which twin is
            // returned. Both twins must name the same damage source, and only the pencil one may
            // use sprites ending in "@sketch".
            World::FindInstance()->isSketchbook = isSketch;
            const Ref<SceneObject> made = Instantiate(Level::GetReplacementForIndex(kind));
            SCOPED_TRACE(made->name);
            EXPECT_EQ(made->GetComponentInChildren<DamageableObjectEnemy>()->damageInfo.source, kind);
            for (const Ref<SpriteRenderer>& picture : made->GetComponentsInChildren<SpriteRenderer>())
                EXPECT_EQ(picture->sprite->name.ends_with("@sketch"), isSketch) << picture->sprite->name;
            DestroyNow(made);
        }
}
}
