#include "core/profile/profile_keys.h"
#include "coop/torvex_multiplayer.h"

#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "presentation/devices/ui_controls_customization_panel.h"
#include "presentation/sound/music_manager.h"
#include "progression/tutorial_ui.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/looks/workshop_panel.h"
#include "ui/options/options_panel.h"

#include <ctime>

namespace {
using Look = GameData::PlayerCustomizableType;
using ColorType = GameData::PlayerColorType;
using Mode = GameData::GameMode;

struct Range {
    double least = std::numeric_limits<double>::lowest(), most = std::numeric_limits<double>::max();
};
constexpr Range kNotNegative{0}, kShare{0, 1}, kHeadScale{0.5, 2};

int DayOfTheYear() {
    std::time_t now = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&now, &utc);
    return utc.tm_yday + 1;
}

// Returns the names with a semicolon between each two.
std::string Joined(const std::set<std::string, std::less<>>& names) {
    std::string text;
    for (const std::string& name : names) {
        if (!text.empty()) text += ';';
        text += name;
    }
    return text;
}

// Each key stands once, in the order of the file, and is written and read by the same line: its name, where the value
// lives, what counts when the file has none, and what makes sense. What doesn't counts as missing: many a value later
// finds a place in a list.
class Keys {
public:
    Keys(GameData& data, StorageData& file, bool isLoading) : data_(data), file_(file), isLoading_(isLoading) {}

    void Go() {
        constexpr std::pair<const char*, void (Keys::*)()> kGroups[] = {
            {"the skills", &Keys::Skills},
            {"the statistics", &Keys::Statistics},
            {"the heroes' looks", &Keys::Looks},
            {"the challenges", &Keys::Challenges},
            {"the tutorials", &Keys::Tutorials},
            {"the completed books", &Keys::CompletedBooks},
            {"the language", &Keys::Language},
            {"the crosshair", &Keys::Crosshair},
            {"the settings and the progress", &Keys::SettingsAndProgress},
            {"the items", &Keys::Items},
            {"the easy mode and the story", &Keys::EasyModeAndStory},
            {"the touch controls", &Keys::TouchControls},
            {"the picture's qualities", &Keys::Qualities},
            {"the blueprints", &Keys::Blueprints},
            {"the achievements", &Keys::Achievements},
        };
        // A part that can't be loaded costs only itself. A file in which a part is missing would cost the player that
        // part for good, so none is written then.
        for (auto [what, group] : kGroups)
            if (isLoading_)
                Guard(&data_, Join("loading ", what).c_str(), [&] { (this->*group)(); });
            else
                (this->*group)();
    }

private:
    template <class T>
    void Key(std::string_view name, T& value, const std::type_identity_t<T>& otherwise, Range range = {}) {
        Key(name, value, value, otherwise, range);
    }
    // Writes and reads a value that is saved in another form than it has in memory.
    template <class T, class Written>
    void Key(std::string_view name, const Written& written, T& value, const std::type_identity_t<T>& otherwise,
             Range range) {
        if (isLoading_)
            value = Read(name, otherwise, range);
        else if constexpr (std::is_enum_v<Written>)
            file_.StoreValue(name, int(written));
        else
            file_.StoreValue(name, written);
    }
    // Writes a value that is saved but never loaded.
    template <class T> void Note(std::string_view name, const T& written) {
        if (!isLoading_) file_.StoreValue(name, written);
    }
    // Writes and reads one key for each entry, with the name of its place in the list.
    template <class Names, class List> void KeysByName(const std::string& prefix, List& values) {
        for (size_t i = 0; i < values.size(); ++i) Key(prefix + NameOf(Names(i)), values[i], {});
    }

    // Returns the file's value, or `otherwise` when there is none or it makes no sense.
    template <class T> T Read(std::string_view name, const T& otherwise, Range range) {
        auto inRange = [&](auto value) { return value >= range.least && value <= range.most ? T(value) : otherwise; };
        if constexpr (std::same_as<T, std::string>)
            return file_.GetStringValue(name, otherwise);
        else if constexpr (std::same_as<T, bool>)
            return file_.GetBoolValue(name, otherwise);
        else if constexpr (std::same_as<T, float>)
            return inRange(file_.GetFloatValue(name, otherwise));
        else if constexpr (std::same_as<T, double>)
            return inRange(file_.GetDoubleValue(name, otherwise));
        else if constexpr (std::same_as<T, int>)
            return inRange(file_.GetIntValue(name, otherwise));
        else {
            int value = file_.GetIntValue(name, int(otherwise));
            return NameOf(T(value)).empty() ? otherwise : inRange(value);
        }
    }

