#include "core/game_master.h"
#include "engine/log.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "presentation/devices/android_game_center.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/main_menu.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

#include <bit>

namespace {
// Returns the bytes of the UTF-8 text's first character. The first one begins with as many ones as there are bytes.
std::string_view FirstCharacterOf(std::string_view text) {
    const int bytes = std::countl_one(uint8_t(text[0]));
    return text.substr(0, size_t(std::max(1, bytes))); // plain ASCII has none, and is one byte
}

// Returns the number of a character from its UTF-8 bytes. Of several, the first one begins with as many set bits as
// there are bytes, and each further one has six bits of the number.
char32_t DecodeUtf8(std::string_view bytes) {
    const auto lead = uint8_t(bytes[0]);
    if (bytes.size() == 1) return lead;
    char32_t character = lead & (0x7f >> bytes.size());
    for (const char next : bytes.substr(1)) character = character << 6 | (next & 0x3f);
    return character;
}

// Returns the UTF-8 text with "?" in place of each character that the label's font lacks.
std::string Writable(std::string_view text, const Label& label) {
    const Font& font = label.font ? *label.font : *Font::Find("text");
    std::string shown;
    while (!text.empty()) {
        const std::string_view character = FirstCharacterOf(text);
        shown += font.Has(DecodeUtf8(character)) ? character : "?";
        text.remove_prefix(character.size());
    }
    return shown;
}
}

// A row of a leaderboard.
class LeaderboardEntry : public Component {
public:
    Ref<Label> id, playerName, score;
    FIELDS(id, playerName, score)

    void SetEntry(int rank, std::string_view name, int points) {
        Object().SetActive(true);
        id->text = std::to_string(rank);
        const bool isNameless = name == "Player";
        playerName->text = isNameless ? LocalizedText("Player") : EscapeTags(Writable(name, *playerName));
        score->text = std::to_string(points);
    }
};
COMPONENT(LeaderboardEntry)

// Shows the games service's boards, one at a time and page by page. It fetches a window of six pages at once.
class LeaderboardPanel : public Component, public MenuScreen {
public:
    using Board = LocalGamesService::Board;
    static constexpr int ENTRIES_PER_PAGE = 15, kPagesInWindow = 6;
    static constexpr int NUM_ENTRIES_FETCH =
        kPagesInWindow * ENTRIES_PER_PAGE + 1; // the extra row shows that more follow
    static constexpr int NUM_LEADERBOARDS_TYPES = int(Board::NumBoards);
    static constexpr Board CategoryOrder[] = {Board::TotalEnemiesKilled, Board::TotalInkCollected,
                                              Board::HighestComboNew, Board::EnemiesKilledSessionNew,
                                              Board::InkPerSessionNew};
    struct LeaderboardData {
        int rank = 0, score = 0;
        std::string username;
    };

    Ref<SceneObject> rows; // holds the entries
    Ref<LeaderboardEntry> entryPrefab, playerEntry;
    Ref<SceneObject> prevPageButton, nextPageButton, prevTabButton, nextTabButton;
    Ref<SceneObject> loadingAllIcon, offlineObject, emptyObject;
    Ref<Label> leaderboardName;
    FIELDS(rows, entryPrefab, playerEntry, prevPageButton, nextPageButton, prevTabButton, nextTabButton, loadingAllIcon,
           offlineObject, emptyObject, leaderboardName)

    void OnButtonChangePage(int change) {
        if (MayTurn(change, *prevPageButton, *nextPageButton)) changePage(change > 0 ? 1 : -1);
    }
    void OnButtonNextTab(int change) {
        if (MayTurn(change, *prevTabButton, *nextTabButton)) changeTab(change > 0 ? 1 : -1);
    }
    OPERATIONS(OnButtonChangePage, OnButtonNextTab)

    void Created() override {
        for (int i = 0; i < ENTRIES_PER_PAGE; ++i) entries.push_back(Instantiate(entryPrefab, rows));
    }

    void Opened() override {
        hasFinishedAllFlag = hasFinishedPlayerFlag = false;
        offlineObject->SetActive(false);
        currentId = 0;
        changeTab(0);
        Menu().ShowHowToGoBack(*this, [this] { ClosePanel(); });
    }

    void Update() override {
        if (!IsFetching() && MainMenu::WasCancelPressed()) ClosePanel();
    }

    // Runs after all input, so that a board that the service has at hand is shown in the frame that asked for it.
    void LateUpdate() override {
        AnswerRequests();
        checkIfShouldFill();
        loadingAllIcon->SetActive(IsFetching());
        Menu().buttons->LeftButtons.at(0)->SetActive(!IsFetching());
        // An empty board has no row to select.
        const bool hasRows = entries.front()->Object().IsActive();
        if (EventSystem::IsNothingSelected() && !IsFetching())
            EventSystem::Current()->Select(hasRows ? entries.front()->Object() : nextTabButton);
    }

private:
    bool IsFetching() const { return currentIdRequestedAll || currentIdRequestedUser; }
    bool MayTurn(int change, const SceneObject& back, const SceneObject& forth) const {
        return !IsFetching() && change != 0 && (change > 0 ? forth : back).IsActiveSelf();
    }

    void ClosePanel() {
        currentIdRequestedAll = currentIdRequestedUser = std::nullopt;
        Menu().buttons->DeactivateAllButtons();
        Menu().Back(Object());
    }

