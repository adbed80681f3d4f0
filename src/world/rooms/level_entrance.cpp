#include "world/level_entrance.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/layers.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/physics/terrain_path.h"
#include "engine/random.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "hero/placing.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "progression/tutorial_ui.h"
#include "world/generator/room_names.h"
#include "world/rooms/level_colors.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
// Limits of a hero who waits to leave, in units and units a second.
constexpr float kHeldBelowCeiling = 1.5f, kHeldRising = 10;
constexpr float kThroughWallReach = 12; // another opening of the same wall is further away
constexpr float kLeavingReach = 15;
constexpr float kArriving = 0.1f, kLooksRound = 1.5f; // seconds in the room
constexpr float kTogether = 1.1f;                     // two heroes so near each other leave as one
constexpr float kPutBack = 2;                         // inside the opening
constexpr float kFloorAbove = 3;                      // units from there
constexpr float kEnemiesStand = 1.3f;                 // in it, where they can still be seen

// A jump at an opening in the ceiling, from so near and so fast, is made to reach it.
constexpr Vec2 kJumpHelpReach{4, 7};
constexpr float kJumpHelpFrom = 10, kJumpHelpSpeed = 21, kJumpHelpSight = 10;

constexpr Vec2 kLoadingPlaces[] = {{0, 0}, {3, 3}, {0, -2}, {-3, 3}}; // by direction
constexpr float kMarkerInside = 2;                                    // units
constexpr float kBatsDepth = -3, kDarknessDepth = 0.05f;

// A roll of 0 to 99 below the number brings the swarm.
constexpr struct {
    const char* name;
    int inDark, inLight;
} kSwarms[] = {{"W01_Fore_BatSwarm_01", 20, 10}, {"W01_Fore_BatSwarm_02", 40, 20}, {"W01_Fore_BatSwarm_03", 70, 40}};

void RemoveDressing(const std::vector<Ref<SceneObject>>& dressing) {
    for (const Ref<SceneObject>& piece : dressing) {
        if (!piece) continue;
        piece->SetActive(false);
        Destroy(piece);
    }
}

// A boss opens its room when it is dead, the lesson about the map when it has been learned. The epilogue has no lesson.
bool StaysShutAtFirst(const Level& room) {
    const World& world = *World::FindInstance();
    const bool isLessonDue =
        GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map) &&
        world.worldIndex != kEpilogue;
    return room.HasBoss() || (isLessonDue && !room.isEditorStartingLevel && &room == world.initialLvl.get());
}
}

void Level::ProcessEntrances() {
    removedEntranceVerts.clear();
    removedEntranceBackgroundVerts.clear();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*loadedScene)) entrance->CheckIfDisabled();
}

Vec2 LevelEntrance::DirectionToVector(Direction side) {
    switch (side) {
    case Direction::Up: return {0, 1};
    case Direction::Right: return {1, 0};
    case Direction::Down: return {0, -1};
    case Direction::Left: return {-1, 0};
    default: throw GameError("Incorrect direction");
    }
}

Rotation LevelEntrance::DirectionToRotation(Direction localDirection) {
    switch (localDirection) {
    case Direction::Up: return Rotation(90);
    case Direction::Left: return Rotation(180);
    case Direction::Down: return Rotation(270);
    default: return Rotation(0);
    }
}

float LevelEntrance::DepthOf(Vec2 point) const {
    return (Vec2(Position()) - point).Dot(DirectionToVector(direction));
}

bool LevelEntrance::IsBehind(Vec2 point) const {
    return DepthOf(point) < 0 && (point - Vec2(Position())).Length() < kThroughWallReach;
}

Vec2 LevelEntrance::AtDepth(Vec2 place, float depth) const {
    return place + DirectionToVector(direction) * (DepthOf(place) - depth);
}

