#pragma once
#include "engine/data/fields.h"

#include <future>

// Takes the place of an online games service: achievements and leaderboards are kept in a file beside the save file,
// and nothing leaves the device.
class LocalGamesService {
public:
    CLASS_ENUM(Board, EnemiesKilledSessionNew, HighestComboNew, InkPerSessionNew, TotalEnemiesKilled, TotalInkCollected,
               NumBoards)
    struct Score {
        std::string username;
        int score = 0;
        FIELDS(username, score)
    };

    // What other players see online. It says nothing about the person, and stays the same on this device.
    static std::string UserName();
    static std::string Path();
    // A damaged file is set aside, and the service goes on with what can still be read of it. One that the disk
    // can't read stays as it is; what is won meanwhile is added once it can be.
    void Load();
    bool CanBeRead();     // tries again if that failed before
    void SaveIfChanged(); // returns at once; a thread writes the file
    void Finish();        // waits until all is written

    void Unlock(const std::string& achievementId);
    bool IsUnlocked(const std::string& achievementId) const;
    // A board of totals has one row for each player. A board of single runs keeps a player's earlier records, too, but
    // only one for each run.
    void Report(Board board, const Score& reached, int formerScoreOfRun = 0);
    const std::vector<Score>& Scores(Board board) const { return file_.boards.at(Index(board)).scores; } // best first

private:
    struct Table {
        std::vector<Score> scores;
        FIELDS(scores)
    };
    struct File {
        std::vector<std::string> achievements;
        std::vector<Table> boards = std::vector<Table>(Index(Board::NumBoards));
        FIELDS(achievements, boards)
    };

    static File ReadWhole(std::string_view text);
    File ReadOrRescue(const std::string& text);
    static File Rescue(std::string_view damaged);
    void TakeUp(File stored);
    void AddAll(const File& won);
    void NoteHowWritingWent();
    void WriteUnlessUnread();

    File file_;
    bool hasChanged_ = false, hasFailed_ = false;
    bool isUnread_ = false; // the file is there, but can't be read
    std::future<bool> writing_;
};
