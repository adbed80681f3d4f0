/*
 * Makes sounds from a YAML text with the sound maker, plays them in an engine without a window and
 * judges the samples that come out. The bundle is built once for a suite, while the engine starts
 * and stops around each test. A test starts a sound through Play, lets time pass with Hear, which
 * runs one engine frame of the given length, and compares the strength and pitch of that frame
 * with what the YAML promises. Time passes just through these frames, so positions can be checked
 * to the millisecond. The emitter tests do the same through a scene component, and the last tests
 * run the maker itself on a full disk and on faulty texts.
 */
#include "engine/audio/sound_event_emitter.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/engine.h"
#include "engine/log.h"
#include "engine/physics/collider.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/workers.h"
#include "sounds.h"
#include "yaml.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

#include <sys/resource.h>

namespace fs = std::filesystem;

namespace {
// Sounds so faint that the limiter leaves them alone.
constexpr const char* kSounds = R"(
sound: event:/UserInterface/Tone
volume: 0.3
layers: synth 1 sine 500
---
sound: event:/World/Tone
volume: 0.3
distance: [10, 50]
layers: synth 1 sine 500
---
sound: event:/UserInterface/DeepTone
volume: 0.3
layers: synth 1 sine 150
---
sound: event:/UserInterface/ToneAndRumble
volume: 0.3
layers: [synth 1 sine 500, synth 1 sine 12]
---
sound: event:/UserInterface/Square
volume: 0.3
layers: synth 0.5 square 500
---
sound: event:/UserInterface/LateSquare
volume: 0.3
layers: synth 0.5 square 500 pad 0.05
---
sound: event:/UserInterface/Loop
volume: 0.3
loop: true
fade: 0.2
layers: synth 0.5 sine 500
parameters:
  Damage: {range: [0, 10], volume: [1, 0], pitch: [1, 2]}
---
sound: event:/UserInterface/LongLoop
volume: 0.3
loop: true
layers: synth 9 sine 500
---
sound: event:/UserInterface/MidWave
volume: 0.3
loop: true
layers: synth 0.5 sine 100 0 25
---
sound: event:/UserInterface/LongMidWave
volume: 0.3
loop: true
layers: synth 9 sine 100 0 25
---
# Silent for 6 seconds, so that a seek can be heard.
sound: event:/UserInterface/Late
volume: 0.3
layers: synth 4 sine 500 pad 6
---
sound: event:/UserInterface/Steps
volume: 0.3
parameters:
  Run: {groups: 2}
variants:
  - synth 0.1 sine 300
  - synth 0.1 sine 600
  - synth 0.1 sine 1200
  - synth 0.1 sine 2400
  - synth 0.1 sine 3600
  - synth 0.1 sine 4800
)";

class AudioTest : public testing::Test {
protected:
    // Static because the suite's set-up is static. The process id in the name keeps two runs at
    // the same time out of each other's files. EmitterTest inherits the set-up and the tear-down,
    // so the folder is made and removed again for that suite.
    static inline std::string folder;

    static void SetUpTestSuite() {
        folder = (fs::temp_directory_path() / ("torvex-audio-" + std::to_string(getpid()))).string();
        fs::create_directories(folder);
        WriteFile(folder + "/sounds.yaml", kSounds);
        BundleWriter bundle;
        Faults faults;
        std::set<std::string> used;
        MakeSounds(folder + "/sounds.yaml", bundle, faults, used);
        ASSERT_EQ(faults.list, std::vector<std::string>());
        bundle.Save(folder + "/sounds.bundle");
    }
    static void TearDownTestSuite() { fs::remove_all(folder); }
    void SetUp() override { Engine::Start({.contentFolder = folder, .window = false, .seed = 1}); }
    void TearDown() override {
        // Comes before the engine stops: a listener may hold references to locals of the test
        // body, which are gone by now, and a line logged while stopping would still reach it.
        StopListeningToLog();
        Engine::Stop();
    }

