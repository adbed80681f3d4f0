/*
 * Runs the whole game in a practice room and follows the profile through its save file: what Store
 * writes, what LoadFromStorageModule makes of a file, and how heroes, settings and touch buttons
 * stand afterwards. Many tests use Load, which replaces the file with a few keys and reads it into
 * the running game. Others store and look at the file, or restart the game and find the managers
 * anew. Storing may still be under way when Store returns, so Finish has to come before the file
 * is read or replaced.
 */
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/data/files.h"
#include "engine/data/preferences.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "expected_errors.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {
using Skill = GameData::PlayerParameterType;
using Mode = GameData::GameMode;
using Look = GameData::PlayerCustomizableType;
using ColorType = GameData::PlayerColorType;

class ProfileStoringTest : public testing::Test {
protected:
    GameBench game;
    Ref<GameData> data;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Slopes");
        FindManagers();
    }
    void Restart() {
        // The restarted game makes managers of its own, so data has to be found again before it is
        // used.
        game.Restart("W01_PracticeRoom_Slopes");
        FindManagers();
    }
    void FindManagers() {
        // Waiting for the object alone would be too early, as Store writes nothing until
        // wasStartCalled is set. If the wait fails, the assertion leaves this function and data
        // stays as it was.
        ASSERT_TRUE(game.Until([] { return GameData::FindInstance() && GameData::FindInstance()->wasStartCalled; }));
        data = GameData::FindInstance();
    }

    static std::string Path() { return folders::Saves() + GameMaster::SaveDataPath; }
    static StorageData File() {
        // Without this the file could still lack what was stored last. One that doesn't exist is
        // read as an empty text.
        StorageModule::Get().Finish();
        StorageData file;
        std::istringstream text(ReadFile(Path()).value_or(""));
        file.LoadFromStream(text);
        return file;
    }
    // Doesn't wait for a store that is still under way, so callers go through Finish or File
    // first.
    static void Write(const StorageData& file) {
        std::ostringstream text;
        file.StoreToStream(text);
        WriteFile(Path(), text.str());
    }
    // As if the game had found a file with these keys.
    void Load(std::initializer_list<std::pair<const char*, const char*>> keys) {
        // Starts empty, so each key that a test doesn't name is missing from the file.
        StorageData file;
        for (auto [key, value] : keys) file.StoreValue(key, value);
        StorageModule::Get().Finish(); // else it could still be writing what was stored before
        Write(file);
        data->LoadFromStorageModule();
    }
};

TEST_F(ProfileStoringTest, QuittingKeepsWhatWasReachedAndChosen) {
    data->ink() = 70;
    data->GetPlayerParameter(Skill::ReloadSpeed).value = 2;
    data->achievements[Index(GameData::AchievementName::Pacifist)].awarded = true;
    GameOptions::FindInstance()->userSoundModifier = 0.2f;
    // Nothing here calls Store: quitting has to do it. The frame after it lets the request be
    // carried out before the restart.
    Engine::Quit();
    game.Frames(1);
    Restart();
    EXPECT_EQ(data->ink(), 70);
    EXPECT_EQ(data->GetPlayerParameter(Skill::ReloadSpeed).value, 2);
    EXPECT_TRUE(data->achievements[Index(GameData::AchievementName::Pacifist)].awarded);
    EXPECT_EQ(GameOptions::FindInstance()->userSoundModifier, 0.2f);
}

