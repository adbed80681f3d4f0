#pragma once
#include "engine/ui/font.h"
#include "ui/panels/main_menu.h"

class ConfirmPanel;
class Label;
class SoundTrigger;
class Toggle;
class ToggleGroup;

// The options screen, with several pages. Each change takes effect at once; closing saves them all. The settings are
// listed in option.cpp, and the pages are laid out in content/options/.
class OptionsPanel : public Component, public MenuScreen {
public:
    Ref<ToggleGroup> toggleGroup;
    std::vector<Ref<Toggle>> toggleTabs;            // one for each page
    std::vector<Ref<SceneObject>> contentFragments; // the pages
    Ref<Label> arrowL, arrowR;                      // which buttons turn the pages
    std::vector<Ref<Button>> titleButtons;          // can't be used while a run is paused
    Ref<SceneObject> leftStickMapObject, remapControlsButtonObject, mobileControlsCustomizationButtonObject;
    Ref<SceneObject> uiScalingObject, streamSubmenu;
    Ref<SoundTrigger> testSoundTrigger; // lets the player hear the volume
    // Fonts for languages whose letters the default font lacks. The last entry that is a prefix of the language's code
    // is used.
    std::vector<std::string> languageCultureFontIdx{"default", "zh-CHS", "ru"};
    std::vector<Asset<Font>> fonts; // none: every text keeps its own
    FIELDS(toggleGroup, toggleTabs, contentFragments, arrowL, arrowR, titleButtons, leftStickMapObject,
           remapControlsButtonObject, mobileControlsCustomizationButtonObject, uiScalingObject, streamSubmenu,
           testSoundTrigger, languageCultureFontIdx, fonts)

    Ref<MainMenu> mainMenu;
    Ref<ConfirmPanel> confirmPanel;
    MainMenu::Panel formerPanel = MainMenu::Panel::Main; // the screen to return to: the main menu or the pause menu
    int iPage = 0;
    float previousAxisInput = 0;
    std::vector<std::string> supportedLanguages;
    static inline std::string chosenLanguagePath; // the path of a text table that the player supplied

    void ClosePanel();
    void ChangePage(bool goPrevious);
    void activePage(int iActivePage);
    void BackToGameplayPageAction();
    void ActiveStreamSubmenu();
    void HighlightFirstButton();
    void SetDefaultTexts(); // refreshes all rows
    void OnButtonClickResetPlayer();
    void OnbuttonClickResetTutorial();
    void ResetPlayer();
    void ResetTutorial();
    void OnButtonClickRemapControls();
    void OnButtonClickControlsCustomization();
    OPERATIONS(ActiveStreamSubmenu, OnButtonClickResetPlayer, OnbuttonClickResetTutorial, OnButtonClickRemapControls,
               OnButtonClickControlsCustomization)

    void SetLanguage(const std::string& code); // also updates all visible texts
    // Chooses the fonts that have the letters of the language, for the texts below an object or for all.
    static void ChangeFontsByLanguage(const Ref<SceneObject>& parentOfTexts);

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Opened() override { HighlightFirstButton(); }

private:
    using Action = void (OptionsPanel::*)();

    void OfferLanguages();
    void TurnOnTab(int index);
    void ShowPage(const Ref<SceneObject>& page);
    void ArrangeRows(SceneObject& page);
    void SetSideButtons();
    void GoBack();
    void GamepadArrows();
    void ShowRowsOfDevice();
    void Ask(std::string_view question, Action action);
    size_t FontIndexOfLanguage() const;
    void ChangeFonts(const std::vector<Ref<Label>>& texts) const;
    void NoteWhoOpened();
};
