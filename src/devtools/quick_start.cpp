#include "devtools/quick_start.h"

#include "core/game_master.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/main_menu.h"
#include "ui/main_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
void PutMenuAway() {
    MainMenu& menu = *UIRoot::Get()->MainMenu();
    menu.currentPanel = MainMenu::Panel::None;
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    menu.DeactivateBackground();
    menu.BlackBackground(false);
    menu.Object().SetActive(false);
}

Routine PlayWhenLoaded() {
    const Ref<World> world = World::FindInstance();
    world->canStartLoading = true;
    GameMaster::gm->Pause();
    co_await Until([world] { return world->isDoneLoading || !world->HasGrid(); });
    if (!world->HasGrid()) co_return; // there was no page, and the menu is on its way
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) hero->placePlayer = false;
    GameplayTools::InGameUI(true);
    GameMaster::gm->UnPause();
}
}

void QuickStart::NewRun(int worldIndex, int worldSubIndex) {
    World& world = *World::FindInstance();
    PutMenuAway();
    world.startingWorldIndex = worldIndex;
    GameplayTools::RestartGame(worldIndex, true);
    if (worldSubIndex > 0) {
        world.worldSubIndex = worldSubIndex;
        world.GoToNextWorld();
    }
    world.StartRoutine(PlayWhenLoaded());
}

bool QuickStart::Continue() {
    GameData& data = *GameData::FindInstance();
    GameData::CheckCanContinueLastGame();
    if (!GameData::canContinueLastGame || !data.AcceptStoredRun()) return false;
    data.continuingLastGame = true;
    NewRun(World::FindInstance()->worldIndex);
    return true;
}
