#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Animator;
class Image;
class RichText;
class Text;
enum class InputKind;

// The window in which the tutorial's zones explain themselves. It also gives the last lesson: the first room of the
// book stays shut until the player has opened the map.
class TutorialUI : public Component {
public:
    CLASS_ENUM(LinearTutorialStep, Initial, Map, NumSteps)
    // Hints that other screens show once. The names are in save files.
    CLASS_ENUM(ContextualTutorialStep, Package, Shop, HandbookTab1, HandbookTab2, HandbookTab3, HandbookTab4,
               HandbookTab5, HandbookTab6, HandbookTab7, HandbookTab8, FastTravel, OpenHandbook, ComicPlayGame,
               ChangeDifficultyPopup, ChangeDifficultyVisited, WeaponChanged, BluePrintUnlock)
    using Hint = ContextualTutorialStep;

    Ref<SceneObject> canvas;
    Ref<Text> title;
    Ref<SceneObject> textPanel01, textPanel02; // with one column, and with two
    Ref<RichText> tutorialText, tutorialTextPart1, tutorialTextPart2;
    Ref<Image> picture;
    Ref<Animator> thisAnimator, doneAnimator;
    Asset<Sprite> tutorialMapImage;
    FIELDS(canvas, title, textPanel01, textPanel02, tutorialText, tutorialTextPart1, tutorialTextPart2, picture,
           thisAnimator, doneAnimator, tutorialMapImage)
    NEEDS("thisAnimator states: Hidden", "thisAnimator parameters: Visible Update", "doneAnimator parameters: Visible")

    std::string previousTextSet;    // the key of the last zone's text
    bool isShowingTutorial = false; // the map lesson is up

    static LinearTutorialStep Progress(); // of the profile
    static void SetProgress(LinearTutorialStep step);
    static bool WasFollowed(Hint hint); // by this profile's player
    static void SetFollowed(Hint hint, bool wasFollowed = true);

    // The window leaves, and comes back with these texts; the second may be empty. Where the device in the player's
    // hands has a text of its own, under the key with ".Pad" or ".Touch", that one is shown.
    void FillInTextBoxAnim(const std::string& languageKey, const std::string& languageKey2, const std::string& titleKey,
                           const Asset<Sprite>& videoStaticImage);
    void ShowWindow() const { canvas->SetActive(true); }
    void HideWindow() const;
    void DisableTutorial(); // for good; stores the profile

    void Created() override;
    void Enabled() override;
    void Update() override;

private:
    bool IsMapLessonOn() const { return isShowingTutorial; }

    struct Page {
        std::string languageKey, languageKey2, titleKey;
        Asset<Sprite> image;
    };

    void FillInTextBox();
    void UpdateTexts();
    void ShowText(const Ref<RichText>& label, const std::string& key) const;
    void UpdateWindow();
    void NoteControls();
    bool AreTextsOutdated() const;
    void UpdateMapLesson();
    void BeginMapLessonWhenReady();
    void LeaveScreen();
    void BeginMapLesson();
    void ProccedTutorialAndOpenRoom();
    void DeactivateStep();

    Page queued, displayed;
    InputKind textsDevice{};              // for which the texts were chosen
    bool textsDropByItself = true;        // they say that down alone drops through a platform
    bool textsNameQuickMap = true;        // they say that the left stick shows the map
    float timeSinceTutorialWasActive = 0; // seconds
};
