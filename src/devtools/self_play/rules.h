#pragma once
#include "devtools/self_play/errand.h"

// What must hold in every run, whatever was broken off before. Each rule has a name, and may be broken for a while: a
// door opens some time after the fight, a page needs its time to turn.
class Rules {
public:
    // In each frame. Returns what has been wrong for too long, or an empty text.
    std::string Check(const Bot& bot);

private:
    struct Rule {
        const char* name;
        bool (Rules::*holds)(const Bot& bot); // just now
    };
    static const Rule kRules[];

    bool SomebodyCanAct(const Bot& bot);
    bool PauseMenuOpens(const Bot& bot);
    bool MenuIsClosed(const Bot& bot);
    bool ClearedRoomOpens(const Bot& bot);
    bool OpeningLetsThrough(const Bot& bot);
    bool PageTurns(const Bot& bot);
    bool ThingsCanBeUsed(const Bot& bot);
    bool CombosRunOut(const Bot& bot);
    bool ChallengesCanBeWon(const Bot& bot);
    bool NumbersAreWithinLimits(const Bot& bot);

    void NoteWhatBothSee();

    std::vector<double> heldAt_; // for each rule, in seconds
    size_t screen_ = 0;          // tells one from the next
    std::vector<std::pair<int, float>> combos_;
    std::array<int, 2> mostHealth_{};
    bool wasAtTitle_ = true;
    std::string seen_; // online
    double seenSince_ = 0;
    bool isNoted_ = false;
};
