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
constexpr float kThrownSpeed = 0.66f, kThrownGravity = 0.33f; // of what a straight shot has

// What each enemy of a multi kill brings.
constexpr float kBonusComboTime = 0.2f; // seconds
constexpr int kBonusHealth = 5;
constexpr float kBonusInkSize = 1.5f, kBonusHealthSize = 1.4f;

// Sends the i-th of n waves as far up as the last one goes down. The one in the middle would fly straight.
float WaveOf(float authored, int i, int n) {
    float wave = float(i) / float(n - 1) * 2 * authored - authored;
    return wave != 0 ? wave : (Random(0, 2) ? authored : -authored) * 1.2f / float(n);
}

// A thrown piece gets a push to the side to which it flies anyway; one that goes straight up or down, to either.
float SideOf(Vec2 way) {
    constexpr float kUpright = 0.001f;
    if (std::abs(way.x) < kUpright) return Random(0, 2) ? 1 : -1;
    return way.x < 0 ? -1 : 1;
}

void Launch(Body& body, Vec2 velocity, bool ignoreGravity) {
    const float danger = GameMaster::EnemiesGlobalDangerFactor;
    velocity *= danger;
    const bool isThrown = !ignoreGravity && body.gravityScale > 0;
    if (isThrown) {
        float sideways = float(Random(0, kTossScatter)), up = float(Random(0, kTossScatter));
        velocity = (velocity + Vec2{sideways * SideOf(velocity.Unit()), kToss + up} * danger) * kThrownSpeed;
    }
    body.gravityScale *= (isThrown ? kThrownGravity : 1) * danger * danger;
    body.velocity = velocity;
}
}

std::vector<Ref<Body>> GameplayTools::CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position,
                                                        int numProjectiles, float rangeStart, float rangeEnd,
                                                        float minSpeed, float maxSpeed, float angleRandomization,
                                                        int& listIdx, bool ignoreGravity,
                                                        std::vector<Ref<Body>> bodies) {
    bodies.clear();
    if (numProjectiles <= 0) return bodies;
    const float span = rangeEnd - rangeStart;
    const bool isCircle = Round(span) >= 360;
    if (isCircle && numProjectiles % 2) rangeStart += span / 2 / float(numProjectiles);
    const int gaps = isCircle || numProjectiles == 1 ? numProjectiles : numProjectiles - 1;
    for (int i = 0; i < numProjectiles; ++i) {
        float speed = Random(minSpeed, maxSpeed);
        Rotation way(rangeStart + span / float(gaps) * float(i) +
                     Random(-angleRandomization / 2, angleRandomization / 2));
        Ref<SceneObject> projectile = InstantiateOrRestoreAmmoObject(createdProjectile, position, way, listIdx);
        Ref<Body> body = projectile->GetComponent<Body>();
        Launch(*body, way * Vec2{speed, 0}, ignoreGravity);
        bodies.push_back(body);
        if (Ref<SinusoidVelocityModifier> wave = projectile->GetComponent<SinusoidVelocityModifier>();
            wave && numProjectiles > 1)
            wave->SwingInFan(WaveOf(wave->additionalVelocity, i, numProjectiles));
        projectile->GetComponent<Ammo>()->initialVelocityMagnitude = body->velocity.Length();
    }
    return bodies;
}

std::vector<Ref<Body>> GameplayTools::CreateProjectiles(const Ref<SceneObject>& createdProjectile, Vec2 position,
                                                        int numProjectiles, float rangeStart, float rangeEnd,
                                                        float minSpeed, float maxSpeed, float angleRandomization) {
    int slot = -1;
    return CreateProjectiles(createdProjectile, position, numProjectiles, rangeStart, rangeEnd, minSpeed, maxSpeed,
                             angleRandomization, slot);
}

Ref<SceneObject> GameplayTools::InstantiateOrRestoreAmmoObject(const Ref<SceneObject>& ammoPrefab, Vec3 position,
                                                               Rotation rotation, int& listIdx) {
    Ref<SceneObject> projectile = ObjectPool::Get()->GetFromPoolRepositioned(ammoPrefab, position, rotation, listIdx);
    Ref<Ammo> ammo = projectile->GetComponent<Ammo>();
    ammo->lifetime = Random(ammo->minLifeTime, ammo->maxLifeTime);
    ammo->disableInsteadOfDestroy = true;
    ammo->thisAmmoPoolIdx = listIdx;
    return projectile;
}

void GameplayTools::CountMultiKill(int killedEnemies, const Ref<PlatformerCharacter2D>& hero) {
    HeroStats::IncrementStat(StatsNames::MultiKills, 1);
    if (SkillLevel(Skill::MultiKillComboTime) > 0 && hero && hero->comboSystem)
        hero->comboSystem->MultikillExtendedComboTime(float(killedEnemies) * kBonusComboTime);
}

void GameplayTools::MultiKillSpawnCollectibles(const Ref<SpawnCollectiblesOnDestroy>& spawner, int killedEnemies,
                                               const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player) {
    if (Ref<::InGameUI> hud = Hud(); hud && !SessionData::FindInstance()->IsCoOp()) {
        if (hud->multiKillUiActive)
            hud->RefreshMultiKillUi(killedEnemies);
        else
            hud->ActiveMultiKillUi(killedEnemies);
    }
    if (!spawner) return;
    const Inventory& items = *player->inventory;
    const bool isHost = TorvexMultiplayer::IsHost(), isGrenade = damageInfo.weaponType == WeaponType::Grenade,
               isBullet = damageInfo.type == DamageType::Normal || damageInfo.weaponType == WeaponType::Bazooka;
    auto dropInk = [&] {
        spawner->InstantiateCollectible(spawner->spawnedCollectible)
            ->SetInkAmmount(spawner->enemyBaseInk, kBonusInkSize);
        GameData::FindInstance()->heroStats[StatsNames::InkDropped] += spawner->enemyBaseInk;
        SessionData::FindInstance()->heroStats[StatsNames::InkDropped] += spawner->enemyBaseInk;
    };
    auto dropHealth = [&] {
        Ref<Collectible> drop = spawner->InstantiateCollectible(spawner->healthCollectible);
        drop->SetHealthAmmount(kBonusHealth, kBonusHealthSize);
        drop->extraLifeTime += items[Modifier::HealerExtendedLifeTime];
    };
    for (int i = 0; i < killedEnemies; ++i) {
        if (items[Modifier::MultiKillBonusInk] > 0 && isBullet && isHost) dropInk();
        if (Rolls(items[Modifier::MultiKillHealer]) && isBullet && isHost) dropHealth();
        if (items[Modifier::GranadeMultiKillBonusInk] > 0 && isGrenade && isHost) dropInk();
        if (Rolls(items[Modifier::GranadeMultiKillBonusHealer]) && isGrenade && isHost) dropHealth();
    }
}

void GameplayTools::CountKillOfAttack(int& killedEnemies, const Ref<SpawnCollectiblesOnDestroy>& victim,
                                      const DamageInfo& damageInfo, const Ref<PlatformerCharacter2D>& player) {
    if (++killedEnemies < 2) return;
    CountMultiKill(killedEnemies, player);
    MultiKillSpawnCollectibles(victim, killedEnemies, damageInfo, player);
}
