#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"
#include "ui/actionable_ui.h"

class Button;
class FigureImage;
class Image;
class LocalizedTextLabel;
class PlatformerCharacter2D;
class Text;

// The last page of a run, after the heroes' death or after the final fight. It shows the run's statistics and
// how ink became hero levels (ink_pouring.cpp), and leads to the skills, to a new run or to the title.
class GameOverPanel : public Component, public ActionableUI {
public:
    enum Action { kUpgradeHero, kPlayAgain, kQuitToMenu }; // as sent to the other device

    struct StatRow {
        Ref<Text> label, value;
        Ref<SceneObject> personalBest;
        FIELDS(label, value, personalBest)
    };

    Ref<PlatformerCharacter2D> player; // the hero shown
    std::vector<StatRow> statRows;     // kills, combo, damage a second, ink collected, ink lost, time
    Ref<Text> titleText, titleTextShadow;
    Ref<SceneObject> page, summary, heroLevel, skillPoints; // moved or hidden according to the game mode
    std::vector<Ref<SceneObject>> hiddenInSingleComic;
    float timeIsEnabled = 0;                                    // seconds
    bool startPlayAgainCoroutineWhenWorldDataAvailable = false; // on a client

    // After a death.
    Ref<Button> upgradeButton, playButton, quitButton;
    Ref<Text> playButtonText, quitButtonText, deathComment, playerDeathComment, enemyName;
    Ref<Image> playerPic;
    std::vector<Asset<Sprite>> possiblePlayerImages, noBloodPossiblePlayerImages; // male, female, then by head
    Ref<FigureImage> enemyPic;
    DamageInfo playerKiller;
    Ref<SceneObject> answers, quitQuestion;    // the buttons, and what takes their place when a guest wants to quit
    Ref<LocalizedTextLabel> hint;              // why a button is locked
    Ref<SceneObject> reduceDifficultyTutorial; // a hint that has to be read before the page can be left
    float reduceDifficultyTutorialTimer = 0;   // seconds

    // After the final fight.
    bool isEndGamePanel = false;
    Ref<Text> statsHeader, gameModesUnlocked, stats1, stats2, stats3;
    std::vector<Ref<SceneObject>> puppets;
    bool movedPuppet = false;

    // Ink becoming levels, as it is shown: the profile has them already.
    Ref<Text> heroLevelText, skillPointsText, heroLevelValue, skillPointsValue, inkValueText;
    Ref<Image> heroLevelProgressBar;
    double actualInkValue = 0;       // the ink that hasn't left for the bar yet
    double inkProgressIndicator = 0; // the ink on the bar
    int initialInk = 0;              // what the bar showed at first and has not been charged yet
    int levelsToShow = 0;            // levels that the bar has yet to reach
    bool willGetSkillPoint = false;  // the ink of this run buys a level
    bool isNewToSkills = false;      // the player had at most one skill point before it, spent or not

    FIELDS(statRows, titleText, titleTextShadow, page, summary, heroLevel, skillPoints, hiddenInSingleComic,
           upgradeButton, playButton, quitButton, playButtonText, quitButtonText, deathComment, playerDeathComment,
           enemyName, playerPic, possiblePlayerImages, noBloodPossiblePlayerImages, enemyPic, answers, quitQuestion,
           hint, reduceDifficultyTutorial)
    AUTHORED(isEndGamePanel, statsHeader, gameModesUnlocked, stats1, stats2, stats3, heroLevelText, skillPointsText,
             heroLevelValue, skillPointsValue, inkValueText, heroLevelProgressBar)
    NEEDS("heroLevel parameters: Action", "skillPoints parameters: Action", "children if isEndGamePanel: PlayerRender")

    // Each fades to black and then runs its action.
    void UpgradeHero() { Choose(kUpgradeHero, &GameOverPanel::UpgradeHeroAction); }
    void PlayAgain() { Choose(kPlayAgain, &GameOverPanel::PlayAgainAction); }
    void QuitToMenu() { Choose(kQuitToMenu, &GameOverPanel::QuitToMenuAction); }
    void QuitButton(); // asks a guest, who would leave his friend's run
    void StayButton() { ShowQuitQuestion(false); }
    OPERATIONS(UpgradeHero, PlayAgain, QuitToMenu, QuitButton, StayButton)

    void UpgradeHeroAction();
    void PlayAgainAction();
    void QuitToMenuAction();
    void RemoteActionTaken(int actionIndex) override;

    // These also work while the page is closed, for another that shows ink in the same way.
    int InitializeInkCalculations();             // has the profile buy the levels, and begins to show it
    void UpdateLevelUpProgress(bool playSounds); // one frame of it
    void StopPouring();
    void NoteRecords();        // in the profile, and for the page's marks
    bool canPlayAgain() const; // false sends a new player to the skills first

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void Choose(Action action, void (GameOverPanel::*carryOut)());
    void ShowQuitQuestion(bool isShown);
    void LeaveWonRun();
    void FollowHostIntoRun();
    void AwaitHost(const char* notice);
    bool IsHintUnread() const;
    void CloseRunInProfile() const;
    void LeaveForTitle();
    int TurnInkIntoLevels();
    void FillPage(int levelsWon);
    void DisplaySessionStats();
    void ShowStat(size_t place, std::string_view name, const std::string& value);
    void FillTextFields();
    void FillDeathTexts();
    void TellWhatWasCompleted();
    void TellOfNewModes();
    void ShowStatsOfAllRuns();
    void ShowDeath();
    void ShowKiller();
    void ShowHero();
    void SetUpButtons();
    void LetPlayerChoose();
    void SelectNextStep();
    void LetClientLeave();
    void WriteHint(const char* key);
    void LayOutForMode(int levelsWon);
    void ArrangeForSingleComic(bool isSingleComic);
    void ShowPointsForOtherModes(int count);
    void ShowVictory();
    void ShowPuppets();
    void PlacePuppets();
    void UpdateAfterVictory();
    void UpdateAfterDeath();
    void CountTime();
    void SelectOnFirstPress();
    void NoteInkBeforeLevels();
    void NoteWhetherNewToSkills();
    void SkipPouring();
    void PourTowardsLevel(bool playSounds);
    void PourRest(bool playSounds);
    int LevelsPerSecond(int price) const;
    void DrainInk(int price);
    void FillBar();
    void TurnFullBarIntoLevel(int price, bool playSounds);
    void AnimateNewLevel();
    void PayForLevel(int price);
    int PriceOfShownLevel() const;
    void ShowProgress();
    void PlayLevelUpSound(bool isPouring);
};
