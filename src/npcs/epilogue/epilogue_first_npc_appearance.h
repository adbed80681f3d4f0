#pragma once
#include "npcs/interactable_item_ui.h"

// A person of the epilogue introduces themselves. Continue opens their package again, which then shows its own window.
class EpilogueFirstNPCAppearance : public InteractableItemUI {
public:
    OPERATIONS(OnSubmit)

    void Introduce(const Ref<InteractableItem>& person); // shows this window to its hero, and pauses the game
    void OnSubmit();

    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { OnSubmit(); }
    void Enabled() override;
    void Update() override;

private:
    void GoOn();
    Routine OpenShopAfterClosingThis();

    bool isLeaving_ = false;
};
