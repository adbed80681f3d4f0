#include "coop/lobby/lobbies_list_panel.h"

#include "common/current.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/local_games_service.h"
#include "core/profile/game_data.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(LobbiesListPanel)

using LobbyInfo = LobbyListRequest::LobbyInfo;

// A game that can be joined.
class LobbyRow : public Component {
public:
    Ref<Text> name, slots, mode, level;
    Ref<Button> button;
    FIELDS(name, slots, mode, level, button)

    LobbyInfo lobby;

    void Show(const LobbyInfo& shown, bool isJoining) {
        lobby = shown;
        name->text = isJoining ? LocalizedText("OnlineSessionStatus.JoiningSession") : EscapeTags(lobby.lobbyName);
        slots->text = Join(lobby.numMembers, "/2");
        mode->text = LocalizedText(Join("ChangeDifficultyPanel.Mode", lobby.difficulty));
        level->text = EscapeTags(lobby.progress);
        Object().SetActive(true);
    }
};
COMPONENT(LobbyRow)

namespace {
constexpr int kSettling = 3;       // frames after a join in which Back was meant for something else
constexpr float kBetweenCalls = 2; // seconds: the server may be one that refuses at once

NetworkService& Service() {
    return TorvexMultiplayer::Lobby()->service;
}

const BuildVersion& ThisBuild() {
    return *GameData::FindInstance()->BuildVersion();
}

// Returns the numbers of a version like "1.10", which is newer than "1.9".
std::vector<long> NumbersOf(const std::string& version) {
    std::vector<long> numbers;
    std::istringstream text(version);
    for (std::string part; std::getline(text, part, '.');) numbers.push_back(std::strtol(part.c_str(), nullptr, 10));
    return numbers;
}

// Returns whether the player would find a game to join if he had a newer version.
bool IsUpdateNeeded(const std::vector<LobbyInfo>& lobbies) {
    const std::vector<long> own = NumbersOf(ThisBuild().actualPCBuildVersion);
    const auto isOwn = [&](const LobbyInfo& lobby) { return NumbersOf(lobby.version) == own; };
    const auto isNewer = [&](const LobbyInfo& lobby) { return NumbersOf(lobby.version) > own; };
    return !ThisBuild().isDevBuild && std::ranges::none_of(lobbies, isOwn) && std::ranges::any_of(lobbies, isNewer);
}

// What the player has asked for when he started the game.
bool WantsToHost() {
    return LobbiesListPanel::sessionHandle == "host";
}
bool WantsToJoinAnyGame() {
    return LobbiesListPanel::sessionHandle == "join";
}
// It is fulfilled, or he has chosen something else on the screen.
void ForgetWishFromStart() {
    LobbiesListPanel::sessionHandle.clear();
}

// Whoever plays with a friend does it in the normal mode if his own is for one player. Such a mode may have lent the
// hero a look, and that goes with it.
void LeaveModeForOnePlayer() {
    GameData& data = *GameData::FindInstance();
    const bool isForOnePlayer = data.gameMode > GameData::GameMode::Harder; // such modes come last in the list
    if (!isForOnePlayer) return;
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
    data.gameMode = GameData::GameMode::Normal;
}

// Returns the key of the text that says why the player couldn't join the game that he chose.
std::string KeyOfFailure(const JoinLobbyRequest& join) {
    if (!join.hasOwnVersion) return "LobbiesList.VersionMismatch";
    return join.slotAvailable ? "LobbiesList.Failed" : "LobbiesList.Full";
}

// The prompt only names the key and can't be clicked, because the key presses the selected game itself.
void ShowJoinPrompt(const Ref<SceneObject>& prompt) {
    UIButtons& prompts = *Menu().buttons;
    prompts.SetSideButton(prompt, Prompt::Confirm.Saying("Join"));
    prompts.DisableButtonComponent(prompt);
}

// By this name friends find the game.
void TakeOwnName() {
    const std::string name = LocalGamesService::UserName();
    Service().SetName(name);
    TorvexMultiplayer::GetLocalPlayer()->playerInfo.userName = name;
}
}

void LobbiesListPanel::Created() {
    for (int i = 0; i < kRows; ++i) {
        const Ref<LobbyRow> row = lobbyRows.emplace_back(Instantiate(rowPrefab, rows));
        row->button->clicked.Add(*this, [this, row] { OnLobbyClick(row->lobby); });
    }
}

// Nothing that happened when the screen was open before matters now.
void LobbiesListPanel::BeginAnew() {
    lobbyOffset = 0; // the list begins with its first page
    goBackFrameDelay = 0;
    callsToServer = 0;
    untilCall = 0; // the first call comes at once
}

