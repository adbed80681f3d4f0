/*
 * Checks how two devices in one fight come to agree on ids, places, health, spider states and
 * buttons. Both run on the same objects, so a test often writes a packet as the host (FromHost),
 * puts the game back to what the client would have, and gives the packet to the client's hub
 * (ToClient). Use() picks the device whose messages are written or read, and has to come before
 * them. Other tests run whole frames of a device, so that its hub decides what is sent.
 */
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/session_messages.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/spiders/spider_state_machine.h"
#include "hero/platformer_2d_user_control.h"
#include "online_fight_test.h"
#include "world/persistent_object.h"

namespace {
// Both devices share one game. What the host has sent is therefore undone before the client reads it.
struct IdsAndPositionsTest : OnlineFightTest {
    void SetUp() override {
        OnlineFightTest::SetUp();
        hero->playerInfo = {"Ann", 1};
        other->playerInfo = {"Ben", 2};
        two->Frames(3);
        two->host.Use();
    }

    Ref<DamageableObjectEnemy> PutListed(float ahead, std::string_view kind = "W01_Skeleton_01") {
        two->host.Use();
        const Ref<DamageableObjectEnemy> enemy = PutAhead(kind, ahead);
        TorvexMultiplayer::UpdateSyncedObject(*enemy, enemy->objectID);
        CurrentRoom()->enemiesOnLevel.push_back(enemy);
        return enemy;
    }
    // Makes the object a stranger to the client and returns the id it had. The map entry goes
    // first, because it is found by the id that the exchange then overwrites with -1; the other
    // way round the old id would still lead to the object.
    static int Unbind(SyncedObject& object) {
        CurrentRoom()->syncedObjectsByID.erase(object.objectID);
        return std::exchange(object.objectID, -1);
    }
    // The first Take throws away what was waiting, so the result holds just what send wrote, and
    // is empty if that was nothing. The host stays current afterwards.
    std::string FromHost(const std::function<void()>& send) {
        two->host.Use();
        two->host.Take();
        send();
        return two->host.Take();
    }
    // Hands the packet over at once, past the network and without a frame. What the client puts
    // off, such as word of an object it doesn't know yet, is done in its later frames.
    void ToClient(const std::string& packet) {
        two->client.Use();
        two->client.hub->processPacket(packet, 1);
    }
};

TEST_F(IdsAndPositionsTest, TheClientBindsWhateverTheRoomHoldsAlsoWhenTheIdsComeDuringAPageTurn) {
    for (const bool isTurning : {false, true}) {
        const auto hidden = PutListed(-8), seen = PutAhead("JungleUrn", 8);
        hidden->Object().SetActive(false);
        // The ids go out in this frame, so it has to come before Unbind. One object is inactive
        // and the other isn't put into the list of enemies; the client must find both.
        two->host.Frame();
        const int hiddenID = Unbind(*hidden), seenID = Unbind(*seen);
        World::FindInstance()->goingToNextWorld = isTurning;
        // During a page turn this frame must bind nothing, but must not lose the ids either: seen
        // stays at -1 here and the next frame, with the flag down, binds both.
        two->client.Frame();
        EXPECT_EQ(seen->objectID, isTurning ? -1 : seenID);
        World::FindInstance()->goingToNextWorld = false;
        two->client.Frame();
        EXPECT_EQ(hidden->objectID, hiddenID);
        EXPECT_EQ(TorvexMultiplayer::GetSyncedObjectFromID(seenID), seen);
    }
}

TEST_F(IdsAndPositionsTest, AnIdThatComesTwiceOrIsOutOfRangeBindsNothing) {
    const auto enemy = PutListed(8), twin = PutListed(9);
    const auto announce = [&] { AssignObjectIDMessage::Send(*enemy); };
    const std::string good = FromHost(announce);
    const int id = Unbind(*enemy);
    Unbind(*twin);
    enemy->objectID = 7;
    const std::string bad = FromHost(announce);
    enemy->objectID = -1;
    // The first good packet gives the enemy its id. When the second comes, the twin, of the same
    // kind and one unit further on, is still free; if the repeat weren't dropped, the twin could
    // get the same id.
    for (const std::string& packet : {bad, good, good}) ToClient(packet);
    EXPECT_EQ(enemy->objectID, id);
    EXPECT_EQ(twin->objectID, -1);
    EXPECT_TRUE(CurrentRoom()->objectIDsPendingAssignment.empty());
}

TEST_F(IdsAndPositionsTest, WhatIsSaidOfAnEnemyBeforeTheClientHasFoundItIsDoneThen) {
    for (const bool dies : {false, true}) {
        const auto enemy = PutListed(8);
        const std::string event = FromHost([&] {
            if (dies)
                EnemyKilledMessage::Send(*enemy, {}, *hero, {});
            else
                MakeEliteMessage::Send(enemy->objectID);
        });
        const std::string id = FromHost([&] { AssignObjectIDMessage::Send(*enemy); });
        Unbind(*enemy);
        const auto hasHappened = [&] { return dies ? enemy->isDead : enemy->isElite; };
        ToClient(event);
        two->client.Frame();
        EXPECT_FALSE(hasHappened());
        ToClient(id);
        two->client.Frame();
        EXPECT_TRUE(hasHappened());
    }
}

TEST_F(IdsAndPositionsTest, TheLastWordAboutAnEnemyHoldsAlsoWhenTheFirstCameTooEarly) {
    for (const bool isOnItsWay : {false, true}) {
        const auto enemy = PutListed(8);
        const auto say = [&](int value) {
            enemy->syncedRandomValues = {value};
            return FromHost([&] { RandomValuesMessage::Send(*enemy); });
        };
        // The second say leaves the enemy with {2}. If the first packet waited for the id and were
        // done after the last one, it would end with {1}, which is what the expectation rules out.
        const std::string first = say(1), last = say(2);
        const std::string id = FromHost([&] { AssignObjectIDMessage::Send(*enemy); });
        Unbind(*enemy);
        // With the id at the end both values wait for it and must keep their order, even when the
        // hub stops reading for a frame. With the id in the middle the second value must not
        // overtake the first, which has waited.
        for (const std::string& packet : isOnItsWay ? std::array{first, last, id} : std::array{first, id, last})
            ToClient(packet);
        bool hasArrived = !isOnItsWay;
        two->client.hub->ReadOnWhen([&] { return hasArrived; });
        two->client.Frame();
        hasArrived = true;
        two->client.Frame();
        EXPECT_EQ(enemy->syncedRandomValues, std::vector{2}) << isOnItsWay;
    }
}

TEST_F(IdsAndPositionsTest, AnEnemyIsNotSeenToTrembleWhileTheHostPutsItBack) {
    constexpr float kStep = 0.1f, kHostsStep = 0.07f; // units a frame
    const auto enemy = PutListed(8);
    const Ref<SceneObject> figure = enemy->Object().FindChild("Figure");
    const Vec3 start = enemy->Position();
    const auto walk = [&](float way) { enemy->SetPosition(start + Vec3(way, 0)); };
    int backwards = 0;
    for (int i = 0; i < 60; ++i) {
        // At i = 3 the enemy has walked to 0.3 by itself while the host says 0.21, so the packet
        // takes it back by 0.09. The figure's x is noted before that, to see whether the picture
        // goes back too.
        const float seen = figure->Position().x, told = kHostsStep * float(i - i % 3);
        if (i % 3 == 0) {
            walk(told);
            const std::string place = FromHost([&] { ObjectPositionMessage::Send(*enemy); });
            walk(told - 3 * kHostsStep + 3 * kStep);
            ToClient(place);
            // The packet moves the body to the host's place at once, so whatever evens out the
            // picture must do it in the figure alone.
            EXPECT_NEAR(enemy->Position().x, start.x + told, 0.01f);
        } else {
            walk(told + kStep * float(i % 3));
        }
        game.Frames(1);
        backwards += figure->Position().x < seen;
    }
    EXPECT_LE(backwards, 1);
    game.Seconds(1);
    EXPECT_NEAR(figure->Position().x, enemy->Position().x, 0.01f);
}

// The host's enemy flies on, and the client's doesn't by itself.
TEST_F(IdsAndPositionsTest, AnEnemyIsSeenWhereItCanBeHit) {
    constexpr float kHostsStep = 0.2f; // units a frame
    const auto enemy = PutListed(8);
    const Ref<SceneObject> figure = enemy->Object().FindChild("Figure");
    const Vec3 start = enemy->Position();
    for (int i = 0; i < 40; ++i) {
        enemy->SetPosition(start + Vec3(kHostsStep * float(i), 0));
        const std::string place = FromHost([&] { ObjectPositionMessage::Send(*enemy); });
        // The client's enemy stands one step behind, so each packet carries it forward by the same
        // 0.2. A figure that eased into these moves could trail by more than the half step allowed
        // at the end.
        enemy->SetPosition(start + Vec3(kHostsStep * float(i - 1), 0));
        ToClient(place);
        game.Frames(1);
    }
    EXPECT_NEAR(figure->Position().x, enemy->Position().x, 0.1f);
}

TEST_F(IdsAndPositionsTest, ASpiderStaysWhereItHasLandedUntilTheClientHearsHowItWalksOn) {
    two->client.Use();
    const auto enemy = PutAhead("W01_Spider_02", 8);
    const auto spider = enemy->GetComponent<SpiderStateMachine>();
    game.Frames(3);
    const Vec3 landed = spider->Position();
    game.Seconds(0.5f);
    EXPECT_EQ(spider->StateName(), "StateLanding");
    EXPECT_LT((spider->Position() - landed).Length(), 0.01f);

    // The id is lent to the spider just long enough to write two packets that agree on it. The
    // landing is read first, so it has to be kept until the id has been matched.
    enemy->objectID = SyncedObject::NextID();
    const std::string landing = FromHost([&] { SpiderLandMessage::Send(*enemy, 0, 0, true, landed); });
    const std::string id = FromHost([&] { AssignObjectIDMessage::Send(*enemy); });
    enemy->objectID = -1;
    for (const std::string& packet : {landing, id}) { // it is heard before the client knows whom it is about
        ToClient(packet);
        two->client.Frame();
    }
    game.Frames(2);
    EXPECT_EQ(spider->StateName(), "StateWandering");

    const auto late = PutAhead("W01_Spider_02", -8)->GetComponent<SpiderStateMachine>();
    late->ShiftStateWandering(0, 0, true, landed); // before its first frame
    game.Frames(2);
    EXPECT_EQ(late->StateName(), "StateWandering");
}

TEST_F(IdsAndPositionsTest, ASpiderCrawlsBackWhenItsHostSaysThatItHasTurned) {
    World::FindInstance()->levelTimer = 10; // it no longer shuns the heroes
    const auto enemy = PutListed(8, "W01_Spider_02");
    const auto spider = enemy->GetComponent<SpiderStateMachine>();
    spider->neverAttackPlayer = true;
    ASSERT_TRUE(game.Until([&] { return spider->StateName() == "StateWandering"; }, 1));
    game.Seconds(0.5f);
    const auto facing = enemy->GetComponent<FlippableObject>();
    for (int turn = 0; turn < 4; ++turn) {
        const Vec2 wayBefore = enemy->GetComponent<Body>()->velocity;
        // Flip, write, flip back: the packet tells of the opposite facing while the spider still
        // faces as before, like that of a client that hasn't heard of the turn.
        facing->Flip();
        const std::string word = FromHost([&] { ObjectPositionMessage::Send(*enemy); });
        facing->Flip();
        ToClient(word);
        for (int frame = 0; frame < 20; ++frame) {
            const Vec2 place = enemy->Position();
            game.Frames(1);
            ASSERT_LT((Vec2(enemy->Position()) - place).Length(), 0.2f) << "it leaps";
        }
        EXPECT_LT(wayBefore.Dot(enemy->GetComponent<Body>()->velocity), 0);
    }
}

TEST_F(IdsAndPositionsTest, SawsAndLiftsTellTheClientWhereTheyTurn) {
    for (const char* name : {"JungleSaw", "JungleLift"}) {
        two->host.Use();
        auto& told = two->host.The<MachineSyncMessage>();
        told.persistentObjectID = 0;
        const auto machine = game.Put<PersistentObject>(name, Vec2(hero->Position()) + Vec2(3, 4));
        machine->SceneUniqueObjectID = 7;
        game.Frames(2);
        EXPECT_EQ(std::exchange(told.persistentObjectID, 0), 7) << name << " at its start";
        EXPECT_TRUE(game.Until([&] { return told.persistentObjectID == 7; }, 3)) << name << " at its end";
        // It must be gone before the next machine comes, which bears the same 7 and could be
        // credited with this one's messages.
        DestroyNow(machine->Object().Root());
    }
}

TEST_F(IdsAndPositionsTest, AThirdMemberOfTheRoomIsNotHeard) {
    Device third(two->network.MakeService());
    third.Enter(false);
    third.lobby.isHost = true; // a client's messages would only reach the host
    third.Use();
    GamePauseMessage::Send(true);
    third.Frame();
    two->Frames(3);
    EXPECT_FALSE(two->host.hub->isOtherPlayerPaused);
    EXPECT_FALSE(two->client.hub->isOtherPlayerPaused);
    // The same message from the host does arrive, so the two expectations above hold because of
    // who sent it, and not because nothing gets through.
    two->host.Use();
    GamePauseMessage::Send(true);
    two->Frames(3);
    EXPECT_TRUE(two->client.hub->isOtherPlayerPaused);
}

TEST_F(IdsAndPositionsTest, PlaceAndSpeedAreCompressed) {
    // Places from -100 to 100 are spread over 0 to 65535, so 0 becomes 32767. Speeds from -25 to
    // 25 are spread over 0 to 254, with 127 for standing still; the 40 is held at 254.
    const struct {
        float place, speed;
        int placeSent, speedSent;
    } cases[] = {{100, 40, 65535, 254}, {-100, -25, 0, 0}, {0, 0, 32767, 127}};
    const auto send = [&] { PlayerPositionMessage::Send(*hero); };
    for (const auto& c : cases) {
        hero->SetPosition(Vec2(c.place, 0));
        Velocity() = {0, c.speed};
        EXPECT_EQ(FromHost(send).size(), 28u);
        EXPECT_EQ(two->host.The<PlayerPositionMessage>().positionXCompressed, c.placeSent);
        EXPECT_EQ(two->host.The<PlayerPositionMessage>().movementYCompressed, c.speedSent);
    }
    // A place out of range isn't held at the edge as a speed is: no packet is written at all.
    hero->SetPosition(Vec2(0, 100.5f));
    EXPECT_EQ(FromHost(send), "");
}

TEST_F(IdsAndPositionsTest, AnEnemyTakesPlaceAndFacingUnlessTheyAreOld) {
    const auto enemy = PutListed(8);
    const auto facing = enemy->GetComponent<FlippableObject>();
    const auto stateAt = [&](int frame, float x, bool facesRight) {
        GameData::UpdateCounter = frame;
        enemy->SetPosition(Vec2(x, 3));
        facing->SetFacingRight(facesRight);
        return FromHost([&] { ObjectPositionMessage::Send(*enemy); });
    };
    const std::string first = stateAt(500, 1, true), again = stateAt(500, 2, false), old = stateAt(499, 3, false);
    enemy->SetPosition(Vec3(0, 0, 4));
    for (const std::string& packet : {first, old}) ToClient(packet);
    // One step of a compressed place is 200 / 65535, about 0.003, hence the 0.004. The packet of
    // frame 499 is dropped after that of 500, but the second one of 500 is taken below: an equal
    // number isn't old.
    EXPECT_NEAR(enemy->Position().x, 1, 0.004f);
    EXPECT_EQ(enemy->Position().z, 4);
    EXPECT_TRUE(facing->facingRight);
    ToClient(again);
    EXPECT_NEAR(enemy->Position().x, 2, 0.004f);
    EXPECT_FALSE(facing->facingRight);
}

TEST_F(IdsAndPositionsTest, AnImpossibleFrameNumberKeepsNothingFromFollowing) {
    const auto enemy = PutListed(8);
    for (const int wrong : {std::numeric_limits<int>::max(), std::numeric_limits<int>::min()}) {
        for (const int frame : {500, wrong, 501}) {
            GameData::UpdateCounter = frame;
            // x is 1 for frame 501 alone, and the enemy stands at 9 before each packet is read, so
            // ending at 1 means that the last one was taken. In the second pass this 501 is a
            // repeat and must still count.
            enemy->SetPosition(Vec2(float(frame == 501), 3));
            const std::string packet = FromHost([&] { ObjectPositionMessage::Send(*enemy); });
            enemy->SetPosition(Vec2(9, 9));
            ToClient(packet);
        }
        EXPECT_NEAR(enemy->Position().x, 1, 0.004f) << wrong;
    }
}

TEST_F(IdsAndPositionsTest, AHeroFollowsOnlyPositionsFromItsOwnRoomAndAnewAfterThePeerHasLeft) {
    other->SetPosition(Vec2(5, 6));
    other->thisRigidbody->velocity = {25, 0};
    const std::string packet = FromHost([&] { PlayerPositionMessage::Send(*other); });
    other->SetPosition(Vec2(0, 0));
    other->hasReceivedRemotePositionInCurrentLevelYet = false;
    // The packet was written in the room next door now, so it must be ignored. Back in its room
    // the same packet is good: being refused once may not spoil it.
    ++CurrentRoom()->gridPosition.x;
    ToClient(packet);
    EXPECT_FALSE(other->hasReceivedRemotePositionInCurrentLevelYet);
    --CurrentRoom()->gridPosition.x;
    ToClient(packet);
    EXPECT_TRUE(other->hasReceivedRemotePositionInCurrentLevelYet);
    EXPECT_NEAR(other->remotePosition.y, 6, 0.004f);
    EXPECT_EQ(other->remoteMovementVector, Vec2(25, 0));
    EXPECT_EQ(other->Position().x, 0);

    EXPECT_GT(other->lastReceivedObjectPositionMessageFrame, 0);
    two->host.Use();
    two->host.hub->DisconnectPlayer(1, false);
    EXPECT_EQ(other->lastReceivedObjectPositionMessageFrame, 0);
}

TEST_F(IdsAndPositionsTest, TheHostSendsBothHeroesAndAClientOnlyItsOwnLivingOne) {
    // Sets both fields to values that stand for nothing sent, updates the hub and returns what it
    // wrote over them. If several messages go out the last one shows, so the host, which goes
    // through both heroes, ends with 2.
    const auto lastSentBy = [](Device& device) {
        device.lobby.messages.clear();
        device.Use();
        device.The<PlayerPositionMessage>().objectID = 0;
        device.The<PlayerInputMessage>().playerIndex = -1;
        device.hub->Update();
        return std::pair(device.The<PlayerPositionMessage>().objectID, device.The<PlayerInputMessage>().playerIndex);
    };
    EXPECT_EQ(lastSentBy(two->host), std::pair(2, 0));
    EXPECT_EQ(lastSentBy(two->client), std::pair(1, 0));
    World::FindInstance()->levelTimerRealtime = 0;
    EXPECT_EQ(lastSentBy(two->client), std::pair(0, 0)) << "the room may still put him elsewhere";
    World::FindInstance()->levelTimerRealtime = 1;
    hero->isDead = true;
    EXPECT_EQ(lastSentBy(two->client), std::pair(0, -1));
}

TEST_F(IdsAndPositionsTest, AThrownGrenadeArrivesAlsoOnABadLine) {
    two->network.LoseWhatMayGetLost();
    // The press is made in the shared game; one frame of the client sends it and one of the host
    // reads it. The shot is the counter-check: it does get lost on this line.
    const auto arrives = [&](bool Platformer2DUserControl::PlayerInput::*press, bool PlayerInputMessage::*received) {
        two->host.The<PlayerInputMessage>().*received = false;
        hero->userControl->playerInput.*press = true;
        two->client.Frame();
        two->host.Frame();
        return two->host.The<PlayerInputMessage>().*received;
    };
    EXPECT_TRUE(arrives(&Platformer2DUserControl::PlayerInput::grenade, &PlayerInputMessage::grenade));
    EXPECT_TRUE(arrives(&Platformer2DUserControl::PlayerInput::superpower, &PlayerInputMessage::superpower));
    EXPECT_FALSE(arrives(&Platformer2DUserControl::PlayerInput::shoot, &PlayerInputMessage::shoot));
}

// The friend has dealt 300 of 1000. A hit more or less may still be on its way, and nobody dies of a message.
TEST_F(IdsAndPositionsTest, ABossHasTheSameHealthOnBothDevicesAlsoWhenOneMissesTheFriendsHits) {
    const auto boss = PutListed(8);
    boss->isBoss = true;
    game.Frames(2);
    // The friend reports 300, and seen is what the host has counted of it. 900 loses the missing
    // 300, 500 gets back the 100 counted too much, a difference of 5 is let be, and 200 - 300
    // stops at 1.
    const struct { int seen, health, after; } cases[] = {{0, 900, 600}, {400, 500, 600}, {295, 605, 605}, {0, 200, 1}};
    for (const auto& c : cases) {
        boss->Health = boss->initialHealth = 1000;
        boss->damageByHero = {};
        boss->Hit(300, {}, {}, boss->Position(), other, 0);
        std::swap(hero->isLocalPlayer, other->isLocalPlayer);
        for (int times = 0; times < 2; ++times) two->client.Frame();
        std::swap(hero->isLocalPlayer, other->isLocalPlayer);

        boss->Health = c.health; // as the host sees it
        boss->damageByHero = {0, c.seen};
        two->host.Frame();
        EXPECT_EQ(boss->Health, c.after) << c.seen;
    }
}

TEST_F(IdsAndPositionsTest, TheHostAlsoSaysWhereFlyersAreThatCameDuringTheFight) {
    int& sent = two->host.The<ObjectPositionMessage>().objectID;
    const auto wasp = PutAhead("NestYoungWasp", 8);
    TorvexMultiplayer::UpdateSyncedObject(*wasp, wasp->objectID);
    for (const bool isReleased : {true, false}) {
        wasp->Object().SetActive(isReleased);
        sent = 0;
        two->host.Frame();
        EXPECT_EQ(sent, isReleased ? wasp->objectID : 0);
    }
}

TEST_F(IdsAndPositionsTest, AFullerRoomSendsEachEnemyLessOften) {
    const auto enemy = PutListed(8);
    const struct {
        size_t enemies;
        int frequency;
        float leftOut;
    } cases[] = {{7, 2, 0}, {8, 2, 1}, {8, 3, 1}, {72, 2, 8}, {200, 10, 40}};
    for (const auto& c : cases) {
        CurrentRoom()->enemiesOnLevel = {enemy};
        // Fills the list up with empty Refs, since just its length matters here. The countdown
        // starts at 0, so the enemy is sent in the first frame and is then given its wait.
        CurrentRoom()->enemiesOnLevel.resize(c.enemies);
        two->host.hub->updateFrequency = c.frequency;
        enemy->resendPositionCountdown = 0;
        two->host.Frame();
        EXPECT_EQ(enemy->resendPositionCountdown, c.leftOut) << c.enemies;
        int& sent = two->host.The<ObjectPositionMessage>().objectID;
        EXPECT_EQ(std::exchange(sent, 0), enemy->objectID);
        two->host.Frame();
        // With 7 in the list the enemy is sent again in the next frame; with 8 it sits that one
        // out. The exchange has cleared the id, so what stands there now is of this frame.
        EXPECT_EQ(sent != 0, c.leftOut == 0) << c.enemies;
        EXPECT_LT(enemy->resendPositionCountdown, std::max(c.leftOut, 1.f));
    }
}
}
