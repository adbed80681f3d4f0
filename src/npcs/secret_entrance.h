#pragma once
#include "npcs/interactable_item.h"

class Animator;
class LevelEntrance;

// The way into the secret room of a page: a crack in a walled-up opening, which lets in a hero with a combo. Once.
class SecretEntrance : public InteractableItem {
public:
    Ref<LevelEntrance> entrance; // said by its room
    bool positionAdjusted = false;
    Ref<Animator> animator;
    bool wasVisited = false;
    bool couldPlayerEnter = false; // a hero has come with the combo, so it stays open
    int requiredCombo = 5;
    Ref<SceneObject> secretBorderAddon; // gives it away on the panel's border
    FIELDS(animator, requiredCombo)
    NEEDS("animator parameters: Show Hide Enabled", "children: PopUp")

    bool HasAttentionOf(const PlatformerCharacter2D& hero) const; // then he sees only its bubble
    bool IsMeantBy(const PlatformerCharacter2D& hero) const;      // who presses Use
    void DiscoverSecretEntrance();
    void RefreshLocalizedText() override;
    std::string GetPopupText() override;
    void OpenPackage() override;
    Routine FadeOutAndToggleSecret(); // there or back; start it on the world, which outlasts the change of rooms
    void Close();

    void Enabled() override;
    void Start() override;
    void Update() override;

private:
    bool IsOpen() const;
    void TakePlaceInRoom();
    void SettleOnWall();
    void MarkBorder();
    void ShowBubble() const;
    void KeepOpen();
    void EnterWhenAsked();
    void SwitchRooms();

    bool bubbleAsksForCombo_ = true;
};
