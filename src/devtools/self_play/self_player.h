#pragma once
#include "devtools/self_play/errand.h"
#include "devtools/self_play/frame_times.h"
#include "devtools/self_play/friend_watch.h"
#include "devtools/self_play/ledger.h"
#include "devtools/self_play/room_notes.h"
#include "devtools/self_play/rules.h"

#include <set>
#include <string>

struct Level;

// Plays the game with the first player's keys and mouse, from whatever screen it is on. What it does is in errands/;
// this class hands them the frames, heals the hero, writes a line for each page and notices when nothing moves on.
class SelfPlayer {
public:
    explicit SelfPlayer(const SelfPlayOptions& options);

    void Play();                           // before each frame
    void LetGo() { bot_.controls.Send(); } // of all keys
    bool IsOver() const { return isOver_; }
    void Fail(const std::string& reason);                   // the first reason stays
    const std::string& Failure() const { return failure_; } // with the description; empty if there is none
    std::string Describe() const;                           // room, errand, and what is there
    const FrameTimes& Frames() const { return frames_; }

private:
    struct Running {
        Errand::Kind kind;
        std::unique_ptr<Errand> errand;
    };
    struct Page {
        std::string name;
        std::map<const Level*, int> visits;
        int killsBefore = 0, kills = 0, healthLost = 0;
        std::map<DamageSource, int> healthLostTo{};
        float seconds = 0;       // of game time
        double longestFrame = 0; // milliseconds of the processor
        FriendWatch friendsHero{};
    };

    void CountFrame();
    std::string FindFault();

    // The run.
    void FollowRun();
    bool IsJustLost() const;
    void NoteDefeat();
    bool HasLeftPage() const;
    bool HasEnded() const;
    bool HasEnoughPages() const;

    // The page that is played.
    void FollowPlay(PlatformerCharacter2D& hero);
    void BeginPage(const PlatformerCharacter2D& hero);
    void EnterRoom(const std::shared_ptr<Level>& room);
    void CountForPage(const PlatformerCharacter2D& hero);
    void ProtectHeroes();
    bool IsFightOver() const;
    void EndPage(const char* how);

    void RunErrands();
    bool IsAsked(Errand::Urgency urgency) const;

    Bot bot_;
    std::vector<Running> errands_; // the most urgent first
    const char* doing_ = "nothing";
    float idleFor_ = 0; // seconds of play in which no errand wanted the hero

    std::optional<Page> page_;
    std::set<std::string> pagesDone_;
    std::weak_ptr<Level> room_;
    RoomNotes notes_;
    Rules rules_;
    Ledger ledger_;
    bool wasClient_ = false; // in the last frame, of another player's game
    int health_ = 0;
    bool hasDied_ = false;
    bool isMeantToLose_ = false; // the fight that the hero is in
    bool owesDeath_ = false;     // one of the heroes, until the last has fallen
    FrameTimes frames_;
    bool wasPagePlayed_ = false;

    bool isOver_ = false;
    std::string failure_;
};
