/*
 * Checks who stands in the epilogue, what happens when they are used, and how the author behaves
 * on a run's first page. The tests write the deciding state straight into the profile, the run's
 * stats and the current room, then bring hero and object together and press buttons. Results are
 * read from the shown window, the room's flags and the world's current level. Windows and page
 * changes take game time, so many presses are followed by a wait or by Until. AuthorTest reuses
 * the helpers but starts its runs through Meet.
 */
#include "combat/damageable_object_enemy.h"
#include "devtools/quick_start.h"
#include "engine/time.h"
#include "hazards/blockade_wall.h"
#include "npc_windows.h"
#include "npcs/epilogue/epilogue_main_boss_doors.h"
#include "npcs/epilogue/package_choose_npc.h"
#include "progression/story_exit.h"
#include "run_tools.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

namespace {
class EpilogueNpcsTest : public testing::Test {
protected:
    using Mode = GameData::GameMode;
    using Story = GameData::StoryVariant;

    static GameData& Profile() { return *GameData::FindInstance(); }
    static HeroStats& RunStats() { return SessionData::FindInstance()->heroStats; }
    static Ref<PlatformerCharacter2D> Hero() { return SessionData::FindInstance()->player; }
    // Call it after the run has started and before the object under test is put down, since the
    // object is judged by these values. The story has a default for tests that do not depend on
    // it.
    static void SetProfile(Mode mode, int deaths, Story story = Story::EpilogueMainBossFightLost) {
        Profile().gameMode = mode;
        Profile().heroStats[StatsNames::DeathsInEpilogue] = deaths;
        Profile().lastStoryVariantIdx = story;
    }
    // The object is put down in either case; whether it is still active two frames later tells if
    // it wants to be there. It is destroyed at once so that the next case starts without it.
    bool Appears(const char* name) {
        const Ref<SceneObject> one = game.Put(name, Vec2(Hero()->Position()));
        game.Frames(2);
        const bool isThere = one->IsActive();
        DestroyNow(one);
        return isThere;
    }
    // Sets the hero down two units above the item and gives him time to land, so that a following
    // press finds him beside it.
    void WalkTo(const InteractableItem& item) {
        Hero()->SetPosition(item.Position() + Vec3(0, 2));
        game.Seconds(0.6f);
    }

