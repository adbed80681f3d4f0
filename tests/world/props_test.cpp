/*
 * Puts a room and its props into a known state by hand, lets the room or its LevelSettings act on
 * them, and checks what is left. Room(), Page() and Stat() reach the state that the called code
 * shares: what a test writes there is the input of calls such as ProcessBlockades, RemoveTraps and
 * ChangeGp, so it must be set before the call. Tests with the fixture mostly work on single
 * objects made on the spot. Those without it start a GameBench of their own and look at rooms as
 * the game loads them.
 */
#include "common/world_prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/physics/flying_agent.h"
#include "engine/physics/physics.h"
#include "furnishing_test.h"
#include "hazards/check_player_trigger.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/sketch_level_trap.h"
#include "hazards/traps/fire_cannon_01.h"
#include "world/level_entrance.h"
#include "world/props/level_settings.h"
#include "world/props/lit_terrain.h"
#include "world/props/shadows.h"
#include "world/variants/replace_prefab.h"

using PropsTest = FurnishingTest;

TEST_F(PropsTest, AWalledUpOpeningLeavesAStraightWallAndAShutOneKeepsItsCorners) {
    LitTerrain& rock = *FindObject("F2d_Blockades")->GetComponent<LitTerrain>();
    // Clockwise, with an opening in the ceiling (1 to 4) and one in the right wall (6 to 9).
    rock.vertices = {{-9, 9}, {-2, 9}, {-2, 15}, {2, 15}, {2, 9},  {9, 9},
                     {9, 2},  {15, 2}, {15, -2}, {9, -2}, {9, -9}, {-9, -9}};
    // The indices count from 0 in the list above. Naming 2 and 3, the outer corners, also takes
    // out their neighbours 1 and 4, so that (-9, 9) is followed directly by (9, 9). They are given
    // as 3 before 2, so the removal may not rely on ascending order.
    Room().removedEntranceVerts = {3, 2};
    Room().removedColliderVerts = {6, 7, 8, 9};
    Room().ProcessBlockades();
    EXPECT_EQ(rock.vertices,
              (std::vector<Vec2>{{-9, 9}, {9, 9}, {9, 2}, {15, 2}, {15, -2}, {9, -2}, {9, -9}, {-9, -9}}));
    // The ray starts at y 0, in the middle of the opening from -2 to 2. It would run on to x 15 if
    // the collider had kept corners 6 to 9, which the drawn outline still has.
    EXPECT_FLOAT_EQ(Physics::Ray({}, {1, 0}, 50, kWalls).distance, 9);
    EXPECT_FLOAT_EQ(Room().lowestColliderYPosition, -9);
    EXPECT_EQ(rock.GetComponentsInChildren<TerrainPath>().size(),
              2u); // one collider for light, however often it is built
    EXPECT_TRUE(rock.lightCollider->GetComponent<TerrainPath>()->Contains({0, -9.8f}));
    EXPECT_FALSE(rock.lightCollider->GetComponent<TerrainPath>()->Contains({0, -9.3f}));

    auto surface = [](Vec2 way) {
        return Physics::Ray({0, 5}, way, 50, LayerMask{"TerrainType"}).collider->Object().tag;
    };
    EXPECT_EQ(surface({-1, 0}), "Rock");
    EXPECT_EQ(surface({0, 1}), "Rock");
    EXPECT_EQ(surface({0, -1}), "Grass");

    Room().CreateAIMap();
    // Both ends of the first line lie within the hall. The second would leave through the old
    // ceiling opening to y 13, which is rock now, so the map has to be built after
    // ProcessBlockades.
    EXPECT_TRUE(FlightMap::Current()->IsClear({-5, 0}, {5, 5}));
    EXPECT_FALSE(FlightMap::Current()->IsClear({0, 0}, {0, 13}));
}

