#include "enemies/parts/dependent_on_objects_enemy_shield.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/parts/render_line_to_point.h"
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "enemies/doors/exit_door_animation.h"
#include "enemies/doors/w02_door.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/parts/flippable_object.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

namespace {
constexpr int kAfterShields = 1; // shields decide their mode before a generator collects them
constexpr AnimatorName kShieldVisible = "Visible", kShieldHidden = "Hidden";
}

// A generator that powers the nearest shields of its room, for as long as it exists.
class ShieldEnemiesInRange : public Component {
public:
    int maxShieldedEnemiesCount = 2;
    FIELDS(maxShieldedEnemiesCount)

    void Start() override { AddToEnemiesListsAsShieldGenerator(); }

    void Destroyed() override {
        for (const auto& shield : shieldableEnemies)
            if (shield) std::erase(shield->activeObjectsGeneratingShield, Ref<SceneObject>(Object()));
    }

private:
    void AddToEnemiesListsAsShieldGenerator() {
        for (const auto& shield : FindAll<DependentOnObjectsEnemyShield>()) Consider(shield);
        for (const Ref<W02Door>& door : FindAll<W02Door>())
            if (door->enemyInside) Consider(door->enemyInside->GetComponent<DependentOnObjectsEnemyShield>());
        std::ranges::stable_sort(shieldableEnemies, {},
                                 [&](const auto& shield) { return Vec2(shield->Position() - Position()).Length(); });
        for (int i = 0; i < std::min(maxShieldedEnemiesCount, int(shieldableEnemies.size())); ++i)
            shieldableEnemies[size_t(i)]->activeObjectsGeneratingShield.push_back(Object());
    }

    void Consider(const Ref<DependentOnObjectsEnemyShield>& shield) {
        if (shield && shield->basedOnRange && !std::ranges::count(shieldableEnemies, shield))
            shieldableEnemies.push_back(shield);
    }

    std::vector<Ref<DependentOnObjectsEnemyShield>> shieldableEnemies;
};
COMPONENT(ShieldEnemiesInRange, Order{kAfterShields})

namespace {
bool IsGeneratorOfRoom(const Ref<SceneObject>& generator) {
    return generator && generator->GetComponent<ShieldEnemiesInRange>();
}
}

// Gets the shield ready. A boss hands his its generators himself.
void DependentOnObjectsEnemyShield::Start() {
    PrepareShield();
    if (!isBossShield) ChooseSourceOfPower();
    shieldObject->SetLocalScale({shieldScale, shieldScale, 0});
}

// Where a generator stands in the room, that gives the shield its power. Elsewhere a shield may bring its own drones.
void DependentOnObjectsEnemyShield::ChooseSourceOfPower() {
    const bool hasGeneratorInRoom = bool(FindFirst<ShieldEnemiesInRange>());
    basedOnRange = hasGeneratorInRoom;
    if (hasGeneratorInRoom) spawnObjects = false;
    if (spawnObjects) SpawnObjects(maxObjectsToSpawnCount);
}

// Makes the shield, which is hidden until it has power, and finds the enemy that it protects.
void DependentOnObjectsEnemyShield::PrepareShield() {
    if (!linePrefab) linePrefab = PrefabReference::GetPrefab("W03_ShieldDroneConnectionLine");
    if (!shieldObject) shieldObject = Instantiate(shieldPrefab, shieldCenterPoint->Position(), Rotation(0), Object());
    shieldObject->SetActive(false);
    shieldAnimator = shieldObject->GetComponentInChildren<Animator>(kInactiveToo);

    damageableObjectEnemy = GetComponentInChildren<DamageableObjectEnemy>();
    if (!damageableObjectEnemy) damageableObjectEnemy = GetComponentInParent<DamageableObjectEnemy>();
    // While the shield is up, nobody can stomp on the enemy or push it. Fall gives these back.
    canPlayerStomp = damageableObjectEnemy->canPlayerStomp;
    immovable = damageableObjectEnemy->isImmovable;
}

