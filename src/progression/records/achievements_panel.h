#pragma once
#include "ui/panels/main_menu.h"

class Animator;
class Image;
class Label;

// A slot of the achievements page.
class AchievementInfo : public Component {
public:
    Ref<Image> image; // enabled once the achievement is awarded
    FIELDS(image)

    std::string id;
    int numId = 0; // on a console
    int requiredValue = 0;
    bool allowedOnEasy = false;

    std::string GetName() const;
    std::string GetDescription() const;
};

// Lists all achievements, and describes the selected one.
class AchievementsPanel : public Component, public MenuScreen {
public:
    Ref<SceneObject> achievementsGridContainer;
    Ref<AchievementInfo> slotPrefab;
    Ref<Label> currentName, currentDescription, achievementsCount;
    Ref<SceneObject> notOnEasyNotice;
    FIELDS(achievementsGridContainer, slotPrefab, currentName, currentDescription, achievementsCount, notOnEasyNotice)

    std::vector<Ref<AchievementInfo>> achievements; // in the order of the profile's records

    void Setup(); // once, by UIRoot
    Ref<AchievementInfo> GetInfoById(std::string_view id) const;
    void ClosePanel() { Menu().Back(Object()); }

    void Opened() override;
    void Update() override;

private:
    void Describe(const Ref<AchievementInfo>& slot);

    Ref<AchievementInfo> described_;
};

// Shows awarded achievements one after another, also while the game is paused.
class AchievementPopup : public Component {
public:
    static constexpr float TIME_DISPLAYED = 4; // seconds, before it fades out

    Ref<Image> background, image, imageBlink;
    Ref<Label> achievementName, achievementDescription, achievementLabel;
    Ref<Animator> animator; // fades the description and the blink
    FIELDS(background, image, imageBlink, achievementName, achievementDescription, achievementLabel, animator)
    NEEDS("animator states: Gui_AchiewementPopup_Start")

    std::vector<std::string> queue; // without the one that is shown
    float currTimeVisibile = 0;     // rises while it is visible, and falls while it fades out
    bool isVisible = false;

    void Add(const std::string& id);
    void Show(const std::string& id);

    void Created() override;
    void Update() override;

private:
    void AdvanceClock();
    void ShowNext();
    SceneObject& Notice() const;
    void FillIn(const AchievementInfo& achievement) const;
    void ApplyColors() const;
};
