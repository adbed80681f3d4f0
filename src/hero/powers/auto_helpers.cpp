#include "hero/powers/auto_helpers.h"

#include "combat/player_weapon_controller.h"
#include "combat/projectiles/spawn_object_on_collision.h"
#include "common/prefab_reference.h"
#include "engine/physics/body.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/flying_drone.h"
#include "hero/powers/target_enemies.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kLaunch = 3; // units a second

// Each hero has its own, and uses it again and again.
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
}

void AutoTurretPower::UsePower() {
    if (!autoTurretPack || !autoTurretPack->IsActive()) SuperPower::UsePower();
}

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
    if (const Ref<SceneObject> last = unfolding.spawnedGameObject)
        last->GetComponent<TargetEnemies>()->DestroyAutoShooter(true, last->IsActive());
    Launch(*autoTurretPack, player->playerWeaponController->grenadeThrowPoint->Position(), CalculateVelocity());
    unfolding.disableOnCollision = true;
    unfolding.autoDestroy = false;
    unfolding.sourcePlayer = player;
}

void AutoTurretPower::CatchPack() {
    if (!autoTurretPack || !autoTurretPack->IsActive()) return;
    autoTurretPack->SetActive(false);
    AddUsage(1);
}

Vec2 AutoTurretPower::CalculateVelocity() const {
    return player->playerWeaponController->ThrowDirection() * initialVelocity;
}

void AutoTurretPower::Destroyed() {
    if (autoTurretPack) Destroy(autoTurretPack);
}
COMPONENT(AutoTurretPower)

void AutoDronePower::ApplyPower() {
    SuperPower::ApplyPower();
    RecallDrone();
    FlashFrame();
    if (!drone) drone = MakeSpare("Drone");
    if (drone) Throw();
    EndPower();
}

void AutoDronePower::Throw() {
    const Ref<SceneObject> droneTransform = Object().FindChild("DronePosition");
    const Vec3 place = droneTransform->Position();
    Launch(*drone, place, Vec2(place - Position()).Unit() * kLaunch);
    FlyingDrone& flight = *drone->GetComponent<FlyingDrone>();
    flight.targetTransform = droneTransform;
    flight.ResetTimer();
    TargetEnemies& shooter = *drone->GetComponent<TargetEnemies>();
    shooter.sourcePlayer = player;
    shooter.Start();
    if (soundSuperPowerStart) soundSuperPowerStart->Play(drone, true);
}

void AutoDronePower::RecallDrone() const {
    if (drone && drone->IsActive()) drone->GetComponent<TargetEnemies>()->DestroyAutoShooter(false, true);
}

void AutoDronePower::Destroyed() {
    if (Object().IsActive()) RecallDrone(); // not when the whole game ends
    if (drone) Destroy(drone);
}
COMPONENT(AutoDronePower)

void BringAlong(PlatformerCharacter2D& hero) {
    const Ref<AutoDronePower> power = hero.GetComponent<AutoDronePower>();
    if (power && power->drone && power->drone->IsActive())
        if (const Ref<SceneObject> beside = power->drone->GetComponent<FlyingDrone>()->targetTransform)
            power->drone->SetPosition(beside->Position());
    hero.ClearPositionHistory();
}
