/*
 * Checks how ObjectPool hands out, reuses, replaces and discards copies of a template. The fixture
 * starts the engine without a window and keeps one template whose id, 7, is also the slot of its
 * copies in the pool. Take fetches a copy at x = 3, and the Spark on it writes its callbacks into
 * the shared list steps, which shows both their order and whether the copy was already in place.
 * As that list outlives a test, it is emptied before anything is measured.
 */
#include "allocations.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "hazards/collectible.h"

#include <gtest/gtest.h>

namespace {
std::vector<std::string> steps;

// Notes what it lives through, with the place where it does.
class Spark : public Component {
public:
    void Created() override { Note("created"); }
    void Enabled() override { Note("enabled"); }
    void Disabled() override { Note("disabled"); }

private:
    void Note(const char* step) { steps.push_back(Join(step, " at ", Position().x)); }
};
COMPONENT(Spark)

class ObjectPoolTest : public testing::Test {
protected:
    void SetUp() override {
        Engine::Start({.window = false, .seed = 1});
        pool = SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
        spark = Template("Spark", 7);
        // Drops the notes made while the template itself was built.
        steps.clear();
    }
    void TearDown() override { Engine::Stop(); }

    static Ref<SceneObject> Template(const char* name, int id) {
        Ref<SceneObject> object = SceneObject::Make(name);
        // Switched off while the parts are added, so that none of them starts to act. The kept
        // template is switched on again below.
        object->SetActive(false);
        object->AddComponent<PrefabInfo>()->projectUniquePrefabID = id;
        object->AddComponent<Spark>();
        object->AddComponent<Body>();
        object->AddComponent<Collectible>()->SetEnabled(false); // it would jump away
        Ref<SceneObject> kept = Templates::Keep(object);
        kept->SetActive(true);
        return kept;
    }
    Ref<SceneObject> Take() { return pool->GetFromPoolRepositioned(spark, {3, 0}); }

