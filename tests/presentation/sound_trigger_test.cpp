/*
 * Checks how a trigger hands out pooled sound emitters. The fixture starts a practice room,
 * empties the pools and builds a trigger with a menu sound. Each test then calls Play and inspects
 * the emitter it returns, or the pool kept under the trigger's path. The pools are static and
 * shared by triggers, so they are reset before each test.
 */
#include "presentation/sound/sound_trigger.h"

#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/audio/sound_event_emitter.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
class SoundTriggerTest : public testing::Test {
protected:
    GameBench game;
    Ref<SoundTrigger> trigger;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Frames(2);
        SoundTrigger::ResetToInitialValues();
        trigger = SceneObject::Make("Trigger")->AddComponent<SoundTrigger>();
        trigger->eventPath = "event:/UserInterface/Interface_Menu/Menu_Back";
    }
    // The switch is static too; left on, it would change what later tests hear.
    void TearDown() override { DeveloperTools::disableNonEventSounds = false; }

    std::vector<Ref<SceneObject>>& Emitters() { return SoundTrigger::emitterPools[trigger->eventPath].list; }
    static Ref<SoundEventEmitter> SoundOf(const Ref<SceneObject>& emitter) {
        return emitter->GetComponent<SoundEventEmitter>();
    }
};

TEST_F(SoundTriggerTest, EmittersAreSharedUpToTheLimitAndUsedAgain) {
    trigger->limit = 3;
    Ref<SceneObject> first = trigger->Play();
    trigger->Play();
    trigger->Play();
    EXPECT_EQ(Emitters().size(), 3u);
    EXPECT_TRUE(SoundOf(first)->IsPlaying());
    EXPECT_EQ(trigger->Play(), first); // all are busy: the one whose turn it is
    EXPECT_EQ(Emitters().size(), 3u);

    game.Seconds(1);
    for (const Ref<SceneObject>& emitter : Emitters()) EXPECT_FALSE(emitter->IsActive());
    // The fourth Play took the first emitter, so by turn the second would follow; with all of them
    // idle, the first is expected again.
    EXPECT_EQ(trigger->Play(), first);
    EXPECT_TRUE(first->IsActive());

    SoundTrigger::ResetToInitialValues();
    game.Frames(1);
    // The reset destroys the pooled emitters, and a Ref to a destroyed object tests false.
    EXPECT_FALSE(first);
    EXPECT_TRUE(trigger->Play());
}

TEST_F(SoundTriggerTest, AnEmitterStartsOnceAFrame) {
    trigger->limit = 1;
    Ref<SceneObject> emitter = trigger->Play();
    game.Frames(3);
    const float before = SoundOf(emitter)->timePlaying;
    EXPECT_GT(before, 0);
    trigger->Play();
    SoundInstance* sound = SoundOf(emitter)->EventInstance();
    EXPECT_EQ(SoundOf(emitter)->timePlaying, 0);
    // This Play falls in the same frame as the one before, so it must keep that sound instance
    // instead of starting another.
    trigger->Play();
    EXPECT_EQ(SoundOf(emitter)->EventInstance(), sound);
}

TEST_F(SoundTriggerTest, SoundsStartAtTheirSourceAsLoudAsTheirTriggerSays) {
    trigger->eventVolume = 0.5f;
    Ref<SceneObject> source = SceneObject::Make("Lamp");
    source->SetPosition({3, 4});
    Ref<SceneObject> emitter = trigger->Play(source);
    EXPECT_EQ(emitter->Position(), Vec3(3, 4));
    EXPECT_EQ(emitter->name, "Trigger");
    EXPECT_EQ(SoundOf(emitter)->gameSoundVolume, 0.5f);
    trigger->Object().name = "TriggerHumanoidPain";
    EXPECT_EQ(SoundOf(trigger->Play())->gameSoundVolume, 0.1f);
}

TEST_F(SoundTriggerTest, SomeTriggersAreSilent) {
    trigger->isWIPSound = true;
    EXPECT_FALSE(trigger->Play());
    DeveloperTools::disableNonEventSounds = true;
    // The trigger is still marked as WIP; with the switch on it plays.
    EXPECT_TRUE(trigger->Play());
    trigger->eventPath.clear();
    EXPECT_FALSE(trigger->Play());
}
}