// Called each time that the screen opens. Whoever opens it has said before whether the stored run is to go on
// (`isGoingToContinue`).
void LobbiesListPanel::Opened() {
    BeginAnew();
    TakeOwnName();
    ShowOwnName();
    if (bringsRoomServer && !ownServer) StartOwnRoomServer();
    const bool canJoin = !isGoingToContinue; // nobody takes his own stored run into another one's game
    if (canJoin) SearchForGames();

    UpdateHostButton();
    updateLobbyList(); // also when nobody can join: then it says whether the server is there
    Menu().ShowHowToGoBack(*this, [this] { GoBack(); });
    hostPublicSessionButton->Select();
}

void LobbiesListPanel::ShowOwnName() const {
    ownName->text = LocalizedText("LobbiesList.OwnName");
    CommonTools::ReplaceAll(ownName->text, "[#V]", LocalGamesService::UserName());
}

void LobbiesListPanel::SearchForGames() {
    lobbyListRequest = std::make_shared<LobbyListRequest>();
    OnlineRequestsModule::Get()->AddRequest(lobbyListRequest);
}

// Called when the player has chosen no server. The game of one of the two friends is then the server for both.
void LobbiesListPanel::StartOwnRoomServer() {
    try {
        ownServer = std::make_unique<RoomServerThread>();
    } catch (const std::exception& error) {
        Log(error.what(), " If another game on this machine has brought one, that will do.");
    }
}

// A closed screen looks for no games. The server is still needed if a session has begun.
void LobbiesListPanel::Disabled() {
    isGoingToContinue = false;
    lobbyListRequest = nullptr;
    joinLobbyRequest = nullptr;
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    if (!hub || !TorvexMultiplayer::Lobby()) return; // the game ends
    const bool hasSessionBegun = IsPlayedOnline();
    if (!hasSessionBegun) Service().Disconnect();
}

// Keeps the screen up to date, and goes on once the device has joined a game.
void LobbiesListPanel::Update() {
    CallServer();
    goBackFrameDelay = IsJoining() ? 0 : goBackFrameDelay + 1; // frames since the last join has ended; see GoBack
    ShowWhatCanBeDone();
    HostOrJoinAsAskedAtStart();

    const bool hasJoinEnded = joinLobbyRequest && joinLobbyRequest->IsFinished;
    if (hasJoinEnded && !joinLobbyRequest->failure) return OnlineSessionJoined(); // which closes this screen
    if (hasJoinEnded) GiveUpJoining();
    if (MainMenu::WasCancelPressed()) GoBack();
}

// Shows the games that can be joined, and which buttons and keys do something just now.
void LobbiesListPanel::ShowWhatCanBeDone() {
    UpdateHostButton();
    updateLobbyList();
    UpdatePrompts();
    if (EventSystem::IsNothingSelected()) hostPublicSessionButton->Select();
}

// Whoever joins nobody is his own host. If the player wants to join any game, the next one is tried.
void LobbiesListPanel::GiveUpJoining() {
    TorvexMultiplayer::Lobby()->isHost = true;
    if (WantsToJoinAnyGame()) StrikeOffTriedGame();
}

// Called in each frame, because the friend may bring the server later. While it is connected, or being called, Connect
// does nothing and says so.
void LobbiesListPanel::CallServer() {
    untilCall -= Time::UnscaledDelta();
    if (untilCall > 0) return;
    const bool hasCalled = Service().Connect();
    if (!hasCalled) return;
    ++callsToServer;
    untilCall = kBetweenCalls;
}

// Whoever has said when he started the game that he wants to host or to join need not press anything here. Once he has
// got what he wanted, his wish is forgotten.
void LobbiesListPanel::HostOrJoinAsAskedAtStart() {
    const bool isLastScreenFading = GameOptions::FindInstance()->blockInput;
    if (isLastScreenFading) return; // the player couldn't press anything yet either
    if (WantsToHost() && hostPublicSessionButton->interactable) OnClickHostPublic();
    if (WantsToJoinAnyGame()) JoinFirstWithPlace();
}

void LobbiesListPanel::JoinFirstWithPlace() {
    if (!lobbyListRequest || joinLobbyRequest) return;
    const auto hasPlace = [](const LobbyInfo& lobby) {
        return lobby.numMembers < 2 && lobby.version == OnlineVersion();
    };
    const auto found = std::ranges::find_if(lobbyListRequest->lobbies, hasPlace);
    if (found != lobbyListRequest->lobbies.end()) JoinLobby(*found);
}

