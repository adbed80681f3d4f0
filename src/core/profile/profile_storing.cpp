// The profile's way into the save file and back.
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/profile_keys.h"
#include "core/profile/storage_module.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "hazards/collectible.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/ui_controls_customization_panel.h"
#include "ui/hud/in_game_ui.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/options/options_panel.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

namespace {
using Look = GameData::PlayerCustomizableType;
using Parameter = GameData::PlayerParameterType;
using Mode = GameData::GameMode;

// Locks the challenge "None", and one that nobody gives.
void LockUnusedChallenges(GameData& data) {
    for (size_t i = 0; i < 2; ++i) data.challenges[i].isUnlocked = data.challenges[i].isCompleted = false;
}
}

void GameData::Store(bool storeWithCurrentRunData, bool onLoadLevelSave) {
    StorageData file;
    if (storeWithCurrentRunData) {
        Collectible::Deliver();
        if (CommonElementsLoader::isMainMenu || TorvexMultiplayer::HasJoined()) { // a client has its host's next page
            StoreSaveAndQuitJsons(file);
        } else {
            StoreSaveAndQuit(file, false);
            if (!World::FindInstance()->isTutorial) { // a run stored among the lessons isn't continued after them
                for (const Ref<PlatformerCharacter2D>& hero : sessionData->activePlayers)
                    GameplayTools::UseUpLastWill(*hero);
                if (unstoredGift && CurrentRoom()->hasNPC == NPCType::InkmasterUnlocker) // she still has it
                    GetBlueprint(*unstoredGift)->SetStatus(BlueprintStatus::blueprintDelivered);
                unstoredGift.reset();
            }
        }
    } else {
        unstoredGift.reset(); // the run is over, and with it what it was given
    }
    StoreProfile(std::move(file), onLoadLevelSave);
}

void GameData::StoreKeepingRun() {
    StorageData file;
    StoreSaveAndQuitJsons(file);
    StoreProfile(std::move(file), !CommonElementsLoader::isMainMenu);
}

void GameData::StoreProfile(StorageData file, bool keepsChallenges) {
    if (!wasStartCalled) return; // what is in the file isn't loaded yet
    if (!keepsChallenges) {      // whoever runs a challenge gives it up
        EndChallengesOfRun();
        LockUnusedChallenges(*this);
    }
    // A failure here must not stop the caller. The old file is kept rather than replaced by an incomplete one.
    bool isWhole = false;
    Guard(this, "storing the profile", [&] {
        StoreKeys(*this, file);
        isWhole = true;
    });
    if (!isWhole) return StorageModule::Tell("SaveFile.NotWritten");
    if (!BuildVersion()->isExpoBuild) StorageModule::Get().SaveData(std::move(file));
    StoreToPlayerPrefs();
}

// Steps that follow from the loaded values.
namespace {
void ApplySkills(GameData& data) {
    // Skills are cheaper in the hard mode, but these were bought in the easier ones.
    Mode mode = std::exchange(data.gameMode, Mode::Easy);
    int used = 0;
    for (size_t i = 0; i < data.defaultPlayerParameters.size(); ++i)
        if (!GameData::IsWeapon(Parameter(i)))
            used += data.defaultPlayerParameters[i].GetSkillPointsUsedToUpgradeValue();
    *data.actualSkillPointCounterByMode[0] = std::max(0, *data.playerHeroLevelByMode[0] - used);
    data.CheckInitializeHeroLevel();
    data.gameMode = mode;
    data.ShareWeapons();
    // The program may have been killed before the end of the run turned its ink into levels.
    if (!GameData::canContinueLastGame) data.InstantlyCalculateAllSkillPoints();
}

void ApplyStatistics(GameData& data) {
    int& best = data.heroStats[StatsNames::MaxComboAnyDifficulty];
    best = std::max(best, data.heroStats[StatsNames::MaxCombo]);
    if (Ref<InGameUI> hud = GameMaster::gm->inGameUi) {
        hud->ResetHighestComboShown();
        hud->CopyInkAmount();
    }
}

void ApplyLooks(GameData& data, StorageData& file) {
    PlatformerCharacter2D &first = *data.sessionData->players.at(0), &second = *data.sessionData->players.at(1);
    if (first.playerCustomizables[Index(Look::Gender)].value != 0)
        data.sessionData->player->ReinitializeAfterGenderChange();
    if (file.GetIntValue("HC2.Gender", 1) != 0) second.ReinitializeAfterGenderChange();
    data.TakeOffWhatIsNotEarned();
}

// A hero whose player-made head is gone gets the usual one back.
void ApplyPlayerMadeHeads(GameData& data) {
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->players) {
        int& head = hero->GetPlayerCustomizable(Look::Head).value;
        if (hero->yourOwnIdx != -1) {
            screen->PutOnYourOwnHead(*hero, hero->yourOwnIdx);
        } else if (head >= data.standardHeadCount) {
            head = 0;
            hero->isCustomHeadActive = false;
            hero->headScale = 1;
            int& skin = hero->playerCustomColors[Index(GameData::PlayerColorType::SavedSkin)].value;
            if (skin >= CustomizeHeroUI::initialSkinColorsCount) skin = 0; // the head had brought it along
            hero->ApplyCustomization();
        }
    }
    screen->ProfileLoaded();
}

