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
        const Ref<SkillboxButton> best = FindBest(*tree);
        if (best) best->Select();
        bot.controls.Tap(best ? "Submit" : "Cancel");
        return true;
    }

    // Returns none if there is nothing that it can pay.
    static Ref<SkillboxButton> FindBest(UpgradeHeroUI& tree) {
        Ref<SkillboxButton> best;
        std::pair<bool, int> bestRank; // a lower one is better
        for (const Ref<SkillboxButton>& box : tree.Boxes()) {
            const int cost = box->specificParameter().GetCurrentUpgradeCost();
            const bool canPay = cost <= GameData::FindInstance()->actualSkillPointCounter();
            if (!canPay || !box->IsInteractable() || !box->MayBeUpgraded()) continue;
            const std::pair rank(!std::ranges::count(kBest, box->buttonParameter), cost);
            if (best && rank >= bestRank) continue;
            best = box;
            bestRank = rank;
        }
        return best;
    }
};
ERRAND(BuySkills, Urgency::Screen)
}