TEST_F(PropsTest, AFloorOnlyThrowsItsShadowWhereThereIsRockBehindIt) {
    const Ref<SceneObject> group = SceneObject::Make("Group");
    const Ref<TerrainPath> floor = Make<TerrainPath>("Floor", group), back = Make<TerrainPath>("Back");
    floor->fill = TerrainFill::None;
    floor->vertices = {{0, 0}, {0.2f, 0}, {20, 0}}; // its first piece is too short to be measured in units
    back->vertices = {{-5, 5}, {10, 5}, {10, -5}, {-5, -5}};
    shadows::GenerateShadows(*floor, *back);
    // The group holds the floor and one shadow, which is added as the floor's sibling. The shadow
    // begins near x 1 and ends near 9, because the rock behind ends at x 10 although the floor
    // runs on to 20.
    ASSERT_EQ(group->ChildCount(), 2);
    const std::vector<Vec2>& line = group->Child(1)->GetComponent<TerrainPath>()->vertices;
    ASSERT_EQ(line.size(), 2u);
    EXPECT_FLOAT_EQ(line[0].y, -2.4f);
    EXPECT_NEAR(line[0].x, 1, 0.2f);
    EXPECT_NEAR(line[1].x, 9, 1);
    shadows::CreateShadowObject({{0, 0}, {1, 0}}, floor->Object());
    EXPECT_EQ(group->ChildCount(), 2) << "one so short would be a square";
}

// With 75 percent removed, 10 of 40 remain on average, and 3 to 18 leaves room for chance. A
// secret room and the General's room keep all 40 even at 100 percent.
TEST_F(PropsTest, TrapsAreThinnedExceptWhereTheyAreTheChallenge) {
    const struct {
        int percentage;
        bool isSecret;
        NPCType npc;
        int least, most; // of 40
    } cases[] = {{0, false, NPCType::None, 40, 40},
                 {100, false, NPCType::None, 0, 0},
                 {75, false, NPCType::None, 3, 18},
                 {100, true, NPCType::None, 40, 40},
                 {100, false, NPCType::General, 40, 40}};
    for (const auto& each : cases) {
        const Ref<SceneObject> traps = SceneObject::Make("Traps");
        for (int i = 0; i < 40; ++i) Make<FireCannon_01>("Cannon", traps)->SetPosition({2 * float(i), 0});
        Room().removeTrapsPercentage = each.percentage;
        Room().isSecretLevel = each.isSecret;
        Room().hasNPC = each.npc;
        Room().RemoveTraps();
        const int left = int(FindAll<FireCannon_01>().size());
        EXPECT_TRUE(left >= each.least && left <= each.most) << left << " in case " << &each - cases;
        DestroyNow(traps);
    }
}

// The six rounds build the same 40 cannons at the same places. Rounds 0 to 2 must agree through
// what chosenVariants remembers, and rounds 3 to 5 must agree on a new choice after it was
// cleared, which leaves two different patterns in the set.
TEST_F(PropsTest, ARoomKeepsItsTrapsWhenTheRunIsContinued) {
    Room().removeTrapsPercentage = 75;
    std::set<std::vector<bool>> choices;
    for (int time = 0; time < 6; ++time) {
        const Ref<SceneObject> traps = SceneObject::Make("Traps");
        std::vector<bool> areLeft;
        for (int i = 0; i < 40; ++i) Make<FireCannon_01>("Cannon", traps)->SetPosition({2 * float(i), 0});
        if (time == 3) Room().chosenVariants.clear(); // a new page
        Room().RemoveTraps();
        for (const Ref<SceneObject>& trap : traps->Children()) areLeft.push_back(trap->IsActive());
        choices.insert(areLeft);
        DestroyNow(traps);
    }
    EXPECT_EQ(choices.size(), 2);
}

TEST_F(PropsTest, AGeneralsRoomKeepsItsTrapsAfterHisChallenge) {
    Room().removeTrapsPercentage = 100;
    const Ref<FireCannon_01> trap = Make<FireCannon_01>("Cannon");
    // The order matters: the General is there at the first call and gone at the second. At 100
    // percent a room that never had him loses its traps, so this one is spared only if the room
    // remembers the first call.
    for (NPCType npc : {NPCType::General, NPCType::None}) {
        Room().hasNPC = npc;
        Room().RemoveTraps();
        EXPECT_TRUE(trap->Object().IsActive());
    }
}

