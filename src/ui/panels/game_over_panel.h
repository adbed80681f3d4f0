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

// The last page of a run, after the heroes' death or after the final fight. It shows the run's statistics, turns ink
// into hero levels (ink_conversion.cpp), and leads to the skills, to a new run or to the title.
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

    // Ink becoming levels.
    Ref<Text> heroLevelText, skillPointsText, heroLevelValue, skillPointsValue, inkValueText;
    Ref<Image> heroLevelProgressBar;
    float inkPerFrame = 0;
    double actualInkValue = 0;           // the profile's ink with its fraction, while it drains
    int inkProgressIndicator = 0;        // the ink on the bar
    int initialInk = 0;                  // what the bar showed at first and has not been charged yet
    bool notEnoughInkForLevelUp = false; // the remaining ink buys no further level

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
    void StayButton() { AskWhetherToQuit(false); }
    OPERATIONS(UpgradeHero, PlayAgain, QuitToMenu, QuitButton, StayButton)

    void UpgradeHeroAction();
    void PlayAgainAction();
    void QuitToMenuAction();
    void RemoteActionTaken(int actionIndex) override;

    void InitializeInkCalculations();
    void UpdateLevelUpProgress(bool playSounds); // one frame of the conversion
    // Finishes the conversion. Clear `notEnoughInkForLevelUp` first to convert anew; the panel need not be open.
    void InstantlyCalculateAllSkillPoints();
    void PlayLevelUpSound(int inkChange); // ink is heard until a call with 0
    static bool willGetSkillPoint();
    static bool canPlayAgain(); // false sends a new player to the skills first

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void Choose(Action action, void (GameOverPanel::*carryOut)());
    void AskWhetherToQuit(bool isAsked);
    bool IsHintUnread() const;
    void EndRun();
    void DisplaySessionStats();
    void ShowKiller();
    void ShowHero();
    void FillTextFields();
    void FillCompletionTexts();
    void SetUpButtons();
    void LayOutForMode();
    void ConvertAtOnce();
    void Celebrate();
    void FillBar(int cost, bool playSounds);
    void DrainInk(int cost, bool playSounds);
    void GainLevels(int levels, int cost, bool playSounds);
    void ShowLevels();
    void ShowBar(int ink, int cost);

    std::shared_ptr<int> purse_; // the ink that is being converted; a guest has another one than at home
};
