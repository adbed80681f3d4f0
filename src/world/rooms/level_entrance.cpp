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
#include "world/variants/choose_variant.h"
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

// Swarms of bats. A roll of 0 to 99 brings the first one whose number is higher.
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

// The lesson about the map is given where a page begins. The epilogue has none.
bool IsLessonAboutMapDue(const Level& room) {
    const World& world = *World::FindInstance();
    const bool isNext = GameData::FindInstance()->currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map);
    const bool isGivenHere = &room == world.initialLvl.get() && !room.isEditorStartingLevel;
    return isNext && isGivenHere && world.worldIndex != kEpilogue;
}

// After a journey by map a key that is still held may point out of the room again.
bool IsStillOldPush(bool wasOldPush) {
    const float timeHere = World::FindInstance()->levelTimer;
    const bool hasJustArrived = timeHere < kArriving;
    return hasJustArrived || (wasOldPush && timeHere < kLooksRound);
}

// An opening is a notch in the outline of the rock. Without its corners the outline goes straight on, as a wall.
void TakeOut(const std::vector<int>& cornersOfOpening, std::vector<int>& removedCorners) {
    removedCorners.insert(removedCorners.end(), cornersOfOpening.begin(), cornersOfOpening.end());
}

bool DetectsBosses(const Ref<PlatformerCharacter2D>& hero) {
    return ItemValue(hero, Modifier::DetectBoss) > 0;
}
}

// Decides which openings are wall. They note here which corners of the rock go with them.
void Level::ProcessEntrances() {
    removedEntranceVerts.clear();
    removedEntranceBackgroundVerts.clear();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*loadedScene)) entrance->CheckIfDisabled();
}

// Points out of the room.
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

// Counts from the opening inward. Behind the opening it is below 0.
float LevelEntrance::DepthOf(Vec2 point) const {
    return (Vec2(Position()) - point).Dot(DirectionToVector(direction));
}

// A point that is further away lies behind another opening of the same wall.
bool LevelEntrance::IsBehind(Vec2 point) const {
    return DepthOf(point) < 0 && (point - Vec2(Position())).Length() < kThroughWallReach;
}

// Moves a place straight inward or outward, until it is so far inside the room.
Vec2 LevelEntrance::AtDepth(Vec2 place, float depth) const {
    return place + DirectionToVector(direction) * (DepthOf(place) - depth);
}

// Called when the room closes: whoever is behind the opening comes back in.
void LevelEntrance::KeepHeroesInside() const {
    if (isDisabled) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const bool isInside = DepthOf(hero->Position()) >= 0;
        if (isInside) continue;
        Vec2 place = AtDepth(hero->Position(), kPutBack);
        if (direction == Direction::Down) { // the floor there carries only who is above it
            const RayHit floor = Physics::Ray(place, {0, 1}, kFloorAbove, LayerMask::Of(kOneWayLayer));
            if (floor) place.y = floor.collider->Bounds().Max().y;
        }
        PlaceHero(*hero, place);
    }
}

// A blow may push them out, where nobody would find them. A boss may have his rails there.
void LevelEntrance::KeepEnemiesInside() const {
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel) {
        if (!enemy || enemy->isDead || enemy->isBoss) continue;
        const Vec3 place = enemy->Position();
        const bool isOut = IsBehind(place) && DepthOf(place) < -kEnemiesStand;
        if (isOut) enemy->SetPosition(Vec3(AtDepth(place, -kEnemiesStand), place.z));
    }
}

// Called while the room is set up: the opening stays open, or is walled up.
void LevelEntrance::CheckIfDisabled() {
    Level& room = *CurrentRoom();
    if (StaysOpen(room))
        Open(room);
    else
        CloseEntrance();
    if (testClosed) Log("Forcing closed ", Name());
    if (testOpen) Log("Forcing open ", Name());
}

// Only the openings that the page needs stay open. Whoever tries the room out can open or close the others, too.
bool LevelEntrance::StaysOpen(const Level& room) const {
    const int index = room.EntranceAt(Position());
    const bool isUnknown = index < 0 && !room.isBeforeStoryInitialLevelClosedDown;
    if (isUnknown) {
        LogError("Entrance not found! ", Object().Path(), " of ", room.description.name, " is walled up");
        return false;
    }
    const bool isShutForStory = room.isBeforeStoryInitialLevelClosedDown && direction == Direction::Down;
    if (isShutForStory || testClosed) return false;
    return testOpen || !room.IsEntranceClosed(index);
}

// Shows what was drawn for the open way in place of the wall.
void LevelEntrance::Open(Level& room) {
    RemoveDressing(DisableIfActive);
    ShowAll(DisableIfInactive, true);
    // Nobody gets through before the room's boss is dead, or before the lesson about the map has been learned.
    const bool isBarredAtFirst = room.HasBoss() || IsLessonAboutMapDue(room);
    if (isBarredAtFirst) TakeOut(EntranceVerts, room.removedColliderVerts);
}

