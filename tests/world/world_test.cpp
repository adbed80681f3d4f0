/*
 * Plays runs of the game through a test bench and checks how rooms sleep, wake and lead into each
 * other, how one page follows another, and what happens when a room or page can't be had. A test
 * starts a run, moves the hero through entrances, page ends or the toggles of special rooms, lets
 * game time pass, and then compares the state of world, hero and session. That state is global and
 * changes with each move, so rooms and positions needed later are copied beforehand. Checks made
 * right after a move see it before another frame has run.
 */
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "devtools/developer_tools.h"
#include "devtools/quick_start.h"
#include "enemies/flying_object.h"
#include "engine/physics/body.h"
#include "engine/physics/terrain_path.h"
#include "engine/render/camera.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"
#include "expected_errors.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "run_test.h"
#include "ui/ui_root.h"
#include "world/map_render_camera.h"
#include "world/world_generator.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

#include <set>

using namespace RunTools;

class WorldTest : public RunTest {
protected:
    // Returns a reference, so each check reads the counters as they stand at that moment.
    static HeroStats& RunStats() { return SessionData::FindInstance()->heroStats; }
    // One active root is enough to count as awake, so a sleeping room must have all of its roots
    // switched off.
    static bool IsAwake(const Level& room) {
        return std::ranges::any_of(room.loadedScene->Roots(), [](const auto& root) { return root->IsActive(); });
    }
    // Goes from room to room until it stands in one that fits.
    World::Room GoToRoomWhere(const std::function<bool(const Level&)>& fits) {
        // The first room is skipped, so the hero has always moved when this returns. The test of
        // fitness runs before the walk, on a room that may still be asleep.
        for (const World::Room& room : TheWorld().RoomsOfGrid())
            if (room != TheWorld().initialLvl && fits(*room)) return GoTo(game, room), room;
        throw GameError("the page has no such room");
    }
};

TEST_F(WorldTest, EveryKindOfPageIsLoadedWithOnlyItsFirstRoomAwake) {
    // Books and pages count from zero here but from one in the progress text: {1, 2} must read
    // "2-3".
    for (auto [book, page] : {std::pair{0, 0}, {1, 2}, {2, 3}, {3, 0}}) {
        SCOPED_TRACE(Join("book ", book, ", page ", page));
        game.StartRun(book, page);
        EXPECT_EQ(TheWorld().GetCurrentSessionProgress(), Join(book + 1, '-', page + 1));
        EXPECT_EQ(TheWorld().GetLoadingProgress(), 1);
        for (const World::Room& room : TheWorld().RoomsOfGrid()) {
            EXPECT_TRUE(room->wasSetup);
            EXPECT_EQ(IsAwake(*room), room == TheWorld().initialLvl);
            EXPECT_EQ(room->wasVisited, room == TheWorld().initialLvl);
        }
        // The right side is 1 in a boss room and 0 elsewhere: right after the start, the boss of
        // the first room is the one enemy that may have been counted.
        EXPECT_EQ(RunStats()[StatsNames::OnPageEnemiesMet], int(CurrentRoom()->HasBoss()))
            << "an enemy of a sleeping room has started";
        game.Seconds(0.5f);
        EXPECT_TRUE(TheHero().isOnGround);
        EXPECT_EQ(GameMaster::gm->GetGameState(), GameMaster::GameState::Gameplay);
    }
}

TEST_F(WorldTest, TheHeroArrivesAtTheOpeningThatMeetsTheOneThatWasLeft) {
    game.StartRun();
    std::set<Direction> tried;
    // WayTo is asked anew for each goal, so each way starts in the room where the last one ended.
    for (const World::Room& goal : TheWorld().RoomsOfGrid())
        for (const World::Room& next : WayTo(goal)) {
            // Copied before the move, because currentLevel names the next room afterwards.
            const World::Room from = TheWorld().currentLevel;
            const Ref<LevelEntrance> exit = EntranceTo(next);
            // Entrances and the hero have positions relative to their room. Adding the room's own
            // position makes points from two rooms comparable.
            const Vec2 leftAt = from->position + Vec2(exit->Position());
            exit->EnterEntrance();
            ASSERT_EQ(TheWorld().currentLevel, next);
            EXPECT_FALSE(IsAwake(*from));
            EXPECT_LT((next->position + Vec2(TheHero().Position()) - leftAt).Length(), 12);
            // Compares two truths: whoever leaves upwards must arrive rising faster than 30, and
            // whoever leaves in another direction must not.
            EXPECT_EQ(TheHero().thisRigidbody->velocity.y > 30, exit->direction == Direction::Up);
            // The first passage in each direction gets a full second, long enough to notice a hero
            // who falls back through the opening. Repeats get 0.05 seconds, which keeps the long
            // tour short.
            const bool isNew = tried.insert(exit->direction).second;
            game.Seconds(isNew ? 1 : 0.05f);
            ASSERT_EQ(TheWorld().currentLevel, next) << "the hero fell back";
        }
    // Without this, a page that lacks one direction would pass with that direction untested.
    EXPECT_EQ(tried.size(), 4u);
    EXPECT_EQ(RunStats()[StatsNames::OnPageAreaVisited], TheWorld().loadedWorldArea);
}

