/*
 * Walks the menus once for each pairing of four input devices with three starting panels, and
 * checks that widgets can be reached, texts fit and going back restores the starting panel. The
 * test body opens each screen that starts from its panel, hands it to WalkPages and goes back
 * before the next. WalkPages runs the text and reach checks page by page. Keys and pad follow the
 * selection, while mouse and finger aim at the middle of a widget.
 */
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/data/texts.h"
#include "engine/net/memory_network.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "menu_screens.h"
#include "presentation/devices/ui_button_android_layout.h"
#include "ui/options/options_row.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/widgets/ui_buttons.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

namespace {
// The order matters: the two that point come last, so one comparison with Mouse finds them, and
// NameOfWalk uses the value as an index.
enum class WalkedBy { Keys, Pad, Mouse, Finger };

class MenuWalkTest : public testing::TestWithParam<std::tuple<WalkedBy, MainMenu::Panel>> {
protected:
    GameBench game;
    const WalkedBy device = std::get<0>(GetParam());
    const bool points = device >= WalkedBy::Mouse;
    // Empty unless the pad is the device. Push dereferences it, so the test body has to fill it
    // before the first push.
    std::optional<ScriptedPad> pad;

    static Ref<SceneObject> Selected() { return EventSystem::Current()->Selected(); }
    static Vec2 MiddleOf(const Component& widget) { return RectOf(widget).Bounds().Center(); }

    void Push(Key key, const char* element) {
        for (const bool isDown : {true, false}) {
            device == WalkedBy::Pad ? pad->Set(element, isDown) : Hands::SetKey(key, isDown);
            game.Frames(2);
        }
    }

    void Tap(const Component& widget) {
        // Taken once before the press, so finger down and finger up land on the same place even if
        // the widget moves in between.
        const Vec2 place = MiddleOf(widget);
        if (device == WalkedBy::Mouse) return MenuTools::Click(game, place);
        for (const Hands::Finger step : {Hands::Finger::Down, Hands::Finger::Up}) {
            Hands::Touch(1, step, place);
            game.Frames(2);
        }
    }

    // Keys and pad select the button directly instead of stepping to it, so this tries what the
    // button does and not the way to it.
    void Open(const MenuScreens::Screen& screen) {
        if (screen.open) {
            screen.open();
        } else if (const Ref<Button> button = MenuScreens::ButtonTo(screen); points) {
            Tap(*button);
        } else {
            button->Select();
            Push(Key::Return, "A");
        }
        game.Seconds(1);
    }

    void GoBack() {
        points ? Tap(*Menu().buttons->LeftButtons.at(0)->GetComponent<Button>()) : Push(Key::Escape, "B");
        game.Seconds(1);
    }

    // Steps in all directions from every widget that the steps have reached so far.
    std::set<const SceneObject*> ReachedBySteps() {
        constexpr std::pair<Key, const char*> kSteps[] = {
            {Key::Up, "D-Pad Up"}, {Key::Down, "D-Pad Down"}, {Key::Left, "D-Pad Left"}, {Key::Right, "D-Pad Right"}};
        std::vector<Ref<SceneObject>> queue{Selected()};
        std::set<const SceneObject*> reached{Selected().Get()};
        // A breadth-first search whose queue grows while the loop runs, hence the index and the
        // copied entry: push_back can invalidate iterators and references. If A is selected and B
        // lies below it, A queues B, and the step back from B finds A already in the set, so the
        // loop ends.
        for (size_t i = 0; i < queue.size(); ++i) {
            const Ref<SceneObject> from = queue[i];
            // Sideways steps on these are for the value, so only the first two entries of kSteps,
            // up and down, are tried from them.
            const bool holdsValue = from->GetComponent<OptionsRow>() || from->GetComponent<Slider>();
            for (const auto& [key, element] : std::span(kSteps).first(holdsValue ? 2 : 4)) {
                if (!from->IsActive()) break;
                // The step before may have moved the selection, so each direction starts from the
                // same widget again.
                EventSystem::Current()->Select(from);
                Push(key, element);
                EXPECT_TRUE(Selected()) << "nothing is selected after " << element << " from " << from->name;
                if (Selected() && reached.insert(Selected().Get()).second) queue.push_back(Selected());
            }
        }
        return reached;
    }

