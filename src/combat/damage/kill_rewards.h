#pragma once
#include "engine/objects/ref.h"

class DamageableObjectEnemy;
class PlatformerCharacter2D;
struct DamageInfo;

// What comes of hitting and killing an enemy, beyond its own end. The kill is that of its lastDamageInfo.
namespace KillRewards {
void ShockOnHit(DamageableObjectEnemy& enemy, PlatformerCharacter2D& hero, const DamageInfo& hit);

// In this order; the first before the enemy is dead, while it is still known what held it.
void CountHow(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer);
void SetOffItems(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer); // lightning and blasts
void Pay(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer);
}
