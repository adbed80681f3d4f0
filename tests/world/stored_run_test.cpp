/*
 * Plays part of a run, stores it in the profile, continues it and checks that the game is where it
 * was. Most tests arrange the run through RunTools and the fixture, call Store or rely on the game
 * to store by itself, and then let ContinueRun build the world again from the record. DescribeRun
 * turns a run into text, so that two states can be compared as a whole. Rooms, heroes and session
 * data have to be looked up anew after ContinueRun, as earlier references belong to the run that
 * was left. Further tests cover records that are damaged, shortened or old, and runs that are
 * given up, lost or won.
 */
#include "bosses/epilogue/author/mr_scrivo.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/parts/backdrops.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/run_life_cycle.h"
#include "core/run/stored_run.h"
#include "devtools/describe_run.h"
#include "devtools/developer_tools.h"
#include "devtools/quick_start.h"
#include "devtools/self_play/self_player.h"
#include "enemies/doors/w02_door.h"
#include "engine/data/files.h"
#include "engine/objects/component_records.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "expected_errors.h"
#include "hazards/collectible.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/packages/package.h"
#include "presentation/sound/ambient_player.h"
#include "progression/challenge_component.h"
#include "progression/challenge_reward.h"
#include "progression/gameplay_tools.h"
#include "run_test.h"
#include "ui/panels/game_over_panel.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/world_map.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace RunTools;

// The hero is immortal here through RunTest; a test in which he has to fall must switch that off
// itself.
class StoredRunTest : public RunTest {
protected:
    static GameData& Profile() { return *GameData::FindInstance(); }

    // The first room behind the start has no boss, whose card would hold the game.
    void StartRunBesidePlainRoom(int book, int page) {
        // The condition can hold for the start room alone, so what is really asked for is a page
        // whose start has a first neighbour without a boss.
        StartRunWithRoom(game, book, page, [](const World::Room& room) {
            return room == TheWorld().initialLvl && !RoomsNextTo(*room).at(0)->HasBoss();
        });
    }

    void GoToEnemies() {
        for (const World::Room& room : TheWorld().RoomsOfGrid())
            if (!room->enemiesOnLevel.empty() && CurrentRoom()->enemiesOnLevel.empty()) GoTo(game, room);
    }

    // Through some rooms, hurting and killing on the way.
    void Roam(int rooms) {
        // A sketch trap's room loses its enemies when a run is continued, so no two descriptions of it would agree.
        for (const World::Room& room : TheWorld().RoomsOfGrid()) room->isSketchTrapLevel = false;
        for (; rooms > 0; --rooms) {
            std::vector<World::Room> around = RoomsNextTo(*CurrentRoom());
            // Boss rooms are left out before the draw, so there must be an ordinary neighbour;
            // StartRunBesidePlainRoom sees to that for the first step.
            std::erase_if(around, [](const World::Room& room) { return room->HasBoss(); }); // those heal by themselves
            GoTo(game, RandomOf(around));
            // The list is copied because a hit may kill, and the room's own list may change during
            // the loop. A hit of 9999 kills and one of 7 usually wounds, so that records with both
            // kinds of loss come about.
            for (const Ref<DamageableObjectEnemy>& enemy : std::vector(CurrentRoom()->enemiesOnLevel))
                if (enemy && !enemy->isDead) enemy->Hit(Random(0, 3) == 0 ? 9999 : 7, {}, {}, {}, TheHero(), 0);
            game.Seconds(0.3f);
        }
    }
};

TEST_F(StoredRunTest, ItGoesOnAsItWasLeft) {
    for (auto [book, page] : {std::pair{0, 0}, {2, 2}}) {
        SCOPED_TRACE(Join("book ", book));
        StartRunBesidePlainRoom(book, page);
        GameMaster::gm->enemiesGlobalHealth = 0.7f; // as in the mode of a new profile: it must not be applied twice
        Roam(5);
        game.Seconds(1.5f); // until he stands, and whoever was coming out of a door is there
        // This and the following values are ones that a fresh run would hardly have, so that a
        // field that isn't stored shows up as a difference.
        TheHero().playerData.Health = 37;
        TheHero().teleportUsagesCounter = 1;
        TheHero().GetComponent<Granades>()->availableUsages = 1;
        TheHero().GetComponent<Granades>()->EnableSuperGrenade(true);
        GunInHand(TheHero())->damage = 123;
        SessionData::FindInstance()->goldenInk = 55;
        SessionData::FindInstance()->sessionTime = 400;
        SessionData::FindInstance()->collectedItemTypes = {ItemType::Resurrection}; // and used up
        CurrentRoom()->secretOpened = true;
        const std::string before = DescribeRun();
        const int secret = TheWorld().secretLevel->secretLevelIndex, ambience = AmbientPlayer::ambientIndex;
        Profile().Store(true, false);

        // The index is static and would survive without being stored. Moving it on first means
        // that the check below can succeed only if continuing sets it back.
        AmbientPlayer::NextAmbient();
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(DescribeRun(), before);
        EXPECT_EQ(AmbientPlayer::ambientIndex, ambience);
        EXPECT_EQ(TheWorld().secretLevel->secretLevelIndex, secret) << "else the next page may have the same one again";
        // The clock runs on while the run is loaded, hence the wide tolerance.
        EXPECT_NEAR(SessionData::FindInstance()->sessionTime, 400, 10) << "else the damage a second is a false record";
        EXPECT_EQ(std::ranges::count(SessionData::FindInstance()->collectedItemTypes, ItemType::Resurrection), 1)
            << "else it offers a second one";
        Profile().Store(true, false); // once more, with rooms that haven't been woken since
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(DescribeRun(), before);
    }
}

