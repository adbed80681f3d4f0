#pragma once
#include "npcs/blueprints/blueprint_ui.h"

class Button;
class PackageShop;

// A shopkeeper takes the blueprints that the heroes carry, one by one. Then this window opens his shop again.
class SketchBlueprintCollectorUI : public BlueprintUI {
public:
    Ref<Button> handOverButton;
    FIELDS(handOverButton)
    OPERATIONS(HandOver)

    Ref<PackageShop> shop;

    void ChooseBlueprintDelivered();
    void HandOver(); // a press on this device
    void DoAccept();
    using BlueprintUI::DoAccept;

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { HandOver(); }
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void BeginLeaving();
    void CloseAfterAnimation();

    bool isLeaving_ = false; // the closing animation plays
};
