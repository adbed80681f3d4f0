#pragma once
#include "combat/damage_info.h"
#include "common/object_pool.h"
#include "engine/render/particle_system.h"

class DamageableObjectBase;
class DamageEnemyOnContact;
class PlatformerCharacter2D;

// What shows that something is hurt comes from the pool, and any of it may be missing from a template.
namespace DamageEffects {
constexpr int kFew = 3; // of an effect that comes once in a while

inline Ref<SceneObject> TemplateOf(const Ref<ParticleSystem>& effect) {
    return effect ? Ref<SceneObject>(effect->Object()) : nullptr;
}
inline void Prepare(const Ref<SceneObject>& effect, int count = kFew) {
    if (const Ref<ObjectPool> pool = ObjectPool::Get()) pool->CreatePrefabsPoolIfNeeded(effect, count);
}
inline Ref<SceneObject> Show(const Ref<SceneObject>& effect, Vec3 place, Rotation turn = Rotation(0)) {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    return pool && effect ? pool->GetFromPoolRepositioned(effect, place, turn) : nullptr;
}
}

inline bool IsLoot(DamageSource kind) {
    return kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold;
}

// Frost only slows elites, machines and bosses.
bool IsHeldByFrost(const DamageableObjectBase& it);

// The blade itself, and not the fire or poison that it left.
inline bool IsStrike(const DamageInfo& hit) {
    return hit.weaponType == WeaponType::Melee && hit.type != DamageType::Burning && hit.type != DamageType::Poison;
}
// It says how a strike looks and pushes. None while the hero has nothing to strike with.
Ref<DamageEnemyOnContact> BladeOf(const PlatformerCharacter2D& hero);
