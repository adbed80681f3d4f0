#pragma once
#include "npcs/windows/npc_action_horizontal_button.h"

class Animator;
class BasicNpcPackage;

// The window of a BasicNpcPackage: a button for each kit, and what the selected one would do for the hero. A kit is
// offered only while the next smaller one would not be enough.
class BasicGoldenInkNpcUI : public InteractableItemUI, public OfferListener {
public:
    // The hero's health or armour.
    struct Gauge {
        int value = 0, most = 0;
        int Missing() const { return most - value; }
        std::string TextAfter(int gain) const;
    };

    Ref<Label> playerValueText, newValueText;
    std::vector<Ref<NpcActionHorizontalButton>> npcActionHorizontalButtons;
    Ref<Animator> textValueAnimator, fullAnimator; // for a sale, and for a hero who needs nothing
    FIELDS(playerValueText, newValueText, npcActionHorizontalButtons, textValueAnimator, fullAnimator)
    NEEDS("textValueAnimator parameters: Show", "fullAnimator parameters: Show")

    Ref<BasicNpcPackage> basicPackage;
    int selectedButton = 0;

    virtual Gauge ReadGauge() const { return {}; }

    void OfferSelected(int buttonIndex) override { selectedButton = buttonIndex; }
    int GetPrice(const Item& item) override;
    void DoAccept(const Item& chosenItem) override;
    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override;
    void Enabled() override;
    void Update() override;

protected:
    // The buttons read the texts of `npcLanguageKey` followed by 1, 2 and 3.
    void ShowKits(const Ref<InteractableItem>& package, int playerIndex, std::string_view npcLanguageKey);

private:
    void OfferNeededKits(int missing);
    void ShowGauge(const Gauge& gauge) const;
};
