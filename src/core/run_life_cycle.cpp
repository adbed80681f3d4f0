// How a run begins and ends for everybody concerned.
#include "common/gameplay_tools.h"
#include "common/object_pool.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_data.h"
#include "core/game_master.h"
#include "core/session_data.h"
#include "engine/scenes/scene.h"
#include "ui/main_menu.h"
#include "ui/pause_menu_panel.h"
#include "ui/ui_root.h"

// The neutral values are set first, so that a game that isn't Easy returns with factors of 1 and a
// speed value of 0, whatever an earlier Easy game left here.
void GameplayTools::SetGlobalValues() {
    GameMaster& master = *GameMaster::gm;
    master.enemiesGlobalDamage = master.enemiesGlobalHealth = master.enemiesHealingValue = 1;
    master.globalTimeSpeedValue = 0;
    if (GameData::FindInstance()->gameMode != GameData::GameMode::Easy) return;
    if (TorvexMultiplayer::IsHost()) {
        master.enemiesGlobalDamage = master.easyDamageReduction;
        master.enemiesGlobalHealth = master.easyEnemiesGlobalHealth;
        master.enemiesHealingValue = master.easyHealingValue;
        master.globalTimeSpeedValue = master.easyGlobalGameSpeedValue;
    } else { // the host's wishes count
        const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
        master.enemiesGlobalDamage = hub.remoteEasyDamageReduction;
        master.enemiesGlobalHealth = hub.remoteEasyEnemiesGlobalHealth;
        master.enemiesHealingValue = hub.remoteEasyHealingValue;
        master.globalTimeSpeedValue = hub.remoteEasyGlobalGameSpeedValue;
    }
}

// Doesn't always leave an empty run: newSession takes up the stored one if the player is
// continuing it.
void GameplayTools::CleanGame() {
    if (Ref<ObjectPool> pool = ObjectPool::Get()) pool->CleanUp();
    SessionData::FindInstance()->newSession();
}

void GameplayTools::QuitGameAndGotoMenu(bool, bool shouldSave) {
    Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    // Must come before CleanGame: it gives a client his own profile back, and newSession then
    // reads the ink and locks carried blueprints in the profile it finds.
    if (hub && hub->multiplayerMode != TorvexMultiplayer::MultiplayerMode::Local) hub->EndCurrentSession();
    CleanGame();
    Ref<MainMenu> menu = UIRoot::Get()->MainMenu();
    menu->Object().SetActive(true);
    menu->GoToMainMenu(true);
    if (Ref<PauseMenuPanel> pause = UIRoot::Get()->PauseMenuPanel()) pause->Object().SetActive(false);
    GameMaster::gm->UnPause();
    // Stored only after CleanGame, so the profile no longer holds blueprints that were still being
    // carried.
    if (shouldSave) {
        GameData::CleanJsons();
        GameData::FindInstance()->Store(false, false);
    }
    // Session and heroes are kept across scenes, so loading the menu alone would not clear the
    // run.
    Scenes::Load("MainMenu");
}
