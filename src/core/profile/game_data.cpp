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

// Notes how many heads and colours the game has of its own. Heads that players make come after these, with further skin
// colours, and the screen on which looks are chosen has to tell them apart.
void CountLooks(ProfileLooks& looks) {
    using enum ProfileLooks::PlayerColorType;
    looks.standardHeadCount = looks.playerCustomizables[Index(ProfileLooks::PlayerCustomizableType::Head)].numElements;
    for (size_t i = 0; i < looks.colorsLists.size(); ++i)
        looks.playerCustomColors.at(i).numElements = int(looks.colorsLists[i].colors.size());
    const int skinCount = looks.playerCustomColors[Index(Skin)].numElements;
    looks.playerCustomColors[Index(SavedSkin)].numElements = skinCount; // the usual skin of who wears a special body
    CustomizeHeroUI::initialSkinColorsCount = skinCount;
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

// Traps are thinned out in the same way for everybody. For bosses the save file may name another rule.
void SetRulesOfPages(GameData& data) {
    data.trapRemovalMode = GameData::TrapRemovalMode::Remove87Evenly;
    if (data.bossRandomizationMode == GameData::BossRandomizationMode::Unknown)
        data.bossRandomizationMode = GameData::BossRandomizationMode::FullRandomization;
}

// One of three main bosses waits at the end of the book.
bool HasBeatenSecondBook(const HeroStats& stats) {
    constexpr DamageSource kBosses[] = {DamageSource::W02BossMain01, DamageSource::W02BossMain02,
                                        DamageSource::W02BossMain03};
    return std::ranges::any_of(kBosses, [&](DamageSource boss) { return stats.winCount.at(Index(boss)) > 0; });
}

// Lets the game follow the profile, whether that was loaded or is a new one. Each step is taken even if another fails.
void FollowProfile(GameData& data) {
    SetRulesOfPages(data);
    if (data.BuildVersion()->isTrailerBuild || data.BuildVersion()->isDevBuild) data.isDeveloperPlaying = true;
    // The player may have gone to another window while this was loading.
    if (GameOptions::FindInstance()) data.FocusChanged(QualityAdjuster::hasFocus);
    Try("The points of a removed skill could not be returned",
        [&] { data.ReturnPointsFromRemovedSkill(GameData::PlayerParameterType::ComboRegen); });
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

// Makes the profile of a new player. Start loads what the save file has.
void GameData::Created() {
    if (!instance) instance = this; // else somebody has looked for it before
    KeepAcrossScenes(Object());
    if (!sessionData) sessionData = SessionData::FindInstance();
    Texts::SetLanguage(SystemLanguageCode(BuildVersion()->isVelmoroBuild));
    MakeParametersOfModes();
    heroStats.Initialize();
    CountLooks(*this);
    ResetBlueprints();
    CountItemGroups();
}

// Nobody is disturbed by a game that isn't looked at.
void GameData::FocusChanged(bool isFocused) {
    hasFocus = isFocused;
    Ref<GameMaster> master = GameMaster::gm;
    if (!master || !master->musicManager) return;
    master->musicManager->globalMusicVolume = isFocused || GameOptions::keepMusicWhileMinimized ? 1 : 0;
    GameMaster::SetSoundVolume(isFocused ? GameOptions::FindInstance()->userSoundModifier : 0);
}

// Called once all managers are there: a session begins, the profile is loaded, and the game follows what it says. If
// one of these fails, the game starts all the same.
void GameData::Start() {
    wasStartCalled = true; // from now on the profile may be stored
    if (Ref<CommonElementsLoader> loader = FindFirst<CommonElementsLoader>()) loader->StartAll();
    Try("Critical failure: Save could be lost", [&] {
        sessionData->newSession();
        CountStartingRoom();
    });

    if (Preferences::AreUnread()) StorageModule::Tell("SaveFile.SettingsNotRead"); // worse news take its place
    Try("The profile could not be loaded", [&] { LoadFromStorageModule(); });
    FollowProfile(*this);
}

void GameData::Destroyed() {
    StorageModule::Get().Finish(); // the program may be ending
    if (instance == this) instance = nullptr;
}

bool GameData::IsPersistentUpgradesMode() {
    return gameMode <= GameMode::Normal && !BuildVersion()->isExpoBuild;
}

// Each harder mode opens once the game was completed in the one before it.
bool GameData::IsModeUnlocked(GameMode mode) const {
    if (mode <= GameMode::Normal) return true;
    if (mode == GameMode::Hard) return highestDifficultyCompleted >= int(GameMode::Normal);
    if (mode == GameMode::Harder) return highestDifficultyCompleted >= int(GameMode::Hard);
    // The special modes come with the second book, and rest while the epilogue is under way.
    return lastStoryVariantIdx >= StoryVariant::W02FirstPageIntroStory && !IsEpilogueUnderWay(lastStoryVariantIdx);
}

// Called for an older save file, which doesn't say in which mode the game was completed. Whoever has beaten the second
// book counts as having completed the mode that he plays now. That opens further modes, and a hint leads him to them.
void GameData::CheckInitializeGameCompleted() {
    const bool isModeUnknown = highestDifficultyCompleted == -1;
    if (!isModeUnknown || !HasBeatenSecondBook(heroStats)) return;
    highestDifficultyCompleted = int(gameMode);
    TutorialUI::SetFollowed(TutorialUI::Hint::ChangeDifficultyVisited, false);
}

void GameData::InitalizeStoryFragments() {
    for (size_t i = 0; i < storyFragmentsList.size(); ++i)
        storyFragmentsList[i].visited = int(i) <= int(lastStoryVariantIdx);
}

COMPONENT(GameData, Order{order::kManager})
