#pragma once
#include "engine/input/controller.h"

#include <array>

class PlatformerCharacter2D;

// Decides which device changes hands during play, because a pad comes or goes, or because one of two players is out of
// the game for a while. When a hero joins or leaves, controllers.cpp decides.
class DeviceHandover {
public:
    void Update();

private:
    void GiveOutNewPads(); // to who has no device
    void NoteLostPads();   // those that were played with
    void TakeUpSpare();    // by who has lost his pad
    void LendKeys();       // of who doesn't play at the moment to a friend without a device

    std::vector<Ref<Controller>> pads_;
    Ref<Controller> newest_;
    double newestCame_ = 0;
    Ref<PlatformerCharacter2D> lender_; // of the keys
    struct Played {
        Ref<Controller> device; // empty once it is unplugged
        bool isPad = false;     // also when it is gone
        bool misses = false;    // his pad, until he takes up another device
    };
    std::array<Played, 2> lastPlayedWith_; // by hero
};
