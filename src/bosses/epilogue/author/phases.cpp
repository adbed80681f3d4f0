// How the last boss chooses his attacks in each phase, and the shield before the last one.
#include "bosses/epilogue/author/mr_scrivo.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/orbits/on_circle_keep_distance_between.h"
#include "enemies/parts/auto_healing_damagable_object_coroutine.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "engine/random.h"
#include "ui/hud/health_bar.h"

namespace {
using Author = MrScrivo_MainBossStateMachine;

constexpr double kPhase1Until = 0.72, kPhase2Until = 0.34, kPhase3Until = 0.11;      // of his health
constexpr float kTimeToFire = 1, kTimeAfterShooting = 0.7f, kTimeAfterShield = 1.5f; // seconds
constexpr int kSpikeSeries = 2;

constexpr int kDrones = 9, kDroneShotSpeed = 8;
constexpr float kDroneRadius = 32;
constexpr float kDroneSpeed = 0.24f, kDroneSpeedForEachLost = 0.03f;                     // radians a second
constexpr float kUntilFirstVolley = 1.7f, kUntilNextVolley = 1, kDroneVolleyTime = 0.3f; // seconds

template <class S> bool Is(const StateMachineComponent::State* state) {
    return dynamic_cast<const S*>(state);
}
}

void Author::Hub::OnEnter(State* previousState) {
    prevState = previousState;
    machine.animator->SetBool("Visible", true);
}

bool Author::Hub::IsIdle(float part) const {
    const Animator& figure = *machine.animator;
    return figure.IsActiveAndEnabled() && figure.IsIn("Idle") && figure.StateTime() > part;
}

template <class S> void Author::Hub::Repeat() {
    ++actualShootingCount;
    machine.Choose<S>();
}

template <class S> void Author::Hub::Begin() {
    actualShootingCount = 0;
    machine.Choose<S>();
}

void Author::Hub::DrawSeriesOf(const State* attack) {
    machine.isShooting2 = Is<StateShooting2>(attack);
    if (attack == prevState) return;
    if (Is<StateShooting>(attack)) shootingCount = Random(2, 4);
    if (Is<StateShooting2>(attack)) shootingCount = Random(7, 10);
}

// The first phase: the beam, a few aimed shots, a teleport.
void Author::StateActive1::OnEnter(State* previousState) {
    prevState = previousState;
    machine.mrScrivoBgrAnimator->SetBool("Visible", false);
    machine.ShowFigure(true);
    machine.ShowBar(true);
    if (!CameFrom<StateShooting>()) shootingCount = Random(3, 6);
    machine.storyDamageActive = true;
    ComboSystem::Release(ComboHold::OutsideRoom); // he has spoken
}

void Author::StateActive1::Update() {
    if (!Decides()) return;
    if (double(machine.HealthShare()) < kPhase1Until) return machine.Choose<StateSpawning>();
    if (CameFrom<StateStory, StateTeleporting, StateChaosAttack>()) return machine.Choose<StateSpikes>();
    if (CameFrom<StateSpikes>()) return Repeat<StateShooting>();
    if (!CameFrom<StateShooting>()) return;
    if (IsSeriesOver()) return Begin<StateTeleporting>();
    if (machine.HasWaited(kTimeToFire)) Repeat<StateShooting>();
}

void Author::StateActive1::OnLeave(State* nextState) {
    if (Is<StateTeleporting>(nextState) || Is<StateSpawning>(nextState) || Is<StateSpikes>(nextState)) return;
    for (const Ref<Animator>& figure : machine.neturalsAnimators) figure->SetTrigger("ShootSmall");
}

void Author::Hub::TeleportOrShoot() {
    if (Random(0, 2))
        Begin<StateTeleporting>();
    else
        Begin<StateShooting2>();
}

// The second phase adds long series from the ring.
void Author::StateActive2::Update() {
    if (!Decides()) return;
    if (double(machine.HealthShare()) < kPhase2Until) return machine.Choose<StateSpawning>();
    if (CameFrom<StateSpawning, StateTeleporting, StateStory>() && IsIdle(0.8f)) return machine.Choose<StateSpikes>();
    if (CameFrom<StateShooting2>()) return IsSeriesOver() ? Begin<StateTeleporting>() : Repeat<StateShooting2>();
    if (firstEnter && CameFrom<StateSpikes>()) {
        firstEnter = false;
        return Begin<StateShooting2>();
    }
    if (!CameFrom<StateSpikes, StateShooting>()) return;
    if (actualShootingCount < shootingCount) return Repeat<StateShooting>();
    if (machine.HasWaited(kTimeAfterShooting)) TeleportOrShoot();
}

