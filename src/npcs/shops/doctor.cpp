/*
 * Two windows for a healer, and the package that picks between them. Outside the epilogue,
 * ChooseUI takes the window that sells kits, most of whose work is in BasicGoldenInkNpcUI; in the
 * epilogue it takes the free one. Both windows read the hero's health through HealthOf. In the
 * free window the button, the pad and the peer's message all end in OnClickCollectHealth, which
 * gives the first kit and closes.
 */
#include "common/current.h"
#include "engine/animation/animator.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/shops/basic_golden_ink_npc_ui.h"
#include "npcs/shops/basic_npc_package.h"
#include "npcs/windows/confirm_prompt.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
BasicGoldenInkNpcUI::Gauge HealthOf(const PlatformerCharacter2D& hero) {
    // Fractions are cut off, not rounded: 49.7 would show as 49.
    return {int(hero.playerData.Health), int(hero.playerData.MaxHealth)};
}
}

class DoctorUI : public BasicGoldenInkNpcUI {
    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        ShowKits(package, playerIndex, "NPC.Doc.Healing");
    }
    Gauge ReadGauge() const override { return HealthOf(*DisplayedHero()); }
};
COMPONENT(DoctorUI)

// Offers the free heal. Every way out of this window takes it.
class DoctorEpilogueUI : public InteractableItemUI {
public:
    Ref<Label> playerValueText, newValueText;
    Ref<Button> healButton;
    FIELDS(playerValueText, newValueText, healButton)
    OPERATIONS(OnClickCollectHealth)

    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        InteractableItemUI::SetDisplayedPackage(package, playerIndex);
        packageDoctor = package->GetComponent<BasicNpcPackage>();
        packageDoctor->destroyDelay = kLeavingTime;
    }

    void Enabled() override {
        InteractableItemUI::Enabled();
        isFirstFrame = true;
        ShowConfirmPrompt(*this, "Continue", [this] { healButton->Click(); });
    }

    void Update() override {
        InteractableItemUI::Update();
        if (IsClosing()) return;
        healButton->interactable = IsOurs();
        const BasicGoldenInkNpcUI::Gauge health = HealthOf(*DisplayedHero());
        playerValueText->text = health.TextAfter(0);
        // Both texts come from the same gauge, read anew in each frame. If the first action value
        // is 30, this one shows the health after 30 more points.
        newValueText->text = health.TextAfter(packageDoctor->actionValues.at(0));
        // On a pad the button that has opened the window is also Cancel.
        const bool isFromOpening = isFirstFrame;
        isFirstFrame = false;
        // Only the presses are skipped in the first frame; the texts above are up to date already.
        if (isFromOpening || !IsOurs()) return;
        if (WasPressed("Cancel") || WasPressed("Submit")) OnClickCollectHealth();
    }

    void OnClickCollectHealth() {
        // Several ways lead here, and two may come together, such as a press and the peer's
        // message. Once the window is closing, a further call gives no second heal.
        if (IsClosing()) return;
        DoAccept(packageDoctor->basicActionObjects.at(0));
        // The rocks are optional. Without them the hero is healed all the same.
        if (const Ref<SceneObject> rocks = packageDoctor->Object().FindChild("Rocks"))
            rocks->GetComponentInChildren<Animator>(kInactiveToo)->SetBool("Visible", false);
        ExitUI();
    }

    void DoAccept(const Item& chosenItem) override {
        TellPeer(kAcceptAction);
        packageDoctor->Accept(packageDoctor->CreateItem(chosenItem));
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        // The peer's heal takes the same path as a click here, so the kit is given and the rocks
        // go on this device too.
        actionIndex == kAcceptAction ? OnClickCollectHealth()
                                     : InteractableItemUI::RemoteActionTaken(actionIndex, json);
    }
    void DoDefaultTestAction() override { OnClickCollectHealth(); }

private:
    static constexpr float kLeavingTime = 10; // seconds

    Ref<BasicNpcPackage> packageDoctor;
    bool isFirstFrame = false;
};
COMPONENT(DoctorEpilogueUI)

// Heals for gold, and in the epilogue once for nothing.
class PackageDoctor : public BasicNpcPackage {
    void ChooseUI() override {
        if (!IsInEpilogue()) return UseWindow("DoctorUI");
        UseWindow(UIRoot::Get()->epilogueDoctorUi);
    }
};
COMPONENT(PackageDoctor)