TEST_F(StoredRunTest, ARoomThatWaitedToBeInkedIsInkedExceptInTheEpilogue) {
    for (const int book : {0, kEpilogue}) {
        game.StartRun(book);
        // Set by hand to imitate a room whose inking was still to come when the run was stored.
        CurrentRoom()->isSketchActive = true;
        Profile().Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(CurrentRoom()->isSketchActive, book == kEpilogue);
    }
}

// The friend's device gets the record of rooms that sleep as it is, and tells whom he has killed by that id.
TEST_F(StoredRunTest, AFriendWhoJoinsAContinuedRunKnowsItsEnemiesByTheHostsIds) {
    game.StartRun();
    GoToEnemies();
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    int compared = 0;
    for (const World::Room& room : TheWorld().RoomsOfGrid())
        for (const std::string& record : room->enemiesStringsList) {
            // Serves as a mere container for the fields of the record; it is never placed in a
            // scene.
            DamageableObjectEnemy stored;
            FromJson(stored, std::string_view(CommonTools::Split(record, '*').at(1)));
            // Counts the live enemies of the same room whose id equals the stored one. If
            // continuing gave out new ids, nothing would match and the sum would stay 0.
            compared += std::ranges::count(room->enemiesOnLevel, stored.objectID, &SyncedObject::objectID);
        }
    EXPECT_GT(compared, 0);
}

TEST_F(StoredRunTest, AComboStillWaitsForTheHeroesToLeaveTheFirstRoom) {
    for (const bool hasGoneOn : {false, true}) { // and the program was killed in the second room
        game.StartRun(0, 1);
        ComboSystem& combo = *TheHero().comboSystem;
        combo.actualCombo = 12;
        combo.actualTime = 1;
        // Nothing is stored explicitly in this case, as going to the next room does it. In the
        // other case the run is stored in the first room.
        if (hasGoneOn)
            GoTo(game, RoomsNextTo(*CurrentRoom()).at(0));
        else
            Profile().Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        // Long enough for a running combo to be lost, but the hero hasn't left the room in which
        // he continued, so it has to wait.
        game.Seconds(6);
        // Asked of the hero anew, since `combo` refers to the one from before ContinueRun.
        EXPECT_EQ(TheHero().comboSystem->actualCombo, 12);
    }
}

TEST_F(StoredRunTest, TheStainsOfEveryVisitAreStored) {
    game.StartRun(0);
    const World::Room room = CurrentRoom(), next = RoomsNextTo(*room).at(0);
    // Two visits with a different stain each. A record kept from the first visit and used again
    // would lack the stain of 180 degrees.
    for (const float angle : {90.f, 180.f}) {
        room->KeepBloodStain({.angle = angle});
        GoTo(game, next);
        const std::string record = room->CreateJson();
        // CreateJson must give the same as writing the room out afresh, even after the hero has
        // gone and the room has been put to sleep.
        EXPECT_EQ(record, ToJson(*room));
        GoTo(game, room);
    }
}

// The bot plays for a while, with shots, burning enemies and jumps under way, and the run is left wherever it is.
TEST_F(StoredRunTest, ItGoesOnFromAnyMomentOfRealPlay) {
    game.StartRun(0, 1);
    for (int breaks = 0; breaks < 3; ++breaks) {
        // A new bot for each round, because the world that the last one played in has been
        // replaced by ContinueRun.
        SelfPlayer bot({});
        const auto canBreakOff = [] { // a room that is still in pencil would be inked afterwards
            return GameBench::IsPagePlayed() && GameData::CanSaveAndQuit() && !CurrentRoom()->isSketchActive;
        };
        // The count is a minimum: after it has run out, the bot plays on until the run may be
        // stored, so `frames` can go below zero.
        for (int frames = Random(300, 900); frames > 0 || !canBreakOff(); --frames) {
            bot.Play();
            ASSERT_FALSE(bot.IsOver()) << bot.Failure();
            game.Frames(1);
        }
        Collectible::Deliver(); // storing does it, too
        const std::string before = DescribeRun();
        Profile().Store(true, false);
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(DescribeRun(), before);
    }
}