    // Nothing is heard until the next frame, so a test can still set the position, volume,
    // parameters or the object to follow, and the first samples will obey. The result may be
    // dropped; ADroppedLoopFadesAndADroppedShotRingsOut shows what happens then.
    static std::shared_ptr<SoundInstance> Play(std::string_view path) {
        const SoundEvent& event = *SoundEvent::Find(path);
        Sound::Preload(event); // a long one would begin when a worker has read it
        Workers::Finish();
        std::shared_ptr<SoundInstance> sound = Sound::Make(event);
        sound->Start();
        return sound;
    }
    struct Level {
        float left = 0, right = 0;
        int pitch = 0; // Hz, by the number of times it crosses zero
        float Both() const { return (left + right) / 2; }
    };
    // Runs one frame and gives the root mean square of its samples, for left and right apart; they
    // lie interleaved, left first. The frame must have left samples, since the sums are divided by
    // their number. A test that expects none calls Engine::Frame itself.
    static Level Hear(float seconds) {
        Engine::Frame(seconds);
        const std::vector<float>& samples = Sound::LastFrame();
        Level level;
        for (size_t i = 0; i < samples.size(); i += 2) {
            level.left += samples[i] * samples[i];
            level.right += samples[i + 1] * samples[i + 1];
            // Compares a left sample with the left one before it, two places back; the first has
            // none. Crossings between two frames aren't counted.
            if (i && (samples[i] > 0) != (samples[i - 2] > 0)) ++level.pitch;
        }
        auto frames = float(samples.size()) / 2;
        // A wave crosses zero twice in a period. 500 Hz heard for 0.1 s gives about 100 crossings,
        // so 50 periods in a tenth of kRate frames, which is 500 again. One crossing more or less
        // shifts the result by 5 Hz at 0.1 s and by 10 Hz at 0.05 s, hence the tolerances of the
        // tests.
        level.pitch = int(float(level.pitch) / 2 / frames * Sound::kRate);
        return {std::sqrt(level.left / frames), std::sqrt(level.right / frames), level.pitch};
    }
};

// The tone lasts 1 s. After 0.1 + 8 * 0.1 = 0.9 s it must still play; another 0.1 s brings it to
// its end and the short frame past it.
TEST_F(AudioTest, AOneShotIsHeardOnceAndEnds) {
    std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Tone");
    EXPECT_GT(Hear(0.1f).Both(), 0.1f);
    EXPECT_EQ(sound->Position(), 100);
    for (int i = 0; i < 8; ++i) Hear(0.1f);
    EXPECT_TRUE(sound->IsPlaying());
    Hear(0.1f);
    Hear(0.01f);
    EXPECT_FALSE(sound->IsPlaying());
    EXPECT_EQ(Hear(0.1f).Both(), 0);
}

// A square wave has its full height from its first sample, so without a ramp it would begin with a
// leap. LateSquare has 0.05 s of silence in front, which shows that the ramp belongs to where the
// layer begins, not to where the sound does.
TEST_F(AudioTest, EachLayerGrowsLoudInsteadOfBeginningWithATick) {
    for (const char* path : {"event:/UserInterface/Square", "event:/UserInterface/LateSquare"}) {
        const std::shared_ptr<SoundInstance> sound = Play(path);
        Hear(0.2f);
        const std::vector<float>& samples = Sound::LastFrame();
        const auto first = std::ranges::find_if(samples, [](float sample) { return std::abs(sample) > 1e-4f; });
        // Makes sure that a sample was found and that the index 10 below lies within the frame.
        ASSERT_GT(samples.end() - first, 1000) << path;
        // Ten places on are five stereo frames, so the wave must still be below a quarter of its
        // height there.
        EXPECT_LT(std::abs(first[10]), std::ranges::max(samples) / 4) << path;
        sound->Stop(false);
        // Lets the cut sound drain from the output, so that the next path begins in silence.
        Hear(0.1f);
        Hear(0.1f);
    }
}

