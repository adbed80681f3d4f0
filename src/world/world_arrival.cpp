// Where the heroes stand when they come into a room, and what is cleared out of their way.
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/flying_object.h"
#include "engine/physics/body.h"
#include "hazards/check_player_trigger.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "presentation/gore/add_blood_on_damage.h"
#include "ui/hud/health_bar.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;

constexpr float kThrownUp = 35;                     // units a second, of who comes through the floor
constexpr float kBelowFloor = 5;                    // units: where that throw begins
constexpr float kFloorReach = 100;                  // units: how far up a floor to land on is looked for
constexpr float kHalfWidth = 0.95f, kHeight = 3.1f; // units, of a hero
constexpr float kStep = 0.2f;                       // units above the feet, so that the floor under them is seen
constexpr float kDeepest = 60;                      // units that a hero can fall
constexpr float kSafe = 15;                         // units around the way in
constexpr float kUntilHeSees = 1;                   // seconds: lifts and saws begin their ways anew
constexpr int kMercies = 3;                         // times that an opening is cleared of danger
constexpr Vec2 kWithoutSpawnPoint{10, -5};
constexpr Vec3 kThirdMiniBossSpawn{-11.25f, -11.49f};

const std::vector<Hero>& Heroes() {
    return SessionData::FindInstance()->players;
}

Ref<LevelEntrance> ClosestOpenEntrance(const Level& room, Vec2 placeOnPage) {
    Ref<LevelEntrance> closest;
    float least = std::numeric_limits<float>::max();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene)) {
        const float distance = (placeOnPage - room.position - Vec2(entrance->Position())).Length();
        if (distance >= least || entrance->isDisabled || entrance->testClosed) continue;
        closest = entrance;
        least = distance;
    }
    return closest;
}

// Returns whether a hero who comes up through the floor here has room for his head.
bool CanComeUpAt(Vec2 place) {
    const auto floor = Physics::Ray(place, {0, 1}, kFloorReach, LayerMask::Of(kOneWayLayer));
    const float way = (floor ? floor.point.y - place.y : 0) + kHeight;
    return !Physics::Ray(place - Vec2(kHalfWidth, 0), {0, 1}, way, kWalls) &&
           !Physics::Ray(place + Vec2(kHalfWidth, 0), {0, 1}, way, kWalls);
}

void ComeUpThroughFloor(PlatformerCharacter2D& hero, Vec2 opening) {
    const Vec2 aside = opening + Vec2(hero.playerIndex == 0 ? -1 : 1, 0);
    Vec2 place = SessionData::FindInstance()->IsCoOp() && CanComeUpAt(aside) ? aside : opening;
    if (const auto floor = Physics::Ray(place, {0, 1}, kFloorReach, LayerMask::Of(kOneWayLayer)))
        place = floor.point - Vec2(0, kBelowFloor);
    PlaceHero(hero, place);
    hero.thisRigidbody->velocity = hero.velocityWhenPaused = {0, kThrownUp}; // who travels by map comes in a pause
    hero.stopAtOneWayPlatform = true;
    hero.stopAtOneWayPlatformTime = 0;
    hero.jumpCountNow = 1;
}

void ComeThrough(const LevelEntrance& entrance, PlatformerCharacter2D& hero) {
    const Vec2 opening = entrance.Position();
    if (entrance.direction == Direction::Down) return ComeUpThroughFloor(hero, opening);
    if (entrance.direction == Direction::Up) return PlaceHero(hero, opening);
    PlaceHero(hero, opening + LevelEntrance::DirectionToVector(entrance.direction) * entrance.extraXOffset);
    hero.alignWithGround = true;
}

// Returns whether a hero who is in the air here falls out of the room.
bool FallsThrough(const LevelEntrance& entrance, Vec2 place) {
    const float height = entrance.DepthOf(place) + kStep;
    return entrance.direction == Direction::Down &&
           !Physics::Ray(place + Vec2(-kHalfWidth, kStep), {0, -1}, height, kGround) &&
           !Physics::Ray(place + Vec2(kHalfWidth, kStep), {0, -1}, height, kGround);
}

// Returns whether he falls into acid or onto spikes. What has carried him is where it began.
bool FallsIntoTrap(Vec2 place) {
    constexpr Vec2 kDown{0, -1};
    const Vec2 feet = place + Vec2(0, kStep), below[] = {feet - Vec2(kHalfWidth, 0), feet, feet + Vec2(kHalfWidth, 0)};
    float height = kDeepest; // until something holds him
    for (const Vec2& from : below)
        if (const RayHit floor = Physics::Ray(from, kDown, kDeepest, kGround))
            height = std::min(height, floor.distance);
    return height > 2 * kStep && std::ranges::any_of(below, [&](Vec2 from) {
               return std::ranges::any_of(Physics::RayAll(from, kDown, height, kAllLayers), [](const RayHit& hit) {
                   const Ref<CheckPlayerTrigger> trap = hit.collider->GetComponent<CheckPlayerTrigger>();
                   return trap && trap->dealDamage;
               });
           });
}