void LevelEntrance::KeepHeroesInside() const {
    if (isDisabled) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        if (DepthOf(hero->Position()) >= 0) continue;
        Vec2 place = AtDepth(hero->Position(), kPutBack);
        if (direction == Direction::Down) // the floor there carries only who is above it
            if (const RayHit floor = Physics::Ray(place, {0, 1}, kFloorAbove, LayerMask::Of(kOneWayLayer)))
                place.y = floor.collider->Bounds().Max().y;
        PlaceHero(*hero, place);
    }
}

// A blow may push them out, where nobody would find them. A boss may have his rails there.
void LevelEntrance::KeepEnemiesInside() const {
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel)
        if (enemy && !enemy->isDead && !enemy->isBoss && IsBehind(enemy->Position()) &&
            DepthOf(enemy->Position()) < -kEnemiesStand)
            enemy->SetPosition(Vec3(AtDepth(enemy->Position(), -kEnemiesStand), enemy->Position().z));
}

void LevelEntrance::CheckIfDisabled() {
    Level& room = *CurrentRoom();
    const int index = room.EntranceAt(Position());
    const bool isUnknown = index < 0 && !room.isBeforeStoryInitialLevelClosedDown;
    if (isUnknown) LogError("Entrance not found! ", Object().Path(), " of ", room.description.name, " is walled up");
    if (isUnknown || testClosed || (room.isBeforeStoryInitialLevelClosedDown && direction == Direction::Down) ||
        (room.IsEntranceClosed(index) && !testOpen)) {
        CloseEntrance();
        RemoveDressing(DisableIfInactive);
        for (const Ref<SceneObject>& piece : DisableIfActive) // most of it would hide a secret entrance
            if (piece) piece->SetActive(!hasSecretEntranceEnabled || NameHas(piece->name, "ntrance_"));
    } else {
        RemoveDressing(DisableIfActive);
        for (const Ref<SceneObject>& piece : DisableIfInactive)
            if (piece) piece->SetActive(true);
        if (StaysShutAtFirst(room)) std::ranges::copy(EntranceVerts, std::back_inserter(room.removedColliderVerts));
    }
    if (testClosed) Log("Forcing closed ", Name());
    if (testOpen) Log("Forcing open ", Name());
}

void LevelEntrance::CloseEntrance() {
    Level& room = *CurrentRoom();
    std::ranges::copy(EntranceVerts, std::back_inserter(room.removedEntranceVerts));
    std::ranges::copy(EntranceBackgroundVerts, std::back_inserter(room.removedEntranceBackgroundVerts));
    isDisabled = true;

    const Direction secretSide = room.gridPosition.x < 1 ? Direction::Left : Direction::Right;
    if (isSecretPossible && room.hasSecretEntrance && !room.secretEntrance && direction == secretSide) {
        room.CreateSecretEntrance(*this);
        hasSecretEntranceEnabled = true;
    }
    if (direction == Direction::Up && World::FindInstance()->worldIndex == kJungle)
        if (const Ref<SceneObject> swarm = GetBatSwarmPrefab()) Instantiate(swarm, Vec3(Position(), kBatsDepth));
    Object().SetActive(false);
}

Ref<SceneObject> LevelEntrance::GetBatSwarmPrefab() {
    const int roll = Random(0, 100);
    for (const auto& [name, inDark, inLight] : kSwarms)
        if (roll < (CurrentRoom()->isDarkLevel ? inDark : inLight)) return PrefabReference::GetPrefab(name);
    return nullptr;
}

void LevelEntrance::Enabled() {
    StopWaiting();
}

void LevelEntrance::StopWaiting() {
    if (loadingObject) loadingObject->SetActive(false);
    loadedLevel = nullptr;
}

void LevelEntrance::Start() {
    const World& world = *World::FindInstance();
    const Level& room = *world.currentLevel;
    if (world.worldSubIndex < kMainBossPage) CreateLights(room);
    if (const int index = room.EntranceAt(Position()); index >= 0)
        behind_ = world.GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(index));
    if (const World::Room behind = behind_.lock(); behind && behind->isDarkLevel && !room.isDarkLevel) WarnOfDarkness();
    if (loadingObject) loadingObject->SetLocalPosition(kLoadingPlaces[Index(direction)]);
}