// The game that couldn't be joined goes from the list, so that JoinFirstWithPlace takes another one. Somebody else was
// quicker, or the host is gone: the next list will tell.
void LobbiesListPanel::StrikeOffTriedGame() {
    const std::string tried = joinLobbyRequest->roomName;
    joinLobbyRequest = nullptr;
    std::erase_if(lobbyListRequest->lobbies, [&](const LobbyInfo& lobby) { return lobby.roomName == tried; });
}

void LobbiesListPanel::OnLobbyClick(const LobbyInfo& lobby) {
    if (joinLobbyRequest) return;
    ForgetWishFromStart();
    JoinLobby(lobby);
}

void LobbiesListPanel::JoinLobby(const LobbyInfo& lobby) {
    TorvexMultiplayer::Get()->gameStateReceived = false; // that was another host's
    joinLobbyRequest = std::make_shared<JoinLobbyRequest>(lobby.roomName, lobby.version);
    OnlineRequestsModule::Get()->AddRequest(joinLobbyRequest);
}

// Called when the device has entered a host's room. This screen closes, and another one waits for the host's run.
void LobbiesListPanel::OnlineSessionJoined() {
    TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    hub.multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public; // first, or closing would hang up on the server
    ForgetWishFromStart();
    Object().SetActive(false);
    UIRoot::Get()->UIButtons()->DeactivateAllButtons(); // the screen that waits has its own way back
    hub.SessionJoined();                                // asks the host for its run
}

// Opens a session that a friend can join, and then begins its run.
void LobbiesListPanel::OnClickHostPublic() {
    const bool canHost = !IsJoining() && Service().InLobby();
    if (!canHost) return;
    ForgetWishFromStart();
    LeaveModeForOnePlayer();
    GameplayTools::SetLocalPlayerID();
    TorvexMultiplayer::Get()->CreateNewSession(TorvexMultiplayer::MultiplayerMode::Public);
    BeginOrContinueRun();
    Object().SetActive(false); // last, because the screen forgets with that which of the two was asked for
}

// Goes on with the stored run if this screen was opened for that, or else begins a new one.
void LobbiesListPanel::BeginOrContinueRun() {
    if (isGoingToContinue)
        MainPanel::ContinueSavedGame(Object());
    else
        UIRoot::Get()->MainPanel()->PlayButton();
}

// The player wants to leave this screen for the menu.
void LobbiesListPanel::GoBack() {
    const bool wasJustJoining = goBackFrameDelay <= kSettling;
    if (wasJustJoining) return; // Back was meant for that
    ForgetWishFromStart();
    Menu().Back(Object());
}

void LobbiesListPanel::TurnPage(int step) {
    const int offset = lobbyOffset + step * kRows;
    if (offset >= 0 && lobbyListRequest && offset < ssize(lobbyListRequest->lobbies)) lobbyOffset = offset;
}

void LobbiesListPanel::OnPointerClick(const Ref<SceneObject>& arrow, const Pointer&) {
    TurnPage(arrow.Get() == &arrowUp->Object() ? -1 : 1);
}

// Returns the text that stands in place of the list, or none when there is nothing to say.
std::string LobbiesListPanel::Problem() const {
    const bool isRefused = TorvexMultiplayer::Lobby()->isRefused;
    const bool hasFirstCallFailed = callsToServer > 1; // or there would be no second one
    const bool isServerMissing = !Service().IsConnected() && (isRefused || hasFirstCallFailed);
    if (isServerMissing) return ProblemWithServer(isRefused);
    const bool hasList = !isGoingToContinue; // a stored run can only be hosted
    const std::string key = hasList ? KeyOfProblemWithGames() : "";
    return key.empty() ? "" : LocalizedText(key);
}

// The server may be there, but refuse this version of the game.
std::string LobbiesListPanel::ProblemWithServer(bool isRefused) const {
    std::string text = LocalizedText(isRefused ? "LobbiesList.ServerDiffers" : "LobbiesList.NoServer");
    if (isGoingToContinue) text += ' ' + LocalizedText("LobbiesList.ContinueWithoutServer");
    CommonTools::ReplaceAll(text, "[#V]", EscapeTags(Service().Server()));
    return text;
}

