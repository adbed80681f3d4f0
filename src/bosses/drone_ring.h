#pragma once
#include "combat/firearm.h"
#include "enemies/orbits/circular_movement.h"
#include "enemies/orbits/on_circle_keep_distance_between.h"

// Drones that circle their boss evenly spread. When one is lost, the others close its gap, at speeds of their own.
namespace DroneRing {
using Drones = std::vector<Ref<SceneObject>>;

inline OnCircleKeepDistanceBetween& SpacingOf(const Ref<SceneObject>& drone) {
    return *drone->GetComponent<OnCircleKeepDistanceBetween>();
}

inline void SpreadEvenly(const Drones& drones) { // also when one is lost
    for (const Ref<SceneObject>& drone : drones) SpacingOf(drone).demandedAngle = 360 / float(drones.size());
}

inline void SendOut(const Drones& drones, float radius) {
    for (const Ref<SceneObject>& drone : drones) {
        CircularMovement& movement = *drone->GetComponent<CircularMovement>();
        movement.radius = radius;
        movement.isLookAt = true; // turned toward the boss
        movement.dontStopOnDamage = true;
        SpacingOf(drone).radius = radius;
        SpacingOf(drone).objectsOnCircle = drones;
    }
    SpreadEvenly(drones);
}

// Sets how many radians they go in a second. While all of them are closing a gap, they keep their own speeds.
inline void SetSpeed(const Drones& drones, float speed) {
    const auto isClosingGap = [](const Ref<SceneObject>& drone) { return SpacingOf(drone).customSpeed; };
    if (std::ranges::all_of(drones, isClosingGap)) return;
    for (const Ref<SceneObject>& drone : drones) {
        drone->GetComponent<CircularMovement>()->moveSpeed = speed;
        SpacingOf(drone).storedSpeed = speed; // to which it returns after a gap
    }
}

// Each gun will shoot away from the point behind it. Those of destroyed drones stay as empty entries.
inline void AimOutward(const std::vector<Ref<Firearm>>& guns, const std::vector<Ref<SceneObject>>& pointsBehind,
                       int speed) {
    for (size_t i = 0; i < guns.size(); ++i) {
        const Ref<Firearm>& gun = guns[i];
        if (!gun) continue;
        gun->shootingDirection = gun->firePoint->Position() - pointsBehind[i]->Position();
        gun->minSpeed = gun->maxSpeed = speed;
    }
}
}