    void Skills() {
        for (GameData::PlayerParameter& skill : data_.defaultPlayerParameters) {
            Key(skill.name, skill.value, 0);
            if (isLoading_) skill.value = std::min(skill.value, skill.maxValue);
        }
    }

    void Statistics() {
        KeysByName<StatsNames>("HS.", data_.heroStats.statsValues);
        KeysByName<DamageSource>("HSW.", data_.heroStats.winCount);
        KeysByName<DamageSource>("HSL.", data_.heroStats.lossCount);
    }

    void Looks() {
        PlatformerCharacter2D &first = *data_.sessionData->players.at(0), &second = *data_.sessionData->players.at(1);
        LooksOf(first, 0, "");
        LooksOf(second, 1, "2");
        Key("HeadScaleP1", first.headScale, 1, kHeadScale);
        Key("HeadScaleP2", second.headScale, 1, kHeadScale);
        if (isLoading_) CopyLooksToProfile(first, data_);
    }

    // The file gets the look that the player chose. The hero may wear a borrowed one, such as that of a game mode; then
    // the screen on which looks are chosen remembers the player's own.
    void LooksOf(PlatformerCharacter2D& hero, int playerIndex, const std::string& number) {
        const std::string prefix = "HC" + number + ".";
        const Ref<CustomizeHeroUI> screen = CustomizeHeroUI::Find();
        const bool isBorrowed = screen && screen->WearsBorrowedLook(hero);
        PlayerMadeHeadOf(hero, prefix, screen, isBorrowed);
        for (size_t i = 0; i < hero.playerCustomizables.size(); ++i) {
            int& value = hero.playerCustomizables[i].value;
            const int chosen = isBorrowed ? screen->RememberedValue(Look(i)) : value;
            Key(prefix + data_.playerCustomizables[i].name, chosen, value, FirstLook(Look(i), playerIndex),
                KnownLooks(Look(i)));
        }
        ColorsOf(hero, "HCC" + number + ".");
    }

    // Reads or writes which of the heads that players have made the hero wears; -1 is none.
    void PlayerMadeHeadOf(PlatformerCharacter2D& hero, const std::string& prefix, const Ref<CustomizeHeroUI>& screen,
                          bool isBorrowed) {
        const int chosen = isBorrowed ? screen->idHeadButtonSelected : hero.yourOwnIdx;
        const bool hasChosenOne = isBorrowed ? chosen != -1 : hero.isCustomHeadActive;
        const int heads = screen ? screen->yourOwnHeadsCount : 0;
        Key(prefix + "IsCustomHeadActive", hasChosenOne, hero.isCustomHeadActive, false, {});
        Key(prefix + "YourOwnHeadIdx", chosen, hero.yourOwnIdx, -1, {0, heads - 1.});
        if (screen) NameOfOwnHead(*screen, prefix + "YourOwnHeadName", chosen, hero.yourOwnIdx);
    }

    Range KnownLooks(Look type) const {
        if (type == Look::Head) return kNotNegative; // player-made heads come after those that the game has
        const int last = data_.playerCustomizables[Index(type)].numElements - 1;
        const bool hasOneMoreForHer = type == Look::Hair;
        return {0, double(hasOneMoreForHer ? last + 1 : last)};
    }

    void ColorsOf(PlatformerCharacter2D& hero, const std::string& prefix) {
        for (size_t i = 0; i < hero.playerCustomColors.size(); ++i) {
            int& value = hero.playerCustomColors[i].value;
            Key(prefix + data_.playerCustomColors[i].name, value, FirstColor(ColorType(i)));
            if (isLoading_) value = KnownColor(ColorType(i), value);
        }
    }

    // A player-made head changes its place when others are added or removed, so its name counts. Older files have none.
    void NameOfOwnHead(const CustomizeHeroUI& screen, const std::string& key, int worn, int& loaded) {
        const auto& heads = screen.yourOwnHeadButtons;
        std::string name = size_t(worn) < heads.size() ? heads[size_t(worn)]->head.name : "";
        Key(key, name, "");
        if (!isLoading_ || name.empty()) return;
        const auto found = std::ranges::find(heads, name, [](const auto& button) { return button->head.name; });
        loaded = found == heads.end() ? -1 : (*found)->id;
    }

