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
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "progression/combo_challenge_wave_system.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/main_panel.h"
#include "ui/panels/play_game_panel.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
// In play the page has up to three million letters, most of them about stains, and no other part has 60,000. Reading a
// longer one, or making what it lists, would hold up the game.
constexpr size_t kLongestPage = 4'000'000, kLongestPart = 200'000;

// The texts that a run consists of: where each stands in the message, and where the game keeps that of the stored run.
struct TextOfRun {
    std::string WorldStateMessage::*sent;
    std::string GameData::*stored;
    size_t longest = kLongestPart;
};
constexpr TextOfRun kTexts[] = {
    {&WorldStateMessage::jsonSavedWorld, &GameData::jsonSavedWorld, kLongestPage},
    {&WorldStateMessage::jsonSavedPlayer1, &GameData::jsonSavedPlayer1},
    {&WorldStateMessage::jsonSavedPlayer2, &GameData::jsonSavedPlayer2},
    {&WorldStateMessage::jsonSavedSession, &GameData::jsonSavedSession},
    {&WorldStateMessage::jsonSavedGameData, &GameData::jsonSavedGameData},
    {&WorldStateMessage::jsonSavedChallengesList, &GameData::jsonSavedChallengesList},
    {&WorldStateMessage::jsonSavedPackagesList, &GameData::jsonSavedPackagesList},
};
using RunTexts = std::array<std::string, std::size(kTexts)>; // in the same order

// Throws if the host's run has a text that no game would write.
void CheckLengthOfTexts(const RunTexts& hostsRun) {
    for (size_t i = 0; i < hostsRun.size(); ++i)
        if (hostsRun[i].size() > kTexts[i].longest) throw GameError("a part of the host's run is too long");
}

// Takes the stored run out of the profile, which then has none.
RunTexts TakeStoredRun() {
    GameData& data = *GameData::FindInstance();
    RunTexts run;
    for (size_t i = 0; i < run.size(); ++i) std::swap(data.*kTexts[i].stored, run[i]);
    return run;
}

// From now on the profile has this run as the stored one.
void PutStoredRun(RunTexts run) {
    GameData& data = *GameData::FindInstance();
    for (size_t i = 0; i < run.size(); ++i) data.*kTexts[i].stored = std::move(run[i]);
}

// While this exists, the profile has no stored run. Then it has the same one again, whatever has happened.
struct StoredRunPutAside {
    RunTexts run = TakeStoredRun();
    ~StoredRunPutAside() { PutStoredRun(std::move(run)); }
};

void HideWait() {
    UIRoot::Get()->onlineSessionStatusUi->Object().SetActive(false);
}

// On a client, when the run or the page has come.
void EndWaitForHost(TorvexMultiplayer& hub) {
    HideWait();
    hub.isAwaitingForWorldData = false;
    hub.isOtherPlayerPaused = false;
}

// Returns whether one of the screens between two pages is open. They hold the game still, and let it go on themselves.
bool IsPageScreenShown() {
    UIRoot& screens = *UIRoot::Get();
    const Ref<SceneObject> turningPage = Hud() ? Hud()->openNextPageCutscene : nullptr;
    const auto isOpen = [](const Ref<Component>& screen) { return screen && screen->Object().IsActive(); };
    return (turningPage && turningPage->IsActive()) || isOpen(screens.PlayGamePanel()) ||
           isOpen(screens.MainBossUI()) || isOpen(screens.EndWorldPanel());
}

// Behind the fade the heroes go to another room. The client would hear of it before it has loaded the page. And a page
// that still uncovers the room would end the pause too early, or not at all if the client is lost meanwhile.
bool IsRoomCovered() {
    return IsPageScreenShown() || GameplayTools::IsFadeRunning();
}

// Returns whether the game stands still for something else than the wait for the client itself.
bool IsPausedByOther() {
    const bool isWaitShown = UIRoot::Get()->onlineSessionStatusUi->Object().IsActive();
    return Time::Scale() == 0 && !isWaitShown;
}