    // Prompts are large for fingers, and a press on one's edge must not mean what lies below.
    static void ExpectClearOfPrompts(const Component& widget) {
        const Rect place = RectOf(widget).Bounds();
        for (const auto* side : {&Menu().buttons->LeftButtons, &Menu().buttons->RightButtons})
            for (const Ref<SceneObject>& prompt : *side) {
                if (!prompt->IsActive()) continue;
                const Rect plate = RectOf(*prompt->GetComponent<UIButtonAndroidLayout>()->backgroundImage).Bounds();
                // Two rectangles are apart if one axis separates them, and a shared edge counts as
                // apart. A prompt that ends at x = 100 is clear of a widget that starts at x =
                // 100, whatever their heights.
                EXPECT_TRUE(plate.Max().x <= place.x || place.Max().x <= plate.x || plate.Max().y <= place.y ||
                            place.Max().y <= plate.y)
                    << prompt->name << " covers a part of " << widget.Name();
            }
    }

    void ExpectAllReached(const SceneObject& screen) {
        std::vector<Ref<Selectable>> widgets = screen.GetComponentsInChildren<Selectable>();
        // Widgets that are off or take no part in navigation need no way to them, and tabs are
        // left to WalkPages.
        std::erase_if(widgets, [](const Ref<Selectable>& widget) {
            return !widget->IsEnabled() || !widget->IsInteractable() ||
                   widget->navigation == Selectable::Navigation::None || widget->Object().Parent()->name == "Tabs";
        });
        if (widgets.empty()) return;
        if (points) {
            for (const Ref<Selectable>& widget : widgets) {
                const Ref<SceneObject> hit = EventSystem::HitAt(MiddleOf(*widget));
                EXPECT_TRUE(hit && (hit == &widget->Object() || hit->IsBelow(widget->Object())))
                    << widget->Name() << " lies behind " << (hit ? hit->name : "nothing");
                if (device == WalkedBy::Finger) ExpectClearOfPrompts(*widget);
            }
            return;
        }
        // ReachedBySteps dereferences the selection, so this comes first. A failed ASSERT leaves
        // only this function, and the walk goes on.
        ASSERT_TRUE(Selected() && Selected()->IsBelow(screen)) << "nothing on it is selected";
        const std::set<const SceneObject*> reached = ReachedBySteps();
        for (const Ref<Selectable>& widget : widgets)
            EXPECT_TRUE(!widget || reached.contains(&widget->Object())) << "no step leads to " << widget->Name();
    }

    static void ExpectTextsFit(const SceneObject& screen) {
        // Finds a text key still in its brackets, such as [menu.start], but not [A], since a dot
        // is required.
        static const std::regex kRawKey(R"(\[\w+\.[\w.]+\])");
        constexpr float kSlack = 6; // units
        for (const Ref<Label>& label : screen.GetComponentsInChildren<Label>()) {
            const Vec2 room = RectOf(*label).Size(), size = label->TextSize();
            EXPECT_FALSE(std::regex_search(label->text, kRawKey)) << label->text;
            EXPECT_LE(size.x, room.x + kSlack) << label->text;
            if (label->LineCount() > 1) {
                EXPECT_LE(size.y, room.y + kSlack) << label->text;
            }
        }
    }

    // Pointing devices tap the tabs in order, while keys and pad push to the next one as often as
    // there are tabs. From the first of three, with wrapping, that checks the second, the third
    // and then the first. A push that changes nothing adds nothing to the set, so the count falls
    // short.
    void WalkPages(const SceneObject& screen) {
        const std::vector<Ref<Toggle>> tabs = MenuScreens::TabsOf(screen);
        std::set<const Toggle*> seen;
        // At least one round, so that a screen without tabs is checked as a single page.
        for (size_t i = 0; i < std::max<size_t>(tabs.size(), 1); ++i) {
            if (!tabs.empty()) {
                points ? Tap(*tabs[i]) : Push(Key::E, "Right Shoulder");
                game.Seconds(0.4f);
            }
            const auto open = std::ranges::find_if(tabs, [](const Ref<Toggle>& tab) { return tab->IsOn(); });
            SCOPED_TRACE(open == tabs.end() ? "" : (*open)->Name());
            if (open != tabs.end()) seen.insert(open->Get());
            ExpectTextsFit(screen);
            ExpectAllReached(screen);
        }
        EXPECT_EQ(seen.size(), tabs.size()) << "a page can't be opened";
    }

