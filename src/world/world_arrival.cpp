// Where the heroes stand when they come into a room, and what is cleared out of their way.
#include "combat/damage/traits.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/layers.h"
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

constexpr float kThrowSpeed = 35;                           // units a second, of who comes through the floor
constexpr float kThrowDepth = 5;                            // units: where that throw begins
constexpr float kHighestFloor = 100;                        // units: how far up a floor to land on is looked for
constexpr float kHeroHalfWidth = 0.95f, kHeroHeight = 3.1f; // units, of a hero
constexpr float kAboveFeet = 0.2f;       // units above the feet, so that the floor under them is seen
constexpr float kDeepestFall = 60;       // units that a hero can fall
constexpr float kSafeDistance = 15;      // units around the way in
constexpr float kSecondsToSeeDanger = 1; // lifts and saws begin their ways anew
constexpr int kTimesSpared = 3;          // times that an opening is cleared of danger
constexpr Vec2 kPlaceWithoutSpawnPoint{10, -5};
constexpr Vec3 kThirdMiniBossSpawn{-11.25f, -11.49f};

const std::vector<Hero>& Heroes() {
    return SessionData::FindInstance()->players;
}

// Returns the opening that is closest to that place; none if all are shut. `placeOnPage` counts from the page's lower
// left corner, like the room's own position.
Ref<LevelEntrance> ClosestOpenEntrance(const Level& room, Vec2 placeOnPage) {
    Ref<LevelEntrance> closest;
    float least = std::numeric_limits<float>::max();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene)) {
        const bool isOpen = !entrance->isDisabled && !entrance->testClosed;
        const float distance = (placeOnPage - room.position - Vec2(entrance->Position())).Length();
        if (!isOpen || distance >= least) continue;
        closest = entrance;
        least = distance;
    }
    return closest;
}

// Returns the floor that a hero passes when he is thrown up from here.
RayHit OneWayFloorAbove(Vec2 place) {
    return Physics::Ray(place, {0, 1}, kHighestFloor, LayerMask::Of(kOneWayLayer));
}

// Returns whether a hero who comes up through the floor here has room for his head.
bool CanComeUpAt(Vec2 place) {
    const RayHit floor = OneWayFloorAbove(place);
    const float heightToFloor = floor ? floor.point.y - place.y : 0;
    const auto hitsRock = [&](float side) {
        return bool(Physics::Ray(place + Vec2(side, 0), {0, 1}, heightToFloor + kHeroHeight, kWalls));
    };
    return !hitsRock(-kHeroHalfWidth) && !hitsRock(kHeroHalfWidth);
}

// Returns where in the opening this hero comes up: two heroes beside each other, if it is wide enough for that.
Vec2 PlaceInOpening(const PlatformerCharacter2D& hero, Vec2 opening) {
    if (!SessionData::FindInstance()->IsCoOp()) return opening;
    const Vec2 aside = opening + Vec2(hero.playerIndex == 0 ? -1 : 1, 0);
    return CanComeUpAt(aside) ? aside : opening;
}

// Throws the hero up as if he had jumped. One-way floors let him through, and he lands on them.
void ThrowIntoRoom(PlatformerCharacter2D& hero) {
    constexpr Vec2 kThrow{0, kThrowSpeed};
    hero.thisRigidbody->velocity = kThrow;
    hero.velocityWhenPaused = kThrow; // who travels by map comes in a pause
    hero.jumpCountNow = 1;
    hero.stopAtOneWayPlatform = true;  // this says that he comes from below such a floor,
    hero.stopAtOneWayPlatformTime = 0; // and since when
}

// Lets the hero come up through the floor above the opening.
void ComeUpThroughFloor(PlatformerCharacter2D& hero, Vec2 opening) {
    Vec2 place = PlaceInOpening(hero, opening);
    if (const RayHit floor = OneWayFloorAbove(place)) place = floor.point - Vec2(0, kThrowDepth); // below that floor
    PlaceHero(hero, place);
    ThrowIntoRoom(hero);
}