// Every value is changed in the file. What doesn't come back as it stands there has a reason.
TEST_F(ProfileStoringTest, EveryKeyIsReadAndWrittenAgain) {
    data->Store(false, true);
    StorageData changed = File();
    // Keeps the comparison below from passing on a file with hardly anything in it.
    EXPECT_GT(changed.entries.size(), 800u);
    // 0 and 1 change places and 0.7 becomes 0.5. Other values stay as they are, and for those the
    // test shows only that they come back the same.
    for (StorageData::Entry& entry : changed.entries)
        entry.value = entry.value == "0" ? "1" : entry.value == "1" ? "0" : entry.value == "0.7" ? "0.5" : entry.value;
    Write(changed);
    Restart();
    data->Store(false, true);
    StorageData again = File();

    // Whatever a file says, the day is today, and items that nobody has to unlock are unlocked.
    std::set<std::string> settled = {"DayOfTheYear"};
    for (const GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList)
        if (blueprint.worldAssigment == 0)
            for (const char* key : {"BP.Status.", "BP.Disco."}) settled.insert(Join(key, Index(blueprint.itemGroup)));
    std::string others;
    // A key that is gone from the second file reads as "missing" and so is listed as well.
    for (const StorageData::Entry& entry : changed.entries)
        if (again.GetStringValue(entry.key, "missing") != entry.value && !settled.contains(entry.key))
            others += entry.key + " ";
    // The keys are joined in the order of the entries, so this text also changes when a listed key
    // moves within the file.
    EXPECT_EQ(others, "ComboRegen "  // a skill that was taken out of the game
                      "HS.AirKills " // counted anew whenever the hero lands
                      "HS.UsedSkillPoints "
                      "HS.IntrestPointsPlacedOnMap HS.IntrestPointsDiscovered " // counted anew by the map
                      "HCC.Skin HCC2.Skin "                                     // bones have one colour
                      "HeadScaleP1 HeadScaleP2 "                                // no head is as small as nothing
                      "CH.UL.None CH.CP.None CH.UL.KillSundews CH.CP.KillSundews "
                      "CrosshairType ContextualTutorialStep2 LastPlayedBuild "
                      "Easy.GameSpeed " // the game would stand still
                      "BossRandomization ");
}

TEST_F(ProfileStoringTest, LoadedProgressIsMendedAndHasItsConsequences) {
    auto skill = [&](Skill type, Mode mode = Mode::Easy) {
        return data->playerParametersByMode(mode)[Index(type)].value;
    };
    auto challenge = [&](int index) { return data->challenges.at(size_t(index)); };
    Load({{"Ink", "70"},
          {"ReloadSpeed", "99"},
          {"InkPickupRange", "-3"},
          {"UnlockShotgun", "1"},
          {"HeroLevel", "20"},
          {"GameMode", "2"}, // in which skills are cheaper
          {"HS.MaxCombo", "40"},
          {"HS.MaxComboAnyDifficulty", "25"},
          {"CH.UL.None", "1"},
          {"CH.CP.KillSundews", "1"},
          {"CH.CP.KillBosses", "1"},
          {"TotalGameTime", "12.5"},
          {"EverSeenItems", "Saw;Bow"},
          {"PickedUpItemsCount", "3"},
          {"PickedUpItemIndex0", "Bow"},
          {"LastSeenStoryIdx", "2"}});
    // The key names no mode, and TimeShift has its value although the file puts the game in Hard.
    EXPECT_EQ(*data->inkByMode[Index(Mode::TimeShift)], 70);
    // Skills are cut at their maximum, here from 99 to 5, but not at zero: the -3 below stays.
    EXPECT_EQ(skill(Skill::ReloadSpeed), 5);
    EXPECT_EQ(skill(Skill::InkPickupRange), -3);
    EXPECT_EQ(skill(Skill::UnlockShotgun, Mode::Hard), 1);
    // The points left follow from the level. Step n of a skill costs n points, so ReloadSpeed
    // takes 15 of 20 and leaves 5. The value already cut to 5 is what counts, not the 99 in the
    // file.
    EXPECT_EQ(*data->actualSkillPointCounterByMode[0], 20 - (1 + 2 + 3 + 4 + 5));
    EXPECT_EQ(data->gameMode, Mode::Hard);
    // The best combo of all can't be below that of a single mode, so the 25 in the file gives way
    // to 40.
    EXPECT_EQ(data->heroStats.GetMaxComboAnyDifficulty(), 40);
    // What the file says about the first two challenges is dropped, while the third keeps its
    // completion.
    EXPECT_FALSE(challenge(0).isUnlocked || challenge(1).isCompleted);
    EXPECT_TRUE(challenge(2).isCompleted);
    EXPECT_EQ(data->heroStats.timePlayed, 12.5);
    EXPECT_EQ(data->everSeenItems, (std::set<std::string, std::less<>>{"Bow", "Saw"}));
    // The count sets the length of the list, and a place without a key of its own stays an empty
    // text.
    EXPECT_EQ(data->collectedItemsIndexList, (std::vector<std::string>{"Bow", "", ""}));
    EXPECT_TRUE(data->storyFragmentsList.at(2).visited && !data->storyFragmentsList.at(3).visited);

    Load({{"Ink", "0"}, {"HeroLevel", "2"}, {"ReloadSpeed", "5"}});
    // Five steps cost 15 points and level 2 gives only 2, but the counter stops at 0 instead of
    // falling to -13.
    EXPECT_EQ(*data->actualSkillPointCounterByMode[0], 0);
    // The shotgun came with the load before. This file doesn't mention it, so loading has to take
    // it back.
    EXPECT_EQ(skill(Skill::UnlockShotgun, Mode::Hard), 0);
    EXPECT_EQ(data->GetBlueprint(ItemGroup::Grenades_)->itemDiscoverdStatus,
              GameData::ItemDiscoverStatus::itemDiscovered);
}