// Between two pages a screen waits for Continue, and the game stands still behind it.
bool IsBetweenTwoPages() {
    return GameMaster::gm->GetGameState() == GameMaster::GameState::AwaitingForContinue && Time::Scale() == 0;
}

// A client that plays along only needs a moment in which the game runs, or stands still for the new page anyway.
bool MayShareNewPage() {
    return !IsPausedByOther() || IsPageScreenShown();
}

// A friend who joins between two pages gets the next one at once: with the old one he would never learn of the new, and
// its first room may be shut as soon as it is played. Only a main boss is fought without him, because that one already
// has the strength for one hero.
bool MayJoinBetweenPages(const World& world) {
    if (!MayShareNewPage()) return false;
    if (world.isTutorial) return true; // the lessons have no main boss
    return world.currentLevel && !world.currentLevel->isMainBossLevel;
}

// A friend gets the run in the form in which it is stored, so he can only come when it could be stored. He would also
// come into the middle of something if a window is open: it must be closed first.
bool MayJoinInRoom(const World& world) {
    if (IsPausedByOther() || IsRoomCovered()) return false;
    if (world.isTutorial) return true; // the lessons are never stored, and still can be shared
    const bool canBeStored = GameData::CanSaveAndQuit() && !world.waitingForRewardsCollection;
    if (!canBeStored) return false;
    // Who comes in the middle of a General's fight would not see its enemies.
    const bool isGeneralsFight = bool(FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active()));
    return !isGeneralsFight;
}

// Returns the run as it is at this moment. The game can only write it to where the stored run is kept, which the player
// will continue if he closes the game. So that one is put aside meanwhile.
RunTexts TextsOfCurrentRun() {
    const StoredRunPutAside storedRun;
    StorageData unusedFile; // the game also writes the run there
    GameData::FindInstance()->StoreSaveAndQuit(unusedFile, /*skipPlayer2=*/false);
    return TakeStoredRun(); // which is the current one now
}

// The run, and what isn't stored with it: how easy the game is, who plays which hero, and where the heroes are.
void SendRun() {
    EasyModeSettingsMessage::Send();
    WorldStateMessage::Send();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        PlayerInitialStateMessage::Send(*hero);
        PlayerPositionMessage::Send(*hero);
    }
}

// The first hero is always the host's own, and the second one never.
void CheckMayPlay(const RoomMember& member, int playerIndex) {
    const bool isHostsHero = playerIndex == TorvexMultiplayer::kHostsHero;
    const bool isHost = member.number == TorvexMultiplayer::Lobby()->service.HostNumber();
    if (isHostsHero != isHost) throw GameError("a hero is given to the wrong player");
}

// Whoever has the hero already keeps him.
void GiveIfFree(PlatformerCharacter2D& hero, const RoomMember& player) {
    if (hero.IsConnected()) return;
    TakeName(hero, player);
    hero.playerInfo.playerId = player.number;
}

RunTexts Unpack(const WorldStateMessage& message) {
    RunTexts texts;
    for (size_t i = 0; i < texts.size(); ++i) texts[i] = StorageModule::Unzip(message.*kTexts[i].sent);
    return texts;
}

// Stores the host's run in the place of this player's own, because only there it can be checked and read. He had to
// give up his own one before he could join. If this game can't play the host's run, the client leaves, and this throws.
void StoreHostsRun(RunTexts hostsRun) {
    RunTexts runBefore = TakeStoredRun();
    try {
        CheckLengthOfTexts(hostsRun);
        PutStoredRun(std::move(hostsRun));
        GameData::FindInstance()->CheckStoredRun(); // which only reads the stored one
    } catch (const std::exception&) {
        PutStoredRun(std::move(runBefore));
        TorvexMultiplayer::Get()->isRunUnreadable = true; // HandleKickRequests then leaves
        throw;
    }
}

// The host may have bought skills since the last page. They came with its run.
void TakeOverHostsSkills() {
    GameData& data = *GameData::FindInstance();
    data.OverrideValuesFromSave(data.jsonSavedGameData);
}

