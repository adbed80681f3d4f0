/*
 * These tests drive effect components through a bare engine, frame by frame, and check when an
 * effect moves, fades, detaches or goes away. Objects are built and configured first and switched
 * on afterwards, then stepped by a known number of frames, so that the expected values can be
 * worked out by hand. Some components are added by class name, and their reference fields are
 * written through the class's field table. One test stands apart: it starts a game and inspects
 * the effect templates of the asset bundles.
 */
#include "bare_engine_test.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "game_bench.h"
#include "presentation/fade_out_if_owner_destroyed_or_disabled.h"
#include "presentation/move_comic_to_target_position.h"
#include "presentation/particle_system_auto_destroy.h"

namespace {
class EffectMotionTest : public BareEngineTest {
protected:
    // Smoke that never ends by itself.
    static Ref<ParticleSystemAutoDestroy> Smoke(const Ref<SceneObject>& owner, float duration) {
        Ref<SceneObject> smoke = Make("Smoke", owner);
        smoke->SetPosition({1, 1, 2});
        Ref<ParticleSystem> particles = smoke->AddComponent<ParticleSystem>();
        particles->loop = true;
        particles->duration = duration;
        // Fifty a second, living half a second each, settle at about 25 particles, so a running
        // smoke has some to show.
        particles->rate = 50;
        particles->lifetime = {0.5f, 0.5f};
        Ref<ParticleSystemAutoDestroy> end = smoke->AddComponent<ParticleSystemAutoDestroy>();
        end->detachUponDestruction = true;
        smoke->SetActive(true);
        return end;
    }
};

// The particles live 0.03 s, yet the effect is still on after 8 × 0.02 = 0.16 s and ends by 0.2 s.
// A pooled effect is only switched off, and switching it on must burst again.
TEST_F(EffectMotionTest, AnEffectLivesAsLongAsItsParticlesButAMomentAtLeast) {
    for (const bool isPooled : {false, true}) {
        Ref<SceneObject> effect = Make("Effect");
        Ref<ParticleSystem> particles = effect->AddComponent<ParticleSystem>();
        particles->bursts = {{}};
        particles->lifetime = {0.03f, 0.03f};
        effect->AddComponent<ParticleSystemAutoDestroy>()->disableInstead = isPooled;
        effect->SetActive(true);
        Frames(8, 0.02f);
        EXPECT_EQ(particles->Count(), 0);
        EXPECT_TRUE(effect->IsActive());
        Frames(2, 0.02f);
        // The reference turns false once its object is destroyed, so this tells destruction from
        // mere switching off.
        EXPECT_EQ(bool(effect), isPooled);
        if (!isPooled) continue;
        EXPECT_FALSE(effect->IsActive());
        effect->SetActive(true);
        Frames(1, 0.02f);
        EXPECT_GT(particles->Count(), 0);
    }
}

// Left to itself it would end up behind the ground, where nobody looks for it.
TEST(EffectTemplatesTest, EachThatEndsByItselfSaysWhereItIsDrawn) {
    GameBench game;
    Bundles::OpenFolder(folders::Content() + "/AssetBundles");
    int seen = 0;
    for (const std::string& name : Bundles::Names("template"))
        for (const Ref<ParticleSystem>& particles :
             Templates::Find(name)->GetComponentsInChildren<ParticleSystem>(kInactiveToo)) {
            // Looks only at particle systems that have sprites to draw and that have the
            // auto-destroy component on themselves or above them.
            if (particles->sprites.empty() || !particles->GetComponentInParent<ParticleSystemAutoDestroy>(kInactiveToo))
                continue;
            ++seen;
            // A layer with id 0 counts as no answer, just like a missing one.
            EXPECT_TRUE(particles->sortingLayer && particles->sortingLayer->id != 0)
                << name << ": " << particles->Name();
        }
    // Without this the test would pass if the filter let nothing through.
    EXPECT_GT(seen, 0);
}

// Before the owner goes, OnDestroyCustom frees the running smoke and puts a new one in its place.
// Three lives show that the replacement can be replaced in the same way.
TEST_F(EffectMotionTest, SmokeOutlivesItsOwnerAndLeavesItAFreshOne) {
    SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
    Ref<SceneObject> enemy = SceneObject::Make("Enemy");
    Ref<ParticleSystemAutoDestroy> first = Smoke(enemy, 0.8f);
    Frames(3);
    // While attached, the smoke sits 0.01 nearer than its authored z of 2. The shift is taken back
    // on detaching.
    EXPECT_NEAR(first->Position().z, 1.99f, 1e-4);

    for (int life = 0; life < 3; ++life) { // the enemy comes back each time
        Ref<ParticleSystemAutoDestroy> smoke = enemy->GetComponentInChildren<ParticleSystemAutoDestroy>(kInactiveToo);
        Ref<ParticleSystem> particles = smoke->GetComponent<ParticleSystem>();
        EXPECT_GT(particles->Count(), 0);
        smoke->OnDestroyCustom();
        EXPECT_NEAR(smoke->Position().z, 2, 1e-4);
        enemy->SetActive(false);
        // Still active though the enemy is off, which is only possible once it is no longer its
        // child.
        EXPECT_TRUE(smoke->Object().IsActive());
        EXPECT_GT(particles->Count(), 0);

        ASSERT_EQ(enemy->ChildCount(), 1);
        Ref<SceneObject> fresh = enemy->Child(0);
        EXPECT_NE(fresh.Get(), &smoke->Object());
        EXPECT_EQ(fresh->name, "Smoke");
        // The fresh one must loop and start empty, whatever was done to the old one to let it run
        // out.
        EXPECT_TRUE(fresh->GetComponent<ParticleSystem>()->loop);
        EXPECT_EQ(fresh->GetComponent<ParticleSystem>()->Count(), 0);
        Frames(15);
        // Either end will do: the old smoke may be destroyed or handed back switched off.
        EXPECT_TRUE(!smoke || !smoke->Object().IsActive());
        enemy->SetActive(true);
        Frames(3);
    }
}

// With a duration of 5 instead of 0.8 the smoke stays a child of its owner and so goes off with
// it.
TEST_F(EffectMotionTest, LongLoopsEndWithTheirOwner) {
    SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
    Ref<SceneObject> enemy = SceneObject::Make("Enemy");
    Ref<ParticleSystemAutoDestroy> smoke = Smoke(enemy, 5);
    Frames(1);
    smoke->OnDestroyCustom();
    EXPECT_EQ(smoke->Object().Parent(), enemy);
}

TEST_F(EffectMotionTest, ALightFadesWhenItsOwnerIsOff) {
    Ref<SceneObject> lamp = SceneObject::Make("Lamp"), light = Make("Light", lamp);
    Ref<SpriteRenderer> picture = light->AddComponent<SpriteRenderer>();
    picture->color.a = 0.8f;
    Ref<FadeOutIfOwnerDestroyedOrDisabled> fade = light->AddComponent<FadeOutIfOwnerDestroyedOrDisabled>();
    // The watched owner is a sibling under the lamp, not the light's parent, so the lamp itself
    // stays on.
    fade->owner = SceneObject::Make("Flame", lamp);
    fade->spriteRenderer = picture;
    light->SetActive(true);
    Frames(3);
    EXPECT_FLOAT_EQ(picture->color.a, 0.8f);
    Ref<SceneObject> flame = fade->owner;
    flame->SetActive(false);
    Frames(1);
    flame->SetActive(true); // too late
    Frames(1);
    // Once begun, the fade does not turn back. After two frames 0.48 is left of 0.8, a loss of
    // 0.16 a frame, which leaves nothing after five.
    EXPECT_NEAR(picture->color.a, 0.48f, 1e-4);
    // The light leaves its parent for the fade, so the lamp can no longer take it along.
    EXPECT_FALSE(light->Parent());
    Frames(4);
    EXPECT_FALSE(light);
}

TEST_F(EffectMotionTest, ASparkFollowsItsSourceToTheTarget) {
    Ref<SceneObject> source = SceneObject::Make("Source"), spark = Make("Spark");
    // The class is known here by name only. Plain values go in as data, while the source is
    // written straight into the field's memory, so the cast must match the field's type exactly.
    Component& motion =
        Add(spark, "MoveObjectFromTo", {{"targetPosition", {10, 0, 0}}, {"destroyWhenReachTarget", true}});
    *static_cast<Ref<SceneObject>*>(motion.Class().Fields().Find("source")->In(&motion)) = source;
    spark->SetActive(true);
    Frames(5);
    EXPECT_NEAR(spark->Position().x, 5, 1e-3);
    source->SetPosition({0, 4});
    Frames(1);
    // The path is drawn anew from where the source is now. At six tenths of the way, y is 4 × 0.4
    // + 0 × 0.6 = 1.6.
    EXPECT_NEAR(spark->Position().y, 1.6f, 1e-3);
    source->SetPosition({0, 0});
    Frames(5);
    EXPECT_FALSE(motion.IsEnabled());
    Frames(13);
    // Arrival only stops the motion. The spark is still there 24 frames after the start and gone
    // by the 28th.
    EXPECT_TRUE(spark);
    Frames(4);
    EXPECT_FALSE(spark);
}

TEST_F(EffectMotionTest, PlacesAndSizesChangeAsAuthored) {
    Ref<SceneObject> comic = Make("Comic"), cloud = Make("Cloud"), sign = Make("Sign");
    comic->SetLocalPosition({2, 0});
    comic->AddComponent<MoveComicToTargetPosition>()->targetOffset = {6, 0};
    cloud->SetLocalScale({2, 4, 1});
    Add(cloud, "GrowWithTime", {{"growTime", 0.5}});
    Add(sign, "SetRotation", {{"rotation", {0, 180, 90}}});
    Add(sign, "SetObjectZ", {{"newZ", 3}});
    for (const Ref<SceneObject>& object : {comic, cloud, sign}) object->SetActive(true);
    // Checked before any frame has run, so the new z must be set on activation.
    EXPECT_EQ(sign->Position().z, 3);
    Frames(2);
    EXPECT_NEAR(cloud->LocalScale().y, 1.6f, 1e-4);
    // A half turn about y takes (1, 0) to (-1, 0), and a quarter turn about z then takes that to
    // (0, -1). The other order would give y = 1.
    EXPECT_NEAR(sign->World().ToWorld({1, 0}).y, -1, 1e-4);
    Frames(3);
    // The comic waits before it moves. Later it passes 4, midway between 2 and 6, and stops at 6
    // rather than 2 + 6, so targetOffset is a local place and is not added to the start.
    EXPECT_NEAR(comic->LocalPosition().x, 2, 1e-3);
    Frames(17, 0.05f);
    EXPECT_NEAR(comic->LocalPosition().x, 4, 1e-2);
    EXPECT_NEAR(cloud->LocalScale().y, 4, 1e-4);
    Frames(10);
    EXPECT_EQ(comic->LocalPosition().x, 6);
}

TEST_F(EffectMotionTest, AStateBringsItsObjectOnce) {
    Ref<SceneObject> thing = Make("Thing"), hand = SceneObject::Make("Hand", thing);
    hand->SetPosition({4, 1});
    Ref<Animator> animator = thing->AddComponent<Animator>();
    animator->controller = AnimatorController::Add(Json::parse(
        R"({"animator": "Thrower", "start": "Wait", "states": {"Wait": {"length": 0.3, "next": "Throw"},
            "Throw": {"length": 0.2, "next": "Wait"}}})"));
    Component& thrower = Add(thing, "InstantiateOnAnimatorState", {{"animatorStateName", "Throw"}});
    // The value's deduced type is used for the cast, so a caller must pass exactly the type the
    // field has.
    const auto set = [&](const char* field, auto value) {
        *static_cast<decltype(value)*>(thrower.Class().Fields().Find(field)->In(&thrower)) = value;
    };
    set("animator", animator);
    set("positionToSpawn", hand);
    set("prefabToInstantiate", SceneObject::Make("Stone"));
    thing->SetActive(true);
    Frames(2);
    // The prefab itself stands in the scene as "Stone", so the copy is looked up by its own name.
    EXPECT_FALSE(FindObject("Stone(Clone)"));
    Frames(3);
    Ref<SceneObject> stone = FindObject("Stone(Clone)");
    ASSERT_TRUE(stone);
    EXPECT_EQ(stone->Position().x, 4);
    // Removed at once, so that a stone found later could only be a second one.
    DestroyNow(stone);
    Frames(12); // through the state again
    EXPECT_FALSE(FindObject("Stone(Clone)"));
}
}
