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
        const bool costsHealth = offer && offer->currency == InteractableItemUI::Currency::MaxHealth;
        const bool takes =
            offer && offer->GetComponent<Button>()->interactable && (!costsHealth || offer->price <= kMostHealth);
        const bool isVote = !window->GetComponentInChildren<NpcActionHorizontalButton>(kInactiveToo);
        bot.controls.Tap(takes || isVote ? "Submit" : "Cancel");
        return true;
    }
};
ERRAND(WeighBlessing, Urgency::Screen)
}
