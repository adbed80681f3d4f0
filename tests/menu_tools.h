/*
 * Leads a test from the start of the game to the desk, on to the handbook and its tabs, and clicks
 * with a scripted mouse. OpenHandbook and OpenTab reach through UIRoot, so the UI must exist
 * before they are called.
 */
#pragma once
#include "core/profile/game_data.h"
#include "engine/input/scripted_input.h"
#include "engine/ui/toggle.h"
#include "engine/ui/ui_rect.h"
#include "game_bench.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/panels/desk_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"

// Ways into the menus, for tests and pictures.
namespace MenuTools {
enum Player { AsReturningPlayer, AsNewPlayer }; // the new one is asked questions there

inline void OpenDesk(GameBench& game, Player player = AsReturningPlayer) {
    game.Start();
    game.Until([] { return UIRoot::Get() && !FindObject("LoadingScreen"); }, 20);
    // Set before the first Submit, because the presses below lead past the place where it matters.
    GameData::FindInstance()->difficultyPanelShown = player == AsReturningPlayer;
    // Gives up after 20 presses, about 12 s, and returns even if the desk is still closed.
    for (int presses = 0; presses < 20 && !UIRoot::Get()->DeskPanel()->Object().IsActive(); ++presses) {
        game.Press("Submit");
        game.Seconds(0.6f);
    }
}

inline void OpenHandbook(GameBench& game) {
    UIRoot::Get()->DeskPanel()->GoToHandbook();
    game.Seconds(0.5f);
}

inline void OpenTab(GameBench& game, HandbookPanel::Page page) {
    UIRoot::Get()->HandbookPanel()->tabs.at(Index(page))->SetOn(true);
    game.Frames(2);
}

// 0 is the left button, 1 the right one.
inline void Click(GameBench& game, Vec2 place, int button = 0) {
    game.Read();
    Hands::MoveMouse(place);
    // Starting with the button up makes the press a fresh one, whatever state it was left in.
    for (const bool isDown : {false, true, false}) {
        Hands::SetMouse(button, isDown);
        game.Frames(2);
    }
}
inline void Click(GameBench& game, const SceneObject& widget, int button = 0) {
    Click(game, Vec2(widget.Position()), button);
}
}
