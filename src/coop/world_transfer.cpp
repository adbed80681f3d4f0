// How the host's run comes to the client: at first, and again with each page. Both wait until the client has loaded it.
#include "common/current.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "coop/messages/session_messages.h"
#include "coop/messages/world_messages.h"
#include "coop/overlays/ui_online_session_notification.h"
#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/profile/storage_module.h"
#include "core/run/end_world_panel.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "progression/combo_challenge_wave_system.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
// How the message calls the texts of a run.
constexpr std::pair<std::string WorldStateMessage::*, std::string GameData::*> kTexts[] = {
    {&WorldStateMessage::jsonSavedWorld, &GameData::jsonSavedWorld},
    {&WorldStateMessage::jsonSavedPlayer1, &GameData::jsonSavedPlayer1},
    {&WorldStateMessage::jsonSavedPlayer2, &GameData::jsonSavedPlayer2},
    {&WorldStateMessage::jsonSavedSession, &GameData::jsonSavedSession},
    {&WorldStateMessage::jsonSavedGameData, &GameData::jsonSavedGameData},
    {&WorldStateMessage::jsonSavedChallengesList, &GameData::jsonSavedChallengesList},
    {&WorldStateMessage::jsonSavedPackagesList, &GameData::jsonSavedPackagesList},
};
using RunTexts = std::array<std::string, std::size(kTexts)>;

// In play the page has up to three million letters, most of them about stains, and no other part has 60,000. Reading a
// longer one, or making what it lists, would hold up the game.
constexpr size_t kLongestPage = 4'000'000, kLongestPart = 200'000;

void CheckLengthOfParts() {
    const GameData& data = *GameData::FindInstance();
    for (const auto& [sent, part] : kTexts)
        if ((data.*part).size() > (part == &GameData::jsonSavedWorld ? kLongestPage : kLongestPart))
            throw GameError("a part of the host's run is too long");
}

void SwapWithStoredRun(RunTexts& texts) {
    GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < texts.size(); ++i) std::swap(data.*kTexts[i].second, texts[i]);
}

void ShowWait(const char* key) {
    UIRoot::Get()->onlineSessionStatusUi->EnableAndSetMessage(key);
}
void HideWait() {
    UIRoot::Get()->onlineSessionStatusUi->Object().SetActive(false);
}

// Returns whether there is a screen between two pages, which ends the game's pause itself.
bool IsPageScreenShown() {
    UIRoot& screens = *UIRoot::Get();
    const Ref<Component> pages[] = {screens.PlayGamePanel(), screens.MainBossUI(), screens.EndWorldPanel()};
    const Ref<SceneObject> pageTurn = Hud() ? Hud()->openNextPageCutscene : nullptr;
    return (pageTurn && pageTurn->IsActive()) ||
           std::ranges::any_of(pages, [](const auto& page) { return page && page->Object().IsActive(); });
}
}

bool TorvexMultiplayer::MayShareRun() const {
    using enum GameMaster::GameState;
    const GameMaster::GameState state = GameMaster::gm->GetGameState();
    const bool isPageTurning = state == AwaitingForContinue && Time::Scale() == 0; // until Continue is pressed
    if (state != Gameplay && !isPageTurning) return false;

    // An open window must be closed first, but not the screens between two pages, nor the wait for the client itself.
    const bool isNewPage = clientNeedsNextPageWorldData || isPageTurning;
    const bool isWaitShown = UIRoot::Get()->onlineSessionStatusUi->Object().IsActive();
    if (Time::Scale() == 0 && !isWaitShown && !(isNewPage && IsPageScreenShown())) return false;

    // Behind the fade the heroes go to another room. The client would hear of it before it has loaded the page. And a
    // page that still uncovers the room would end the pause too early, or not at all if the client is lost meanwhile.
    if (!isNewPage && (IsPageScreenShown() || UIRoot::Get()->GUIFade->Object().Parent()->IsActiveSelf())) return false;

    const World& world = *World::FindInstance();
    if (clientNeedsNextPageWorldData || world.isTutorial) return true;
    // A friend who joins between two pages gets the next one at once: with the old one he would never learn of the new,
    // and its first room may be shut as soon as it is played. But a main boss already has the strength for one hero.
    if (isPageTurning) return world.currentLevel && !world.currentLevel->isMainBossLevel;
    // Who comes in the middle of a General's fight would not see its enemies.
    return GameData::CanSaveAndQuit() && !world.waitingForRewardsCollection &&
           !FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active());
}

void TorvexMultiplayer::SendClientWorldDataIfNeeded() {
    if (!clientNeedsInitialWorldData && !clientNeedsNextPageWorldData) return;
    if (clientIsAwaitingToBeAddedToSession && RequestGameStateMessage::instance().HasLeft()) return ClearSessionState();

    if (MayShareRun()) return SendClientWorldData();
    if (clientNeedsInitialWorldData) RequestGameStateMessage::instance().SayWhatHostIsDoing();

    const PlatformerCharacter2D& client = *SessionData::FindInstance()->players.at(1);
    if (!needToShowClientJoinedNotification || IsPlayerNameInvalid(client) ||
        GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld)
        return;
    needToShowClientJoinedNotification = false;
    UIRoot::Get()->UIOnlineSessionNotification()->EnableAndSetMessage("OnlineSessionNotification.PlayerJoined",
                                                                      client.playerInfo.userName);
}