// A tick is a leap between two samples that the wave itself doesn't have.
TEST_F(AudioTest, ALoopStartsRestsAndGoesOnWithoutATick) {
    // Both waves begin a quarter of a period in, at their crest, where a start without a ramp
    // leaps the most. One loop lasts 0.5 s, the other 9 s, long enough to be read by a worker.
    for (const char* path : {"event:/UserInterface/MidWave", "event:/UserInterface/LongMidWave"}) {
        // Holds the last left sample from one frame to the next, so that a leap on the border
        // between two frames counts too. It begins at 0, the silence before the sound.
        float last = 0;
        const auto steepest = [&last](float seconds) {
            Hear(seconds);
            float leap = 0;
            for (size_t i = 0; i < Sound::LastFrame().size(); i += 2)
                leap = std::max(leap, std::abs(Sound::LastFrame()[i] - std::exchange(last, Sound::LastFrame()[i])));
            return leap;
        };
        const std::shared_ptr<SoundInstance> sound = Play(path);
        const float start = steepest(0.1f);
        const float usual = steepest(0.1f);
        ASSERT_GT(usual, 0.001f) << path;
        EXPECT_LT(start, 1.5f * usual) << path;
        // Three rests and three returns. 0.0171 s are 1.71 periods at 100 Hz, so the switches fall
        // on different points of the wave. The second frame after a switch catches a tick that
        // comes late.
        for (int i = 0; i < 6; ++i) {
            sound->paused = !sound->paused;
            EXPECT_LT(steepest(0.0171f), 1.5f * usual) << path << " " << i;
            EXPECT_LT(steepest(0.0171f), 1.5f * usual) << path << " " << i;
            if (sound->paused) {
                // The first of these frames may still hold the end of the fade; the second must be
                // exactly silent.
                Hear(0.02f);
                EXPECT_EQ(Hear(0.02f).Both(), 0) << path;
            }
        }
        // A resting sound doesn't move on, yet a stop must end it, and taking the pause away later
        // must not bring it back.
        sound->paused = true;
        Hear(0.1f);
        sound->Stop();
        Hear(0.1f);
        sound->paused = false;
        EXPECT_FALSE(sound->IsPlaying()) << path;
        EXPECT_EQ(Hear(0.1f).Both(), 0) << path;
        last = 0;
    }
}

// Hear measures plain strength, while the volume in the YAML stands for loudness to the ear. At
// the same volume of 0.3 the 150 Hz tone must therefore be over 1.5 times as strong as the 500 Hz
// one, and a 12 Hz rumble beside the tone must leave the strength about the same.
TEST_F(AudioTest, LoudnessIsWhatTheEarHears) {
    const auto strength = [](const char* path) {
        const std::shared_ptr<SoundInstance> sound = Play(path);
        Hear(0.2f); // the first sound of all begins a little late
        const float heard = Hear(0.2f).Both();
        sound->Stop(false);
        return heard;
    };
    const float tone = strength("event:/UserInterface/Tone");
    EXPECT_NEAR(strength("event:/UserInterface/ToneAndRumble") / tone, 1, 0.1f);
    EXPECT_GT(strength("event:/UserInterface/DeepTone") / tone, 1.5f);
}

TEST_F(AudioTest, ManySoundsAtOnceDoNotClip) {
    // One tone alone measures over 0.1, so thirty that start together would add up to more than 3
    // without the limiter. It has to hold the peak at 1, with a little room for rounding, and
    // still leave the mix strong.
    for (int i = 0; i < 30; ++i) Play("event:/UserInterface/Tone");
    EXPECT_GT(Hear(0.2f).Both(), 0.5f);
    EXPECT_LE(std::ranges::max(Sound::LastFrame()), 1.001f);
}

TEST_F(AudioTest, VolumePitchAndParametersActWhileItPlays) {
    std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Loop");
    Hear(0.1f);
    Level full = Hear(0.1f);
    EXPECT_NEAR(full.pitch, 500, 15);
    // Damage runs from 0 to 10, volume from 1 to 0 and pitch from 1 to 2 with it. At 5 that makes
    // half the volume and 1.5 * 500 = 750 Hz. 99 counts as 10, which is silence; a heardPitch of 0
    // skips the pitch there, as silence has none.
    struct {
        float volume, pitch, damage, heardVolume;
        int heardPitch;
    } cases[] = {
        {0.5f, 1, 0, 0.5f, 500}, {2, 1, 0, 2, 500}, {1, 2, 0, 1, 1000}, {1, 1, 5, 0.5f, 750}, {1, 1, 99, 0, 0}};
    for (const auto& c : cases) {
        sound->volume = c.volume;
        sound->pitch = c.pitch;
        sound->SetParameter("Damage", c.damage);
        // Gives the new values a frame to take hold before the measured one.
        Hear(0.1f);
        Level heard = Hear(0.1f);
        EXPECT_NEAR(heard.Both() / full.Both(), c.heardVolume, 0.03f);
        if (c.heardPitch) {
            EXPECT_NEAR(heard.pitch, c.heardPitch, 15);
        }
    }
}

