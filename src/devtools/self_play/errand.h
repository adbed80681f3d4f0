#pragma once
#include "common/types/damage_source.h"
#include "core/profile/game_data.h"
#include "devtools/self_play/controls.h"
#include "devtools/self_play/pilot.h"

#include <memory>

class InteractableItemUI;

struct SelfPlayOptions {
    int pages = 0;                          // it stops after so many; 0 for as far as the game goes
    int book = 1;                           // the comic that it opens, from 1
    int page = 0;                           // it turns over to that one at once, from 1; 0 once it is there
    bool isMortal = false;                  // else it is healed, for it has more courage than skill
    bool isHasty = false;                   // it taps on until it has seen a new page
    bool staysInRoom = false;               // it only wins the fight of the room that it starts in
    int saveAfter = 0;                      // seconds: then it saves and quits as soon as it may; 0 for never
    bool isForTwo = false;                  // it plays the second hero on the same device, too
    std::optional<GameData::GameMode> mode; // none for the one that is chosen
    int interruptions = 0;                  // it is broken off so often before the pages count

    // Online, with another process that plays itself.
    bool isOnline = false;
    bool awaitsFriend = false;                // the host: it leaves the first room when the friend plays, too
    int kickAfter = 0;                        // seconds: then the host sends the friend away; 0 for never
    DamageSource boss = DamageSource::NotSet; // they go straight to that one, and stop when they have left him
};

// What all errands work with.
struct Bot {
    SelfPlayOptions options;
    Controls controls;
    Pilot pilot{controls};
    Ref<PlatformerCharacter2D> hero; // none while it can't be steered: in menus, windows, pauses and cutscenes
    double lastProgress = 0;
    double wonAt = -1;          // when something of worth was last won
    bool isDone = false;        // with what the run was for
    int interruptionsLeft = 0;  // one that is under way counts, too
    bool isInterrupted = false; // just now
    bool isPadAway = false;     // the second player's, who can't do anything without it
    std::string missedPage;     // its class; a hasty player had no time to see it

    bool IsFriendPlaying() const; // on another device, while the own hero is dead or away
    bool IsLed() const;           // by the host, who lives
    // Tells of something that can't be done over and over. A minute without any fails the run.
    void NoteProgress();
};

// Returns the open window of a box or a person; none while menus listen to nobody, as during play.
Ref<InteractableItemUI> WindowToAnswer();

// One thing that the self-playing run knows how to do: pass a screen, fight, fetch something, go on. In each frame the
// errands are asked in the order of their urgency, and the first that wants the frame has the controls. A new one is a
// file in errands/ that nothing else names:
//
//     class FetchKey : public Errand {
//         bool Play(Bot& bot) override {
//             const Ref<Key> key = FindFirstIn<Key>(Scenes::Active());
//             return key && bot.pilot.GoTo(key->Position(), 2) != Pilot::Trip::NoWay;
//         }
//     };
//     ERRAND(FetchKey, Urgency::Fetch)
class Errand {
public:
    enum class Urgency {
        Beside,       // the second hero, whatever the first does; these three are asked in every frame
        Interruption, // before everybody else, whatever they are doing
        Screen,       // a menu or window that it knows
        AnyScreen,    // what is left when the hero can't be steered
        Danger,       // from here on they are asked only with a hero: what must be done in the middle of a fight
        Fight,
        Fetch, // drops, boxes, shops
        Travel
    };

    virtual ~Errand() = default;
    virtual bool Play(Bot& bot) = 0; // false: it has nothing to do just now
    virtual void EnterRoom() {}      // the hero has come into a room, maybe not for the first time

    struct Kind {
        const char* name;
        Urgency urgency;
        std::unique_ptr<Errand> (*make)();
    };
    static std::vector<Kind>& Kinds();
};

#define ERRAND(Class, urgency)                                                                                         \
    [[maybe_unused]] const Errand::Kind& k##Class##Errand = Errand::Kinds().emplace_back(                              \
        Errand::Kind{#Class, Errand::urgency, []() -> std::unique_ptr<Errand> { return std::make_unique<Class>(); }});