// Walls the opening up. A secret entrance or a swarm of bats may take its place.
void LevelEntrance::CloseEntrance() {
    Level& room = *CurrentRoom();
    isDisabled = true;
    TakeOut(EntranceVerts, room.removedEntranceVerts);
    TakeOut(EntranceBackgroundVerts, room.removedEntranceBackgroundVerts);
    if (IsPlaceOfSecret(room)) {
        room.CreateSecretEntrance(*this);
        hasSecretEntranceEnabled = true;
    }
    SendBats();
    Object().SetActive(false);
    DressWall();
}

// A room has one secret entrance at most: in its left wall in the page's first column, elsewhere in its right one.
bool LevelEntrance::IsPlaceOfSecret(const Level& room) const {
    const bool isOneMissing = room.hasSecretEntrance && !room.secretEntrance;
    const Direction secretSide = room.gridPosition.x < 1 ? Direction::Left : Direction::Right;
    return isSecretPossible && isOneMissing && direction == secretSide;
}

// In the jungle, a swarm of bats may hang where an opening in the ceiling was.
void LevelEntrance::SendBats() const {
    const bool isInJungleCeiling = direction == Direction::Up && World::FindInstance()->worldIndex == kJungle;
    const Ref<SceneObject> swarm = isInJungleCeiling ? GetBatSwarmPrefab() : nullptr;
    if (swarm) Instantiate(swarm, Vec3(Position(), kBatsDepth));
}

// Shows what was drawn for the wall in place of the opening, except for what would hide a secret entrance.
void LevelEntrance::DressWall() {
    constexpr std::string_view kLeavesSecretInSight = "ntrance_"; // "Entrance_" or "entrance_" in a piece's name
    RemoveDressing(DisableIfInactive);
    for (const Ref<SceneObject>& piece : DisableIfActive) {
        if (!piece) continue;
        const bool wouldHideSecret = hasSecretEntranceEnabled && !NameHas(piece->name, kLeavesSecretInSight);
        piece->SetActive(!wouldHideSecret);
    }
}

// Returns none when no bats come. In the dark there are more.
Ref<SceneObject> LevelEntrance::GetBatSwarmPrefab() {
    const bool isDark = CurrentRoom()->isDarkLevel;
    const int roll = Random(0, 100);
    for (const auto& swarm : kSwarms) {
        const int chance = isDark ? swarm.inDark : swarm.inLight;
        if (roll < chance) return PrefabReference::GetPrefab(swarm.name);
    }
    return nullptr;
}

void LevelEntrance::Enabled() {
    StopWaiting();
}

// The heroes no longer wait here for the room behind to be loaded.
void LevelEntrance::StopWaiting() {
    if (loadingObject) loadingObject->SetActive(false);
    loadedLevel = nullptr;
}

// Dresses the opening for the room that lies behind it.
void LevelEntrance::Start() {
    const World& world = *World::FindInstance();
    const Level& room = *world.currentLevel;
    if (world.worldSubIndex < kMainBossPage) CreateLights(room);
    const int index = room.EntranceAt(Position());
    if (index >= 0) behind_ = world.GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(index));
    const World::Room behind = behind_.lock();
    const bool leadsIntoDarkness = behind && behind->isDarkLevel && !room.isDarkLevel;
    if (leadsIntoDarkness) WarnOfDarkness();
    if (loadingObject) loadingObject->SetLocalPosition(kLoadingPlaces[Index(direction)]);
}

// Puts light into the opening. Each page has its own.
void LevelEntrance::CreateLights(const Level& room) {
    World& world = *World::FindInstance();
    world.CheckIsSketchbook();
    const std::vector<Ref<SceneObject>>& lights = world.isSketchbook ? sketchEntranceLights : entranceLights;
    const size_t firstOfPage = world.isSketchbook ? 0 : 4 * size_t(world.worldSubIndex);
    const size_t chosen = firstOfPage + Index(direction);
    if (chosen < lights.size()) {
        const Ref<SceneObject>& original = lights[chosen];
        const Ref<SceneObject> light = Instantiate(original, Position(), original->LocalRotation(), Object());
        light->VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
    }
    const bool leadsToNextPage = direction == Direction::Right && room.getBorders().x == 1;
    if (leadsToNextPage) LightWayToNextPage();
}

void LevelEntrance::LightWayToNextPage() const {
    const bool isSecondPage = World::FindInstance()->worldSubIndex == 1;
    const char* light = isSecondPage ? "LevelEntrance_Light_NextPage_02" : "LevelEntrance_Light_NextPage_01";
    Instantiate(PrefabReference::GetPrefab(light), Position());
}

