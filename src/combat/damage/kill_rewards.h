#pragma once

class DamageableObjectEnemy;
class PlatformerCharacter2D;
struct DamageInfo;

// The statistics, item effects and rewards of hitting and killing an enemy. The enemy's `lastDamageInfo` says how it
// was killed.
namespace KillRewards {
void ShockOnHit(DamageableObjectEnemy& enemy, PlatformerCharacter2D& hero, const DamageInfo& hit);

// Call these in this order. CountHow comes before the enemy is marked dead, while its status effects are still set.
void CountHow(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer);
void SetOffItems(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer); // lightning and blasts
void Pay(DamageableObjectEnemy& enemy, PlatformerCharacter2D& killer);
}
