#pragma once
#include "common/parts/forwarders.h"
#include "coop/lobby/lobby_requests.h"
#include "ui/panels/main_menu.h"

class LobbyRow;

// The screen for playing with a friend on another machine: it lists the games that can be joined, and hosts one.
class LobbiesListPanel : public Component, public MenuScreen, public IMyPointerClickHandler {
public:
    static constexpr int kRows = 10; // on a page

    static inline int64_t connectToLobby = 0; // an invitation that was accepted; 0: none
    // What the player asked for when he started the game: "host", or "join" for the first game that has a place for
    // him. The title then leads here by itself.
    static inline std::string sessionHandle;
    // Set when the player has chosen no room server. The game then brings one, and two friends need nothing else.
    static inline bool bringsRoomServer = false;

    bool isGoingToContinue = false; // the saved run will be continued, so only hosting is offered

    Ref<SceneObject> rows; // holds the rows, below their headings
    Ref<LobbyRow> rowPrefab;
    Ref<Text> caption;                   // says why there are no rows
    Ref<Text> ownName;                   // by which friends find this player's game
    Ref<Button> arrowUp, arrowDown;      // turn the page
    Ref<SceneObject> prevPage, nextPage; // the keys that do it, too
    Ref<Button> hostPublicSessionButton;
    FIELDS(rows, rowPrefab, caption, ownName, arrowUp, arrowDown, prevPage, nextPage, hostPublicSessionButton)

    void OnClickHostPublic();
    void TurnPage(int step);
    void OnPointerClick(const Ref<SceneObject>& arrow, const Pointer&) override;
    OPERATIONS(OnClickHostPublic, TurnPage)

    void Created() override;
    void Opened() override;
    void Update() override;
    void Disabled() override;

private:
    void BeginAnew();
    void OnLobbyClick(const LobbyListRequest::LobbyInfo& lobby);
    void ShowOwnName() const;
    void SearchForGames();
    void StartOwnRoomServer();
    void CallServer();
    void ShowWhatCanBeDone();
    void HostOrJoinAsAskedAtStart();
    void JoinFirstWithPlace();
    void JoinLobby(const LobbyListRequest::LobbyInfo& lobby);
    void GiveUpJoining();
    void StrikeOffTriedGame();
    void OnlineSessionJoined();
    void BeginOrContinueRun();
    void GoBack();

    void UpdateHostButton();
    void updateLobbyList();
    void LeaveEmptyPage(int count);
    void UpdateArrows(int count);
    void ShowRows(const std::vector<LobbyListRequest::LobbyInfo>& lobbies);
    bool IsJoinAskedFor(const LobbyListRequest::LobbyInfo& lobby) const;
    void FillRows(const std::vector<LobbyListRequest::LobbyInfo>& lobbies);
    void KeepSelected(const Ref<LobbyRow>& selected, const std::string& roomName);
    void UpdatePrompts();
    std::string Problem() const; // why there are no rows, if so
    std::string ProblemWithServer(bool isRefused) const;
    std::string KeyOfProblemWithGames() const;
    Ref<LobbyRow> SelectedRow() const;

    bool IsJoining() const { return joinLobbyRequest && !joinLobbyRequest->IsFinished; }

    std::vector<Ref<LobbyRow>> lobbyRows;
    std::shared_ptr<LobbyListRequest> lobbyListRequest; // none when a run is continued
    std::shared_ptr<JoinLobbyRequest> joinLobbyRequest;
    int lobbyOffset = 0;      // of the first row shown
    int goBackFrameDelay = 0; // frames since the last join ended
    int callsToServer = 0;
    float untilCall = 0; // seconds
    std::unique_ptr<RoomServerThread> ownServer;
};
