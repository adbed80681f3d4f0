#include "enemies/shooters/random_direction_shooter.h"

#include "combat/firearm.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "enemies/enemy_time.h"
#include "enemies/shooters/shooting_object.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr int kFramesPerTry = 4;    // throwers take turns
constexpr int kThrowScatter = 15;   // units a second on each axis, before the throw is halved
constexpr float kShortestThrow = 2; // units

// Guns fit the speed of shots to the enemies' clock, and their gravity by the square of that, which leaves the arc as
// it is. So does this.
RayHit EndOfThrow(const ShootingObject& thrower, Vec2 velocity) {
    const Firearm& gun = *thrower.firearm;
    const Ref<SceneObject> hand = thrower.secondFiringPoint ? thrower.secondFiringPoint : gun.firePoint;
    const float pace = EnemyPace();
    const float gravity = gun.ammo->GetComponent<Body>()->gravityScale * pace * pace;
    return GameplayTools::PredictCollisionOnDirection(hand->Position(), velocity * pace, gravity,
                                                      Aiming::SightLayers());
}
}

void RandomDirectionShooter::Start() {
    shootingObject = GetComponent<ShootingObject>();
    shootingObject->Initialize();
}

// It takes long to work out where a throw ends, so throwers take turns, by the numbers of all busy enemies.
void RandomDirectionShooter::Update() {
    const int ownNumber = CountBusyEnemy();
    const bool isItsTurn = (ownNumber + GameData::UpdateCounter) % kFramesPerTry == 0;
    if (!isItsTurn) return;
    const bool mayAttack = World::FindInstance()->CanEnemiesAttack() && shootingObject->IsAnyPlayerInDistance();
    if (mayAttack) TryThrow();
}

// Tries a random throw in its head. If that would hit, the ShootingObject beside it may fire until the next try, and
// its gun throws with `toShootVelocity`.
void RandomDirectionShooter::TryThrow() {
    const Vec2 velocity = RandomThrow();
    const bool wouldHit = WouldHit(velocity);
    shootingObject->canShoot = wouldHit;
    if (wouldHit) toShootVelocity = velocity;
}

// Returns the middle between a throw along the gun's direction and one into any direction.
Vec2 RandomDirectionShooter::RandomThrow() const {
    const Firearm& gun = *shootingObject->firearm;
    const float speed = float(Random(gun.minSpeed, gun.maxSpeed));
    const Vec2 aimed = gun.CalculateSingleBulletVelocity(gun.shootingDirection.Unit(), speed);
    const Vec2 scatter{float(Random(-kThrowScatter, kThrowScatter)), float(Random(-kThrowScatter, kThrowScatter))};
    return (aimed + scatter) / 2;
}

// Returns true when a throw with this velocity would end at the hero, and not right in front of the enemy.
bool RandomDirectionShooter::WouldHit(Vec2 velocity) const {
    const RayHit hit = EndOfThrow(*shootingObject, velocity);
    const Aiming::Hero& target = shootingObject->Target();
    if (!hit || !target) return false;
    const bool isTarget = hit.collider->GetComponentInParent<PlatformerCharacter2D>() == target;
    return isTarget && (hit.point - Position()).Length() > kShortestThrow;
}
COMPONENT(RandomDirectionShooter)
