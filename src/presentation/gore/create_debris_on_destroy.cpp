#include "presentation/gore/create_debris_on_destroy.h"

#include "combat/damageable_object_enemy.h"
#include "common/object_pool.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "core/settings/game_options.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/time.h"
#include "presentation/gore/blood_debris.h"

namespace {
constexpr float kPause = 0.23f;                                      // seconds between two hits that bleed
constexpr int kHarderHits[] = {6, 14, 25};                           // damage above each of these bleeds once more
constexpr int kSideways = 12, kLeastUp = 8, kMostUp = 32;            // units a second
constexpr Color kAsDrawn;                                            // a tint that changes nothing
constexpr int kDropsKept = 35, kPuffsKept = 50, kRarePuffsKept = 30; // in their pools

// Makes drops in stock, and the stains and puffs that they leave.
void PrepareDrops(const Ref<Body>& drop, int stains, int puffs) {
    if (!drop) return;
    ObjectPool& pool = *ObjectPool::Get();
    pool.CreatePrefabsPoolIfNeeded(drop->Object(), kDropsKept);
    const Ref<BloodDebris> blood = drop->GetComponent<BloodDebris>();
    if (!blood) return;
    pool.CreatePrefabsPoolIfNeeded(blood->bloodStainPrefab, stains);
    pool.CreatePrefabsPoolIfNeeded(blood->particleOnLand, puffs);
}

// Its time or its last bounce ends a drop. Either way it goes back to the pool.
void EndInPool(const SceneObject& drop) {
    if (const Ref<ObjectTimeDestroy> time = drop.GetComponent<ObjectTimeDestroy>()) time->disableInstead = true;
    if (const Ref<BloodDebris> bounces = drop.GetComponent<BloodDebris>()) bounces->disableInstead = true;
}

// Throws one drop up and to some side, so many times as fast as usual.
void ThrowDrop(Body& original, Vec3 place, Rotation turn, int timesFaster, Color tint) {
    const Ref<SceneObject> drop = Effects::Show(original.Object(), place, turn);
    if (!drop) return;
    drop->GetComponent<Body>()->velocity = {float(Random(-kSideways * timesFaster, kSideways * timesFaster)),
                                            float(Random(kLeastUp * timesFaster, kMostUp * timesFaster))};
    const float size = float(Random(2, 5)); // 2, 3 or 4
    drop->SetLocalScale({size, size, size});
    if (const Ref<BloodDebris> blood = drop->GetComponent<BloodDebris>()) blood->SetTint(tint);
    EndInPool(*drop);
}
}

void CreateDebrisOnDestroy::PreparePools() const {
    constexpr int kNoMoreStains = 0; // those of the plain drops serve all
    PrepareDrops(bloodDebris, int(BloodDebris::kMostStains), kPuffsKept);
    PrepareDrops(bloodDebrisBurning, kNoMoreStains, kRarePuffsKept);
    PrepareDrops(bloodDebrisFrozen, kNoMoreStains, kRarePuffsKept);
}

void CreateDebrisOnDestroy::Update() {
    timeToNextDrop -= Time::Delta();
}

// The harder the hit was (`lastHitDamage`), the more it bleeds. Hits in quick succession bleed once.
void CreateDebrisOnDestroy::OnDamage() {
    const bool hasJustBled = timeToNextDrop >= 0;
    if (hasJustBled) return;
    timeToNextDrop = kPause; // which `Update` counts down
    const auto exceeded = std::ranges::count_if(kHarderHits, [&](int limit) { return lastHitDamage > limit; });
    CreateDebris((1 + int(exceeded)) * bloodDebrisOnHit);
}

// Lets so many drops of blood fly from a body.
void CreateDebrisOnDestroy::CreateDebris(int count, int velocityMultiplier) {
    if (GameOptions::noBloodMode) return;
    const Ref<DamageableObjectBase> model = GetComponent<DamageableObjectBase>();
    const bool hasWound = model && model->onDeathParticlePoint;
    const Vec3 place = hasWound ? model->onDeathParticlePoint->Position() : Position() + Vec3(0, 1);
    const Color ofBlood = ColorOfBlood();
    for (int i = 0; i < count; ++i) {
        const Ref<Body> drop = ChooseDrop(model, i);
        if (!drop) continue;
        const Color tint = drop == bloodDebris ? ofBlood : kAsDrawn; // burning and frozen drops have their own
        ThrowDrop(*drop, place, Object().WorldRotation(), velocityMultiplier, tint);
    }
}

// Returns the colour that is given here, or else that of an enemy's blood.
Color CreateDebrisOnDestroy::ColorOfBlood() const {
    const Ref<DamageableObjectEnemy> enemy = GetComponent<DamageableObjectEnemy>();
    const bool isColorGiven = bloodColor.a != 0;
    return enemy && !isColorGiven ? enemy->bloodColor : bloodColor;
}

// Only the last few of the `bloodDebrisCount` drops of a death burn, or are frozen, like the body.
Ref<Body> CreateDebrisOnDestroy::ChooseDrop(const Ref<DamageableObjectBase>& model, int dropsBefore) const {
    const bool mayBeFrozen = bloodDebrisFrozen && dropsBefore >= bloodDebrisCount - frozenDebrisCount;
    const bool mayBurn = bloodDebrisBurning && dropsBefore >= bloodDebrisCount - burningDebrisCount;
    if (mayBeFrozen && model && model->isFrozen) return bloodDebrisFrozen;
    if (mayBurn && model && model->isBurning) return bloodDebrisBurning;
    return bloodDebris;
}
COMPONENT(CreateDebrisOnDestroy)