TEST_F(StoredRunTest, AnEnemyThatCameBackInItsTeleportOutlastsTheHeroesLeaving) {
    game.StartRun(2);
    GoToEnemies();
    const World::Room room = CurrentRoom();
    // Takes one that is up and about, as it is to be put into a teleport; GoToEnemies has chosen a
    // room that has enemies.
    const Ref<DamageableObjectEnemy> enemy =
        *std::ranges::find_if(room->enemiesOnLevel, [](const auto& each) { return each->Object().IsActiveSelf(); });
    room->CreateTeleport(enemy, true); // as a stored one is put back
    // The enemy hangs below the door and is hidden at this point, so the search has to include
    // inactive objects.
    W02Door& teleport = *enemy->GetComponentInParent<W02Door>(kInactiveToo);
    // With a distance of 0 the hero's nearness can't open the door, and the enemy is still waiting
    // when he leaves.
    teleport.minTriggerDistance = teleport.maxTriggerDistance = 0;
    game.Frames(2);
    GoTo(game, RoomsNextTo(*room).at(0));
    // It must neither be destroyed with the hero's leaving nor be let out by it.
    EXPECT_TRUE(enemy && !enemy->Object().IsActiveSelf());
}

TEST_F(StoredRunTest, AClearedRoomOfTheEpilogueDoesNotCatchTheHeroAgain) {
    // The dark backdrop stands for a room that holds the hero: it appears on entering and goes
    // when the enemies are gone.
    const auto isBackdropDark = [] {
        return FindFirst<AdditionalScrivoBackground>()->GetComponent<SpriteRenderer>()->color.a > 0;
    };
    game.StartRun(kEpilogue);
    EXPECT_FALSE(isBackdropDark());
    // Into the author's story and back out again; both calls belong to the loop because of the
    // comma.
    for (int ways = 0; ways < 2; ++ways) TheWorld().ToggleStoryLevel(), game.Frames(2);
    EXPECT_FALSE(isBackdropDark()) << "after the author's story";
    GoTo(game, RoomsNextTo(*CurrentRoom()).at(0));
    EXPECT_TRUE(isBackdropDark());
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
        if (enemy) DestroyNow(Ref<SceneObject>(enemy->Object()));
    game.Frames(2);
    EXPECT_FALSE(isBackdropDark());
    ASSERT_TRUE(GameData::CanSaveAndQuit());
    // A place away from the opening, so that the last check also shows that he continues where he
    // stood.
    TheHero().SetPosition({1, 2});
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(2);
    EXPECT_FALSE(isBackdropDark());
    EXPECT_LT((TheHero().Position() - Vec3(1, 2)).Length(), 2);
}

TEST_F(StoredRunTest, TheHeroReturnsThroughTheOpeningAlsoToATank) {
    game.StartRun(1, 1);
    World::Room room = RoomsNextTo(*CurrentRoom()).at(0);
    GoTo(game, room);
    Instantiate(Templates::Find("W02_Tank_01"), TheHero().Position());
    game.Frames(2);
    // The cell is copied since `room` belongs to the world that is left. After continuing, the
    // room is looked up again and compared by its cell.
    const Vec2 cell = room->gridPosition;
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    room = CurrentRoom();
    ASSERT_EQ(room->gridPosition, cell);
    const World::Room next = RoomsNextTo(*room).at(0);
    GoTo(game, next);
    // He goes back through the opening itself instead of being placed by GoTo, as it is the
    // arrival beside the tank that is tested.
    EntranceTo(room)->EnterEntrance();
    // EntranceTo(next) is the opening that he has just come through, seen from inside; he must
    // arrive near it and not at the place where he was stored.
    EXPECT_LT((TheHero().Position() - EntranceTo(next)->Position()).Length(), 12);
}

TEST_F(StoredRunTest, WhoWasStoredOnHisWayUpIntoARoomStaysInIt) {
    game.StartRun();
    // Stays Vec2() until a pair is found, which also keeps the loops from travelling a second
    // time.
    Vec2 above;
    for (const World::Room& room : TheWorld().RoomsOfGrid())
        for (const World::Room& next : RoomsNextTo(*room))
            if (!next->HasBoss() && next->gridPosition == room->gridPosition + Vec2(0, 1) && above == Vec2()) {
                GoTo(game, room);
                GoTo(game, next);
                above = next->gridPosition;
            }
    ASSERT_NE(above, Vec2());
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    // Time enough to fall back through the opening, if he were put above it without support.
    game.Seconds(1.5f);
    EXPECT_EQ(CurrentRoom()->gridPosition, above);
}

// The lift that carried him is where it began.
TEST_F(StoredRunTest, WhoWasStoredAboveSpikesBeginsHisWayAgain) {
    game.StartRun(kHive);
    std::optional<Vec2> found;
    for (const World::Room& room : TheWorld().RoomsOfGrid()) {
        if (found || room->HasBoss()) continue;
        GoTo(game, room);
        for (const Ref<PolygonCollider>& area : FindAllIn<PolygonCollider>(Scenes::Active())) {
            // Takes areas whose first edge rises by more than 0.5, that is, spikes that point
            // upward. With points (0, 0), (0, 1), (4, 1) and (4, 0), the edge rises by 1 and the
            // area is used.
            if (area->Object().tag != "Spikes" || area->points.at(1).y <= area->points[0].y + 0.5f) continue;
            // The middle between the first and the last of four points, which is the lower edge:
            // (2, 0) in the example above, so that the hero is put at (2, 4).
            const Vec2 foot = Vec2(area->Position()) + (area->points[0] + area->points.at(3)) * 0.5f;
            // The ray begins 1 above the foot and is 4 long, so it covers the heights 1 to 5 and
            // with them the place at 4 where the hero will be.
            const bool isOpen = !Physics::Ray(foot + Vec2(0, 1), {0, 1}, 4, kGround); // no floor hangs above them
            if (isOpen) found = foot + Vec2(0, 4);
        }
    }
    ASSERT_TRUE(found);
    const Vec2 above = *found;
    PlaceHero(TheHero(), above);
    Profile().Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    // Falling straight down onto the foot of the spikes would be a distance of 4, so he must have
    // been put somewhere else.
    EXPECT_GT((Vec2(TheHero().Position()) - above).Length(), 4);
}

