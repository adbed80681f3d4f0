#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "watched_fight.h"
#include "world/generator/boss_lists.h"

#include <set>

namespace {
using enum DamageSource;
using Packets = std::vector<std::string>; // in the order in which they were written

// What the game has written since the last frame began.
Packets TakeWritten() {
    Packets written = std::exchange(TorvexMultiplayer::instance->messagesToSend, {""});
    std::ranges::reverse(written);
    return written;
}

// A fight in which this device is a client.
class ClientFight : public WatchedFight {
public:
    explicit ClientFight(DamageSource kind) : WatchedFight(kind) {
        TorvexMultiplayer::Lobby()->isHost = false;
        TorvexMultiplayer::instance->gameStateReceived = true;
    }
    ~ClientFight() { TorvexMultiplayer::Lobby()->isHost = true; }

    static void Receive(const Packets& packets) {
        for (const std::string& packet : packets) TorvexMultiplayer::instance->processPacket(packet, 1);
    }
    void Receive(int state) const {
        BossStateChangedMessage message;
        message.bossObjectID = boss->Body()->objectID;
        message.newStateIndex = state;
        message.Process();
    }
};

// Plays one frame, and returns the index of the attack for which the boss has left its pause, or 0.
int BegunAttack(WatchedFight& fight) {
    const std::vector<StateMachineComponent::State*>& states = fight.boss->GetStates();
    const StateMachineComponent::State* before = fight.boss->CurrentState();
    fight.Heal();
    fight.game.Frames(1);
    return before == states[0] ? int(std::ranges::find(states, fight.boss->CurrentState()) - states.begin()) : 0;
}

class BossClientTest : public testing::TestWithParam<DamageSource> {};

// It takes about two seconds, because the fight is played on both sides, long enough for a whole round of attacks.
TEST_P(BossClientTest, ItAttacksWhenALateHostSaysSoAndNeverByItself) {
    constexpr int kFrames = 45 * 60, kLate = 12;
    std::vector<Packets> sent(kLate); // by frame
    std::vector<int> wanted, played;  // attacks
    {
        WatchedFight host(GetParam());
        BossFightStartedMessage::Send(false); // the ids
        for (int frame = 0; frame < kFrames; ++frame) {
            if (const int attack = BegunAttack(host)) wanted.push_back(attack);
            sent.push_back(TakeWritten());
        }
    }
    sent.resize(sent.size() + 3 * 60);

    ClientFight client(GetParam());
    for (const Packets& packets : sent) {
        ClientFight::Receive(packets);
        if (const int attack = BegunAttack(client)) played.push_back(attack);
    }
    EXPECT_GT(wanted.size(), 5u);
    EXPECT_EQ(played, wanted);

    for (const int attack : std::set(wanted.begin(), wanted.end())) { // each calls it away from the one before
        client.Receive(attack);
        client.game.Seconds(0.4f);
        client.Heal();
    }
    EXPECT_TRUE(client.game.Until(
        [&] { return client.Heal(), client.boss->CurrentState() == client.boss->GetStates()[0]; }, 15))
        << client.boss->StateName();
}

INSTANTIATE_TEST_SUITE_P(All, BossClientTest, testing::ValuesIn(AllBosses()),
                         [](const auto& boss) { return NameOf(boss.param); });

TEST(MaestroVex, AClientThatWasCalledOutOfHisLasersPlaysTheNextTenFromTheStart) {
    constexpr int kLasers = 4, kAimedShots = 13; // indices of his states
    ClientFight fight(W03BossMain02);
    const auto playsUntil = [&](std::string_view state) {
        return fight.game.Until([&] { return fight.Heal(), fight.boss->StateName() == state; }, 8);
    };
    const auto countLasers = [&](int most) {
        int lit = 0;
        for (; lit < most && playsUntil("StateLaserAttack"); ++lit) playsUntil("StateLaserInitial");
        return lit;
    };
    fight.SetHealth(0.95f); // wakes him
    fight.Receive(kLasers);
    ASSERT_EQ(countLasers(3), 3);
    fight.game.Frames(2);
    fight.Receive(kAimedShots);
    ASSERT_TRUE(playsUntil("StateShooting2"));
    ASSERT_TRUE(playsUntil("StateInactive"));
    fight.Receive(kLasers);
    EXPECT_EQ(countLasers(11), 10);
}
}