    GameBench game;
};

TEST_F(EpilogueNpcsTest, WhoWaitsDependsOnDeathsModeAndStory) {
    game.StartRun(kEpilogue);
    struct Case {
        Mode mode;
        int deaths;
        Story story;
        int timesLeft, portalsUsed;
        bool hasPortal, hasBellhop;
    };
    // The portal is expected in a single row: Normal, one death, second boss time, page never
    // left, no portal used. The bellhop asks for less: one death is enough in Normal, and in
    // Harder he comes even with none.
    for (const Case& c : {Case{Mode::Normal, 0, Story::EpilogueEntered, 0, 0, false, false},
                          Case{Mode::Normal, 1, Story::EpilogueBossSecondTime, 0, 0, true, true},
                          Case{Mode::Normal, 1, Story::EpilogueMainBoss, 0, 0, false, true},
                          Case{Mode::Normal, 1, Story::EpilogueEntered, 1, 0, false, true},
                          Case{Mode::Normal, 1, Story::EpilogueEntered, 0, 1, false, true},
                          Case{Mode::Hard, 1, Story::EpilogueEntered, 0, 0, false, true},
                          Case{Mode::Harder, 0, Story::EpilogueEntered, 0, 0, false, true}}) {
        SetProfile(c.mode, c.deaths, c.story);
        // Both counters are written for each row, so the 1 of the fourth row is back at 0 in the
        // fifth.
        CurrentRoom()->numTimesWasLeft = c.timesLeft;
        RunStats()[StatsNames::EpilogueWorldTeleportUsed] = c.portalsUsed;
        EXPECT_EQ(Appears("EpilogueWorldPortal"), c.hasPortal) << NameOf(c.mode) << ' ' << NameOf(c.story);
        EXPECT_EQ(Appears("EpilogComicPortal_NPCS"), c.hasBellhop) << NameOf(c.mode) << ' ' << c.deaths;
    }
}

TEST_F(EpilogueNpcsTest, DeathIntroducesHimselfAndStartsTheChosenBook) {
    game.StartRun(kEpilogue);
    SetProfile(Mode::Normal, 1);
    PutBesideHero(game, {"", "EpilogueWorldPortal"});
    EXPECT_EQ(PressUse(game)->Class().name, "EpilogueFirstNPCAppearance");
    game.Press("Submit");
    game.Seconds(2); // the next window opens unasked, and wants to be read
    ASSERT_EQ(InteractableItemUI::Shown()->Class().name, "EpilogueWorldPortalUI");
    // Both windows count: the introduction and the one that followed it.
    EXPECT_EQ(RunStats()[StatsNames::EpilogueDeathOpened], 2);
    // Moves the selection before Submit. It is released after two frames so that it does not go on
    // moving.
    game.Hold("VerticalMenu", -1);
    game.Frames(2);
    game.Release("VerticalMenu");
    game.Press("Submit");
    ASSERT_TRUE(game.Until([] { return RunTools::TheWorld().worldIndex != kEpilogue; }, 3));
    RunTools::PressOnToNextPage(game);
    EXPECT_EQ(RunTools::TheWorld().worldIndex, 1);
    EXPECT_EQ(RunStats()[StatsNames::EpilogueWorldTeleportUsed], 1);
}

TEST_F(EpilogueNpcsTest, TheBellhopFetchesTheDoctorOnlyForTheHurt) {
    game.StartRun(kEpilogue);
    SetProfile(Mode::Normal, 1);
    for (const bool isHurt : {false, true}) {
        // The bool counts as 0 or 1, so a single missing point already makes him hurt.
        Hero()->playerData.Health = Hero()->playerData.MaxHealth - isHurt;
        const Ref<InteractableItem> bellhop = PutBesideHero(game, {"", "EpilogComicPortal_NPCS"});
        ASSERT_TRUE(PressUse(game));
        game.Seconds(0.2f);
        game.Press("Submit");
        game.Seconds(0.3f);
        const Ref<InteractableItemUI> window = InteractableItemUI::Shown();
        // The bellhop has gone by the time his guest's window is open, so the guest is reached
        // through the window.
        ASSERT_TRUE(window && !bellhop);
        const Ref<InteractableItem> guest = window->displayedInteractableItem;
        // Compared with what GetReplacedPackage gives for the type, because another package may
        // stand in for the plain one.
        EXPECT_EQ(guest->Class().name,
                  Level::GetReplacedPackage(isHurt ? NPCType::Doc : NPCType::Armorer)->Class().name);
        window->ExitUI();
        game.Seconds(0.5f);
        // Otherwise the first round's guest would still be there in the second. The Ref is empty
        // if he has already gone by himself.
        if (guest) DestroyNow(guest->Object());
    }
}

TEST_F(EpilogueNpcsTest, TheBellhopIsThereAgainAfterContinuingUntilHisGuestWasUsed) {
    game.StartRun(kEpilogue);
    SetProfile(Mode::Normal, 1);
    Hero()->playerData.Health = 1;
    PutBesideHero(game, {"", "EpilogComicPortal_NPCS"});
    ASSERT_TRUE(PressUse(game));
    game.Seconds(0.2f);
    game.Press("Submit");
    game.Seconds(0.3f);
    InteractableItem& doctor = *InteractableItemUI::Shown()->displayedInteractableItem;
    InteractableItemUI::Shown()->ExitUI();
    game.Seconds(0.5f);
    // Closing the window does not count as using the guest, so the room still has the bellhop to
    // offer.
    EXPECT_EQ(CurrentRoom()->epiloguePackageCollected, 0);
    // Runs the guest's own departure instead of buying something; this is what marks the room. The
    // reference must not be used after it.
    doctor.StartRoutine(doctor.DestroyPackage(0));
    game.Seconds(0.5f);
    EXPECT_NE(CurrentRoom()->epiloguePackageCollected, 0);
}

TEST_F(EpilogueNpcsTest, EarlyInTheStoryTheDoorsAreTheOnlyWay) {
    game.StartRun(kEpilogue);
    const Ref<EpilogueMainBossDoors> doors = game.The<EpilogueMainBossDoors>();
    WalkTo(*doors);
    EXPECT_TRUE(doors->demonKilledLights->IsActive() && !doors->demonDoorLights->IsActive());
    EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
    game.Press("Use2");
    EXPECT_TRUE(game.Until([] { return CurrentRoom() == RunTools::TheWorld().mrScrivoLevel; }, 3));
}

TEST_F(EpilogueNpcsTest, LaterTheDoorsWaitForAllThreeBosses) {
    game.StartRun();
    SetProfile(Mode::Normal, 0);
    const auto doors = PutBesideHero(game, {"", "EpilogueDoors"})->GetComponent<EpilogueMainBossDoors>();
    using enum DamageSource;
    // Before each win the doors must still be shut, so two bosses are not enough. Each win puts
    // out its own lamp, and the third opens the doors.
    for (const auto& [boss, lamp] : {std::pair(W04VikingBoss, doors->vikingDoorLights),
                                     {W04DemonBoss, doors->demonDoorLights},
                                     {W04VampireBoss, doors->vampireDoorLights}}) {
        EXPECT_TRUE(lamp->IsActive() && !doors->opened);
        RunStats().winCount.at(Index(boss)) = 1;
        game.Frames(2);
        EXPECT_FALSE(lamp->IsActive());
    }
    EXPECT_TRUE(doors->opened && !CurrentRoom()->hasBlockedEnterances);
}

TEST_F(EpilogueNpcsTest, WhoHasReadTheLetterOfABossCanTravelOn) {
    game.StartRun(kEpilogue);
    const World& world = RunTools::TheWorld();
    const World::Room room = RunTools::RoomsNextTo(*CurrentRoom()).at(0);
    RunTools::GoTo(game, room);
    game.Frames(5);
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
        if (enemy) enemy->Kill({}, Hero());
    ASSERT_TRUE(game.Until(WorldMap::CanFastTravel, 3));
    game.Seconds(1); // who came through the floor has landed
    PutBesideHero(game, {"", "EpilogComicPortal_Variant_Letters"});
    // There and back: the first exit leads from the room to the story page, the second from the
    // story page to the same room. The exit is looked up anew each time because the active scene
    // has changed.
    for (const World::Room& next : {world.storyLevel, room}) {
        WalkTo(*FindFirstIn<StoryExit>(Scenes::Active()));
        game.Press("Use2");
        game.Seconds(3);
        ASSERT_EQ(world.currentLevel, next);
    }
    EXPECT_TRUE(WorldMap::CanFastTravel());
}

class AuthorTest : public EpilogueNpcsTest {
protected:
    // On a run's first page, as long as it is his turn.
    Ref<InteractableItem> Meet() {
        QuickStart::NewRun(0, 0);
        game.Until(GameBench::IsPagePlayed);
        World& world = RunTools::TheWorld();
        RunTools::GoTo(game, world.levelsGrid.At(1, world.worldHeight - 1));
        return CurrentRoom()->hasNPC == NPCType::MrScrivo ? FindFirstIn<InteractableItem>(Scenes::Active()) : nullptr;
    }
    void SetUp() override {
        game.Start(QuickStart::kQuickestRoom);
        game.Frames(2);
    }
};

TEST_F(AuthorTest, HeKeepsHisRoomShutUntilHeWasHeard) {
    const Ref<InteractableItem> author = Meet();
    const World& world = RunTools::TheWorld();
    ASSERT_TRUE(author && !author->blockadeWalls.empty());
    author->OpenPackage(); // the room is not a sketch yet
    EXPECT_FALSE(InteractableItemUI::Shown());
    // Kept on its own because the author, who holds the list, is gone as soon as he is used.
    const Ref<BlockadeWall> wall = author->blockadeWalls[0];
    WalkTo(*author);
    ASSERT_TRUE(world.isSketchbook && PressUse(game));
    EXPECT_FALSE(author);
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::W01FirstPageIntroStory);
    game.Seconds(0.5f);
    game.Press("Submit");
    game.Seconds(3);
    ASSERT_EQ(world.currentLevel, world.storyLevel);
    WalkTo(*FindFirstIn<InteractableItem>(Scenes::Active()));
    game.Press("Use2");
    game.Seconds(3);
    EXPECT_FALSE(world.isSketchbook);
    // The wall may be destroyed or just switched off; either leaves the way open.
    EXPECT_TRUE(Time::Scale() > 0 && !CurrentRoom()->hasBlockedEnterances && !(wall && wall->Object().IsActive()));
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Seconds(1);
    EXPECT_FALSE(FindFirstIn<InteractableItem>(Scenes::Active())) << "he does not come back";
}

TEST_F(AuthorTest, WhoClosesTheGameWhileHeTalksHearsTheSamePieceAgain) {
    const Ref<InteractableItem> author = Meet();
    ASSERT_TRUE(author);
    WalkTo(*author);
    ASSERT_TRUE(PressUse(game));
    Engine::Quit();
    game.Frames(1);
    ASSERT_TRUE(game.ContinueRun());
    // Using him had already moved the story on to his piece; after quitting halfway it must stand
    // where it was before.
    EXPECT_EQ(Profile().lastStoryVariantIdx, Story::Tutorial);
    EXPECT_TRUE(Meet()) << "also in the next run, if this one ends before that";
}
}
