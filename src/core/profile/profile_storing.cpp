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

// Writes the run as it is now, so that it can go on from here.
void StoreRunAsItIs(GameData& data, StorageData& file) {
    data.StoreSaveAndQuit(file, false);
    const bool isAmongLessons = World::FindInstance()->isTutorial; // such a run isn't continued after them
    if (isAmongLessons) return;

    // What came to the heroes from outside the run is stored with them by now, and must not come again.
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->activePlayers) GameplayTools::UseUpLastWill(*hero);
    const bool hasToBeFetched = data.unstoredGift && CurrentRoom()->hasNPC == NPCType::InkmasterUnlocker;
    if (hasToBeFetched) // the run goes on in her room, and she still has the gift
        GameData::GetBlueprint(*data.unstoredGift)->SetStatus(GameData::BlueprintStatus::blueprintDelivered);
    data.unstoredGift.reset();
}

// Returns whether all of it could be stored. A failure is logged, and must not stop whoever stores.
bool StoreAllKeys(GameData& data, StorageData& file) {
    bool isWhole = false;
    Guard(&data, "storing the profile", [&] {
        StoreKeys(data, file);
        isWhole = true;
    });
    return isWhole;
}
}

// Writes the save file. With `storeWithCurrentRunData` the run can be continued from here; without, none can.
// `onLoadLevelSave` says that the heroes play on at once, so that their challenges go on, too.
void GameData::Store(bool storeWithCurrentRunData, bool onLoadLevelSave) {
    StorageData file;
    if (storeWithCurrentRunData) {
        Collectible::Deliver();
        const bool isRunPlayedHere = !CommonElementsLoader::isMainMenu && !TorvexMultiplayer::HasJoined();
        if (isRunPlayedHere)
            StoreRunAsItIs(*this, file);
        else
            StoreSaveAndQuitJsons(file);
    } else {
        unstoredGift.reset(); // it was for this run
    }
    StoreProfile(std::move(file), onLoadLevelSave);
}

// Writes the profile while a run is under way or waits in the menu.
void GameData::StoreKeepingRun() {
    const bool isRunUnderWay = !CommonElementsLoader::isMainMenu;
    StorageData file;
    StoreSaveAndQuitJsons(file);
    StoreProfile(std::move(file), isRunUnderWay); // whose challenges go on
}

// Adds the profile to the file, which has the run already, and has it written.
void GameData::StoreProfile(StorageData file, bool keepsChallenges) {
    const bool isLoaded = wasStartCalled;
    if (!isLoaded) return; // an empty profile would replace the player's
    if (!keepsChallenges) {
        EndChallengesOfRun();
        LockUnusedChallenges(*this);
    }
    if (!StoreAllKeys(*this, file)) {
        StorageModule::Tell("SaveFile.NotWritten"); // the old file is better than an incomplete one
        return;
    }
    if (!BuildVersion()->isExpoBuild) StorageModule::Get().SaveData(std::move(file));
    StoreToPlayerPrefs();
}