TEST_F(WorldTest, WhoStaysBehindRecoversAndOnlyDistantShotsWait) {
    game.StartRun();
    const auto keepsItsPlace = [](const Ref<DamageableObjectEnemy>& enemy) { // others are made anew beside an opening
        return enemy && !enemy->GetComponent<FlyingObject>() && !HasTrait(enemy->damageInfo.source, Trait::Crawler);
    };
    const World::Room room = GoToRoomWhere([&](const Level& each) {
        return !each.isSketchTrapLevel && std::ranges::any_of(each.enemiesOnLevel, keepsItsPlace);
    });
    // The search can't come up empty, since the room was chosen for having such an enemy.
    const Ref<DamageableObjectEnemy> enemy = *std::ranges::find_if(room->enemiesOnLevel, keepsItsPlace);
    const World::Room nextDoor = RoomsNextTo(*room)[0];
    const Vec2 door = EntranceTo(nextDoor)->Position();
    // The shots come from a kept copy with an id and a pool of its own, so the pool sizes checked
    // below concern these two shots alone.
    const Ref<SceneObject> kind = Templates::Keep(Instantiate(Templates::Find("HeroBullet")));
    kind->GetComponent<PrefabInfo>()->projectUniquePrefabID = ObjectPool::maxSize;
    const int slot = ObjectPool::Get()->CreatePrefabsPoolIfNeeded(kind, 2, true, true);
    const auto shoot = [&](Vec2 place) {
        const Ref<Ammo> shot = ObjectPool::Get()->GetFromPoolRepositioned(kind, place)->GetComponent<Ammo>();
        shot->damageInfo.source = DamageSource::Skeleton01;
        shot->storedVelocity = {1, 0};
        return shot;
    };
    // The factors mirror the shots about the room's origin: with a door at (20, 0), near lies at
    // (18, 0) and far at (-18, 0).
    const Ref<Ammo> near = shoot(door * 0.9f), far = shoot(door * -0.9f);
    // Wound and poison give the recovery something to undo. The assertion below makes sure that
    // the particles do show, or the last check would prove nothing.
    enemy->Health = 1;
    enemy->Poison({});
    ASSERT_TRUE(enemy->poisonParticlesInstance->Object().IsActiveSelf());

    EntranceTo(nextDoor)->EnterEntrance();
    EXPECT_FALSE(near->Object().IsActive() || far->Object().IsActive());
    // Being inactive is not enough: a waiting shot that stayed in the pool's list would look free
    // for use.
    EXPECT_TRUE(ObjectPool::Get()->GetObjectsListFromPool(slot).empty()) << "another room could be handed them";
    // EntranceTo searches the current room, which is now the one next door, so this finds the way
    // back.
    EntranceTo(room)->EnterEntrance();
    EXPECT_FALSE(near->Object().IsActive());
    EXPECT_TRUE(far->Object().IsActive());
    // Both shots are back in the list, the near one as a free object and the far one in use again.
    EXPECT_EQ(ObjectPool::Get()->GetObjectsListFromPool(slot).size(), 2u);
    EXPECT_EQ(enemy->Health, enemy->initialHealth);
    EXPECT_FALSE(enemy->poisonParticlesInstance->Object().IsActiveSelf());
}

