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
        if (!player || !player->isDashing || other->Object().tag != "Enemy") return;
        const Ref<DamageableObjectBase> enemy = other->GetComponentInParent<DamageableObjectBase>();
        if (!enemy) return;
        const Inventory& items = *player->inventory;
        if (Rolls(items[Modifier::FireDash]) && !DamageInfo::IsPassiveObject(enemy->damageInfo.source)) {
            enemy->Ignite(kBurnDamage, kBurnTime, {.source = DamageSource::Player, .type = DamageType::Burning});
            enemy->toBurnTimer = kFirstBurn;
        }
        if (Rolls(items[Modifier::FreezingDash])) enemy->SetIsFrozen(true);
    }

private:
    Ref<PlatformerCharacter2D> player;
};
COMPONENT(PlayerCollisionEffect)