TEST_F(ProfileStoringTest, WhatAnOldFileLeavesOutFollowsFromTheRest) {
    Load({{"Ink", "0"},
          {"GameMode", "2"},
          {"ReloadSpeed", "2"},
          {"HSW.W02BossMain02", "1"},
          {"CTS.ChangeDifficultyVisited", "1"}});
    // Without a HeroLevel the level is worked out from the skills: two steps of ReloadSpeed cost 1
    // + 2 points, so it must have been at least 3.
    EXPECT_EQ(*data->playerHeroLevelByMode[0], 1 + 2);
    EXPECT_EQ(data->playerHeroLevel(), 0); // the mode has a level of its own
    EXPECT_EQ(data->highestDifficultyCompleted, 2);
    EXPECT_FALSE(data->contextualTutorialsStatus[14]);
    // The same win as before, but now the file has the key, and even a -1 is taken as it stands
    // instead of being worked out.
    Load({{"Ink", "0"}, {"HighestDifficultyCompleted", "-1"}, {"HSW.W02BossMain02", "1"}});
    EXPECT_EQ(data->highestDifficultyCompleted, -1);
}

// Many of these later find a place in a list.
TEST_F(ProfileStoringTest, WhatMakesNoSenseCountsAsMissing) {
    // Load works on the running game, so both references stay good for the whole test.
    GameOptions& options = *GameOptions::FindInstance();
    PlatformerCharacter2D& hero = *data->sessionData->players[0];
    Load({{"Ink", "-5"},
          {"HeroLevel", "-1"},
          {"GameMode", "6"},
          {"LastSeenStoryIdx", "99"},
          {"PickedUpItemsCount", "2000000000"},
          {"HC.Weapon", "99"},
          {"HC.Hair", "-1"},
          {"HC.YourOwnHeadIdx", "2"},
          {"HCC.Hair", "99"},
          {"HCC.SavedSkin", "99"},
          {"AimAssistMode", "5"},
          {"SoundVolume", "70"},
          {"CrosshairType", "1"},
          {"CrosshairSizeFloat", "50"},
          {"Easy.GameSpeed", "1"},
          {"TargetFrameRate", "0"},
          {"VisualQualityDistortion", "7"},
          {"BP.Status.3", "4"}});
    // Amounts below zero end at 0, whereas the mode and the story below don't go to the nearest
    // valid number but to a fixed one.
    EXPECT_EQ(*data->inkByMode[0], 0);
    EXPECT_EQ(*data->playerHeroLevelByMode[0], 0);
    EXPECT_EQ(data->gameMode, Mode::Normal);
    EXPECT_EQ(data->lastStoryVariantIdx, GameData::StoryVariant::Tutorial);
    // The count must not be used to size the list before it is checked, or this file would ask for
    // two billion places.
    EXPECT_TRUE(data->collectedItemsIndexList.empty());
    EXPECT_EQ(hero.playerCustomizables[Index(Look::Weapon)].value, 0);
    // The first hero falls back to hair 1, which he also has when a file is turned down as a
    // whole.
    EXPECT_EQ(hero.playerCustomizables[Index(Look::Hair)].value, 1);
    EXPECT_EQ(hero.yourOwnIdx, -1);
    // Colours are cut rather than reset: 99 becomes the last index of the list. The saved skin has
    // no list of its own and is measured by that of Skin.
    EXPECT_EQ(hero.playerCustomColors[Index(ColorType::Hair)].value,
              int(data->colorsLists[Index(ColorType::Hair)].colors.size()) - 1);
    EXPECT_EQ(hero.playerCustomColors[Index(ColorType::SavedSkin)].value,
              int(data->colorsLists[Index(ColorType::Skin)].colors.size()) - 1);
    EXPECT_EQ(options.aimAssistMode, GameOptions::AimAssistMode::Full);
    EXPECT_EQ(options.userSoundModifier, 0.7f);
    EXPECT_EQ(options.sizeOfCrosshair, 0.5f);
    EXPECT_EQ(GameMaster::gm->easyGlobalGameSpeedValue, 0); // else a run in Easy would stand still
    EXPECT_EQ(options.targetFrameRateValue, 2);
    EXPECT_EQ(options.graphicQualities.at(4), 1);
    // The number in the key is the index of the item group, so BP.Status.3 belongs to this one.
    // Its 4 is no status and leaves the blueprint locked.
    EXPECT_EQ(data->GetBlueprint(ItemGroup::Firearm_SoulGuns)->blueprintStatus, GameData::BlueprintStatus::isLocked);
}