TEST_F(StoredRunTest, AProgramThatIsKilledGoesOnFromTheLastChangeOfRooms) {
    game.StartRun();
    Roam(2);
    // The room before the last change. Leaving it is what stores the run, so this is where it has
    // to go on, not in the room reached by the Roam below.
    const Vec2 left = CurrentRoom()->gridPosition;
    Roam(1);
    // Writes the profile but must leave the stored run as it is; a fresh record would continue in
    // the room that the hero is in now.
    Profile().StoreKeepingRun();                 // the options were closed
    for (int starts = 0; starts < 2; ++starts) { // continuing doesn't use the run up
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(CurrentRoom()->gridPosition, left);
    }
}

// Gold that was earned in the room is there again, whichever way the heroes took.
TEST_F(StoredRunTest, EveryWayOutOfARoomStoresIt) {
    const auto travel = [] {
        const World::Room room = CurrentRoom();
        // An entrance's position is relative to its room, so the room's own is added to get the
        // passage in the world.
        const Vec2 passage = room->position + room->description.entrancesPositions[0];
        TheWorld().worldMap->TravelTo(passage, TheWorld().initialLvl);
    };
    const auto enterSecret = [] { TheWorld().ToggleSecretLevel(); };
    const auto readLetter = [] { TheWorld().ToggleStoryLevel(); };
    const auto goBackToEpilogue = [] { GameplayTools::RestartGameCutScene(kEpilogue, false); };
    const struct {
        const char* name;
        int book;
        // Plain function pointers, so the lambdas above can't capture anything and reach the run
        // through the global lookups.
        std::vector<void (*)()> steps; // the gold is earned before the last one
    } ways[] = {{"by map", 0, {travel}},
                {"into a secret room", 0, {enterSecret}},
                {"out of a secret room", 0, {enterSecret, enterSecret}},
                {"back from a letter", kEpilogue, {readLetter, readLetter}},
                {"back to the epilogue", 0, {goBackToEpilogue}}};
    for (const auto& way : ways) {
        SCOPED_TRACE(way.name);
        // The way back from a letter needs a story variant in the profile before the epilogue is
        // started.
        if (way.book == kEpilogue) Profile().lastStoryVariantIdx = GameData::StoryVariant::EpilogueMainBossFightLost;
        StartRunBesidePlainRoom(way.book, way.book == kEpilogue ? 0 : 1);
        // Away from the start first, because the way by map leads to the initial room and would
        // otherwise lead nowhere new.
        GoTo(game, RoomsNextTo(*CurrentRoom()).at(0));
        for (size_t i = 0; i < way.steps.size(); ++i) {
            // Set directly before the last step: an earlier step has stored the run without this
            // gold, so 500 can come only from the record that the last one writes.
            if (i + 1 == way.steps.size()) SessionData::FindInstance()->goldenInk = 500;
            way.steps[i]();
            game.Frames(2);
        }
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(SessionData::FindInstance()->goldenInk, 500);
    }
}

TEST_F(StoredRunTest, OneOfTwoGoesOnAloneAlsoIfHeHadFallenAndHisFriendComesBackWithAllHeHad) {
    using Mode = TorvexMultiplayer::MultiplayerMode;
    for (const bool isOnline : {false, true}) {
        game.StartRun();
        // The first hero has to count as fallen, which the fixture's immortality would interfere
        // with.
        DeveloperTools::isPlayerImmortal = false;
        GameMaster::SetCoopActive(true, {}, false);
        TorvexMultiplayer::Get()->multiplayerMode = isOnline ? Mode::Public : Mode::Local;
        // Valid until ContinueRun; after that the session is looked up again.
        SessionData& run = *SessionData::FindInstance();
        // The two heroes get different values, so it can be told whose state goes to whom.
        run.players[1]->playerData.Health = 60;
        run.players[1]->teleportUsagesCounter = 7;
        run.goldenInk = 55;
        run.players[0]->playerData.Health = 0;
        run.CountAsDead(run.players[0]);
        Profile().Store(true, true);
        // A run on one device is offered to two again, while a run with a friend online is kept as
        // one for a single player.
        EXPECT_EQ(StoredRun::Look().isForTwo, !isOnline);

        ASSERT_TRUE(game.ContinueRun()); // by one: nobody has joined since the start
        game.Seconds(1);
        EXPECT_FALSE(TheHero().isDead);
        // The 60 are the survivor's: whoever goes on alone takes over his health and not the 0 of
        // the fallen one.
        EXPECT_EQ(TheHero().playerData.Health, 60);
        GameMaster::SetCoopActive(true, {}, false);
        // The friend who joins again gets his counter of 7 back, and the shared gold is neither
        // lost nor doubled.
        EXPECT_EQ(SessionData::FindInstance()->players[1]->teleportUsagesCounter, 7);
        EXPECT_EQ(SessionData::FindInstance()->goldenInk, 55);
        GameMaster::SetCoopActive(false, {}, false);
        // Once the second player has left, the stored run has to be one for a single player again.
        EXPECT_FALSE(StoredRun::Look().isForTwo);
    }

    GameMaster::SetCoopActive(true, {}, false);
    Profile().Store(true, false);
    GameplayTools::QuitGameAndGotoMenu(false, false);
    EXPECT_TRUE(StoredRun::Look().isForTwo) << "both go on with it tomorrow";
}

