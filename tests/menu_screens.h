#pragma once
#include "engine/ui/selectable.h"
#include "engine/ui/toggle.h"
#include "menu_tools.h"
#include "ui/panels/pause_menu_panel.h"

// Every screen of the menus, with the way to it. MenuWalkTest walks them all by every device, and the gallery's sheet
// "menus" shows them. A new screen is one more row.
namespace MenuScreens {
using Panel = MainMenu::Panel;

struct Screen {
    Panel from;              // the title, the desk or the pause menu; Back returns there
    const char* name;        // of its object
    const char* button = ""; // the one that opens it; without one it is opened by `open`
    std::function<void()> open = {};
};

inline std::function<void()> FromTitle(Panel panel) {
    return [panel] { Menu().GoToPanel(panel, Panel::Main, Menu().ScreenOf(Panel::Main)); };
}

inline const Screen kAll[] = {
    {Panel::Main, "Options", "Options"},
    {Panel::Main, "Controls", "Controls"},
    {Panel::Main, "Credits", "Credits"},
    {Panel::Main, "Achievements", "Achievements"},
    {Panel::Main, "Leaderboard", "Leaderboards"},
    {Panel::Main, "AddPlayer", "Coop"},
    {Panel::Main, "LobbiesList", "CoopOnline"},
    {Panel::Main, "Quit", "Quit"},
    {Panel::Main, "Desk", "Play"},
    {Panel::Main, "Intro", "", FromTitle(Panel::Intro)},
    {Panel::Main, "ControlCustomization", "", FromTitle(Panel::ControlCustomization)},
    {Panel::Main, "LoseProgress", "", FromTitle(Panel::LoseProgress)},
    {Panel::Main, "CoopLoadSave", "", FromTitle(Panel::CoopLoadSave)},
    {Panel::Main, "OnlineCoopBeta", "", FromTitle(Panel::OnlineCoopBeta)},
    {Panel::Main, "Newsletter", "", FromTitle(Panel::Newsletter)},
    {Panel::Desk, "Modes", "", [] { UIRoot::Get()->DeskPanel()->ChangeDifficultyMenu(); }},
    {Panel::Desk, "BeatenBosses", "",
     [] {
         UIRoot::Get()->DeskPanel()->SwapComic();
         UIRoot::Get()->DeskPanel()->StartGameButton();
     }},
    {Panel::Desk, "AskStory", "", [] { Menu().ScreenOf(Panel::Desk)->FindChild("AskStory")->SetActive(true); }},
    {Panel::Desk, "OpenHandbook", "", [] { UIRoot::Get()->DeskPanel()->GoToHandbook(); }},
    {Panel::Pause, "Options", "Options"},
    {Panel::Pause, "Controls", "Controls"},
    {Panel::Pause, "Stats", "Stats"},
    {Panel::Pause, "Achievements", "Achievements"},
    {Panel::Pause, "AddPlayer", "Coop"},
    {Panel::Pause, "Players", "", [] { UIRoot::Get()->PauseMenuPanel()->PlayersButton(); }},
    {Panel::Pause, "EasyModeAdjustement", "EasyMode"},
    {Panel::Pause, "Confirm", "Restart"},
    {Panel::Pause, "LoseProgress", "Quit"},
    {Panel::Pause, "Quit", "SaveAndQuit"},
};

// Starts the game anew and leads to the title, the desk or the pause menu.
inline void GoTo(GameBench& game, Panel place) {
    if (place == Panel::Desk) return MenuTools::OpenDesk(game), game.Seconds(0.5f);
    if (place == Panel::Pause) {
        game.StartRun();
        GameData::FindInstance()->gameMode = GameData::GameMode::Easy;
    } else {
        game.Start();
        game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20);
        GameData::FindInstance()->difficultyPanelShown = true;
    }
    game.Seconds(0.3f);
    game.Press(place == Panel::Pause ? "Pause" : "Submit");
    game.Seconds(0.5f);
}

// The screen's object while it is open. A button of the same name is not taken for it.
inline Ref<SceneObject> Shown(const Screen& screen) {
    for (const Ref<SceneObject>& parent : {Menu().screens, Menu().ScreenOf(Panel::Desk), Ref(UIRoot::Get()->Object())})
        for (const Ref<SceneObject>& child : parent->Children())
            if (child->name == screen.name && child->IsActive()) return child;
    return {};
}

inline Ref<Button> ButtonTo(const Screen& screen) {
    for (const Ref<Button>& button : Menu().ScreenOf(screen.from)->GetComponentsInChildren<Button>())
        if (button->Name() == screen.button) return button;
    return {};
}

// A screen's pages are behind the switches below its child "Tabs".
inline std::vector<Ref<Toggle>> TabsOf(const SceneObject& screen) {
    const Ref<SceneObject> tabs = screen.FindChild("Tabs");
    return tabs && tabs->IsActive() ? tabs->GetComponentsInChildren<Toggle>() : std::vector<Ref<Toggle>>();
}
}
