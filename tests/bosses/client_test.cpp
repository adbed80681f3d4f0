#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "engine/objects/type_name.h"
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

bool IsPausing(const BossStateMachine& boss) {
    const StateMachineComponent::State* state = boss.CurrentState();
    return state && TypeName(typeid(*state)).ends_with("StateInactive");
}

// Lists the attacks of a fight, as indices of states. Those of a pair are told apart by whole thousands.
class AttackLog {
public:
    explicit AttackLog(WatchedFight& watched) : fight(watched), wasCalled(watched.machines.size()) {}

    void Frame() {
        std::vector<bool> mayBegin;
        std::vector<size_t> calls;
        for (size_t i = 0; i < wasCalled.size(); ++i) {
            mayBegin.push_back(IsPausing(*fight.machines[i]) || wasCalled[i]);
            calls.push_back(fight.machines[i]->stateChangesQueue.size());
        }
        fight.Heal();
        fight.game.Frames(1);
        for (size_t i = 0; i < wasCalled.size(); ++i) {
            BossStateMachine& boss = *fight.machines[i];
            wasCalled[i] = boss.stateChangesQueue.size() < calls[i];
            if (!mayBegin[i] || IsPausing(boss)) continue;
            const auto state = std::ranges::find(boss.GetStates(), boss.CurrentState());
            attacks.push_back(int(1000 * i) + int(state - boss.GetStates().begin()));
        }
    }

    std::vector<int> attacks;

private:
    WatchedFight& fight;
    std::vector<bool> wasCalled; // a client, by its host: possibly away from an attack that takes longer here
};

// Until they are gone, a shielded boss doesn't fight.
void BreakShield(const WatchedFight& host) {
    if (host.boss->StateName() != "StateShielded") return;
    for (const Ref<SyncedObject>& part : host.boss->SyncedParts())
        part->GetComponent<DamageableObjectEnemy>()->Kill({}, host.hero);
}

std::vector<DamageSource> BossesThatFollowTheirHost() {
    std::vector<DamageSource> bosses = AllBosses();
    std::erase_if(bosses, [](DamageSource boss) { // each device plays these by itself, except for the story of the last
        return std::set{BossSpider01, W02TankBoss01, W02TankBoss02, W04FinalBoss}.contains(boss);
    });
    return bosses;
}

class BossClientTest : public testing::TestWithParam<DamageSource> {};

// This test takes about two seconds, because the fight is played on both sides, long enough for a whole round of
// attacks.
TEST_P(BossClientTest, ItAttacksWhenALateHostSaysSoAndNeverByItself) {
    constexpr int kFrames = 46 * 60, kLate = 12;
    std::vector<Packets> sent(kLate); // by frame
    std::vector<int> wanted;
    int id = 0;
    {
        WatchedFight host(GetParam());
        AttackLog log(host);
        id = host.boss->Body()->objectID;
        BossFightStartedMessage::Send(false); // with the ids of its parts
        BreakShield(host);
        sent.push_back(TakeWritten());
        // The recording ends in an attack: in a pause the next one may be called already, and only the client would
        // begin it.
        for (int frame = 0; frame < kFrames || (IsPausing(*host.boss) && frame < 2 * kFrames); ++frame) {
            log.Frame();
            sent.push_back(TakeWritten());
        }
        wanted = log.attacks;
    }
    sent.resize(sent.size() + 3 * 60);

    ClientFight client(GetParam());
    AttackLog log(client);
    TorvexMultiplayer::UpdateSyncedObject(*client.boss->Body(), id);
    for (const Packets& packets : sent) {
        ClientFight::Receive(packets);
        log.Frame();
    }
    if (log.attacks.size() == wanted.size() + 1) log.attacks.pop_back(); // the last one leads on into another by itself
    EXPECT_GE(wanted.size(), 3u);
    EXPECT_EQ(log.attacks, wanted);

    for (const int attack : std::set(wanted.begin(), wanted.end())) { // each calls it away from the one before
        if (attack < 1000) client.Receive(attack);
        client.game.Seconds(0.4f);
        client.Heal();
    }
    EXPECT_TRUE(client.game.Until([&] { return client.Heal(), IsPausing(*client.boss); }, 15))
        << client.boss->StateName();
}

INSTANTIATE_TEST_SUITE_P(All, BossClientTest, testing::ValuesIn(BossesThatFollowTheirHost()),
                         [](const auto& boss) { return NameOf(boss.param); });

TEST(Express, AClientsAttacksGetShorterWithEachBubbleToo) {
    constexpr int kShooting = 2; // index of its state
    ClientFight fight(W03CentipedeSpiderBoss);
    const auto bubbles = fight.boss->SyncedParts();
    const auto secondsOfAttack = [&] {
        fight.Receive(kShooting);
        EXPECT_TRUE(fight.game.Until([&] { return !IsPausing(*fight.boss); }, 2));
        float seconds = 0;
        const auto isOver = [&] {
            fight.Heal();
            if (IsPausing(*fight.boss)) return true;
            seconds = fight.boss->TimeInActiveState();
            return false;
        };
        EXPECT_TRUE(fight.game.Until(isOver, 5));
        return seconds;
    };
    const float before = secondsOfAttack();
    for (int i = 0; i < 3; ++i) bubbles.at(size_t(i))->GetComponent<DamageableObjectEnemy>()->Kill({}, fight.hero);
    ASSERT_TRUE(fight.game.Until([&] { return fight.Heal(), std::ranges::count(bubbles, nullptr) == 3; }, 6));
    EXPECT_LT(secondsOfAttack(), before / 2);
}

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
