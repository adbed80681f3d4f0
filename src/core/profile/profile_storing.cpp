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

// The draughtswoman gives an item with each blueprint that she has built. It is stored with the run by now. Only where
// the run goes on in her room she still has it, and is to build the blueprint again.
void SettleUnstoredGift(GameData& data) {
    if (!data.unstoredGift) return;
    const bool doesSheHaveIt = CurrentRoom()->hasNPC == NPCType::InkmasterUnlocker;
    if (doesSheHaveIt)
        GameData::GetBlueprint(*data.unstoredGift)->SetStatus(GameData::BlueprintStatus::blueprintDelivered);
    data.unstoredGift.reset();
}

// Writes the run as it is now, so that it can go on from here. What came to the heroes from outside the run is stored
// with them, and must not come to them once more in another one.
void StoreRunAsItIs(GameData& data, StorageData& file) {
    constexpr bool kWithoutSecondHero = false;
    data.StoreSaveAndQuit(file, kWithoutSecondHero);
    const bool isAmongLessons = World::FindInstance()->isTutorial; // such a run isn't continued after them
    if (isAmongLessons) return;
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->activePlayers) GameplayTools::UseUpLastWill(*hero);
    SettleUnstoredGift(data);
}

// On the title, and in a run that another device hosts, the run that is stored stays as it is.
void StoreRun(GameData& data, StorageData& file) {
    Collectible::Deliver(); // what still flies to the heroes is theirs
    const bool isRunPlayedHere = !CommonElementsLoader::isMainMenu && !TorvexMultiplayer::HasJoined();
    if (isRunPlayedHere)
        StoreRunAsItIs(data, file);
    else
        data.StoreSaveAndQuitJsons(file);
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

// Writes the save file. `withRun` stores the run, which can then be continued from here; without it none can.
// `keepsChallenges` says that the heroes play on at once, and their challenges with them.
void GameData::Store(bool withRun, bool keepsChallenges) {
    StorageData file;
    if (withRun)
        StoreRun(*this, file);
    else
        unstoredGift.reset(); // it was for this run, which is over
    StoreProfile(std::move(file), keepsChallenges);
}

// Writes the profile while a run is under way or waits in the menu.
void GameData::StoreKeepingRun() {
    const bool isRunUnderWay = !CommonElementsLoader::isMainMenu;
    StorageData file;
    StoreSaveAndQuitJsons(file);
    StoreProfile(std::move(file), isRunUnderWay); // whose challenges go on
}

// Adds the profile to the file, which has the run already, and has it written. Unless the heroes play on, the profile
// is stored as it is after their challenges.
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

// What a skill costs, and whose level is meant, depends on the mode. For as long as this exists, that is the easy one.
class EasyModeForNow {
public:
    explicit EasyModeForNow(GameData& data) : data_(data), chosenMode_(data.gameMode) { data.gameMode = Mode::Easy; }
    ~EasyModeForNow() { data_.gameMode = chosenMode_; }
    EasyModeForNow(const EasyModeForNow&) = delete;
    EasyModeForNow& operator=(const EasyModeForNow&) = delete;

private:
    GameData& data_;
    Mode chosenMode_;
};

// Each hero level has brought a point, so the file needn't say how many are left. The skills in it were bought in the
// easier modes.
void CountPointsLeft(GameData& data) {
    const EasyModeForNow easyMode(data);
    const int pointsWon = *data.playerHeroLevelByMode[Index(Mode::Easy)];
    int& pointsLeft = *data.actualSkillPointCounterByMode[Index(Mode::Easy)];
    pointsLeft = std::max(0, pointsWon - PointsSpentOnSkills(data));
    data.CheckInitializeHeroLevel();
}

// The end of a run turns its ink into hero levels. This does so if the program was killed before that.
void SpendInkOfLastRun(GameData& data) {
    const bool isLastRunOver = !GameData::canContinueLastGame; // else it goes on with its ink
    if (isLastRunOver) data.InstantlyCalculateAllSkillPoints();
}

// Does what follows from the loaded skills: they decide how many points are left to buy others, and which weapons there
// are in the other modes.
void ApplySkills(GameData& data) {
    CountPointsLeft(data);
    data.ShareWeapons();
    SpendInkOfLastRun(data);
}

// The record over all modes includes the one that leaves out easy runs. The HUD shows the loaded figures at once.
void ApplyStatistics(GameData& data) {
    int& bestOfAnyMode = data.heroStats[StatsNames::MaxComboAnyDifficulty];
    bestOfAnyMode = std::max(bestOfAnyMode, data.heroStats.GetMaxCombo());
    if (const Ref<InGameUI> hud = GameMaster::gm->inGameUi) {
        hud->ResetHighestComboShown();
        hud->CopyInkAmount();
    }
}

// Builds the figures of heroines, and takes from all heroes what they may not wear. As long as nobody has chosen, the
// first is a hero and the second a heroine.
void ApplyLooks(GameData& data, StorageData& file) {
    PlatformerCharacter2D &first = *data.sessionData->players.at(0), &second = *data.sessionData->players.at(1);
    const bool isFirstHeroine = file.GetIntValue("HC.Gender", 0) != 0;
    const bool isSecondHeroine = file.GetIntValue("HC2.Gender", 1) != 0;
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

// Lets sound, blood, frame rate and touch controls follow the loaded settings.
void ApplySettings() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    GameMaster::SetSoundVolume(options->userSoundModifier);
    GameOptions::SetNoBloodMode(GameOptions::noBloodModeUserSetting);
    options->SetTargetFrameRate(options->targetFrameRateValue);
    if (GameMaster::gm->androidInput) UIControlsCustomizationPanel::UseSavedValues();
}

// Returns the choice that a hero has in a new profile: the first is a hero, the second a heroine.
int ChoiceOfNewProfile(Look type, int playerIndex) {
    constexpr int kHero = 0, kHeroine = 1;
    if (type == Look::Gender) return playerIndex == 0 ? kHero : kHeroine;
    return FirstLook(type, playerIndex);
}

// The profile has the same choices meanwhile, because a figure that hasn't been built yet is built from these.
void ChooseFirstLook(GameData& data, PlatformerCharacter2D& hero, int playerIndex) {
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i) {
        const int choice = ChoiceOfNewProfile(Look(i), playerIndex);
        hero.playerCustomizables[i].value = choice;
        data.playerCustomizables[i].value = choice;
    }
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i) {
        const int choice = FirstColor(GameData::PlayerColorType(i));
        hero.playerCustomColors[i].value = choice;
        data.playerCustomColors[i].value = choice;
    }
}

