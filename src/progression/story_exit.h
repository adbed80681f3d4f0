#pragma once
#include "npcs/interactable_item.h"

// The way into the story room and out of it. In the epilogue a beaten boss leaves one, which closes when the heroes are
// back from reading his letter.
class StoryExit : public InteractableItem {
public:
    Ref<Animator> animator, rocksAnimator; // only the epilogue's has rocks
    FIELDS(animator, rocksAnimator)
    NEEDS("animator parameters: Hide", "rocksAnimator states: ActionIdle", "rocksAnimator parameters: Visible")

    bool wasVisited = false;
    bool epilogueBossPortalAlreadyOpened = false; // the heroes are away, reading the boss's letter

    std::string GetPopupText() override;
    void OpenPackage() override; // the heroes go through
    void Close();
    bool WasUsed() const { return wasVisited; } // since the heroes came into its room
    bool AreHeroesAwayForLetter() const { return epilogueBossPortalAlreadyOpened; }
    void SetAwayForLetter(bool areAway) { epilogueBossPortalAlreadyOpened = areAway; }

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void ShowToHero() const;
    void PrepareWayToStory();
    void PrepareWayBack();
    void SendHeroesThrough(bool leadsToStory);
    void ReleaseHeroesFrom(const std::shared_ptr<Level>& room);
    bool MustCrumble() const;
    void Crumble();
};