void LevelEntrance::CreateLights(const Level& room) {
    World& world = *World::FindInstance();
    world.CheckIsSketchbook();
    const std::vector<Ref<SceneObject>>& lights = world.isSketchbook ? sketchEntranceLights : entranceLights;
    const size_t chosen = Index(direction) + (world.isSketchbook ? 0 : 4 * size_t(world.worldSubIndex));
    if (chosen < lights.size())
        Instantiate(lights[chosen], Position(), lights[chosen]->LocalRotation(), Object())
            ->VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });

    if (direction != Direction::Right || room.getBorders().x != 1) return;
    const char* wayOn =
        world.worldSubIndex == 1 ? "LevelEntrance_Light_NextPage_02" : "LevelEntrance_Light_NextPage_01";
    Instantiate(PrefabReference::GetPrefab(wayOn), Position());
}

void LevelEntrance::WarnOfDarkness() const {
    const Ref<SceneObject> shade = CommonTools::FindInHierarchy(Object(), "DarkRoom_EntranceAdd", true);
    if (!shade) return;
    shade->SetPosition(Vec3(shade->Position(), kDarknessDepth));
    shade->SetWorldRotation(DirectionToRotation(direction));
    shade->SetActive(true);
    if (const Ref<TerrainPath> rock = shade->GetComponentInChildren<TerrainPath>()) ColorRockBehind(*rock);
}

// Whoever takes the item beside the boss's room sees the mark at once, and it goes with the boss.
void LevelEntrance::MarkBoss() {
    const auto detects = [](const auto& hero) { return ItemValue(hero, Modifier::DetectBoss) > 0; };
    const World::Room behind = behind_.lock();
    const bool isShown =
        behind && behind->HasBoss() && std::ranges::any_of(SessionData::FindInstance()->alivePlayers, detects);
    if (isShown && !bossMarker_) {
        const Vec2 place = Vec2(Position()) - DirectionToVector(direction) * kMarkerInside;
        bossMarker_ = Instantiate(PrefabReference::GetPrefab("Prefabs/UI/BossMarker_01"), place);
        if (const Ref<SceneObject> arrows = bossMarker_->FindChild("Arrows"))
            arrows->SetWorldRotation(DirectionToRotation(direction));
    }
    SetShown(bossMarker_, isShown);
}

void LevelEntrance::Update() {
    if (loadedLevel && loadedLevel->loadedScene) {
        StopWaiting();
        if (TorvexMultiplayer::IsClient()) return EnterEntrance(); // the host has gone ahead
    }

    if (TorvexMultiplayer::IsHost()) KeepEnemiesInside();
    MarkBoss();

    bool someoneLeaves = false, someoneStays = false, someoneTurnsBack = false;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->isDead) continue;
        const bool wantsToLeaveLevelFromThisEntrance =
            Hold(*hero) && (hero->Position() - Position()).Length() < kLeavingReach && Time::Scale() != 0;
        someoneLeaves |= JudgePush(size_t(hero->playerIndex), wantsToLeaveLevelFromThisEntrance);
        if (wantsToLeaveLevelFromThisEntrance) {
            hero->wantsToLeaveLevel = true;
            hero->comboSystem->ExtendedTimer();
        } else if (!hero->IsSilent()) {
            const bool turnsBack = hero->movementInput * DirectionToVector(direction).x < 0;
            someoneStays |= turnsBack || !IsBehind(hero->Position()); // who only stands in the opening goes along
            someoneTurnsBack |= turnsBack;
        }
        if (direction == Direction::Up) HelpJump(*hero);
    }
    if (someoneLeaves)
        DecideToLeave(someoneStays, someoneTurnsBack);
    else if (std::exchange(hasAnnounced_, false)) // they have turned back
        World::FindInstance()->worldMap->willGoToNextLevel = false;
    if (numWasUsed > 0) PlaceAndEnableEntranceAdd();
}

