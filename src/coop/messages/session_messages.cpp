#include "coop/messages/session_messages.h"

#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"

MESSAGE(GameStateMessage, 0)
MESSAGE(RequestGameStateMessage, 2)
MESSAGE(PlayerInitialStateMessage, 3)
MESSAGE(ChatMessage, 17, ActsOn::Host)
MESSAGE(KickPlayerMessage, 21, ActsOn::Client)
MESSAGE(PingMessage, 28)
MESSAGE(CashSharingModeMessage, 31, ActsOn::Client)
MESSAGE(GameJoinedMessage, 33)
MESSAGE(WorldStateMessage, 34, ActsOn::Client)
MESSAGE(GamePauseMessage, 63)
MESSAGE(EasyModeSettingsMessage, 73, ActsOn::Client)
MESSAGE(PlayerCustomizationMessage, 76)
MESSAGE(RestartGameMessage, 87, ActsOn::Client)

namespace {
// A number from the other device, which may have been made up.
template <NamedEnum E> E Checked(int value) {
    if (NameOf(E(value)).empty()) throw GameError(Join(NamesOf(E()).name, " has no ", value));
    return E(value);
}
}

void GameStateMessage::Send() {
    SendValues(GameMaster::gm->gameState);
}
void GameStateMessage::Process() {
    TorvexMultiplayer::Get()->remotePlayerGameState = Checked<GameMaster::GameState>(GameMasterGameState);
}

void CashSharingModeMessage::Process() {
    TorvexMultiplayer::Get()->cashSharingMode = Checked<TorvexMultiplayer::CashSharingMode>(cashSharingMode);
}

void GamePauseMessage::Process() {
    TorvexMultiplayer::Get()->isOtherPlayerPaused = pauseActive;
}

// Only the host may send somebody away.
void KickPlayerMessage::Process() {
    const NetworkService& service = TorvexMultiplayer::Lobby()->service;
    if (sender == service.HostNumber() && Player == service.LocalNumber())
        TorvexMultiplayer::Get()->KickRequestReceived = true;
}

void PingMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    if (actorNumber != TorvexMultiplayer::Lobby()->service.LocalNumber()) {
        if (needResponse) Send(messageID, false, actorNumber);
        return;
    }
    auto sent = hub.pingMessages.find(messageID);
    if (sent == hub.pingMessages.end()) return;
    hub.pings[sender] = Time::Now() - sent->second;
    hub.highestPing = int(hub.pings[sender] * 1000);
    DeveloperTools::persistentDebugText = Join("Ping: ", hub.highestPing, " ms");
    hub.pingMessages.erase(sent);
}

// TODO: the pictures of a head that the player made.
void PlayerCustomizationMessage::Send(const PlatformerCharacter2D& hero) {
    PlayerCustomizationMessage& message = instance();
    message.playerCustomizablesValues.clear();
    message.playerCustomColorsValues.clear();
    for (const auto& look : hero.playerCustomizables) message.playerCustomizablesValues.push_back(look.value);
    for (const auto& color : hero.playerCustomColors) message.playerCustomColorsValues.push_back(color.value);
    message.chosenGender = hero.chosenGender;
    message.headScale = hero.headScale;
    message.Write();
}

void EasyModeSettingsMessage::Send() {
    const GameMaster& master = *GameMaster::gm;
    SendValues(master.easyEnemiesGlobalHealth, master.easyDamageReduction, master.easyHealingValue,
               master.easyGlobalGameSpeedValue);
}

void EasyModeSettingsMessage::Process() {
    const auto within = [](float value, float least, float most) { return value >= least && value <= most; };
    if (!within(easyEnemiesGlobalHealth, 0.1f, 1) || !within(easyDamageReduction, 0, 1) ||
        !within(easyHealingValue, 1, 5) || !within(easyGlobalGameSpeedValue, 0, 0.9f))
        throw GameError("The host's settings for the easy mode are out of range");
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.remoteEasyEnemiesGlobalHealth = easyEnemiesGlobalHealth;
    hub.remoteEasyDamageReduction = easyDamageReduction;
    hub.remoteEasyHealingValue = easyHealingValue;
    hub.remoteEasyGlobalGameSpeedValue = easyGlobalGameSpeedValue;
    GameplayTools::SetGlobalValues();
}
