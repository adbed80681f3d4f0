#include "hero/powers/auto_helpers.h"

#include "combat/player_weapon_controller.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "common/prefab_reference.h"
#include "engine/physics/body.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/flying_drone.h"
#include "hero/powers/target_enemies.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kLaunch = 3; // units a second

// Returns a copy that waits, switched off, until it is thrown. Each hero has one of his own, and uses it again and
// again.
Ref<SceneObject> MakeSpare(std::string_view templateName) {
    const Ref<SceneObject> original = PrefabReference::GetPrefab(templateName);
    if (!original) return {};
    const Ref<SceneObject> spare = Instantiate(original);
    KeepAcrossScenes(spare);
    spare->SetActive(false);
    return spare;
}

void Launch(SceneObject& thing, Vec3 from, Vec2 velocity) {
    thing.SetPosition(from);
    thing.SetLocalRotation(Rotation(0));
    thing.SetActive(true);
    thing.GetComponent<Body>()->velocity = velocity;
}

// A hero has one turret at a time. The last one goes with a bang, if it still stands.
void RemoveLastTurret(const SpawnObjectOnCollision& pack) {
    const Ref<SceneObject> turret = pack.spawnedGameObject;
    if (!turret) return;
    const bool isSeen = turret->IsActive();
    turret->GetComponent<TargetEnemies>()->DestroyAutoShooter(TargetEnemies::kForGood, isSeen);
}
}

// One pack flies at a time.
void AutoTurretPower::UsePower() {
    if (!IsPackFlying()) SuperPower::UsePower();
}

// Throws the pack. That ends the power, and the turret goes on by itself.
void AutoTurretPower::ApplyPower() {
    SuperPower::ApplyPower();
    FlashFrame();
    CreateAutoTurretPack();
    if (autoTurretPack) Throw();
    EndPower();
}

void AutoTurretPower::CreateAutoTurretPack() {
    if (!autoTurretPack) autoTurretPack = MakeSpare("TurretPack");
}

void AutoTurretPower::Throw() {
    SpawnObjectOnCollision& unfolding = *autoTurretPack->GetComponent<SpawnObjectOnCollision>();
    RemoveLastTurret(unfolding);
    Launch(*autoTurretPack, player->playerWeaponController->grenadeThrowPoint->Position(), CalculateVelocity());
    unfolding.disableOnCollision = true; // and not destroyed, because the next throw needs the same pack
    unfolding.autoDestroy = false;
    unfolding.sourcePlayer = player;
}

// Whoever leaves the room while the pack flies has it in hand again.
void AutoTurretPower::CatchPack() {
    if (!IsPackFlying()) return;
    autoTurretPack->SetActive(false);
    AddUsage(1);
}

Vec2 AutoTurretPower::CalculateVelocity() const {
    return player->playerWeaponController->AimThrow() * initialVelocity;
}

void AutoTurretPower::Destroyed() {
    if (autoTurretPack) Destroy(autoTurretPack);
}
COMPONENT(AutoTurretPower)

// Launches the drone. That ends the power, and the drone goes on by itself.
void AutoDronePower::ApplyPower() {
    SuperPower::ApplyPower();
    RecallDrone();
    FlashFrame();
    if (!drone) drone = MakeSpare("Drone");
    if (drone) Throw();
    EndPower();
}

// The drone starts from its place beside the hero, away from him, and comes back to that place.
void AutoDronePower::Throw() {
    const Ref<SceneObject> droneTransform = Object().FindChild("DronePosition"); // that place, which follows the hero
    const Vec3 start = droneTransform->Position();
    Launch(*drone, start, Vec2(start - Position()).Unit() * kLaunch);
    drone->GetComponent<FlyingDrone>()->FlyTo(droneTransform);
    drone->GetComponent<TargetEnemies>()->FightFor(player);
    if (soundSuperPowerStart) soundSuperPowerStart->Play(drone);
}

void AutoDronePower::RecallDrone() const {
    const bool isDroneOut = drone && drone->IsActive();
    if (!isDroneOut) return;
    drone->GetComponent<TargetEnemies>()->DestroyAutoShooter(TargetEnemies::kToBeUsedAgain,
                                                             TargetEnemies::kWithEffects);
}

void AutoDronePower::Destroyed() {
    if (Object().IsActive()) RecallDrone(); // not when the whole game ends
    if (drone) Destroy(drone);
}
COMPONENT(AutoDronePower)

// Called when a hero was put somewhere else. What follows him is there at once, so that nobody sees it cross the room.
void BringAlong(PlatformerCharacter2D& hero) {
    hero.ClearPositionHistory();
    const Ref<AutoDronePower> power = hero.GetComponent<AutoDronePower>();
    const bool isDroneOut = power && power->drone && power->drone->IsActive();
    if (!isDroneOut) return;
    const Ref<SceneObject> besideHero = power->drone->GetComponent<FlyingDrone>()->targetTransform;
    if (besideHero) power->drone->SetPosition(besideHero->Position());
}
