#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "watched_fight.h"

namespace {
using enum DamageSource;

// A fight in which this device is a client.
class ClientFight : public WatchedFight {
public:
    explicit ClientFight(DamageSource kind) : WatchedFight(kind) { TorvexMultiplayer::Lobby()->isHost = false; }
    ~ClientFight() { TorvexMultiplayer::Lobby()->isHost = true; }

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
    constexpr int kFrames = 45 * 60, kLate = 12, kInnerRockets = 6;
    std::vector<int> decisions, wanted, played; // by frame; and the attacks alone
    {
        WatchedFight host(GetParam());
        for (int frame = 0; frame < kFrames; ++frame) decisions.push_back(BegunAttack(host));
    }
    std::ranges::copy_if(decisions, std::back_inserter(wanted), [](int attack) { return attack != 0; });
    if (GetParam() == W02BossMain01) std::ranges::replace(decisions, kInnerRockets, 0); // they need no message
    decisions.insert(decisions.begin(), kLate, 0);
    decisions.resize(decisions.size() + 3 * 60);

    ClientFight client(GetParam());
    for (const int decision : decisions) {
        if (decision != 0) client.Receive(decision);
        if (const int attack = BegunAttack(client)) played.push_back(attack);
    }
    if (GetParam() == W02BossMain01) played.resize(std::min(played.size(), wanted.size())); // they may follow the end
    EXPECT_GT(wanted.size(), 5u);
    EXPECT_EQ(played, wanted);
}

INSTANTIATE_TEST_SUITE_P(All, BossClientTest,
                         testing::Values(W01BossMain01, W01BossMain02, W01BossMain03, W01BossNest, BossSpider02,
                                         BossSpider03, BossSundew01, BossSundew02, W02BossMain01, W02BossMain02,
                                         W02BossMain03, W02BossHeli01, W02BossHeli02, W02BossHeli03A, W02RailBoss02,
                                         W02RailBoss03, W03BossMain01, W03BossMain02, W03BossMain03, W04DemonBoss,
                                         W04VampireBoss, W04VikingBoss),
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
