/*
 * Checks the registries of prefabs, first with a few templates made by hand and then in a practice
 * room of each book. The first test follows how a template named in the registry, and those it
 * refers to in turn, end up as filled slots in the pool. The second one checks that the effects a
 * book needs are really there.
 */
#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "engine/render/particle_system.h"
#include "game_bench.h"
#include "hazards/collectible.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
template <class T> Ref<T> Template(const char* name, int number) {
    Ref<SceneObject> object = SceneObject::Make(name);
    object->AddComponent<PrefabInfo>()->projectUniquePrefabID = number;
    Ref<T> part = object->AddComponent<T>();
    Templates::Keep(object);
    return part;
}

TEST(PrefabReferenceTest, TheRegistryFillsThePool) {
    GameBench game(GameBench::Tables);
    Ref<ObjectPool> pool = SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
    Ref<Collectible> gold = Template<Collectible>("Gold", 1);
    gold->particleConsumed = Template<ParticleSystem>("Taken", 2);
    gold->particleDestroyed = Template<ParticleSystem>("Gone", 3);
    Template<PoolableObject>("StunStars", 4);

    SceneObject::Make("W01PrefabReference")->AddComponent<WorldPrefabReference>();
    // The lookup finds nothing although an object derived for a single book exists; only the plain
    // registry created next counts.
    EXPECT_FALSE(PrefabReference::GetInstance()); // a comic book's own is none for all
    Ref<PrefabReference> registry = SceneObject::Make("PrefabReference")->AddComponent<PrefabReference>();
    EXPECT_EQ(PrefabReference::GetInstance(), registry);
    // Only Gold is entered here. Taken and Gone are reached through its fields, and StunStars gets
    // its copies without being named by either.
    registry->goldenInk.prefab = Ref(gold->Object());
    game.Frames(1);
    EXPECT_EQ(registry->goldenInk.poolIndex, 1);
    // Sizes for the ids 1 to 4, hence i + 1 below.
    size_t expected[] = {30, 30, 10, 3};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(pool->GetObjectsListFromPool(i + 1).size(), expected[i]) << i;

    EXPECT_TRUE(PrefabReference::GetPrefab("StunStars"));
    // A name without a template gives nothing, not the plain version.
    EXPECT_FALSE(PrefabReference::GetPrefab("StunStars_SKETCH"));
}

TEST(PrefabReferenceTest, EveryBookHasItsEffectsInInkAndInPencil) {
    for (const std::string book : {"W01", "W02", "W03", "W04"}) {
        SCOPED_TRACE(book);
        // Made anew for each book, so that no registry or pool is carried over from the one
        // before.
        GameBench game;
        game.Start(book + "_PracticeRoom_Fight");
        game.Frames(2);
        const Ref<WorldPrefabReference> registry = WorldPrefabReference::GetInstance();
        ASSERT_TRUE(registry && PrefabReference::GetInstance() && ObjectPool::Get());
        EXPECT_TRUE(PrefabReference::GetInstance()->soundTriggerMenuEscape);
        EXPECT_EQ(registry->Name(), book + "PrefabReference");
        for (const bool isSketch : {false, true}) {
            // Switched while the room runs, so the calls below have to choose between ink and
            // pencil each time.
            World::FindInstance()->isSketchbook = isSketch;
            EXPECT_TRUE(registry->WallHitParticles() && registry->GroundHitParticles());
        }
        EXPECT_TRUE(registry->playerGroundDashEffectPrefab && registry->secretGroundDashEffectPrefab);
    }
}
}
