/*
 * Opens the windows of NPCs and runs in a real game and leaves them as a player would.
 * WindowByHandTest takes its cases from both window tables, joined into one list, checks in German
 * that texts fit several screen shapes, and then clicks or touches buttons until no window is
 * shown. RunWindowTest presses at random instead and checks that the run either goes on or has
 * come to an end. Both rely on InteractableItemUI::Shown(), which is null once the last window has
 * closed, to steer their loops.
 */
#include "engine/data/texts.h"
#include "engine/input/scripted_input.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_rect.h"
#include "npc_windows.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

namespace {
// One shape for both kinds of window, so that a single parameterised test can run them. The open
// function has to leave the window on the screen, since the tests look for it right afterwards.
struct AnyWindow {
    const char* name;
    int book;
    std::function<void(GameBench&)> open;
};

std::vector<AnyWindow> AllWindows() {
    std::vector<AnyWindow> all;
    // The lambda keeps a reference to the table's element and runs only later, inside the test, so
    // kNpcWindows has to outlive this function. These windows are opened in book 0; run windows
    // bring their own book.
    for (const NpcWindow& window : kNpcWindows)
        all.push_back({window.name, 0, [&window](GameBench& game) { PutBesideHero(game, window), PressUse(game); }});
    for (const RunWindow& window : kRunWindows) all.push_back({window.name, window.book, window.open});
    return all;
}

class WindowByHandTest : public testing::TestWithParam<AnyWindow> {
protected:
    static constexpr int kScreenHeight = 720;

    // The run has to exist before the window can be opened in it. The waits let the room settle
    // first and then the window finish appearing, so that sizes aren't measured halfway.
    void Open(int width) {
        game.StartRun(GetParam().book);
        Renderer::SetScreen(width, kScreenHeight, false);
        Texts::SetLanguage("de");
        game.Seconds(0.5f);
        GetParam().open(game);
        game.Seconds(0.7f);
    }

    void ExpectTextsToFit(int width) {
        constexpr float kSlack = 4; // pixels
        Renderer::SetScreen(width, kScreenHeight, false);
        game.Frames(3);
        // The rectangle takes a corner and a size, so the slack counts twice in the size: at width
        // 1280 it starts at -4, is 1288 wide and ends at 1284.
        const Rect screen{-kSlack, -kSlack, float(width) + 2 * kSlack, kScreenHeight + 2 * kSlack};
        for (const Ref<Label>& label : InteractableItemUI::Shown()->GetComponentsInChildren<Label>()) {
            if (label->text.empty() || !label->IsEnabled()) continue;
            const UiRect& box = RectOf(*label);
            EXPECT_TRUE(screen.Contains(box.Bounds().Min()) && screen.Contains(box.Bounds().Max()))
                << label->text << " leaves a screen of width " << width;
            EXPECT_LE(label->TextSize().x, box.Size().x + kSlack) << label->text;
            // Height is compared only for text of several lines; a single line may be taller than
            // its box without failing.
            if (label->LineCount() > 1) {
                EXPECT_LE(label->TextSize().y, box.Size().y + kSlack) << label->text;
            }
        }
    }

    // What the hero pays with stays readable beside the window.
    static void ExpectPurseToBeSeen() {
        const InteractableItemUI& window = *InteractableItemUI::Shown();
        const bool takesGold = window.currency == InteractableItemUI::Currency::GoldenInk;
        const Label& purse = takesGold ? *Hud()->goldenInkText : *Hud()->healthBars.at(0)->healthTxt;
        // The extent comes from the drawn text around the middle of its box, not from the box,
        // which may be larger than what is written in it. Only two opposite corners are tested
        // against each sheet.
        const Vec2 middle = RectOf(purse).Bounds().Center(), half = purse.TextSize() / 2;
        for (const char* sheet : {"Paper", "Header"})
            if (const Ref<SceneObject> found = window.Object().FindChild(sheet))
                for (const Vec2 corner : {middle - half, middle + half})
                    EXPECT_FALSE(found->GetComponent<UiRect>()->Bounds().Contains(corner)) << sheet << purse.text;
    }