// Gives a new player's heroes their first looks. If he has made heads for another profile, his hero gets the first one.
void DressForTheFirstTime(GameData& data) {
    PlatformerCharacter2D &hero = *data.sessionData->players.at(0), &heroine = *data.sessionData->players.at(1);
    ChooseFirstLook(data, hero, 0);
    hero.ApplyCustomization();
    ChooseFirstLook(data, heroine, 1);
    heroine.ReinitializeAfterGenderChange(); // builds a heroine's figure
    heroine.ApplyCustomization();

    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    screen->ProfileLoaded();
    if (data.hasYourOwnHeads) screen->OnYourOwnHeadBntClick(screen->yourOwnHeadButtons.at(0));
}

// Returns what the save file holds; nothing when there is none.
StorageData WaitForSaveFile() {
    StorageModule& storage = StorageModule::Get();
    storage.LoadData();
    storage.Finish();
    return std::move(storage.storageData);
}
}

// Reads the save file: the stored run and the profile. A new player has neither.
void GameData::LoadFromStorageModule() {
    Log("LoadFromStorageModule");
    constexpr int kOn = 1; // also for what the game chooses by itself, which isn't in the file
    std::ranges::fill(GameOptions::FindInstance()->graphicQualities, kOn);
    StorageData file = WaitForSaveFile();
    LoadSaveAndQuit(file);
    FillYourOwnHeads();                           // a hero may wear one of them
    const bool isNewPlayer = !file.HasKey("Ink"); // which every profile has
    if (isNewPlayer)
        DressForTheFirstTime(*this);
    else
        TakeUpProfile(file);
}

// Reads all values of the profile, and then lets the heroes, the screens and the settings follow from them.
void GameData::TakeUpProfile(StorageData& file) {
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
