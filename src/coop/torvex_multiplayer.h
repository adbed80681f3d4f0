#pragma once
#include "core/game_data.h"
#include "core/game_master.h"

// The hub of playing together. Alone, or with two at one device, this device is its own host.
class TorvexMultiplayer : public Component {
public:
    CLASS_ENUM(MultiplayerMode, Public, Friends, Private, Local)

    MultiplayerMode multiplayerMode = MultiplayerMode::Local;
    bool isOnlineMultiplayer = false; // somebody plays from another device
    bool isOtherPlayerPaused = false;
    bool clientNeedsInitialWorldData = false, clientNeedsNextPageWorldData = false;
    GameMaster::GameState remotePlayerGameState = GameMaster::GameState::Unknown;
    // On a client: how far the host's story is.
    GameData::StoryVariant hostStoryVariantIdx = GameData::StoryVariant::Tutorial;
    int hostDeathsInEpilogue = 0;
    static inline bool isHost = true;

    static inline Ref<TorvexMultiplayer> instance;
    static Ref<TorvexMultiplayer> Get();
    static bool IsHost() { return isHost; }

    void EndCurrentSession() {}

    void Created() override;
};
