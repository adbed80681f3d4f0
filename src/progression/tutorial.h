#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class BlockadeWall;
class DamageableObjectEnemy;
class LevelEntrance;
class PlatformerCharacter2D;
class TutorialUI;

// A line across a tutorial room that teaches one thing to whoever crosses it. It shows its text and watches for its
// task; most tasks keep the way on shut until they are done. Heroes who are hurt behind the line are healed.
class Tutorial : public Component {
public:
    CLASS_ENUM(Setup, Horizontal, VerticalUpper, VerticalLower) // crossed to the right, upward or downward
    CLASS_ENUM(TutorialStep, Any, Combo, Grenades, Map, Start, Superpower, Stomp, Dash, AirDash, Shooting, Melee, Ink)

    Setup setup = Setup::Horizontal;
    TutorialStep step = TutorialStep::Any;
    bool movePlayerHere = false;                     // the heroes begin here
    bool isCheckpoint = false;                       // it ends the zones to its left
    bool isActive = false;                           // it has been crossed
    bool isDoneIndicator = false;                    // it only stamps the window as done
    std::string popupText, popupText2;               // keys of the window's columns; without the first the window goes
    Asset<Sprite> videoStaticImage;                  // beside the text
    float timeToReset = 0.1f;                        // seconds until a hurt hero is healed
    std::vector<Ref<DamageableObjectEnemy>> enemies; // default: all of the room
    Ref<SceneObject> arrow;                          // points at ink that is left lying
    // The hint above the heroes: a button, and the key of the words after it.
    std::string playerActionIconKeyboard, playerActionIconPad, playerActionTextTag;
    bool playerActionNewLine = false;
    FIELDS(setup, step, movePlayerHere, isCheckpoint, isActive, isDoneIndicator, popupText, popupText2,
           videoStaticImage, timeToReset, enemies, arrow, playerActionIconKeyboard, playerActionIconPad,
           playerActionTextTag, playerActionNewLine)
    NEEDS("templates: DoorBlocker_Tutorial DoorBlocker_Tutorial_Right")

    // What the heroes can do.
    struct Abilities {
        bool grenades = false, superPower = false, stomp = false, dash = false, shooting = false, melee = false;
    };

    Ref<BlockadeWall> blockadeWall; // shuts the way on
    bool taskDone = false;

    static inline bool isLeftOut = false; // a new profile counts as taught: for tests, and starts in a chosen place

    static bool blockingRightSide(TutorialStep tutorialStep);
    static void EnablePlayerPower(const Abilities& allowed); // the heroes can do nothing else
    static void LiftLimits();                                // gives back what the lessons have taken away
    static void SkipTutorial(bool goToNextWorld);            // does nothing outside the tutorial
    void CheckMovePlayerHere() const;

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    void ShutExits();
    void ShutWayOn(const Ref<LevelEntrance>& exit);
    void StampFormerLesson();
    void TeachNewPupils();
    void GiveAbilities() const;
    bool HasCrossed(const PlatformerCharacter2D& hero) const;
    bool IsCrossed() const;
    void TryToActivate();
    void EndLessonsToTheLeft() const;
    bool HaveHeroesBeenFurther() const;
    bool OnlyClosesWindow() const { return popupText.empty(); }
    bool IsInWindow() const;
    void Activate();
    void FollowControls();
    void UpdatePlayerActionPopupText() const;
    std::string HintFor(const PlatformerCharacter2D& hero) const;
    void HealWhenHurt();
    void HealHeroes() const;
    void WatchTask();
    void KeepTaskPossible() const;
    bool IsTaskDone() const;
    bool HaveHeroesFoughtAsTaught() const;
    void WatchInk();
    void NoteInkAtBeginning();
    bool IsInkGone() const;
    void ShowWhereInkLies();
    void TaskDone();
    void FinishLesson();
    void LeadIntoBook();
    void FinishSingleRoom();
    void CompleteTutorial() const;

    Ref<TutorialUI> tutorialUI;       // none until the heroes have come into the room
    std::vector<Ref<Tutorial>> zones; // of the room
    float resetTimer = 0;             // seconds
    int initialInkValue = -1;         // -1 until the ink is watched
    float secondsInkLies = 0;         // since its enemies were beaten
    // As the hints were written: how many heroes have a pad, and whether down alone drops through a platform.
    std::pair<int, bool> hintedControls;
    size_t taughtPupils = 0; // who have got this lesson's abilities
};
