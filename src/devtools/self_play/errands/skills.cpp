#include "devtools/self_play/errand.h"
#include "hero/bonuses.h"
#include "progression/skills/upgrade_hero_ui.h"
#include "ui/ui_root.h"

namespace {
// Spends its skill points on the cheapest skills, first on those that keep it alive, and shuts the handbook.
class BuySkills : public Errand {
    static constexpr Skill kBest[] = {Skill::HealthPoints,   Skill::CriticalChance, Skill::HealthDropChance,
                                      Skill::ReloadSpeed,    Skill::CriticalDamage, Skill::TemporaryInvulnerability,
                                      Skill::BossHealthDrops};

    bool Play(Bot& bot) override {
        const Ref<UpgradeHeroUI> tree = UIRoot::Get() ? UIRoot::Get()->UpgradeHeroUI() : nullptr;
        if (!tree || !tree->IsActiveAndEnabled()) return false;
        Ref<SkillboxButton> best;
        std::pair<bool, int> rank; // a lower one is better
        for (const Ref<SkillboxButton>& box : tree->Boxes()) {
            const int cost = box->specificParameter().GetCurrentUpgradeCost();
            const std::pair itsRank(!std::ranges::count(kBest, box->buttonParameter), cost);
            const bool canBuy = box->IsInteractable() && box->MayBeUpgraded() &&
                                cost <= GameData::FindInstance()->actualSkillPointCounter();
            if (canBuy && (!best || itsRank < rank)) best = box, rank = itsRank;
        }
        if (best) best->Select();
        bot.controls.Tap(best ? "Submit" : "Cancel");
        return true;
    }
};
ERRAND(BuySkills, Urgency::Screen)
}
