#pragma once
#include "fight_test.h"
#include "two_devices.h"

// A fight whose second hero, `other`, is played on another device. Both devices share one game.
struct OnlineFightTest : FightTest {
    std::optional<TwoDevices> two;
    Ref<PlatformerCharacter2D> other;

    void SetUp() override {
        FightTest::SetUp();
        GameMaster::SetCoopActive(true, {}, true);
        other = SessionData::FindInstance()->players[1];
        game.Seconds(1);
        other->isLocalPlayer = false;
        two.emplace();
    }
};