    int KnownColor(ColorType type, int value) const {
        int count = data_.playerCustomColors[Index(type)].numElements;
        // Special bodies have a skin of their own; the usual one waits here. Player-made heads may have brought it
        // along.
        if (type == ColorType::SavedSkin) {
            int skins = data_.playerCustomColors[Index(ColorType::Skin)].numElements;
            count = value < skins ? skins : std::min(count + 1, skins);
        }
        return std::clamp(value, 0, std::max(0, count - 1));
    }

    void Challenges() {
        for (GameData::Challenge& challenge : data_.challenges) {
            Key("CH.UL." + challenge.name, challenge.isUnlocked, false);
            // The host may have started one again that this player has won.
            Key("CH.CP." + challenge.name, challenge.isCompleted || challenge.isCompletedLocally, challenge.isCompleted,
                false, {});
        }
    }

    void Tutorials() { KeysByName<TutorialUI::ContextualTutorialStep>("CTS.", data_.contextualTutorialsStatus); }

    void CompletedBooks() {
        for (Mode mode : {Mode::TimeShift, Mode::RhythmBased, Mode::OnlineMultiplayerClient})
            Key("SCMCS." + NameOf(mode), data_.singleComicModesCompletionStatuses[Index(mode)], 0);
    }

    void Language() {
        std::string code = Texts::Language();
        Key("Language", code, code);
        if (code == "user") Note("CustomLanguagePath", OptionsPanel::chosenLanguagePath);
        if (!isLoading_) return;
        if (code == "user") code = "en"; // the player's own table has to be chosen anew
        if (code == "ja" && data_.BuildVersion()->isVelmoroBuild) code = "ja-Velmoro";
        Texts::SetLanguage(code);
    }

    // Reads or writes the crosshair that the player has chosen. Its type and colour live in the heroes' crosshairs:
    // they are taken from there to be written, and are given back once they are read.
    void Crosshair() {
        if (isLoading_ && !file_.HasKey("CrosshairType")) return;
        int type = isLoading_ ? 0 : options_->GetCrosshairTypeAsNumber();
        Color color = isLoading_ ? Color() : options_->GetCrosshairColor();
        Key("CrosshairType", type, 0);
        Key("CrosshairSizeFloat", options_->sizeOfCrosshair, 0.5f, kShare);
        Key("CrosshairColorR", color.r, 0, kShare);
        Key("CrosshairColorG", color.g, 0, kShare);
        Key("CrosshairColorB", color.b, 0, kShare);
        if (isLoading_) options_->SetCrosshairType(type, options_->sizeOfCrosshair, color.r, color.g, color.b);
    }

    void SettingsAndProgress() {
        GameOptions& options = *options_;
        Key("SoundVolume", options.userSoundModifier, 0.7f, kShare);
        Key("MusicVolume", master_->musicManager->userMusicVolume, 0.7f, kShare);
        Key("RuntimeCounter", options.showRuntimeCounter, false);
        // What a client plays with is the host's, except for the ink that it takes home.
        int& ink = *data_.inkByMode[0];
        Key("Ink", CappedSum(ink, data_.inkGainedWhileCoopClient), ink, 0, kNotNegative);
        Key("ContextualTutorialStep2", data_.GetTutorialStoredValue(), data_.currentTutorialStep, 0, {0, 2});
        Key("TutorialAskedFor", data_.isTutorialAskedFor, false);
        Key("TotalGameTime", float(data_.totalGameTime), data_.totalGameTime, 0, kNotNegative);
        Key("TotalPlayedTime", data_.heroStats.timePlayed, data_.totalGameTime, kNotNegative);
        Note("DayOfTheYear", DayOfTheYear());
        Key("InfoShareFlag", data_.statsSharingFlag, GameData::StatsSharingFlag::NotSet);
        Key("LastPlayedBuild", data_.BuildVersion()->earlyAccessBuildCounter, data_.lastPlayedBuild, 0, {});
        Key("AimAssistMode", options.aimAssistMode, GameOptions::AimAssistMode(GameData::GetDefaultAimAssistValue()));
        Key("VibrationsLevel", options.vibrationsLevel, GameOptions::VibrationsLevel::High);
        Key("GamePadAutoFire", options.autoFireEnabled, true);
        Key("LeftStickJump", options.leftStickJumpEnabled, true);
        Key("LeftStickMap", options.leftStickMapEnabled, true);
        Key("AutoJumpDown", options.autoJumpDownEnabled, true);
        Key("WallAssist", options.wallAssistEnabled, true);
        Key("NoBloodMode", GameOptions::noBloodModeUserSetting, false);
        Key("KeepMusicWhileMinimized", GameOptions::keepMusicWhileMinimized, false);
        Key("HitNumbers", options.toogleHitNumber, false);
        Key("HeroLevel", *data_.playerHeroLevelByMode[0], 0, kNotNegative);
        Note("ActualSkillPoints", *data_.actualSkillPointCounterByMode[0]);
        const Mode mode = TorvexMultiplayer::HasJoined() ? data_.gameModeSetBeforeJoiningOnlineSession : data_.gameMode;
        Key("GameMode", mode, data_.gameMode, Mode::Normal, {0, double(Mode::RhythmBased)});
        Key("HighestDifficultyCompleted", data_.highestDifficultyCompleted, -1, {-1, double(Mode::RhythmBased)});
        Key("WasModeShownFlag", data_.WasModeShownFlag, 3);
        Key("DifficultyPanelShown", data_.difficultyPanelShown, false);
    }

