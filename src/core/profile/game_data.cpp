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

// Starting the game must get through: what fails is logged and the next step runs.
void Try(const char* whatIfNot, const std::function<void()>& step) {
    try {
        step();
    } catch (const std::exception& error) {
        LogError(whatIfNot, "\n", error.what());
    }
}
}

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

void GameData::Created() {
    if (!instance) instance = this;
    KeepAcrossScenes(Object());
    if (!sessionData) sessionData = SessionData::FindInstance();
    Texts::SetLanguage(SystemLanguageCode(BuildVersion()->isVelmoroBuild));
    MakeParametersOfModes();
    heroStats.Initialize();
    standardHeadCount = playerCustomizables[Index(PlayerCustomizableType::Head)].numElements;
    for (size_t i = 0; i < colorsLists.size(); ++i)
        playerCustomColors.at(i).numElements = int(colorsLists[i].colors.size());
    CustomizeHeroUI::initialSkinColorsCount = playerCustomColors[Index(PlayerColorType::Skin)].numElements;
    // The special bodies have a skin of their own, and the usual one is remembered meanwhile.
    playerCustomColors[Index(PlayerColorType::SavedSkin)].numElements =
        playerCustomColors[Index(PlayerColorType::Skin)].numElements;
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

void GameData::Start() {
    wasStartCalled = true;
    if (Ref<CommonElementsLoader> loader = FindFirst<CommonElementsLoader>()) loader->StartAll();

    Try("Critical failure: Save could be lost", [&] {
        sessionData->newSession();
        const std::shared_ptr<Level> room = CurrentRoom();
        if (room && room->isEditorStartingLevel)
            HeroStats::IncrementStat(StatsNames::OnPageAreaVisited, int(room->gridSize.x * room->gridSize.y));
    });
    if (Preferences::AreUnread()) StorageModule::Tell("SaveFile.SettingsNotRead"); // worse news take its place
    Try("The profile could not be loaded", [&] { LoadFromStorageModule(); });
    isDeveloperPlaying = isDeveloperPlaying || BuildVersion()->isTrailerBuild || BuildVersion()->isDevBuild;
    if (GameOptions::FindInstance()) FocusChanged(QualityAdjuster::hasFocus); // it may have gone while this was loading
    Try("The points of a removed skill could not be returned",
        [&] { ReturnPointsFromRemovedSkill(PlayerParameterType::ComboRegen); });
    Try("The loaded profile could not be applied everywhere", AfterSaveLoaded);
    Try("The first hero's looks could not be taken over", [&] {
        for (size_t i = 0; i < playerCustomizables.size(); ++i)
            playerCustomizables[i].value = sessionData->players.at(0)->playerCustomizables[i].value;
    });

    if (bossRandomizationMode == BossRandomizationMode::Unknown)
        bossRandomizationMode = BossRandomizationMode::FullRandomization;
    trapRemovalMode = TrapRemovalMode::Remove87Evenly;
    resetValues = false;
}

void GameData::Destroyed() {
    StorageModule::Get().Finish(); // the program may be ending
    if (instance == this) instance = nullptr;
}

bool GameData::IsPersistentUpgradesMode() {
    return gameMode <= GameMode::Normal && !BuildVersion()->isExpoBuild;
}

bool GameData::IsModeUnlocked(GameMode mode) const {
    if (mode <= GameMode::Normal) return true;
    if (mode == GameMode::Hard) return highestDifficultyCompleted >= 1;
    if (mode == GameMode::Harder) return highestDifficultyCompleted >= 2;
    // The special modes come with the second book, and rest while the epilogue is under way.
    return lastStoryVariantIdx >= StoryVariant::W02FirstPageIntroStory && !IsEpilogueUnderWay(lastStoryVariantIdx);
}

void GameData::CheckInitializeGameCompleted() {
    if (highestDifficultyCompleted != -1) return;
    for (DamageSource boss : {DamageSource::W02BossMain01, DamageSource::W02BossMain02, DamageSource::W02BossMain03})
        if (heroStats.winCount.at(Index(boss)) > 0) {
            highestDifficultyCompleted = int(gameMode);
            contextualTutorialsStatus[Index(TutorialUI::Hint::ChangeDifficultyVisited)] = false;
            return;
        }
}

void GameData::InitalizeStoryFragments() {
    for (size_t i = 0; i < storyFragmentsList.size(); ++i)
        storyFragmentsList[i].visited = int(i) <= int(lastStoryVariantIdx);
}

COMPONENT(GameData, Order{order::kManager})
