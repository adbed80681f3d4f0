/*
 * Answers the open window when the item it shows carries a PackageBlessing, and leaves other
 * windows to other errands. It taps Submit for a vote or an offer worth its price, else Cancel.
 */
#include "devtools/self_play/errand.h"
#include "engine/ui/selectable.h"
#include "npcs/blessings/package_blessing.h"
#include "npcs/windows/npc_action_horizontal_button.h"

namespace {
// The self-playing hero makes the smallest donation and takes the Devil's first offer. He leaves when that is too dear.
class WeighBlessing : public Errand {
    static constexpr int kMostHealth = 20; // percent

    bool Play(Bot& bot) override {
        const Ref<InteractableItemUI> window = WindowToAnswer();
        const Ref<InteractableItem> giver = window ? window->displayedInteractableItem : nullptr;
        if (!giver || !giver->GetComponent<PackageBlessing>()) return false;
        const auto offer = window->GetComponentInChildren<NpcActionHorizontalButton>();
        // Hidden buttons count here: a window with none at all has no price to weigh, while one
        // whose buttons are all inactive leaves no offer and is cancelled.
        const bool isVote = !window->GetComponentInChildren<NpcActionHorizontalButton>(kInactiveToo);
        bot.controls.Tap(isVote || (offer && IsWorthIt(*offer)) ? "Submit" : "Cancel");
        return true;
    }

    static bool IsWorthIt(const NpcActionHorizontalButton& offer) {
        // Only a price in maximum health has a limit: 20 is still taken, 21 is not.
        const bool isTooDear = offer.currency == InteractableItemUI::Currency::MaxHealth && offer.price > kMostHealth;
        return offer.GetComponent<Button>()->interactable && !isTooDear;
    }
};
ERRAND(WeighBlessing, Urgency::Screen)
}