    void Items() {
        if (isLoading_ || data_.CollectItemsInfo()) CollectedItems();
        for (size_t i = 0; i < data_.lastWills.size(); ++i) Key(Join("LastWill", i + 1), data_.lastWills[i], "");
        SeenItems();
        Key("KnownLooks", data_.knownLooks, -1);
    }

    void CollectedItems() {
        std::vector<std::string>& items = data_.collectedItemsIndexList;
        int count = int(items.size());
        Key("PickedUpItemsCount", count, 0, {0, 10000});
        items.resize(size_t(count));
        for (size_t i = 0; i < items.size(); ++i) Key("PickedUpItemIndex" + std::to_string(i), items[i], "");
    }

    void SeenItems() {
        std::string names = Joined(data_.everSeenItems);
        Key("EverSeenItems", names, "");
        if (!isLoading_) return;
        std::istringstream list(names);
        for (std::string name; std::getline(list, name, ';');) data_.everSeenItems.insert(name);
    }

    void EasyModeAndStory() {
        Key("Easy.DamageReduction", master_->easyDamageReduction, 0.7f, kShare);
        Key("Easy.HealingValue", master_->easyHealingValue, 2, {1, 5});
        Key("Easy.GameSpeed", master_->easyGlobalGameSpeedValue, 0, {0, 0.9}); // at 1 the game stands still
        Key("Easy.EnemiesHealth", master_->easyEnemiesGlobalHealth, 0.7f, kShare);
        Key("LastSeenStoryIdx", data_.lastStoryVariantIdx, GameData::StoryVariant::Tutorial);
        Key("LastSeenTipIndex", data_.lastSeenTipIndex, -1, {-1});
        Key("IntroductionItemsQueue", data_.introductionItemsQueue, 0, kNotNegative);
        if (isLoading_ && data_.BuildVersion()->isExpoBuild) data_.introductionItemsQueue = 0;
        Key("OnApplicationQuitScreenCounter", data_.onApplicationQuitScreenCounter, 0);
        Key("BossRandomization", data_.bossRandomizationMode, GameData::BossRandomizationMode::Unknown);
        Note("TrapRemoval2", int(data_.trapRemovalMode));
        Key("CameraShake", options_->cameraShakeModifier, 1, kShare);
        Key("UIScaling", options_->uiScalingModifier, options_->uiScalingModifier, {0, 10});
        Key("LocalHeadEverLoaded", data_.localHeadEverLoaded || data_.hasYourOwnHeads, data_.localHeadEverLoaded, false,
            {});
        Key("StreamVoteFrequency", options_->streamBonusFrequencyValue, GameOptions::StreamBonusFrequencyValue::Medium);
        Key("StreamVoteDuration", options_->communityVotingDuration, 10, kNotNegative);
    }