// Returns the key of the text that says why no game can be joined, or nothing if one can.
std::string LobbiesListPanel::KeyOfProblemWithGames() const {
    const std::vector<LobbyInfo>& lobbies = lobbyListRequest->lobbies;
    if (!lobbyListRequest->HasAnswer()) return "LobbiesList.Searching";
    if (lobbies.empty()) return bringsRoomServer ? "LobbiesList.NoGamesHere" : "LobbiesList.NoGamesFound";
    if (IsUpdateNeeded(lobbies)) return "LobbiesList.UpdateNeeded";
    const bool hasJoinFailed = joinLobbyRequest && joinLobbyRequest->IsFinished; // success closes this screen
    return hasJoinFailed ? KeyOfFailure(*joinLobbyRequest) : "";
}

void LobbiesListPanel::UpdateHostButton() {
    // A server that is there answers while the screen slides in; a button that turns grey for so short a time blinks.
    const bool isSlidingIn = GetComponent<Animator>()->State().tag != "Idle";
    const bool canHost = Service().InLobby() || isSlidingIn;
    hostPublicSessionButton->interactable = canHost && !IsJoining() && !WantsToJoinAnyGame();
}

// Shows the games that can be joined, a page of them at a time, or says why there are none.
void LobbiesListPanel::updateLobbyList() {
    const std::string problem = Problem();
    const bool hasRows = problem.empty() && !isGoingToContinue;
    const std::vector<LobbyInfo> lobbies = hasRows ? lobbyListRequest->lobbies : std::vector<LobbyInfo>();
    LeaveEmptyPage(int(lobbies.size()));
    UpdateArrows(int(lobbies.size()));
    rows->SetActive(hasRows);
    caption->text = problem;
    caption->Object().Parent()->SetActive(!problem.empty());
    ShowRows(lobbies);
}

// Games come and go, but the selection stays on the same one. So it is noted before the rows show others.
void LobbiesListPanel::ShowRows(const std::vector<LobbyInfo>& lobbies) {
    const Ref<LobbyRow> selected = SelectedRow();
    const std::string selectedRoom = selected ? selected->lobby.roomName : "";
    FillRows(lobbies);
    if (selected) KeepSelected(selected, selectedRoom);
}

// Games may have gone since the page was turned. Then the last one that still has some is shown.
void LobbiesListPanel::LeaveEmptyPage(int count) {
    const int startOfLastPage = std::max(0, count - 1) / kRows * kRows;
    if (lobbyOffset >= count) lobbyOffset = startOfLastPage;
}

void LobbiesListPanel::UpdateArrows(int count) {
    arrowUp->interactable = lobbyOffset > 0;
    arrowDown->interactable = lobbyOffset + kRows < count;
    prevPage->SetActive(arrowUp->interactable);
    nextPage->SetActive(arrowDown->interactable);
}

bool LobbiesListPanel::IsJoinAskedFor(const LobbyInfo& lobby) const {
    return joinLobbyRequest && joinLobbyRequest->roomName == lobby.roomName;
}

// Shows a page of games, one in each row. On the last page some rows may stay empty.
void LobbiesListPanel::FillRows(const std::vector<LobbyInfo>& lobbies) {
    for (size_t i = 0; i < lobbyRows.size(); ++i) {
        const size_t shown = size_t(lobbyOffset) + i;
        if (shown < lobbies.size())
            lobbyRows[i]->Show(lobbies[shown], IsJoinAskedFor(lobbies[shown]));
        else
            lobbyRows[i]->Object().SetActive(false);
    }
}

// The selected game may have moved to another row, or be gone.
void LobbiesListPanel::KeepSelected(const Ref<LobbyRow>& selected, const std::string& roomName) {
    const auto showsRoom = [&](const Ref<LobbyRow>& row) {
        return row->Object().IsActive() && row->lobby.roomName == roomName;
    };
    if (showsRoom(selected)) return;
    const auto moved = std::ranges::find_if(lobbyRows, showsRoom);
    const bool isGone = moved == lobbyRows.end();
    (isGone ? hostPublicSessionButton : (*moved)->button)->Select();
}

Ref<LobbyRow> LobbiesListPanel::SelectedRow() const {
    const Ref<EventSystem> events = EventSystem::Current();
    const Ref<SceneObject> selected = events ? events->Selected() : nullptr;
    return selected ? selected->GetComponent<LobbyRow>() : nullptr;
}

// While a game is selected, a prompt says by which key it is joined.
void LobbiesListPanel::UpdatePrompts() {
    const Ref<SceneObject>& prompt = Menu().buttons->RightButtons.at(0);
    const bool isShown = prompt->IsActiveSelf();
    const bool canJoin = SelectedRow() && !joinLobbyRequest;
    if (canJoin && !isShown) ShowJoinPrompt(prompt);
    if (!canJoin && isShown) Menu().buttons->DeactivateButton(prompt);
}