// When somebody leaves who has no hero yet, no hero is freed (see DisconnectHeroOf), and nothing else tells of it.
bool HasClientGivenUp(const TorvexMultiplayer& hub) {
    const bool hasNoHeroYet = hub.clientIsAwaitingToBeAddedToSession;
    return hasNoHeroYet && !RequestGameStateMessage::instance().FindWhoAskedLast();
}

// A client that has asked on the title got its hero there. While it waited, the host has begun to play, and may have
// dressed its own hero anew.
void TellWhatHasChangedSinceTitle() {
    GameStateMessage::Send();
    PlayerCustomizationMessage::Send(*SessionData::FindInstance()->player);
}

// From now on this client's player steers the second hero, and the host's player the first one.
void JoinWithSecondHero() {
    const SessionData& session = *SessionData::FindInstance();
    GameMaster::SetCoopActive(true, {}, /*online=*/true);
    session.players.at(TorvexMultiplayer::kHostsHero)->isLocalPlayer = false;
    session.players.at(TorvexMultiplayer::kClientsHero)->isLocalPlayer = true;
}

// The client begins to play in the run that the host has sent. StoreHostsRun has put that in the place of the stored
// one, so it is continued like a run of this player's own.
void EnterHostsRun(int worldIndex) {
    JoinWithSecondHero();
    World::FindInstance()->worldIndex = worldIndex;
    MainPanel::ContinueSavedGame(/*fromObject=*/{}); // no screen has to close: the list of games is closed already
}
}

// Returns whether the client can get at this moment what it waits for: the whole run, or only the new page if it plays
// along already.
bool TorvexMultiplayer::MayShareRun() const {
    const bool isInRoom = GameMaster::gm->GetGameState() == GameMaster::GameState::Gameplay;
    if (!isInRoom && !IsBetweenTwoPages()) return false;
    const bool playsAlong = clientNeedsNextPageWorldData;
    if (playsAlong) return MayShareNewPage();
    const World& world = *World::FindInstance();
    return isInRoom ? MayJoinInRoom(world) : MayJoinBetweenPages(world);
}

// Called in each frame on the host. A client that joins waits for the whole run, and one that plays along for each new
// page. Both get it at the next moment in which that is possible.
void TorvexMultiplayer::SendClientWorldDataIfNeeded() {
    const bool isClientWaiting = clientNeedsInitialWorldData || clientNeedsNextPageWorldData;
    if (!isClientWaiting) return;
    if (HasClientGivenUp(*this))
        ClearSessionState(); // nobody waits any more
    else if (MayShareRun())
        SendClientWorldData();
    else
        TellWhyClientWaits();
}

// The client's player reads what keeps the host busy, and the host's player reads who has come.
void TorvexMultiplayer::TellWhyClientWaits() {
    if (clientNeedsInitialWorldData) RequestGameStateMessage::instance().SayWhatHostIsDoing();
    if (needToShowClientJoinedNotification) TellThatClientHasJoined();
}

// Tells the host's player, as soon as the name is known and no page loads.
void TorvexMultiplayer::TellThatClientHasJoined() {
    const PlatformerCharacter2D& client = *SessionData::FindInstance()->players.at(kClientsHero);
    const bool isPageLoading = GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld;
    if (IsPlayerNameInvalid(client) || isPageLoading) return;
    needToShowClientJoinedNotification = false;
    UIRoot::Get()->UIOnlineSessionNotification()->EnableAndSetMessage("OnlineSessionNotification.PlayerJoined",
                                                                      client.playerInfo.userName);
}

// Sends the run as it is now, and holds the game until the client has loaded it.
void TorvexMultiplayer::SendClientWorldData() {
    const bool isJoining = clientNeedsInitialWorldData;
    clientNeedsInitialWorldData = false; // before anything is sent, because all messages are dropped while it is set
    if (isJoining) WelcomeClient();
    HoldGameForClient(isJoining ? "OnlineSessionStatus.ClientIsConnecting" : UIOnlineSessionStatus::kClientIsLoading);
    SendRun();
}

