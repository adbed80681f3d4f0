#pragma once
#include "ui/hud/boss_ui.h"

// The comic page before a book's main boss: first the summary of the last page and the story, then the two opponents.
class MainBossUI : public BossUI {
public:
    std::vector<Ref<Text>> storyTexts;
    Ref<Text> heroName;
    bool isGoingToNextWorld = false; // the boss's page has yet to be loaded
    FIELDS(storyTexts, heroName)
    OPERATIONS(Submit)
    NEEDS("states: Idle_00 Idle Hidden", "parameters: Show Show2 Hide", "children: PlayerRender")

    void Submit() { submit = true; }
    void Hide();
    void DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string& name,
                     int distance) override;

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    bool IsBossPageLoaded() const { return !isGoingToNextWorld; }
    void ConcealBoss() const;
    void ShowStory() const;
    void LoadBossPageWhenReady();
    void LoadBossPage();
    void ListenToPlayer();
    bool WantsToGoOn() const;
    bool CanGoOn() const;
    void GoOn();
    void BeginFightWhenGone();

    std::vector<Ref<SceneObject>> puppets;
    bool submit = false; // a click on the prompt, which counts like a press
    bool goingToClose = false, bossChallenged = false;
};