// Each case brings the run into a state, closes the program and sees whether it can be continued
// and whether the profile counts a win. The cases that win stand last, so that a win in the
// profile can't be taken for one of the earlier cases.
TEST_F(StoredRunTest, ClosingTheWindowKeepsTheRunUnlessTheHeroHasDiedOrWon) {
    const struct {
        const char* what;
        void (*happens)();
        bool goesOn, isWon;
    } cases[] = {{"he lives", [] {}, true, false},
                 {"he has died", [] { GameMaster::GoToGameOverScreen(TheHero()); }, false, false},
                 {"he reads how it ends", [] { SessionData::FindInstance()->isLastBossBeaten = true; }, false, true},
                 {"he celebrates", [] { UIRoot::Get()->endGameGameoverPanel->Object().SetActive(true); }, false, true}};
    for (const auto& each : cases) {
        game.StartRun();
        Roam(1);
        each.happens();
        // Quitting is a request; the frame after it lets the game act on it and store what it has
        // to.
        Engine::Quit();
        game.Frames(1);
        EXPECT_EQ(game.ContinueRun(), each.goesOn) << each.what;
        // A value below 0 means that no difficulty has been completed yet.
        EXPECT_EQ(Profile().highestDifficultyCompleted >= 0, each.isWon) << each.what;
    }
}

TEST_F(StoredRunTest, AWonRunThatNobodyGoesOnWithIsWonAllTheSame) {
    game.StartRun();
    SessionData::FindInstance()->isLastBossBeaten = true;
    Profile().Store(true, true);
    // The flag is cleared in memory so that the win can be known from the stored run alone.
    SessionData::FindInstance()->isLastBossBeaten = false; // the program is killed, and another one begins
    GameplayTools::QuitGameAndGotoMenu(false, false);
    // Giving up settles the stored run, and this is where the win has to reach the profile.
    GameplayTools::GiveUpStoredRun();
    EXPECT_GE(Profile().highestDifficultyCompleted, 0);
}

TEST_F(StoredRunTest, InkThatWasWonStaysWhenNobodyGoesOn) {
    game.StartRun();
    GameData::Challenge& race = Profile().challenges.at(0);
    // The reward is created but never picked up, so its ink isn't in the profile when the run is
    // stored.
    const Ref<ChallengeReward> reward =
        GameplayTools::GenerateChallengeReward(SessionData::FindInstance()->player, false, 0, &race);
    reward->ink = true;
    reward->inkReward = 7;
    const int before = Profile().ink();
    Profile().Store(true, true);
    GameplayTools::QuitGameAndGotoMenu(false, false);
    GameplayTools::GiveUpStoredRun();
    // Exactly the 7 of the reward: they must be neither lost with the run nor paid twice.
    EXPECT_EQ(Profile().ink(), before + 7);
}

TEST_F(StoredRunTest, WhoGoesAwayWhileItLoadsIsWaitedFor) {
    game.StartRun();
    QuickStart::NewRun(1);
    // A few frames begin the loading without finishing it, so that the focus is lost in the
    // middle.
    game.Frames(4);
    Engine::SetFocus(false);
    game.Seconds(0.5f);
    // The pause menu can't open while the page loads, so the loss of focus has to be remembered
    // until the game is ready.
    EXPECT_TRUE(game.Until([] { return UIRoot::Get()->PauseMenuPanel()->IsActiveAndEnabled(); }, 20));
    // The focus belongs to the engine, so it is given back for whatever runs next.
    Engine::SetFocus(true);
}

TEST_F(StoredRunTest, ItCanBeStoredWhileRoomsAreStillLoading) {
    game.StartRun();
    QuickStart::NewRun(1);
    game.Frames(4);
    // Guards the test itself: if the page were ready by now, storing wouldn't be tried during
    // loading.
    ASSERT_FALSE(TheWorld().isDoneLoading);
    Profile().Store(true, true);
    ASSERT_TRUE(game.ContinueRun());
    // Book and page are shown counting from one, so book 1 with its first page reads 2-1. The new
    // run must be the one that was stored, not the one before it.
    EXPECT_EQ(TheWorld().GetCurrentSessionProgress(), "2-1");
}

