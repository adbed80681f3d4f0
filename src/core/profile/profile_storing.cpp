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

// Nobody gives these challenges. So they can't be won, even if the save file says that they were given.
void LockUnusedChallenges(GameData& data) {
    using enum GameData::ChallengeType;
    for (const auto unused : {None, KillSundews}) {
        GameData::Challenge& challenge = data.challenges[Index(unused)];
        challenge.isUnlocked = false;
        challenge.isCompleted = false;
    }
}

// Called when the run is stored, and with it the item that the draughtswoman has given the hero for a blueprint.
void SettleUnstoredGift(GameData& data) {
    if (!data.unstoredGift) return;
    // A run that is stored in her room goes on there as if they hadn't met yet. So she has to build it again.
    const bool willTheyMeetAgain = CurrentRoom()->hasNPC == NPCType::InkmasterUnlocker;
    constexpr auto kToBeBuilt = GameData::BlueprintStatus::blueprintDelivered;
    if (willTheyMeetAgain) GameData::GetBlueprint(*data.unstoredGift)->SetStatus(kToBeBuilt);
    data.unstoredGift.reset();
}

// What the heroes have got from last wills, or for a blueprint, is stored with them now. It must not come to them once
// more in another run.
void UseUpStoredGifts(GameData& data) {
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->activePlayers) GameplayTools::UseUpLastWill(*hero);
    SettleUnstoredGift(data);
}

// Puts the run that is played here into the file, as it is now. Nobody has to quit for that.
void StoreOwnRun(GameData& data, StorageData& file) {
    data.StoreSaveAndQuit(file, /*skipPlayer2=*/false);
    const bool isAmongLessons = World::FindInstance()->isTutorial; // such a run isn't continued after them
    if (!isAmongLessons) UseUpStoredGifts(data);
}

// Puts the run into the file that was stored last. Its texts are still there, and stay as they are.
void KeepStoredRun(const GameData& data, StorageData& file) {
    data.StoreSaveAndQuitJsons(file);
}

// Puts the run into the file with which this player can go on. A client plays its host's, and keeps its own.
void StoreRun(GameData& data, StorageData& file) {
    Collectible::Deliver(); // what still flies to the heroes is stored with them
    const bool isOwnRunUnderWay = !CommonElementsLoader::isMainMenu && !TorvexMultiplayer::HasJoined();
    if (isOwnRunUnderWay)
        StoreOwnRun(data, file);
    else
        KeepStoredRun(data, file);
}

// The profile's Start loads it. Before that it is an empty one.
bool IsProfileThere(const GameData& data) {
    return data.wasStartCalled;
}