// The loop fades for 0.2 s. The second frame after the stop covers 0.05 s to 0.1 s, where a
// straight fade would go from 0.75 to 0.5, well between the limits of 0.3 and 0.8. After 0.25 s it
// must be over. A cut, in contrast, ends IsPlaying at once, without a frame in between.
TEST_F(AudioTest, AStopFadesOrCuts) {
    std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Loop");
    Hear(0.1f);
    float full = Hear(0.1f).Both();
    sound->Stop(true);
    Hear(0.05f);
    float half = Hear(0.05f).Both();
    EXPECT_GT(half, 0.3f * full);
    EXPECT_LT(half, 0.8f * full);
    EXPECT_TRUE(sound->IsPlaying());
    Hear(0.15f);
    EXPECT_FALSE(sound->IsPlaying());
    EXPECT_EQ(Hear(0.1f).Both(), 0);

    // An instance that has faded out can be started again. The limit is half, because the loop
    // grows loud within this frame.
    sound->Start();
    EXPECT_GT(Hear(0.1f).Both(), 0.5f * full);
    sound->Stop(false);
    EXPECT_FALSE(sound->IsPlaying());
    Hear(0.02f);
    Hear(0.002f); // what the limiter, which looks ahead, still holds
    EXPECT_EQ(Hear(0.1f).Both(), 0);
}

TEST_F(AudioTest, TheNearestListenerHearsAPlacedSound) {
    Ref<SceneObject> source = SceneObject::Make("Source");
    std::shared_ptr<SoundInstance> sound;
    // Places the source before the sound starts and ties them together before the first frame, so
    // that no sample is heard from elsewhere. The two short frames after the cut empty the output
    // for the next place.
    auto hearAt = [&](Vec3 place) {
        source->SetPosition(place);
        sound = Play("event:/World/Tone");
        sound->follows = source;
        Hear(0.05f);
        Level heard = Hear(0.1f);
        sound->Stop(false);
        Hear(0.01f);
        Hear(0.01f);
        return heard;
    };
    Ref<SceneObject> hero = SceneObject::Make("Hero");
    hero->AddComponent<SoundListener>();
    // The distance of the tone is [10, 50]: full up to 10, silent from 50 on. At 30 the rest of
    // the way is (50 - 30) / (50 - 10) = 0.5, and its square gives the quarter expected here. At 9
    // to the right the distance takes nothing away, but the right side must be stronger than the
    // left.
    float full = hearAt({}).Both();
    EXPECT_GT(full, 0.1f);
    EXPECT_NEAR(hearAt({0, 10}).Both(), full, 0.01f);
    EXPECT_NEAR(hearAt({0, 30}).Both(), full / 4, 0.01f);
    EXPECT_EQ(hearAt({0, 51}).Both(), 0);
    Level right = hearAt({9, 0});
    EXPECT_GT(right.right, 1.1f * right.left);

    Ref<SceneObject> friendOfHero = SceneObject::Make("Friend");
    friendOfHero->AddComponent<SoundListener>();
    // The source at 51 is now 9 from the friend, within the full range, while the hero alone would
    // hear nothing. Once the friend is destroyed the hero counts again.
    friendOfHero->SetPosition({0, 60});
    EXPECT_NEAR(hearAt({0, 51}).Both(), full, 0.01f);
    DestroyNow(friendOfHero);
    EXPECT_EQ(hearAt({0, 51}).Both(), 0);
}

