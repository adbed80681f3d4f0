#include "common/prefab_reference.h"
#include "common/types/damage_info.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/run/story_progress.h"
#include "core/settings/game_options.h"
#include "core/settings/system_language.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"
#include "presentation/sound/music_manager.h"
#include "ui/looks/custom_head_btn.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
using Mode = GameData::GameMode;
using Type = GameData::PlayerParameterType;

// The i-th record is named after the i-th member of its enum; those names are in save files and texts.
template <class Names, class List> void NameRecords(List& list) {
    for (size_t i = 0; i < list.size(); ++i) list[i].name = NameOf(Names(i));
}

struct HardParameter {
    Type type;
    int maxValue;
    float percentIncreasePerUpgrade;
};
// In the hard mode skills start anew in every run, so there are fewer levels, each worth more.
constexpr HardParameter kHardParameters[] = {
    {Type::ReloadSpeed, 3, 15},      {Type::HealthPoints, 4, 25},     {Type::CriticalChance, 3, 15},
    {Type::InkPickupRange, 1, 50},   {Type::CriticalDamage, 3, 25},   {Type::ComboTime, 2, 25},
    {Type::InkLifeTime, 2, 25},      {Type::HealthDropChance, 3, 5},  {Type::ComboCriticalChance, 2, 10},
    {Type::ComboReloadSpeed, 2, 10}, {Type::Teleport, 1, 3},          {Type::ComboShieldTime, 2, 50},
    {Type::GrenadesCapacity, 1, 2},  {Type::GrenadesBonusInk, 1, 50}, {Type::GrenadesComboTime, 1, 50},
    {Type::ComboRegen, 1, 3},
};

struct GivenLevels {
    Mode mode;
    Type type;
    int value;
};
constexpr GivenLevels kGivenLevels[] = {
    {Mode::TimeShift, Type::ComboShield, 2},        {Mode::TimeShift, Type::ComboShieldTime, 1},
    {Mode::TimeShift, Type::Teleport, 2},           {Mode::RhythmBased, Type::HealthPoints, 10},
    {Mode::RhythmBased, Type::HealthDropChance, 5}, {Mode::RhythmBased, Type::Teleport, 2},
    {Mode::RhythmBased, Type::ComboShield, 2},      {Mode::RhythmBased, Type::ComboShieldTime, 2},
};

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

    // Ink is one purse for all modes but the two hard ones; level and skill points are shared by Easy and Normal only.
    for (size_t mode = 0; mode < inkByMode.size(); ++mode) {
        bool ownInk = mode == 0 || Mode(mode) == Mode::Hard || Mode(mode) == Mode::Harder;
        bool ownLevel = Mode(mode) != Mode::Normal;
        inkByMode[mode] = ownInk ? std::make_shared<int>(0) : inkByMode[0];
        playerHeroLevelByMode[mode] = ownLevel ? std::make_shared<int>(0) : playerHeroLevelByMode[0];
        actualSkillPointCounterByMode[mode] = ownLevel ? std::make_shared<int>(0) : actualSkillPointCounterByMode[0];
    }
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

void GameData::MakeParametersOfModes() {
    for (ParameterList& list : ownParameters_) {
        list = defaultPlayerParameters;
        for (PlayerParameter& parameter : list) parameter.value = 0;
    }
    for (const HardParameter& hard : kHardParameters) {
        PlayerParameter& parameter = playerParametersByMode(Mode::Hard)[Index(hard.type)];
        parameter.maxValue = hard.maxValue;
        parameter.percentIncreasePerUpgrade = hard.percentIncreasePerUpgrade;
    }
    for (const GivenLevels& given : kGivenLevels)
        playerParametersByMode(given.mode)[Index(given.type)].value = given.value;
}

// How many items of each group can be found in the worlds.
void GameData::CountItemGroups() {
    for (const TemplateListWrapper& group : InteractableItem::Catalogue())
        for (const Ref<SceneObject>& item : group.list) {
            Ref<ItemInfo> info = item->GetComponent<ItemInfo>();
            if (info->editorOnly || info->worldAssignment > 3) continue;
            for (BlueprintCollectionStatus& blueprint : blueprintsStatusList)
                if (blueprint.itemGroup == info->itemGroup) ++blueprint.itemGroupCount;
        }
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
        Ref<World> world = World::FindInstance();
        std::shared_ptr<Level> room = world ? world->currentLevel : nullptr;
        if (room && room->isEditorStartingLevel)
            HeroStats::IncrementStat(StatsNames::OnPageAreaVisited, int(room->gridSize.x * room->gridSize.y));
    });
    Try("The profile could not be loaded", [&] { LoadFromStorageModule(); });
    isDeveloperPlaying = isDeveloperPlaying || BuildVersion()->isTrailerBuild || BuildVersion()->isDevBuild;
    if (Ref<GameOptions> options = GameOptions::FindInstance()) GameMaster::SetSoundVolume(options->userSoundModifier);
    Try("The points of a removed skill could not be returned", [&] { ReturnPointsFromRemovedSkill(Type::ComboRegen); });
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

size_t GameData::ModeSlot() const {
    return Index(TorvexMultiplayer::IsHost() ? gameMode : GameMode::OnlineMultiplayerClient);
}

GameData::ParameterList& GameData::playerParametersByMode(GameMode mode) {
    return mode <= GameMode::Normal ? defaultPlayerParameters : ownParameters_.at(Index(mode));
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

void GameData::CheckInitializeHeroLevel() {
    if (playerHeroLevel() != 0) return;
    for (const PlayerParameter& parameter : defaultPlayerParameters)
        playerHeroLevel() += parameter.GetSkillPointsUsedToUpgradeValue();
}

void GameData::CheckInitializeGameCompleted() {
    if (highestDifficultyCompleted != -1) return;
    for (DamageSource boss : {DamageSource::W02BossMain01, DamageSource::W02BossMain02, DamageSource::W02BossMain03})
        if (heroStats.winCount.at(Index(boss)) > 0) {
            highestDifficultyCompleted = int(gameMode);
            contextualTutorialsStatus[14] = false; // the hint about harder modes
            return;
        }
}

void GameData::InitalizeStoryFragments() {
    for (size_t i = 0; i < storyFragmentsList.size(); ++i)
        storyFragmentsList[i].visited = int(i) <= int(lastStoryVariantIdx);
}

bool GameData::CheckChosenHeadAvailability(const Ref<PlatformerCharacter2D>& player) {
    Ref<GameData> data = FindInstance();
    int head = player->playerCustomizables[Index(PlayerCustomizableType::Head)].value;
    bool belongsToMode = head == 12 || head == 13;
    if (belongsToMode || head >= data->standardHeadCount) return true;

    Ref<UIRoot> screens = UIRoot::Get();
    if (!screens) return true; // nobody knows what it would take

    bool isAvailable = false;
    for (const Ref<CustomHeadBtn>& button : screens->GetComponentsInChildren<CustomHeadBtn>(true))
        if (button->headNumber == head) isAvailable = button->IsEarned();
    return isAvailable;
}

void GameData::FillYourOwnHeads() {
    const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find();
    if (looks) looks->FillYourOwnHeads();
    hasYourOwnHeads = looks && looks->yourOwnHeadsCount > 0;
}

COMPONENT(GameData, Order{order::kManager})