TEST_F(StoredRunTest, WhoIsBackInTheEpilogueGoesOnThere) {
    game.StartRun(0, kMainBossPage); // whose room has no way out once the boss is dead
    GameplayTools::RestartGameCutScene(kEpilogue, false);
    // Twice, since the first continuation must not replace the record by one that leads back to
    // the boss's page.
    for (int starts = 0; starts < 2; ++starts) {
        ASSERT_TRUE(game.ContinueRun());
        EXPECT_EQ(TheWorld().GetCurrentSessionProgress(), "4-1");
    }
    GoTo(game, RoomsNextTo(*CurrentRoom()).at(0));
    // No comic may be left waiting to begin, or the cutscene would start again after the next
    // change of rooms.
    EXPECT_EQ(SessionData::FindInstance()->comicToBegin, -1);
}

TEST_F(StoredRunTest, ChallengesAndTheirRewardsComeBack) {
    using enum GameData::ChallengeType;
    // Gives a pointer into the profile's own list, which is how challenges and rewards refer to
    // one another.
    const auto challenge = [](GameData::ChallengeType type) { return &Profile().challenges[Index(type)]; };
    game.StartRun();
    const auto contract = TheHero().Object().AddComponent<ContractKillChallengeComponent>();
    // Three kinds of state are set up here: a challenge under way, rewards that wait to be handed
    // over, and one that failed.
    contract->chosenChallenge = challenge(ContractKill);
    contract->actualTime = 42;
    const Ref<ChallengeReward> reward =
        GameplayTools::GenerateChallengeReward(TheHero(), true, 0, challenge(PageCombo));
    reward->ink = true;
    reward->inkReward = 50;
    // Added between the two rewards and without an object, which makes it the second of three
    // outcomes below.
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(challenge(SpeedChallenge), nullptr, 1, true);
    GameplayTools::GenerateChallengeRewardPackage(TheHero(), false, challenge(GeneralCombo));
    Profile().Store(true, true);
    constexpr auto kLocked = GameData::BlueprintStatus::isLocked,
                   kDelivered = GameData::BlueprintStatus::blueprintDelivered;
    constexpr size_t kBoss = Index(DamageSource::W01BossMain02);
    challenge(ComboChallenge)->isCompleted = true; // this and the next two are won since then
    Profile().heroStats.winCount[kBoss] = 1;
    const auto blueprint = std::ranges::find(Profile().blueprintsStatusList, kLocked,
                                             &GameData::BlueprintCollectionStatus::blueprintStatus);
    // The group is copied because the iterator isn't to be relied on after the run has been
    // loaded.
    const ItemGroup group = blueprint->itemGroup;
    blueprint->SetStatus(kDelivered);
    // Saves the later progress beside the older run. Continuing must bring back the run without
    // setting the profile back to the moment at which it was stored.
    Profile().StoreKeepingRun();

    ASSERT_TRUE(game.ContinueRun());
    EXPECT_TRUE(challenge(ComboChallenge)->isCompleted);
    EXPECT_EQ(Profile().heroStats.winCount[kBoss], 1);
    EXPECT_EQ(GameData::GetBlueprint(group)->blueprintStatus, kDelivered);
    const auto running = TheHero().GetComponent<ContractKillChallengeComponent>();
    // Compares pointers: the challenge must be linked to the profile's entry again, not to a copy
    // of it.
    EXPECT_EQ(running->chosenChallenge, challenge(ContractKill));
    EXPECT_NEAR(running->actualTime, 42, 0.5f);
    const auto& outcomes = SessionData::FindInstance()->activeChallengeRewards;
    // The order has to be kept as well: the reward for the page's combo, the failed challenge,
    // then the package.
    ASSERT_EQ(outcomes.size(), 3u);
    const ChallengeReward& carried = *outcomes[0].challengeReward->GetComponent<ChallengeReward>();
    EXPECT_TRUE(carried.legandaryReward && carried.ink && !carried.gold);
    EXPECT_EQ(carried.inkReward, 50);
    EXPECT_TRUE(outcomes[1].challengeFailed && !outcomes[1].challengeReward);
    EXPECT_TRUE(outcomes[2].challengeReward->GetComponent<Package>());
}