// Darkness creeps in from the room behind.
void LevelEntrance::WarnOfDarkness() const {
    constexpr bool kPartOfName = true;
    const Ref<SceneObject> shade = CommonTools::FindInHierarchy(Object(), "DarkRoom_EntranceAdd", kPartOfName);
    if (!shade) return;
    shade->SetPosition(Vec3(shade->Position(), kDarknessDepth));
    shade->SetWorldRotation(DirectionToRotation(direction));
    shade->SetActive(true);
    if (const Ref<TerrainPath> rock = shade->GetComponentInChildren<TerrainPath>()) ColorRockBehind(*rock);
}

// Whoever takes the item beside the boss's room sees the mark at once, and it goes with the boss.
void LevelEntrance::MarkBoss() {
    const World::Room behind = behind_.lock();
    const bool isShown =
        behind && behind->HasBoss() && std::ranges::any_of(SessionData::FindInstance()->alivePlayers, DetectsBosses);
    if (isShown && !bossMarker_) {
        const Vec2 place = Vec2(Position()) - DirectionToVector(direction) * kMarkerInside;
        bossMarker_ = Instantiate(PrefabReference::GetPrefab("Prefabs/UI/BossMarker_01"), place);
        if (const Ref<SceneObject> arrows = bossMarker_->FindChild("Arrows"))
            arrows->SetWorldRotation(DirectionToRotation(direction));
    }
    SetShown(bossMarker_, isShown);
}

// Watches the opening while the heroes are in the room. They go through once all of them want to.
void LevelEntrance::Update() {
    const bool hasRoomArrived = loadedLevel && loadedLevel->loadedScene;
    if (hasRoomArrived) StopWaiting();
    const bool followsHost = hasRoomArrived && TorvexMultiplayer::IsClient(); // who has gone ahead into that room
    if (followsHost) return EnterEntrance();

    if (TorvexMultiplayer::IsHost()) KeepEnemiesInside();
    MarkBoss();
    const Wishes wishes = HoldHeroes();
    if (wishes.someoneLeaves)
        LeaveTogether(wishes);
    else if (hasAnnounced_)
        TakeBackAnnouncement();
    if (numWasUsed > 0) PlaceAndEnableEntranceAdd();
}

// Whoever goes through the opening is held there until his friend comes, too. Returns what the heroes want.
LevelEntrance::Wishes LevelEntrance::HoldHeroes() {
    Wishes wishes;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->isDead) continue;
        const bool isHeld = HasGoneThrough(*hero);
        if (isHeld) HoldBack(*hero);
        const bool wantsToLeave = isHeld && IsPushingOut(*hero);
        if (wantsToLeave) {
            hero->wantsToLeaveLevel = true;
            hero->comboSystem->ExtendedTimer(); // his combo waits with him
            NoteLeaving(*hero, wishes);
        } else {
            isOldPush_[size_t(hero->playerIndex)] = false;
            NoteStaying(*hero, wishes);
        }
        if (direction == Direction::Up) HelpJump(*hero);
    }
    return wishes;
}

// A hero who has been pushing since he arrived only waits. He doesn't want to go straight back.
void LevelEntrance::NoteLeaving(const PlatformerCharacter2D& hero, Wishes& wishes) {
    bool& isOldPush = isOldPush_[size_t(hero.playerIndex)];
    isOldPush = IsStillOldPush(isOldPush);
    if (!isOldPush) wishes.someoneLeaves = true;
}

// Whoever only stands in the opening goes along with the one who leaves.
void LevelEntrance::NoteStaying(const PlatformerCharacter2D& hero, Wishes& wishes) const {
    if (hero.IsSilent()) return; // nobody waits for a friend whose line is broken
    const bool turnsBack = hero.movementInput * DirectionToVector(direction).x < 0;
    if (turnsBack)
        wishes.someoneTurnsBack = true;
    else if (!IsBehind(hero.Position()))
        wishes.someoneStays = true;
}

// Returns whether the hero has come so far through the opening that he has to wait there.
bool LevelEntrance::HasGoneThrough(const PlatformerCharacter2D& hero) const {
    const float depth = DepthOf(hero.Position()), rising = hero.thisRigidbody->velocity.y;
    if (direction == Direction::Up) return depth <= kHeldBelowCeiling && rising > 0 && hero.jumpInput;
    if (direction == Direction::Down) return depth <= 0 && rising < 0;
    const float out = DirectionToVector(direction).x;
    const bool isBehindWall = hero.Position().x * out >= Position().x * out + extraXOffset;
    return isBehindWall && (hero.Position() - Position()).Length() < kThroughWallReach;
}

