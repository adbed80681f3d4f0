#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/run/story_progress.h"
#include "core/settings/game_options.h"
#include "core/settings/system_language.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/data/preferences.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"
#include "presentation/sound/music_manager.h"
#include "progression/tutorial_ui.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/options/quality_adjuster.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// The i-th record is named after the i-th member of its enum; those names are in save files and texts.
template <class Names, class List> void NameRecords(List& list) {
    for (size_t i = 0; i < list.size(); ++i) list[i].name = NameOf(Names(i));
}

// Takes one step of the game's start. If it fails, that is logged, and the next one follows all the same.
void Try(const char* whatIfNot, const std::function<void()>& step) {
    try {
        step();
    } catch (const std::exception& error) {
        LogError(whatIfNot, "\n", error.what());
    }
}

void CountColors(ProfileLooks& looks) {
    for (size_t i = 0; i < looks.colorsLists.size(); ++i)
        looks.playerCustomColors.at(i).numElements = int(looks.colorsLists[i].colors.size());
    // The skin that waits while a hero wears another is chosen from the same colours.
    using enum ProfileLooks::PlayerColorType;
    looks.playerCustomColors[Index(SavedSkin)].numElements = looks.playerCustomColors[Index(Skin)].numElements;
}

// Notes how many heads and skin colours come with the game. Those of players are added later, with higher numbers.
void NoteLooksOfGame(ProfileLooks& looks) {
    looks.standardHeadCount = looks.playerCustomizables[Index(ProfileLooks::PlayerCustomizableType::Head)].numElements;
    CustomizeHeroUI::initialSkinColorsCount =
        looks.playerCustomColors[Index(ProfileLooks::PlayerColorType::Skin)].numElements;
}

// The statistics have the area of all rooms that the heroes have walked into. A developer can start the program in a
// room, which then is counted here.
void CountStartingRoom() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (room && room->isEditorStartingLevel)
        HeroStats::IncrementStat(StatsNames::OnPageAreaVisited, int(room->gridSize.x * room->gridSize.y));
}

// The profile's looks are those of the first hero, whose own come from the save file.
void TakeOverLooksOfFirstHero(GameData& data) {
    const PlatformerCharacter2D& first = *data.sessionData->players.at(0);
    for (size_t i = 0; i < data.playerCustomizables.size(); ++i)
        data.playerCustomizables[i].value = first.playerCustomizables[i].value;
}

// Says how pages are filled: without 87% of the traps that their rooms could have, and with any bosses, unless the save
// file names another rule for these.
void SetRulesOfPages(GameData& data) {
    data.trapRemovalMode = GameData::TrapRemovalMode::Remove87Evenly;
    if (data.bossRandomizationMode == GameData::BossRandomizationMode::Unknown)
        data.bossRandomizationMode = GameData::BossRandomizationMode::FullRandomization;
}

// One of three main bosses waits at the end of the book.
bool HasBeatenSecondBook(const HeroStats& stats) {
    constexpr DamageSource kBosses[] = {DamageSource::W02BossMain01, DamageSource::W02BossMain02,
                                        DamageSource::W02BossMain03};
    return std::ranges::any_of(kBosses, [&](DamageSource boss) { return stats.WinsOver(boss) > 0; });
}

// Brings the profile, loaded or new, up to what this version and this build of the game need.
void UpdateProfile(GameData& data) {
    SetRulesOfPages(data);
    const BuildVersion& build = *data.BuildVersion();
    if (build.isTrailerBuild || build.isDevBuild) data.isDeveloperPlaying = true;
    Try("The points of a removed skill could not be returned",
        [&] { data.ReturnPointsFromRemovedSkill(GameData::PlayerParameterType::ComboRegen); });
}

// Lets the rest of the game follow from the profile.
void ApplyProfile(GameData& data) {
    // The player may have gone to another window while this was loading, and hears nothing there.
    if (GameOptions::FindInstance()) data.FocusChanged(QualityAdjuster::hasFocus);
    Try("The loaded profile could not be applied everywhere", GameData::AfterSaveLoaded);
    Try("The first hero's looks could not be taken over", [&] { TakeOverLooksOfFirstHero(data); });
}
}

// The save file and the texts find these records by their names.
GameData::GameData() {
    NameRecords<PlayerParameterType>(defaultPlayerParameters);
    NameRecords<ChallengeType>(challenges);
    NameRecords<AchievementName>(achievements);
    NameRecords<PlayerCustomizableType>(playerCustomizables);
    NameRecords<PlayerColorType>(playerCustomColors);
}

