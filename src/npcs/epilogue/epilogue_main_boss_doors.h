#pragma once
#include "npcs/interactable_item.h"

// The doors to the last boss, with a lamp for each of the three bosses who must fall first. Early in the story they
// stand open, and the room is shut so that no other way is left.
class EpilogueMainBossDoors : public InteractableItem {
public:
    Ref<SceneObject> vampireKilledLights, demonKilledLights, vikingKilledLights;
    Ref<SceneObject> vampireDoorLights, demonDoorLights, vikingDoorLights;
    bool wasVisited = false; // while set, they can't be used
    FIELDS(vampireKilledLights, demonKilledLights, vikingKilledLights, vampireDoorLights, demonDoorLights,
           vikingDoorLights, wasVisited)
    NEEDS("Graphics parameters: Open")

    bool opened = false;

    std::string GetPopupText() override;
    void OpenPackage() override; // the heroes go to the last boss
    void Enabled() override;
    void Update() override;

private:
    void OpenWhenUnguarded();
    void ShowLamps(bool isBeforeFirstFight) const;
    static void GoToLastBoss();
    void Open(bool isBeforeFirstFight);
};
