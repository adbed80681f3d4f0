/*
 * Sets off explosions and checks whom they hurt, how much, with which element, and what they leave
 * behind. Most tests launch a rocket with Charge(), change its Explosion while it waits, and then
 * call SetOff(), which ends the Ammo on the same object and so triggers the blast. What a test
 * changes must therefore be changed between these two calls or before them. Places are given
 * relative to origin, and effects and fragments are counted in the object pool, so tests that loop
 * clear them away between cases.
 */
#include "combat/projectiles/shrapnel.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "projectile_bench.h"

namespace {
class ExplosionTest : public ProjectileBench {
protected:
    // 100 damage, 4 units wide; it waits for DestroyMe.
    Ref<Explosion> Charge(Vec2 place = {}, WeaponType weapon = WeaponType::Grenade) const {
        const Ref<Explosion> blast = Launch("BazookaRocket", place, {}, weapon)->GetComponent<Explosion>();
        blast->radius = 4;
        return blast;
    }
    static void SetOff(const Ref<Explosion>& blast) { blast->GetComponent<Ammo>()->DestroyMe(); }
};

// With a radius of 4 the full 100 holds well inside, falls to 95 at 2 units and 63 at 3, and ends
// in a least value of 20 at the edge. The super grenade's 127 at 6 units fits a doubled radius and
// doubled damage: 6 of 8 is again three quarters, where a plain one takes 63.
TEST_F(ExplosionTest, WhatAnEnemyLoses) {
    using Prepare = std::function<void(Explosion&, const Ref<DamageableObjectEnemy>&)>;
    // The wall stands half way to the enemy and gets a name so that the loop can find and remove
    // it; cases without a wall find nothing.
    const Prepare walled = [&](auto&, auto& enemy) { Wall({Where(*enemy).x / 2, 0}, {0.1f, 8})->name = "Between"; };
    struct {
        const char* what;
        float distance;
        int lost;
        Prepare prepare = [](auto&, auto&) {};
    } cases[] = {
        {"in the middle", 0, 100},
        {"well inside", 1.5f, 100},
        {"half way", 2, 95},
        {"three quarters", 3, 63},
        {"on the other side", -3, 63},
        {"at the edge", 4.05f, 20},
        {"beyond", 4.5f, 0},
        {"struck by it", 4, 100, [](auto& blast, auto& enemy) { blast.directlyHitEnemy = enemy; }},
        {"in a tank's back", 4, 200,
         [](auto& blast, auto& enemy) { blast.directlyHitEnemy = enemy, blast.doubleDamage = true; }},
        {"critical only in the middle", 2, 95, [](auto& blast, auto&) { blast.isCritical = true; }},
        {"a super grenade", 6, 127, [](auto& blast, auto&) { blast.superGrenade = true; }},
        {"stronger by an item", 0, 150, [&](auto&, auto&) { Item(Modifier::GranadesDamage) = 50; }},
        {"wider by an item", 5.5f, 20, [&](auto&, auto&) { Item(Modifier::GranadesRadius) = 50; }},
        {"behind a wall", 3, 0, walled},
        {"too near for a wall", 3, 63,
         [&](auto& blast, auto& enemy) { walled(blast, enemy), blast.alwaysEffectiveRadius = 0.8f; }},
        {"through walls", 3, 63, [&](auto& blast, auto& enemy) { walled(blast, enemy), blast.ignoreWalls = true; }},
        {"without a radius", 0, 20, [](auto& blast, auto&) { blast.radius = 0; }},
        {"only for show", 0, 0, [](auto& blast, auto&) { blast.doExplode = false; }},
    };
    for (const auto& c : cases) {
        const Ref<DamageableObjectEnemy> enemy = Target({c.distance, 0});
        game.Frames(1);
        const Ref<Explosion> blast = Charge();
        // Items set here come after the launch and still count, so the blast reads them when it
        // goes off.
        c.prepare(*blast, enemy);
        SetOff(blast);
        EXPECT_EQ(1000 - enemy->Health, c.lost) << c.what;
        Destroy(enemy->Object());
        if (const Ref<SceneObject> wall = FindObject("Between")) Destroy(wall);
        // The modifiers outlast the case, so both go back to 0 or the next enemy would lose too
        // much.
        Item(Modifier::GranadesDamage) = Item(Modifier::GranadesRadius) = 0;
    }
}

TEST_F(ExplosionTest, AHeroTakesAQuarterAndItemsDoNothingForAnEnemysBlast) {
    const Vec3 place = hero->Position();
    const Vec2 middle = hero->GetComponent<Collider>()->Center() - origin;
    int before = hero->playerData.Health;
    // Returns the loss since the last call, then waits, puts the hero back where he stood and
    // takes his health anew. Each blast is thus measured from the same place.
    auto lost = [&] { // and is ready for more
        const int loss = before - hero->playerData.Health;
        game.Seconds(1.5f);
        Stand(place);
        before = hero->playerData.Health;
        return loss;
    };
    auto lostBy = [&](int damage) { // the mode of the game takes some off
        hero->DamagePlayer(damage, {}, {.source = DamageSource::Skeleton01});
        return lost();
    };
    // A quarter of 95 is 23 and of 100 is 25. Both are first dealt directly, to learn what the
    // hero really loses by them in this mode; the blasts are compared with these results and not
    // with the bare numbers.
    const int byHalfWay = lostBy(23), byMiddle = lostBy(25);
    // Were the two losses equal, the checks below could not tell half way from the middle.
    ASSERT_LT(byHalfWay, byMiddle);
    SetOff(Charge(middle + Vec2{2, 0}, WeaponType::Bazooka));
    EXPECT_EQ(lost(), byHalfWay);

    // This would double a blast of the hero's own, as the grenade items do for enemies above; the
    // enemy's blast must still cost no more than the plain 25.
    Item(Modifier::GranadesDamage) = 100;
    const Ref<Explosion> enemys = Charge(Vec2(hero->Position()) - origin + Vec2{0, 3.2f});
    const Ref<Ammo> rocket = enemys->GetComponent<Ammo>();
    // From 3.2 units above, a radius of 1 does not reach him, so the loss has to come from the
    // direct contact made below.
    enemys->radius = 1;
    // The launch made this a shot of the hero; source, player and layer are changed afterwards to
    // turn it into an enemy's.
    rocket->damageInfo = {.source = DamageSource::Skeleton01};
    rocket->sourcePlayer = nullptr;
    rocket->Object().layer = Layers::Find("EnemyAmmo");
    rocket->TriggerEntered(hero->Object().FindChild("PlayerTrigger")->GetComponent<Collider>());
    EXPECT_EQ(lost(), byMiddle); // struck, and so in its middle
    EXPECT_FALSE(hero->hasBeenDirectlyHitWithExplosive);
}

TEST_F(ExplosionTest, AHeroPaysForHisOwnGrenadeButNoMoreInLaterBooks) {
    const Vec3 place = hero->Position();
    const float share = GameMaster::gm->enemiesGlobalDamage;
    // A quarter again, but at most 15: 40 gives 10, 60 gives 15, and 194 would give 48 and stays
    // at 15. The result is scaled by the global enemy damage and rounded.
    for (auto [damage, lost] : {std::pair{40, 10}, {60, 15}, {194, 15}}) {
        const Ref<Explosion> grenade =
            Launch("Grenade", hero->GetComponent<Collider>()->Center() - origin, {}, WeaponType::Grenade)
                ->GetComponent<Explosion>();
        grenade->doExplode = true;
        grenade->SetDamage(damage);
        const int before = hero->playerData.Health;
        SetOff(grenade);
        EXPECT_EQ(before - hero->playerData.Health, Round(share * float(lost))) << damage;
        game.Seconds(1.5f);
        Stand(place);
    }
}

TEST_F(ExplosionTest, WhichElementItGives) {
    using enum WeaponType;
    // For a grenade the incendiary flag decides and the items are ignored. A rocket burns its
    // target by the chance of IgniteBullet, though the flag is enough for the fiery picture. The
    // freezing potion overrides the flag on a rocket. Armor with 0 stands for no item.
    struct {
        const char* what;
        WeaponType weapon;
        bool isIncendiary;
        Modifier item;
        float value;
        bool burns, freezes;
        const char* shown;
    } cases[] = {
        {"a plain grenade", Grenade, false, Modifier::FreezingPotion, 1, false, false, "Blast"},
        {"a fire grenade", Grenade, true, Modifier::Armor, 0, true, false, "FireBlast"},
        {"the same with fire bullets", Grenade, true, Modifier::IgniteBullet, 100, true, false, "FireBlast"},
        {"a rocket without luck", Bazooka, true, Modifier::Armor, 0, false, false, "FireBlast"},
        {"a rocket with it", Bazooka, false, Modifier::IgniteBullet, 100, true, false, "FireBlast"},
        {"a potion decides alone", Bazooka, true, Modifier::FreezingPotion, 1, false, true, "IceBlast"},
    };
    for (const auto& c : cases) {
        const Ref<DamageableObjectEnemy> enemy = Target({2, 0});
        game.Frames(1);
        Item(c.item) = c.value;
        const Ref<Explosion> blast = Charge({}, c.weapon);
        blast->incendiary = c.isIncendiary;
        SetOff(blast);
        EXPECT_EQ(enemy->isBurning, c.burns) << c.what;
        EXPECT_EQ(enemy->isFrozen, c.freezes) << c.what;
        EXPECT_EQ(Pooled(c.shown).size(), 1u) << c.what;
        // The picture is counted in the pool, so one left over would spoil the count of 1 in the
        // next case.
        ClearAway(c.shown);
        Item(c.item) = 0;
        Destroy(enemy->Object());
    }
}

TEST_F(ExplosionTest, ItsDrawingIsAsLargeAsItsReach) {
    // 25 percent more and then twice as much for the super grenade: 1.25 x 2 = 2.5 times the
    // drawing's size.
    Item(Modifier::GranadesRadius) = 25;
    const Ref<Explosion> blast = Charge();
    blast->superGrenade = true;
    SetOff(blast);
    EXPECT_FLOAT_EQ(Pooled("SuperBlast").at(0)->LocalScale().x, 2.5f);
}

TEST_F(ExplosionTest, SeveralKillsAreRewardedButNotThoseOfSpawn) {
    // Three of the four have 10 points and die, the one at 2 units survives. One of the dead is a
    // spawn, so two kills count: 2 x 5 health, one multi-kill and two grenade kills.
    Target({1, 0}, 10), Target({-1, 0}, 10), Target({2, 0});
    Target({-2, 0}, 10)->isSpawn = true;
    game.Frames(1);
    // Without this wound the hero might have no room for the health he is given.
    SessionData::FindInstance()->ReduceHP(hero, 50);
    const int before = hero->playerData.Health;
    Item(Modifier::GranadeMultiKillInstantHealth) = 5;
    SetOff(Charge());
    EXPECT_EQ(hero->playerData.Health, before + 10);
    EXPECT_EQ(SessionData::FindInstance()->heroStats[StatsNames::MultiKills], 1);
    EXPECT_EQ(SessionData::FindInstance()->heroStats[StatsNames::KillsWithGrenades], 2);
}

TEST_F(ExplosionTest, WhoDiesOfAGrenadesFireOrPoisonCountsToo) {
    int kills = 0;
    for (const auto element : {&Explosion::incendiary, &Explosion::poisoning}) {
        // At 1 unit the blast takes 100 and leaves 3, so that the fire or poison has to do the
        // killing.
        const Ref<DamageableObjectEnemy> enemy = Target({1, 0}, 103);
        game.Frames(1);
        const Ref<Explosion> blast = Charge();
        (*blast).*element = true;
        SetOff(blast);
        ASSERT_FALSE(enemy->isDead);
        ASSERT_TRUE(game.Until([&] { return !enemy || enemy->isDead; }, 5));
        EXPECT_EQ(SessionData::FindInstance()->heroStats[StatsNames::KillsWithGrenades], ++kills);
    }
}

TEST_F(ExplosionTest, ADrainingOneSendsItsHeroOneDropOfHealth) {
    // Both enemies could give a drop, yet a single one may appear. They stand far from the hero,
    // so his health rises only if the drop comes to him.
    for (const float ahead : {14.f, 15.f}) {
        const auto drops = PutEnemy(ahead)->Object().AddComponent<SpawnCollectiblesOnDestroy>();
        drops->spawnedCollectible = Templates::Find("InkDrop");
        drops->healthCollectible = Templates::Find("HealthDrop");
    }
    game.Frames(2);
    SessionData::FindInstance()->ReduceHP(hero, 50);
    const int before = hero->playerData.Health;
    const Ref<Explosion> blast = Charge(Vec2(hero->Position()) - origin + Vec2{14, 2});
    blast->lifedrain = true;
    SetOff(blast);
    EXPECT_EQ(FindAll<Collectible>().size(), 1u);
    EXPECT_TRUE(game.Until([&] { return hero->playerData.Health > before; }, 4));
}

TEST_F(ExplosionTest, OneFromThePoolGoesOffOnceInEachLife) {
    const Ref<DamageableObjectEnemy> enemy = Target({0, 0});
    game.Frames(1);
    // The same prefab is taken from the pool three times and goes off unasked. A blast that stayed
    // spent would leave the loss at 35, one that went off twice would exceed 35 a life.
    for (int life = 1; life <= 3; ++life) {
        ObjectPool::Get()->GetFromPoolRepositioned(Templates::Find("ExplosionPrefab"), origin);
        game.Seconds(0.5f);
        EXPECT_EQ(enemy->Health, 1000 - 35 * life);
    }
}

TEST_F(ExplosionTest, FragmentsFlyAwayFromTheNearestSurfaceOrUp) {
    origin.y += 1; // farther than eight units from floor and ceiling
    Wall({20, 0}, {1, 12});
    Wall({-20, 0}, {1, 12});
    // The walls' inner faces are at 19.5 and -19.5, so the first two places lie half a unit from
    // one. The third is near no surface and expects the way up.
    const std::pair<Vec2, Vec2> cases[] = {{{19, 0}, {-1, 0}}, {{-19, 0}, {1, 0}}, {{0, -1}, {0, 1}}};
    for (const auto& [place, way] : cases) {
        Launch("LaunchedGrenade", place, {}, WeaponType::GrenadeLauncher)->DestroyMe();
        ASSERT_EQ(Pooled("Bomblet").size(), 4u);
        for (const Ref<SceneObject>& piece : Pooled("Bomblet")) {
            // A dot product above 0.4 allows about 66 degrees to either side of the expected way,
            // which leaves room for the spread of the pieces.
            EXPECT_GT(piece->GetComponent<Body>()->velocity.Unit().Dot(way), 0.4f) << place.x;
            EXPECT_TRUE(piece->GetComponent<Ammo>()->sourcePlayer == hero);
        }
        ClearAllShots();
    }
}

TEST_F(ExplosionTest, ShrapnelComesInWavesWithTheLastOfItsElements) {
    const Ref<Ammo> shard = Launch("IceShard", {}, {}, WeaponType::IceGun);
    Explosion& blast = *shard->GetComponent<Explosion>();
    // With both flags set the poison wins. The splinters also count as a grenade's, though an ice
    // gun fired the shard.
    blast.incendiary = blast.poisoning = true;
    blast.numberOfShrapnelSeries = 3;
    blast.timeBetweenSpawns = 0.3f;
    shard->DestroyMe();
    const DamageInfo info = Pooled("IceSplinter").at(0)->GetComponent<Ammo>()->damageInfo;
    EXPECT_EQ(info.elementalType, ElementalType::Poison);
    EXPECT_EQ(info.weaponType, WeaponType::Grenade);
    std::vector<int> tenths;
    // Clearing the pool in every frame makes each wave of 8 show up once. Six frames are a tenth
    // of a second, so waves 0.3 s apart fall on 0, 3 and 6, and 70 frames leave time for a fourth
    // that must not come.
    for (int frame = 0; frame < 70; ++frame, game.Frames(1)) {
        if (Pooled("IceSplinter").size() == 8) tenths.push_back(Round(float(frame) / 6));
        ClearAway("IceSplinter");
    }
    EXPECT_EQ(tenths, (std::vector{0, 3, 6}));
    EXPECT_TRUE(game.The<SpawnMultipleShrapnelsInTime>() == nullptr);
}
}
