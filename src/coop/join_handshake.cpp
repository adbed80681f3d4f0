// How a client gets into a host's game: it asks, and the host gives it the second hero and says how things stand. The
// run itself follows in world_transfer.cpp.
#include "common/current.h"
#include "coop/lobby/online_requests.h"
#include "coop/messages/session_messages.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"
#include "world/level.h"

namespace {
constexpr int kNewsEvery = 30; // frames

std::optional<RoomMember> FindMember(int number) {
    const std::vector<RoomMember> members = TorvexMultiplayer::Lobby()->service.Members();
    const auto found = std::ranges::find(members, number, &RoomMember::number);
    return found == members.end() ? std::nullopt : std::optional(*found);
}

void Admit(PlatformerCharacter2D& hero, const RoomMember& member) {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const SessionData& session = *SessionData::FindInstance();
    hero.isLocalPlayer = false;
    TakeName(hero, member);
    hero.playerInfo.playerId = member.number;
    hero.fragsCount = 0;
    GameMaster::SetCoopActive(true, {}, true);

    // Leaving and coming back heals nobody.
    if (const auto left = hub.hpWhenLeft.find(hero.playerInfo.userName); left != hub.hpWhenLeft.end())
        hero.playerData.Health = int(left->second);
    if (!hero.isDead && (hero.playerData.Health < 1 || session.alivePlayers.at(0)->isDead))
        GameMaster::gm->KillPlayer(hero);
}
}

void TakeName(PlatformerCharacter2D& hero, const RoomMember& member) {
    hero.playerInfo.userName = member.name;
    if (TorvexMultiplayer::IsPlayerNameInvalid(hero)) hero.playerInfo.userName = Join("Player ", hero.playerIndex + 1);
}

void TorvexMultiplayer::SessionJoined() {
    SessionData& session = *SessionData::FindInstance();
    GameData& data = *GameData::FindInstance();
    PlatformerCharacter2D &friendsHero = *session.players.at(0), &ownHero = *session.players.at(1);
    highestPing = 0;
    hasNextWorldData = false;
    data.gameModeSetBeforeJoiningOnlineSession = data.gameMode;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();

    if (const auto host = FindMember(Lobby()->service.HostNumber())) TakeName(friendsHero, *host);
    friendsHero.isLocalPlayer = false;
    ownHero.isLocalPlayer = true;
    ownHero.inventory->Clear(false);
    ownHero.ReinitializeAfterGenderChange();
    ownHero.AssignController();
    GameMaster::AssignAllControllersToPlayer(1);
    friendsHero.usesPad = true;
    ownHero.usesPad = GameOptions::FindInstance()->isUsingPad;

    RequestGameStateMessage::Send();
    PlayerCustomizationMessage::Send(*session.player);
    GameplayTools::SetupMPClientCustomization();
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage("OnlineSessionStatus.JoiningSession");
    isAwaitingForWorldData = true;
}

// In the middle of a run the client has to wait for a moment in which the run can be sent.
void RequestGameStateMessage::Process() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const std::optional<RoomMember> member = FindMember(sender);
    if (!member) return;
    TakeName(*SessionData::FindInstance()->players.at(1), *member);
    if (CommonElementsLoader::isMainMenu)
        HandleGameStateRequest();
    else
        hub.clientIsAwaitingToBeAddedToSession = true;
    hub.clientNeedsInitialWorldData = hub.needToShowClientJoinedNotification = true;
}

// A boss, the story or a pause may keep the client waiting for a while.
void RequestGameStateMessage::SayWhatHostIsDoing() {
    using enum GameMaster::GameState;
    if (Time::Frame() % kNewsEvery != 0) return;
    GameMaster::GameState state = GameMaster::gm->GetGameState();
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isPlaying = room && state == Gameplay;
    const bool isPaused = isPlaying && Time::Scale() == 0 && GameData::CanSaveAndQuit();
    if (isPlaying && !isPaused) state = room->HasBoss() || room->isMainBossLevel ? BossFight : SpecialEvent;

    bool& isSilent = TorvexMultiplayer::Get()->clientNeedsInitialWorldData;
    isSilent = false; // nothing else goes out before the run
    GameStateMessage::instance().GameMasterGameState = int(state);
    GameStateMessage::instance().Write();
    GamePauseMessage::Send(isPaused);
    isSilent = true;
}

bool RequestGameStateMessage::HasLeft() const {
    return !FindMember(sender);
}

void RequestGameStateMessage::HandleGameStateRequest() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const SessionData& session = *SessionData::FindInstance();
    const std::optional<RoomMember> member = FindMember(sender);
    PlatformerCharacter2D& hero = *session.players.at(1);
    if (!member || (hero.IsConnected() && hero.playerInfo.playerId != sender)) return;
    hub.updateFrequency = 2;
    if (!hero.IsConnected()) Admit(hero, *member);
    hero.lastReceivedObjectPositionMessageFrame = 0; // it counts from the start of the client's program

    GameJoinedMessage::Send();
    GameStateMessage::Send();
    CashSharingModeMessage::Send();
    EasyModeSettingsMessage::Send();
    PlayerCustomizationMessage::Send(*session.player);
}
