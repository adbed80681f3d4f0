#pragma once
#include "hero/platformer_character_2d.h"

// What two devices tell each other. Nobody is listening yet.
struct HeroStatsChallengeMessage {
    static void Send(bool /*success*/, const GameData::Challenge&) {}
};
struct ClientCoopPlayerTemporarilyActiveMessage {
    static void Send(int /*playerIdx*/, bool /*active*/) {}
};
struct PlayerStateMessage {
    static void Send(const Ref<PlatformerCharacter2D>&) {}
};
struct GamePauseMessage {
    static void Send(bool /*pauseActive*/) {}
};