    // The first choice is the window's own; later ones take the way out where there is one.
    static Ref<Button> NextButton(bool isFirst) {
        // The list begins with the window's own buttons and gets the right prompt put in front. On
        // the first step the left prompt goes last, giving right, own, left; on later steps it
        // goes first, giving left, right, own.
        const UIButtons& prompts = *UIRoot::Get()->UIButtons();
        std::vector<Ref<Button>> buttons = InteractableItemUI::Shown()->GetComponentsInChildren<Button>();
        buttons.insert(buttons.begin(), prompts.RightButtons.at(0)->GetComponent<Button>());
        buttons.insert(isFirst ? buttons.end() : buttons.begin(), prompts.LeftButtons.at(0)->GetComponent<Button>());
        // Hidden or disabled buttons are passed over, and null means that nothing can be pressed;
        // LeaveByPointer turns that into a failure.
        const auto usable = std::ranges::find_if(
            buttons, [](const Ref<Button>& button) { return button->Object().IsActive() && button->IsInteractable(); });
        return usable == buttons.end() ? nullptr : *usable;
    }

    // A mouse has to be over the button before it is pressed, while a touch brings its place
    // along. Two frames pass after each change, so that press and release are seen as separate
    // events.
    void Hit(const Button& button, bool isTouch) {
        const Vec2 place = RectOf(button).Bounds().Center();
        if (!isTouch) Hands::MoveMouse(place);
        game.Frames(2);
        for (const bool isDown : {true, false}) {
            if (isTouch)
                Hands::Touch(1, isDown ? Hands::Finger::Down : Hands::Finger::Up, place);
            else
                Hands::SetMouse(0, isDown);
            game.Frames(2);
        }
    }

    void LeaveByPointer(bool isTouch) {
        ASSERT_TRUE(InteractableItemUI::Shown());
        for (int step = 0; InteractableItemUI::Shown(); ++step) {
            ASSERT_LT(step, 10) << "the window does not close";
            const Ref<Button> button = NextButton(step == 0);
            ASSERT_TRUE(button) << "nothing can be chosen in " << InteractableItemUI::Shown()->Class().name;
            Hit(*button, isTouch);
            // The wait ends as soon as the window closes, but a window that stays open for another
            // choice costs the full 1.2 seconds, and then the next step picks again.
            game.Until([] { return !InteractableItemUI::Shown(); }, 1.2f);
            game.Frames(3); // one window may lead to the next
        }
        // On story levels the HUD is expected to stay invisible after the window, so the wanted
        // alpha is 0 there and 1 elsewhere.
        const bool isTold = CurrentRoom()->isStoryLevel; // the author's story goes on there
        EXPECT_EQ(Hud()->GetComponent<CanvasGroup>()->alpha, isTold ? 0 : 1) << "the HUD is not back";
    }

    GameBench game;
};

TEST_P(WindowByHandTest, FitsInGermanAndCanBeFinishedByMouse) {
    Open(1280);
    ASSERT_TRUE(InteractableItemUI::Shown());
    for (const int width : {1280, 960, 1680}) { // 16:9, 4:3, 21:9
        ExpectTextsToFit(width);
        ExpectPurseToBeSeen();
    }
    LeaveByPointer(false);
}

TEST_P(WindowByHandTest, CanBeFinishedByTouch) {
    Open(960);
    LeaveByPointer(true);
}
INSTANTIATE_TEST_SUITE_P(, WindowByHandTest, testing::ValuesIn(AllWindows()),
                         [](const auto& window) { return window.param.name; });

class RunWindowTest : public testing::TestWithParam<RunWindow> {
protected:
    GameBench game;
};

TEST_P(RunWindowTest, RandomPressesEndInPlayOrInTheEndOfTheRun) {
    for (int run = 0; run < 4; ++run) {
        game.StartRun(GetParam().book);
        game.Seconds(0.5f);
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        GetParam().open(game);
        ASSERT_TRUE(InteractableItemUI::Shown());
        // PressAtRandom returns what is added to the count, so the limit of 3000 is on presses,
        // not on rounds of the loop.
        for (int presses = 0; InteractableItemUI::Shown(); presses += PressAtRandom(game))
            ASSERT_LT(presses, 3000) << "the window does not close";
        // Two outcomes count: the hero is dead or in another world than the book he began in, or
        // play has truly resumed, with health left, time running, and both control and the use key
        // given back.
        const auto hasEnded = [&] {
            if (hero->isDead || World::FindInstance()->worldIndex != GetParam().book) return true;
            return hero->playerData.Health > 0 && Time::Scale() > 0 && hero->isInControl && !hero->blockUseInput;
        };
        EXPECT_TRUE(game.Until(hasEnded, 3));
        EXPECT_FALSE(hero->inventory->GetItemByType(ItemType::Resurrection));
        EXPECT_LE(hero->challengeComponents.size(), 1u);
        game.Restart();
    }
}
INSTANTIATE_TEST_SUITE_P(, RunWindowTest, testing::ValuesIn(kRunWindows),
                         [](const auto& window) { return window.param.name; });
}
