/*
 * Hits and kills enemies in a simulated game and checks what follows: pushes, flashes, numbers,
 * bars, items set off, kills counted, remains and messages. An enemy is prepared before its first
 * frames, since several of its traits are settled when it starts. Most deaths then come through an
 * ordinary hit, whose weapon and damage type decide what it sets off. Items, statistics and
 * options are shared state, so loops reset what the next case must not inherit.
 */
#include "bosses/boss_state_machine.h"
#include "combat/beams/damage_nearby_enemies.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "coop/messages/enemy_messages.h"
#include "core/settings/game_options.h"
#include "enemies/flying_object.h"
#include "engine/render/sprite_renderer.h"
#include "fight_test.h"
#include "hazards/props/explosive_barrel.h"
#include "hero/powers/super_power.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "presentation/lights/light_source.h"
#include "progression/challenge_component.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/hit_number.h"

namespace {
using Enemy = DamageableObjectEnemy;
using Type = DamageType;
using Weapon = WeaponType;

// Counts instead of throwing anything. The pointer is written through directly, so it must be set
// before the enemy dies, and the counter behind it, which belongs to the test, must outlive the
// enemy.
class CountedGibs : public CreateGibsOnDestroy {
public:
    int* thrown = nullptr;
    void OnDestroyCustom() override { ++*thrown; }
};
COMPONENT(CountedGibs)

class EnemyDamageTest : public FightTest {
protected:
    // One that does nothing.
    Ref<Enemy> Put(float ahead = 8, const std::function<void(Enemy&)>& prepare = {}) {
        const Ref<Enemy> enemy = PutAhead("GroundEnemy", ahead);
        enemy->massKnockbackModifier = 1;
        if (prepare) prepare(*enemy);
        game.Frames(6);
        return enemy;
    }
    void Hit(Enemy& enemy, int damage, Vec2 velocity, const DamageInfo& info = {}, float push = 1) const {
        enemy.Hit(damage, velocity, info, enemy.Position(), hero, push);
    }
    // Deals exactly the health that is left and gives no direction, so the death comes through an
    // ordinary hit and without a push.
    void Kill(Enemy& enemy, Weapon weapon, Type type = Type::Normal) const {
        Hit(enemy, enemy.Health, {}, {.source = DamageSource::Player, .type = type, .weaponType = weapon});
    }
    // Returns the way along x in the three frames after a hit of 1, so a negative result is a push
    // to the left.
    float PushedBy(Enemy& enemy, Vec2 velocity, float push = 1) {
        const float before = enemy.Position().x;
        Hit(enemy, 1, velocity, {}, push);
        game.Frames(3);
        return enemy.Position().x - before;
    }
};

TEST_F(EnemyDamageTest, AWalkerIsPushedAlikeToBothSides) {
    const Ref<Enemy> enemy = Put();
    for (const float side : {1.f, -1.f}) {
        // The length of the velocity gives no extra way: 40 long pushes by 0.5, and 1 long by 0.25
        // with twice the mass.
        EXPECT_NEAR(PushedBy(*enemy, {40 * side, 0}), 0.5f * side, 0.02f);
        EXPECT_NEAR(PushedBy(*enemy, {3 * side, -4}, 4), 1.04f * side, 0.02f);
    }
    EXPECT_NEAR(PushedBy(*enemy, {}), 0, 0.001f);
    enemy->massKnockbackModifier = 2;
    EXPECT_NEAR(PushedBy(*enemy, {1, 0}), 0.25f, 0.02f);
    enemy->isImmovable = true;
    EXPECT_NEAR(PushedBy(*enemy, {1, 0}), 0, 0.001f);
}

TEST_F(EnemyDamageTest, NobodyIsPushedIntoAWallOrOffALedge) {
    const Vec2 top = Vec2(hero->Position()) + Vec2(8, 6);
    // A platform 4 wide with its surface at top, and a wall against its left end. The enemy stands
    // in the middle, 2 from either end. To the right there is only the edge and he isn't moved at
    // all; to the left he goes 1.25 and stops short of the wall.
    PutBlock(top - Vec2(0, 0.5f), {4, 1});
    PutBlock(top + Vec2(-2.5f, 2), {1, 4});
    const Ref<Enemy> enemy = Put(8, [&](Enemy& it) {
        it.SetPosition(top);
        it.GetComponent<Body>()->isKinematic = true; // nothing else would stop it
    });
    EXPECT_NEAR(PushedBy(*enemy, {1, 0}, 4), 0, 0.001f);
    EXPECT_NEAR(PushedBy(*enemy, {-1, 0}, 4), -1.25f, 0.01f);
}

TEST_F(EnemyDamageTest, AFlyerKeepsPartOfTheLastPushAndIceDropsItAndNoHitHurlsItAway) {
    const Ref<Enemy> enemy = Put(8, [](Enemy& it) {
        it.GetComponent<Body>()->isKinematic = true;
        it.Object().AddComponent<FlyingObject>();
    });
    const Ref<FlyingObject> flyer = enemy->GetComponent<FlyingObject>();
    Hit(*enemy, 20, {7, 0});
    // What is left of the first push depends on the time since, so that is set by hand: 2.16
    // remain along x, while the new hit gives 5 along y.
    flyer->hitKnockback->timeSinceWasHit = 0.1f;
    Hit(*enemy, 10, {0, 7}, {.elementalType = ElementalType::Ice});
    EXPECT_NEAR(flyer->hitKnockback->externalHitVelocity.x, 2.16f, 0.001f);
    EXPECT_NEAR(flyer->hitKnockback->externalHitVelocity.y, 5, 0.001f);
    game.Frames(1);
    // The ice makes him fall by switching the flyer off and handing the body over to physics; here
    // both are back one frame later.
    EXPECT_FALSE(flyer->IsEnabled() || enemy->thisRigidbody->isKinematic);
    game.Frames(1);
    EXPECT_TRUE(flyer->IsEnabled() && enemy->thisRigidbody->isKinematic);
    flyer->hitKnockback->timeSinceWasHit = 1;
    // Ten points of damage gave 5, but ten times the whole health gives 50, the upper limit.
    Hit(*enemy, 10 * enemy->initialHealth, {7, 0});
    EXPECT_NEAR(flyer->hitKnockback->externalHitVelocity.x, 50, 0.001f);
}

TEST_F(EnemyDamageTest, WhichHitsSetOffWhichItems) {
    using enum Modifier;
    // Weapon and type count together: Electric sets off ElectricShockOnDamage with the TeslaRifle
    // but not with the Laser, and Explosion does with the Bazooka but not with the Shotgun. A
    // Turret's kill brings the dark shock, but not the electric one.
    const struct {
        Modifier item;
        Weapon weapon;
        Type type;
        bool isSetOff;
    } cases[] = {{ElectricShockOnDamage, Weapon::SMG, Type::Normal, true},
                 {ElectricShockOnDamage, Weapon::TeslaRifle, Type::Electric, true},
                 {ElectricShockOnDamage, Weapon::Bazooka, Type::Explosion, true},
                 {ElectricShockOnDamage, Weapon::Laser, Type::Electric, false},
                 {ElectricShockOnDamage, Weapon::Shotgun, Type::Explosion, false},
                 {ElectricShockOnDamage, Weapon::Melee, Type::Normal, false},
                 {ElectricShockOnDamage, Weapon::Drone, Type::Normal, false},
                 {ElectricShockOnDeath, Weapon::Laser, Type::Electric, true},
                 {ElectricShockOnDeath, Weapon::Turret, Type::Normal, false},
                 {DarkEnergyShockOnDeath, Weapon::Turret, Type::Normal, true},
                 {DarkEnergyShockOnDeath, Weapon::TeslaRifle, Type::Electric, false},
                 {EnemyExplosionChance, Weapon::Revolver, Type::Normal, true},
                 {EnemyExplosionChance, Weapon::Revolver, Type::Burning, false},
                 {EnemyExplosionChance, Weapon::Melee, Type::Normal, false},
                 {EnemyMeleeExplosion, Weapon::Melee, Type::Normal, true},
                 {EnemyStompExplosionChance, Weapon::NotSet, Type::Stomp, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(NameOf(c.item) + " " + NameOf(c.weapon) + " " + NameOf(c.type));
        const Ref<Enemy> enemy = Put(15, [](Enemy& it) { it.isSpawn = true; }); // which pays nothing, but does this
        const bool isBlast = NameOf(c.item).starts_with("Enemy");
        Item(c.item) = isBlast ? 100 : 1;
        Kill(*enemy, c.weapon, c.type);
        Item(c.item) = 0;
        const Ref<Component> made =
            isBlast ? Ref<Component>(FindFirst<Explosion>()) : Ref<Component>(FindFirst<DamageNearbyEnemies>());
        EXPECT_EQ(bool(made), c.isSetOff);
        // Otherwise the next case would find this one and take it for its own.
        if (made) made->Object().SetActive(false);
    }
}

TEST_F(EnemyDamageTest, AChainOfLightningGrowsLessLikely) {
    DamageInfo info;
    for (const int chance : {75, 60, 45, 30}) {
        const Ref<DamageNearbyEnemies> emitter = SceneObject::Make("Link")->AddComponent<DamageNearbyEnemies>();
        emitter->singleLighting = true;
        PutEnemy(5)->SetDamageNearbyEnemies(*emitter, hero, info);
        EXPECT_EQ(emitter->nextJumpProbablity, chance);
        // Each link hands its damage record on to the next, and with it the chain's past: every
        // step costs 15 of the chance. With a fresh record each link would start at 75 again.
        info = emitter->damageInfo;
    }
    EXPECT_EQ(info.type, Type::Electric);
}

TEST_F(EnemyDamageTest, KillsAreCountedByHowTheyWereDone) {
    using enum StatsNames;
    const struct {
        Weapon weapon;
        Type type;
        bool isContract;
        std::vector<StatsNames> counted;
    } cases[] = {{Weapon::SMG, Type::Normal, false, {}},
                 {Weapon::Drone, Type::Normal, false, {SuperPowerKills}},
                 {Weapon::Melee, Type::Normal, false, {MeleeKills}},
                 {Weapon::NotSet, Type::Stomp, false, {StompKills}},
                 {Weapon::NotSet, Type::Stomp, true, {StompKills, MeleeKills, ContractKills}},
                 {Weapon::SMG, Type::Normal, true, {}}};
    // All of these are checked for each case, so a kill counted in the wrong place shows too.
    // SmgKills stays at 0 even for the SMG, which isn't a quest weapon here.
    const StatsNames all[] = {SuperPowerKills, MeleeKills, StompKills, ContractKills, AirKills, SmgKills};
    for (const bool isSpawn : {false, true})
        for (const auto& c : cases) {
            const Ref<Enemy> enemy =
                Put(8, [&](Enemy& it) { it.isNinjaContractTarget = c.isContract, it.isSpawn = isSpawn; });
            for (const StatsNames stat : all) Stat(stat) = 0;
            Stat(EnemiesInRoom) = 3;
            Kill(*enemy, c.weapon, c.type);
            enemy->Kill({}, hero); // once more changes nothing
            for (const StatsNames stat : all)
                EXPECT_EQ(Stat(stat), isSpawn ? 0 : std::ranges::count(c.counted, stat)) << NameOf(stat);
            EXPECT_EQ(Stat(EnemiesInRoom), isSpawn ? 3 : 2);
        }
}

TEST_F(EnemyDamageTest, AQuestWeaponCountsItsKillsAndAShotBreaksAContract) {
    Firearm& lent = *hero->playerWeaponController->firearms.at(0);
    lent.isQuestWeapon = true;
    lent.weaponType = Weapon::Shotgun;
    const Ref<ChallengeComponent> contract = hero->Object().AddComponent<ContractKillChallengeComponent>();
    contract->chosenChallenge = &GameData::FindInstance()->challenges[Index(GameData::ChallengeType::ContractKill)];
    // This one isn't the target, so the shot leaves the contract alone; the second kill, of the
    // target, ends it. Both count for the lent Shotgun.
    Kill(*Put(), Weapon::Shotgun);
    const Ref<Enemy> target = Put(8, [](Enemy& it) { it.isNinjaContractTarget = true; });
    EXPECT_TRUE(contract);
    Kill(*target, Weapon::Shotgun);
    game.Frames(1);
    EXPECT_FALSE(contract);
    EXPECT_EQ(Stat(StatsNames::ShotgunKills), 2);
}

TEST_F(EnemyDamageTest, AFriendsShotDoesntFailTheChallengeThatForbidsShots) {
    const Ref<PlatformerCharacter2D> second = LetFriendJoin();
    const Ref<ChallengeComponent> running = hero->Object().AddComponent<ChallengeComponent>();
    running->chosenChallenge = &GameData::FindInstance()->challenges[Index(GameData::ChallengeType::GeneralMeleeKills)];
    const Ref<Enemy> enemy = Put();
    // The hero's strike gives him a share in the enemy, so the friend's shot could touch his
    // challenge and must be told from his own.
    Hit(*enemy, 1, {}, {.weaponType = Weapon::Melee});
    enemy->Hit(enemy->Health, {}, {.weaponType = Weapon::Shotgun}, enemy->Position(), second, 1);
    game.Frames(1);
    EXPECT_TRUE(running);
    Kill(*Put(), Weapon::Shotgun);
    game.Frames(1);
    EXPECT_FALSE(running);
}

TEST_F(EnemyDamageTest, TwoBossesShareTheBarOfTheHudAndWarnWhenNearlyBeaten) {
    const auto makeBoss = [](Enemy& it) {
        const Ref<BossStateMachine> machine = it.Object().AddComponent<BossStateMachine>();
        machine->isDoubleBoss = true;
        // Switched off, the machine marks him as one of a pair but plays no fight.
        machine->SetEnabled(false);
    };
    const Ref<Enemy> first = Put(8, makeBoss), second = Put(12, makeBoss);
    const Ref<HealthBar> half = first->healthBar;
    const Ref<Animator> look = half->GetComponentInParent<Animator>();
    EXPECT_FALSE(half == second->healthBar);
    Hit(*first, 79, {});
    game.Frames(1);
    EXPECT_FALSE(half->healthBarAnimator->GetBool("Warning"));
    Hit(*first, 2, {});
    game.Frames(1);
    EXPECT_TRUE(half->healthBarAnimator->GetBool("Warning"));
    Kill(*first, Weapon::SMG);
    // The common part stays visible for the second boss, while the bar of the first is free again.
    EXPECT_TRUE(look->GetBool("Visible") && !half->isInUse && second->healthBar->isInUse);
}

TEST_F(EnemyDamageTest, AHitWithoutDamageOnlyRollsABarrel) {
    const Ref<Enemy> barrel =
        Put(8, [](Enemy& it) { it.Object().AddComponent<ExplosiveBarrel>()->pushForceModifier = 3; });
    Hit(*barrel, 0, {-50, 0}, {.weaponType = Weapon::SMG});
    // The direction of the shot matters and not its speed: -50 becomes -3, by the modifier of 3.
    // Nothing is recorded as the last damage.
    EXPECT_NEAR(barrel->thisRigidbody->velocity.x, -3, 0.01f);
    EXPECT_EQ(barrel->lastDamageInfo.weaponType, Weapon::NotSet);
}

TEST_F(EnemyDamageTest, AFlashSparesMarkedBranchesAndKeepsColours) {
    Ref<SpriteRenderer> skin, shield;
    const Color red{1, 0, 0, 1};
    const Ref<Enemy> enemy = Put(8, [&](Enemy& it) {
        skin = it.Object().AddComponent<SpriteRenderer>();
        skin->color = red;
        const Ref<SceneObject> arm = SceneObject::Make("Arm", it.Object());
        shield = SceneObject::Make("Shield", arm)->AddComponent<SpriteRenderer>();
        // The mark on the arm must protect everything below it, so the shield, one level further
        // down, is what the test looks at.
        arm->AddComponent(*ClassInfo::Find("NoHitAllSpritesInHierarchy"));
    });
    const std::string own = skin->MaterialName();
    // Several hits fall within one flash. A later one must not take the flash material for the
    // enemy's own, or it would stay on at the end.
    Hit(*enemy, 1, {});
    Hit(*enemy, 1, {});
    Hit(*enemy, 1, {}, {.type = Type::Poison});
    EXPECT_EQ(skin->material->shader, Shader::Flash);
    EXPECT_EQ(shield->MaterialName(), own);
    game.Seconds(0.1f);
    EXPECT_EQ(skin->MaterialName(), own);
    EXPECT_TRUE(skin->color * skin->materialColor == red);
}

TEST_F(EnemyDamageTest, ItemsHealForKills) {
    hero->playerData.Health = 10;
    Item(Modifier::HealthRegeneration) = 3;
    Kill(*Put(), Weapon::SMG);
    Kill(*Put(), Weapon::Grenade);
    // The two kills bring one heal of 3 between them. The melee kill below is the third of the
    // combo and gives 2 for each, which is 6.
    EXPECT_EQ(hero->playerData.Health, 13);
    Item(Modifier::HealthRegeneration) = 0;
    Item(Modifier::HealthComboRegeneration) = 2;
    Kill(*Put(), Weapon::Melee);
    EXPECT_EQ(hero->playerData.Health, 13 + 3 * 2);
}

TEST_F(EnemyDamageTest, ASoulSkullWaitsAndThenFliesAtTheKillerFromEitherSide) {
    // The second round from the right and the one from the left get the skull in the state it was
    // left in, so its place, side and turning have to be set anew.
    for (const float side : {1.f, 1.f, -1.f}) { // it is the same skull each time
        const Ref<Enemy> enemy = Put(8 * side);
        Item(Modifier::SoulSkull) = 100;
        Kill(*enemy, Weapon::SMG);
        const Ref<SceneObject> skull = FindObject("SoulSkull(Clone)");
        ASSERT_TRUE(skull);
        game.Seconds(0.7f);
        EXPECT_NEAR(skull->Position().x, hero->Position().x + 8 * side, 0.6f);
        EXPECT_LT(skull->World().xAxis.x * side, -0.9f); // it faces the hero,
        EXPECT_GT(skull->World().yAxis.y, 0.9f);         // the right way up
        const int before = hero->playerData.Health;
        EXPECT_TRUE(game.Until([&] { return hero->playerData.Health < before; }, 1));
        game.Seconds(1.5f);
    }
}

TEST_F(EnemyDamageTest, AKillOnTheOtherDeviceIsRepeatedHereOnce) {
    const Ref<Enemy> enemy = Put();
    EnemyKilledMessage message;
    message.objectID = enemy->objectID;
    message.weaponType = int(Weapon::Melee);
    message.source = 9999;
    EnemyKilledMessage& received = EnemyKilledMessage::instance();
    // The assignment below overwrites the whole received message, so its kind must be carried over
    // first.
    message.kind = received.kind;
    for (int i = 0; i < 2; ++i) (received = message).Process();
    EXPECT_TRUE(enemy->isDead);
    EXPECT_EQ(enemy->Health, 0);
    EXPECT_EQ(enemy->lastDamageInfo.source, DamageSource::NotSet);
    EXPECT_EQ(Stat(StatsNames::MeleeKills), 1);
}

TEST_F(EnemyDamageTest, ItFallsApartInOneWayThatFitsItsDeath) {
    const struct {
        Weapon weapon;
        Type type;
        int cut, squashed; // percent
    } cases[] = {{Weapon::SMG, Type::Normal, 0, 0},
                 {Weapon::Sawgun, Type::Normal, 80, 0},
                 {Weapon::NotSet, Type::Stomp, 0, 50},
                 {Weapon::Melee, Type::Burning, 0, 0}};
    for (const auto& c : cases) {
        int cut = 0, squashed = 0, plain = 0;
        // The way is drawn by chance, so a hundred deaths are counted: 80 percent may come out
        // between 65 and 95, but where none is expected not one is allowed. The three counts must
        // add up to one for each death.
        for (int i = 0; i < 100; ++i) {
            const Ref<Enemy> enemy = PutEnemy(8);
            enemy->isSpawn = true;
            for (int* count : {&cut, &squashed, &plain}) {
                CountedGibs& gibs = *enemy->Object().AddComponent<CountedGibs>();
                gibs.thrown = count;
                gibs.isMeleeGib = count == &cut;
                gibs.isStompGib = count == &squashed;
            }
            // No frame passes in this loop, so Start is called by hand before the kill.
            enemy->Start();
            Kill(*enemy, c.weapon, c.type);
        }
        EXPECT_EQ(cut + squashed + plain, 100);
        EXPECT_NEAR(cut, c.cut, c.cut ? 15 : 0);
        EXPECT_NEAR(squashed, c.squashed, c.squashed ? 15 : 0);
    }
}

TEST_F(EnemyDamageTest, WithoutBloodWhatWouldBeGoryGoesUpInACloud) {
    GameOptions::noBloodMode = true;
    Kill(*Put(8, [](Enemy& it) { it.GetComponent<CreateGibsOnDestroy>()->availableInNoBloodMode = true; }),
         Weapon::SMG);
    EXPECT_TRUE(FindObject("Enemy_Dead(Clone)") && !FindObject("Enemy_NonGore_Dead(Clone)"));
    Kill(*Put(), Weapon::SMG);
    EXPECT_TRUE(FindObject("Enemy_NonGore_Dead(Clone)"));
    // The option is static and would stay on for later tests.
    GameOptions::noBloodMode = false;
}

TEST_F(EnemyDamageTest, NumbersSayWhatKindOfHitItWas) {
    // A critical hit deals half as much again, 10 becoming 15, and shows a larger number. Its red
    // yields to the colour of the type: critical poison is still green.
    const struct {
        DamageInfo hit;
        const char* text;
        float red, green, size;
    } cases[] = {{{}, "10", 1, 0.93f, 0.6f},
                 {{.isCritical = true}, "15", 1, 0, 0.8f},
                 {{.type = Type::Burning}, "10", 0.96f, 0.62f, 0.6f},
                 {{.type = Type::Poison, .isCritical = true}, "15", 0, 1, 0.8f}};
    const Ref<Enemy> enemy = Put();
    for (const auto& c : cases) {
        Hit(*enemy, 10, {}, c.hit);
        const Ref<HitNumber> number = FindFirst<HitNumber>();
        EXPECT_EQ(number->txt, c.text);
        EXPECT_NEAR(number->color.r, c.red, 0.01f);
        EXPECT_NEAR(number->color.g, c.green, 0.01f);
        EXPECT_EQ(number->size, c.size);
        number->Object().SetActive(false);
    }
}

TEST_F(EnemyDamageTest, AKillChargesThePowerAndGrenadesOnlyWithTheirItem) {
    hero->SetSuperPower(Powers::IceBlast);
    game.Frames(2);
    SuperPower &power = *hero->superPowers.at(0), &grenades = *hero->superPowers.at(1);
    for (const int regen : {0, 20}) {
        const Ref<Enemy> enemy = Put();
        Item(Modifier::GranadeRegen) = float(regen);
        // Both start empty, so a counter of 1 comes from this kill alone.
        power.availableUsages = grenades.availableUsages = power.chargingCounter = grenades.chargingCounter = 0;
        Kill(*enemy, Weapon::SMG);
        EXPECT_EQ(power.chargingCounter, 1);
        EXPECT_EQ(grenades.chargingCounter, regen ? 1 : 0);
    }
}

TEST_F(EnemyDamageTest, InADarkRoomEnemiesGlowAndCratesDont) {
    EXPECT_FALSE(Put()->GetComponent<LightSource>());
    World::FindInstance()->currentLevel->isDarkLevel = true;
    EXPECT_TRUE(Put()->GetComponent<LightSource>());
    EXPECT_FALSE(
        Put(8, [](Enemy& it) { it.damageInfo.source = DamageSource::DestroyableItem; })->GetComponent<LightSource>());
}

TEST_F(EnemyDamageTest, AMovingTurretNotesItsPlaceAndItsWayForWhoeverReplacesIt) {
    const Ref<Enemy> turret = game.Put<Enemy>("W02_MovinglTurret", Vec2(3, 5));
    game.Frames(1);
    EXPECT_EQ(Vec2(turret->initialPosition), Vec2(3, 5));
    // The path is kept in world coordinates and begins at the turret's own place; its second point
    // lies 8 to the right.
    EXPECT_EQ(turret->movingEnemyPathPositions, (std::vector<Vec3>{{3, 5}, {11, 5}}));
}

TEST_F(EnemyDamageTest, NoBarStaysBehindWhoIsTakenAwayAlive) {
    const Ref<Enemy> enemy = Put();
    Hit(*enemy, 10, {});
    // Kept on its own, because the enemy can't be asked for it once he is gone; it turns null when
    // the bar is destroyed.
    const Ref<HealthBar> bar = enemy->healthBar;
    Destroy(enemy->Object());
    game.Frames(2);
    EXPECT_TRUE(bar == nullptr);
}
}
