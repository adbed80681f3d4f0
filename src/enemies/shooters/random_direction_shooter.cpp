#include "enemies/shooters/random_direction_shooter.h"

#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "core/game_master.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr int kFramesPerTry = 4;    // throwers take turns
constexpr int kThrowScatter = 15;   // units a second on each axis, before the throw is halved
constexpr float kShortestThrow = 2; // units
}

void RandomDirectionShooter::Start() {
    shootingObject = GetComponent<ShootingObject>();
    shootingObject->Initialize();
}

void RandomDirectionShooter::Update() {
    if ((++GameData::ObjectCounter + GameData::UpdateCounter) % kFramesPerTry != 0) return;
    if (!World::FindInstance()->CanEnemiesAttack() || !shootingObject->IsAnyPlayerInDistance()) return;
    const Firearm& gun = *shootingObject->firearm;
    const Vec2 aimed =
        gun.CalculateSingleBulletVelocity(gun.shootingDirection.Unit(), float(Random(gun.minSpeed, gun.maxSpeed)));
    const Vec2 scatter{float(Random(-kThrowScatter, kThrowScatter)), float(Random(-kThrowScatter, kThrowScatter))};
    const Vec2 velocity = (aimed + scatter) / 2;
    shootingObject->canShoot = WouldHit(velocity);
    if (shootingObject->canShoot) toShootVelocity = velocity;
}

bool RandomDirectionShooter::WouldHit(Vec2 velocity) const {
    const Firearm& gun = *shootingObject->firearm;
    const Ref<SceneObject> hand = shootingObject->secondFiringPoint ? shootingObject->secondFiringPoint : gun.firePoint;
    const float danger = GameMaster::EnemiesGlobalDangerFactor;
    const float gravity = gun.ammo->GetComponent<Body>()->gravityScale * danger * danger;
    const RayHit hit =
        GameplayTools::PredictCollisionOnDirection(hand->Position(), velocity * danger, gravity, Aiming::SightLayers());
    return hit && hit.collider->GetComponentInParent<PlatformerCharacter2D>() == shootingObject->Target() &&
           shootingObject->Target() && (hit.point - Position()).Length() > kShortestThrow;
}
COMPONENT(RandomDirectionShooter)
