// How the last boss chooses his attacks in each phase, and the shield before the last one.
#include "bosses/drone_ring.h"
#include "bosses/epilogue/author/mr_scrivo.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/projectiles/ammo.h"
#include "common/object_pool.h"
#include "enemies/parts/auto_healing_damagable_object_coroutine.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "engine/random.h"
#include "ui/hud/health_bar.h"

namespace {
using Author = MrScrivo_MainBossStateMachine;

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

// Called in each frame between two attacks of the first three phases. The last one has an Update of its own.
void Author::Hub::Update() {
    if (!Decides()) return;
    const bool isPhaseOver = double(machine.HealthShare()) < HealthAtEnd();
    if (isPhaseOver)
        EndPhase();
    else
        ChooseAttack();
}

// After the first two phases his creatures come.
void Author::Hub::EndPhase() {
    machine.Choose<StateSpawning>();
}

// True when his figure stands idle, and has played more than that part of its animation for it.
bool Author::Hub::IsIdle(float partOfClip) const {
    const Animator& figure = *machine.animator;
    return figure.IsActiveAndEnabled() && figure.IsIn("Idle") && figure.StateTime() > partOfClip;
}

// Chooses one more attack of the series that is under way, and counts it.
template <class S> void Author::Hub::ContinueSeries() {
    ++actualShootingCount;
    machine.Choose<S>();
}

// Chooses an attack that ends the series. The next one is counted from 0.
template <class S> void Author::Hub::EndSeriesWith() {
    actualShootingCount = 0;
    machine.Choose<S>();
}

// Called after an attack of the ring: repeats it until its series is over, and then teleports.
void Author::Hub::UseRingAgainOrTeleport() {
    if (IsSeriesOver())
        EndSeriesWith<StateTeleporting>();
    else
        ContinueSeries<StateShooting2>();
}

// Called on the way into an attack.
void Author::Hub::PrepareFor(const State* attack, RingSeries ringSeries) {
    machine.isShooting2 = Is<StateShooting2>(attack); // shows the ring of guns, or hides it
    const bool beginsSeries = attack != prevState;    // the attack from which he came here
    if (beginsSeries) DrawLengthOfSeries(attack, ringSeries);
}

// Sets `shootingCount` for an attack that comes in series. Others don't ask for it, or set it themselves.
void Author::Hub::DrawLengthOfSeries(const State* attack, RingSeries ringSeries) {
    const bool isRingAttack = Is<StateShooting2>(attack);
    const bool isAimedShot = Is<StateShooting>(attack);
    if (isRingAttack && ringSeries == RingSeries::Long)
        shootingCount = Random(7, 10); // 7 to 9
    else if (isRingAttack || isAimedShot)
        shootingCount = Random(2, 4); // 2 or 3
}

// Called at the beginning of the first phase, and whenever he comes back here from an attack.
void Author::StateActive1::OnEnter(State* previousState) {
    prevState = previousState;
    ComeForward();
    const bool isWithinSeries = CameFrom<StateShooting>();
    if (!isWithinSeries) shootingCount = Random(3, 6); // the length of the next one
}

// The figure that fights takes the place of the one that talks. After the first time all this is so already.
void Author::StateActive1::ComeForward() const {
    machine.mrScrivoBgrAnimator->SetBool("Visible", false);
    machine.ShowFigure(true);
    machine.ShowBar();
    machine.BeginFight();
    ComboSystem::Release(ComboHold::OutsideRoom); // he has spoken
}

// The first phase: the beam (StateSpikes), a few aimed shots, a teleport. What he did last decides what comes next.
void Author::StateActive1::ChooseAttack() {
    if (CameFrom<StateSpikes>()) return ContinueSeries<StateShooting>();
    if (CameFrom<StateShooting>()) return ShootAgainOrTeleport();
    if (CameFrom<StateStory, StateTeleporting, StateChaosAttack>()) machine.Choose<StateSpikes>();
}

void Author::StateActive1::ShootAgainOrTeleport() {
    if (IsSeriesOver())
        EndSeriesWith<StateTeleporting>();
    else if (machine.HasWaited(kTimeToFire))
        ContinueSeries<StateShooting>();
}

void Author::StateActive1::OnLeave(State* nextState) {
    if (Is<StateTeleporting>(nextState) || Is<StateSpawning>(nextState) || Is<StateSpikes>(nextState)) return;
    for (const Ref<Animator>& figure : machine.neturalsAnimators) figure->SetTrigger("ShootSmall");
}

// Begins one of these two attacks by lot.
void Author::Hub::TeleportOrUseRing() {
    const bool teleports = Random(0, 2) == 1;
    if (teleports)
        EndSeriesWith<StateTeleporting>();
    else
        EndSeriesWith<StateShooting2>();
}

// The second phase: the beam, aimed shots, then a teleport or a long series from the ring (StateShooting2).
void Author::StateActive2::ChooseAttack() {
    if (CameFrom<StateSpikes>()) return GoOnAfterBeam();
    if (CameFrom<StateShooting>()) return ShootAgainOrEndSeries();
    if (CameFrom<StateShooting2>()) return UseRingAgainOrTeleport();
    const bool isTimeForBeam = CameFrom<StateSpawning, StateTeleporting, StateStory>() && IsIdle(/*partOfClip=*/0.8f);
    if (isTimeForBeam) machine.Choose<StateSpikes>();
}

// The first beam is followed by the ring at once, and all later ones by aimed shots.
void Author::StateActive2::GoOnAfterBeam() {
    const bool wasFirstBeam = firstEnter;
    firstEnter = false;
    if (wasFirstBeam)
        EndSeriesWith<StateShooting2>();
    else
        ShootAgainOrEndSeries();
}

// Called after the beam and after each aimed shot. `shootingCount` is the number of shots here, and one less elsewhere.
void Author::StateActive2::ShootAgainOrEndSeries() {
    const bool hasMoreShots = actualShootingCount < shootingCount;
    if (hasMoreShots)
        ContinueSeries<StateShooting>();
    else if (machine.HasWaited(kTimeAfterShooting))
        TeleportOrUseRing();
}

// The third phase has the same attacks in short series, without a pause.
void Author::StateActive3::OnEnter(State* previousState) {
    Hub::OnEnter(previousState);
    if (!CameFrom<StateShooting>()) shootingCount = Random(2, 4);
}

// The third phase: the beam, a few aimed shots, then a teleport or a short series from the ring (StateShooting2).
void Author::StateActive3::ChooseAttack() {
    if (CameFrom<StateShooting2>()) return UseRingAgainOrTeleport();
    if (CameFrom<StateSpikes, StateShooting>()) return ShootAgainOrEndSeries();
    const bool isTimeForBeam = CameFrom<StateSpawning, StateTeleporting>() && IsIdle(/*partOfClip=*/0.2f);
    if (isTimeForBeam) machine.Choose<StateSpikes>();
}

void Author::StateActive3::ShootAgainOrEndSeries() {
    if (IsSeriesOver())
        TeleportOrUseRing();
    else
        ContinueSeries<StateShooting>();
}

// He raises his shield at the centre, and teleports there first if he is elsewhere.
void Author::StateActive3::EndPhase() {
    machine.damageableObject->isInvulnerable = true; // until the shield has fallen
    const Vec2 way = machine.teleportPoints.at(kCentre)->Position() - machine.mrScrivoEnemy->Position();
    const bool isAtCentre = way.Length() <= 1;
    if (isAtCentre) {
        machine.Choose<StateShielded>();
    } else {
        machine.FindStateByType<StateTeleporting>()->gotoCenter = true;
        machine.Choose<StateTeleporting>();
    }
}

// Spikes from the floor end with an aimed shot. That belongs to them, and isn't the attack from which he comes.
void Author::StateActive4::OnEnter(State* previousState) {
    Hub::OnEnter(previousState);
    if (verticalSpikes) prevState = machine.FindStateByType<StateVerticalSpikes>();
}

// The last phase: the beam (StateSpikes), then a teleport or a series of one other attack, and then the beam again.
void Author::StateActive4::Update() {
    if (CameFrom<StateShielded>()) return BeginPhase();
    if (CameFrom<StateSpikes>()) return GoOnAfterBeam();
    const bool isTimeForBeam = CameFrom<StateTeleporting>() || IsSeriesOver();
    if (!isTimeForBeam) return RepeatAttack();
    if (IsIdle()) Shift<StateSpikes>();
}

void Author::StateActive4::BeginPhase() {
    const bool hasRecovered = IsIdle() && After(kTimeAfterShield / Pace());
    if (hasRecovered) Shift<StateVerticalSpikes>();
}

// Another attack begins while his figure still recovers from the beam. One that needn't recover could repeat the beam.
void Author::StateActive4::GoOnAfterBeam() {
    const bool needsNoRecovery = IsIdle();
    if (needsNoRecovery && IsSeriesOver())
        Shift<StateSpikes>();
    else
        BeginAnyAttack();
}

void Author::StateActive4::RepeatAttack() {
    ++actualShootingCount;
    machine.Shift(*prevState); // the attack from which he has come
}

// Begins one of four attacks by lot, which each device draws for itself. All but the teleport begin a series.
void Author::StateActive4::BeginAnyAttack() {
    const std::type_info* attacks[] = {&typeid(StateVerticalSpikes), &typeid(StateShooting), &typeid(StateShooting2),
                                       &typeid(StateTeleporting)};
    const std::type_info& attack = *attacks[Random(0, int(std::size(attacks)))];
    const bool beginsSeries = attack != typeid(StateTeleporting);
    if (beginsSeries) actualShootingCount = 0;
    machine.Shift(attack);
}

// Called on the way into an attack. Spikes from the floor always come in a series of the same length.
void Author::StateActive4::OnLeave(State* nextState) {
    PrepareFor(nextState, RingSeries::Long);             // draws the length of all other series
    verticalSpikes = Is<StateVerticalSpikes>(nextState); // OnEnter asks for it when he is back
    if (verticalSpikes) shootingCount = kSpikeSeries;
}

// He comes here once to raise the shield, and again after each volley of the drones that hold it.
void Author::StateShielded::OnEnter(State* previousState) {
    const bool wasAtCentre = Is<StateActive3>(previousState);
    if (wasAtCentre) DestroyBossAmmo();                    // or else he has teleported here since his last shots
    isAfterVolley = Is<StateDroneShooting>(previousState); // the next one comes sooner than the first
    if (!shieldActive) EnableShield();
}

// Surrounds him with drones that heal him. While one of them is left, he can't be hurt.
void Author::StateShielded::EnableShield() {
    shieldActive = true;
    machine.SetPhase<StateShielded>();
    dependentOnObjectsEnemyShield = machine.mrScrivoEnemy->GetComponent<DependentOnObjectsEnemyShield>();
    dependentOnObjectsEnemyShield->SpawnObjects(kDrones); // which are Drones() from now on
    machine.shieldGameObject->SetActive(true);
    machine.Sound(machine.soundShieldIntro);
    SendOutDrones();
    if (const Ref<HealthBar> bar = machine.damageableObject->healthBar) bar->HealthRegen(true); // shows that he heals
}

void Author::StateShielded::SendOutDrones() const {
    DroneRing::SendOut(Drones(), kDroneRadius);
    HastenDrones();
    for (const Ref<SceneObject>& drone : Drones()) EquipDrone(*drone);
}

std::vector<Ref<SceneObject>>& Author::StateShielded::Drones() const {
    return dependentOnObjectsEnemyShield->activeObjectsGeneratingShield;
}

// The drone heals him from now on, and its gun joins the volleys.
void Author::StateShielded::EquipDrone(SceneObject& drone) const {
    const auto healer = drone.GetComponent<AutoHealingDamagableObjectCoroutine>();
    healer->damageableObjectToBeHealed = machine.damageableObject;
    healer->SetEnabled(true);
    machine.skullDronesFirearms.push_back(drone.GetComponentInChildren<Firearm>());
    machine.skullDronesSecondFirepoints.push_back(drone.FindChild("SecondFirePoint"));
}

// The fewer drones are left, the faster they circle.
void Author::StateShielded::HastenDrones() const {
    DroneRing::SetSpeed(Drones(), kDroneSpeed + kDroneSpeedForEachLost * float(deadDrones));
}

// The shield lasts for as long as any of its drones. They fire a volley from time to time.
void Author::StateShielded::Update() {
    const int lost = int(std::erase_if(Drones(), [](const Ref<SceneObject>& drone) { return !drone; }));
    deadDrones += lost;
    if (Drones().empty()) return LoseShield();
    if (lost > 0) DroneRing::SpreadEvenly(Drones());
    HastenDrones();
    const bool isTimeToFire = After(isAfterVolley ? kUntilNextVolley : kUntilFirstVolley);
    if (isTimeToFire) Shift<StateDroneShooting>();
}

// Called when the last drone is gone. The last phase begins, in which he can be beaten.
void Author::StateShielded::LoseShield() {
    shieldActive = false;
    machine.isAfterShield = true;
    machine.damageableObject->isInvulnerable = false;
    machine.SetPhase<StateActive4>();
    Shift<StateActive4>();
}

// Called before each volley of the drones, after which he comes back, and when the last of them is gone.
void Author::StateShielded::OnLeave(State* nextState) {
    const Ref<HealthBar> bar = machine.damageableObject->healthBar;
    if (bar) bar->HealthRegen(false); // the sign that he heals only announces it, until the first volley
    const bool isShieldLost = !Is<StateDroneShooting>(nextState);
    if (isShieldLost) BurstShield();
}

// The shield bursts with a sound, and the drones' shots go with it. Before their first volley there is neither.
void Author::StateShielded::BurstShield() const {
    const bool haveDronesFired = bool(machine.droneAmmo);
    if (!haveDronesFired) return;
    RemoveDroneShots();
    machine.Sound(machine.soundShieldExplo);
}

void Author::StateShielded::RemoveDroneShots() const {
    ObjectPool& pool = *ObjectPool::Get();
    for (const Ref<SceneObject>& shot : pool.GetObjectsListFromPool(pool.GetObjectsListIdx(machine.droneAmmo)))
        if (shot) shot->SetActive(false);
}

void Author::StateDroneShooting::OnEnter(State*) {
    DroneRing::AimOutward(machine.skullDronesFirearms, machine.skullDronesSecondFirepoints, kDroneShotSpeed);
}

// All drones fire once, and a moment later he returns to StateShielded.
void Author::StateDroneShooting::Update() {
    const bool isFirstFrame = AfterOnce(0);
    if (isFirstFrame) FireDrones();
    if (After(kDroneVolleyTime)) Shift<StateShielded>();
}

void Author::StateDroneShooting::FireDrones() {
    for (const Ref<Firearm>& gun : machine.skullDronesFirearms) {
        if (!gun) continue;
        gun->InitShoot();
        machine.droneAmmo = gun->ammo->Object(); // the same for all; BurstShield finds the shots by it
    }
    machine.Sound(machine.spiderDronesShoot);
}