TEST_F(WorldTest, DropsThatNeverFadeWaitInTheirRoom) {
    game.StartRun();
    const World::Room room = CurrentRoom(), nextDoor = RoomsNextTo(*room)[0];
    // The two passes differ in the modifier alone, so it must be what decides whether the drop is
    // still there.
    for (const bool neverFade : {false, true}) {
        TheHero().inventory->modifiers.at(Index(Modifier::DevilPernamentInk)) = neverFade;
        // 40 units above the hero, so that he doesn't collect the drop before he leaves.
        const Vec2 outOfReach = TheHero().Position() + Vec3(0, 40);
        const Ref<SceneObject> drop =
            ObjectPool::Get()->GetFromPoolRepositioned(Templates::Find("InkDrop"), outOfReach);
        GoTo(game, nextDoor);
        EXPECT_FALSE(drop->IsActive());
        GoTo(game, room);
        EXPECT_EQ(drop->IsActive(), neverFade);
    }
}

TEST_F(WorldTest, ASwarmThatStayedBehindStillKeepsApart) {
    game.StartRun(2);
    const World::Room room = CurrentRoom();
    Instantiate(Templates::Find("W03_SpawnerWasp_01"));
    GoTo(game, RoomsNextTo(*room)[0]);
    EXPECT_EQ(GameMaster::gm->flyingAgentsOnLevel.size(), 0u);
    GoTo(game, room);
    // Exactly one: the agent must be entered again on return, and not twice.
    EXPECT_EQ(GameMaster::gm->flyingAgentsOnLevel.size(), 1u);
}

TEST_F(WorldTest, PagesAndBooksFollowEachOther) {
    // The run starts on "1-3", so the three turns cover a step within a book, the step from a
    // fourth page to the next book, and a step after that.
    game.StartRun(0, 2);
    for (const char* next : {"1-4", "2-1", "2-2"}) {
        // Set to zero before each turn, so that a count above zero must come from this turn.
        TheHero().teleportUsagesCounter = 0;
        TurnPage(game);
        EXPECT_EQ(TheWorld().GetCurrentSessionProgress(), next);
        EXPECT_TRUE(TheHero().isInControl);
        EXPECT_GT(TheHero().teleportUsagesCounter, 0);
        // The visited area starts afresh on each page and counts cells, not rooms: a first room of
        // 2 by 1 cells gives 2.
        EXPECT_EQ(RunStats()[StatsNames::OnPageAreaVisited],
                  int(CurrentRoom()->gridSize.x * CurrentRoom()->gridSize.y));
    }
    for (auto name : {GameData::AchievementName::Pacifist, GameData::AchievementName::TLDR})
        EXPECT_TRUE(GameData::FindInstance()->achievements[Index(name)].conditionMet) << NameOf(name);
}

TEST_F(WorldTest, TheRoomsOfTheNextPageLightUpOnItsPictureAsTheyLoad) {
    game.StartRun();
    LeavePage(game);
    const WorldMap& map = *TheWorld().worldMap;
    const World::Room former = CurrentRoom();
    std::vector<int64_t> dark; // cells, on each picture
    // Counts the dark tiles each time the map's camera has drawn, which catches the steps between
    // the start and the end of loading.
    map.mapRenderCamera->GetComponent<Camera>()->whenDrawn.Add(TheWorld(), [&] {
        // While the old room is still the current one, the picture may show the old page, so it
        // isn't counted.
        if (CurrentRoom() == former) return;
        // A cell without a tile is not dark. A tile is lit once its image has the default colour.
        const auto isDark = [](const Ref<SceneObject>& tile) {
            return tile && tile->GetComponent<Image>()->color != Color();
        };
        dark.push_back(std::ranges::count_if(map.mapTilesImagesGrid.array2DAsList, isDark));
    });
    ASSERT_TRUE(game.Until([] { return CurrentRoom() != nullptr && TheWorld().isDoneLoading; }));
    // One more frame, so that a picture is drawn after the last room has loaded.
    game.Frames(1);
    // The count may stay or fall but never rise: 6, 6, 4, 0 passes and 4, 5 fails. The next check
    // wants at least four different counts, so lighting all tiles at once fails too.
    EXPECT_TRUE(std::ranges::is_sorted(dark, std::greater())) << testing::PrintToString(dark);
    EXPECT_GT(std::set(dark.begin(), dark.end()).size(), 3u) << testing::PrintToString(dark);
    EXPECT_EQ(dark.back(), 0);
}