// Makes the generators. Those that circle are spread evenly over `spawnedObjectAngle` degrees.
void DependentOnObjectsEnemyShield::SpawnObjects(int objectsToSpawn) {
    for (int i = 0; i < objectsToSpawn; ++i) {
        const Ref<SceneObject> generator =
            Instantiate(RandomOf(objectsGeneratingShieldPrefabsToSpawn), shieldCenterPoint->Position());
        generator->name += "_" + std::to_string(i);
        if (const Ref<CircularMovement> movement = generator->GetComponent<CircularMovement>()) {
            movement->center = shieldCenterPoint;
            movement->startAngle = spawnedObjectAngle / float(objectsToSpawn) * float(i);
            movement->radius *= shieldScale;
            generator->SetParent(Object());
        }
        activeObjectsGeneratingShield.push_back(generator);
    }
}

bool DependentOnObjectsEnemyShield::IsAlive(const Ref<SceneObject>& generator) {
    const auto enemy = generator ? generator->GetComponent<DamageableObjectEnemy>() : nullptr;
    return enemy && !enemy->isDead;
}

// The shield rises when it gets power, and falls when its last generator is gone.
void DependentOnObjectsEnemyShield::Update() {
    const bool wasUp = wasShieldActive, isUp = HasPower();
    wasShieldActive = isUp;
    if (wasUp) ShowAgainAfterReset(); // also one that falls now, or nobody would see it fall
    if (!basedOnRange) StoreNumberOfDrones();
    if (isUp)
        Protect(/*hasJustRisen=*/!wasUp);
    else
        StayDown(/*hasJustFallen=*/wasUp);
}

// Called in each frame in which the shield has power.
void DependentOnObjectsEnemyShield::Protect(bool hasJustRisen) {
    if (basedOnRange) LeadLineToGenerator();
    if (hasJustRisen) Raise();
    StayInvulnerable();
}

// Called in each frame without power. The shield fades, is hidden in the next frame, and is switched off after that.
void DependentOnObjectsEnemyShield::StayDown(bool hasJustFallen) {
    if (hasJustFallen) Fall();
    if (HasVanished())
        ShieldDisable();
    else if (!hasJustFallen)
        HideAtOnce();
}

// When the heroes leave the room, the animator of a shield that is up is reset, and would hide it.
void DependentOnObjectsEnemyShield::ShowAgainAfterReset() {
    const bool wasReset = !shieldAnimator->GetBool(kShieldVisible);
    if (!wasReset) return;
    Show();
    shieldAnimator->CrossFade("Idle", 0);
}

// An enemy that comes out of a door would be vulnerable from the end of that animation on.
void DependentOnObjectsEnemyShield::StayInvulnerable() {
    if (damageableObjectEnemy->GetComponentInChildren<ExitDoorAnimation>())
        damageableObjectEnemy->isInvulnerable = true;
}

bool DependentOnObjectsEnemyShield::HasVanished() const {
    const Animator& look = *shieldAnimator;
    return look.IsLive() && look.IsIn(kShieldHidden) && !look.GetBool(kShieldVisible);
}

void DependentOnObjectsEnemyShield::HideAtOnce() {
    if (!shieldAnimator->IsActiveAndEnabled() || shieldAnimator->IsIn(kShieldHidden)) return;
    shieldAnimator->SetBool(kShieldVisible, false);
    shieldAnimator->CrossFade(kShieldHidden, 0);
}

bool DependentOnObjectsEnemyShield::HasPower() const {
    return std::ranges::any_of(activeObjectsGeneratingShield, basedOnRange ? IsGeneratorOfRoom : IsAlive);
}