TEST(RoomTraps, PoolsAreLeftOutUnlessTheRoomIsBuiltRoundThem) {
    const auto countPools = [](const char* name) {
        GameBench game;
        game.Start(name);
        game.Seconds(1);
        Level& room = *World::FindInstance()->currentLevel;
        // One percent would spare nearly every trap if pools were drawn by chance like the
        // cannons. None is left in the first room, so pools go by another rule, and the six in the
        // second room show its exception.
        room.removeTrapsPercentage = 1;
        room.RemoveTraps();
        return std::ranges::count_if(FindAll<CheckPlayerTrigger>(), [](const auto& trigger) {
            return trigger->damageInfo.source == DamageSource::W02AcidPool;
        });
    };
    EXPECT_EQ(countPools("W02_PracticeRoom_RareTraps"), 0);
    EXPECT_EQ(countPools("W02_Room_21_21_01"), 6);
}

TEST_F(PropsTest, ThingsToSmashStandBesideBasicEnemiesAndApart) {
    WorldPrefabReference::GetInstance()->destructibleDecorations = {Templates::Keep(Make<RoomHost>("Urn")->Object())};
    // The 400 choosers share two spots, x 0 and x 20. So many make it likely that something is
    // placed, while the distance kept between urns still allows no more than two beside x 0.
    for (int i = 0; i < 200; ++i) {
        MakeChooser({"W01_Skeleton_01"})->SetAndApply();
        const Ref<ChooseVariant> other = MakeChooser({"W01_Skeleton_03"});
        other->SetPosition({20, 0});
        other->SetAndApply();
    }
    Room().CreateDestructibles();
    const std::vector<Ref<RoomHost>> urns = FindAll<RoomHost>();
    ASSERT_FALSE(urns.empty());
    ASSERT_LE(urns.size(), 2u);
    for (const Ref<RoomHost>& urn : urns) EXPECT_LE(std::abs(urn->Position().x), 1);
}

TEST_F(PropsTest, TheGeneralsCourseIsThereWhileHisChallengeIsOpen) {
    LevelSettings& settings = *FindFirst<LevelSettings>();
    const Ref<SceneObject> course = SceneObject::Make("Course"), ordinary = SceneObject::Make("Ordinary");
    const Ref<RoomHost> general = Make<RoomHost>("General", course);
    settings.challenge = GameData::ChallengeType::ComboChallenge;
    // The null entry is there on purpose: ChangeGp has to pass over it.
    settings.challengeEnableObjects = {course, nullptr};
    settings.challengeDisableObjects = {ordinary};
    Room().hasNPC = NPCType::General;
    for (bool isCompleted : {true, false}) {
        GameData::FindInstance()->challenges[Index(settings.challenge)].isCompleted = isCompleted;
        settings.ChangeGp();
        EXPECT_EQ(general->Object().IsActive(), !isCompleted);
        EXPECT_EQ(ordinary->IsActive(), isCompleted);
        EXPECT_EQ(Room().disableGameplays, !isCompleted);
    }

    // A client may hear of the challenge when the General has left already. It shows the course all the same, and
    // removes the room's enemies.
    const Ref<DamageableObjectEnemy> enemy = PutAhead("W02_WallTurret", 5);
    // The root is fetched while the enemy still exists. Its Ref turns false only if the whole
    // mounting is removed, not just the enemy on it.
    const Ref<SceneObject> mounting = enemy->Object().Root();
    Room().hasNPC = NPCType::None;
    ChangeLevelSettingMessage::ForceLevelSettings(ChangeLevelSettingMessage::LevelSettingType::Challenge, false);
    EXPECT_TRUE(course->IsActive());
    EXPECT_FALSE(general->Object().IsActive());
    EXPECT_FALSE(mounting);
}