// The third phase has the same attacks in short series, without a pause.
void Author::StateActive3::OnEnter(State* previousState) {
    Hub::OnEnter(previousState);
    if (!CameFrom<StateShooting>()) shootingCount = Random(2, 4);
}

void Author::StateActive3::Update() {
    if (!Decides()) return;
    if (double(machine.HealthShare()) < kPhase3Until) {
        machine.damageableObject->isInvulnerable = leavingThisStateForever = true;
        const Vec2 way = machine.teleportPoints.at(kCentre)->Position() - machine.mrScrivoEnemy->Position();
        return way.Length() > 1 ? machine.Choose<StateTeleporting>() : machine.Choose<StateShielded>();
    }
    if (CameFrom<StateShooting2>()) return IsSeriesOver() ? Begin<StateTeleporting>() : Repeat<StateShooting2>();
    if (CameFrom<StateSpawning, StateTeleporting>() && IsIdle(0.2f)) return machine.Choose<StateSpikes>();
    if (!CameFrom<StateSpikes, StateShooting>()) return;
    if (!IsSeriesOver()) return Repeat<StateShooting>();
    TeleportOrShoot();
}

void Author::StateActive3::OnLeave(State* nextState) {
    machine.isShooting2 = Is<StateShooting2>(nextState);
    if (auto* teleport = dynamic_cast<StateTeleporting*>(nextState)) teleport->gotoCenter = leavingThisStateForever;
    if (nextState != prevState && Is<StateShootingTemplate>(nextState)) shootingCount = Random(2, 4);
}

// The last phase adds the spikes from the floor. Each device decides by itself.
void Author::StateActive4::Update() {
    if (CameFrom<StateShielded>() && IsIdle() && After(kTimeAfterShield / Pace())) {
        shootingCount = kSpikeSeries;
        return Shift<StateVerticalSpikes>();
    }
    if ((CameFrom<StateTeleporting>() || IsSeriesOver()) && IsIdle()) return Shift<StateSpikes>();
    const bool goesOnWithSpikes = verticalSpikes || CameFrom<StateVerticalSpikes>();
    if (!IsSeriesOver() && (goesOnWithSpikes || CameFrom<StateShooting, StateShooting2>())) {
        ++actualShootingCount;
        return goesOnWithSpikes ? Shift<StateVerticalSpikes>() : machine.Shift(*prevState);
    }
    if (!CameFrom<StateSpikes>()) return;
    const std::type_info* attacks[] = {&typeid(StateVerticalSpikes), &typeid(StateShooting), &typeid(StateShooting2),
                                       &typeid(StateTeleporting)};
    const std::type_info& attack = *attacks[Random(0, int(std::size(attacks)))];
    if (attack != typeid(StateTeleporting)) actualShootingCount = 0;
    machine.Shift(attack);
}

void Author::StateActive4::OnLeave(State* nextState) {
    DrawSeriesOf(nextState);
    verticalSpikes = Is<StateVerticalSpikes>(nextState);
    if (verticalSpikes) shootingCount = kSpikeSeries;
}

void Author::StateShielded::OnEnter(State* previousState) {
    if (Is<StateActive3>(previousState)) DestroyBossAmmo();
    isAfterVolley = Is<StateDroneShooting>(previousState);
    if (shieldActive) return;
    machine.stateInactive = &typeid(StateShielded);
    dependentOnObjectsEnemyShield = machine.mrScrivoEnemy->GetComponent<DependentOnObjectsEnemyShield>();
    dependentOnObjectsEnemyShield->SpawnObjects(kDrones);
    EnableShield();
}

