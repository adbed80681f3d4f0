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
}

void LobbiesListPanel::Created() {
    for (int i = 0; i < kRows; ++i) {
        const Ref<LobbyRow> row = lobbyRows.emplace_back(Instantiate(rowPrefab, rows));
        row->button->clicked.Add(*this, [this, row] { OnLobbyClick(row->lobby); });
    }
}

void LobbiesListPanel::Opened() {
    lobbyOffset = goBackFrameDelay = calls = 0;
    untilCall = 0;
    const std::string name = LocalGamesService::UserName();
    Service().SetName(name);
    TorvexMultiplayer::GetLocalPlayer()->playerInfo.userName = name;
    ownName->text = LocalizedText("LobbiesList.OwnName");
    CommonTools::ReplaceAll(ownName->text, "[#V]", name);
    if (bringsRoomServer && !ownServer) {
        try {
            ownServer = std::make_unique<RoomServerThread>();
        } catch (const std::exception& error) {
            Log(error.what(), " If another game on this machine has brought one, that will do.");
        }
    }
    if (!isGoingToContinue) {
        lobbyListRequest = std::make_shared<LobbyListRequest>();
        OnlineRequestsModule::Get()->AddRequest(lobbyListRequest);
    }
    updateLobbyList();
    Menu().ShowHowToGoBack(*this, [this] { GoBack(); });
    hostPublicSessionButton->Select();
}

void LobbiesListPanel::Disabled() {
    isGoingToContinue = false;
    lobbyListRequest = nullptr;
    joinLobbyRequest = nullptr;
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    if (!hub || !TorvexMultiplayer::Lobby()) return; // the game ends
    if (!IsPlayedOnline()) Service().Disconnect();
}

void LobbiesListPanel::Update() {
    untilCall -= Time::UnscaledDelta();
    if (untilCall <= 0 && Service().Connect()) { // again and again, because the friend may start later
        ++calls;
        untilCall = kBetweenCalls;
    }
    goBackFrameDelay = IsJoining() ? 0 : goBackFrameDelay + 1;
    updateLobbyList();
    UpdatePrompts();
    if (EventSystem::IsNothingSelected()) hostPublicSessionButton->Select();
    FollowSessionHandle();

    if (joinLobbyRequest && joinLobbyRequest->IsFinished) {
        if (!joinLobbyRequest->failure) return OnlineSessionJoined();
        TorvexMultiplayer::Lobby()->isHost = true; // whoever joins nobody is his own host
        if (sessionHandle == "join") LookFurther();
    }
    if (MainMenu::WasCancelPressed()) GoBack();
}

// Following a friend's invitation waits like a press until the last screen has faded.
void LobbiesListPanel::FollowSessionHandle() {
    if (GameOptions::FindInstance()->blockInput) return;
    if (sessionHandle == "host" && hostPublicSessionButton->interactable) OnClickHostPublic();
    if (sessionHandle != "join" || !lobbyListRequest || joinLobbyRequest) return;
    const auto canJoin = [](const LobbyInfo& lobby) {
        return lobby.numMembers < 2 && lobby.version == OnlineVersion();
    };
    const auto found = std::ranges::find_if(lobbyListRequest->lobbies, canJoin);
    if (found != lobbyListRequest->lobbies.end()) JoinLobby(*found);
}

// Somebody else was quicker, or the host is gone: the next list will tell.
void LobbiesListPanel::LookFurther() {
    const std::string tried = std::exchange(joinLobbyRequest, nullptr)->roomName;
    std::erase_if(lobbyListRequest->lobbies, [&](const LobbyInfo& lobby) { return lobby.roomName == tried; });
}

void LobbiesListPanel::OnLobbyClick(const LobbyInfo& lobby) {
    if (joinLobbyRequest) return;
    sessionHandle.clear();
    JoinLobby(lobby);
}

void LobbiesListPanel::JoinLobby(const LobbyInfo& lobby) {
    TorvexMultiplayer::Get()->gameStateReceived = false;
    joinLobbyRequest = std::make_shared<JoinLobbyRequest>(lobby.roomName, lobby.version);
    OnlineRequestsModule::Get()->AddRequest(joinLobbyRequest);
}

void LobbiesListPanel::OnlineSessionJoined() {
    sessionHandle.clear();
    // The mode changes only now, because a join that fails must not end like a session.
    TorvexMultiplayer::Get()->multiplayerMode = TorvexMultiplayer::MultiplayerMode::Public;
    Object().SetActive(false);
    UIRoot::Get()->UIButtons()->DeactivateAllButtons(); // the screen that waits has its own way back
    TorvexMultiplayer::Get()->SessionJoined();
}

void LobbiesListPanel::OnClickHostPublic() {
    if (IsJoining() || !Service().InLobby()) return;
    sessionHandle.clear();
    GameData& data = *GameData::FindInstance();
    if (data.gameMode > GameData::GameMode::Harder) { // the special modes are for one player
        if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
        data.gameMode = GameData::GameMode::Normal;
    }
    GameplayTools::SetLocalPlayerID();
    TorvexMultiplayer::Get()->CreateNewSession(TorvexMultiplayer::MultiplayerMode::Public);
    if (isGoingToContinue)
        MainPanel::ContinueSavedGame(Object());
    else
        UIRoot::Get()->MainPanel()->PlayButton();
    Object().SetActive(false);
}