// Lets the hero come in through that opening. Its direction says on which side of the room it lies: through the floor
// he comes up, from the ceiling he drops, and through a wall he walks.
void ComeThrough(const LevelEntrance& entrance, PlatformerCharacter2D& hero) {
    const Vec2 opening = entrance.Position();
    if (entrance.direction == Direction::Down) {
        ComeUpThroughFloor(hero, opening);
    } else if (entrance.direction == Direction::Up) {
        PlaceHero(hero, opening);
    } else {
        const Vec2 outward = LevelEntrance::DirectionToVector(entrance.direction);
        PlaceHero(hero, opening + outward * LevelEntrance::extraXOffset);
        hero.alignWithGround = true;
    }
}

// Returns whether a hero who is put here falls out of the room. `closest` is the opening next to him: he falls through
// it if it is in the floor, and no ground lies between him and its height.
bool FallsThrough(const LevelEntrance& closest, Vec2 place) {
    if (closest.direction != Direction::Down) return false;
    const float heightAboveOpening = closest.DepthOf(place) + kAboveFeet;
    const auto hasGround = [&](float side) {
        return bool(Physics::Ray(place + Vec2(side, kAboveFeet), {0, -1}, heightAboveOpening, kGround));
    };
    return !hasGround(-kHeroHalfWidth) && !hasGround(kHeroHalfWidth);
}

bool IsTrapBelow(Vec2 place, float depth) {
    return std::ranges::any_of(Physics::RayAll(place, {0, -1}, depth, kAllLayers), [](const RayHit& hit) {
        const Ref<CheckPlayerTrigger> trap = hit.collider->GetComponent<CheckPlayerTrigger>();
        return trap && trap->dealDamage;
    });
}

// Returns how far a hero falls until the first ground holds him, which may be under one side of his feet alone.
float DepthOfFall(std::span<const Vec2> acrossFeet) {
    float depth = kDeepestFall;
    for (const Vec2& from : acrossFeet)
        if (const RayHit ground = Physics::Ray(from, {0, -1}, kDeepestFall, kGround))
            depth = std::min(depth, ground.distance);
    return depth;
}

// Returns whether a hero who is put here falls into acid or onto spikes. He may have stood on a lift when the run was
// stored, and that is back where its way begins.
bool FallsIntoTrap(Vec2 place) {
    const Vec2 feet = place + Vec2(0, kAboveFeet);
    const Vec2 acrossFeet[] = {feet - Vec2(kHeroHalfWidth, 0), feet, feet + Vec2(kHeroHalfWidth, 0)};
    const float fall = DepthOfFall(acrossFeet);
    const bool isInAir = fall > 2 * kAboveFeet; // who stands on the ground has it one such step below `feet`
    return isInAir && std::ranges::any_of(acrossFeet, [&](Vec2 from) { return IsTrapBelow(from, fall); });
}

// Puts the hero where he was when the run was stored. A friend who has joined online wasn't there: he begins beside the
// host's hero, who has been placed before him.
void PutWhereStored(PlatformerCharacter2D& hero) {
    constexpr float kBesideHost = 0.5f;
    const PlatformerCharacter2D& hostsHero = *Heroes()[0];
    const bool isFriendWhoJoined = TorvexMultiplayer::IsClient() && hero.playerIndex == 1;
    if (isFriendWhoJoined)
        PlaceHero(hero, hostsHero.Position(), kBesideHost);
    else
        PlaceHero(hero, hero.savedPlayerPosition);
}

bool HasStoredPlace(const PlatformerCharacter2D& hero) {
    return hero.savedPlayerPosition != Vec3();
}

// Returns whether the heroes of a stored run are about to be put where they were.
bool WillGoToStoredPlaces() {
    return IsContinuing() && HasStoredPlace(*Heroes()[0]);
}

// Lets the hero come in through the closest opening if he would fall to his harm where he stands.
void BringToSafety(PlatformerCharacter2D& hero, const Level& room) {
    const Vec2 place = hero.Position();
    const Ref<LevelEntrance> entrance = ClosestOpenEntrance(room, room.position + place);
    const bool isUnsafe = entrance && (FallsThrough(*entrance, place) || FallsIntoTrap(place));
    if (isUnsafe) ComeThrough(*entrance, hero);
}

// Puts the heroes of a stored run where they were, or through the closest opening if they would fall to their harm
// there. For a moment nothing hurts them. Who has no stored place stays where he has come in.
void PlaceAsStored(Level& room) {
    for (const Hero& hero : Heroes()) {
        if (!HasStoredPlace(*hero)) continue;
        PutWhereStored(*hero);
        BringToSafety(*hero, room);
        hero->invulnerabilityTime = kSecondsToSeeDanger;
    }
    room.disablePlacePlayerUntilLeft = true; // so SetupLevel leaves them there if it is called again
}

