#pragma once
#include "engine/input/input.h"
#include "engine/objects/component.h"

class Animator;
class Label;
class Text;
class Toggle;

// The hero's handbook, opened on the desk: a tab for each of its pages. A page enters itself below the child "Pages",
// under the name of its tab, and sets itself up when it is enabled.
class HandbookPanel : public Component {
public:
    CLASS_ENUM(Page, HeroicSkills, Look, Loadout, Stats, Story, Items, Heads) // the last is opened from Look

    Ref<Animator> anim;
    std::vector<Ref<Toggle>> tabs;
    Ref<SceneObject> contentPages;
    std::vector<Ref<Label>> arrows; // show the buttons for the tab before and the tab after
    Ref<Text> handbookCoverText1, handbookCoverText2, handbookCoverSubtitleUpper, handbookCoverSubtitleLower;
    FIELDS(anim, tabs, contentPages, arrows, handbookCoverText1, handbookCoverText2, handbookCoverSubtitleUpper,
           handbookCoverSubtitleLower)
    OPERATIONS(BackButton, tabToggleFunction, tiggerTabs)
    NEEDS("anim states: Handbook_CloseMid Handbook_Hidden", "anim parameters: Show Hide")

    Page currentTabToggleNr = Page::HeroicSkills;

    void tabToggleFunction(int iToggle); // shows that page, unless it is a tab that is off
    void tiggerTabs(bool goPrevious);
    void BackButton();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    Ref<SceneObject> PageObject(Page page) const;
    void WriteCover() const;
    void TakeMenuOver();
    void OpenCover();
    void ShutCover();
    void SetUpTabs();
    void MarkNewLooks() const;
    void OpenPage(Page page);
    void RemoveMark(size_t tab) const;
    void TurnTo(SceneObject& page);
    void ShowButtons(InputKind device);
    void BackButtonAction(); // shuts the handbook

    bool isClosing_ = false;
    std::optional<InputKind> shownDevice_;
};