TEST_F(PropsTest, TheAuthorDoesNotComeBackOnceHeWasHeard) {
    LevelSettings& settings = *FindFirst<LevelSettings>();
    const Ref<SceneObject> author = game.Put("Author", Vec2());
    // He is listed among the objects that the story event enables, yet without an NPC in the room
    // he must be inactive after both calls.
    settings.storyEventEnableGroup = {author};
    Room().hasNPC = NPCType::None;
    for (int visit = 0; visit < 2; ++visit) { // a client is told so at each
        settings.SetStoryGameplayVariant(true);
        game.Frames(2);
        EXPECT_FALSE(author->IsActive()) << visit;
    }
}

TEST_F(PropsTest, ARoomThatIsClearedForAnEventKeepsItsLiftsAndCountsNoEnemies) {
    // Saw and lift carry the same component and differ only in the MovingPlatform, which is what
    // spares the lift.
    const Ref<ReplaceFollowPathObject> saw = Make<ReplaceFollowPathObject>("Saw");
    const Ref<ReplaceFollowPathObject> lift = Make<ReplaceFollowPathObject>("Lift");
    lift->Object().AddComponent<MovingPlatform>();
    const Ref<DamageableObjectEnemy> enemy = Make<DamageableObjectEnemy>("Guard");
    game.Frames(1);
    ASSERT_EQ(Stat(StatsNames::OnPageEnemiesMet), 1);
    Room().enemiesOnLevel = {enemy};
    Stat(StatsNames::EnemiesInRoom) = 1;
    Page().worldLoadedFromSave = Room().disableGameplays = true;
    LevelSettings& settings = *FindFirst<LevelSettings>();
    settings.challenge = GameData::ChallengeType::ComboChallenge;
    settings.ChangeGp();
    // This has to be a copy. A reference would follow the list through the second ChangeGp and
    // then be compared with itself.
    const std::vector<int> decided = Room().toForceGameplaySettingType;
    EXPECT_EQ(decided.back(), int(ChangeLevelSettingMessage::LevelSettingType::Challenge));
    settings.ChangeGp(); // as after the next Continue
    EXPECT_EQ(Room().toForceGameplaySettingType, decided);
    EXPECT_FALSE(saw);
    EXPECT_TRUE(lift);
    EXPECT_FALSE(enemy);
    EXPECT_EQ(Stat(StatsNames::EnemiesInRoom) + Stat(StatsNames::OnPageEnemiesMet), 0);
}

TEST_F(PropsTest, WhoMakesWayForTheAuthorWasNeverMet) {
    const Ref<SceneObject> guards = SceneObject::Make("Guards");
    const Ref<DamageableObjectEnemy> alien = Make<DamageableObjectEnemy>("Alien", guards);
    game.Frames(1);
    ASSERT_EQ(Stat(StatsNames::OnPageEnemiesMet), 1);
    Room().hasNPC = NPCType::MrScrivo;
    LevelSettings& settings = *FindFirst<LevelSettings>();
    // An active event removes its disable group. The alien had raised the count to 1 before, so
    // its removal has to take that back as well.
    settings.storyEventActive = true;
    settings.storyEventDisableGroup = {guards};
    settings.Start();
    EXPECT_FALSE(alien);
    EXPECT_EQ(Stat(StatsNames::OnPageEnemiesMet), 0);
}

TEST_F(PropsTest, InAContinuedRunASketchTrapStillWaitsForTheRoomsEnemies) {
    const Ref<DamageableObjectEnemy> enemy = Make<DamageableObjectEnemy>("Guard");
    Room().enemiesOnLevel = {enemy};
    Stat(StatsNames::EnemiesInRoom) = 1;
    // The room comes from a save and is marked for the trap, yet ChangeGp must neither clear it
    // nor start the trap while the one enemy counted above is alive.
    Page().worldLoadedFromSave = Room().isSketchTrapLevel = true;
    LevelSettings& settings = *FindFirst<LevelSettings>();
    settings.isSketchVersionPossible = true;
    settings.ChangeGp();
    game.Frames(5);
    EXPECT_TRUE(enemy);
    EXPECT_FALSE(settings.sketchLevelTrap->IsActive());
}