// In one room the heroes come in elsewhere than where its scene has the point for that.
void CorrectSpawnPoint(SceneObject& spawnPoint) {
    const bool isRoomOfThirdMiniBoss = Scenes::Active().name == "W01_Room_22_MiniBoss_03";
    if (isRoomOfThirdMiniBoss) spawnPoint.SetPosition(kThirdMiniBossSpawn);
}

// Puts the heroes at the spawn point of the page's first room or, if it has none, at a fixed place.
void PlaceWherePageBegins(World& world) {
    constexpr float kBetweenHeroes = 2;
    for (const Hero& hero : Heroes())
        PlaceHero(*hero, kPlaceWithoutSpawnPoint, kBetweenHeroes * float(hero->playerIndex));
    world.PlacePlayerAtSpawnPoint();
}

// Gives the enemy its full health back, and takes away all that shows the last fight.
void Heal(DamageableObjectEnemy& enemy) {
    if (enemy.initialHealth > 0) enemy.Health = enemy.initialHealth;
    if (enemy.isFrozen) enemy.SetIsFrozen(false);
    enemy.SetIsBurning(false);
    enemy.Detoxify();
    if (enemy.healthBar) {
        enemy.healthBar->UpdateHealth(enemy.Health, enemy.initialHealth);
        enemy.healthBar->HideHealthBar();
    }
    for (const Ref<AddBloodOnDamage>& wound : enemy.GetComponentsInChildren<AddBloodOnDamage>()) wound->HideBlood();
    enemy.SetColor(Color());
}

// Whoever uses the same opening again and again can't count on being spared there for ever.
bool IsStillSparedAt(const LevelEntrance& entrance) {
    return entrance.numWasUsed <= kTimesSpared;
}

bool IsNearArrival(const Component& thing, Vec3 arrival) {
    return Vec2(thing.Position() - arrival).Length() < kSafeDistance;
}

// Returns whether that is a shot to take out of the room as the heroes arrive. All of their own go, and of others those
// near the way in. But what a trap has shot belongs to the room.
bool IsShotToRemove(const Ref<SceneObject>& parked, Vec3 arrival) {
    const Ref<Ammo> shot = parked ? parked->GetComponent<Ammo>() : nullptr;
    if (!shot) return false;
    if (shot->sourcePlayer) return true;
    return IsNearArrival(*shot, arrival) && !DamageInfo::IsTrap(shot->damageInfo.source);
}

// Gives the pool back the shots that wait in the room for the heroes, and would endanger their arrival.
void RemoveShots(Level& room, Vec3 arrival) {
    std::vector<Level::DisabledOnExitGameObjectFromPool> staying;
    for (const Level::DisabledOnExitGameObjectFromPool& parked : room.gameObjectsFromPoolList)
        if (IsShotToRemove(parked.gameObjectFromPool, arrival))
            parked.ReturnToPool(/*isActive=*/false);
        else
            staying.push_back(parked);
    room.gameObjectsFromPoolList = staying;
}

void DestroyWithHealthBar(const DamageableObjectEnemy& enemy) {
    if (enemy.healthBar) DestroyNow(Ref<SceneObject>(enemy.healthBar->Object()));
    DestroyNow(Ref<SceneObject>(enemy.Object()));
}

// Lets a new enemy count as the former one: for the room, for the statistics, and for a friend's device.
void TakeOverPart(const DamageableObjectEnemy& former, DamageableObjectEnemy& successor) {
    successor.isElite = former.isElite && !TorvexMultiplayer::IsClient(); // a client hears of that from its host
    successor.isIsEliteDefined = true;                                    // so nobody rolls it anew
    successor.StandInFor(former);                                         // so it isn't counted a second time
    successor.objectID = former.objectID; // by which a friend's device knows it, even if the old one is still there
}

// Removes an enemy, and makes a new one from that template where the former one began.
void ReplaceByNewOne(const DamageableObjectEnemy& former, const Ref<SceneObject>& enemyTemplate) {
    const Ref<SceneObject> copy = Instantiate(enemyTemplate, former.initialPosition);
    TakeOverPart(former, *copy->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo));
    DestroyWithHealthBar(former);
}
}