TEST_F(WorldTest, RewardsAreOpenedBeforeThePageTurns) {
    game.StartRun();
    GameplayTools::GenerateChallengeReward(TheHero(), false, 300, nullptr);
    LeavePage(game);
    EXPECT_EQ(TheWorld().worldSubIndex, 0);
    game.Seconds(0.5f);
    // Pressed while the reward is still opening, this must neither choose it nor turn the page.
    game.Tap("Submit"); // a late jump
    game.Seconds(0.5f);
    EXPECT_EQ(TheWorld().worldSubIndex, 0);
    EXPECT_TRUE(UIRoot::Get()->challengeRewardUi->Object().IsActive()); // it waits for a choice
    game.Press("Submit");
    EXPECT_TRUE(game.Until([] { return TheWorld().worldSubIndex == 1; }));
    EXPECT_TRUE(SessionData::FindInstance()->activeChallengeRewards.empty());
}

TEST_F(WorldTest, AFallenFriendComesBackOnTheNextPageWithTheOthersHealth) {
    game.StartRun();
    GameMaster::SetCoopActive(true, {}, false);
    game.Frames(3);
    SessionData& session = *SessionData::FindInstance();
    PlatformerCharacter2D& second = *session.players[1];
    GoTo(game, TheWorld().levelsGrid.At(5, 0));
    DeveloperTools::isPlayerImmortal = false;
    second.playerData.Health = 0;
    second.CheckIfIsDead({});
    ASSERT_TRUE(second.isDead);
    // Set only after the friend has fallen, so the 40 he comes back with must be taken from the
    // survivor.
    TheHero().playerData.Health = 40;
    TurnPage(game);
    EXPECT_FALSE(second.isDead);
    EXPECT_EQ(second.playerData.Health, 40);
    EXPECT_EQ(session.alivePlayers.size(), 2u);
}

TEST_F(WorldTest, NothingInASecretRoomStaysInColour) {
    game.StartRun(0, 1);
    const Scene& secret = *TheWorld().secretLevel->loadedScene;
    // Put into the scene before the hero enters, so that these objects go through the same change
    // as the room's own.
    for (const char* name : {"JungleLift", "JungleCrumble", "JungleProp", "W01_Skeleton_01"})
        Instantiate(Templates::Find(name), Vec3(), Rotation(0), secret.Root("__LevelGeometry"));
    TheWorld().ToggleSecretLevel();
    game.Frames(5);
    for (const Ref<SpriteRenderer>& picture : FindAllIn<SpriteRenderer>(secret))
        if (picture->sprite) {
            // Fails only for a picture that has a sketched twin and doesn't use it. Sprites
            // without a twin may stay as they are.
            EXPECT_FALSE(Sprite::Exists(picture->sprite->name + "@sketch")) << picture->sprite->name;
        }
}

TEST_F(WorldTest, TheSecretRoomLeadsBackToWhereItWasEntered) {
    game.StartRun(0, 1);
    game.Seconds(0.5f);
    // Taken after half a second, when the hero has come to rest, because the comparison below is
    // exact.
    const Vec2 place = TheHero().Position();
    TheWorld().ToggleSecretLevel();
    EXPECT_TRUE(CurrentRoom()->isSecretLevel && TheWorld().isSketchbook);
    EXPECT_FALSE(GameData::CanSaveAndQuit());
    game.Frames(5);
    TheWorld().ToggleSecretLevel();
    EXPECT_EQ(CurrentRoom(), TheWorld().initialLvl);
    EXPECT_EQ(Vec2(TheHero().Position()), place);

    ExpectedErrors errors{"no such room"};
    TheWorld().ToggleMrScrivoLevel();
    EXPECT_EQ(CurrentRoom(), TheWorld().initialLvl);
}

TEST_F(WorldTest, ASecretRoomThrowsOutWhoIsHitButNotByHisOwnGrenade) {
    game.StartRun(0, 1);
    game.Seconds(0.5f);
    TheWorld().ToggleSecretLevel();
    game.Seconds(0.5f);
    // The order matters: the hero's own blow must leave him in the room, so that the enemy's blow
    // can then throw him out.
    for (const DamageSource by : {DamageSource::Player, DamageSource::Skeleton01}) {
        DamageInfo blow;
        blow.source = by;
        TheHero().DamagePlayer(10, {}, blow);
        game.Seconds(2);
        EXPECT_EQ(CurrentRoom()->isSecretLevel, by == DamageSource::Player);
    }
    EXPECT_EQ(TheHero().playerData.Health, TheHero().playerData.MaxHealth);
}

