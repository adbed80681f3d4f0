#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

struct Bot;
struct Level;
class PlatformerCharacter2D;

// The book of what the players of this device have won. It is kept by looking on, so that nothing the game forgets is
// forgotten here, too. What flies to a hero counts from the moment in which it is thrown.
class Ledger {
public:
    using Amounts = std::map<std::string, int>; // by the names that a failure tells
    using Book = std::vector<Amounts>;          // one for each account

    ~Ledger();

    // In each frame. Returns what was won and isn't there any more, or an empty text. Tells the bot when it wins.
    std::string Check(Bot& bot);

private:
    struct Change {    // since the last frame
        bool hasEnded; // the run that was played then
        bool isJoined; // by a friend
        bool isInOtherRoom, isOnSamePage;
    };

    void Open();
    void Write() const;
    std::string FindLoss(const Book& before, const Book& now, int excuses, const std::string& when) const;
    std::string FindGain(const Book& now) const;
    std::string CheckContinued(const Book& now) const;
    std::string CheckLastWills();
    std::string FollowLastWill(const PlatformerCharacter2D& hero);
    std::string FollowStoredRun(Book now, bool hasLeftRoom);
    void NoteWins(Bot& bot, const Book& now);
    Change ChangeSinceLastFrame() const;
    int ExcusesFor(const Change& change) const;
    static std::string Describe(const Change& change);
    void RememberFrame(Book now);

    bool isOpen_ = false;
    Book book_;                               // as the last frame left it
    Book stored_;                             // as the run was stored, for whoever continues it
    Book kept_;                               // as the profile was stored
    Amounts willed_;                          // what a last will leaves to the next run
    std::map<std::string, std::string> wins_; // tells of the last one, by name
    std::string storedText_;                  // the part of the run's record that changes only when it is stored
    std::weak_ptr<Level> room_, firstRoom_;   // the second is the page's
    bool wasAtTitle_ = true, wasPaying_ = false, wasNobodyLeft_ = false, wasBookOver_ = false;
    int heroes_ = 0;
    float runTime_ = 0; // seconds
};