// Places all heroes in the room that they have just entered. Those of a continued run then go to where they were.
void World::PlacePlayer() {
    if (isTutorial) return; // each lesson says where they stand
    PlaceAtWayIn();
    if (IsContinuing()) PlaceAsStored(*currentLevel);
}

// Places the heroes at the spawn point when a page begins, and in all further rooms in an opening. But those who go to
// their stored places next don't come through an opening: that would heal the enemies who were left there.
void World::PlaceAtWayIn() {
    const bool isPageBeginning = !placeAtClosestEntrance;
    if (isPageBeginning)
        PlaceWherePageBegins(*this);
    else if (!WillGoToStoredPlaces())
        ArriveThroughOpening();
    placeAtClosestEntrance = true; // the page has begun
}

// Lets the heroes come in where the opening that they took next door leads. Before they can be hurt there, shots are
// taken out of their way, and the enemies who were left behind begin anew.
void World::ArriveThroughOpening() {
    const Ref<LevelEntrance> entrance = ClosestOpenEntrance(*currentLevel, enteredEntranceWorldPosition);
    if (!entrance) return;
    for (const Hero& hero : Heroes())
        if (hero->thisRigidbody) ComeThrough(*entrance, *hero);
    const Vec3 arrival = Heroes()[0]->Position();
    RemoveDanger(arrival, entrance);
    RestoreEnemies(arrival, entrance);
    ++entrance->numWasUsed; // only now, as these two spare the heroes by how often they have come this way
}

// Called for a hero who is stuck in rock. Puts him into the opening that is closest to him.
void World::ComeInAgain(PlatformerCharacter2D& hero) const {
    const Vec2 placeOnPage = currentLevel->position + Vec2(hero.Position());
    const Ref<LevelEntrance> entrance = ClosestOpenEntrance(*currentLevel, placeOnPage);
    if (entrance) ComeThrough(*entrance, hero);
}

// Puts all heroes at the point that the room has for those who come in through no opening.
void World::PlacePlayerAtSpawnPoint() {
    const Ref<SceneObject> spawnPoint = FindObject("SpawnPoint_01");
    if (!spawnPoint) return LogWarning("no playerspawn point found");
    CorrectSpawnPoint(*spawnPoint);
    for (const Hero& hero : Heroes()) {
        PlaceHero(*hero, spawnPoint->Position());
        hero->alignWithGround = true;
    }
}

// Called when the heroes come in at `position`. Shots that were in the air when they left the room would fly on now,
// and hit them. Whoever comes in by the same opening again and again isn't spared that any more.
void World::RemoveDanger(Vec3 position, const Ref<LevelEntrance>& entrance) {
    const bool isFirstVisit = currentLevel->numTimesWasLeft < 1;
    if (!isFirstVisit && IsStillSparedAt(*entrance)) RemoveShots(*currentLevel, position);
}

// Lets the enemies recover that were left behind. Those near the way in that move about are put back to their start.
void World::RestoreEnemies(Vec3 position, const Ref<LevelEntrance>& entrance) {
    const bool isFirstVisit = currentLevel->numTimesWasLeft < 1;
    if (isFirstVisit) return;
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(*currentLevel->loadedScene)) {
        if (!enemy || enemy->isDead) continue;
        const bool isInTheWay = IsNearArrival(*enemy, position) && IsStillSparedAt(*entrance);
        bool isReplaced = false;
        if (isInTheWay) isReplaced = RestoreMovingEnemyInOriginalState(enemy);
        if (!isReplaced) Heal(*enemy);
    }
}

// Replaces an enemy that flies or crawls about by a new one of its kind, which begins where it began. Returns false and
// leaves the enemy alone if it is of another kind, which can't have gone far, or of one that has no template.
bool World::RestoreMovingEnemyInOriginalState(const Ref<DamageableObjectEnemy>& enemy) {
    const DamageSource kind = enemy->damageInfo.source;
    const bool movesAbout = enemy->GetComponent<FlyingObject>() || HasTrait(kind, Trait::Crawler);
    const Ref<SceneObject> templateOfKind = movesAbout ? Level::GetReplacementForIndex(kind) : nullptr;
    if (!templateOfKind) return false;
    ReplaceByNewOne(*enemy, templateOfKind);
    return true;
}