TEST_F(WorldTest, ADarkRoomIsDarkAtTheFirstVisit) {
    const World::Room room =
        StartRunWithRoom(game, 0, 1, [](const World::Room& each) { return each->isDarkLevel && !each->HasBoss(); });
    game.Seconds(0.5f);
    TheWorld().GoTo(room);
    game.Seconds(0.5f);
    for (const Ref<SpriteRenderer>& picture : FindAllIn<SpriteRenderer>(*room->loadedScene)) {
        const bool isBackdrop = picture->Object().Path().starts_with("__Background/");
        // Only pictures below the background root are judged; others may keep the default
        // material.
        EXPECT_FALSE(isBackdrop && picture->MaterialName() == "Sprites-Default") << picture->Object().Path();
    }
}

TEST_F(WorldTest, WhoReturnsFromTheStoryIsNotThrownUpLikeOneWhoComesThroughTheFloor) {
    // Searches from the last entrance to the first for an open one that leads down, and gives -1
    // if there is none. The bound is tested first, so -1 is never used as an index, and the cast
    // to int lets an empty list end at -1 too.
    const auto wayDown = [](const Level& room) {
        int index = int(room.description.entrancesDirections.size()) - 1;
        while (index >= 0 &&
               (room.description.entrancesDirections[index] != Direction::Down || room.IsEntranceClosed(index)))
            --index;
        return index;
    };
    game.StartRun(0, 1);
    const World::Room room = GoToRoomWhere([&](const Level& each) { return !each.HasBoss() && wayDown(each) >= 0; });
    // Pretends that the hero came in through the floor, the case in which an arrival would throw
    // him up.
    TheWorld().enteredEntranceWorldPosition = room->position + room->description.entrancesPositions[wayDown(*room)];
    TheWorld().ToggleStoryLevel();
    TheWorld().ToggleStoryLevel();
    // No frame has run since the return, so gravity can't have changed the speed yet.
    EXPECT_EQ(TheHero().thisRigidbody->velocity, Vec2());

    // The last hero comes back to where he stood, not to his fallen friend.
    GameMaster::SetCoopActive(true, {}, false);
    PlatformerCharacter2D& second = *SessionData::FindInstance()->players.at(1);
    GameMaster::gm->KillPlayer(TheHero());
    // Four units apart, well beyond the tolerance of 1.1 below, so a return to the fallen hero's
    // place would be noticed.
    second.SetPosition(TheHero().Position() + Vec3(4, 0));
    const float place = second.Position().x;
    TheWorld().ToggleStoryLevel();
    TheWorld().ToggleStoryLevel();
    EXPECT_NEAR(second.Position().x, place, 1.1f); // they stand side by side
}

TEST_F(WorldTest, WhoeverIsInRockComesInAgain) {
    game.StartRun();
    GoToRoomWhere([](const Level& each) { return !each.HasBoss(); });
    const RayHit floor = Physics::Ray(TheHero().Position() + Vec3(0, 1), {0, -1}, 60, kWalls);
    ASSERT_TRUE(floor);
    const auto isInRock = [] { return !Physics::InCircle(TheHero().playerCenter->Position(), 0.1f, kWalls).empty(); };
    // 2.5 units below the surface that the ray hit, deep enough for the hero's centre to be inside
    // the wall.
    PlaceHero(TheHero(), floor.point - Vec2(0, 2.5f));
    game.Frames(2);
    ASSERT_TRUE(isInRock());
    game.Seconds(1.5f);
    EXPECT_FALSE(isInRock());
}

TEST_F(WorldTest, ARoomThatCannotBeLoadedIsWalledOff) {
    const auto findBranch = [] { // without a room that leads on, the page would have no end
        const std::vector<World::Room> rooms = RoomsNextTo(*TheWorld().initialLvl);
        // A single neighbour must be the first room itself, so the room is a dead end.
        const auto isBranch = [](const World::Room& room) { return RoomsNextTo(*room).size() == 1; };
        const auto found = std::ranges::find_if(rooms, isBranch);
        return found == rooms.end() ? nullptr : *found;
    };
    World::Room lost;
    // Not every layout has a dead end beside the first room, so new runs are tried, up to 40.
    for (int runs = 0; !lost && runs < 40; ++runs) {
        game.StartRun();
        QuickStart::NewRun();
        lost = findBranch();
    }
    ASSERT_TRUE(lost);
    // Renamed after the layout is made but before the room is loaded, so that loading looks for a
    // room that doesn't exist.
    lost->description.name = "W01_Room_Gone";
    ExpectedErrors errors{"W01_Room_Gone"};
    game.Frames(2);
    const Ref<LevelEntrance> door = EntranceTo(lost);
    const Vec2 behindDoor = Vec2(door->Position()) + LevelEntrance::DirectionToVector(door->direction);
    // Nothing solid is behind the door yet, so what the same query finds later must have been put
    // there to close it.
    ASSERT_TRUE(Physics::InCircle(behindDoor, 0.1f, LayerMask{"Default"}).empty());

    ASSERT_TRUE(game.Until(GameBench::IsPagePlayed));
    EXPECT_FALSE(door->Object().IsActive());
    EXPECT_FALSE(Physics::InCircle(behindDoor, 0.1f, LayerMask{"Default"}).empty());
    EXPECT_EQ(std::ranges::count(TheWorld().RoomsOfGrid(), lost), 0);
}