// Asks whether a hero who is held in the opening wants to leave. Out of a wall he has to run or dash. Whoever rises
// through a ceiling or falls through a floor wants to anyway.
bool LevelEntrance::IsPushingOut(const PlatformerCharacter2D& hero) const {
    const bool isNear = (hero.Position() - Position()).Length() < kLeavingReach;
    const bool isTimeStopped = Time::Scale() == 0;
    if (!isNear || isTimeStopped) return false;
    if (direction == Direction::Up || direction == Direction::Down) return true;
    const float out = DirectionToVector(direction).x;
    const bool isDashingOut = hero.isDashing && float(hero.dashDirection) * out > 0;
    return hero.movementInput * out > 0 || isDashingOut;
}

// Puts the hero back to where he waits for his friend.
void LevelEntrance::HoldBack(PlatformerCharacter2D& hero) const {
    float& rising = hero.thisRigidbody->velocity.y;
    if (direction == Direction::Up) {
        hero.SetPosition(AtDepth(hero.Position(), kHeldBelowCeiling));
        rising = std::max(rising, kHeldRising);
        hero.userControl->enteringLevelBlockStomp = true;
        hero.isStomping = false;
    } else if (direction == Direction::Down) {
        hero.SetPosition(AtDepth(hero.Position(), 0));
        // The hero rises as if he stood there: whoever only fell in can jump out again, however long the other one
        // stays away.
        rising = std::max(rising, -kHeldRising);
        hero.jumpCountNow = 0;
    } else {
        hero.SetPosition(AtDepth(hero.Position(), -extraXOffset)); // nor does a blow or recoil get him further
    }
}

// Speeds up a jump at an opening in the ceiling that would end just below it.
void LevelEntrance::HelpJump(PlatformerCharacter2D& hero) const {
    const Vec2 way = Position() - hero.Position();
    const bool isNear = std::abs(way.x) < kJumpHelpReach.x && way.y < kJumpHelpReach.y;
    float& rising = hero.thisRigidbody->velocity.y;
    const bool isJumping = hero.jumpInput && rising > kJumpHelpFrom;
    if (!isNear || !isJumping) return;
    for (size_t foot : {1, 2}) {
        const RayHit above = Physics::Ray(hero.groundCheckPoints.at(foot)->Position(), {0, 1}, kJumpHelpSight, kWalls);
        const bool isRockInWay = above && above.point.y < Position().y;
        if (isRockInWay) return;
    }
    rising = std::max(rising, kJumpHelpSpeed);
}

// Whoever stands close to his friend goes along, but not against his will: two who pull both ways would go to and fro.
bool LevelEntrance::DoAllGo(const Wishes& wishes) {
    if (wishes.someoneTurnsBack) return false;
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = SessionData::FindInstance()->players;
    const bool areTogether = (heroes.at(0)->Position() - heroes.at(1)->Position()).Length() < kTogether;
    return areTogether || !wishes.someoneStays;
}

// Called in each frame in which somebody wants to leave. That takes two frames: the first one announces it, so that the
// rooms that are still missing are asked for, and in the next one the heroes go.
void LevelEntrance::LeaveTogether(const Wishes& wishes) {
    const bool isWaitingForRoom = bool(loadedLevel);
    if (TorvexMultiplayer::IsClient() || isWaitingForRoom) return;
    const bool isAnnounced = World::FindInstance()->worldMap->willGoToNextLevel;
    if (isAnnounced) {
        TakeBackAnnouncement();
        EnterEntrance();
    } else if (DoAllGo(wishes)) {
        AnnounceLeaving();
    }
}

void LevelEntrance::AnnounceLeaving() {
    World& world = *World::FindInstance();
    world.worldMap->willGoToNextLevel = true;
    world.needToLoadLevels = true;
    hasAnnounced_ = true;
}

void LevelEntrance::TakeBackAnnouncement() {
    World::FindInstance()->worldMap->willGoToNextLevel = false;
    hasAnnounced_ = false;
}

// The heroes go through, or wait here until the room behind is loaded.
void LevelEntrance::EnterEntrance() {
    World::FindInstance()->LoadNextLevel(*this);
}

// An opening that has been used is marked in the panel's border from then on.
void LevelEntrance::PlaceAndEnableEntranceAdd() {
    const bool hasHiddenMark = entranceAdd && !entranceAdd->IsActiveSelf();
    if (!hasHiddenMark) return;
    // The border may have been moved outward after the mark was put into it.
    const World& world = *World::FindInstance();
    const float outward = world.worldIndex < kEpilogue ? world.currentLevel->entranceAddOffset : 0;
    entranceAdd->SetPosition(entranceAdd->Position() + Vec3(DirectionToVector(direction).x * outward, 0));
    entranceAdd->SetActive(true);
}
COMPONENT(LevelEntrance)