    void WalkFirstStartQuestions() {
        DeskPanel& desk = *UIRoot::Get()->DeskPanel();
        desk.isOnTop = false;
        for (const char* name : {"AskDifficulty", "AskGore"}) {
            SCOPED_TRACE(name);
            SceneObject& question = *desk.Object().FindChild(name);
            question.SetActive(true);
            game.Seconds(1.3f); // it wants to be read
            WalkPages(question);
            question.SetActive(false);
        }
    }

    void WalkGameOver() {
        UIRoot::Get()->PauseMenuPanel()->Continue();
        GameMaster::gm->KillPlayer(SessionData::FindInstance()->player);
        const SceneObject& gameOver = UIRoot::Get()->GameOverPanel()->Object();
        ASSERT_TRUE(game.Until([&] { return gameOver.IsActive(); }, 15));
        game.Seconds(2);
        WalkPages(gameOver);
    }
};

// This test takes some seconds, for it presses every direction on every button.
TEST_P(MenuWalkTest, EveryButtonIsReachedAndBackLeadsBack) {
    const MainMenu::Panel place = std::get<1>(GetParam());
    Network::Use(MemoryNetwork().MakeService());
    MenuScreens::GoTo(game, place);
    if (device == WalkedBy::Pad) pad.emplace();
    if (device == WalkedBy::Keys || device == WalkedBy::Finger) Texts::SetLanguage("de"); // so both languages are read
    game.Frames(2);
    if (!points) Push(Key::Up, "D-Pad Up");
    if (place != MainMenu::Panel::Desk) WalkPages(*Menu().ScreenOf(place));

    // A copy, because the name is changed below for a finger. The trace is set before that and
    // keeps the name from the table.
    for (MenuScreens::Screen screen : MenuScreens::kAll) {
        if (screen.from != place) continue;
        SCOPED_TRACE(screen.name);
        if (device == WalkedBy::Finger && screen.button == std::string_view("Controls"))
            screen.name = "ControlCustomization"; // a finger has no keys to change
        ASSERT_TRUE(screen.open || MenuScreens::ButtonTo(screen));
        Open(screen);
        const Ref<SceneObject> shown = MenuScreens::Shown(screen);
        ASSERT_TRUE(shown);
        WalkPages(*shown);
        GoBack();
        // A failure here ends the test, because the next screen has to be opened from this same
        // panel.
        ASSERT_FALSE(shown->IsActive());
        ASSERT_TRUE(Menu().ScreenOf(place)->IsActive());
        ASSERT_EQ(Menu().currentPanel, place);
        if (place == MainMenu::Panel::Desk) {
            ASSERT_TRUE(UIRoot::Get()->DeskPanel()->isOnTop);
        } else if (!points) {
            EXPECT_TRUE(Selected());
        }
    }
    // These questions have no way back, so they come last.
    if (place == MainMenu::Panel::Desk) WalkFirstStartQuestions();
    if (place == MainMenu::Panel::Pause) WalkGameOver();
}

std::string NameOfWalk(const testing::TestParamInfo<MenuWalkTest::ParamType>& walk) {
    constexpr const char* kDevices[] = {"ByKeys", "ByPad", "ByMouse", "ByFinger"};
    return NameOf(std::get<1>(walk.param)) + kDevices[int(std::get<0>(walk.param))];
}

INSTANTIATE_TEST_SUITE_P(
    , MenuWalkTest,
    testing::Combine(testing::Values(WalkedBy::Keys, WalkedBy::Pad, WalkedBy::Mouse, WalkedBy::Finger),
                     testing::Values(MainMenu::Panel::Main, MainMenu::Panel::Desk, MainMenu::Panel::Pause)),
    NameOfWalk);
}
