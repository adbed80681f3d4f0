#pragma once
#include "core/profile/game_data.h"

#include <optional>

class Animator;
class CanvasGroup;
class ChangeDifficultyPanel;
class HandbookPanel;
class MainMenu;
class SoundEventEmitter;
class Text;

// The desk between the title and a run. On its right half lie the comic books, on its left half the handbook.
class DeskPanel : public Component {
public:
    CLASS_ENUM(ActivePage, Handbook, Comics, Hidden)

    struct Comic {
        Ref<SceneObject> comicGraphicGameObject;
        bool isUnlocked = false, isAvailableYet = false;
        std::vector<Ref<SceneObject>> lockGraphicGameObjects;
        std::vector<Ref<Text>> bossesToKillToUnlockText;
        Ref<Text> infoText;
        FIELDS(comicGraphicGameObject, isUnlocked, isAvailableYet, lockGraphicGameObjects, bossesToKillToUnlockText,
               infoText)

        void UnlockedComic(bool isEarned);
        void SetNumberOfBossesText(int numberOfBossesToKill) const;
    };

    // A keepsake that lies on the desk once the story is far enough and an enemy was beaten often enough.
    struct StoryDeskGameobject {
        Ref<SceneObject> gameObject;
        DamageSource damageSource = DamageSource::NotSet;
        int requiredValue = 0;
        GameData::StoryVariant storyVariant = GameData::StoryVariant::Tutorial;
        FIELDS(gameObject, damageSource, requiredValue, storyVariant)
    };

    Ref<MainMenu> mainMenu;
    Ref<Animator> anim;
    bool isOnTop = true; // the desk has the input; a panel that opens above it clears this
    ActivePage activePage = ActivePage::Handbook;
    std::vector<Comic> comicsList; // one for each world, and last the only one offered during the epilogue
    std::vector<StoryDeskGameobject> storyDeskGameobject;
    int iComic = 0; // the one on top
    bool goingToStartGame = false;
    Ref<SceneObject> playGame;
    Ref<HandbookPanel> handbookPanel;
    Ref<CanvasGroup> handbookVisibility;
    std::vector<Ref<SceneObject>> puppets;
    bool isPuppetActual = false; // the puppets match the heroes' current looks
    bool arePuppetsForTwo = false;
    std::vector<Ref<SceneObject>> arrows; // to the handbook, and to the comics
    Ref<Text> tipTitle, tipText;
    int numberOfTips = 0;
    Ref<Text> handbookCoverText1, handbookCoverText2, handbookCoverSubtitleUpper, handbookCoverSubtitleLower;
    Ref<ChangeDifficultyPanel> chooseDifficultyGameObject;
    Ref<SceneObject> firstStartQuestion;
    bool lockedInEpilogue = false;
    Ref<SoundEventEmitter> eventMenu_NextComic;
    bool movedPuppet = false; // the puppets' picture is laid out for two
    // The player only passes the desk, on his way to a stored run or from the end of one to his skills. That skips the
    // next offer of a new mode.
    bool upgradeIngoreModeCheck = false;
    FIELDS(anim, comicsList, storyDeskGameobject, handbookVisibility, arrows, tipTitle, tipText, numberOfTips,
           handbookCoverText1, handbookCoverText2, handbookCoverSubtitleUpper, handbookCoverSubtitleLower,
           chooseDifficultyGameObject, firstStartQuestion, eventMenu_NextComic)
    NEEDS("anim states: Desk_Hidden", "anim parameters: Comics Handbook Hide", "children: Comics HandBook PlayerRender")

    void StartGameButton();
    void GoToHandbook();
    void SwapComic();
    void ChangeDifficultyMenu();
    void BackButton();
    void SetActivePage(ActivePage page);
    void ShowComics() { SetActivePage(ActivePage::Comics); }
    void ShowHandbook() { SetActivePage(ActivePage::Handbook); }
    OPERATIONS(StartGameButton, GoToHandbook, SwapComic, ChangeDifficultyMenu, BackButton, ShowComics, ShowHandbook)

    void JumpToTop(); // takes the input back from a panel above
    void OpenWithHandbook();
    void TakeHandbookBack();
    void ShowChosenMode() { StartRoutine(ComeBackFromModes()); } // and takes the input back
    void SetComicToFirst() { ShowComic(0); }
    void OpenCurrentlySelectedComic();
    void DestoryPuppets();
    static void PlayComicStartSound(int comicIndex);

    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    // What the prompts depend on; they are set anew when it changes.
    struct PromptState {
        ActivePage page;
        int device;
        bool isCreatingLobby;
        bool operator==(const PromptState&) const = default;
    };

    void BeginWithComics();
    void TakeMenuOver();
    void ShowWhatMayHaveChanged();
    int NumberOfChoices() const;
    void UnlockComics();
    void DecideEpilogueLock();
    void SetComicLockedInEpilogue();
    void ShowComic(int index);
    void PutPlayableComicOnTop();
    void OfferDifficulty();
    void CheckDifficultyPopup();
    Routine ComeBackFromModes();
    void WriteTexts() const;
    void ShowKeepsakes() const;
    void UpdateActivePage();
    void UpdateDeskInUse();
    void TurnPageWithStick();
    void KeepPuppetsUpToDate();
    void UpdateHandbookPage();
    void UpdateComicsPage();
    void SwapOrChangeModeIfPressed();
    void KeepEpilogueComicOnTop();
    void OpenComicIfAsked();
    void UpdateHiddenPage();
    void FadeToTitleUnlessFading();
    void OpenFirstPageOnce();
    void ExplainLock();
    void OpenHandbook();
    bool HasHandbookClosed() const;
    void HideHandbook();
    void ShowArrows(ActivePage page);
    void ShowPrompts();
    void ShowComicPrompts();
    void ShowDifficultyPrompt(bool withPad);
    const Ref<SceneObject>& DifficultyPrompt(bool withPad) const;
    void ReloadPuppet();
    void RecreatePuppet();
    void ShowTwoHeroes();
    Routine ForceDeskMovePuppet();
    void LayOutPuppets();
    void LayOutForTwo();
    void LayOutForOne();

    std::optional<PromptState> shownPrompts_;
    bool turnsToComicsAfterHandbook_ = false; // the player has come from a run to his skills, and may play again
};