// After a journey by map a key that is still held may point out of the room again.
bool LevelEntrance::JudgePush(size_t hero, bool isPushing) {
    const float timeHere = World::FindInstance()->levelTimer;
    isOldPush_[hero] = isPushing && (timeHere < kArriving || (isOldPush_[hero] && timeHere < kLooksRound));
    return isPushing && !isOldPush_[hero];
}

// Keeps the hero from getting further through the opening, where he waits for his friend. Returns whether he pushes on.
bool LevelEntrance::Hold(PlatformerCharacter2D& hero) const {
    const float depth = DepthOf(hero.Position());
    float& rising = hero.thisRigidbody->velocity.y;
    if (direction == Direction::Up) {
        if (depth > kHeldBelowCeiling || rising <= 0 || !hero.jumpInput) return false;
        hero.SetPosition(AtDepth(hero.Position(), kHeldBelowCeiling));
        rising = std::max(rising, kHeldRising);
        hero.userControl->enteringLevelBlockStomp = true;
        hero.isStomping = false;
    } else if (direction == Direction::Down) {
        if (depth > 0 || rising >= 0) return false;
        hero.SetPosition(AtDepth(hero.Position(), 0));
        // The hero rises as if he stood there: whoever only fell in can jump out again, however long the other one
        // stays away.
        rising = std::max(rising, -kHeldRising);
        hero.jumpCountNow = 0;
    } else {
        const float out = DirectionToVector(direction).x;
        const bool isPushing = hero.movementInput * out > 0 || (hero.isDashing && float(hero.dashDirection) * out > 0);
        const bool isBehind = hero.Position().x * out >= Position().x * out + extraXOffset;
        if (!isBehind || (hero.Position() - Position()).Length() >= kThroughWallReach) return false;
        hero.SetPosition(AtDepth(hero.Position(), -extraXOffset)); // nor does a blow or recoil get him further
        return isPushing;
    }
    return true;
}

void LevelEntrance::HelpJump(PlatformerCharacter2D& hero) const {
    const Vec2 way = Position() - hero.Position();
    float& rising = hero.thisRigidbody->velocity.y;
    if (std::abs(way.x) >= kJumpHelpReach.x || way.y >= kJumpHelpReach.y || !hero.jumpInput || rising <= kJumpHelpFrom)
        return;
    for (size_t foot : {1, 2}) {
        const RayHit above = Physics::Ray(hero.groundCheckPoints.at(foot)->Position(), {0, 1}, kJumpHelpSight, kWalls);
        if (above && above.point.y < Position().y) return;
    }
    rising = std::max(rising, kJumpHelpSpeed);
}

// Leaving takes two frames: the first one asks for the rooms that are still missing. Who is close to a friend goes
// along, but not against his will: two who pull both ways would go to and fro.
void LevelEntrance::DecideToLeave(bool someoneStays, bool someoneTurnsBack) {
    World& world = *World::FindInstance();
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = SessionData::FindInstance()->players;
    bool& isAnnounced = world.worldMap->willGoToNextLevel;
    const bool areTogether =
        !someoneTurnsBack && (heroes.at(0)->Position() - heroes.at(1)->Position()).Length() < kTogether;
    if (someoneStays && !areTogether && !isAnnounced) return;
    if (TorvexMultiplayer::IsClient() || loadedLevel) return;
    hasAnnounced_ = !isAnnounced;
    if (std::exchange(isAnnounced, !isAnnounced))
        EnterEntrance();
    else
        world.needToLoadLevels = true;
}

void LevelEntrance::EnterEntrance() {
    World::FindInstance()->LoadNextLevel(*this);
}

void LevelEntrance::PlaceAndEnableEntranceAdd() {
    if (!entranceAdd || entranceAdd->IsActiveSelf()) return;
    const World& world = *World::FindInstance();
    const float outward = world.worldIndex < kEpilogue ? world.currentLevel->entranceAddOffset : 0;
    entranceAdd->SetPosition(entranceAdd->Position() + Vec3(DirectionToVector(direction).x * outward, 0));
    entranceAdd->SetActive(true);
}
COMPONENT(LevelEntrance)