TEST_F(StoredRunTest, OneThatIsCutAlteredOrOfOtherContentIsRefusedWhole) {
    struct Case {
        // Points to the member of the profile that holds the part to be damaged, so one loop
        // serves all the parts.
        std::string GameData::*text;
        std::string_view what, with; // without `what`, the text is cut in half
    };
    // Builds a list of 501 entries to stand in for an empty one.
    std::string endless = "\"toForceGameplaySettingType\":[1";
    for (int more = 0; more < 500; ++more) endless += ",1";
    endless += ']';
    // The first four are cut in half. The others alter a single value: a width or a cell out of
    // range, an unknown room, a list that is one longer, a negative amount or the smallest 32-bit
    // number. In the hero's part, `2, 0)*` becomes `2e30, 0)*`, an enormous coordinate.
    const Case cases[] = {
        {&GameData::jsonSavedWorld},
        {&GameData::jsonSavedPlayer1},
        {&GameData::jsonSavedSession},
        {&GameData::jsonSavedGameData},
        {&GameData::jsonSavedWorld, "\"worldWidth\":6", "\"worldWidth\":600000"},
        {&GameData::jsonSavedWorld, "\"worldIndex\":0", "\"worldIndex\":9"},
        {&GameData::jsonSavedWorld, "\"gridPosition\":{\"x\":5", "\"gridPosition\":{\"x\":50"},
        {&GameData::jsonSavedWorld, "W01_Room_11_00", "W01_Room_11_77"},
        {&GameData::jsonSavedWorld, "\"x\":-16,", "\"x\":-15,"},
        {&GameData::jsonSavedWorld, "\"hasNPC\":0", "\"hasNPC\":999"},
        {&GameData::jsonSavedWorld, "\"enemiesStringsList\":[\"", "\"enemiesStringsList\":[\"999"},
        {&GameData::jsonSavedWorld, "\"isLeftTopLevel\":true", "\"isLeftTopLevel\":false"},
        {&GameData::jsonSavedWorld, "\"toForceGameplaySettingType\":[]", endless},
        {&GameData::jsonSavedSession, "\"statsValues\":[", "\"statsValues\":[0,"},
        {&GameData::jsonSavedGameData, "\"inkByMode\":[", "\"inkByMode\":[0,"},
        {&GameData::jsonSavedGameData, "\"inkByMode\":[", "\"inkByMode\":[-"},
        {&GameData::jsonSavedGameData, "\"winCount\":[0", "\"winCount\":[-2147483648"},
        {&GameData::jsonSavedPlayer1, ", 0)*", "e30, 0)*"},
        {&GameData::jsonSavedChallengesList, "\"inkPenaltyPercent\":0", "\"inkPenaltyPercent\":1000"},
        {&GameData::jsonSavedChallengesList, "\"actualTime\":", "\"actualTime\":-"},
    };
    game.StartRun();
    // A room with enemies and a running contract are needed, so that the texts to be replaced
    // occur in the record at all.
    GoToEnemies();
    const auto contract = TheHero().Object().AddComponent<ContractKillChallengeComponent>();
    contract->chosenChallenge = &Profile().challenges[Index(GameData::ChallengeType::ContractKill)];
    contract->actualTime = 42;
    ExpectedErrors errors{"The stored run is refused"};
    for (const Case& one : cases) {
        SCOPED_TRACE(one.with);
        Profile().Store(true, true);
        // The untouched record has to be accepted, or the refusal further down would prove nothing
        // about the damage.
        ASSERT_TRUE(Profile().AcceptStoredRun());
        std::string& text = Profile().*one.text;
        // An empty `what` is found at once, so this checks the cases that replace something.
        ASSERT_NE(text.find(one.what), text.npos);
        one.what.empty() ? text.resize(text.size() / 2) : CommonTools::ReplaceAll(text, one.what, one.with);
        // Makes the profile differ from the one in the stored run. If a refused run were taken
        // over in part, the comparison of the two texts would show it.
        Profile().ink() += 1000;
        const std::string profile = GameData::ToJson(Profile());
        EXPECT_FALSE(QuickStart::Continue());
        EXPECT_TRUE(GameData::canContinueLastGame) << "the version that it is from may still go on with it";
        EXPECT_EQ(GameData::ToJson(Profile()), profile);
    }
    // Pending writing is finished first, so that the notice read below stems from the damaged
    // record of the last case.
    StorageModule::Get().Finish();
    Profile().AcceptStoredRun();
    game.Frames(1);
    EXPECT_EQ(StorageModule::notice, "SaveFile.RunRefused");
}

TEST_F(StoredRunTest, OneWhoseSecretRoomWasDrawnAnewGoesOn) {
    game.StartRun(1);
    GoToEnemies();
    Vec2& size = TheWorld().secretLevel->description.size;
    // The record gets a size that the room's content doesn't have, as if the room had been redrawn
    // since. Afterwards the size must be that of the content.
    const Vec2 drawn = std::exchange(size, size * 2);
    Profile().StoreKeepingRun();
    Profile().Store(true, true);
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_EQ(TheWorld().secretLevel->description.size, drawn);
    EXPECT_TRUE(TheWorld().secretLevel->isSecretLevel);
}

// An older version stored shorter lists: it had one skill, achievement, blueprint, statistic, kind of enemy ... less.
TEST_F(StoredRunTest, OneOfAVersionThatKnewLessGoesOn) {
    // Removes the last entry of each list that isn't empty and goes down into objects, but not
    // into lists. A lambda can't name itself, so it is passed along, and its return type is
    // written out because the recursive call comes before one could be deduced.
    const auto forgetLast = [](const auto& self, Json& record) -> void {
        for (Json& value : record)
            if (value.is_array() && !value.empty())
                value.erase(value.size() - 1);
            else if (value.is_object())
                self(self, value);
    };
    game.StartRun();
    Roam(1);
    // Sits in the very entry that is removed from the record, so the 7 must survive in the
    // profile.
    Profile().heroStats.winCount.back() = 7;
    Profile().ink() = 469;
    const std::string before = DescribeRun();
    Profile().Store(true, true);
    for (std::string GameData::*text : {&GameData::jsonSavedGameData, &GameData::jsonSavedSession}) {
        Json record = Json::parse(Profile().*text);
        forgetLast(forgetLast, record);
        Profile().*text = record.dump();
    }
    // Writes the shortened texts to the file without replacing them by a new record of the running
    // game.
    Profile().StoreKeepingRun();
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_EQ(DescribeRun(), before);
    EXPECT_EQ(Profile().heroStats.winCount.back(), 7);
    EXPECT_EQ(Profile().ink(), 469);
    EXPECT_EQ(Profile().playerHeroLevel(), 0) << "its ink buys levels when it ends";
}

