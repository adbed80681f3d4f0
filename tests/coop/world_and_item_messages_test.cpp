/*
 * Tests how messages between a host and a client about rooms, travel, rewards, enemies, traps and
 * item windows take effect in one simulated run. A test arranges the game, lets one device send
 * through HostTells or ClientTells, and checks the result with the other device in use. Because
 * the state is shared, whatever the sender changes itself has to be undone before the receiver's
 * doing can be seen. Where refusals are tested, they come before the case that succeeds, since a
 * success leaves its mark on the game. Some tests step a single device by hand instead, to look
 * between the arrival of a message and its effect.
 */
#include "combat/damageable_object_enemy.h"
#include "common/object_pool.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/messages/session_messages.h"
#include "coop/messages/world_messages.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/time.h"
#include "expected_errors.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hazards/sketch_level_trap.h"
#include "hero/powers/granades.h"
#include "npc_windows.h"
#include "npcs/window_actions.h"
#include "progression/challenge_reward.h"
#include "progression/combo_challenge_wave_system.h"
#include "progression/gameplay_tools.h"
#include "progression/story_exit.h"
#include "run_tools.h"
#include "two_devices.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world_map.h"

namespace {
// Both devices share one game. What a message changes in it is therefore the receiver's doing.
class WorldAndItemMessagesTest : public testing::Test {
protected:
    GameBench game;
    // Optional, so that the devices can join after the run has started, leave before the game is
    // destroyed, and be taken away in the middle of a test.
    std::optional<HostedGame> devices;

    void SetUp() override {
        game.StartRun();
        game.Seconds(0.5f);
        devices.emplace();
    }
    void TearDown() override { devices.reset(); }
    // The game goes on as the receiver's.
    void Tell(Device& from, const std::function<void()>& send) {
        // The sender has to be in use before send runs, as the Send functions take no device.
        // Three frames then carry a short message across; a long one needs more, which the caller
        // must add inside send.
        from.Use();
        send();
        devices->Frames(3);
        (&from == &devices->host ? devices->client : devices->host).Use();
    }
    void HostTells(const std::function<void()>& send) { Tell(devices->host, send); }
    void ClientTells(const std::function<void()>& send) { Tell(devices->client, send); }

