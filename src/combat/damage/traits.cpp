#include "combat/damage/traits.h"

#include "engine/objects/component.h"

namespace {
constexpr std::pair<DamageSource, Trait> kTraits[] = {
    {DamageSource::SkeletonElite, Trait::BoneShield},
    {DamageSource::SkeletonElite02, Trait::BoneShield},
    {DamageSource::SkeletonElite03, Trait::BoneShield},
    {DamageSource::Spider, Trait::ThornyUnlessFrozen},
    {DamageSource::Wasp04, Trait::ShootingMinion},
    {DamageSource::BossShamanRed, Trait::HasCopies},
    {DamageSource::W02ExplosiveBarrel, Trait::Barrel},
    {DamageSource::W02GrenadeBox, Trait::IgnoredByAimAssist},
    {DamageSource::W03SmallShieldDrone, Trait::Accessory},
    {DamageSource::W04Demon02, Trait::TurnsInvisible},
    {DamageSource::W04FinalBoss, Trait::HasCopies},
    {DamageSource::W04FinalBoss, Trait::FinalBoss},
    {DamageSource::W00ChaosMonster, Trait::RewardsAsSpawn},
    {DamageSource::Spider, Trait::Crawler},
    {DamageSource::W01Spider02, Trait::Crawler},
    {DamageSource::W02SpiderBot, Trait::Crawler},
};
}

bool HasTrait(DamageSource kind, Trait trait) {
    return std::ranges::count(kTraits, std::pair(kind, trait)) > 0;
}

// A tank's back takes double damage.
bool IsWeakSpot(const SceneObject& part) {
    return part.name == "TankBackCollider";
}

// Into this part a plant can withdraw.
bool IsCover(const SceneObject& part) {
    return part.name == "Graphics_Base";
}

// Frost stops an enemy, but not the animation of such a shield.
bool KeepsMovingInIce(const SceneObject& part) {
    return part.name.find("W03_Shield_01") != std::string::npos;
}

// Tells the enemy that hides in this cover. Its behaviour is on its head, a part called "Head_01" beside the cover.
void ReportCoverHit(const SceneObject& cover) {
    const Ref<SceneObject> figure = cover.Parent();
    const Ref<SceneObject> head = figure ? figure->FindChild("Head_01") : nullptr;
    const Ref<ICanHide> enemy = head ? head->GetComponent<ICanHide>() : nullptr;
    if (enemy) enemy->OnCoverHit();
}
