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

// The draughtswoman builds a blueprint that a hero brings her, and gives him an item of that kind. Called once the run
// is stored, usually with that item. A run that goes on in her room still finds it with her: there she builds once
// more.
void SettleUnstoredGift(GameData& data) {
    if (!data.unstoredGift) return;
    constexpr auto kIsToBeBuilt = GameData::BlueprintStatus::blueprintDelivered;
    const bool goesOnInHerRoom = CurrentRoom()->hasNPC == NPCType::InkmasterUnlocker;
    if (goesOnInHerRoom) GameData::GetBlueprint(*data.unstoredGift)->SetStatus(kIsToBeBuilt);
    data.unstoredGift.reset();
}

// Called once the run is stored. What the heroes got from last wills, or for a blueprint, is stored with them now, and
// must not come to them once more in another run.
void StrikeOffStoredGifts(GameData& data) {
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->activePlayers) GameplayTools::UseUpLastWill(*hero);
    SettleUnstoredGift(data);
}

// Puts the run that is played here into the file, as it is now. On the title, and in a run that another device hosts,
// the run that was stored before is put there again.
void StoreRun(GameData& data, StorageData& file) {
    const bool isRunPlayedHere = !CommonElementsLoader::isMainMenu && !TorvexMultiplayer::HasJoined();
    if (!isRunPlayedHere) return data.StoreSaveAndQuitJsons(file);
    constexpr bool kWithoutSecondHero = false;
    data.StoreSaveAndQuit(file, kWithoutSecondHero);
    const bool isAmongLessons = World::FindInstance()->isTutorial; // such a run isn't continued after them
    if (!isAmongLessons) StrikeOffStoredGifts(data);
}