void TorvexMultiplayer::SendClientWorldData() {
    const bool hasJustJoined = std::exchange(clientNeedsInitialWorldData, false); // messages go out again
    if (std::exchange(clientIsAwaitingToBeAddedToSession, false)) {
        RequestGameStateMessage::instance().HandleGameStateRequest();
    } else if (hasJustJoined) { // the host may have dressed and gone on while the client waited
        GameStateMessage::Send();
        PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
    }
    ShowWait(hasJustJoined ? "OnlineSessionStatus.ClientIsConnecting" : "OnlineSessionStatus.ClientIsLoading");
    needToShowClientJoinedNotification = clientNeedsNextPageWorldData = false;
    isAwaitingForClientLoading = true;
    remotePlayerGameState = GameMaster::GameState::LoadingWorld;
    GameMaster::gm->Pause(UIRoot::Get()->onlineSessionStatusUi->Object());

    EasyModeSettingsMessage::Send();
    WorldStateMessage::Send();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        PlayerInitialStateMessage::Send(*hero);
        PlayerPositionMessage::Send(*hero);
    }
}

// The client has loaded the run, or is lost.
void TorvexMultiplayer::EndWaitForClient() {
    if (std::exchange(isAwaitingForClientLoading, false)) HideWait();
}

void TorvexMultiplayer::CheckIfClientIsDoneLoading() {
    using enum GameMaster::GameState;
    if (!isAwaitingForClientLoading ||
        (remotePlayerGameState != AwaitingForContinue && remotePlayerGameState != Gameplay))
        return;
    EndWaitForClient();
    GameOptions::FindInstance()->OnlinePauseIfNeeded();
    if (const Ref<WorldMap> map = World::FindInstance()->worldMap) map->GeneratePlayerIcons();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->isDead) PlayerDiedMessage::Send(*hero); // he may have fallen after the run was sent
}

// Whoever closes the game goes on from where the run was last stored, so the texts of this moment are only sent.
void WorldStateMessage::Send() {
    RunTexts texts;
    SwapWithStoredRun(texts);
    StorageData unused;
    GameData::FindInstance()->StoreSaveAndQuit(unused, false);
    SwapWithStoredRun(texts);
    WorldStateMessage& message = instance();
    for (size_t i = 0; i < texts.size(); ++i) message.*kTexts[i].first = StorageModule::Zip(texts[i]);
    message.currentWorldIndex = World::FindInstance()->worldIndex;
    message.Write();
}

void WorldStateMessage::Process() {
    if (currentWorldIndex < 0 || currentWorldIndex > kEpilogue) throw GameError("the host plays an unknown book");
    RunTexts texts;
    for (size_t i = 0; i < texts.size(); ++i) texts[i] = StorageModule::Unzip(this->*kTexts[i].first);
    SwapWithStoredRun(texts);
    try {
        CheckLengthOfParts();
        GameData::FindInstance()->CheckStoredRun();
    } catch (const std::exception&) {
        SwapWithStoredRun(texts); // all of them are replaced or none
        TorvexMultiplayer::Get()->isRunUnreadable = true;
        throw;
    }

    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    SessionData& session = *SessionData::FindInstance();
    hub.hasNextWorldData = !hub.isAwaitingForWorldData;
    if (!session.IsCoOp()) {
        GameMaster::SetCoopActive(true, {}, true);
        session.players.at(0)->isLocalPlayer = false;
        session.players.at(1)->isLocalPlayer = true;
        World::FindInstance()->worldIndex = currentWorldIndex;
        MainPanel::ContinueSavedGame({}); // the list of games is closed already
    } else {                              // the host may have bought skills since the last page
        GameData::FindInstance()->OverrideValuesFromSave(GameData::FindInstance()->jsonSavedGameData);
    }
    HideWait();
    hub.isAwaitingForWorldData = hub.isOtherPlayerPaused = false;
}

void PlayerInitialStateMessage::Send(const PlatformerCharacter2D& hero) {
    SendValues(hero.playerInfo.playerId, hero.playerInfo.userName, hero.playerIndex, hero.fragsCount);
}

void PlayerInitialStateMessage::Process() {
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(size_t(playerIndex));
    const NetworkService& service = TorvexMultiplayer::Lobby()->service;
    const std::vector<RoomMember> members = service.Members();
    const auto member = std::ranges::find(members, actorNumber, &RoomMember::number);
    if (member == members.end()) throw GameError("a hero is played by somebody who isn't here");
    if ((playerIndex == 0) != (actorNumber == service.HostNumber()))
        throw GameError("a hero is given to the wrong player");
    if (!hero.IsConnected()) {
        TakeName(hero, *member);
        hero.playerInfo.playerId = actorNumber;
    }
    hero.isLocalPlayer = hero.playerInfo.playerId == service.LocalNumber();
    if (hero.isLocalPlayer) GameMaster::gm->currentPlayerIndex = playerIndex;
}
