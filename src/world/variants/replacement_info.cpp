#include "world/variants/replacement_info.h"

#include "combat/damageable_object_enemy.h"
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "world/world.h"

// Returns the page from which on enemies of that tier come, which is the tier's own number. Enemies that are still
// being worked on have tiers beyond the pages of a book, so players never meet them. For developers these tiers begin
// anew with the first page.
int FirstPageOfTier(int tier) {
    using enum DamageableObjectEnemy::Tier;
    const bool isUnfinished = tier >= int(DevTier1) && tier <= int(DevTier3);
    const bool isForDevelopers = isUnfinished && GameData::FindInstance()->BuildVersion()->GetIsNotPublicBuild();
    return isForDevelopers ? tier - int(DevTier1) : tier;
}

namespace {
// Asks whether this kind of enemy only comes on later pages.
bool ComesLater(DamageSource kind) {
    const Ref<SceneObject> prefab = Level::GetReplacementForIndex(kind);
    const Ref<DamageableObjectEnemy> enemy = prefab ? prefab->GetComponent<DamageableObjectEnemy>() : nullptr;
    return enemy && World::FindInstance()->worldSubIndex < FirstPageOfTier(int(enemy->tier));
}
}

// Lists the kinds of enemies that may come on this page, and the odds of each at the same place in oddsList.
void ReplacementInfo::GenerateOddsList() {
    replacementDamageSources.clear(); // all rooms may share these lists, as parts of a template
    oddsList.clear();
    for (const PossibleReplacement& entry : possibleReplacementList) {
        if (!entry.possible || ComesLater(entry.source)) continue;
        replacementDamageSources.push_back(entry.source);
        oddsList.push_back(entry.replacementOdds);
    }
}
COMPONENT(ReplacementInfo)