// A path that no sound has still gives an instance, one that isn't playing and takes a position
// and a stop without harm. Three plays of the same path make one line in the log.
TEST_F(AudioTest, AnUnknownPathIsLoggedOnceAndEndsAtOnce) {
    int lines = 0;
    ListenToLog([&](LogLevel, const std::string&) { ++lines; });
    for (int i = 0; i < 3; ++i) {
        std::shared_ptr<SoundInstance> sound = Play("event:/Nobody/MadeThis");
        EXPECT_FALSE(sound->IsPlaying());
        sound->SetPosition(100);
        sound->Stop();
        Hear(0.02f);
    }
    EXPECT_EQ(lines, 1);
}

// The sound is 6 s of silence and then 4 s of tone. From 5950 a frame of 49 ms ends at 5999, still
// silent; the next 20 ms reach 6019 and must hold the tone.
TEST_F(AudioTest, APositionIsExactForTheEyeAndTheEar) {
    std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Late");
    sound->SetPosition(5950); // before its first frame
    EXPECT_EQ(sound->Position(), 5950);
    EXPECT_LT(Hear(0.049f).Both(), 0.01f);
    EXPECT_GT(Hear(0.02f).Both(), 0.1f);
    EXPECT_NEAR(sound->Position(), 6019, 1);

    sound->SetPosition(2000);
    // 100 frames of 16 ms lead from 2000 to 3600. The rounding of single frames must not add up to
    // more than 1 ms.
    for (int i = 0; i < 100; ++i) Hear(0.016f);
    EXPECT_NEAR(sound->Position(), 3600, 1);
    sound->paused = true;
    Hear(0.3f);
    EXPECT_NEAR(sound->Position(), 3600, 1);
    sound->paused = false;
    // 7 * 340 ms lead from 3600 to 5980, short of the tone, and the next 30 ms past its beginning.
    // So the ear must agree with the position after a seek, many frames and a pause.
    for (int i = 0; i < 7; ++i) EXPECT_LT(Hear(0.34f).Both(), 0.01f) << sound->Position();
    Hear(0.03f);
    EXPECT_GT(Hear(0.02f).Both(), 0.1f) << sound->Position();

    // 10 ms before the end at 10000, so the two frames run well past it.
    sound->SetPosition(9990);
    Hear(0.1f);
    Hear(0.1f);
    EXPECT_FALSE(sound->IsPlaying());
}

TEST_F(AudioTest, LoopsHaveNoGap) {
    for (const char* path : {"event:/UserInterface/Loop", "event:/UserInterface/LongLoop"}) {
        std::shared_ptr<SoundInstance> sound = Play(path);
        float length = sound->Event().lengths.at(0);
        // Starts 200 ms before the end and hears 100 + 20 + 30 * 10 = 420 ms, so the loop wraps
        // and stands at 220. The small frames hold 5 periods of the tone, so their strength is
        // steady and a gap of about a millisecond would show.
        sound->SetPosition(int(length * 1000) - 200);
        Hear(0.1f);
        float usual = Hear(0.02f).Both();
        for (int i = 0; i < 30; ++i) EXPECT_NEAR(Hear(0.01f).Both(), usual, 0.1f * usual) << path << " " << i;
        EXPECT_NEAR(sound->Position(), 220, 2) << path;
        sound->Stop(false);
        Hear(0.01f);
    }
}

// Play would preload the sound, so it is made directly here. The position stays at 0 during the
// frame in which it is still being read; the time spent waiting isn't skipped, and the next frame
// ends at 100.
TEST_F(AudioTest, ALongSoundIsHeardFromItsBeginningAlsoWhenItHasToBeReadFirst) {
    const std::shared_ptr<SoundInstance> sound = Sound::Make(*SoundEvent::Find("event:/UserInterface/LongLoop"));
    sound->Start();
    Hear(0.1f);
    EXPECT_EQ(sound->Position(), 0);
    EXPECT_GT(Hear(0.1f).Both(), 0.09f); // it grows loud at first
    EXPECT_EQ(sound->Position(), 100);
}

