#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Button;
class GridLayout;
class Text;
class UIButtons;

// For GameplayTools::FadeOutAndInvokeMethod, where it hides a change of screens.
constexpr Color kBlackPage{0, 0, 0, 1};

// For components of screens: Opened is called after Enabled, each time the menu opens the screen.
class MenuScreen {
public:
    virtual ~MenuScreen() = default;
    virtual void Opened() = 0;
};

// Switches between the screens of the main menu and the pause menu. The caller that opens a screen says which screen
// Back returns to.
class MainMenu : public Component {
public:
    CLASS_ENUM(Panel, Main, Options, Quit, Controls, Handbook, Desk, Pause, Stats, AttractMode, PlayGame, Credits,
               Intro, Confirm, EasyModeAdjustement, Leaderboard, Achievements, AddPlayer = 17, PressStart, LoseProgress,
               CoopLoadSave, LobbiesList, OnlineCoopBeta, Newsletter, Players, ControlCustomization, None)

    Ref<SceneObject> screens; // has a child for each screen, named like its Panel
    Ref<UIButtons> buttons;
    Ref<SceneObject> skillPointsDisplay;
    Ref<Text> skillPoints;
    // An impossible value, so that the first count is written.
    int skillPointsDisplayedValue = std::numeric_limits<int>::max();
    Asset<Sprite> cursorTexture2D;
    Ref<SceneObject> promoArt, blackBgr;
    Ref<SceneObject> currentPanelObject;
    Panel formerPanel = Panel::Main, currentPanel = Panel::Main; // None during play
    Ref<SceneObject> attractMode;
    FIELDS(screens, buttons, skillPointsDisplay, skillPoints, cursorTexture2D, promoArt, blackBgr, attractMode)

    // The object of a screen, or none as long as nobody has made it.
    Ref<SceneObject> ScreenOf(Panel panel) const;
    void GoToPanel(Panel panel); // the previous screen hides itself
    void GoToPanel(Panel where, Panel from, const Ref<SceneObject>& fromObject);
    void Back();
    void Back(const Ref<SceneObject>& fromObject);
    void GoToMainMenu(bool disableCoop); // true lets a second player on this device leave
    void Close();                        // whichever screen is open; the pause goes on
    void SetCurrentPanel(Panel actualPanelType) { currentPanel = actualPanelType; }
    void SetFormerPanel(Panel formerPanelType) { formerPanel = formerPanelType; }
    Panel GetActualPanel() const { return currentPanel; }
    static Panel ControlsInUse(); // where they can be changed: fingers have buttons to move, and no keys

    void DisplayScore(); // the skill points that can be spent
    void HideScore();
    void ActivateBackground(); // the picture of the title
    void DeactivateBackground();
    void BlackBackground(bool enabled);

    // The same as the three-argument GoToPanel, behind a black page. Start it on this menu.
    Routine GuiFadeGotoPanelAnimation(Panel gotoPanel, Panel from, Ref<SceneObject> fromObject);

    // These set the usual prompts along the lower edge. The Back prompt can also be clicked.
    void ShowHowToSelect();
    void ShowHowToGoBack(Component& screen, std::function<void()> back);
    // Returns true when a player who steers the menu has pressed Cancel, except during a change of screens.
    static bool WasCancelPressed();

    static std::vector<Ref<Button>> ListButtons(const GridLayout& layoutGroup); // from top to bottom
    // Hides the buttons that lead to a screen nobody has made yet. `targets` names the screen of each button, or None.
    void HideDeadEnds(const std::vector<Ref<Button>>& list, const std::vector<Panel>& targets) const;
    // Makes up and down cycle through the usable buttons.
    static void FixButtonsNavigation(const std::vector<Ref<Button>>& buttons);
    static void FixLayoutGroupHeight(const std::vector<Ref<Button>>& buttons, GridLayout& layoutGroup);

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    void SwitchOn(const Ref<SceneObject>& screen);
    void SetUpSurroundings(Panel panel);
    void HideDuringPlay();
    void GiveSoundsToButtons();
    void OpenFirstScreen();

    int shownInFrame_ = 0;                       // of the current panel, which doesn't answer the press that led to it
    std::map<Panel, Ref<SceneObject>> leftFrom_; // the button that led away from a screen; Back selects it again
};

// The menu of the running game, for its panels.
MainMenu& Menu();
