/*
 * These tests check the blood, pieces and shots that hurt or dying enemies leave behind. Mostly
 * they call the enemy's components directly instead of waiting for a death, then count what was
 * made by its template name and clear it away between cases. Stains exist twice: as records in the
 * current level's list and as pooled objects that draw them. The no-blood option is global and
 * changes both what is created and what is drawn, so the fixture puts it back after each test.
 */
#include "combat/projectiles/ammo.h"
#include "core/settings/game_options.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/render/terrain_renderer.h"
#include "fight_test.h"
#include "pooled.h"
#include "presentation/gore/add_blood_on_damage.h"
#include "presentation/gore/blood_debris.h"
#include "presentation/gore/create_debris_on_destroy.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "presentation/gore/create_projectiles_on_destroy.h"
#include "world/world.h"

namespace {
class GoreTest : public FightTest {
protected:
    // The option outlives a test, and switching it redraws the stains of the current room, so it
    // is reset before the base class tears down.
    void TearDown() override {
        GameOptions::SetNoBloodMode(false);
        FightTest::TearDown();
    }
    // The dummy's drawing as an enemy that falls apart.
    Ref<DamageableObjectEnemy> PutFigure(float ahead, float side = 1) {
        // The enemy gets a copy of the dummy's drawing as its child, so a side of -1 mirrors the
        // drawing with it.
        const Ref<DamageableObjectEnemy> enemy = PutAhead("Enemy", ahead);
        enemy->GetComponent<CreateGibsOnDestroy>()->figure =
            Instantiate(Templates::Find("PracticeDummy")->FindChild("Figure"), Ref(enemy->Object()));
        enemy->Object().SetLocalScale({side, 1, 1});
        game.Frames(2);
        return enemy;
    }
    // A reference to the level's own list, so tests can clear, trim and edit it in place.
    static std::vector<BloodStain>& Stains() { return World::FindInstance()->currentLevel->BloodStainsStructs; }
    // What a drop leaves that meets the first thing in that direction.
    std::optional<BloodStain> Splash(Vec2 from, Vec2 velocity) {
        ClearAway("BloodDebris_02");
        Stains().clear();
        const Ref<Body> drop = game.Put<Body>("BloodDebris_02", from);
        // Without gravity the drop keeps to the given direction, and the speed at the hit is the
        // one asked for.
        drop->gravityScale = 0;
        drop->velocity = velocity;
        // The drop may be gone after its hit, so that is asked before its bounces are read.
        game.Until([&] { return !drop || drop->GetComponent<BloodDebris>()->numBounces > 0; }, 1.5f);
        // A drop that still flies or lies about could add a stain to a later call.
        if (drop) Destroy(drop->Object());
        return Stains().empty() ? std::nullopt : std::optional(Stains()[0]);
    }
};

TEST_F(GoreTest, AFigureComesApartJustAsItStoodWhicheverWayItFaced) {
    for (const float side : {1.f, -1.f}) {
        const Ref<DamageableObjectEnemy> enemy = PutFigure(8 * side, side);
        enemy->Object().FindChild("body")->SetLocalRotation(Rotation(30));
        // A part that is switched off is not among the renderers collected below, so it must not
        // yield a piece either.
        enemy->Object().FindChild("arms")->SetActive(false);
        const Ref<CreateGibsOnDestroy> gibs = enemy->GetComponent<CreateGibsOnDestroy>();
        // Equal limits take chance out of the spin, so its exact value can be checked.
        gibs->figureGib.minimumTorque = gibs->figureGib.maximumTorque = 200;
        gibs->OnDestroyCustom();
        const auto parts = enemy->GetComponentsInChildren<SpriteRenderer>();
        ASSERT_EQ(Pooled("FigureGib").size(), parts.size());
        for (const Ref<SceneObject>& gib : Pooled("FigureGib")) {
            const Ref<SpriteRenderer> piece = gib->GetComponentInChildren<SpriteRenderer>();
            const auto part = std::ranges::find_if(parts, [&](auto& one) { return one->sprite == piece->sprite; });
            ASSERT_NE(part, parts.end());
            // A point off both axes, so that a wrong turn or mirroring shows as well as a wrong
            // place.
            const Vec3 corner{1, 2};
            EXPECT_LT((piece->Object().World().ToWorld(corner) - (*part)->Object().World().ToWorld(corner)).Length(),
                      0.01f);
            EXPECT_GT(gib->GetComponent<Body>()->velocity.y, 5);
            // The spin is 57.3 degrees, one radian, and changes its sign with the side the enemy
            // faces.
            EXPECT_NEAR(gib->GetComponent<Body>()->angularVelocity, 57.3f * side, 0.1f);
        }
        game.Seconds(3);
        // The pieces must be gone by now, also because the second pass counts them again.
        EXPECT_TRUE(Pooled("FigureGib").empty());
    }
}

TEST_F(GoreTest, ThePiecesOfACutEnemyFlyWithTheBladeAndThoseOfASquashedOneStayLow) {
    // Takes a pointer to one of the bool members and fires only those components of the enemy that
    // have it set.
    const auto fly = [&](bool CreateGibsOnDestroy::*kind) {
        const Ref<DamageableObjectEnemy> enemy = PutFigure(8);
        enemy->destructionVelocity = {20, 0};
        for (const Ref<CreateGibsOnDestroy>& gibs : enemy->GetComponents<CreateGibsOnDestroy>())
            if (gibs.Get()->*kind) gibs->OnDestroyCustom();
        // As many pieces as parts means that just one set was thrown. It also keeps the loops
        // below from passing on an empty list.
        EXPECT_EQ(Pooled("FigureGib").size(), enemy->GetComponentsInChildren<SpriteRenderer>().size());
        std::vector<Vec2> velocities;
        for (const Ref<SceneObject>& gib : Pooled("FigureGib"))
            velocities.push_back(gib->GetComponent<Body>()->velocity);
        ClearAway("FigureGib");
        return velocities;
    };
    for (const Vec2 velocity : fly(&CreateGibsOnDestroy::isMeleeGib)) EXPECT_GT(velocity.x, 10);
    for (const Vec2 velocity : fly(&CreateGibsOnDestroy::isStompGib)) EXPECT_LT(velocity.y, 6);
}

TEST_F(GoreTest, FireAndIceChooseThePiecesAndTheLastDrops) {
    struct Case {
        bool burns, isFrozen;
        const char *gib, *lastDrops;
    };
    const Ref<DamageableObjectEnemy> enemy = PutFigure(8);
    // In the second case the enemy burns and is frozen at once, and ice wins.
    for (const Case& c : {Case{true, false, "FigureGib_Burning", "BloodDebris_Burning"},
                          Case{true, true, "FigureGib_Frozen", "BloodDebris_Frozen"}}) {
        // Both cases make these drops, so they are cleared. The other names belong to one case
        // each.
        ClearAway("BloodDebris_02");
        enemy->isBurning = c.burns;
        enemy->isFrozen = c.isFrozen;
        enemy->GetComponent<CreateGibsOnDestroy>()->OnDestroyCustom();
        enemy->GetComponent<CreateDebrisOnDestroy>()->OnDestroyCustom();
        EXPECT_FALSE(Pooled(c.gib).empty());
        // The special pieces take the place of the plain ones and are not added to them.
        EXPECT_TRUE(Pooled("FigureGib").empty());
        EXPECT_EQ(Pooled("BloodDebris_02").size(), 7u);
        // Ten drops in all: seven ordinary ones and three that show how the enemy died.
        EXPECT_EQ(Pooled(c.lastDrops).size(), 3u);
    }
}

TEST_F(GoreTest, HarderHitsBleedMoreButNotMoreOften) {
    const Ref<CreateDebrisOnDestroy> wound = PutFigure(8)->GetComponent<CreateDebrisOnDestroy>();
    for (const auto& [damage, drops] : {std::pair{6, 1u}, {7, 2u}, {14, 2u}, {20, 3u}, {26, 4u}}) {
        ClearAway("BloodDebris_02");
        wound->lastHitDamage = damage;
        wound->OnDamage();
        // The second call in the same moment must add nothing, so the count below is that of a
        // single wound.
        wound->OnDamage();
        EXPECT_EQ(Pooled("BloodDebris_02").size(), drops) << damage;
        // Long enough for the wound to bleed again with the next damage.
        game.Seconds(0.25f);
    }
}

TEST_F(GoreTest, AStainLiesAlongWhatTheDropHit) {
    const Vec2 middle = hero->Position() + Vec3(0, 3);
    // The angle follows the surface: 0 on the ground, 90 on a wall to the left, -90 on one to the
    // right and 180 under a ceiling.
    for (const auto& [velocity, angle] : {std::pair{Vec2{0, -40}, 0}, {{-60, 0}, 90}, {{60, 0}, -90}, {{0, 40}, 180}}) {
        const std::optional<BloodStain> stain = Splash(middle, velocity);
        ASSERT_TRUE(stain) << angle;
        EXPECT_EQ(stain->angle, angle);
    }
    // At speed 4 the drop can cover 6 units in its 1.5 s and starts 3 above the hero, so it is the
    // weak hit that leaves no stain.
    EXPECT_FALSE(Splash(middle, {0, -4}));

    const Ref<SceneObject> floor = SceneObject::Make("Floor");
    floor->layer = Layers::Find("CollisionOneWay");
    floor->SetPosition(middle + Vec2(6, 2));
    floor->AddComponent<BoxCollider>()->size = {4, 1};
    floor->AddComponent<TerrainRenderer>();
    // From two units below a one-way floor nothing sticks, while the same speed from two units
    // above leaves a stain.
    EXPECT_FALSE(Splash(middle + Vec2(6, 0), {0, 30}));
    EXPECT_TRUE(Splash(middle + Vec2(6, 4), {0, -30}));
}

TEST_F(GoreTest, ADropFliesHeadFirstAndLiesStill) {
    const Ref<Body> drop = game.Put<Body>("BloodDebris_02", Vec2(hero->Position()) + Vec2(0, 4));
    const SceneObject& picture = drop->GetComponentInChildren<SpriteRenderer>()->Object();
    drop->gravityScale = 0;
    drop->velocity = {-10, 0};
    game.Frames(1);
    EXPECT_NEAR(picture.WorldRotation().Degrees(), 180, 1);
    // These speeds are about 0.7, too slow to steer the picture. If it followed them it would
    // stand at 45 and -45 degrees.
    for (const Vec2 tremble : {Vec2(0.5f, 0.5f), {0.5f, -0.5f}}) {
        drop->velocity = tremble;
        game.Frames(1);
        EXPECT_NEAR(picture.WorldRotation().Degrees(), 180, 1);
    }
}

TEST_F(GoreTest, NoStainStaysInTheAirWhereADoorOrAFloorWas) {
    const Vec2 middle = hero->Position() + Vec3(0, 4);
    for (const char* kind : {"DoorBlocker_Down", "JungleBlinker", "JungleLift"}) {
        const Ref<SceneObject> thing = game.Put(kind, middle - Vec2(0, 2));
        // Made solid by hand, whatever state it starts in, so that the drop does meet it.
        thing->GetComponentInChildren<Collider>()->SetEnabled(true);
        EXPECT_FALSE(Splash(middle, {0, -30})) << kind;
        DestroyNow(thing);
        // The same throw with the thing gone reaches what lies behind and leaves a stain, so the
        // thing alone was the reason for none.
        EXPECT_TRUE(Splash(middle, {0, -30})) << kind;
    }
}

TEST_F(GoreTest, ARoomKeepsItsNewestStainsButNotThoseOfASketch) {
    const Ref<CreateDebrisOnDestroy> wound = hero->GetComponent<CreateDebrisOnDestroy>();
    wound->bloodColor = {0, 1, 0, 1};
    for (int i = 0; i < 4; ++i) {
        // Four rounds of 130 drops are meant to overfill the room. The list and the drawings must
        // both stop at the limit, so a dropped record takes its drawing along.
        wound->CreateDebris(130);
        game.Seconds(1.3f);
    }
    ASSERT_EQ(Stains().size(), BloodDebris::kMostStains);
    EXPECT_EQ(Pooled("BloodStain").size(), BloodDebris::kMostStains);
    // The stain has taken the green set on the wound, which has no red in it.
    EXPECT_EQ(Stains()[0].color.r, 0);

    ClearAway("BloodStain");
    // Cuts the records down to two by hand. Their drawings do not follow such an edit, so they
    // were cleared first.
    Stains().resize(2);
    Stains()[0].isSketch = true;
    GameOptions::SetNoBloodMode(true);
    World::FindInstance()->OnEnterLevel();
    EXPECT_TRUE(Pooled("BloodStain").empty());
    GameOptions::SetNoBloodMode(false); // also where the player is
    // Of the two records only the one that is not a sketch is drawn again, and the next check
    // shows that it is the second.
    ASSERT_EQ(Pooled("BloodStain").size(), 1u);
    EXPECT_LT((Pooled("BloodStain")[0]->Position() - Stains()[1].position).Length(), 0.001f);
    GameOptions::SetNoBloodMode(true);
    EXPECT_TRUE(Pooled("BloodStain").empty());
}

TEST_F(GoreTest, AWoundShowsFromHalfHealthOn) {
    const Ref<DamageableObjectEnemy> enemy = PutEnemy(8, 100);
    const Ref<SceneObject> wound = SceneObject::Make("Wound", enemy->Object());
    const Ref<SpriteRenderer> picture = wound->AddComponent<SpriteRenderer>();
    wound->AddComponent<AddBloodOnDamage>()->damageableObject = enemy;
    game.Frames(2);
    // From 100 this leaves 51 and shows nothing. One more makes 50, so exactly half already
    // counts.
    enemy->Hit(49, {}, {}, {}, hero, 0);
    EXPECT_FALSE(picture->IsEnabled());
    enemy->Hit(1, {}, {}, {}, hero, 0);
    EXPECT_TRUE(picture->IsEnabled());
}

TEST_F(GoreTest, SoldiersAndAliensLookWoundedButAWoundIsNoPiece) {
    for (const char* kind : {"W02_Soldier_01", "W02_RocketSoldier_01", "W03_Alien_01", "W03_Alien_02"}) {
        const Ref<DamageableObjectEnemy> enemy = PutAhead(kind, 22);
        game.Frames(2);
        const Ref<AddBloodOnDamage> wound = enemy->GetComponentInChildren<AddBloodOnDamage>();
        EXPECT_FALSE(wound->spriteRenderer->IsEnabled() || wound->particleSystem->IsPlaying()) << kind;
        // Leaves one point of health: as wounded as can be, but alive.
        enemy->Hit(enemy->Health - 1, {}, {}, {}, hero, 0);
        EXPECT_TRUE(wound->spriteRenderer->IsEnabled() && wound->particleSystem->IsPlaying()) << kind;
        enemy->GetComponent<CreateGibsOnDestroy>()->OnDestroyCustom();
        // The wound is visible by now and hangs among the enemy's sprites, so it could be mistaken
        // for a part of the figure.
        for (const Ref<SceneObject>& gib : Pooled("FigureGib"))
            EXPECT_FALSE(gib->GetComponentInChildren<SpriteRenderer>()->sprite == wound->spriteRenderer->sprite);
        Destroy(enemy->Object());
    }
}

TEST_F(GoreTest, APipersBladderHurtsOnlyAHeroWhoStaysBesideIt) {
    // A negative distance puts the piper behind the hero. At 2.5 the burst reaches him, at 4 it
    // does not.
    for (const auto& [ahead, hurts] : {std::pair{4.f, false}, {-2.5f, true}}) {
        // Read anew in each pass, so that harm from one cannot count in the next.
        const int health = hero->playerData.Health;
        const Ref<DamageableObjectEnemy> piper = PutAhead("W03_Alien_02", ahead);
        game.Frames(2);
        piper->Kill({}, hero);
        game.Seconds(0.45f); // time to get away
        EXPECT_EQ(hero->playerData.Health, health);
        game.Seconds(0.7f);
        EXPECT_EQ(hero->playerData.Health < health, hurts) << ahead;
        EXPECT_TRUE(Pooled("BileBubble").empty());
    }
}

TEST_F(GoreTest, WhatBurstsShootsInItsOwnNameUnlessItIsFrozen) {
    const Ref<DamageableObjectEnemy> enemy = PutFigure(8);
    const Ref<CreateProjectilesOnDestroy> burst = enemy->Object().AddComponent<CreateProjectilesOnDestroy>();
    burst->createdProjectile = Templates::Find("RevolverBullet");
    burst->ammoSpeed = 10;
    burst->damageVelocityFactor = 0.5f;
    enemy->destructionVelocity = {6, 0};
    enemy->damageInfo.source = DamageSource::Sundew01;
    // The frozen burst comes first and must make nothing, so the eight shots counted below are
    // those of the second call.
    enemy->isFrozen = true;
    burst->OnDestroyCustom();
    enemy->isFrozen = false;
    burst->OnDestroyCustom();
    ASSERT_EQ(Pooled("RevolverBullet").size(), 8u);
    Vec2 drift;
    for (const Ref<SceneObject>& shot : Pooled("RevolverBullet")) {
        // Sums up to the mean velocity. Shots spread evenly around cancel out at any speed, which
        // leaves the enemy's own share: 6 × 0.5 = 3 along x.
        drift += shot->GetComponent<Body>()->velocity / 8;
        EXPECT_EQ(shot->GetComponent<Ammo>()->damageInfo.source, DamageSource::Sundew01);
    }
    EXPECT_LT((drift - Vec2(3, 0)).Length(), 0.01f);
}

TEST_F(GoreTest, WithoutBloodOnlyHarmlessPiecesFly) {
    GameOptions::SetNoBloodMode(true);
    const Ref<DamageableObjectEnemy> enemy = PutFigure(8);
    const Ref<CreateGibsOnDestroy> gibs = enemy->GetComponent<CreateGibsOnDestroy>();
    enemy->GetComponent<CreateDebrisOnDestroy>()->OnDestroyCustom();
    gibs->OnDestroyCustom();
    EXPECT_TRUE(Pooled("BloodDebris_02").empty() && Pooled("FigureGib").empty());
    // Pieces marked as harmless fly even with the option on, from the same component that made
    // none a moment ago.
    gibs->availableInNoBloodMode = true;
    gibs->OnDestroyCustom();
    EXPECT_FALSE(Pooled("FigureGib").empty());
    // With blood on, this same throw leaves a stain at angle 0.
    EXPECT_FALSE(Splash(hero->Position() + Vec3(0, 3), {0, -40}));
    EXPECT_FALSE(game.Put("BloodSplash", Vec2())->IsActive());
}
}
