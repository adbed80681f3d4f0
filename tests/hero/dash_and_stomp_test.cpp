/*
 * Drives the hero with simulated input and checks how far a dash carries it and what a stomp does
 * to the ground, to enemies and to its own effects. A typical test enters a practice room, puts
 * the hero somewhere with Stand or Fall, holds an action and then steps frames until a flag such
 * as isDashing or isStomping changes. Start positions have to be read before the movement that
 * they measure. The stomp tests that need a target get it from PutEnemy, which keeps it in a
 * member of the fixture.
 */
#include "hero_test.h"

#include "combat/damageable_object_enemy.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/movement/stomp_shockwave.h"

namespace {
class DashTest : public HeroTest {};
class StompTest : public HeroTest {
protected:
    // The enemy from the latest PutEnemy. The next call overwrites this reference but leaves the
    // old object in the room, so a test that calls it again has to destroy the old one first.
    Ref<DamageableObjectEnemy> enemy;

    // A thing to land on, as wide as the hero.
    void PutEnemy(Vec3 place) {
        Ref<SceneObject> object = SceneObject::Make("Enemy");
        object->layer = Layers::Find("EnemyTrigger");
        object->tag = "EnemyBounceCollider";
        object->SetPosition(place);
        Ref<BoxCollider> box = object->AddComponent<BoxCollider>();
        box->isTrigger = true;
        // The box is centred on the place, so a place one unit above a floor gives an enemy that
        // stands on the floor and is two units high.
        box->size = {2, 2};
        enemy = object->AddComponent<DamageableObjectEnemy>();
        enemy->destructionDelay = 10; // until it was looked at
    }
};

TEST_F(DashTest, ABurstInTheAirIsThreeUnitsLongAndLevel) {
    Enter("Slopes");
    Fall(hero->Position() + Vec3(0, 7));
    const Vec3 from = hero->Position();
    game.Hold("Dash");
    ASSERT_TRUE(game.Until([&] { return hero->isDashing; }, 0.1f));
    // Taken once the dash has begun, because the hero still falls in the frames before it and that
    // drop is no part of the dash.
    const float height = Feet();
    ASSERT_TRUE(game.Until([&] { return !hero->isDashing; }, 0.5f));
    EXPECT_NEAR(hero->Position().x - from.x, 3, 0.5f);
    EXPECT_NEAR(Feet(), height, 0.7f);
    game.Release("Dash");
    // The button has to be seen as up for a moment, or the next Hold would be the old press going
    // on and not a second one.
    game.Frames(2);
    game.Hold("Dash"); // only one an airtime
    game.Frames(2);
    EXPECT_FALSE(hero->isDashing);
    game.Release("Dash");
    ASSERT_TRUE(game.Until([&] { return hero->isOnGround; }, 1));
    game.Hold("Dash");
    const float start = hero->Position().x;
    game.Seconds(0.3f); // as long as it is held
    EXPECT_TRUE(hero->isDashing);
    // More than the three units of the burst in the air, so this shows that a dash on the ground
    // does not end at that length.
    EXPECT_GT(hero->Position().x, start + 5.5f);
}

TEST_F(DashTest, GoesOnAlongAOneWayFloorWhileItIsHeld) {
    Enter("Floors");
    Stand(At("Brink") + Vec3(2, 0));
    ASSERT_TRUE(hero->isOnOneWayCollision);
    game.Hold("Dash");
    ASSERT_TRUE(game.Until([&] { return hero->isDashing; }, 0.1f));
    // The condition describes the failure. Until has to run out of time without meeting it, hence
    // the expected false.
    EXPECT_FALSE(game.Until([&] { return !hero->isDashing || !hero->isOnGround; }, 0.15f));
}

TEST_F(DashTest, CarriesOverAGapWhoseFarSideIsNear) {
    Enter("Slopes");
    const Vec2 left = At("SpawnPoint_01") + Vec3(-1, 9);
    auto build = [](float from, float to, float top) {
        Ref<SceneObject> rock = SceneObject::Make("Rock");
        // The object stays inactive until the vertices are set, so the path first becomes active
        // with its whole outline.
        rock->SetActive(false);
        Ref<TerrainPath> path = rock->AddComponent<TerrainPath>();
        path->vertices = {{from, top - 1}, {from, top}, {to, top}, {to, top - 1}};
        rock->SetActive(true);
    };
    // This rock ends at left.x + 5 and the next one begins at left.x + 8, which leaves a gap of
    // three units. The hero starts 1.4 units before the edge.
    build(left.x, left.x + 5, left.y);
    build(left.x + 8, left.x + 14, left.y); // more than the dash alone would reach
    Stand(left + Vec2(3.6f, 0.1f));
    game.Hold("Dash");
    game.Frames(2);
    ASSERT_TRUE(hero->isDashing);
    game.Seconds(0.4f);
    game.Release("Dash");
    game.Seconds(0.3f);
    EXPECT_GT(hero->Position().x, left.x + 7.5f);
    // Being far enough to the right is not enough, since the hero could be falling past the second
    // rock. Feet at the height of its top show that it arrived.
    EXPECT_NEAR(Feet(), left.y, 0.1f);
}

TEST_F(DashTest, LeadsIntoLowRockAndNeverSticksThere) {
    Enter("Floors");
    const Vec3 from = hero->Position();
    // The crouch comes first, so that the hero is already low when the rock appears above it. The
    // rock reaches from 3 units behind the hero to 9 units in front.
    game.Hold("Vertical", -1);
    game.Seconds(0.3f);
    const Ref<SceneObject> rock = SceneObject::Make("Rock");
    rock->SetPosition(from + Vec3(3, 3.2f)); // its underside is 2.2 units above the ground
    rock->AddComponent<BoxCollider>()->size = {12, 2};
    for (const char* action : {"Dash", "Horizontal"}) {
        game.Hold(action);
        game.Frames(5);
        game.Release("Vertical");
        // The crouch has been let go by now, yet the top of the collider must stay below the
        // rock's underside at 2.2, with 0.1 to spare. Otherwise the hero would stand up into the
        // rock.
        EXPECT_FALSE(game.Until([&] { return hero->thisCollider->Bounds().Max().y > from.y + 2.3f; }, 0.1f)) << action;
        game.Release(action);
    }
    game.Hold("Horizontal");
    game.Seconds(1.5f);
    // The rock ends at from.x + 9, so this is past its far end.
    EXPECT_GT(hero->Position().x, from.x + 10);
}

TEST_F(StompTest, FallsAtOnceAndSendsAWaveAlongTheGround) {
    Enter("Slopes");
    const float ground = Feet();
    game.Hold("Jump");
    game.Seconds(0.4f);
    game.Hold("Vertical", -1);
    ASSERT_TRUE(game.Until([&] { return hero->isStomping; }, 0.1f));
    EXPECT_NEAR(Velocity().y, -50, 0.5f);
    ASSERT_TRUE(game.Until([&] { return hero->isOnGround; }, 0.3f));
    game.Frames(1);
    EXPECT_FALSE(hero->isStomping);
    EXPECT_NEAR(Feet(), ground, 0.1f);
    const auto effects = FindAll<ParticleSystem>();
    EXPECT_TRUE(std::ranges::any_of(effects, [](const auto& effect) { return effect->Name().starts_with("Onoma_"); }));
    // The wave's object is inactive when no wave runs, as the last check shows, so the search has
    // to include inactive objects.
    const Ref<StompShockwave> wave = hero->GetComponentInChildren<StompShockwave>(kInactiveToo);
    EXPECT_TRUE(wave->Object().IsActive());
    EXPECT_NEAR(wave->stompDistance, 6.4f, 0.5f);
    game.Seconds(0.15f);
    EXPECT_GT(wave->actualXShift, 8);
    EXPECT_FALSE(wave->onGround[0]); // the wall is near
    game.Seconds(0.1f);
    EXPECT_FALSE(wave->Object().IsActive());
}

TEST_F(StompTest, ItsLinesGoWhenTheHeroDiesInIt) {
    Enter("Slopes");
    const Ref<SpriteRenderer> lines = hero->Object().FindChild("StompAdd")->GetComponent<SpriteRenderer>();
    Fall(hero->Position() + Vec3(0, 9));
    game.Hold("Vertical", -1);
    // Waits for the lines to be visible. Without this the zero at the end would also hold if they
    // had never appeared.
    ASSERT_TRUE(game.Until([&] { return lines->materialColor.a > 0; }, 0.2f));
    hero->PlatformerCharacterKillPlayer({});
    game.Frames(2);
    EXPECT_EQ(lines->materialColor.a, 0);
}

TEST_F(StompTest, KillsWhatIsBelowAndBouncesOffIt) {
    Enter("Slopes");
    struct Case {
        bool canStomp, canBounce;
    };
    for (const Case& c : {Case{true, true}, Case{false, true}, Case{false, false}}) {
        const Vec3 place = At("SpawnPoint_01") + Vec3(2, 1);
        PutEnemy(place);
        enemy->canPlayerStomp = c.canStomp;
        enemy->canPlayerBounce = c.canBounce;
        Fall(place + Vec3(0, 6));
        game.Hold("Vertical", -1);
        float rising = 0;
        // The comma makes the lambda return false, so Until runs for the full 0.4 seconds while
        // rising collects the highest upward speed.
        game.Until([&] { return rising = std::max(rising, Velocity().y), false; }, 0.4f);
        EXPECT_EQ(enemy->isDead, c.canStomp);
        // Either flag is enough for a bounce. With canStomp false and canBounce true the enemy
        // lives, but the hero is still thrown up.
        EXPECT_EQ(rising > 20, c.canStomp || c.canBounce);
        game.Release("Vertical");
        DestroyNow(Ref<SceneObject>(enemy->Object()));
        game.Seconds(1);
    }
}

TEST_F(StompTest, SteersTowardAnEnemyBelow) {
    Enter("Slopes");
    // Hero and enemy are both two units wide, so at 2.4 units apart a straight fall would miss by
    // 0.4. A dead enemy therefore proves that the stomp steered.
    PutEnemy(At("SpawnPoint_01") + Vec3(2.4f, 1));
    Fall(At("SpawnPoint_01") + Vec3(0, 8));
    game.Hold("Vertical", -1);
    ASSERT_TRUE(game.Until([&] { return hero->isStomping; }, 0.1f));
    EXPECT_GT(Velocity().x, 1);
    game.Seconds(0.3f);
    EXPECT_TRUE(enemy->isDead);
}

TEST_F(StompTest, StepsAsideToHitWithItsEdge) {
    Enter("Slopes");
    // At 1.2 units apart the two overlap by 0.8, so a straight fall would hit as well. The speed
    // to the left shows that the hero moves away from the enemy's middle and still hits it.
    PutEnemy(At("SpawnPoint_01") + Vec3(1.2f, 1));
    Fall(At("SpawnPoint_01") + Vec3(0, 8));
    game.Hold("Vertical", -1);
    ASSERT_TRUE(game.Until([&] { return hero->isStomping; }, 0.1f));
    EXPECT_LT(Velocity().x, 0);
    game.Seconds(0.3f);
    EXPECT_TRUE(enemy->isDead);
}
}
