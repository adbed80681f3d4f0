/*
 * These tests start a real game and check which sounds play. The helper at the top reads the
 * active emitters out of the shared static pools of SoundTrigger and then resets them, so a test
 * calls it once to throw away earlier noise and again after the action it measures. Names are
 * joined with spaces, so an exact comparison with one name also fails if a second sound plays. The
 * later tests look at a looping emitter directly instead.
 */
#include "../hero/hero_test.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "menu_screens.h"
#include "presentation/sound/play_sound_on_button_action.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/options/options_panel.h"
#include "ui/options/options_row.h"
#include "ui/ui_root.h"

namespace {
// What is heard since the last time that was asked, by the names of the triggers.
std::string Heard() {
    std::string names;
    for (const auto& [path, pool] : SoundTrigger::emitterPools)
        for (const Ref<SceneObject>& emitter : pool.list)
            if (emitter && emitter->IsActive()) names += (names.empty() ? "" : " ") + emitter->name;
    SoundTrigger::ResetToInitialValues();
    return names;
}

TEST(ButtonSoundsTest, OnlyWhatThePlayerSelectsIsHeardAndOnlyOnceInAMoment) {
    GameBench game;
    game.Start();
    ASSERT_TRUE(game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20));
    game.Seconds(0.3f);
    game.Press("Submit");
    game.Seconds(1);
    // Drops the sounds of starting up and of the press, so that the first move is measured alone.
    Heard();
    auto selected = [] { return EventSystem::Current()->Selected(); };
    const Ref<SceneObject> first = selected();
    // A short push and a full release, so that the next call counts as a new push and not as the
    // same one held on.
    auto move = [&](float way) {
        game.Hold("VerticalMenu", way);
        game.Frames(2);
        game.Release("VerticalMenu");
        game.Frames(2);
    };
    move(-1);
    EXPECT_NE(selected(), first);
    EXPECT_EQ(Heard(), "TriggerUISelectDown");
    move(1);
    EXPECT_EQ(Heard(), ""); // too soon
    game.Seconds(0.3f);
    // Goes down once more only so that there is a way up again. Its own sound is thrown away
    // below.
    move(-1);
    game.Seconds(0.3f);
    Heard();
    move(1);
    EXPECT_EQ(Heard(), "TriggerUISelect");
    game.Seconds(0.3f);
    // A selection made by code changes the same state as the player's push but must stay silent.
    EventSystem::Current()->Select(first->GetComponent<Selectable>()->down->Object());
    game.Frames(5);
    EXPECT_EQ(Heard(), "");

    first->GetComponent<PlaySoundOnButtonAction>()->PlaySubmitSound();
    EXPECT_EQ(Heard(), "TriggerUIClick");
    first->GetComponent<Selectable>()->interactable = false;
    first->GetComponent<PlaySoundOnButtonAction>()->PlaySubmitSound();
    EXPECT_EQ(Heard(), "TriggerUIClick") << "the press itself has locked it";
    // The lock counts from the next frame on. In the frame of the press the sound still comes
    // through.
    game.Frames(1);
    first->GetComponent<PlaySoundOnButtonAction>()->PlaySubmitSound();
    EXPECT_EQ(Heard(), "");
}

TEST(ButtonSoundsTest, AClickOnATabOrAVolumeIsHeardOnce) {
    GameBench game;
    MenuScreens::GoTo(game, MainMenu::Panel::Main);
    Menu().GoToPanel(MainMenu::Panel::Options, MainMenu::Panel::Main, Menu().ScreenOf(MainMenu::Panel::Main));
    game.Seconds(0.5f);
    const OptionsPanel& options = *UIRoot::Get()->OptionsPanel();
    const Ref<SceneObject> tab = options.toggleTabs.at(1)->Object(),
                           louder = options.Object().FindChild("SoundVolume")->GetComponent<OptionsRow>()->more;
    for (const Ref<SceneObject>& widget : {tab, louder}) {
        const Vec2 place = widget->GetComponent<UiRect>()->Bounds().Center();
        Hands::MoveMouse(place);
        // Moving the mouse onto the widget may make a sound of its own, so that is waited out and
        // dropped before the click.
        game.Seconds(0.6f);
        Heard();
        MenuTools::Click(game, place);
        EXPECT_EQ(Heard(), "TriggerUIClick") << widget->name;
    }
}

class CollisionSoundTest : public HeroTest {};

TEST_F(CollisionSoundTest, AFallIsHeardAndLyingStillIsNot) {
    Enter("Slopes");
    game.Put("JungleBarrel", Vec2(hero->Position()) + Vec2(1.5f, 4));
    game.Frames(10);
    Heard();
    std::string heard;
    // Stops at the first sound, or after 90 frames with an empty string, which fails the
    // comparison.
    for (int i = 0; i < 90 && heard.empty(); ++i) {
        game.Frames(1);
        heard = Heard();
    }
    EXPECT_EQ(heard, "Knock");
    // Time for the barrel to come to rest. The bumps on the way are dropped before the silent half
    // second.
    game.Seconds(2);
    Heard();
    game.Seconds(0.5f);
    EXPECT_EQ(Heard(), "");
}

class QuietInPauseTest : public HeroTest {};

TEST_F(QuietInPauseTest, ALoopThatAppearsInAPauseIsHeardAfterIt) {
    Enter("Slopes");
    game.Press("Pause");
    game.Frames(3);
    ASSERT_EQ(Time::Scale(), 0);
    const Ref<SceneObject> wasp = game.Put("W01_Wasp_01", Vec2(hero->Position()) + Vec2(6, 4));
    const Ref<SoundEventEmitter> buzz = wasp->FindChild("Buzz")->GetComponent<SoundEventEmitter>();
    ASSERT_TRUE(buzz->IsPlaying());
    // The emitter counts as playing although its event is held, so both have to be checked.
    EXPECT_TRUE(buzz->EventInstance()->paused);
    game.Press("Pause");
    game.Seconds(0.5f);
    EXPECT_FALSE(buzz->EventInstance()->paused);
}

class AuthorsCurseTest : public HeroTest {};

TEST_F(AuthorsCurseTest, IsSwallowedOnceThoughItsHeroComesBackToLife) {
    Enter("Slopes");
    const Ref<SceneObject> curse = game.Put("Player_Chaos_Particle", Vec2(hero->Position()));
    const SoundEventEmitter& sound = *curse->GetComponent<SoundEventEmitter>();
    curse->SetActive(true);
    game.Frames(1);
    EXPECT_TRUE(sound.IsPlaying());
    game.Seconds(2);
    // Off and on again stands for the hero's return. The first activation has used up the sound.
    curse->SetActive(false);
    curse->SetActive(true);
    game.Frames(1);
    EXPECT_FALSE(sound.IsPlaying());
}
}