TEST_F(WorldTest, APageCanBeFinishedWithoutASideBranchButNotWithoutItsEnd) {
    game.StartRun(0, 1);
    // Closes each entrance, in whichever room, whose target cell belongs to the lost room. Asking
    // by cell also covers rooms that fill several cells.
    const auto shut = [](const World::Room& lost) {
        for (const World::Room& room : TheWorld().RoomsOfGrid())
            for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i)
                if (TheWorld().GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(int(i))) == lost)
                    room->areEntrancesDisabled[i] = true;
    };
    // The page ends in the last column of row 0.
    const World::Room start = TheWorld().initialLvl, end = TheWorld().levelsGrid.At(TheWorld().worldWidth - 1, 0);
    const std::vector<World::Room> rooms = TheWorld().RoomsOfGrid();
    const auto branch = std::ranges::find_if(
        rooms, [&](const World::Room& room) { return room != start && room != end && RoomsNextTo(*room).size() == 1; });
    ASSERT_NE(branch, rooms.end());
    // The branch is shut first, and stays shut: only the loss of the end may change the answer.
    shut(*branch);
    EXPECT_TRUE(TheWorld().worldGenerator->CanBeFinishedFrom(start));
    shut(end);
    EXPECT_FALSE(TheWorld().worldGenerator->CanBeFinishedFrom(start));
}

TEST_F(WorldTest, APageWithoutAnEndLeadsToTheMenuWithAMessage) {
    game.StartRun();
    QuickStart::NewRun();
    // The same trick as with the branch, but on the room at the page's end, without which the page
    // can't be played.
    TheWorld().levelsGrid.At(TheWorld().worldWidth - 1, 0)->description.name = "W01_Room_Gone";
    ExpectedErrors errors{"W01_Room_Gone", "The page can't be opened"};
    ASSERT_TRUE(game.Until([] { return GameMaster::gm->GetGameState() == GameMaster::GameState::MainMenu; }));
    game.Frames(3);
    EXPECT_EQ(StorageModule::notice, "World.NoPage");
}

TEST_F(WorldTest, APageThatCannotBeMadeLeadsToTheMenuWithAMessage) {
    game.StartRun();
    // The current page is already made and plays on. Only the next one finds no rooms to choose
    // from.
    TheWorld().levelDescriptions.clear();
    ExpectedErrors errors{"The page can't be opened"};
    LeavePage(game);
    ASSERT_TRUE(game.Until([] { return GameMaster::gm->GetGameState() == GameMaster::GameState::MainMenu; }));
    game.Frames(3);
    EXPECT_EQ(StorageModule::notice, "World.NoPage");
    // The notice must be on the screen as well as stored.
    EXPECT_TRUE(FindObject("SaveNotice"));
}

TEST_F(WorldTest, TheDeskShowsOnlyBeyondTheEdgesOfThePage) {
    game.StartRun(); // the first room lies in the upper left corner
    const std::vector<Vec2>& page = FindObject("F2D_DeckBorder(Clone)")->GetComponent<TerrainPath>()->vertices;
    const std::vector<Vec2>& corners = FindObject("F2D_ComicBorder")->GetComponent<TerrainPath>()->vertices;
    EXPECT_LT((page[0] - corners[0]).Length(), 4);
    // In this corner the desk reaches exactly 20 units further right and down: a corner at (30,
    // -10) needs the border at (50, -30).
    EXPECT_EQ(page[2] - corners[2], Vec2(20, -20));
}