    // Reads or writes where the player has put the buttons on his touch screen.
    void TouchControls() {
        using Button = AndroidInput::MovableButton;
        if (!master_->androidInput) return; // there is no touch screen
        AndroidInput& touch = *master_->androidInput;
        const auto isUnset = [&](Button button) { return touch.customPositions[Index(button)] == Vec2(); };
        const bool wasNothingMoved = isUnset(Button::Map) && isUnset(Button::Grenade);
        if (!isLoading_ && wasNothingMoved) UIControlsCustomizationPanel::SetCustomValuesToDefault();

        for (size_t i = 0; i < touch.customPositions.size(); ++i) {
            const std::string name = "Custom" + NameOf(Button(i)) + "Button";
            Key(name + "X", touch.customPositions[i].x, touch.defaultPositions[i].x);
            Key(name + "Y", touch.customPositions[i].y, touch.defaultPositions[i].y);
        }
        // The buttons' places were chosen on a screen or in a window that may have had another size.
        Vec2 formerScreen = touch.screenSize;
        Key("TouchScreenWidth", formerScreen.x, formerScreen.x);
        Key("TouchScreenHeight", formerScreen.y, formerScreen.y);
        if (formerScreen != touch.screenSize) touch.AdaptCustomPositions(formerScreen);
    }

    // Reads or writes the effects that the player has switched on or off himself.
    void Qualities() {
        static_assert(std::size(kQualityKeys) == GameOptions::kGraphicElements);
        options_->graphicQualities.resize(GameOptions::kGraphicElements);
        options_->autoAdjustmentStatuses.resize(GameOptions::kGraphicElements);
        for (size_t i = 0; i < GameOptions::kGraphicElements; ++i) {
            Key("AutoAdjustmentStatus" + std::to_string(i), options_->autoAdjustmentStatuses[i], 1, kShare);
            // What is left to the game begins anew at each start, so a slow moment costs nothing for good.
            if (options_->autoAdjustmentStatuses[i] != 1)
                Key(kQualityKeys[i], options_->graphicQualities[i], 1, kShare);
        }
        Key("TargetFrameRate", options_->targetFrameRateValue, 2, {1, 5});
    }

    void Blueprints() {
        using enum GameData::BlueprintStatus;
        for (GameData::BlueprintCollectionStatus& blueprint : data_.blueprintsStatusList) {
            const std::string group = std::to_string(Index(blueprint.itemGroup));
            Key("BP.Status." + group, data_.StatusInFile(blueprint), blueprint.blueprintStatus, isLocked, {});
            Key("BP.Disco." + group, blueprint.itemDiscoverdStatus, GameData::ItemDiscoverStatus::neverSeen);
            if (isLoading_) UnlockIfThereFromStart(blueprint);
        }
    }

    static void UnlockIfThereFromStart(GameData::BlueprintCollectionStatus& blueprint) {
        const bool isCarriedAtFirst = std::ranges::count(GameData::kCarriedAtFirst, blueprint.itemGroup) > 0;
        if (isCarriedAtFirst) blueprint.itemDiscoverdStatus = GameData::ItemDiscoverStatus::itemDiscovered;
        if (isCarriedAtFirst || blueprint.worldAssigment == 0)
            blueprint.SetStatus(GameData::BlueprintStatus::isUnlocked);
    }

    void Achievements() {
        for (GameData::Achievement& achievement : data_.achievements)
            Key("AC." + achievement.name, achievement.awarded, false);
    }

    GameData& data_;
    StorageData& file_;
    const bool isLoading_;
    const Ref<GameOptions> options_ = GameOptions::FindInstance();
    const Ref<GameMaster> master_ = GameMaster::gm;
};
}

void StoreKeys(GameData& data, StorageData& file) {
    Keys(data, file, false).Go();
}
void LoadKeys(GameData& data, StorageData& file) {
    Keys(data, file, true).Go();
}

// Returns which look of this type a new player's first or second hero has.
int FirstLook(Look type, int playerIndex) {
    const bool isFirstHero = playerIndex == 0;
    switch (type) {
    case Look::Hair: return isFirstHero ? 1 : 0;
    case Look::Beard: return isFirstHero ? 0 : 4;
    case Look::Warpaint: return isFirstHero ? 0 : 2;
    default: return 0;
    }
}

// Returns which colour of this type both heroes of a new player have.
int FirstColor(ColorType type) {
    switch (type) {
    case ColorType::Hair: return 2;
    case ColorType::Warpaint: return 1;
    default: return 0;
    }
}

// The profile's choices become those of this hero.
void CopyLooksToProfile(const PlatformerCharacter2D& hero, GameData& data) {
    for (size_t i = 0; i < data.playerCustomizables.size(); ++i)
        data.playerCustomizables[i].value = hero.playerCustomizables[i].value;
    for (size_t i = 0; i < data.playerCustomColors.size(); ++i)
        data.playerCustomColors[i].value = hero.playerCustomColors[i].value;
}
