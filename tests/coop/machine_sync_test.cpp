/*
 * Checks that a cannon takes over the position the host sends for it, and that other objects and
 * impossible positions are left alone. Both devices share one scene, so there is only one machine:
 * it is sent from one place, moved away, and must be back once the client has read the message.
 * Objects are found by their id in the current level, so they have to be registered with
 * UpdatePersistentObject first.
 */
#include "coop/messages/enemy_messages.h"
#include "expected_errors.h"
#include "hazards/traps/fire_cannon_01.h"
#include "two_devices.h"
#include "world/persistent_object.h"
#include "world/world.h"

namespace {
struct MachineSyncTest : testing::Test {
    void SetUp() override { Engine::Start({.window = false, .seed = 1}); }
    void TearDown() override { Engine::Stop(); }
};

TEST_F(MachineSyncTest, AMachineIsWhereTheHostHasItWhateverElseComesIn) {
    TwoDevices two;
    const Ref<SceneObject> place = SceneObject::Make("World");
    place->SetActive(false); // only its room is wanted
    World::instance = place->AddComponent<World>();
    World::instance->currentLevel = std::make_shared<Level>();
    const auto machine = SceneObject::Make("Cannon")->AddComponent<PersistentObject>();
    const auto cannon = machine->Object().AddComponent<FireCannon_01>();
    machine->SceneUniqueObjectID = 7;
    TorvexMultiplayer::UpdatePersistentObject(*machine);

    struct Case {
        int id;
        Vec2 told;
        Vec3 place;
        float before, after; // seconds on the cannon's clock
    };
    // The first two cases differ only in the clock: 0.1 seconds is left as it is, 0.3 is set back
    // to 0. In the third nothing is registered under 8, so the machine stays at (1, 1, 5) and its
    // clock at 0.3.
    for (const Case& c : {Case{7, {3, 4}, {3, 4, 0}, 0.1f, 0.1f}, Case{7, {3, 4}, {3, 4, 0}, 0.3f, 0},
                          Case{8, {3, 4}, {1, 1, 5}, 0.3f, 0.3f}}) {
        two.host.Use();
        machine->SceneUniqueObjectID = c.id;
        machine->SetPosition(c.told);
        MachineSyncMessage::Send(*machine);
        machine->SetPosition({1, 1, 5});
        cannon->currentTime = c.before;
        two.Frames(3);
        EXPECT_EQ(machine->Position(), c.place);
        EXPECT_EQ(cannon->currentTime, c.after);
    }
    const auto door = SceneObject::Make("Door")->AddComponent<PersistentObject>();
    door->SceneUniqueObjectID = 9;
    TorvexMultiplayer::UpdatePersistentObject(*door);
    two.host.Use();
    MachineSyncMessage::Send(*door);
    door->SetPosition({1, 1, 5});
    two.Frames(3);
    // The door is registered too, but has no cannon, so the message doesn't move it.
    EXPECT_EQ(door->Position(), Vec3(1, 1, 5));

    const ExpectedErrors errors{"position is out of range"};
    two.host.Use();
    auto& lie = MachineSyncMessage::instance();
    lie.persistentObjectID = 7;
    lie.position = {std::numeric_limits<float>::infinity(), 4};
    lie.Write();
    two.Frames(3);
    // Still where the last case left it: the infinite position is reported and not applied.
    EXPECT_EQ(machine->Position(), Vec3(1, 1, 5));
    World::instance = nullptr;
}
}