// The file is as the first version wrote it. Whatever breaks this test takes a run away from every player.
TEST_F(StoredRunTest, OneOfTheFirstVersionGoesOn) {
    const std::filesystem::path file = folders::Saves() + GameMaster::SaveDataPath;
    std::filesystem::create_directories(file.parent_path());
    // The stored file is expected beside the test program, which is found through the running
    // process, so the working directory doesn't matter.
    std::filesystem::copy_file(std::filesystem::read_symlink("/proc/self/exe").replace_filename("first_version.sav"),
                               file);
    // No run has been started in this test; everything that is checked below comes from the copied
    // file.
    ASSERT_TRUE(game.ContinueRun());
    EXPECT_EQ(TheWorld().GetCurrentSessionProgress(), "1-2");
    EXPECT_EQ(TheHero().playerData.Health, 37);
    EXPECT_EQ(SessionData::FindInstance()->goldenInk, 55);
    EXPECT_EQ(Profile().ink(), 469);
    EXPECT_EQ(Profile().GetPlayerParameter(GameData::PlayerParameterType::ReloadSpeed).value, 2);
}

TEST_F(StoredRunTest, ItWaitsForRoomsThatAreMissing) {
    game.StartRun();
    Profile().Store(true, true);
    game.Restart();
    ASSERT_TRUE(game.Until([] { return World::FindInstance() && UIRoot::Get(); }, 20));
    // The content is looked for in a folder that doesn't exist, while the saves stay where they
    // are.
    folders::Set("/missing", folders::Saves());
    ExpectedErrors errors{"/missing/", "The page can't be opened"};
    // Succeeds because the record itself is fine. The failure shows later, when the page is
    // opened, and leads back to the main menu.
    ASSERT_TRUE(QuickStart::Continue());
    ASSERT_TRUE(game.Until([] { return GameMaster::gm->GetGameState() == GameMaster::GameState::MainMenu; }));
    game.Seconds(1);
    // Missing rooms are no fault of the run, so it must still be on offer and go on as soon as
    // they are there.
    EXPECT_TRUE(GameData::canContinueLastGame);
    EXPECT_TRUE(game.ContinueRun());
}

TEST_F(StoredRunTest, SomeRoomsCannotBeLeftWithSaving) {
    struct Case {
        bool isBlocked;
        NPCType npc;
        DamageSource boss;
        bool isAllowed;
    };
    game.Start("W01_PracticeRoom_Flat");
    game.Frames(3);
    EXPECT_FALSE(GameData::CanSaveAndQuit()) << "it is on no page";
    game.StartRun();
    // A blocked room forbids leaving unless the person in it is the one of NinjaStartPage; a
    // sketch trap and a boss forbid it even when nothing is blocked.
    for (const Case& one : {Case{false, NPCType::None, DamageSource::NotSet, true},
                            Case{true, NPCType::None, DamageSource::NotSet, false},
                            Case{true, NPCType::NinjaStartPage, DamageSource::NotSet, true},
                            Case{false, NPCType::FateSketchTrap, DamageSource::NotSet, false},
                            Case{false, NPCType::None, DamageSource::BossSpider01, false}}) {
        Level& room = *CurrentRoom();
        // Sets all three fields in each pass, so nothing of the case before is left in the room.
        std::tie(room.hasBlockedEnterances, room.hasNPC, room.chosenBoss) = std::tie(one.isBlocked, one.npc, one.boss);
        EXPECT_EQ(GameData::CanSaveAndQuit(), one.isAllowed) << NameOf(one.npc) << ' ' << one.isBlocked;
    }
}

TEST_F(StoredRunTest, WhoeverHasBeatenTheAuthorHasWonAlsoIfTheProgramIsKilled) {
    game.StartRun(kEpilogue);
    World& world = TheWorld();
    world.LoadLevel(world.mrScrivoLevel);
    game.Seconds(2);
    // Kills the author's body directly, since the outcome of the fight matters here and not its
    // course.
    game.The<MrScrivo_MainBossStateMachine>()->Body()->Kill({}, TheHero());
    game.Frames(3);
    // The test doesn't store anything itself: the run that goes on is one that the game has stored
    // on its own.
    ASSERT_TRUE(game.ContinueRun());
    // The win is counted at the end of what follows the fight, so Submit is pressed again and
    // again until the profile has it.
    EXPECT_TRUE(game.Until(
        [&] {
            game.Press("Submit");
            game.Seconds(0.2f);
            return Profile().highestDifficultyCompleted >= 0;
        },
        60));
}