TEST_F(PropsTest, TheWarningSignOnlyStandsInTheLastRoomBeforeTheBoss) {
    Page().worldWidth = 6, Page().worldHeight = 4;
    Room().gridSize = {1, 1};
    // On a page six cells wide, x 5 is the last column. The second case changes only the page and
    // the third only the row, and either is enough to remove the sign.
    for (auto [cell, page, stays] : {std::tuple(Vec2(5, 0), 2, true), {Vec2(5, 0), 1, false}, {Vec2(5, 1), 2, false}}) {
        Room().gridPosition = cell;
        Page().worldSubIndex = page;
        const Ref<SceneObject> sign = game.Put("WarningSign", Vec2());
        game.Frames(1);
        EXPECT_EQ(bool(sign), stays);
    }
}

TEST_F(PropsTest, TheSketchTrapWaitsForTheRoomsOwnEnemies) {
    const Ref<SketchLevelTrap> trap = Make<SketchLevelTrap>("Trap");
    trap->Object().SetActive(false);
    trap->SetEnabled(false); // its waves are not the point here
    trap->waveSystemSpawnPoints = {game.Put<WaveSystemSpawnPoint>("WavePoint", Vec2())};
    LevelSettings& settings = *FindFirst<LevelSettings>();
    settings.sketchLevelTrap = trap->Object();
    Stat(StatsNames::EnemiesInRoom) = 1;
    // The routine goes on from frame to frame. Five frames with a count of 1 must leave the trap
    // inactive, and a single one after the count drops to 0 must switch it on.
    settings.StartRoutine(settings.TrapPlayerInSketch());
    game.Frames(5);
    EXPECT_FALSE(trap->Object().IsActive());
    Stat(StatsNames::EnemiesInRoom) = 0;
    game.Frames(1);
    EXPECT_TRUE(trap->Object().IsActive());
    EXPECT_FALSE(settings.isMimicTrapPackagePossible);
}

TEST(RoomBorder, EveryOpeningOfAPageHasItsPieceBesideItAndOnlyTheLastRoomTheCorner) {
    GameBench game;
    game.StartRun();
    const World& world = *World::FindInstance();
    for (const World::Room& room : world.RoomsOfGrid()) {
        SCOPED_TRACE(room->description.name);
        EXPECT_EQ(bool(room->comicBorderTransform->FindChild("PageCorner(Clone)")), room->isExitLevel);
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room->loadedScene, Inactive::Include)) {
            if (entrance->isDisabled) continue;
            ASSERT_TRUE(entrance->entranceAdd) << entrance->Name();
            EXPECT_LT((entrance->entranceAdd->Position() - entrance->Position()).Length(), 4);
            EXPECT_EQ(entrance->entranceAdd->WorldRotation(), LevelEntrance::DirectionToRotation(entrance->direction));
        }
    }
}

TEST(RoomBorder, AHeroWhoComesThroughAWallIsSeenWhole) {
    constexpr float kHalfAHero = 0.75f;
    GameBench game;
    game.StartRun();
    World& world = *World::FindInstance();
    for (const World::Room& room : world.RoomsOfGrid()) {
        world.LoadLevel(room); // the first visit widens the border
        const TerrainPath& border = *room->comicBorderTransform->GetComponent<TerrainPath>();
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room->loadedScene, Inactive::Include)) {
            // Up and Down give 0 here, so for openings in the ceiling or the floor x is simply the
            // opening's own. For one on the right at x 20, say, it is 20 plus the offset plus
            // 0.75.
            const float outward = LevelEntrance::DirectionToVector(entrance->direction).x;
            const float x = entrance->Position().x + outward * (LevelEntrance::extraXOffset + kHalfAHero);
            EXPECT_TRUE(x > border.vertices.at(0).x && x < border.vertices.at(2).x) << room->description.name;
        }
    }
}
