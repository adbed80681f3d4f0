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

void Rank(std::vector<LocalGamesService::Score>& scores) {
    std::ranges::stable_sort(scores, std::greater(), &LocalGamesService::Score::score);
    if (scores.size() > kLongestBoard) scores.resize(kLongestBoard);
}

template <class T> void AddReadable(std::vector<T>& list, const Json& entries) {
    for (const Json& entry : entries) {
        try {
            FromJson(list.emplace_back(), entry);
        } catch (const std::exception&) {
            list.pop_back();
        }
    }
}
}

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

void LocalGamesService::Load() {
    const std::optional<std::string> text = MayTouchFiles() ? ReadFile(Path()) : std::nullopt;
    isUnread_ = !text && !IsMissing(Path());
    if (isUnread_) {
        LogWarning(Path(), " can't be read. It stays as it is.");
        StorageModule::Tell("SaveFile.RecordsNotRead");
    }
    if (!text) return;
    File read{{}, {}};
    try {
        FromJson(read, std::string_view(*text));
        if (read.boards.size() != file_.boards.size()) throw GameError("it has other boards");
    } catch (const std::exception& fault) {
        LogWarning(Path(), " is damaged and is set aside: ", fault.what());
        std::rename(Path().c_str(), (Path() + ".damaged").c_str());
        read = Rescue(*text);
        hasChanged_ = true;
    }
    for (Table& board : read.boards) Rank(board.scores);
    std::swap(file_, read);
    AddAll(read);
}

LocalGamesService::File LocalGamesService::Rescue(std::string_view damaged) {
    File rescued;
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

bool LocalGamesService::CanBeRead() {
    if (isUnread_) Load();
    return !isUnread_;
}

void LocalGamesService::AddAll(const File& won) {
    for (const std::string& achievement : won.achievements) Unlock(achievement);
    for (size_t i = 0; i < won.boards.size(); ++i)
        for (const Score& score : won.boards[i].scores | std::views::reverse) Report(Board(i), score);
}

void LocalGamesService::SaveIfChanged() {
    if (writing_.valid()) {
        if (writing_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        hasFailed_ = !writing_.get();
        if (hasFailed_) LogWarning("Could not write ", Path());
    }
    if (!MayTouchFiles() || !std::exchange(hasChanged_, false)) return;
    hasFailed_ |= !CanBeRead(); // then the end tries again
    if (isUnread_) return;
    writing_ = std::async(std::launch::async, [path = Path(), text = ToJson(file_)] { return WriteFile(path, text); });
}

void LocalGamesService::Finish() {
    hasChanged_ |= hasFailed_; // a full disk may have space again
    for (SaveIfChanged(); writing_.valid(); SaveIfChanged()) writing_.wait();
}

void LocalGamesService::Unlock(const std::string& achievementId) {
    if (IsUnlocked(achievementId)) return;
    file_.achievements.push_back(achievementId);
    hasChanged_ = true;
}

bool LocalGamesService::IsUnlocked(const std::string& achievementId) const {
    return std::ranges::count(file_.achievements, achievementId) > 0;
}

void LocalGamesService::Report(Board board, const Score& reached, int ofSameRun) {
    std::vector<Score>& scores = file_.boards.at(Index(board)).scores;
    const auto best = std::ranges::find(scores, reached.username, &Score::username);
    if (reached.score <= (best == scores.end() ? 0 : best->score)) return;
    if (best != scores.end() && (board >= Board::TotalEnemiesKilled || best->score == ofSameRun)) scores.erase(best);
    scores.push_back(reached);
    Rank(scores);
    hasChanged_ = true;
}
