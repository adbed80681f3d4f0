#include "combat/beams/laser_sight.h"

void LaserSight::AssignPlayer(const Ref<PlatformerCharacter2D>& character, const Ref<Firearm>& newfirearm) {
    player = character;
    firearm = newfirearm;
}

void LaserSight::LateUpdate() {}
COMPONENT(LaserSight)