void ApplySettings() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    GameMaster::SetSoundVolume(options->userSoundModifier);
    GameOptions::SetNoBloodMode(GameOptions::noBloodModeUserSetting);
    options->SetTargetFrameRate(options->targetFrameRateValue);
    if (GameMaster::gm->androidInput) UIControlsCustomizationPanel::UseSavedValues();
}

// Gives a new profile its first looks.
void DressForTheFirstTime(GameData& data) {
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = data.sessionData->players;
    for (int player = 0; player < ssize(heroes); ++player) {
        PlatformerCharacter2D& hero = *heroes[size_t(player)];
        for (size_t i = 0; i < hero.playerCustomizables.size(); ++i)
            hero.playerCustomizables[i].value = data.playerCustomizables[i].value =
                Look(i) == Look::Gender ? player : FirstLook(Look(i), player);
        for (size_t i = 0; i < hero.playerCustomColors.size(); ++i)
            hero.playerCustomColors[i].value = data.playerCustomColors[i].value =
                FirstColor(GameData::PlayerColorType(i));
        if (player == 1) hero.ReinitializeAfterGenderChange();
        hero.ApplyCustomization();
    }
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (screen) screen->ProfileLoaded();
    if (data.hasYourOwnHeads) screen->OnYourOwnHeadBntClick(screen->yourOwnHeadButtons.at(0));
}
}

void GameData::LoadFromStorageModule() {
    Log("LoadFromStorageModule");
    std::ranges::fill(GameOptions::FindInstance()->graphicQualities, 1); // those left to the game aren't stored
    StorageModule& storage = StorageModule::Get();
    storage.LoadData();
    storage.Finish();
    StorageData file = std::move(storage.storageData);
    LoadSaveAndQuit(file);
    FillYourOwnHeads();
    if (!file.HasKey("Ink")) return DressForTheFirstTime(*this);

    Log("Load from storage");
    LoadKeys(*this, file);
    LockUnusedChallenges(*this);
    // Each step is guarded, so that one failure does not skip the others.
    Guard(this, "applying the loaded skills", [&] { ApplySkills(*this); });
    Guard(this, "applying the loaded statistics", [&] { ApplyStatistics(*this); });
    Guard(this, "applying the loaded looks", [&] { ApplyLooks(*this, file); });
    Guard(this, "applying the player's own heads", [&] { ApplyPlayerMadeHeads(*this); });
    Guard(this, "applying the loaded settings", [] { ApplySettings(); });
    if (!file.HasKey("HighestDifficultyCompleted")) CheckInitializeGameCompleted();
    InitalizeStoryFragments();
}

void GameData::AfterSaveLoaded() {
    OptionsPanel::ChangeFontsByLanguage(nullptr);
    GameplayTools::SetGlobalValues();
    Ref<UIRoot> screens = UIRoot::Get();
    Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    if (menu && menu->Object().IsActive())
        menu->buttons->SetSideButton(menu->buttons->RightButtons.at(0), Prompt::Select);
}