// The client is about to get the run. If it has asked for that in the middle of a run, it also gets its hero only now.
void TorvexMultiplayer::WelcomeClient() {
    const bool hasHero = !clientIsAwaitingToBeAddedToSession;
    clientIsAwaitingToBeAddedToSession = false;
    if (hasHero)
        TellWhatHasChangedSinceTitle();
    else
        RequestGameStateMessage::instance().HandleGameStateRequest();
}

// The client loads the run or the page from now on. The game stands still, and its player reads the reason, until
// CheckIfClientIsDoneLoading ends that.
void TorvexMultiplayer::HoldGameForClient(const char* reason) {
    UIOnlineSessionStatus& notice = *UIRoot::Get()->onlineSessionStatusUi;
    notice.EnableAndSetMessage(reason);
    needToShowClientJoinedNotification = false; // the player reads it there, too
    clientNeedsNextPageWorldData = false;
    isAwaitingForClientLoading = true;
    remotePlayerGameState = GameMaster::GameState::LoadingWorld; // until the client says something else
    GameMaster::gm->Pause(notice.Object());                      // until the notice is hidden
}

// The client has loaded the run, or is lost.
void TorvexMultiplayer::EndWaitForClient() {
    if (!isAwaitingForClientLoading) return;
    isAwaitingForClientLoading = false;
    HideWait();
}

// Called in each frame on the host. Once it has sent the run, its game stands still, and goes on as soon as the client
// says that it is there.
void TorvexMultiplayer::CheckIfClientIsDoneLoading() {
    using enum GameMaster::GameState;
    const bool isClientThere = remotePlayerGameState == AwaitingForContinue || remotePlayerGameState == Gameplay;
    if (isAwaitingForClientLoading && isClientThere) PlayOnWithClient();
}

// The client has loaded the run, and the host's game goes on. Who has died since the run was written is told now.
void TorvexMultiplayer::PlayOnWithClient() {
    EndWaitForClient();
    GameOptions::FindInstance()->OnlinePauseIfNeeded(); // the client's player may still have to press Continue
    if (const Ref<WorldMap> map = World::FindInstance()->worldMap) map->GeneratePlayerIcons(); // of both heroes
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->isDead) PlayerDiedMessage::Send(*hero);
}

// Sends the texts of the run, packed, because a page is long.
void WorldStateMessage::Send() {
    const RunTexts texts = TextsOfCurrentRun();
    WorldStateMessage& message = instance();
    for (size_t i = 0; i < texts.size(); ++i) message.*kTexts[i].sent = StorageModule::Zip(texts[i]);
    message.currentWorldIndex = World::FindInstance()->worldIndex;
    message.Write();
}

// The host has sent its run. A client that joins begins to play in it, and one that plays along already gets the next
// page in this form, maybe before it has begun to wait for that.
void WorldStateMessage::Process() {
    if (currentWorldIndex < 0 || currentWorldIndex > kEpilogue) throw GameError("the host plays an unknown book");
    StoreHostsRun(Unpack(*this)); // throws if this game can't play it
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.hasPageComeEarly = !hub.isAwaitingForWorldData; // asked here, because the end of the wait changes the answer
    const bool isJoining = !SessionData::FindInstance()->IsCoOp(); // who plays along has a friend
    if (isJoining)
        EnterHostsRun(currentWorldIndex);
    else
        TakeOverHostsSkills();
    EndWaitForHost(hub);
}

void PlayerInitialStateMessage::Send(const PlatformerCharacter2D& hero) {
    SendValues(hero.playerInfo.playerId, hero.playerInfo.userName, hero.playerIndex, hero.fragsCount);
}

// The host says who plays this hero. It may be this device's player.
void PlayerInitialStateMessage::Process() {
    PlatformerCharacter2D& hero = *SessionData::FindInstance()->players.at(size_t(playerIndex));
    const std::optional<RoomMember> player = FindMember(actorNumber);
    if (!player) throw GameError("a hero is played by somebody who isn't here");
    CheckMayPlay(*player, playerIndex);
    GiveIfFree(hero, *player);
    hero.isLocalPlayer = hero.playerInfo.playerId == TorvexMultiplayer::Lobby()->service.LocalNumber();
    if (hero.isLocalPlayer) GameMaster::gm->currentPlayerIndex = playerIndex;
}
