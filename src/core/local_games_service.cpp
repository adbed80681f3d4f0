#include "core/local_games_service.h"

#include "core/profile/storage_module.h"
#include "engine/data/files.h"
#include "engine/data/parse_record.h"
#include "engine/data/preferences.h"
#include "engine/log.h"

#include <nlohmann/json.hpp>

#include <cstdio>
#include <random>

namespace {
constexpr size_t kLongestBoard = 300; // rows

bool MayTouchFiles() {
    return !StorageModule::Get().useLocalStorage && !StorageModule::Get().storageDisabled;
}

bool IsBoardOfTotals(LocalGamesService::Board board) {
    using enum LocalGamesService::Board;
    return board == TotalEnemiesKilled || board == TotalInkCollected;
}

// Puts the best scores first, and drops the lowest of a long list.
void Rank(std::vector<LocalGamesService::Score>& scores) {
    std::ranges::stable_sort(scores, std::greater(), &LocalGamesService::Score::score);
    if (scores.size() > kLongestBoard) scores.resize(kLongestBoard);
}

// Adds the entries of a damaged list that can still be read.
template <class T> void AddReadable(std::vector<T>& list, const Json& entries) {
    for (const Json& entry : entries) {
        try {
            T readable{};
            FromJson(readable, entry);
            list.push_back(std::move(readable));
        } catch (const std::exception&) { // this one is lost
        }
    }
}
}

// Returns the name that other players see online: a number by chance, which stays the same on this device.
std::string LocalGamesService::UserName() {
    constexpr const char* kNumber = "PlayerNumber";
    if (!Preferences::Has(kNumber)) {
        Preferences::SetInt(kNumber, int(1000 + std::random_device()() % 9000));
        Preferences::SaveInBackground();
    }
    return Join("Player ", Preferences::GetInt(kNumber));
}

std::string LocalGamesService::Path() {
    return folders::Saves() + "/records.json";
}

// Reads the file, if there is one. One that can't be read now stays as it is, and the service goes on with what it has.
void LocalGamesService::Load() {
    const std::optional<std::string> text = MayTouchFiles() ? ReadFile(Path()) : std::nullopt;
    const bool isThere = text || !IsMissing(Path());
    isUnread_ = isThere && !text;
    if (text) TakeUp(ReadOrRescue(*text));
    if (isUnread_) {
        LogWarning(Path(), " can't be read. It stays as it is.");
        StorageModule::Tell("SaveFile.RecordsNotRead");
    }
}

// The file may be read late, after a while in which that failed. What the player has won meanwhile is added to it.
void LocalGamesService::TakeUp(File stored) {
    const File wonMeanwhile = std::move(file_);
    file_ = std::move(stored);
    for (Table& board : file_.boards) Rank(board.scores);
    AddAll(wonMeanwhile);
}

// Throws when any of it is damaged.
LocalGamesService::File LocalGamesService::ReadWhole(std::string_view text) {
    File stored;
    stored.boards.clear(); // the text must have them all itself
    FromJson(stored, text);
    if (stored.boards.size() != Index(Board::NumBoards)) throw GameError("it has other boards");
    return stored;
}

// Returns what the text of the file says. A damaged file is set aside, and replaced by what can still be read of it.
LocalGamesService::File LocalGamesService::ReadOrRescue(const std::string& text) {
    try {
        return ReadWhole(text);
    } catch (const std::exception& fault) {
        LogWarning(Path(), " is damaged and is set aside: ", fault.what());
        std::rename(Path().c_str(), (Path() + ".damaged").c_str());
        hasChanged_ = true; // so SaveIfChanged writes the new one
        return Rescue(text);
    }
}

// Returns all but the entries that can't be read.
LocalGamesService::File LocalGamesService::Rescue(std::string_view damaged) {
    File rescued; // its boards are there, and empty
    try {
        const Json file = ParseRecord(damaged);
        AddReadable(rescued.achievements, file.value("achievements", Json()));
        const Json boards = file.value("boards", Json());
        for (size_t i = 0; i < std::min(boards.size(), rescued.boards.size()); ++i)
            if (boards.at(i).is_object()) AddReadable(rescued.boards[i].scores, boards[i].value("scores", Json()));
    } catch (const std::exception&) { // the rest is no record
    }
    return rescued;
}

// Returns whether the file is read, or missing. If it couldn't be read before, this tries again.
bool LocalGamesService::CanBeRead() {
    if (isUnread_) Load();
    return !isUnread_;
}

// Adds what another file holds to this one.
void LocalGamesService::AddAll(const File& won) {
    for (const std::string& achievement : won.achievements) Unlock(achievement);
    for (size_t i = 0; i < won.boards.size(); ++i) {
        const std::vector<Score>& bestFirst = won.boards[i].scores;
        // Report takes only what beats the player's former best. So the lowest comes first, and all of them are taken.
        for (const Score& score : bestFirst | std::views::reverse) Report(Board(i), score);
    }
}

// Called in each frame. Another thread writes the file, one time after the other. What couldn't be written is tried
// again with the next change, or when the program ends.
void LocalGamesService::SaveIfChanged() {
    const bool wasBegun = writing_.valid();
    const bool isStillWriting = wasBegun && writing_.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    if (isStillWriting) return;
    if (wasBegun) NoteHowWritingWent();
    if (hasChanged_ && MayTouchFiles()) WriteUnlessUnread();
}

void LocalGamesService::NoteHowWritingWent() {
    hasFailed_ = !writing_.get(); // after which `writing_` isn't valid any more
    if (hasFailed_) LogWarning("Could not write ", Path());
}

// Has another thread write the file, but not over one that can't be read: that may have older records.
void LocalGamesService::WriteUnlessUnread() {
    hasChanged_ = false; // comes first, or this would be tried in each frame
    if (!CanBeRead()) {
        hasFailed_ = true; // Finish tries once more, before the program ends
        return;
    }
    writing_ = std::async(std::launch::async, [path = Path(), text = ToJson(file_)] { return WriteFile(path, text); });
}

// Waits until all is written, before the program ends. What couldn't be written before is tried once more.
void LocalGamesService::Finish() {
    if (hasFailed_) hasChanged_ = true; // a full disk may have space again
    SaveIfChanged();
    while (writing_.valid()) {
        writing_.wait();
        SaveIfChanged(); // takes note that this is done, and writes what has changed meanwhile
    }
}

void LocalGamesService::Unlock(const std::string& achievementId) {
    if (IsUnlocked(achievementId)) return;
    file_.achievements.push_back(achievementId);
    hasChanged_ = true;
}

bool LocalGamesService::IsUnlocked(const std::string& achievementId) const {
    return std::ranges::count(file_.achievements, achievementId) > 0;
}

// Enters a player's score on a board if it beats his best one there. A board of totals has one row for each player, and
// the others have one for each run. If this run has a row already, `formerScoreOfRun` is what that says; else it is 0.
void LocalGamesService::Report(Board board, const Score& reached, int formerScoreOfRun) {
    std::vector<Score>& scores = file_.boards.at(Index(board)).scores; // the best ones come first
    const auto best = std::ranges::find(scores, reached.username, &Score::username);
    const bool hasRow = best != scores.end();
    const int scoreToBeat = hasRow ? best->score : 0;
    if (reached.score <= scoreToBeat) return;

    const bool isRowOfThisRun = hasRow && best->score == formerScoreOfRun;
    const bool isRowOfTotal = hasRow && IsBoardOfTotals(board);
    if (isRowOfThisRun || isRowOfTotal) scores.erase(best); // the new row replaces it
    scores.push_back(reached);
    Rank(scores);
    hasChanged_ = true;
}