TEST_F(ProfileStoringTest, TheUsualSkinIsRememberedAsFarAsThereAreSkins) {
    data->playerCustomColors[Index(ColorType::SavedSkin)].numElements = 4;
    // With 12 skins the stored 9 is a valid index and is kept. With 8 it lies beyond the end and
    // becomes 4, the same as numElements above, not the last skin, 7.
    for (auto [skins, kept] : {std::pair{12, 9}, {8, 4}}) {
        // Has to come before Load, which measures the stored index by this list.
        data->colorsLists[Index(ColorType::Skin)].colors.resize(size_t(skins));
        CustomizeHeroUI::initialSkinColorsCount = skins; // none of them came with a player-made head
        // HCC2 holds the colours of the second hero, who is players[1] below.
        Load({{"Ink", "0"}, {"HCC2.SavedSkin", "9"}});
        EXPECT_EQ(data->sessionData->players[1]->playerCustomColors[Index(ColorType::SavedSkin)].value, kept);
    }
}

TEST_F(ProfileStoringTest, WithoutInkInItAFileHoldsNoProfile) {
    ExpectedErrors errors{"is damaged"};
    *data->inkByMode[0] = 7;
    GameOptions::FindInstance()->cameraShakeModifier = 0.5f;
    // Ink is left out on purpose. Without it none of the other keys is taken, neither skills nor
    // settings nor looks, so a test that wants its keys read has to put Ink in.
    Load({{"ReloadSpeed", "3"}, {"CameraShake", "0"}, {"HC.Hair", "3"}});
    EXPECT_EQ(data->ink(), 7);
    EXPECT_EQ(data->defaultPlayerParameters[0].value, 0);
    EXPECT_EQ(GameOptions::FindInstance()->cameraShakeModifier, 0.5f);
    // The 3 for the hair reaches nobody. Both heroes have looks of their own that differ in hair,
    // beard and gender, so a mix-up of the two would show.
    for (int player : {0, 1}) {
        const GameData::CustomizableList& looks = data->sessionData->players[size_t(player)]->playerCustomizables;
        EXPECT_EQ(looks[Index(Look::Hair)].value, player == 0 ? 1 : 0);
        EXPECT_EQ(looks[Index(Look::Beard)].value, player == 0 ? 0 : 4);
        EXPECT_EQ(looks[Index(Look::Gender)].value, player);
    }
}