    static World& Page() { return RunTools::TheWorld(); }
    // Puts the item level with the hero and the given distance to his right: 0 is on top of him,
    // while 12 keeps a second item well apart from the first.
    Ref<InteractableItem> Put(const char* name, float right) {
        const Vec2 place = Vec2(SessionData::FindInstance()->player->Position()) + Vec2(right, 0);
        return game.Put<InteractableItem>(name, place);
    }
};

TEST_F(WorldAndItemMessagesTest, OnlyTheHostMakesThePageWaitForRewards) {
    // The client has to try first. Once the host has set the shared flag, a refused message could
    // no longer be told from an accepted one.
    ClientTells(NextWorldWaitingForRewardsMessage::Send);
    EXPECT_FALSE(Page().waitingForRewardsCollection);
    HostTells(NextWorldWaitingForRewardsMessage::Send);
    EXPECT_TRUE(Page().waitingForRewardsCollection);
}

TEST_F(WorldAndItemMessagesTest, TheClientFollowsIntoTheStoryRoomAndBackAlsoDuringAnotherFade) {
    const World::Room before = Page().currentLevel;
    HostTells(ToggleStoryLevelMessage::Send);
    ASSERT_TRUE(game.Until([] { return CurrentRoom()->isStoryLevel; }, 3));
    HostTells(ToggleStoryLevelMessage::Send); // the first fade still shows
    // Comparing with the remembered room also proves that the way back leads to where they came
    // from, not merely out of the story room.
    EXPECT_TRUE(game.Until([&] { return CurrentRoom() == before; }, 5));
}

TEST_F(WorldAndItemMessagesTest, AClientAsksToLeaveTheStoryRoomAndTheHostGoes) {
    // Called directly and not sent, so both devices are in the story room from the start and only
    // the way out is under test.
    Page().ToggleStoryLevel();
    devices->client.Use();
    game.Seconds(1.5f);
    SessionData::FindInstance()->player->SetPosition(FindFirstIn<StoryExit>(Scenes::Active())->Position());
    game.Seconds(0.5f);
    // The result is dropped on purpose: what gathered during the walk to the exit shall not mix
    // with what the key press causes.
    devices->host.Take();
    game.Press("Use2");
    game.Seconds(1);
    // A whole second after the press the room is still the same, so the client doesn't leave by
    // its own decision.
    EXPECT_TRUE(CurrentRoom()->isStoryLevel);

    SessionData::FindInstance()->player->isLocalPlayer = false; // to the host
    // The order matters: the client's frame comes first, so that its request is there when the
    // host has its turn. The room changes only some time later, hence the wait.
    devices->client.Frame();
    devices->host.Frame();
    EXPECT_TRUE(game.Until([] { return !CurrentRoom()->isStoryLevel; }, 3));
}

TEST_F(WorldAndItemMessagesTest, AClientFollowsIntoARoomThatItStillLoadsAndReadsOnThere) {
    const World::Room start = Page().currentLevel, next = RunTools::RoomsNextTo(*start).at(0);
    const Ref<LevelEntrance> way = RunTools::EntranceTo(next);
    // Makes the next room look unloaded while its scene stays alive in the local variable, to be
    // put back below. With canStartLoading off, the page doesn't load the room by itself in the
    // meantime.
    const Ref<Scene> scene = std::exchange(next->loadedScene, nullptr);
    Page().canStartLoading = false;
    devices->ownHub->SetEnabled(false); // it would read what the client holds back
    HostTells([&] {
        devices->host.hub->ForceSendEntranceEnteredInASeparatePacket(*way);
        NextWorldWaitingForRewardsMessage::Send(); // about the next room, as everything from now on
    });
    game.Frames(5);
    // Even with a frame of its own the client must neither enter the room nor read on. Setting the
    // flag now would apply it to the old room.
    devices->client.Frame();
    EXPECT_EQ(CurrentRoom(), start);
    EXPECT_FALSE(Page().waitingForRewardsCollection);

    // With the scene back, one frame of the game is enough to enter. The message held back is only
    // read in the client's next frame, which is why the flag is checked after that.
    next->loadedScene = scene;
    game.Frames(1);
    EXPECT_EQ(CurrentRoom(), next);
    devices->client.Frame();
    EXPECT_TRUE(Page().waitingForRewardsCollection);
}

TEST_F(WorldAndItemMessagesTest, TheRestOfAPacketWaitsForTheStoryRoom) {
    devices->ownHub->SetEnabled(false);
    // Both messages are sent together, unlike an entrance, which gets a packet of its own. The
    // reader therefore has to stop in the middle of the packet and keep the remainder until the
    // story room is there.
    HostTells([] {
        ToggleStoryLevelMessage::Send();
        NextWorldWaitingForRewardsMessage::Send();
    });
    EXPECT_FALSE(Page().waitingForRewardsCollection);
    ASSERT_TRUE(game.Until([] { return CurrentRoom()->isStoryLevel; }, 3));
    devices->client.Frame();
    EXPECT_TRUE(Page().waitingForRewardsCollection);
}

TEST_F(WorldAndItemMessagesTest, AClientTravelsWhenTheHostAgrees) {
    const World::Room start = Page().currentLevel, next = RunTools::RoomsNextTo(*start).at(0);
    const Vec2 arrival = RunTools::EntranceTo(next)->Position();
    devices.reset(); // the client would go through the same opening again, and back
    // The journey has to start in the other room, for its goal is the entrance back in the start
    // room.
    RunTools::GoTo(game, next);
    devices.emplace();
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    // Shut entrances with a charge and open ones without a charge both leave the hero in next.
    // Only open entrances with one charge bring him to start. That case has to be last, because
    // every round expects to begin in next.
    for (const auto& [isShut, charges] : {std::pair{true, 1}, {false, 0}, {false, 1}}) {
        next->hasBlockedEnterances = isShut;
        hero->teleportUsagesCounter = charges;
        devices->client.Use();
        WorldMap::TravelTo(arrival, start);
        // Still in next right after the call: for a client, TravelTo only asks. The move comes
        // with the two frames below, the client's to send and the host's to answer.
        EXPECT_EQ(CurrentRoom(), next);
        devices->client.Frame();
        devices->host.Frame();
        EXPECT_EQ(CurrentRoom(), isShut || charges == 0 ? next : start);
    }
}

TEST_F(WorldAndItemMessagesTest, AClientLeavesTheRewardsAtThePagesEndToTheHost) {
    GameData::Challenge& challenge = GameData::FindInstance()->challenges.at(0);
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    HostTells(NextWorldWaitingForRewardsMessage::Send);
    // HostTells has left the client in use, so the package is made and the five frames pass on the
    // client's side. There it must neither open a window nor go on to the next world.
    GameplayTools::GenerateChallengeRewardPackage(hero, false, &challenge);
    game.Frames(5);
    EXPECT_FALSE(InteractableItemUI::Shown());
    EXPECT_FALSE(Page().goingToNextWorld);
}

// After a hiccup of the line, the choice for one reward and the opening of the next come in the same frame.
TEST_F(WorldAndItemMessagesTest, TheNextRewardOpensAlsoWhenTheLastHasOnlyJustBeenTaken) {
    const Ref<PlatformerCharacter2D> hostsHero = SessionData::FindInstance()->player;
    // Seen from the client, which receives everything here, the hero belongs to the other device.
    hostsHero->isLocalPlayer = false;
    const auto win = [&] {
        GameData::Challenge& challenge = GameData::FindInstance()->challenges.at(2);
        return GameplayTools::GenerateChallengeReward(hostsHero, false, 100, &challenge);
    };
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(&GameData::FindInstance()->challenges.at(3),
                                                                     nullptr, 0, true); // one that was lost
    // The declarators are evaluated from left to right, so first is won before second. The checks
    // below depend on that order.
    const Ref<ChallengeReward> first = win(), second = win();
    const ChallengeRewardUI& window = *UIRoot::Get()->challengeRewardUi;
    // The same message serves for both rewards and carries the amounts of the first each time. It
    // can mean the second only because the first has been taken by then.
    const auto open = [&] { RewardOpenMessage::Send(0, 0, first->Amounts()); };
    HostTells(open);
    EXPECT_EQ(window.challengeReward, first);
    // Sent in one go, so the choice has to take effect before the opening is read. Otherwise the
    // window would still be showing first.
    HostTells([&] {
        InteractableItemUIActionMessage::Send(kGoldAction, "");
        open();
    });
    EXPECT_TRUE(first->isTaken);
    EXPECT_EQ(window.challengeReward, second);
}

TEST_F(WorldAndItemMessagesTest, AnArenaThatIsNotOnYetGetsTheHostsEnemiesUnlessTheListsAreWrong) {
    const Ref<SceneObject> place = SceneObject::Make("Arena");
    // Switched off before the components are added, so that the arena gets its enemies while it
    // isn't active yet.
    place->SetActive(false);
    const auto arena = place->AddComponent<ComboChallengeWaveSystem>();
    const auto point = place->AddComponent<WaveSystemSpawnPoint>();
    arena->waveSystemSpawnPointsList = {point};
    // Two enemies with one point don't match in length, and 9000 of each are too many, so both
    // leave the queue empty. Two of each fill it with two. The queue isn't cleared between rounds,
    // so the valid lists come last.
    for (const auto& [enemies, points, queued] : {std::tuple{2u, 1u, 0u}, {9000u, 9000u, 0u}, {2u, 2u, 2u}}) {
        HostTells([&] {
            // The parentheses matter: they ask for that many copies of one value, where braces
            // would make a list of the two numbers. Every enemy is meant for point 0, the only one
            // in the arena.
            PreInstantiateEnemiesWavePointMessage::Send(std::vector(enemies, int(DamageSource::Spider)),
                                                        std::vector(points, 0), std::vector(enemies, -1), {});
            devices->Frames(80); // a long message leaves in pieces
        });
        EXPECT_EQ(point->queuedEnemies.size(), queued);
    }
    HostTells([&] { // that the next attempt begins, to a client who came after the first
        place->SetActive(true);
        place->SetActive(false);
        // Sender and receiver share this point. Emptying it here proves that the two enemies found
        // afterwards came with the message and aren't left from the last round.
        point->queuedEnemies.clear();
    });
    EXPECT_EQ(point->queuedEnemies.size(), 2u);
}

// A moving platform or saw may stand in the way on one of the devices.
TEST_F(WorldAndItemMessagesTest, AClientsTrapStandsAndEndsWhereTheHostHasItAlsoWhereItFindsNoRoom) {
    const Vec2 place = SessionData::FindInstance()->player->Position(), inRock = place - Vec2(0, 100);
    // The only place the client knows by itself, 2 above the hero. The host will name two others,
    // so a trap that kept its own choice would be noticed.
    CurrentRoom()->sketchTrapSpawnPointsPositions = {place + Vec2(0, 2)};
    devices->client.Use();
    const auto trap = game.Put<SketchLevelTrap>("W01_SketchLevelTrap", place);
    game.Frames(2);
    // The second place lies 100 below the hero, where the client would find no room. It must be
    // taken over exactly all the same.
    const std::vector<Vec2> places{place + Vec2(4, 2), inRock};
    constexpr int kID = SyncedObject::kFirstHostID + 7;
    // One enemy, for the point with index 1, under the ID kID. It therefore has to be queued at
    // the second place, the one in the rock, while the first point still gets its position.
    HostTells([&] { PreInstantiateEnemiesWavePointMessage::Send({int(DamageSource::Spider)}, {1}, {kID}, places); });
    ASSERT_EQ(trap->waveSystemSpawnPoints.size(), 2u);
    for (size_t i = 0; i < places.size(); ++i) EXPECT_EQ(Vec2(trap->waveSystemSpawnPoints[i]->Position()), places[i]);
    ASSERT_EQ(trap->waveSystemSpawnPoints[1]->queuedEnemies.size(), 1u);
    // The enemy must be known by the host's ID and hang below its point, so that it stands where
    // the point stands.
    EXPECT_TRUE(
        TorvexMultiplayer::GetSyncedObjectFromID(kID)->Object().IsBelow(trap->waveSystemSpawnPoints[1]->Object()));

    // The package starts at the hero, 4 to the left of and 2 below the place in the end message,
    // so finding it at places[0] shows that the message moved it.
    trap->challengePackage = Put("WingedBlueprint", 0);
    trap->Object().SetActive(true);
    HostTells([&] { SketchTrapEndMessage::Send(places[0]); });
    EXPECT_EQ(Vec2(trap->challengePackage->Position()), places[0]);
}

TEST_F(WorldAndItemMessagesTest, OnlyABoxCanBeATrapAndOnlyOfAFewSkulls) {
    const Ref<InteractableItem> box = Put("Package", 0), shop = Put("PackageShop", 12);
    box->isSkullTrap = false;
    box->player = SessionData::FindInstance()->player;
    // The shop is refused even with a valid count of 2, and the box with -1 or 100. Only the box
    // with 2 springs. Nothing resets isSkullTrap between rounds, so this case has to be the last.
    for (const auto& [item, skulls, springs] :
         {std::tuple{shop, 2, false}, {box, -1, false}, {box, 100, false}, {box, 2, true}}) {
        HostTells([&] { EnableSkullTrapMessage::Send(0, *item, skulls); });
        EXPECT_EQ(item->isSkullTrap, springs) << item->Name() << skulls;
    }
}

TEST_F(WorldAndItemMessagesTest, TheClientsSkullsComeWhereTheHostHasThem) {
    const Ref<InteractableItem> box = Put("Package", 0);
    game.Frames(2);
    const int kind = Templates::Find("W00_Package_Skull")->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    const std::array<Vec2, 2> places{Vec2(box->Position()) + Vec2(3, 3), Vec2(box->Position()) + Vec2(-4, 2)};
    // The host's IDs and places wait in the room before the trap springs, and the skulls have to
    // pick theirs from this list. The places are 7 apart in x, so the IDs differ even after the
    // cut to int.
    for (const Vec2 place : places)
        CurrentRoom()->objectIDsPendingAssignment.push_back({SyncedObject::kFirstHostID + int(place.x), place, kind});
    HostTells([&] { EnableSkullTrapMessage::Send(0, *box, 2); });
    const auto& skulls = box->GetComponent<SketchTrapObjectSpawner>()->sketchSpawnedGameObjects;
    ASSERT_EQ(skulls.size(), places.size());
    // Compared index by index: the skulls must take the waiting places in the order of the list,
    // not just cover them all.
    for (size_t i = 0; i < places.size(); ++i) EXPECT_EQ(Vec2(skulls[i]->Position()), places[i]);
}

TEST_F(WorldAndItemMessagesTest, OfTwoBoxesSideBySideTheNearerOneIsMeant) {
    // Only 3 apart, so that both boxes come into question for one message and the distance has to
    // decide.
    const std::array boxes{Put("Package", 0), Put("Package", 3)};
    game.Frames(2);
    for (const Ref<InteractableItem>& meant : boxes) {
        // The flag is on only while the message is written, as the receiver looks at the same
        // boxes. Left on, it would pass for the receiver's work.
        HostTells([&] {
            meant->isSkullTrap = true;
            InteractableItemTrapStatusMessage::Send(*meant);
            meant->isSkullTrap = false;
        });
        // Reads the flag and clears it at once, so the second round starts with both boxes off.
        // The box that wasn't meant has to be off as well.
        for (const Ref<InteractableItem>& box : boxes) EXPECT_EQ(std::exchange(box->isSkullTrap, false), box == meant);
    }
}

TEST_F(WorldAndItemMessagesTest, OfTwoRewardsOfAHeroTheHostsOneOpens) {
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
    // Both packages belong to the same hero and differ in the NPC type, so the hero alone doesn't
    // tell the client which one to open.
    const Ref<Package> meant = GameplayTools::CreateRewardPackage(hero, false, NPCType::Doc);
    GameplayTools::CreateRewardPackage(hero, false, NPCType::Vlad);
    game.Frames(2);
    HostTells([&] { InteractableItemUsedMessage::Send(0, *meant); });
    ASSERT_TRUE(InteractableItemUI::Shown());
    EXPECT_EQ(InteractableItemUI::Shown()->displayedInteractableItem, meant);
}

TEST_F(WorldAndItemMessagesTest, WhatAHeroFindsBesideABoxIsTheHostsWord) {
    const Ref<InteractableItem> box = Put("Package", 1);
    box->player = SessionData::FindInstance()->players.at(0);
    box->OpenPackage();
    int& grenades = box->player->GetComponent<Granades>()->availableUsages;
    grenades = 1;
    // The same message from either side. From the client it leaves the count at 1, from the host
    // it raises it to 2, so only the sender makes the difference.
    const auto send = [] { InteractableItemUIActionMessage::Send(kBonusAction, "30"); };
    ClientTells(send);
    EXPECT_EQ(grenades, 1);
    HostTells(send);
    EXPECT_EQ(grenades, 2);
}

TEST_F(WorldAndItemMessagesTest, TheHostOpensABoxOnlyForTheClientsOwnHeroAndOnlyOnceItIsFilled) {
    GameMaster::SetCoopActive(true, {}, true);
    SessionData::FindInstance()->players.at(1)->isLocalPlayer = false;
    const Ref<InteractableItem> box = Put("Package", 0);
    // Goes around Tell and gives the request straight to the host's hub. No frame passes on the
    // way, which the first check needs: a frame would already let the new box be filled.
    const auto opensFor = [&](int hero) {
        devices->client.Use();
        InteractableItemUsedMessage::Send(hero, *box);
        const std::string request = devices->client.Take();
        devices->host.Use();
        devices->host.hub->processPacket(request, 2);
        return bool(InteractableItemUI::Shown());
    };
    EXPECT_FALSE(opensFor(1)); // it has come in this very frame
    game.Frames(2);
    // With both traps off, nothing but the hero's number and his state can decide about the
    // opening from here on.
    box->isSkullTrap = box->isMonsterTrap = false;
    EXPECT_FALSE(opensFor(0));
    SessionData::FindInstance()->SetCoopPlayerTemporarilyActive(1, false); // while the host's hero is in a challenge
    EXPECT_FALSE(opensFor(1));
    SessionData::FindInstance()->SetCoopPlayerTemporarilyActive(1, true);
    EXPECT_TRUE(opensFor(1));
}

// The host's boss may have left his box while the client's still falls.
TEST_F(WorldAndItemMessagesTest, ABoxThatIsStillHiddenOnTheClientOpensWhenItAppears) {
    const Ref<InteractableItem> box = Put("Package", 0);
    game.Frames(2);
    box->Object().SetActive(false);
    HostTells([&] { InteractableItemUsedMessage::Send(0, *box); });
    EXPECT_FALSE(InteractableItemUI::Shown());
    box->Object().SetActive(true);
    // Appearing isn't enough by itself. The client has kept the request and tries it again in its
    // own frame.
    devices->client.Frame();
    EXPECT_TRUE(InteractableItemUI::Shown());
}

TEST_F(WorldAndItemMessagesTest, TheHostGoesOnWhenWhatHeOpensNeverAppearsOnTheClient) {
    const ExpectedErrors errors{"couldn't follow its host"};
    const Ref<InteractableItem> box = Put("Package", 0);
    game.Frames(2);
    box->Object().SetActive(false);
    HostTells([&] { InteractableItemUsedMessage::Send(0, *box); });
    // The box stays hidden throughout. The client is given eleven seconds with a frame of its own
    // in each, after which it must have given up, reported the error expected above, and answered
    // with the close action.
    for (int second = 0; second < 11; ++second) {
        game.Seconds(1);
        devices->client.Frame();
    }
    EXPECT_EQ(devices->client.The<InteractableItemUIActionMessage>().actionIndex, kCloseAction);
}

TEST_F(WorldAndItemMessagesTest, AWindowThatIsStillClosingMakesWayForWhatTheHostOpensNext) {
    const Ref<InteractableItem> doctor = Put("PackageDoctor", 0), shop = Put("PackageShop", 12);
    game.Frames(2);
    doctor->OpenPackage();
    // Only begins the closing, so the doctor's window is still there when the host's message about
    // the shop arrives.
    doctor->ui->ExitUI();
    devices->host.Take();
    HostTells([&] { InteractableItemUsedMessage::Send(0, *shop); });
    // The old window has to be gone as soon as the message is handled, not when its closing would
    // have ended.
    EXPECT_FALSE(doctor->ui->Object().IsActive());
    game.Seconds(1);
    EXPECT_EQ(InteractableItemUI::Shown(), shop->ui);
    // Time must still stand: the end of the first window must not undo the pause that belongs to
    // the second.
    EXPECT_EQ(Time::Scale(), 0);
}

// A friend may have opened his hero's stats at the same moment, for which the host would wait.
TEST_F(WorldAndItemMessagesTest, WhatTheHostOpensTakesThePlaceOfAnyScreenOfTheMenu) {
    const Ref<InteractableItem> box = Put("Package", 0);
    game.Frames(2);
    game.Press("Hero Stats");
    game.Frames(2);
    // Kept from before the message, because the check afterwards is about this same screen.
    const Ref<SceneObject> stats = Menu().ScreenOf(MainMenu::Panel::Stats);
    ASSERT_TRUE(stats->IsActive());
    EXPECT_TRUE(devices->host.The<GamePauseMessage>().pauseActive);
    HostTells([&] { InteractableItemUsedMessage::Send(0, *box); });
    game.Seconds(1);
    // Both have to be off. A menu left active without its screen would still stand in the way of
    // the box's window.
    EXPECT_FALSE(stats->IsActive() || Menu().Object().IsActive());
    EXPECT_EQ(InteractableItemUI::Shown(), box->ui);
    EXPECT_EQ(Time::Scale(), 0);
}

// The host must not wait behind the friend's window for ever.
TEST_F(WorldAndItemMessagesTest, AFriendClosesWhatTheHostOpensForHimAndHeDoesNotHave) {
    const ExpectedErrors errors{"InteractableItem not found"};
    HostTells([&] {
        const Ref<InteractableItem> box = Put("Package", 0);
        InteractableItemUsedMessage::Send(0, *box);
        // Destroyed before send returns, and so before a frame can deliver the message. The
        // receiver then looks for an item that is no longer there.
        DestroyNow(box->Object());
    });
    EXPECT_EQ(devices->host.The<InteractableItemUIActionMessage>().actionIndex, kCloseAction);
}

// The friend's press opens the doors on the host, and then comes his request. The second answer would find him gone.
TEST_F(WorldAndItemMessagesTest, AFriendGoesThroughTheLastDoorsOnce) {
    const Ref<InteractableItem> doors = Put("EpilogueDoors", 0);
    game.Frames(2);
    doors->OpenPackage();
    // Take also empties what it returns. The second check therefore sees only what the second
    // opening adds, which must be nothing.
    EXPECT_NE(devices->host.Take(), "");
    doors->OpenPackage();
    EXPECT_EQ(devices->host.Take(), "");
}

// The pause only begins with the next frame.
TEST_F(WorldAndItemMessagesTest, ABoxStaysWithTheHeroWhoOpenedItWhenTheOtherPressesInTheSameFrame) {
    GameMaster::SetCoopActive(true, {}, true);
    const Ref<PlatformerCharacter2D> second = SessionData::FindInstance()->players.at(1);
    const Ref<InteractableItem> box = Put("Package", 0);
    ASSERT_TRUE(game.Until([&] { return box->showGUI; }, 1));
    box->isSkullTrap = box->isMonsterTrap = false;
    box->isGoingToBeDestroyed = true; // locked for this frame
    game.Press("Use2");
    game.Frames(1);
    // From here to the check no frame passes. The second hero opens the box, and Update, called by
    // hand, meets the first hero's press after that. It must not hand the box over to him.
    box->isGoingToBeDestroyed = false;
    box->player = second;
    box->OpenPackage();
    box->Update();
    EXPECT_EQ(box->player, second);
}

TEST_F(WorldAndItemMessagesTest, AnEnemyWhomTheClientKillsAsTheHeroesLeaveIsGoneWhenTheyComeBack) {
    const Ref<DamageableObjectEnemy> enemy =
        game.Put<DamageableObjectEnemy>("W01_Skeleton_01", Vec2(SessionData::FindInstance()->player->Position()));
    game.Frames(1);
    TorvexMultiplayer::UpdateSyncedObject(*enemy, 70000);
    const World::Room room = Page().currentLevel;
    // Entered by hand, as the enemy was put into the game directly. The list keeps him for the
    // room while the heroes are away, so the kill has to reach him there.
    room->enemiesOnLevel.push_back(enemy);
    RunTools::GoTo(game, RunTools::RoomsNextTo(*room).at(0));
    ClientTells([&] { EnemyKilledMessage::Send(*enemy, {}, *SessionData::FindInstance()->player, {}); });
    // The reference turns false once its object is destroyed. The list must let go of him too, or
    // the room would bring him back on return.
    EXPECT_FALSE(enemy);
    EXPECT_TRUE(room->enemiesOnLevel.empty());
}

TEST_F(WorldAndItemMessagesTest, AnEliteWhomTheHeroesLeftBehindIsAsToughForTheClientWhenTheyComeBack) {
    // Not const, because restoring may put another object in its place. After each message the
    // wasp is looked up again by its ID.
    Ref<DamageableObjectEnemy> wasp =
        game.Put<DamageableObjectEnemy>("W01_Wasp_01", Vec2(SessionData::FindInstance()->player->Position()));
    TorvexMultiplayer::UpdateSyncedObject(*wasp, 70000);
    std::vector<int> health;
    // The first round makes the wasp elite as it was placed, the second after it has been
    // restored. Equal health shows that the bonus is neither lost nor added twice.
    for (const bool isBack : {false, true}) {
        if (isBack) Page().RestoreMovingEnemyInOriginalState(wasp);
        game.Frames(1);
        HostTells([] { MakeEliteMessage::Send(70000); });
        wasp = As<DamageableObjectEnemy>(TorvexMultiplayer::GetSyncedObjectFromID(70000).Get());
        ASSERT_TRUE(wasp && wasp->isElite);
        health.push_back(wasp->Health);
    }
    EXPECT_EQ(health[1], health[0]);
}

TEST_F(WorldAndItemMessagesTest, DropsThatNeverFadeWaitOnTheHostsDeviceOnlyWhichTellsTheClientAgain) {
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->player;
    hero.inventory->modifiers.at(Index(Modifier::DevilPernamentInk)) = 1;
    const World::Room room = Page().currentLevel;
    for (Device* device : {&devices->host, &devices->client}) {
        device->Use();
        // High above the hero, so that he can't touch the drop and use it up. If it is gone after
        // the way out and back, the change of rooms took it.
        const Vec2 outOfReach = hero.Position() + Vec3(0, 40);
        const auto drop = ObjectPool::Get()->GetFromPoolRepositioned(Templates::Find("InkDrop"), outOfReach);
        RunTools::GoTo(game, RunTools::RoomsNextTo(*room).at(0));
        RunTools::GoTo(game, room);
        EXPECT_EQ(drop->IsActive(), device == &devices->host);
    }
}

TEST_F(WorldAndItemMessagesTest, TheClientMayGoOnFromTheAuthorsWindowThatTheHostOpened) {
    PutBesideHero(game, *std::ranges::find(kNpcWindows, std::string_view("Author"), &NpcWindow::name));
    ASSERT_TRUE(PressUse(game));
    devices->host.Take();
    // Unlike the bonus beside a box, this choice counts when it comes from the client, although
    // the window was opened on the other side.
    ClientTells([&] { InteractableItemUIActionMessage::Send(kStoryRoomAction, ""); });
    EXPECT_TRUE(game.Until([] { return CurrentRoom()->isStoryLevel; }, 3));
}
}