    Ref<ObjectPool> pool;
    Ref<SceneObject> spark;
};

TEST_F(ObjectPoolTest, AnEffectDoesNotKeepTheSizeThatItsLastUserGaveIt) {
    // With a single copy prepared, the second Show has to reuse the blast that was scaled to 4 and
    // give it back at 1.
    Effects::Prepare(spark, 1);
    const Ref<SceneObject> blast = Effects::Show(spark, {});
    ASSERT_TRUE(blast);
    blast->SetLocalScale({4, 4, 1});
    blast->SetActive(false);
    ASSERT_EQ(Effects::Show(spark, {}), blast);
    EXPECT_EQ(blast->LocalScale().x, 1);
}

TEST_F(ObjectPoolTest, FreeInstancesTakeTurns) {
    EXPECT_EQ(pool->CreatePrefabsPoolIfNeeded(spark, 3), 7);
    // A reference to the pool's own list, so growth shows up in it.
    std::vector<Ref<SceneObject>>& all = pool->GetObjectsListFromPool(7);
    // The search begins behind the copy given last and wraps around: 1, 2, then 0. With all three
    // in use, the fourth call adds index 3.
    EXPECT_EQ(Take(), all[1]);
    EXPECT_EQ(Take(), all[2]);
    EXPECT_EQ(Take(), all[0]);
    Ref<SceneObject> more = Take();
    ASSERT_EQ(all.size(), 4u);
    EXPECT_EQ(more, all[3]);
    all[2]->SetActive(false);
    EXPECT_EQ(Take(), all[2]);
    int slot;
    // With false the pool may not grow, and all four copies are busy. The slot is reported all the
    // same.
    EXPECT_FALSE(pool->getFromPool(spark, slot, false));
    EXPECT_EQ(slot, 7);
}

TEST_F(ObjectPoolTest, APoolGrowsAndKeepsItsSwitches) {
    // The size goes from 5 to 10, and the request for 2 takes nothing away. Switches once set to
    // true survive a later call with false.
    pool->CreatePrefabsPoolIfNeeded(spark, 5, true, true);
    pool->CreatePrefabsPoolIfNeeded(spark, 10, false, false);
    pool->CreatePrefabsPoolIfNeeded(spark, 2);
    EXPECT_EQ(pool->GetObjectsListFromPool(7).size(), 10u);
    EXPECT_TRUE(pool->defaultPoolGroup[7]->disableOnLevelExit && pool->defaultPoolGroup[7]->enableBack);
    EXPECT_EQ(pool->CreatePrefabsPoolIfNeeded({}, 5), -1);
    // Has no PrefabInfo and thus no id to file it under, so it is refused just like a null
    // template.
    Ref<SceneObject> stranger = Templates::Keep(SceneObject::Make("Stranger"));
    EXPECT_EQ(pool->CreatePrefabsPoolIfNeeded(stranger, 5), -1);
    EXPECT_FALSE(pool->GetFromPoolRepositioned(stranger, {}));
}

TEST_F(ObjectPoolTest, EveryUseBeginsLikeTheFirst) {
    pool->CreatePrefabsPoolIfNeeded(spark, 1);
    // Filling the pool runs no callbacks. Even "created" waits for the first use, when the
    // position is already set.
    EXPECT_TRUE(steps.empty());
    Ref<SceneObject> instance = Take();
    EXPECT_EQ(std::exchange(steps, {}), (std::vector<std::string>{"created at 3", "enabled at 3"}));
    Engine::Frame(0.02f);
    size_t before = 0;
    for (int i = 0; i < 1000; ++i) {
        // Leaves traces of use on purpose; the checks after the loop expect them gone.
        instance->GetComponent<Body>()->velocity = {9, 9};
        instance->GetComponent<Collectible>()->hasBeenHealthAmountSet = true;
        instance->SetActive(false);
        steps.clear();
        // Makes room before the count is read, so that growth of the list is not charged to the
        // pool.
        steps.reserve(8);
        // Overwritten in each round, so only the last Take is measured, long after any first-time
        // costs.
        before = Allocations();
        EXPECT_EQ(Take(), instance);
    }
    EXPECT_LE(Allocations() - before, 2u); // the note
    EXPECT_EQ(steps, std::vector<std::string>{"enabled at 3"});
    EXPECT_EQ(instance->GetComponent<Body>()->velocity, Vec2());
    EXPECT_FALSE(instance->GetComponent<Collectible>()->hasBeenHealthAmountSet);
    EXPECT_EQ(pool->GetObjectsListFromPool(7).size(), 1u);
}

TEST_F(ObjectPoolTest, DestroyedInstancesAreReplaced) {
    pool->CreatePrefabsPoolIfNeeded(spark, 2);
    // Index 1 would be the next in turn, so Take has to notice that it is doomed.
    Destroy(pool->GetObjectsListFromPool(7)[1]); // goes at the end of the frame, but is no good any more
    Ref<SceneObject> made = Take();
    EXPECT_TRUE(made && !made->IsDoomed());
    DestroyNow(made);
    EXPECT_TRUE(Take());
    // Two copies were lost and the list still has two entries: replacements do not pile up beside
    // dead ones.
    EXPECT_EQ(pool->GetObjectsListFromPool(7).size(), 2u);
    Engine::Frame(0.02f);

    // Empties the slot but leaves it usable. The next Take makes a new copy, which is the
    // container's only child once the frame has ended.
    pool->CleanUp();
    EXPECT_TRUE(pool->GetObjectsListFromPool(7).empty());
    EXPECT_TRUE(Take());
    Engine::Frame(0.02f);
    EXPECT_EQ(pool->defaultPoolGroup[7]->container->ChildCount(), 1);
}

TEST_F(ObjectPoolTest, PartsOfPooledThingsGetSlotsOfTheirOwn) {
    Ref<SceneObject> enemies[] = {Take(), Take()};
    // Names in the outer loop give both enemies the same layout: Smoke is child 0, Fire is child
    // 1.
    for (const char* name : {"Smoke", "Fire"})
        for (const auto& enemy : enemies) SceneObject::Make(name, enemy);
    auto slotOf = [&](int enemy, int part) {
        Ref<SceneObject> copy = pool->GetRuntimeAddedObject(enemies[enemy]->Child(part));
        EXPECT_FALSE(copy->IsActive());
        return copy->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    };
    // Ids for parts count down from 5999. The Smoke of the second enemy shares the slot of the
    // first, since both enemies are copies of one template.
    EXPECT_EQ(slotOf(0, 0), 5999);
    EXPECT_EQ(slotOf(0, 1), 5998);
    EXPECT_EQ(slotOf(1, 0), 5999);
}

TEST_F(ObjectPoolTest, ReparentedInstancesComeBack) {
    Ref<SceneObject> light = Take(), owner = SceneObject::Make("Owner");
    Ref<OnDisableReturnToPoolContainer> way = light->AddComponent<OnDisableReturnToPoolContainer>();
    way->poolIdx = 7;
    light->SetParent(owner);
    way->ChangeParentAndDisable();
    EXPECT_EQ(light->Parent(), pool->defaultPoolGroup[7]->container);
    EXPECT_FALSE(light->IsActive());

    light->SetActive(true);
    light->SetParent(owner);
    // With its owner switched off, the light is not put back into the container but doomed.
    owner->SetActive(false);
    way->ChangeParentAndDisable();
    EXPECT_TRUE(light->IsDoomed());

    Ref<SceneObject> forgotten = Take();
    forgotten->SetParent(owner); // which is inactive
    forgotten->SetActive(false);
    // The copy never went back to its container, yet Take must find it and hand it out active.
    EXPECT_EQ(Take(), forgotten);
    EXPECT_TRUE(forgotten->IsActive());
}

TEST_F(ObjectPoolTest, AnOldPoolGoesAwayBesideTheNewOne) {
    pool->CreatePrefabsPoolIfNeeded(spark, 500);
    // The clean-up is spread over frames, but the old pool stops being the current one at once,
    // which lets the next one take over meanwhile.
    pool->StartRoutine(pool->CleanUpCoroutine());
    EXPECT_FALSE(ObjectPool::Get());
    Ref<ObjectPool> next = SceneObject::Make("Next")->AddComponent<ObjectPool>();
    for (int i = 0; i < 10; ++i) Engine::Frame(0.02f);
    EXPECT_FALSE(pool);
    EXPECT_EQ(ObjectPool::Get(), next);
}
}