void PlaceAsStored(Level& room) {
    for (const Hero& hero : Heroes()) {
        if (hero->savedPlayerPosition == Vec3()) continue;
        const bool isGuest = TorvexMultiplayer::IsClient() && hero->playerIndex == 1;
        PlaceHero(*hero, isGuest ? Heroes()[0]->Position() : hero->savedPlayerPosition, isGuest ? 0.5f : 0);
        const Vec2 place = hero->Position();
        const Ref<LevelEntrance> entrance = ClosestOpenEntrance(room, room.position + place);
        if (entrance && (FallsThrough(*entrance, place) || FallsIntoTrap(place)))
            ComeThrough(*entrance, *hero); // he begins his way again
        hero->invulnerabilityTime = kUntilHeSees;
    }
    room.disablePlacePlayerUntilLeft = true;
}

void Heal(DamageableObjectEnemy& enemy) {
    if (enemy.initialHealth > 0) enemy.Health = enemy.initialHealth;
    if (enemy.isFrozen) enemy.SetIsFrozen(false);
    enemy.ShowFire(false);
    enemy.Detoxify();
    if (enemy.healthBar) {
        enemy.healthBar->UpdateHealth(enemy.Health, enemy.initialHealth);
        enemy.healthBar->HideHealthBar();
    }
    for (const Ref<AddBloodOnDamage>& wound : enemy.GetComponentsInChildren<AddBloodOnDamage>()) wound->HideBlood();
    enemy.SetColor(Color());
}
}

void World::PlacePlayer() {
    if (isTutorial) return;
    if (!std::exchange(placeAtClosestEntrance, true)) {
        for (const Hero& hero : Heroes()) PlaceHero(*hero, kWithoutSpawnPoint, 2 * float(hero->playerIndex));
        PlacePlayerAtSpawnPoint();
    } else if (!IsContinuing() || Heroes()[0]->savedPlayerPosition == Vec3()) { // who was stored here never left
        const Ref<LevelEntrance> entrance = ClosestOpenEntrance(*currentLevel, enteredEntranceWorldPosition);
        if (entrance) {
            for (const Hero& hero : Heroes())
                if (hero->thisRigidbody) ComeThrough(*entrance, *hero);
            RemoveDanger(Heroes()[0]->Position(), entrance);
            RestoreEnemies(Heroes()[0]->Position(), entrance);
            ++entrance->numWasUsed;
        }
    }
    if (IsContinuing()) PlaceAsStored(*currentLevel);
}

void World::ComeInAgain(PlatformerCharacter2D& hero) const {
    const Ref<LevelEntrance> entrance =
        ClosestOpenEntrance(*currentLevel, currentLevel->position + Vec2(hero.Position()));
    if (entrance) ComeThrough(*entrance, hero);
}

void World::PlacePlayerAtSpawnPoint() {
    const Ref<SceneObject> spawnPoint = FindObject("SpawnPoint_01");
    if (!spawnPoint) return LogWarning("no playerspawn point found");
    if (Scenes::Active().name == "W01_Room_22_MiniBoss_03") spawnPoint->SetPosition(kThirdMiniBossSpawn);
    for (const Hero& hero : Heroes()) {
        PlaceHero(*hero, spawnPoint->Position());
        hero->alignWithGround = true;
    }
}

void World::RemoveDanger(Vec3 position, const Ref<LevelEntrance>& entrance) {
    if (currentLevel->numTimesWasLeft < 1 || entrance->numWasUsed > kMercies) return;
    std::erase_if(currentLevel->gameObjectsFromPoolList, [&](const auto& parked) {
        const Ref<SceneObject>& object = parked.gameObjectFromPool;
        const Ref<Ammo> shot = object ? object->GetComponent<Ammo>() : nullptr;
        if (!shot) return false;
        const bool isNear = Vec2(shot->Position() - position).Length() < kSafe;
        if (!shot->sourcePlayer && (!isNear || DamageInfo::IsTrap(shot->damageInfo.source))) return false;
        ObjectPool::Get()->GetObjectsListFromPool(parked.poolListIdx).push_back(object);
        object->SetActive(false);
        shot->isLockedOnLevel = false;
        return true;
    });
}

void World::RestoreEnemies(Vec3 position, const Ref<LevelEntrance>& entrance) {
    if (currentLevel->numTimesWasLeft < 1) return;
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*currentLevel->loadedScene)) {
        if (!enemy || enemy->isDead) continue;
        const bool isInTheWay = Vec2(enemy->Position() - position).Length() < kSafe && entrance->numWasUsed <= kMercies;
        if (!isInTheWay || !RestoreMovingEnemyInOriginalState(enemy)) Heal(*enemy);
    }
}

bool World::RestoreMovingEnemyInOriginalState(const Ref<DamageableObjectEnemy>& enemy) {
    if (!enemy->GetComponent<FlyingObject>() && !HasTrait(enemy->damageInfo.source, Trait::Crawler)) return false;
    const Ref<SceneObject> kind = Level::GetReplacementForIndex(enemy->damageInfo.source);
    if (!kind) return false;
    const auto fresh =
        Instantiate(kind, enemy->initialPosition)->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
    fresh->isIsEliteDefined = true;
    fresh->isElite = enemy->isElite && TorvexMultiplayer::IsHost(); // the host then tells the friend
    fresh->StandInFor(*enemy);
    fresh->objectID = enemy->objectID; // a friend's device, which may have kept the old one, knows it by this
    if (enemy->healthBar) DestroyNow(Ref<SceneObject>(enemy->healthBar->Object()));
    DestroyNow(Ref<SceneObject>(enemy->Object()));
    return true;
}
