#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "online_fight_test.h"
#include "pooled.h"

#include <random>

namespace {
// `hero` is what plays on the friend's device, and `other` is his hero on this one.
struct FriendsMovementTest : OnlineFightTest {
    struct Line {
        const char* name;
        int delay, jitter, loss; // frames, frames, percent
    };
    struct Packet {
        int due; // frame
        std::string bytes;
    };
    std::deque<Packet> onTheWay;
    std::mt19937 chance{1};
    int frame = 0;

    std::string WhatTheFriendSends() {
        two->client.Use();
        PlayerPositionMessage::Send(*hero);
        two->client.Take();
        PlayerPositionMessage::instance().objectID = other->objectID;
        PlayerPositionMessage::instance().Write();
        PlayerInputMessage::Send(*hero->userControl, other->playerIndex);
        return two->client.Take();
    }
    void Frame(const Line& line) {
        two->host.Use();
        for (; !onTheWay.empty() && onTheWay.front().due <= frame; onTheWay.pop_front())
            two->host.hub->processPacket(onTheWay.front().bytes, 1);
        game.Frames(1);
        ++frame;
        const std::string packet = WhatTheFriendSends();
        if (int(chance() % 100) < line.loss) return;
        const int due = frame + line.delay + int(chance() % unsigned(line.jitter + 1));
        onTheWay.push_back({onTheWay.empty() ? due : std::max(due, onTheWay.back().due), packet});
    }
    void PressAnything() {
        game.Hold("Horizontal", float(int(chance() % 3) - 1));
        game.Hold("Jump", chance() % 3 == 0);
        game.Hold("Dash", chance() % 5 == 0);
    }
    Vec2 Seen() const { return other->genderRootTransform->Position(); }
};

TEST_F(FriendsMovementTest, HeIsSeenToRunAndNotToJumpFromPlaceToPlace) {
    constexpr float kFastest = 1.5f; // units in a frame: a dash has half of it
    float bodysLongest = 0;
    for (const Line& line : {Line{"good", 0, 1, 0}, Line{"late and lossy", 9, 2, 5}, Line{"uneven", 1, 10, 0}}) {
        float longest = 0;
        for (int beat = 0; beat < 100; ++beat) {
            PressAnything();
            for (int i = 0; i < 15; ++i) {
                const Vec2 seen = Seen(), body = other->Position();
                Frame(line);
                longest = std::max(longest, (Seen() - seen).Length());
                bodysLongest = std::max(bodysLongest, (Vec2(other->Position()) - body).Length());
            }
        }
        EXPECT_LT(longest, kFastest) << line.name;
        for (const char* key : {"Horizontal", "Jump", "Dash"}) game.Release(key);
        for (int i = 0; i < 120; ++i) Frame(line);
        EXPECT_NEAR(Seen().x, hero->Position().x, 2.5f) << line.name;
        EXPECT_NEAR(Seen().x, other->Position().x, 0.1f) << line.name;
    }
    EXPECT_GT(bodysLongest, 2.5f) << "nothing had to be put right";
}

TEST_F(FriendsMovementTest, HeIsSeenWhereHeIs) {
    const Line usual{"usual", 4, 1, 1};
    int far = 0;
    for (int beat = 0; beat < 100; ++beat) {
        PressAnything();
        for (int i = 0; i < 15; ++i) {
            Frame(usual);
            far += (Seen() - other->remotePosition).Length() > 1;
        }
    }
    EXPECT_LT(far, 15) << "of 1500 frames";
}

// He is down before this device has heard that he stomps.
TEST_F(FriendsMovementTest, HisStompLandsHereWithDustToo) {
    const Line late{"late", 7, 2, 0};
    const auto frames = [&](int count) {
        while (count-- > 0) Frame(late);
    };
    for (int stomp = 0; stomp < 5; ++stomp) {
        game.Hold("Jump");
        frames(15 + stomp);
        game.Release("Jump");
        game.Hold("Vertical", -1);
        frames(3);
        game.Release("Vertical");
        frames(40);
        EXPECT_EQ(Pooled("StompDebris").size(), 20u) << stomp; // ten pieces for each of them
        frames(130);                                           // until it is gone
    }
}

// Where he has run to meanwhile isn't known, and whoever guessed would have to put him back again and again.
TEST_F(FriendsMovementTest, HeStandsStillWhileHisLineIsBroken) {
    const Line good{"good", 0, 0, 0}, broken{"broken", 0, 0, 100};
    game.Hold("Horizontal", 1);
    for (int i = 0; i < 20; ++i) Frame(good);
    EXPECT_GT(other->thisRigidbody->velocity.x, 1);
    for (int i = 0; i < 60; ++i) Frame(broken);
    float way = 0;
    for (int i = 0; i < 120; ++i) {
        const Vec2 seen = Seen();
        Frame(broken);
        way += (Seen() - seen).Length();
    }
    EXPECT_LT(way, 0.5f);
}

// He may have dropped through a floor on his own device and still stand on it here. Then each player would wait below
// it for the other one.
TEST_F(FriendsMovementTest, HeGetsToHisPlaceAlsoIfAFloorIsInTheWay) {
    const float ground = other->Position().y;
    other->hasReceivedRemotePositionInCurrentLevelYet = true;
    other->remotePosition = Vec2(other->Position()) - Vec2(0, 1.5f);
    int frame = 0;
    EXPECT_TRUE(game.Until(
        [&] {
            if (++frame % 3 == 0) other->remotePositionUpdatedTime = 0; // his slow device says so again and again
            return other->Position().y < ground - 1;
        },
        1.3f));
}
}
