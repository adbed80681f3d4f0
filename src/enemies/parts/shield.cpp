#include "enemies/parts/shield.h"

#include "combat/combo_system.h"
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "hero/bonuses.h"
#include "npcs/packages/chaos_package_monster.h"
#include "world/world.h"

namespace {
constexpr float kThroughBone = 0.4f; // of a blocked shot's damage
}

void Shield::Start() {
    animator = GetComponentInChildren<Animator>();
}

// The shield blocks the shots of heroes, and that of the last boss, Mr. Scrivo, blocks those of enemies, too. A hero's
// piercing shot goes through, and loses half its damage with each shield. With a special item it loses nothing.
void Shield::TriggerEntered(const Ref<Collider>& other) {
    const std::string& tag = other->Object().tag;
    const bool stopsSuchShots = tag == "Ammo" || (tag == "EnemyAmmo" && mrScrivoShield);
    if (!stopsSuchShots) return;
    const Ref<Ammo> shot = other->GetComponent<Ammo>();
    if (!shot || shot->isBeingDestroyed) return;

    const Ref<PlatformerCharacter2D>& hero = shot->sourcePlayer;
    const bool goesThrough = shot->IsHeros() && (shot->isPiercing || ItemValue(hero, Modifier::PiercingBullets) > 0);
    if (!goesThrough) return Block(*shot);
    const bool keepsDamage = ItemValue(hero, Modifier::SuperPiercingBullets) > 0;
    if (!keepsDamage) shot->hitDamage /= 2;
}

void Shield::Block(Ammo& shot) {
    if (animator) {
        animator->SetInt("HitType", Random(1, 3));
        animator->SetTrigger("Hit");
    }
    const Vec3 bearer = Object().Parent() ? Object().Parent()->Position() : Position();
    shot.ShowSpark((bearer - shot.Position()).Unit());
    ComboSystem::RefreshCombos(); // as for a hit on the enemy itself
    if (shot.IsHeros()) HurtThroughBone(shot);
    shot.DestroyMe();
}

// Some enemies of the jungle have shields of bone, which let a part of the damage through.
void Shield::HurtThroughBone(const Ammo& shot) const {
    if (World::FindInstance()->worldIndex != kJungle) return;
    const auto bearer = GetComponentInParent<DamageableObjectEnemy>();
    if (!bearer || !HasTrait(bearer->damageInfo.source, Trait::BoneShield)) return;
    bearer->Hit(std::max(1, Round(kThroughBone * float(shot.hitDamage))), {}, shot.damageInfo, Position(),
                shot.sourcePlayer, shot.pushForceModifier);
}
COMPONENT(Shield)

// A shield that exists only in the room of a chaos monster.
class ChaosMonsterShield : public Component {
public:
    void Start() override {
        if (!FindFirstIn<ChaosPackageMonster>(Scenes::Active())) Destroy(Object());
    }
};
COMPONENT(ChaosMonsterShield)