// Drones that were shot stay away in a continued run.
void DependentOnObjectsEnemyShield::StoreNumberOfDrones() {
    const auto left = int(std::ranges::count_if(activeObjectsGeneratingShield, IsAlive));
    int& stored = damageableObjectEnemy->numberOfShieldDrone;
    stored = std::min(stored, left);
}

// Called while generators of the room power the shield, so there is at least one on its list. A line shows the player
// which one it is: the first, as a generator takes itself off the list when it is destroyed.
void DependentOnObjectsEnemyShield::LeadLineToGenerator() {
    const Ref<SceneObject>& first = activeObjectsGeneratingShield.front();
    if (!isLineActive && IsGeneratorOfRoom(first)) CreateLine();
    if (lineObject) lineObject->targetTransform = first;
}

void DependentOnObjectsEnemyShield::CreateLine() {
    isLineActive = true;
    lineObject = Instantiate(linePrefab, shieldCenterPoint->Position(), Rotation(0), Object())
                     ->GetComponent<RenderLineToPoint>();
}

void DependentOnObjectsEnemyShield::Show() {
    shieldObject->SetActive(true);
    shieldAnimator->SetBool(kShieldVisible, true);
}

void DependentOnObjectsEnemyShield::Raise() {
    Show();
    damageableObjectEnemy->canPlayerStomp = false;
    damageableObjectEnemy->isInvulnerable = damageableObjectEnemy->isImmovable = true;
    PlayHiveSound("TriggerW03ShieldInitialize");
}

// The shield has lost its power: the enemy can be hurt again, and stomped on and pushed as before.
void DependentOnObjectsEnemyShield::Fall() {
    damageableObjectEnemy->canPlayerStomp = canPlayerStomp;
    damageableObjectEnemy->isInvulnerable = false;
    damageableObjectEnemy->isImmovable = immovable;
    if (spawnObjects) PlayHiveSound("TriggerW03ShieldExplosion");
    if (lineObject) lineObject->DestroyMe(); // for good: a shield draws one line in its life
    shieldAnimator->SetBool(kShieldVisible, false);
}

void DependentOnObjectsEnemyShield::PlayHiveSound(std::string_view trigger) const {
    if (World::FindInstance()->worldIndex == kHive)
        PrefabReference::GetPrefab(trigger)->GetComponent<SoundTrigger>()->Play(Object());
}

void DependentOnObjectsEnemyShield::ShieldDisable() {
    shieldObject->SetActive(false);
}

void DependentOnObjectsEnemyShield::Destroyed() {
    if (lineObject && !lineObject->Object().IsDoomed()) lineObject->DestroyMe();
}
COMPONENT(DependentOnObjectsEnemyShield)

// The shield of a monster in pencil. When it is gone, the monster becomes the enemy that it stands for.
class SketchMonsterEnemyShield : public DependentOnObjectsEnemyShield {
public:
    Ref<SceneObject> onSpawnParticles; // a template
    FIELDS(onSpawnParticles)

    void Start() override { PrepareShield(); }

    void ShieldDisable() override {
        DependentOnObjectsEnemyShield::ShieldDisable();
        Effects::Show(onSpawnParticles, Position());
        const Ref<SceneObject> enemy =
            Instantiate(Level::GetReplacementForIndex(damageableObjectEnemy->damageInfo.source), Position());
        const Ref<DamageableObjectEnemy> real = enemy->GetComponentInChildren<DamageableObjectEnemy>();
        real->eliteHealthModifier = 1;
        real->StandInFor(*damageableObjectEnemy);
        // The room is not cleared yet.
        if (const auto room = CurrentRoom()) std::ranges::replace(room->enemiesOnLevel, damageableObjectEnemy, real);
        const Ref<FlippableObject> facing = enemy->GetComponentInChildren<FlippableObject>();
        const auto hero = SessionData::FindInstance()->GetClosestPlayer(enemy);
        if (facing && hero) facing->FlipToPlayer(hero);
        Destroy(Object());
    }
};
COMPONENT(SketchMonsterEnemyShield)