// Steps that follow from the loaded values.
namespace {
int PointsSpentOnSkills(const GameData& data) {
    int points = 0;
    for (size_t i = 0; i < data.defaultPlayerParameters.size(); ++i)
        if (!GameData::IsWeapon(Parameter(i)))
            points += data.defaultPlayerParameters[i].GetSkillPointsUsedToUpgradeValue();
    return points;
}

// Each hero level has brought a point, so the file needn't say how many are left.
void CountPointsLeft(GameData& data) {
    // What a skill costs depends on the mode, and these were bought in the easier ones.
    const Mode chosenMode = data.gameMode;
    data.gameMode = Mode::Easy;
    const int level = *data.playerHeroLevelByMode[Index(Mode::Easy)];
    *data.actualSkillPointCounterByMode[Index(Mode::Easy)] = std::max(0, level - PointsSpentOnSkills(data));
    data.CheckInitializeHeroLevel();
    data.gameMode = chosenMode;
}

void ApplySkills(GameData& data) {
    CountPointsLeft(data);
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

// Builds the figures of heroines, and takes from all heroes what they may not wear.
void ApplyLooks(GameData& data, StorageData& file) {
    PlatformerCharacter2D &first = *data.sessionData->players.at(0), &second = *data.sessionData->players.at(1);
    const bool isFirstHeroine = first.playerCustomizables[Index(Look::Gender)].value != 0;
    const bool isSecondHeroine = file.GetIntValue("HC2.Gender", 1) != 0; // she is one unless the file says otherwise
    if (isFirstHeroine) first.ReinitializeAfterGenderChange();
    if (isSecondHeroine) second.ReinitializeAfterGenderChange();
    data.TakeOffWhatIsNotEarned();
}

void PutOnUsualHead(PlatformerCharacter2D& hero) {
    hero.GetPlayerCustomizable(Look::Head).value = 0;
    hero.isCustomHeadActive = false;
    hero.headScale = 1;
    int& skin = hero.playerCustomColors[Index(GameData::PlayerColorType::SavedSkin)].value;
    const bool cameWithLastHead = skin >= CustomizeHeroUI::initialSkinColorsCount;
    if (cameWithLastHead) skin = 0;
    hero.ApplyCustomization();
}

// Players can make heads of their own, and remove them again while a hero still wears one.
void ApplyPlayerMadeHeads(GameData& data) {
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->players) {
        const bool isHeadThere = hero->yourOwnIdx != -1;
        const bool woreOne = hero->GetPlayerCustomizable(Look::Head).value >= data.standardHeadCount;
        if (isHeadThere)
            screen->PutOnYourOwnHead(*hero, hero->yourOwnIdx);
        else if (woreOne)
            PutOnUsualHead(*hero);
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

// The profile notes the choices, too. After loading it takes over the first hero's.
void WearFirstLook(GameData& data, PlatformerCharacter2D& hero, int playerIndex) {
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i) {
        const bool isGender = Look(i) == Look::Gender; // the first is a hero, the second a heroine
        const int value = isGender ? playerIndex : FirstLook(Look(i), playerIndex);
        hero.playerCustomizables[i].value = value;
        data.playerCustomizables[i].value = value;
    }
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i) {
        const int value = FirstColor(GameData::PlayerColorType(i));
        hero.playerCustomColors[i].value = value;
        data.playerCustomColors[i].value = value;
    }
}

// Gives a new player's heroes their first looks. If he has made heads for another profile, the first one is put on.
void DressForTheFirstTime(GameData& data) {
    PlatformerCharacter2D &first = *data.sessionData->players.at(0), &second = *data.sessionData->players.at(1);
    WearFirstLook(data, first, 0);
    first.ApplyCustomization();
    WearFirstLook(data, second, 1);
    second.ReinitializeAfterGenderChange();
    second.ApplyCustomization();

    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (screen) screen->ProfileLoaded();
    if (data.hasYourOwnHeads) screen->OnYourOwnHeadBntClick(screen->yourOwnHeadButtons.at(0));
}
}

// Reads the save file, and lets everything follow from it. A new player has none.
void GameData::LoadFromStorageModule() {
    Log("LoadFromStorageModule");
    std::ranges::fill(GameOptions::FindInstance()->graphicQualities, 1); // those left to the game aren't stored
    StorageModule& storage = StorageModule::Get();
    storage.LoadData();
    storage.Finish();
    StorageData file = std::move(storage.storageData);

    LoadSaveAndQuit(file); // the stored run
    FillYourOwnHeads();
    const bool isNewPlayer = !file.HasKey("Ink"); // which every profile has
    if (isNewPlayer) {
        DressForTheFirstTime(*this);
        return;
    }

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

// Lets what is on the screen already follow the loaded language, and the enemies the loaded mode.
void GameData::AfterSaveLoaded() {
    OptionsPanel::ChangeFontsByLanguage(nullptr); // of all texts
    GameplayTools::SetGlobalValues();
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    const bool isMenuShown = menu && menu->Object().IsActive();
    if (isMenuShown) menu->buttons->SetSideButton(menu->buttons->RightButtons.at(0), Prompt::Select);
}