// Called when heroes stop playing, before the profile is stored. Before it is loaded there are no challenges.
void GiveUpChallenges(GameData& data) {
    if (!IsProfileThere(data)) return;
    data.EndChallengesOfRun();
    LockUnusedChallenges(data);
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

// Writes the save file anew. Without `storeWithCurrentRunData` it has no run any more that could be continued.
// `onLoadLevelSave` is set in the middle of a run: the heroes play on at once, and keep their challenges.
void GameData::Store(bool storeWithCurrentRunData, bool onLoadLevelSave) {
    StorageData file;
    if (storeWithCurrentRunData)
        StoreRun(*this, file);
    else
        unstoredGift.reset(); // no run will be stored with it
    if (!onLoadLevelSave) GiveUpChallenges(*this);
    StoreProfile(std::move(file)); // last, because the steps before it change the profile
}

// Writes the save file with the profile as it is now, but with the run as it was when Store was called last. That suits
// a changed setting, say. In the middle of a run its challenges go on; on the title there is nobody who could win them.
void GameData::StoreKeepingRun() {
    StorageData file;
    KeepStoredRun(*this, file);
    const bool isOnTitle = CommonElementsLoader::isMainMenu;
    if (isOnTitle) GiveUpChallenges(*this);
    StoreProfile(std::move(file));
}

// Adds the profile to the file, which may have a run already, and has it written. If that fails, the player is told.
// The file stays as it was before the profile is loaded, and at a fair, where nothing that a visitor reaches is kept.
void GameData::StoreProfile(StorageData file) {
    if (!IsProfileThere(*this)) return;
    const bool isComplete = StoreAllKeys(*this, file);
    if (!isComplete) {
        StorageModule::Tell("SaveFile.NotWritten");
        return;
    }
    const bool isAtFair = BuildVersion()->isExpoBuild;
    if (isAtFair) return;
    StorageModule::Get().SaveData(std::move(file));
    StoreToPlayerPrefs(); // some settings also have a file of their own
}

// Steps that follow from the loaded values.
namespace {
// Returns what the player's skills cost at the prices of the current game mode. Weapons are unlocked without points.
int PointsSpentOnSkills(const GameData& data) {
    int points = 0;
    for (size_t i = 0; i < data.defaultPlayerParameters.size(); ++i)
        if (!GameData::IsWeapon(Parameter(i)))
            points += data.defaultPlayerParameters[i].GetSkillPointsUsedToUpgradeValue();
    return points;
}

// Each hero level has brought a point to buy skills, and the loaded skills have cost some. The player gets the rest.
// Called while the game mode is the easy one, because skills have its prices.
void RestorePointsLeft(GameData& data) {
    constexpr size_t kEasy = Index(Mode::Easy);
    const int pointsWon = *data.playerHeroLevelByMode[kEasy];
    *data.actualSkillPointCounterByMode[kEasy] = std::max(0, pointsWon - PointsSpentOnSkills(data));
}

// Both follow from the skills, which were bought in the easy mode. Prices are those of the current mode, so that has to
// be the easy one for a moment.
void RestorePointsAndLevel(GameData& data) {
    const Mode chosenMode = data.gameMode;
    data.gameMode = Mode::Easy;
    RestorePointsLeft(data);
    data.CheckInitializeHeroLevel(); // comes second, because a level that is only found out now brings no points
    data.gameMode = chosenMode;
}

// The end of a run turns its ink into hero levels. This does so if the program was killed before that.
void SpendInkOfLastRun(GameData& data) {
    const bool isLastRunOver = !GameData::canContinueLastGame; // else it goes on with its ink
    if (isLastRunOver) data.InstantlyCalculateAllSkillPoints();
}

// Called once the profile is loaded. Works out what follows from the skills that the player has.
void CompleteSkillsAndLevels(GameData& data) {
    RestorePointsAndLevel(data);
    data.ShareWeapons();     // with the other modes
    SpendInkOfLastRun(data); // last, because the levels that it buys bring further points
}

// There are two records for the best combo: one leaves out easy runs, and the other, over all modes, is never below it.
void RaiseComboOfAnyMode(HeroStats& stats) {
    int& bestOfAnyMode = stats[StatsNames::MaxComboAnyDifficulty];
    bestOfAnyMode = std::max(bestOfAnyMode, stats.GetMaxCombo());
}

// The HUD was there before the profile was loaded, and takes over what that says.
void RefreshHud() {
    const Ref<InGameUI> hud = GameMaster::gm->inGameUi;
    if (!hud) return;
    hud->ResetHighestComboShown(); // to the profile's record
    hud->CopyInkAmount();
}

constexpr int kHero = 0, kHeroine = 1; // the choices of a figure

// Both players have a hero's figure at first. Whoever has chosen a heroine gets hers, built from the looks that are
// loaded by now. The save file names the players "HC" and "HC2". Without a choice the second one has the heroine.
void BuildHeroines(const SessionData& session, StorageData& file) {
    const bool isFirstHeroine = file.GetIntValue("HC.Gender", kHero) != kHero;
    const bool isSecondHeroine = file.GetIntValue("HC2.Gender", kHeroine) != kHero;
    if (isFirstHeroine) session.players.at(0)->ReinitializeAfterGenderChange();
    if (isSecondHeroine) session.players.at(1)->ReinitializeAfterGenderChange();
}

// Heads that players have made may bring a skin colour. Such colours are numbered after the game's own.
void GiveUpSkinOfLastHead(PlatformerCharacter2D& hero) {
    int& skin = hero.playerCustomColors[Index(GameData::PlayerColorType::SavedSkin)].value;
    const bool cameWithHead = skin >= CustomizeHeroUI::initialSkinColorsCount;
    if (cameWithHead) skin = 0;
}

// Called when the head is gone that the player had made for his hero.
void PutOnUsualHead(PlatformerCharacter2D& hero) {
    hero.GetPlayerCustomizable(Look::Head).value = 0;
    hero.isCustomHeadActive = false;
    hero.headScale = 1;
    GiveUpSkinOfLastHead(hero);
    hero.ApplyCustomization();
}

// Puts on the heads that players have made themselves, as the loaded looks say. `yourOwnIdx` is the place of such a
// head in the list, or -1 when its files aren't there any more. Then the hero gets the usual one.
void PutOnPlayerMadeHeads(const CustomizeHeroUI& screen, GameData& data) {
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->players) {
        const bool isHeadThere = hero->yourOwnIdx != -1;
        const bool worePlayerMadeHead = hero->GetPlayerCustomizable(Look::Head).value >= data.standardHeadCount;
        if (isHeadThere)
            screen.PutOnYourOwnHead(*hero, hero->yourOwnIdx);
        else if (worePlayerMadeHead)
            PutOnUsualHead(*hero);
    }
}

void ApplyStatistics(GameData& data) {
    RaiseComboOfAnyMode(data.heroStats);
    RefreshHud();
}

void ApplyLooks(GameData& data, StorageData& file) {
    BuildHeroines(*data.sessionData, file);
    data.TakeOffWhatIsNotEarned();
}

// Dresses the heroes in what only the screen for their looks has: heads that players have made, and game modes' looks.
void PutOnSpecialLooks(GameData& data) {
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    PutOnPlayerMadeHeads(*screen, data);
    screen->NoteLooksOfNewProfile();
    screen->DressForGameMode(); // last, because the look of a mode replaces a head that the player has made
}

// Lets sound, blood, frame rate and touch controls follow the loaded settings.
void ApplySettings() {
    Ref<GameOptions> options = GameOptions::FindInstance();
    GameMaster::SetSoundVolume(options->userSoundModifier);
    GameOptions::SetNoBloodMode(GameOptions::noBloodModeUserSetting);
    options->SetTargetFrameRate(options->targetFrameRateValue);
    if (GameMaster::gm->androidInput) UIControlsCustomizationPanel::UseSavedValues();
}

// Lets heroes, screens and settings follow from the loaded profile. If a step fails, Guard logs that, and the others
// are taken all the same. Their order matters: heads are put on figures that are built by then, say.
void ApplyLoadedValues(GameData& data, StorageData& file) {
    Guard(&data, "applying the loaded skills", [&] { CompleteSkillsAndLevels(data); });
    Guard(&data, "applying the loaded statistics", [&] { ApplyStatistics(data); });
    Guard(&data, "applying the loaded looks", [&] { ApplyLooks(data, file); });
    Guard(&data, "applying the player's own heads", [&] { PutOnSpecialLooks(data); });
    Guard(&data, "applying the loaded settings", [] { ApplySettings(); });
}

// Returns the choice that a hero has in a new profile: the first is a hero, the second a heroine.
int ChoiceOfNewProfile(Look type, int playerIndex) {
    if (type == Look::Gender) return playerIndex == 0 ? kHero : kHeroine;
    return FirstLook(type, playerIndex);
}

void ChooseFirstLook(PlatformerCharacter2D& hero) {
    for (size_t i = 0; i < hero.playerCustomizables.size(); ++i)
        hero.playerCustomizables[i].value = ChoiceOfNewProfile(Look(i), hero.playerIndex);
    for (size_t i = 0; i < hero.playerCustomColors.size(); ++i)
        hero.playerCustomColors[i].value = FirstColor(GameData::PlayerColorType(i));
}

// Gives a new player's heroes their first looks. A figure is built from the profile's choices, so each hero's come
// there first. TakeOverLooksOfFirstHero then lets the profile have those of the first hero again.
void DressForTheFirstTime(GameData& data) {
    PlatformerCharacter2D &hero = *data.sessionData->players.at(0), &heroine = *data.sessionData->players.at(1);
    ChooseFirstLook(hero);
    CopyLooksToProfile(hero, data);
    hero.ApplyCustomization();

    ChooseFirstLook(heroine);
    CopyLooksToProfile(heroine, data);
    heroine.ReinitializeAfterGenderChange(); // replaces the hero's figure that she had so far
    heroine.ApplyCustomization();
}

// The save file has only those qualities that the player has chosen. The game begins with all effects, and leaves some
// out when it turns out to be slow.
void TurnAllEffectsOn() {
    constexpr int kOn = 1;
    std::ranges::fill(GameOptions::FindInstance()->graphicQualities, kOn);
}

// The menu may be shown already, with a prompt in the language that was chosen before.
void RewriteMenuPrompt() {
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<MainMenu> menu = screens ? screens->MainMenu() : nullptr;
    const bool isMenuShown = menu && menu->Object().IsActive();
    if (isMenuShown) menu->buttons->SetSideButton(menu->buttons->RightButtons.at(0), Prompt::Select);
}

// Reads the save file, waits until that is done, and returns what it holds; nothing when there is none. If there is one
// that can't be used, the StorageModule tells the player, and keeps that file.
StorageData ReadSaveFile() {
    StorageModule& storage = StorageModule::Get();
    storage.LoadData();
    storage.Finish();
    return std::move(storage.storageData);
}
}