// The second of two equal tones makes the sound twice as strong only where their waves meet.
TEST_F(AudioTest, ASoundJoinsInToTheSample) {
    const std::shared_ptr<SoundInstance> first = Play("event:/UserInterface/LongLoop");
    first->volume = 0.5f;
    Hear(0.1f);
    // The lengths aren't whole numbers of periods, so the second sound joins at different points
    // of the wave: 0.0101 s are 5.05 periods at 500 Hz. If it came a quarter of a period off, half
    // a millisecond, the sum would be 1.41 times as strong instead of 2.
    for (const float seconds : {0.0101f, 0.0333f, 0.0707f}) {
        const float alone = Hear(seconds).Both();
        const std::shared_ptr<SoundInstance> second = Play("event:/UserInterface/LongLoop");
        second->volume = 0.5f;
        second->JoinIn(*first);
        Hear(seconds);
        EXPECT_NEAR(Hear(0.1f).Both() / alone, 2, 0.1f) << seconds;
        second->Stop(false);
        Hear(0.1f);
    }
}

TEST_F(AudioTest, ASoundThatWasReadAheadNeedsNoDiskToBeHeard) {
    for (const std::string& path : SoundEvent::Paths()) Sound::ReadAhead(path);
    Workers::Finish();
    // With the bundles closed, a sound that still had to be read would stay silent. Make is called
    // directly, since Play would preload.
    Bundles::CloseAll();
    for (const char* path : {"event:/UserInterface/Tone", "event:/UserInterface/Steps"}) {
        const std::shared_ptr<SoundInstance> sound = Sound::Make(*SoundEvent::Find(path));
        sound->Start();
        EXPECT_GT(Hear(0.05f).Both(), 0.1f) << path;
        // Long enough for the 1 s tone to end, so that the next path is heard alone.
        Hear(1);
    }
}

// Run splits the six variants into two groups of three: 0 picks among 300, 600 and 1200 Hz, 1
// among 2400, 3600 and 4800. i / 30 is 0 for the first 30 plays and 1 for the rest. The parameter
// is set after the start, so the variant may not be settled before the first frame.
TEST_F(AudioTest, VariantsChangeEachTimeWithinTheirGroup) {
    int last = 0;
    std::set<int> heard[2];
    for (int i = 0; i < 60; ++i) {
        std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Steps");
        sound->SetParameter("Run", float(i / 30));
        int pitch = Hear(0.05f).pitch / 100;
        EXPECT_NE(pitch, last);
        heard[i / 30].insert(last = pitch);
        Hear(0.1f);
    }
    EXPECT_EQ(heard[0].size(), 3u);
    EXPECT_EQ(heard[1].size(), 3u);
    // The sets are sorted, so this compares the highest pitch of the first group with the lowest
    // of the second.
    EXPECT_LT(*heard[0].rbegin(), *heard[1].begin());
}

// Both must go on where they were: the tone at 200 + 100 = 300 ms and the long sound at 7000 +
// 300. 7000 lies behind its 6 s of silence.
TEST_F(AudioTest, SoundsGoOnWhenTheDeviceChanges) {
    std::shared_ptr<SoundInstance> effect = Play("event:/UserInterface/Tone"),
                                   music = Play("event:/UserInterface/Late");
    music->SetPosition(7000);
    Hear(0.2f);
    Sound::DropDevice();
    EXPECT_GT(Hear(0.1f).Both(), 0.1f);
    EXPECT_NEAR(effect->Position(), 300, 1);
    EXPECT_NEAR(music->Position(), 7300, 1);
}

// The sound system is read once, so this is set before any test starts it. Its list of devices is a file.
const bool isSoundSystemAlsa = setenv("ALSOFT_DRIVERS", "alsa", 1) == 0;

