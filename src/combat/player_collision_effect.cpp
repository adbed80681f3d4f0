/*
 * Reacts to colliders that enter a hero's trigger. Those on the neutrals layer are told of the
 * touch whether he dashes or not. Enemies matter only during a dash, when fire and frost are
 * rolled separately from his inventory's modifiers.
 */
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/layers.h"
#include "common/odds.h"
#include "engine/physics/collider.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

namespace {
constexpr int kBurnDamage = 12;
constexpr float kBurnTime = 2.1f, kFirstBurn = 0.1f; // seconds
}

// On a trigger of a hero: with some items a dash burns or freezes whom it goes through. Harmless creatures notice
// everybody who passes.
class PlayerCollisionEffect : public Component {
public:
    void Start() override { player = GetComponentInParent<PlatformerCharacter2D>(kInactiveToo); }

    void TriggerEntered(const Ref<Collider>& other) override {
        if (other->Object().layer == kNeutralsLayer)
            GameplayTools::NeutralReaction(other->Object(), GameplayTools::kByTouch);
        const bool isDashedThrough = player && player->isDashing && other->Object().tag == "Enemy";
        if (!isDashedThrough) return;
        // The collider may sit on a child of the enemy, so the search goes up through its parents.
        if (const Ref<DamageableObjectBase> enemy = other->GetComponentInParent<DamageableObjectBase>())
            BurnAndFreeze(*enemy);
    }

private:
    void BurnAndFreeze(DamageableObjectBase& enemy) const {
        const Inventory& items = *player->inventory;
        const bool ignites = Rolls(items[Modifier::FireDash]);
        // A passive source in the enemy's damageInfo prevents only the fire; the frost below is
        // still rolled.
        if (ignites && !DamageInfo::IsPassiveObject(enemy.damageInfo.source)) {
            enemy.Ignite(kBurnDamage, kBurnTime, {.source = DamageSource::Player, .type = DamageType::Burning});
            enemy.toBurnTimer = kFirstBurn;
        }
        const bool freezes = Rolls(items[Modifier::FreezingDash]);
        if (freezes) enemy.SetIsFrozen(true);
    }

    Ref<PlatformerCharacter2D> player;
};
COMPONENT(PlayerCollisionEffect)