// Takes up what the save file has: the stored run and the profile. A new player has neither, and his profile begins.
void GameData::LoadFromStorageModule() {
    Log("LoadFromStorageModule");
    TurnAllEffectsOn(); // first, because the file may turn some off
    StorageData file = ReadSaveFile();
    LoadSaveAndQuit(file); // only takes up the texts of the stored run, with which the player may go on later
    FillYourOwnHeads();    // lists the heads that players have made, before a hero needs his
    const bool hasProfile = file.HasKey("Ink"); // a key that every profile has
    if (hasProfile)
        TakeUpProfile(file);
    else
        BeginNewProfile();
}

// A new player's profile has its first values already, so only the heroes' looks are left to choose. There may be heads
// that he has made before. Then his hero gets the first of them, as if he had clicked at it.
void GameData::BeginNewProfile() {
    DressForTheFirstTime(*this);
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    screen->NoteLooksOfNewProfile();
    screen->DressForGameMode();
    if (hasYourOwnHeads) screen->OnYourOwnHeadBntClick(screen->yourOwnHeadButtons.at(0));
}

// Reads all values of the profile, and then lets the rest of the game follow from them.
void GameData::TakeUpProfile(StorageData& file) {
    Log("Load from storage");
    LoadKeys(*this, file);
    LockUnusedChallenges(*this);
    ApplyLoadedValues(*this, file);
    const bool isOlderFile = !file.HasKey("HighestDifficultyCompleted");
    if (isOlderFile) CheckInitializeGameCompleted(); // finds out which modes are open
    InitalizeStoryFragments();                       // those up to the loaded step of the story count as told
}

// Called once a profile is loaded: what was there before it follows the profile's language and mode.
void GameData::AfterSaveLoaded() {
    OptionsPanel::ChangeFontsByLanguage(/*parentOfTexts=*/nullptr); // of the whole game
    GameplayTools::SetGlobalValues(); // how strong enemies are, and how fast the game runs
    RewriteMenuPrompt();
}