// The path names a file that doesn't exist at first, so no device is found and the engine goes on
// mixing for itself. Once the file describes a device, 6 s of frames must be enough to move over
// to it while the loop plays on.
TEST_F(AudioTest, ADeviceThatComesLateIsHeardFromThenOn) {
    ASSERT_TRUE(isSoundSystemAlsa);
    // Lies beside the folder, not in it, so the tear-down of the suite doesn't remove it and the
    // test has to.
    const std::string devices = folder + "-devices";
    setenv("ALSA_CONFIG_PATH", devices.c_str(), 1);
    // The engine has already started the sound, so it must start again to look for devices under
    // the new path.
    Sound::Stop();
    Sound::Start(true);
    const std::shared_ptr<SoundInstance> sound = Play("event:/UserInterface/Loop");
    Hear(0.1f);                                                      // it grows loud
    for (int i = 0; i < 60; ++i) EXPECT_GT(Hear(0.1f).Both(), 0.1f); // unheard: these are our own samples
    WriteFile(devices, "pcm.default { type null }");
    for (int i = 0; i < 60; ++i) Engine::Frame(0.1f);
    unsetenv("ALSA_CONFIG_PATH");
    fs::remove(devices);
    EXPECT_TRUE(Sound::LastFrame().empty()) << "the device has its own";
    EXPECT_TRUE(sound->IsPlaying());
}

// Nobody keeps the instances here. The tone must still sound after 0.5 s and rings out to its full
// second, whereas a loop would have no end of its own and must be gone after its fade of 0.2 s.
TEST_F(AudioTest, ADroppedLoopFadesAndADroppedShotRingsOut) {
    Play("event:/UserInterface/Tone");
    Hear(0.5f);
    EXPECT_GT(Hear(0.1f).Both(), 0.1f);
    Hear(0.3f);
    Hear(0.3f);
    Play("event:/UserInterface/Loop");
    Hear(0.1f);
    Hear(0.2f);
    EXPECT_EQ(Hear(0.1f).Both(), 0);
}

// Adds an emitter whose object is still inactive, so that a test can set its fields first and
// choose the moment at which it wakes.
class EmitterTest : public AudioTest {
protected:
    Ref<SoundEventEmitter> emitter;

    void SetUp() override {
        AudioTest::SetUp();
        // These are static and would carry over from one test to the next.
        SoundEventEmitter::UpdateCounter = 0;
        SoundEventEmitter::userSoundVolume = 1;
        Ref<SceneObject> object = SceneObject::Make("Emitter");
        object->SetActive(false);
        emitter = object->AddComponent<SoundEventEmitter>();
        emitter->Event = "event:/UserInterface/Tone";
    }
    // The emitter tells frames apart by this counter, so it has to move on along with the engine;
    // otherwise a second Play would count as one in the same frame.
    void Frame() {
        ++SoundEventEmitter::UpdateCounter;
        Hear(0.02f);
    }
};

TEST_F(EmitterTest, StartsOnceAFrameAtMost) {
    emitter->Object().SetActive(true);
    Frame();
    emitter->Play();
    SoundInstance* first = emitter->EventInstance();
    emitter->Play();
    EXPECT_EQ(emitter->EventInstance(), first);
    Frame();
    emitter->Play();
    EXPECT_NE(emitter->EventInstance(), first);
    EXPECT_TRUE(emitter->IsPlaying());
    emitter->Stop();
    EXPECT_FALSE(emitter->IsPlaying());
}

// Switching the object acts at once, without a frame. A time scale of 0 or 1 acts in the next one,
// in which the emitter stops its loop or starts it again.
TEST_F(EmitterTest, PlaysWhileItsObjectIsActiveAndTheGameRuns) {
    emitter->Event = "event:/UserInterface/Loop";
    emitter->PlayEvent = SoundEmitterGameEvent::ObjectEnable;
    emitter->StopEvent = SoundEmitterGameEvent::ObjectDisableOrDestroy;
    emitter->Object().SetActive(true);
    EXPECT_TRUE(emitter->IsPlaying());
    Time::SetScale(0);
    Frame();
    EXPECT_FALSE(emitter->IsPlaying());
    Time::SetScale(1);
    Frame();
    EXPECT_TRUE(emitter->IsPlaying());
    emitter->Object().SetActive(false);
    EXPECT_FALSE(emitter->IsPlaying());
}