Ref<GameData> GameData::FindInstance() {
    if (!instance) instance = FindFirst<GameData>(Inactive::Include);
    return instance;
}

Ref<::BuildVersion> GameData::BuildVersion() {
    if (!buildVersion_) buildVersion_ = FindFirst<::BuildVersion>(Inactive::Include);
    return buildVersion_;
}

// Until Start has loaded the save file, this is the profile of a new player, in the language of his system.
void GameData::Created() {
    if (!instance) instance = this; // unless FindInstance was called before, and has found it already
    KeepAcrossScenes(Object());
    if (!sessionData) sessionData = SessionData::FindInstance();
    const bool isPartnerEdition = BuildVersion()->isVelmoroBuild; // which has texts of its own
    Texts::SetLanguage(SystemLanguageCode(isPartnerEdition));
    FillAsForNewPlayer();
}

void GameData::FillAsForNewPlayer() {
    MakeParametersOfModes();
    heroStats.Initialize();
    CountColors(*this);
    NoteLooksOfGame(*this);
    ResetBlueprints();
    CountItemGroups();
}

// Called when the player goes to another window, or comes back. Meanwhile he hears at most the music.
void GameData::FocusChanged(bool isFocused) {
    hasFocus = isFocused;
    Ref<GameMaster> master = GameMaster::gm;
    if (!master || !master->musicManager) return;
    const bool isMusicHeard = isFocused || GameOptions::keepMusicWhileMinimized;
    master->musicManager->globalMusicVolume = isMusicHeard ? 1 : 0;
    GameMaster::SetSoundVolume(isFocused ? GameOptions::FindInstance()->userSoundModifier : 0);
}

// Called once all managers are there. Loads the profile. If a step fails, the game starts all the same.
void GameData::Start() {
    wasStartCalled = true; // from now on the profile may be stored
    if (Ref<CommonElementsLoader> loader = FindFirst<CommonElementsLoader>()) loader->StartAll(); // the first scene
    Try("Critical failure: Save could be lost", [&] {
        sessionData->newSession();
        CountStartingRoom();
    });
    // Comes before the profile is loaded, because a warning about the save file is worse, and replaces this one.
    if (Preferences::AreUnread()) StorageModule::Tell("SaveFile.SettingsNotRead");
    Try("The profile could not be loaded", [&] { LoadFromStorageModule(); });
    UpdateProfile(*this);
    ApplyProfile(*this);
}

void GameData::Destroyed() {
    StorageModule::Get().Finish(); // the program may be ending
    if (instance == this) instance = nullptr;
}

bool GameData::IsPersistentUpgradesMode() {
    return gameMode <= GameMode::Normal && !BuildVersion()->isExpoBuild;
}

// Each harder mode opens once the game was completed in the one before it. The modes of a single comic come with the
// second book, and rest while the epilogue is under way.
bool GameData::IsModeUnlocked(GameMode mode) const {
    const bool isSecondBookReached = lastStoryVariantIdx >= StoryVariant::W02FirstPageIntroStory;
    switch (mode) {
    case GameMode::Easy:
    case GameMode::Normal: return true;
    case GameMode::Hard: return highestDifficultyCompleted >= int(GameMode::Normal);
    case GameMode::Harder: return highestDifficultyCompleted >= int(GameMode::Hard);
    default: return isSecondBookReached && !IsEpilogueUnderWay(lastStoryVariantIdx);
    }
}

// Called for an older save file, which doesn't say in which mode the game was completed. Whoever has beaten the second
// book counts as having completed the mode that he plays now, which opens further ones.
void GameData::CheckInitializeGameCompleted() {
    const bool isModeUnknown = highestDifficultyCompleted == -1;
    if (!isModeUnknown || !HasBeatenSecondBook(heroStats)) return;
    highestDifficultyCompleted = int(gameMode);
    // The hint that leads to the modes is shown anew.
    TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited, /*wasFollowed=*/false);
}

void GameData::InitalizeStoryFragments() {
    for (size_t i = 0; i < storyFragmentsList.size(); ++i)
        storyFragmentsList[i].visited = int(i) <= int(lastStoryVariantIdx);
}

COMPONENT(GameData, Order{order::kManager})
