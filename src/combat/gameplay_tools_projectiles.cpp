#include "combat/gameplay_tools.h"

#include "combat/combo_system.h"
#include "combat/projectiles/ammo.h"
#include "combat/projectiles/sinusoid_velocity_modifier.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/odds.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hazards/collectible.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/hud/in_game_ui.h"

namespace {
// Thrown pieces float in a wide arc, so that a hero can see where they come down.
constexpr int kToss = 15, kTossScatter = 10; // units a second: upward, and by chance more of that and to the side
constexpr float kWaveInTheMiddle = 1.2f;     // of the usual one, divided by the number of shots
constexpr float kThrownSpeed = 0.66f, kThrownGravity = 0.33f; // of what a straight shot has

// What each enemy of a multi kill brings.
constexpr float kBonusComboTime = 0.2f; // seconds
constexpr int kBonusHealth = 5;
constexpr float kBonusInkSize = 1.5f, kBonusHealthSize = 1.4f;

// The items that let a multi-kill drop ink and health. Those for bullets don't help grenades.
struct BonusItems {
    Modifier ink, health;
};
constexpr BonusItems kForBullets{Modifier::MultiKillBonusInk, Modifier::MultiKillHealer};
constexpr BonusItems kForGrenades{Modifier::GranadeMultiKillBonusInk, Modifier::GranadeMultiKillBonusHealer};

// The shot in the middle of a fan would fly straight. It gets a small wave, by chance to one side or the other.
float SwingInTheMiddle(float fullSpeed, int count) {
    const float toEitherSide = Random(0, 2) ? fullSpeed : -fullSpeed;
    return toEitherSide * kWaveInTheMiddle / float(count);
}

// Returns how fast a shot of a fan swings to the side: from -`fullSpeed` for the first one to `fullSpeed` for the last.
float SwingOfShot(float fullSpeed, int index, int count) {
    const bool isInTheMiddle = 2 * index == count - 1;
    if (isInTheMiddle) return SwingInTheMiddle(fullSpeed, count);
    const float partOfFan = float(index) / float(count - 1); // 0 for the first, and 1 for the last
    return partOfFan * 2 * fullSpeed - fullSpeed;
}

// A thrown piece gets a push to the side to which it flies anyway; one that goes straight up or down, to either.
float SideOf(Vec2 way) {
    constexpr float kUpright = 0.001f;
    if (std::abs(way.x) < kUpright) return Random(0, 2) ? 1 : -1;
    return way.x < 0 ? -1 : 1;
}

// Returns what throws a piece upward, and a little to the side to which it flies.
Vec2 RollToss(Vec2 velocity) {
    const float sideways = float(Random(0, kTossScatter));
    const float up = kToss + float(Random(0, kTossScatter));
    return {sideways * SideOf(velocity.Unit()), up};
}

// In harder modes all shots of a fan are faster. Gravity grows by the square of that, so that they take the same way.
void Launch(Body& body, Vec2 velocity, bool isTossed) {
    const float danger = GameMaster::EnemiesGlobalDangerFactor; // how much faster
    velocity *= danger;
    if (isTossed) velocity = (velocity + RollToss(velocity) * danger) * kThrownSpeed;
    body.velocity = velocity;
    const float gravity = isTossed ? kThrownGravity : 1;
    body.gravityScale *= gravity * danger * danger;
}

// Shows on the HUD how many enemies one attack has killed, if only one hero plays.
void ShowMultiKill(int killedEnemies) {
    const Ref<InGameUI> hud = Hud();
    if (!hud || SessionData::FindInstance()->IsCoOp()) return;
    if (hud->multiKillUiActive)
        hud->RefreshMultiKillUi(killedEnemies);
    else
        hud->ActiveMultiKillUi(killedEnemies);
}

void DropInk(SpawnCollectiblesOnDestroy& spawner) {
    spawner.InstantiateCollectible(spawner.spawnedCollectible)->SetInkAmmount(spawner.enemyBaseInk, kBonusInkSize);
    GameData::FindInstance()->heroStats[StatsNames::InkDropped] += spawner.enemyBaseInk;
    SessionData::FindInstance()->heroStats[StatsNames::InkDropped] += spawner.enemyBaseInk;
}

void DropHealth(SpawnCollectiblesOnDestroy& spawner, const Inventory& items) {
    const Ref<Collectible> drop = spawner.InstantiateCollectible(spawner.healthCollectible);
    drop->SetHealthAmmount(kBonusHealth, kBonusHealthSize);
    drop->extraLifeTime += items[Modifier::HealerExtendedLifeTime];
}

// The direction of a fan's first shot, and the angle from each shot to the next. In degrees.
struct FanAngles {
    float first, gap;
};

// The first and the last shot fly along the ends of the fan. Over a full circle all are evenly spaced instead.
FanAngles AnglesOfFan(float start, float end, int count) {
    const float arc = end - start;
    const bool isCircle = Round(arc) >= 360;
    if (isCircle) {
        const float gap = arc / float(count); // also from the last shot to the first
        const bool isOdd = count % 2 != 0;
        return {isOdd ? start + gap / 2 : start, gap};
    }
    const int gaps = std::max(1, count - 1); // a single shot flies along the first end
    return {start, arc / float(gaps)};
}

// Drops what the hero's items give for one enemy of a multi-kill, if that was made with a weapon that they are for.
void DropBonus(SpawnCollectiblesOnDestroy& spawner, const Inventory& items, const BonusItems& bonus, bool isEarned) {
    if (items[bonus.ink] > 0 && isEarned) DropInk(spawner);
    const bool isLucky = Rolls(items[bonus.health]);
    if (isLucky && isEarned) DropHealth(spawner, items);
}
}