TEST_F(ProfileStoringTest, HeadsThatNobodyMadeAreNotOffered) {
    Ref<UIRoot> screens = UIRoot::Get();
    // The screen may be hidden while the room is played, so inactive objects are searched too.
    Ref<CustomizeHeroUI> looks = screens->GetComponentInChildren<CustomizeHeroUI>(kInactiveToo);
    looks->yourOwnHeadsCount = 1;
    // Even a file without a single key sets the count back.
    Load({});
    EXPECT_EQ(looks->yourOwnHeadsCount, 0);
    // With a count of 1 the stored index 0 would be valid. Loading has to correct the count before
    // it judges the index, which then becomes -1.
    looks->yourOwnHeadsCount = 1;
    Load({{"Ink", "0"}, {"HC.YourOwnHeadIdx", "0"}});
    EXPECT_EQ(data->sessionData->players[0]->yourOwnIdx, -1);
}

TEST_F(ProfileStoringTest, SettingsTakeEffectAndMissingOnesStay) {
    GameOptions& options = *GameOptions::FindInstance();
    // Neither value is in the file that follows as it stands here, so the checks can tell a kept
    // setting from a loaded one.
    options.uiScalingModifier = 4;
    options.sizeOfCrosshair = 0.8f;
    Load({{"Ink", "0"}, {"Language", "de"}, {"CrosshairSizeFloat", "0.2"}, {"NoBloodMode", "1"}});
    EXPECT_EQ(Texts::Language(), "de");
    EXPECT_EQ(options.uiScalingModifier, 4);
    EXPECT_EQ(options.sizeOfCrosshair, 0.8f); // a crosshair without a shape is none
    EXPECT_TRUE(GameOptions::noBloodMode);
    Load({{"Ink", "0"}, {"Language", "user"}, {"CrosshairType", "2"}, {"CrosshairColorG", "0.5"}});
    // The first load left the language at "de", so "user" has to be acted on and can't just be
    // passed over.
    EXPECT_EQ(Texts::Language(), "en");
    EXPECT_EQ(options.GetCrosshairTypeAsNumber(), 2);
    EXPECT_EQ(options.GetCrosshairColor().g, 0.5f);
    // Unlike the scaling, this setting doesn't stay when its key is missing but is switched off
    // again.
    EXPECT_FALSE(GameOptions::noBloodMode);
}

TEST_F(ProfileStoringTest, TouchButtonsStandWhereThePlayerPutThem) {
    Ref<AndroidInput> touch = SceneObject::Make("Touch")->AddComponent<AndroidInput>();
    GameMaster::gm->androidInput = touch;
    for (size_t i = 0; i < touch->defaultPositions.size(); ++i) {
        // Each button gets its own index as x and 10 as y, so a coordinate that wasn't loaded can
        // be recognised afterwards.
        touch->defaultPositions[i] = {float(i), 10};
        touch->movableButtons[i] = SceneObject::Make("Button");
    }
    data->Store(false, true); // nobody has moved any
    // Storing fills the custom positions from the default ones as long as no button has been
    // moved.
    EXPECT_EQ(touch->customPositions, touch->defaultPositions);
    Load({{"Ink", "0"}, {"CustomSwapWeaponButtonX", "70"}, {"CustomMenuButtonY", "80"}});
    // X and Y are loaded separately: button 6 has only a new x and keeps its 10, button 7 has only
    // a new y and keeps its 7.
    EXPECT_EQ(touch->movableButtons[6]->Position(), Vec3(70, 10));
    EXPECT_EQ(touch->movableButtons[7]->Position(), Vec3(7, 80));
    data->Store(false, true);
    EXPECT_EQ(File().GetFloatValue("CustomSwapWeaponButtonX", 0), 70);
    touch->screenSize = {1280, 720};
    Load({{"Ink", "0"},
          {"CustomSwapWeaponButtonX", "600"},
          {"CustomSwapWeaponButtonY", "540"},
          {"TouchScreenWidth", "1920"}, // chosen in a larger window
          {"TouchScreenHeight", "1080"}});
    // Positions are scaled from the stored screen to the present one: 600 * 1280 / 1920 = 400 and
    // 540 * 720 / 1080 = 360.
    EXPECT_EQ(touch->movableButtons[6]->Position(), Vec3(400, 360));
}