void LobbiesListPanel::GoBack() {
    if (goBackFrameDelay <= kSettling) return;
    sessionHandle.clear();
    Menu().Back(Object());
}

void LobbiesListPanel::TurnPage(int step) {
    const int offset = lobbyOffset + step * kRows;
    if (offset >= 0 && lobbyListRequest && offset < ssize(lobbyListRequest->lobbies)) lobbyOffset = offset;
}

void LobbiesListPanel::OnPointerClick(const Ref<SceneObject>& arrow, const Pointer&) {
    TurnPage(arrow.Get() == &arrowUp->Object() ? -1 : 1);
}

std::string LobbiesListPanel::Problem() const {
    const bool isRefused = TorvexMultiplayer::Lobby()->isRefused;
    if ((isRefused || calls > 1) && !Service().IsConnected()) {
        std::string text = LocalizedText(isRefused ? "LobbiesList.ServerDiffers" : "LobbiesList.NoServer");
        if (isGoingToContinue) text += ' ' + LocalizedText("LobbiesList.ContinueWithoutServer");
        CommonTools::ReplaceAll(text, "[#V]", EscapeTags(Service().Server()));
        return text;
    }
    if (isGoingToContinue) return "";
    const char* key;
    if (!lobbyListRequest->HasAnswer())
        key = "Searching";
    else if (lobbyListRequest->lobbies.empty())
        key = bringsRoomServer ? "NoGamesHere" : "NoGamesFound";
    else if (IsUpdateNeeded(lobbyListRequest->lobbies))
        key = "UpdateNeeded";
    else if (joinLobbyRequest && joinLobbyRequest->IsFinished)
        key = !joinLobbyRequest->hasOwnVersion  ? "VersionMismatch"
              : joinLobbyRequest->slotAvailable ? "Failed"
                                                : "Full";
    else
        return "";
    return LocalizedText(Join("LobbiesList.", key));
}

void LobbiesListPanel::updateLobbyList() {
    // A server that is there answers while the screen slides in; a button that turns grey for so short a time blinks.
    const bool isSlidingIn = GetComponent<Animator>()->State().tag != "Idle";
    hostPublicSessionButton->interactable =
        (Service().InLobby() || isSlidingIn) && !IsJoining() && sessionHandle != "join";
    caption->text = Problem();
    const bool hasRows = caption->text.empty() && !isGoingToContinue;
    const std::vector<LobbyInfo> lobbies = hasRows ? lobbyListRequest->lobbies : std::vector<LobbyInfo>();
    const int count = int(lobbies.size());
    if (lobbyOffset >= count) lobbyOffset = std::max(0, count - 1) / kRows * kRows;
    arrowUp->interactable = lobbyOffset > 0;
    arrowDown->interactable = lobbyOffset + kRows < count;
    prevPage->SetActive(arrowUp->interactable);
    nextPage->SetActive(arrowDown->interactable);
    rows->SetActive(hasRows);
    caption->Object().Parent()->SetActive(!caption->text.empty());

    const Ref<LobbyRow> selected = SelectedRow();
    const std::string room = selected ? selected->lobby.roomName : "";
    for (int i = 0; i < kRows; ++i) {
        if (lobbyOffset + i >= count) {
            lobbyRows[size_t(i)]->Object().SetActive(false);
            continue;
        }
        const LobbyInfo& lobby = lobbies[size_t(lobbyOffset + i)];
        lobbyRows[size_t(i)]->Show(lobby, joinLobbyRequest && joinLobbyRequest->roomName == lobby.roomName);
    }
    // Games come and go, but the selected row must go on showing the same one.
    const auto showsRoom = [&](const Ref<LobbyRow>& row) {
        return row->Object().IsActive() && row->lobby.roomName == room;
    };
    if (!selected || showsRoom(selected)) return;
    const auto moved = std::ranges::find_if(lobbyRows, showsRoom);
    (moved == lobbyRows.end() ? hostPublicSessionButton : (*moved)->button)->Select();
}

Ref<LobbyRow> LobbiesListPanel::SelectedRow() const {
    const Ref<EventSystem> events = EventSystem::Current();
    const Ref<SceneObject> selected = events ? events->Selected() : nullptr;
    return selected ? selected->GetComponent<LobbyRow>() : nullptr;
}

void LobbiesListPanel::UpdatePrompts() {
    UIButtons& prompts = *Menu().buttons;
    const Ref<SceneObject>& join = prompts.RightButtons.at(0);
    const bool canJoin = SelectedRow() && !joinLobbyRequest;
    if (canJoin == join->IsActiveSelf()) return;
    if (!canJoin) return prompts.DeactivateButton(join);
    prompts.SetSideButton(join, Prompt::Confirm.Saying("Join"));
    prompts.DisableButtonComponent(join);
}