// Called before the profile is stored by heroes who stop playing: their challenges are over.
void EndChallenges(GameData& data) {
    const bool isProfileLoaded = data.wasStartCalled;
    if (!isProfileLoaded) return;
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

// Writes the save file anew. `withRun` puts the run into it, which can then be continued from here. Without that the
// file has no run any more. `keepsChallenges` says that the heroes play on at once, and their challenges with them.
void GameData::Store(bool withRun, bool keepsChallenges) {
    StorageData file;
    if (withRun) {
        Collectible::Deliver(); // what still flies to the heroes is stored with them
        StoreRun(*this, file);
    } else {
        unstoredGift.reset(); // it was for this run, which is over
    }
    if (!keepsChallenges) EndChallenges(*this);
    StoreProfile(std::move(file));
}

// Writes the save file with the profile as it is now, and with the run as it was when it was stored last.
void GameData::StoreKeepingRun() {
    StorageData file;
    StoreSaveAndQuitJsons(file); // the texts of that run
    const bool isRunUnderWay = !CommonElementsLoader::isMainMenu;
    if (!isRunUnderWay) EndChallenges(*this);
    StoreProfile(std::move(file));
}

// Adds the profile to the file, which may have a run already, and has it written. Before the profile is loaded there is
// only an empty one, which must not replace the player's.
void GameData::StoreProfile(StorageData file) {
    const bool isLoaded = wasStartCalled;
    if (!isLoaded) return;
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

// Finds out how many points the player has left to buy skills: each hero level has brought one, and the loaded skills
// have cost some. They were bought at the prices of the easy mode, which hold only while that is the current mode.
void CountPointsLeft(GameData& data) {
    const Mode chosenMode = data.gameMode;
    data.gameMode = Mode::Easy;
    const int pointsWon = *data.playerHeroLevelByMode[Index(Mode::Easy)];
    const int pointsSpent = PointsSpentOnSkills(data);
    *data.actualSkillPointCounterByMode[Index(Mode::Easy)] = std::max(0, pointsWon - pointsSpent);
    data.CheckInitializeHeroLevel(); // a profile may have skills but no level
    data.gameMode = chosenMode;
}

// The end of a run turns its ink into hero levels. This does so if the program was killed before that.
void SpendInkOfLastRun(GameData& data) {
    const bool isLastRunOver = !GameData::canContinueLastGame; // else it goes on with its ink
    if (isLastRunOver) data.InstantlyCalculateAllSkillPoints();
}

// Brings hero levels, points and skills up to date after loading. The ink comes last, because the levels that it buys
// bring further points.
void UpdateLevelsAndSkills(GameData& data) {
    CountPointsLeft(data);
    data.ShareWeapons(); // with the other modes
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

constexpr int kHero = 0, kHeroine = 1; // the choices of a figure

// Both players have a hero's figure at first. This builds that of a heroine for whoever has chosen one in the save
// file. Without a choice the second player has her.
void BuildHeroines(const SessionData& session, StorageData& file) {
    const bool isFirstHeroine = file.GetIntValue("HC.Gender", kHero) != kHero;
    const bool isSecondHeroine = file.GetIntValue("HC2.Gender", kHeroine) != kHero;
    if (isFirstHeroine) session.players.at(0)->ReinitializeAfterGenderChange();
    if (isSecondHeroine) session.players.at(1)->ReinitializeAfterGenderChange();
}

// Called when the head is gone that the player had made for his hero. It may have brought a skin colour, which is
// numbered after the game's own and goes with it.
void PutOnUsualHead(PlatformerCharacter2D& hero) {
    hero.GetPlayerCustomizable(Look::Head).value = 0;
    hero.isCustomHeadActive = false;
    hero.headScale = 1;
    int& skin = hero.playerCustomColors[Index(GameData::PlayerColorType::SavedSkin)].value;
    const bool cameWithLastHead = skin >= CustomizeHeroUI::initialSkinColorsCount;
    if (cameWithLastHead) skin = 0;
    hero.ApplyCustomization();
}

// Puts on the heads that players have made themselves, as the loaded looks say. A player may have removed the head's
// files since then, and his hero gets the usual one.
void ApplyPlayerMadeHeads(GameData& data) {
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    for (const Ref<PlatformerCharacter2D>& hero : data.sessionData->players) {
        const int playerMadeHead = hero->yourOwnIdx; // -1 if there is none for him
        const bool worePlayerMadeHead = hero->GetPlayerCustomizable(Look::Head).value >= data.standardHeadCount;
        if (playerMadeHead != -1)
            screen->PutOnYourOwnHead(*hero, playerMadeHead);
        else if (worePlayerMadeHead)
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
    if (type == Look::Gender) return playerIndex == 0 ? kHero : kHeroine;
    return FirstLook(type, playerIndex);
}

// Chooses how a hero looks in a new profile. The profile itself notes the same choices, because his figure is built
// from these. So he has to be built before the next hero's looks are chosen.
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

// Gives a new player's heroes their first looks, one after the other: both are built from what the profile has chosen
// last.
void DressForTheFirstTime(GameData& data) {
    PlatformerCharacter2D &hero = *data.sessionData->players.at(0), &heroine = *data.sessionData->players.at(1);
    ChooseFirstLook(data, hero, 0);
    hero.ApplyCustomization();

    ChooseFirstLook(data, heroine, 1);
    heroine.ReinitializeAfterGenderChange(); // builds a heroine's figure
    heroine.ApplyCustomization();
}

// A new player may have made heads for another profile. His hero gets the first one, as if he had clicked at it.
void PutOnFirstPlayerMadeHead(const GameData& data) {
    const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
    if (!screen) return;
    screen->ProfileLoaded();
    if (data.hasYourOwnHeads) screen->OnYourOwnHeadBntClick(screen->yourOwnHeadButtons.at(0));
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

// Reads the save file, waits until that is done, and returns what it holds; nothing when there is none.
StorageData ReadSaveFile() {
    StorageModule& storage = StorageModule::Get();
    storage.LoadData();
    storage.Finish();
    return std::move(storage.storageData);
}
}

// Reads the save file: the stored run and the profile. A new player has neither.
void GameData::LoadFromStorageModule() {
    Log("LoadFromStorageModule");
    TurnAllEffectsOn(); // before the file says what the player wants without
    StorageData file = ReadSaveFile();
    LoadSaveAndQuit(file);                        // the stored run
    FillYourOwnHeads();                           // before a hero puts one on
    const bool isNewPlayer = !file.HasKey("Ink"); // which every profile has
    if (isNewPlayer) {
        DressForTheFirstTime(*this);
        PutOnFirstPlayerMadeHead(*this);
    } else {
        TakeUpProfile(file);
    }
}

// Reads all values of the profile, and then lets the heroes, the screens and the settings follow from them. Each of
// these steps is guarded, so that one failure doesn't skip the others.
void GameData::TakeUpProfile(StorageData& file) {
    Log("Load from storage");
    LoadKeys(*this, file);
    LockUnusedChallenges(*this); // whatever the file says of them
    Guard(this, "applying the loaded skills", [&] { UpdateLevelsAndSkills(*this); });
    Guard(this, "applying the loaded statistics", [&] { ApplyStatistics(*this); });
    Guard(this, "applying the loaded looks", [&] {
        BuildHeroines(*sessionData, file);
        TakeOffWhatIsNotEarned();
    });
    Guard(this, "applying the player's own heads", [&] { ApplyPlayerMadeHeads(*this); });
    Guard(this, "applying the loaded settings", [] { ApplySettings(); });
    const bool isOlderFile = !file.HasKey("HighestDifficultyCompleted");
    if (isOlderFile) CheckInitializeGameCompleted(); // finds out which modes are open
    InitalizeStoryFragments();
}

// Called once a profile is loaded: what was there before it follows the profile's language and mode.
void GameData::AfterSaveLoaded() {
    OptionsPanel::ChangeFontsByLanguage(nullptr); // of all texts
    GameplayTools::SetGlobalValues();             // how strong enemies are, and how fast the game runs
    RewriteMenuPrompt();
}