TEST_F(ProfileStoringTest, OnlyARoomChangeLetsTheRunsChallengesGoOn) {
    GameData::Challenge& ofRun = data->challenges[Index(GameData::ChallengeType::PageCombo)];
    GameData::Challenge& ofProfile = data->challenges[Index(GameData::ChallengeType::KillBosses)];
    ofRun.isUnlocked = ofProfile.isUnlocked = true;
    // The second argument tells Store that only the room changes. With false, as further below,
    // the run's challenge is locked in memory and in the file, while that of the profile stays.
    data->Store(true, true);
    EXPECT_TRUE(ofRun.isUnlocked);
    EXPECT_TRUE(File().GetBoolValue("CH.UL.PageCombo", false));
    data->Store(true, false);
    EXPECT_FALSE(ofRun.isUnlocked);
    // The fallback is the opposite of what is expected, so a key missing from the file would fail
    // the test too.
    EXPECT_FALSE(File().GetBoolValue("CH.UL.PageCombo", true));
    EXPECT_TRUE(ofProfile.isUnlocked);
}

TEST_F(ProfileStoringTest, ASuspendedRunStaysInTheFileWhileTheMenuKeepsIt) {
    ExpectedErrors errors{"isn't packed"};
    CommonElementsLoader::isMainMenu = true;
    data->jsonSavedWorld = "{\"rooms\":[1,2]}";
    data->jsonSavedPlayer1 = data->jsonSavedSession = data->jsonSavedGameData = "{}";
    data->Store(true, false);
    StorageModule::Get().Finish();
    // Empties the texts in memory, so what is found after loading can only come from the file.
    GameData::CleanJsons();
    data->LoadFromStorageModule();
    EXPECT_EQ(data->jsonSavedWorld, "{\"rooms\":[1,2]}");
    EXPECT_TRUE(GameData::canContinueLastGame);

    // A run in plain text is still read, but it reports an error and can't be continued.
    Load({{"WorldString", "{\"a\":1}"}, {"PlayerString", "{}"}, {"Ink", "0"}}); // not packed
    EXPECT_EQ(data->jsonSavedWorld, "{\"a\":1}");
    EXPECT_FALSE(GameData::canContinueLastGame);
    // With false as the first argument the suspended run isn't written, and its key disappears
    // from the file.
    data->Store(false, false);
    EXPECT_FALSE(File().HasKey("WorldString"));
}

TEST_F(ProfileStoringTest, NothingIsStoredBeforeTheFileWasReadNorAtATradeShow) {
    Load({{"Ink", "5"}});
    // The whole text is kept, so that a change to any key would show in the comparison.
    std::string before = *ReadFile(Path());
    // Each of the two conditions is tried alone: first a profile that hasn't started, then a
    // started one in an expo build.
    data->wasStartCalled = false;
    data->Store(false, false);
    data->wasStartCalled = true;
    data->BuildVersion()->isExpoBuild = true;
    data->Store(false, false);
    StorageModule::Get().Finish();
    EXPECT_EQ(*ReadFile(Path()), before);
    // Preferences are a second place that Store writes to, and they have to stay untouched as
    // well.
    EXPECT_FALSE(Preferences::Has("SoundVolume"));

    data->BuildVersion()->isExpoBuild = false;
    GameOptions::FindInstance()->autoAdjustmentStatuses = {0, 1, 0, 1, 0};
    data->Store(false, false);
    // The fallback 9 is neither of the values stored, so a status that was never written can't
    // pass for one.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Preferences::GetInt(Join("AutoAdjustmentStatus", i), 9), i % 2);
}
}