// Shoots a fan of projectiles, and returns them in `bodies`, a used list whose memory serves again.
std::vector<Ref<Body>> GameplayTools::CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position,
                                                        int numProjectiles, float rangeStart, float rangeEnd,
                                                        float minSpeed, float maxSpeed, float angleRandomization,
                                                        int& listIdx, bool ignoreGravity,
                                                        std::vector<Ref<Body>> bodies) {
    bodies.clear();
    if (numProjectiles <= 0) return bodies;
    const FanAngles fan = AnglesOfFan(rangeStart, rangeEnd, numProjectiles);
    for (int i = 0; i < numProjectiles; ++i) {
        const float speed = Random(minSpeed, maxSpeed);
        const float astray = Random(-angleRandomization / 2, angleRandomization / 2);
        const Rotation way(fan.first + fan.gap * float(i) + astray);
        const Ref<SceneObject> projectile = InstantiateOrRestoreAmmoObject(createdProjectile, position, way, listIdx);
        const Ref<Body> body = projectile->GetComponent<Body>();
        const bool isTossed = !ignoreGravity && body->gravityScale > 0;
        Launch(*body, way * Vec2{speed, 0}, isTossed);
        bodies.push_back(body);

        const Ref<SinusoidVelocityModifier> wave = projectile->GetComponent<SinusoidVelocityModifier>();
        if (wave && numProjectiles > 1) wave->SwingInFan(SwingOfShot(wave->additionalVelocity, i, numProjectiles));
        projectile->GetComponent<Ammo>()->initialVelocityMagnitude = body->velocity.Length();
    }
    return bodies;
}

std::vector<Ref<Body>> GameplayTools::CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position,
                                                        int numProjectiles, float rangeStart, float rangeEnd,
                                                        float minSpeed, float maxSpeed, float angleRandomization,
                                                        bool ignoreGravity) {
    int slotInPool = -1; // not known
    return CreateProjectiles(createdProjectile, position, numProjectiles, rangeStart, rangeEnd, minSpeed, maxSpeed,
                             angleRandomization, slotInPool, ignoreGravity);
}

// Takes one projectile from the pool, ready to fly.
Ref<SceneObject> GameplayTools::InstantiateOrRestoreAmmoObject(const Ref<SceneObject>& ammoPrefab, Vec3 position,
                                                               Rotation rotation, int& listIdx) {
    const Ref<SceneObject> projectile =
        ObjectPool::Get()->GetFromPoolRepositioned(ammoPrefab, position, rotation, listIdx);
    const Ref<Ammo> ammo = projectile->GetComponent<Ammo>();
    ammo->lifetime = Random(ammo->minLifeTime, ammo->maxLifeTime);
    ammo->disableInsteadOfDestroy = true;
    ammo->thisAmmoPoolIdx = listIdx;
    return projectile;
}

// Counts one attack that has killed several enemies. With a skill it also gives the hero more time for his next kill.
void GameplayTools::CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero) {
    HeroStats::IncrementStat(StatsNames::MultiKills, 1);
    if (SkillLevel(Skill::MultiKillComboTime) > 0 && hero && hero->comboSystem)
        hero->comboSystem->MultikillExtendedComboTime(float(killedEnemies) * kBonusComboTime);
}

// Shows a multi-kill. With some items the last enemy drops ink and health for each one killed; the host decides that.
void GameplayTools::MultiKillSpawnCollectibles(const Ref<SpawnCollectiblesOnDestroy>& spawner, int killedEnemies,
                                               const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player) {
    ShowMultiKill(killedEnemies);
    if (!spawner) return;
    const bool isGrenade = damageInfo.weaponType == WeaponType::Grenade;
    const bool isBullet = damageInfo.type == DamageType::Normal || damageInfo.weaponType == WeaponType::Bazooka;
    const bool isHost = TorvexMultiplayer::IsHost();
    for (int i = 0; i < killedEnemies; ++i) {
        DropBonus(*spawner, *player->inventory, kForBullets, isBullet && isHost);
        DropBonus(*spawner, *player->inventory, kForGrenades, isGrenade && isHost);
    }
}

// An attack may kill one enemy after the other. From the second on it is a multi-kill, and counts again with each.
void GameplayTools::CountKillOfAttack(int& killedEnemies, const Ref<SpawnCollectiblesOnDestroy>& victim,
                                      const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player) {
    ++killedEnemies;
    if (killedEnemies < 2) return;
    CountMultiKill(killedEnemies, player);
    MultiKillSpawnCollectibles(victim, killedEnemies, damageInfo, player);
}