TEST_F(EmitterTest, SoundsWhenTheRightThingTouchesIt) {
    emitter->PlayEvent = SoundEmitterGameEvent::TriggerEnter2D;
    emitter->CollisionTag = "Player";
    emitter->Object().AddComponent<BoxCollider>()->isTrigger = true;
    emitter->Object().SetActive(true);
    // The enemy comes first: after the player the emitter would be playing already, and silence
    // could no longer be shown.
    for (const char* tag : {"Enemy", "Player"}) {
        Ref<SceneObject> visitor = SceneObject::Make(tag);
        visitor->tag = tag;
        visitor->AddComponent<BoxCollider>()->isTrigger = true;
        Frame();
        Frame();
        EXPECT_EQ(emitter->IsPlaying(), visitor->tag == "Player");
    }
}

// The strength follows gameSoundVolume * userSoundVolume: 0.5 * 1 at first, then 0.5 * 0.5, which
// is half of it. For music neither factor applies, so the volume of 1 set on the instance stands,
// twice the first value.
TEST_F(EmitterTest, FollowsTheUsersVolumeUnlessItIsMusic) {
    emitter->Event = "event:/UserInterface/LongLoop";
    emitter->gameSoundVolume = 0.5f;
    emitter->Object().SetActive(true);
    emitter->Play();
    Frame();
    Hear(0.05f); // it grows loud
    float half = Hear(0.05f).Both();
    SoundEventEmitter::userSoundVolume = 0.5f;
    Frame();
    EXPECT_NEAR(Hear(0.05f).Both(), half / 2, 0.01f);
    emitter->isMusic = true;
    emitter->EventInstance()->volume = 1;
    Frame();
    EXPECT_NEAR(Hear(0.05f).Both(), half * 2, 0.01f);
}

// A limit for the size of files acts on the programs that make the sound like a disk that fills up.
TEST_F(AudioTest, AFullDiskCutsNoSoundOff) {
    WriteFile(folder + "/whole.yaml", "sound: event:/UserInterface/Whole\nlayers: synth 1 sine 500");
    BundleWriter bundle;
    Faults faults;
    std::set<std::string> used;
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Lowers just the soft limit and keeps the hard one, so that the usual limit can be set again
    // afterwards.
    const rlimit small{20'000, usual.rlim_max};
    // By default this signal ends a process that writes past the limit. Ignored, the write fails
    // with an error instead, and programs started from here inherit both the limit and the
    // ignoring.
    const auto formerHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    MakeSounds(folder + "/whole.yaml", bundle, faults, used);
    // Must come before the bundle is saved, or the limit would hit that file too.
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, formerHandler);
    EXPECT_EQ(faults.list, std::vector<std::string>());
    bundle.Save(folder + "/whole");
    ASSERT_TRUE(Bundles::Open(folder + "/whole"));
    // A length of 1 s shows that the whole tone was made, not just what fitted under the limit.
    EXPECT_NEAR(SoundEvent::Find("event:/UserInterface/Whole")->lengths.at(0), 1, 0.01f);
    fs::remove(folder + "/whole");
}

// Each text must give exactly one fault that contains the fragment beside it. For the one with a
// semicolon, a shell would end the sox command there and make the file oops, so its absence shows
// that the text went to sox as arguments.
TEST_F(AudioTest, FaultsInSoundFilesAreToldWithTheirLine) {
    struct {
        const char *text, *fault;
    } cases[] = {
        {"sound: event:/A\nlayers: synth 1 square 200/60", "bad.yaml:2: sox makes no sound of this"},
        {"sound: event:/A\nlayers: sinth 1", "bad.yaml:2: sox says:"},
        {"sound: event:/A\nlayers: synth 1 sine 200 ; touch oops", "bad.yaml:2: sox says:"},
        {"sound: Hit\nlayers: synth 1 sine 200", "a sound's name begins with event:/"},
        {"sound: event:/A\ntune: none.abc", "none.abc: the file can't be read"},
    };
    for (const auto& c : cases) {
        WriteFile(folder + "/bad.yaml", c.text);
        BundleWriter bundle;
        Faults faults;
        std::set<std::string> used;
        MakeSounds(folder + "/bad.yaml", bundle, faults, used);
        ASSERT_EQ(faults.list.size(), 1u) << c.text;
        EXPECT_NE(faults.list[0].find(c.fault), std::string::npos) << faults.list[0];
    }
    EXPECT_FALSE(fs::exists("oops"));
}
}