void Author::StateShielded::EnableShield() {
    shieldActive = true;
    machine.shieldGameObject->SetActive(true);
    machine.Sound(machine.soundShieldIntro);
    const std::vector<Ref<SceneObject>>& drones = dependentOnObjectsEnemyShield->activeObjectsGeneratingShield;
    for (const Ref<SceneObject>& drone : drones) {
        CircularMovement& movement = *drone->GetComponent<CircularMovement>();
        OnCircleKeepDistanceBetween& spacing = *drone->GetComponent<OnCircleKeepDistanceBetween>();
        movement.radius = spacing.radius = kDroneRadius;
        movement.isLookAt = movement.dontStopOnDamage = true;
        spacing.objectsOnCircle = drones;
        const auto healer = drone->GetComponent<AutoHealingDamagableObjectCoroutine>();
        healer->damageableObjectToBeHealed = machine.damageableObject;
        healer->SetEnabled(true);
        machine.skullDronesFirearms.push_back(drone->GetComponentInChildren<Firearm>());
        machine.skullDronesSecondFirepoints.push_back(drone->FindChild("SecondFirePoint"));
    }
    SpreadDrones();
    if (const Ref<HealthBar> bar = machine.damageableObject->healthBar) bar->HealthRegen(true);
}

// The fewer drones are left, the faster they circle.
void Author::StateShielded::SpreadDrones() const {
    const std::vector<Ref<SceneObject>>& drones = dependentOnObjectsEnemyShield->activeObjectsGeneratingShield;
    const bool areAllRespacing = std::ranges::all_of(drones, [](const auto& drone) {
        return drone->template GetComponent<OnCircleKeepDistanceBetween>()->customSpeed;
    });
    for (const Ref<SceneObject>& drone : drones) {
        OnCircleKeepDistanceBetween& spacing = *drone->GetComponent<OnCircleKeepDistanceBetween>();
        spacing.demandedAngle = 360 / float(drones.size());
        if (areAllRespacing) continue;
        spacing.storedSpeed = kDroneSpeed + kDroneSpeedForEachLost * float(deadDrones);
        drone->GetComponent<CircularMovement>()->moveSpeed = spacing.storedSpeed;
    }
}

void Author::StateShielded::Update() {
    std::vector<Ref<SceneObject>>& drones = dependentOnObjectsEnemyShield->activeObjectsGeneratingShield;
    deadDrones += int(std::erase_if(drones, [](const Ref<SceneObject>& drone) { return !drone; }));
    if (drones.empty()) {
        shieldActive = false;
        machine.stateInactive = &typeid(StateActive4);
        machine.isAfterShield = true;
        // The shield lifted this when the last drone died, and the machine has set it again until that drone was gone.
        machine.damageableObject->isInvulnerable = false;
        return Shift<StateActive4>();
    }
    SpreadDrones();
    if (After(isAfterVolley ? kUntilNextVolley : kUntilFirstVolley)) Shift<StateDroneShooting>();
}

void Author::StateShielded::OnLeave(State* nextState) {
    if (const Ref<HealthBar> bar = machine.damageableObject->healthBar) bar->HealthRegen(false);
    if (Is<StateDroneShooting>(nextState) || !machine.droneAmmo) return;
    ObjectPool& pool = *ObjectPool::Get();
    for (const Ref<SceneObject>& shot : pool.GetObjectsListFromPool(pool.GetObjectsListIdx(machine.droneAmmo)))
        if (shot) shot->SetActive(false);
    machine.Sound(machine.soundShieldExplo);
}

void Author::StateDroneShooting::OnEnter(State*) {
    for (size_t i = 0; i < machine.skullDronesFirearms.size(); ++i) {
        const Ref<Firearm> gun = machine.skullDronesFirearms[i];
        if (!gun) continue;
        gun->shootingDirection = gun->firePoint->Position() - machine.skullDronesSecondFirepoints[i]->Position();
        gun->minSpeed = gun->maxSpeed = kDroneShotSpeed;
    }
}

void Author::StateDroneShooting::Update() {
    if (AfterOnce(0)) {
        for (const Ref<Firearm>& gun : machine.skullDronesFirearms) {
            if (!gun) continue;
            gun->InitShoot();
            machine.droneAmmo = gun->ammo->Object();
        }
        machine.Sound(machine.spiderDronesShoot);
    }
    if (After(kDroneVolleyTime)) Shift<StateShielded>();
}
