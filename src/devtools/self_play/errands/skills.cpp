#include "devtools/self_play/errand.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "ui/ui_root.h"

namespace {
// Spends its skill points on the cheapest skills, and shuts the handbook.
class BuySkills : public Errand {
    bool Play(Bot& bot) override {
        const Ref<UpgradeHeroUI> tree = UIRoot::Get() ? UIRoot::Get()->UpgradeHeroUI() : nullptr;
        if (!tree || !tree->IsActiveAndEnabled()) return false;
        Ref<SkillboxButton> cheapest;
        int price = GameData::FindInstance()->actualSkillPointCounter() + 1;
        for (const Ref<SkillboxButton>& box : tree->Boxes()) {
            const int cost = box->specificParameter().GetCurrentUpgradeCost();
            if (box->IsInteractable() && box->MayBeUpgraded() && cost < price) cheapest = box, price = cost;
        }
        if (cheapest) cheapest->Select();
        bot.controls.Tap(cheapest ? "Submit" : "Cancel");
        return true;
    }
};
ERRAND(BuySkills, Urgency::Screen)
}