    // Shows the board beside this one, from its top.
    void changeTab(int change) {
        HideNavigation();
        currentId = std::clamp(currentId + change, 0, NUM_LEADERBOARDS_TYPES - 1);
        currentPage = 0;
        leaderboardName->text = LocalizedText(Join("MainMenu.Leaderboards.", NameOf(CategoryOrder[currentId])));
        requestAllData(CategoryOrder[currentId], 0);
        requestUserData(CategoryOrder[currentId]);
    }

    // Pages outside the window that was fetched have to be fetched first.
    void changePage(int change) {
        currentPage += change;
        const int window = currentPage / kPagesInWindow;
        const int offset = window * kPagesInWindow * ENTRIES_PER_PAGE;
        const bool isFetched = offset == windowOffset;
        if (isFetched)
            fillEntries();
        else
            requestAllData(CategoryOrder[currentId], offset);
    }

    void requestAllData(Board board, int startOffset) {
        currentIdRequestedAll = board;
        windowOffset = startOffset;
        HideRows();
    }

    void requestUserData(Board board) {
        currentIdRequestedUser = board;
        hasFinishedPlayerFlag = false;
        playerEntry->Object().SetActive(false);
    }

    // Every request ends here, also without a service: the page can't be left while one is open.
    void AnswerRequests() {
        if (!currentIdRequestedAll && !currentIdRequestedUser) return;
        const Ref<AndroidGameCenter> center = AndroidGameCenter::androidGameCenter;
        const bool isThere = center && center->service.CanBeRead();
        if (currentIdRequestedAll) {
            leaderboardsData.clear();
            if (isThere) ReadWindow(center->service.Scores(*currentIdRequestedAll));
            OnAllFinish(isThere);
        }
        if (currentIdRequestedUser) {
            userLeaderboardData.reset();
            if (isThere) ReadOwnRow(center->service.Scores(*currentIdRequestedUser));
            OnPlayerFinish(isThere);
        }
    }

    void ReadWindow(const std::vector<LocalGamesService::Score>& scores) {
        for (int i = windowOffset; i < std::min(int(scores.size()), windowOffset + NUM_ENTRIES_FETCH); ++i)
            leaderboardsData.push_back({i + 1, scores[size_t(i)].score, scores[size_t(i)].username});
    }

    void ReadOwnRow(const std::vector<LocalGamesService::Score>& scores) {
        const auto own = std::ranges::find(scores, GameMaster::gm->playerName, &LocalGamesService::Score::username);
        if (own != scores.end()) userLeaderboardData = {int(own - scores.begin()) + 1, own->score, own->username};
    }

    void OnAllFinish(bool success) {
        Log("OnAllFinsh() ", success ? "True" : "False");
        currentIdRequestedAll.reset();
        hasFinishedAllFlag = true;
        requestAllResult = success;
    }

    void OnPlayerFinish(bool success) {
        Log("OnPlayerFinish() ", success ? "True" : "False");
        currentIdRequestedUser.reset();
        hasFinishedPlayerFlag = true;
        requestPlayerResult = success;
    }

    // Shows the board once both answers are there, the window of rows and the player's own row.
    void checkIfShouldFill() {
        if (!hasFinishedAllFlag || !hasFinishedPlayerFlag) return;
        hasFinishedAllFlag = false; // the player's own row stays, also when he turns to other pages of the board
        offlineObject->SetActive(!requestAllResult);
        emptyObject->SetActive(requestAllResult && leaderboardsData.empty());
        if (requestAllResult)
            fillEntries();
        else
            HideNavigation();
        if (const auto& own = userLeaderboardData; own && requestPlayerResult)
            playerEntry->SetEntry(own->rank, own->username, own->score);
    }

    // Shows the current page out of the window that was fetched.
    void fillEntries() {
        const int first = currentPage % kPagesInWindow * ENTRIES_PER_PAGE; // within the window
        const int fetched = int(leaderboardsData.size());
        HideRows();
        for (int i = 0; i < std::min(ENTRIES_PER_PAGE, fetched - first); ++i) {
            const LeaderboardData& row = leaderboardsData[size_t(first + i)];
            entries[size_t(i)]->SetEntry(currentPage * ENTRIES_PER_PAGE + i + 1, row.username, row.score);
        }
        GameplayTools::HighlightFirstButton(rows);
        prevTabButton->SetActive(currentId > 0);
        nextTabButton->SetActive(currentId < NUM_LEADERBOARDS_TYPES - 1);
        prevPageButton->SetActive(currentPage > 0);
        nextPageButton->SetActive(first + ENTRIES_PER_PAGE < fetched);
    }

    void HideRows() const {
        for (const Ref<LeaderboardEntry>& entry : entries) entry->Object().SetActive(false);
    }

    void HideNavigation() const {
        for (const auto& button : {prevPageButton, nextPageButton, prevTabButton, nextTabButton})
            button->SetActive(false);
    }

    std::vector<Ref<LeaderboardEntry>> entries;
    std::vector<LeaderboardData> leaderboardsData; // the window
    std::optional<LeaderboardData> userLeaderboardData;
    std::optional<Board> currentIdRequestedAll, currentIdRequestedUser; // while they are being fetched
    int windowOffset = 0;                                               // rows above the window
    int currentPage = 0, currentId = 0;                                 // `currentId` is the tab
    bool requestAllResult = false, requestPlayerResult = false;
    bool hasFinishedAllFlag = false, hasFinishedPlayerFlag = false;
};
COMPONENT(LeaderboardPanel)
