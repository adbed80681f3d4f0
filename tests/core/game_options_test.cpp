/*
 * Checks when GameOptions lets the pause menu open and how it works out bloodless mode, screen
 * scaling and light quality. The fixture adds a UI, the managers and a world to what ProfileTest
 * prepares, and leaves them in a state where play is going on. Several results are static members
 * of GameOptions, and isMainMenu is static too, so values outlive a test and must be set before
 * they are relied on.
 */
#include "core/profile_fixture.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "core/time_manager.h"
#include "engine/render/renderer.h"
#include "engine/ui/canvas.h"
#include "presentation/gore/disable_on_no_blood.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// A run that is being played: no menu is open.
class OptionsTest : public ProfileTest {
protected:
    Ref<GameOptions> options;
    Ref<SceneObject> screens;
    Ref<MainMenu> menu;
    Ref<GameMaster> master;
    Ref<World> world;

    // By the end nothing stands in the way of the pause menu: the menu object is inactive, its
    // panel is None and the world has no rooms to load. GameOptions is made last, so its first
    // frame finds the UI, the managers and the world in place.
    void SetUp() override {
        ProfileTest::SetUp();
        screens = SceneObject::Make("UI");
        screens->AddComponent<UIRoot>();
        screens->AddComponent<Canvas>();
        Ref<SceneObject> closed = SceneObject::Make("Menu", screens);
        closed->SetActive(false);
        menu = closed->AddComponent<MainMenu>();
        menu->currentPanel = MainMenu::Panel::None;
        SceneObject::Make("Pause", closed)->AddComponent<PauseMenuPanel>();
        Ref<SceneObject> managers = SceneObject::Make("GM");
        managers->AddComponent<TimeManager>();
        master = managers->AddComponent<GameMaster>();
        master->inGameUi = SceneObject::Make("HUD", screens)->AddComponent<InGameUI>();
        world = SceneObject::Make("World")->AddComponent<World>();
        world->needToLoadLevels = false;
        // The blood test ends with this static flag set to true, so it has to be put back for
        // whichever test comes next.
        CommonElementsLoader::isMainMenu = false;
        options = SceneObject::Make("Options")->AddComponent<GameOptions>();
        Engine::Frame(0.02f);
    }
};

// Puts up one obstacle at a time, so each must be enough to forbid the menu by itself. Asking
// again after it is taken away shows that it leaves nothing behind which could falsify the next
// case.
TEST_F(OptionsTest, ThePauseMenuOpensDuringPlayOnly) {
    EXPECT_TRUE(options->canOpenPauseMenu());
    struct Case {
        const char* what;
        std::function<void(bool)> happen;
    };
    Ref<SceneObject> panel = SceneObject::Make("Panel", screens);
    // The panel is inactive before the component is added, so no game over is showing until its
    // own case switches it on.
    panel->SetActive(false);
    panel->AddComponent<GameOverPanel>();
    for (const Case& c : {
             Case{"a menu", [&](bool is) { menu->currentPanel = is ? MainMenu::Panel::Desk : MainMenu::Panel::None; }},
             Case{"game over", [&](bool is) { panel->SetActive(is); }},
             Case{"a dead hero", [&](bool is) { hero->isDead = is; }},
             Case{"rooms to load", [&](bool is) { world->needToLoadLevels = is; }},
             Case{"blocked input", [&](bool is) { options->blockInput = is; }},
         }) {
        c.happen(true);
        EXPECT_FALSE(options->canOpenPauseMenu()) << c.what;
        c.happen(false);
        EXPECT_TRUE(options->canOpenPauseMenu()) << c.what;
    }
}

// The pause stays on throughout; the remote flag alone turns the answer from no to yes.
TEST_F(OptionsTest, APausedGameIsNotPausedAgainExceptForTheFriend) {
    master->Pause(master->Object());
    Engine::Frame(0.02f);
    EXPECT_FALSE(options->canOpenPauseMenu());
    options->isRemotePause = true;
    EXPECT_TRUE(options->canOpenPauseMenu());
}

// Blood is off if the player chose so, or if the rhythm mode is on outside the main menu. The
// user's own setting must keep what he chose even where the mode overrules it: in the third case
// it stays false while noBloodMode is true. The last case must show the blood object again after
// two that hid it.
TEST_F(OptionsTest, TheRhythmRunsWithoutBlood) {
    Ref<SceneObject> blood = SceneObject::Make("Blood");
    blood->AddComponent<DisableOnNoBlood>();
    struct Case {
        Mode mode;
        bool chosen, inMenu, bloodless;
    };
    for (const Case& c : {Case{Mode::Normal, false, false, false}, Case{Mode::Normal, true, false, true},
                          Case{Mode::RhythmBased, false, false, true}, Case{Mode::RhythmBased, false, true, false}}) {
        // Mode and menu flag are set before SetNoBloodMode, which has to take both into account.
        // No frame passes before the checks, so the call itself must switch the blood object.
        data->gameMode = c.mode;
        CommonElementsLoader::isMainMenu = c.inMenu;
        GameOptions::SetNoBloodMode(c.chosen);
        EXPECT_EQ(GameOptions::noBloodMode, c.bloodless);
        EXPECT_EQ(GameOptions::noBloodModeUserSetting, c.chosen);
        EXPECT_EQ(blood->IsActive(), !c.bloodless);
    }
}

TEST_F(OptionsTest, ScreensFitEveryShape) {
    for (auto [width, height, wider, match] : {std::tuple{2520, 1080, 1.3125f, 1.f}, {1280, 800, 1.f, 0.f}}) {
        Renderer::SetScreen(width, height, false);
        Engine::Frame(0.02f);
        EXPECT_FLOAT_EQ(GameOptions::aspectRatioModifier, wider);
        EXPECT_EQ(screens->GetComponent<Canvas>()->matchHeight, match);
    }
}

TEST_F(OptionsTest, PencilRoomsHaveNoLights) {
    // The second entry is the only 2, so a result of 2 shows that the lights take their quality
    // from it and not from a neighbour.
    options->graphicQualities = {0, 2, 1, 1, 1};
    world->currentLevel = std::make_shared<Level>();
    // The value is static and worked out on request, so it is updated before each reading.
    auto quality = [] {
        GameOptions::UpdateDynamicLightsQualityValue();
        return GameOptions::dynamicLightsQualityValue;
    };
    EXPECT_EQ(quality(), 2);
    world->currentLevel->isSecretLevel = true;
    EXPECT_EQ(quality(), 0);
    // The secret flag is cleared first, so the second 0 comes from world 3 alone.
    world->currentLevel->isSecretLevel = false;
    world->worldIndex = 3;
    EXPECT_EQ(quality(), 0);
}
}
