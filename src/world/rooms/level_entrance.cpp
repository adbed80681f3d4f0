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
constexpr float kHeldBelowCeiling = 1.5f, kSlowestRise = 10, kFastestFall = 10;
constexpr float kThroughWallReach = 12; // another opening of the same wall is further away
constexpr float kLeavingReach = 15;
constexpr float kArriving = 0.1f, kLooksRound = 1.5f; // seconds in the room
constexpr float kTogether = 1.1f;                     // two heroes so near each other leave as one
constexpr float kPutBack = 2;                         // inside the opening
constexpr float kFloorAbove = 3;                      // units from there
constexpr float kLeastDepthOfEnemy = -1.3f;           // as DepthOf has it: there he can still be seen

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

// An opening is a notch in the outline of the rock. Without its corners the outline goes straight on, as a wall. They
// are only listed here: the room removes those of all openings together, at the end of its set-up.
void ListForRemoval(const std::vector<int>& cornersOfOpening, std::vector<int>& removedCorners) {
    removedCorners.insert(removedCorners.end(), cornersOfOpening.begin(), cornersOfOpening.end());
}

// Closes the notch in the solid rock, and in that which is seen behind the room.
void CloseNotch(const LevelEntrance& opening, Level& room) {
    ListForRemoval(opening.EntranceVerts, room.removedEntranceVerts);
    ListForRemoval(opening.EntranceBackgroundVerts, room.removedEntranceBackgroundVerts);
}

bool DetectsBosses(const Ref<PlatformerCharacter2D>& hero) {
    return ItemValue(hero, Modifier::DetectBoss) > 0;
}

// Makes the mark that warns of a boss behind the opening.
Ref<SceneObject> CreateBossMarker(const LevelEntrance& entrance) {
    const Vec2 outward = LevelEntrance::DirectionToVector(entrance.direction);
    const Vec2 place = Vec2(entrance.Position()) - outward * kMarkerInside;
    const Ref<SceneObject> marker = Instantiate(PrefabReference::GetPrefab("Prefabs/UI/BossMarker_01"), place);
    if (const Ref<SceneObject> arrows = marker->FindChild("Arrows"))
        arrows->SetWorldRotation(LevelEntrance::DirectionToRotation(entrance.direction));
    return marker;
}

// Returns the template of the light that this page has for openings on that side of a room; none if it has none.
Ref<SceneObject> LightOfPage(const LevelEntrance& entrance) {
    const World& world = *World::FindInstance();
    const std::vector<Ref<SceneObject>>& lights =
        world.isSketchbook ? entrance.sketchEntranceLights : entrance.entranceLights;
    const size_t firstOfPage = world.isSketchbook ? 0 : 4 * size_t(world.worldSubIndex); // one for each side
    const size_t index = firstOfPage + Index(entrance.direction);
    return index < lights.size() ? lights[index] : nullptr;
}

// Returns the room to which the opening leads; none if nothing lies behind it.
World::Room FindRoomBehind(const LevelEntrance& entrance, const World& world) {
    const Level& room = *world.currentLevel;
    const int index = room.EntranceAt(entrance.Position());
    const bool isListed = index >= 0;
    return isListed ? world.GetLevelFromGridPosition(room.GetEntranceTargetGridPosition(index)) : nullptr;
}

// The exit of a page is in its right edge.
bool LeadsToNextPage(const LevelEntrance& entrance, const Level& room) {
    constexpr float kRightEdge = 1;
    return entrance.direction == Direction::Right && room.getBorders().x == kRightEdge;
}

// Asks whether a hero who jumps would hit rock before he is at that height.
bool IsRockInWay(const PlatformerCharacter2D& hero, float height) {
    constexpr size_t kLeftFoot = 1, kRightFoot = 2;
    for (size_t foot : {kLeftFoot, kRightFoot}) {
        const RayHit above = Physics::Ray(hero.groundCheckPoints.at(foot)->Position(), {0, 1}, kJumpHelpSight, kWalls);
        if (above && above.point.y < height) return true;
    }
    return false;
}

// The floor in an opening carries only who is above it. Returns the place on top of one that is near, or `place`.
Vec2 OntoFloorAbove(Vec2 place) {
    const RayHit floor = Physics::Ray(place, {0, 1}, kFloorAbove, LayerMask::Of(kOneWayLayer));
    return floor ? Vec2(place.x, floor.collider->Bounds().Max().y) : place;
}
}

// The first step of a room's set-up, during which it is the current room: each opening opens or walls itself up.
void Level::ProcessEntrances() {
    // Those that become wall add their corners to these lists, by which a later step cuts them out of the rock.
    removedEntranceVerts.clear();
    removedEntranceBackgroundVerts.clear();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*loadedScene)) entrance->CheckIfDisabled();
}

// Returns the unit vector that points out of the room on that side.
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

// Called when the room closes: heroes who are out on this side of the room are put back inside.
void LevelEntrance::KeepHeroesInside() const {
    const bool isWall = isDisabled;
    if (isWall) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const bool isOut = DepthOf(hero->Position()) < 0;
        if (!isOut) continue;
        const Vec2 inside = AtDepth(hero->Position(), kPutBack);
        const bool mayFallOut = direction == Direction::Down;
        PlaceHero(*hero, mayFallOut ? OntoFloorAbove(inside) : inside);
    }
}

// Puts back enemies whom a blow has pushed out, where nobody would find them. A boss may have his rails there.
void LevelEntrance::KeepEnemiesInside() const {
    for (const Ref<DamageableObjectEnemy>& enemy : CurrentRoom()->enemiesOnLevel) {
        const bool mayStayOut = !enemy || enemy->isDead || enemy->isBoss;
        if (mayStayOut) continue;
        const Vec3 place = enemy->Position();
        const bool isTooFarOut = IsBehind(place) && DepthOf(place) < kLeastDepthOfEnemy;
        if (isTooFarOut) enemy->SetPosition(Vec3(AtDepth(place, kLeastDepthOfEnemy), place.z));
    }
}

// Called once, while the room is set up: opens this opening or walls it up for good, as the page needs it. Whoever
// tries the room out may have set `testClosed` or `testOpen`, and reads in the log that these are on.
void LevelEntrance::CheckIfDisabled() {
    Level& room = *CurrentRoom();
    if (StaysOpen(room))
        OpenEntrance(room);
    else
        CloseEntrance();
    if (testClosed) Log("Forcing closed ", Name());
    if (testOpen) Log("Forcing open ", Name());
}

// Asks whether this is a way out. The page decides that for each opening that the room's description lists. Whoever
// tries the room out can overrule it.
bool LevelEntrance::StaysOpen(const Level& room) const {
    // Nobody is to miss a story room next door. So the way down is shut there, and gone from the description.
    const bool isBesideStory = room.isBeforeStoryInitialLevelClosedDown;
    if (isBesideStory && direction == Direction::Down) return false;

    const int index = room.EntranceAt(Position());
    const bool isListed = index >= 0;
    if (!isListed && !isBesideStory) {
        LogError("Entrance not found! ", Object().Path(), " of ", room.description.name, " is walled up");
        return false;
    }
    const bool isOpenOnPage = !isListed || !room.IsEntranceClosed(index);
    return !testClosed && (testOpen || isOpenOnPage);
}

// Dresses the opening as an open way. Nobody gets through it yet if the room has a boss, who must be beaten first, or
// if the lesson about the map is given here.
void LevelEntrance::OpenEntrance(Level& room) {
    RemoveDressing(DressingOfWall());
    ShowAll(DressingOfOpenWay(), true);
    const bool isBarredAtFirst = room.HasBoss() || IsLessonAboutMapDue(room);
    // An invisible wall: the rock is drawn with the opening, but solid without it until the room is opened.
    if (isBarredAtFirst) ListForRemoval(EntranceVerts, room.removedColliderVerts);
}

// Walls the opening up. The way to the secret room may be hidden in that wall, and a swarm of bats may hang there.
void LevelEntrance::CloseEntrance() {
    Level& room = *CurrentRoom();
    isDisabled = true; // from now on this is a wall
    CloseNotch(*this, room);
    if (IsPlaceOfSecret(room)) {
        room.CreateSecretEntrance(*this);
        hasSecretEntranceEnabled = true;
    }
    HangBats();
    Object().SetActive(false);
    DressWall(); // after the secret entrance, which it leaves in sight
}

// A room has one secret entrance at most: in its left wall in the page's first column, elsewhere in its right one.
bool LevelEntrance::IsPlaceOfSecret(const Level& room) const {
    const bool isOneMissing = room.hasSecretEntrance && !room.secretEntrance;
    const Direction secretSide = room.gridPosition.x < 1 ? Direction::Left : Direction::Right;
    return isSecretPossible && isOneMissing && direction == secretSide;
}

// In the jungle, a swarm of bats may hang where an opening in the ceiling was.
void LevelEntrance::HangBats() const {
    const bool isInJungleCeiling = direction == Direction::Up && World::FindInstance()->worldIndex == kJungle;
    const Ref<SceneObject> swarm = isInJungleCeiling ? GetBatSwarmPrefab() : nullptr;
    if (swarm) Instantiate(swarm, Vec3(Position(), kBatsDepth));
}

// Shows what was drawn for the wall in place of the opening. If the way to the secret room is here, only those pieces
// are shown that have "Entrance_" or "entrance_" in their names: the others would hide it.
void LevelEntrance::DressWall() {
    RemoveDressing(DressingOfOpenWay());
    for (const Ref<SceneObject>& piece : DressingOfWall()) {
        if (!piece) continue;
        const bool wouldHideSecret = hasSecretEntranceEnabled && !NameHas(piece->name, "ntrance_");
        piece->SetActive(!wouldHideSecret);
    }
}

// Rolls for a swarm of bats, and returns its template; none when no bats come. In the dark they come more often.
Ref<SceneObject> LevelEntrance::GetBatSwarmPrefab() {
    const bool isDark = CurrentRoom()->isDarkLevel;
    const int roll = Random(0, 100);
    for (const auto& swarm : kSwarms) { // each has the rolls from the limit of the one before up to its own
        const int limit = isDark ? swarm.inDark : swarm.inLight;
        if (roll < limit) return PrefabReference::GetPrefab(swarm.name);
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

// Called before the first frame in which the heroes see this opening. Dresses it to suit the room that lies behind it.
void LevelEntrance::Start() {
    const World& world = *World::FindInstance();
    const Level& room = *world.currentLevel;
    const bool isBossPage = world.worldSubIndex >= kMainBossPage;
    if (!isBossPage) CreateLights(room);

    const World::Room behind = FindRoomBehind(*this, world);
    behind_ = behind; // where MarkBoss looks for a boss in each frame
    const bool leadsIntoDarkness = behind && behind->isDarkLevel && !room.isDarkLevel;
    if (leadsIntoDarkness) WarnOfDarkness();
    if (loadingObject) loadingObject->SetLocalPosition(kLoadingPlaces[Index(direction)]); // it is still hidden
}

// Puts light into the opening, and more into the one through which the heroes leave the page.
void LevelEntrance::CreateLights(const Level& room) {
    World::FindInstance()->CheckIsSketchbook(); // else LightOfPage might still choose a light for the former room
    if (const Ref<SceneObject> original = LightOfPage(*this)) {
        const Ref<SceneObject> light = Instantiate(original, Position(), original->LocalRotation(), Object());
        light->VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) { Level::ReplaceSpritesDefault(picture); });
    }
    if (LeadsToNextPage(*this, room)) LightWayToNextPage();
}

void LevelEntrance::LightWayToNextPage() const {
    const bool isSecondPage = World::FindInstance()->worldSubIndex == 1;
    const char* light = isSecondPage ? "LevelEntrance_Light_NextPage_02" : "LevelEntrance_Light_NextPage_01";
    Instantiate(PrefabReference::GetPrefab(light), Position());
}

// Lets darkness creep in from the room behind.
void LevelEntrance::WarnOfDarkness() const {
    const Ref<SceneObject> shade =
        CommonTools::FindInHierarchy(Object(), "DarkRoom_EntranceAdd", /*containsName=*/true);
    if (!shade) return;
    shade->SetPosition(Vec3(shade->Position(), kDarknessDepth));
    shade->SetWorldRotation(DirectionToRotation(direction));
    shade->SetActive(true);
    if (const Ref<TerrainPath> rock = shade->GetComponentInChildren<TerrainPath>()) ColorRockBehind(*rock);
}

// Marks that a boss is in the room behind, while a hero has the item for that, and until the boss is gone.
void LevelEntrance::MarkBoss() {
    const World::Room behind = behind_.lock();
    const bool hasBoss = behind && behind->HasBoss();
    const bool isShown = hasBoss && std::ranges::any_of(SessionData::FindInstance()->alivePlayers, DetectsBosses);
    if (isShown && !bossMarker_) bossMarker_ = CreateBossMarker(*this);
    SetShown(bossMarker_, isShown);
}

// Watches the opening in each frame that the heroes spend in the room.
void LevelEntrance::Update() {
    const bool hasAwaitedRoomArrived = IsWaitingForRoom() && loadedLevel->loadedScene;
    if (hasAwaitedRoomArrived) StopWaiting();
    if (hasAwaitedRoomArrived && TorvexMultiplayer::IsClient()) {
        EnterEntrance(); // the host is in that room already, and his friend follows
        return;
    }
    if (TorvexMultiplayer::IsHost()) KeepEnemiesInside(); // a client's enemies go where the host's are
    MarkBoss();
    WatchHeroes();
    const bool wasUsed = numWasUsed > 0;
    if (wasUsed) PlaceAndEnableEntranceAdd(); // its mark in the panel's border
}

// Holds heroes who push out of the room, and lets them go once all of them want to.
void LevelEntrance::WatchHeroes() {
    const Wishes wishes = HoldHeroes();
    if (direction == Direction::Up) HelpJumps();
    if (wishes.someoneLeaves)
        LeaveTogether(wishes);
    else if (hasAnnounced_)
        TakeBackAnnouncement(); // they have changed their minds
}

// Holds whoever goes through the opening until his friend comes, too. Returns what all heroes want in this frame.
LevelEntrance::Wishes LevelEntrance::HoldHeroes() {
    Wishes wishes;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        if (hero->isDead) continue;
        const bool isHeld = HasGoneThrough(*hero);
        if (isHeld) HoldBack(*hero);
        const bool wantsToLeaveLevelFromThisEntrance = isHeld && IsPushingOut(*hero);
        NoteOldPush(*hero, wantsToLeaveLevelFromThisEntrance); // first, because NoteLeaving asks for it
        if (wantsToLeaveLevelFromThisEntrance)
            NoteLeaving(*hero, wishes);
        else
            NoteStaying(*hero, wishes);
    }
    return wishes;
}

// Notes that a hero pushes out of the room. With an old push, from before he came, he only waits: he may not mean it.
void LevelEntrance::NoteLeaving(PlatformerCharacter2D& hero, Wishes& wishes) const {
    hero.wantsToLeaveLevel = true;     // for those who ask him in this frame
    hero.comboSystem->ExtendedTimer(); // his combo doesn't run out while he waits
    const bool isOldPush = isOldPush_[size_t(hero.playerIndex)];
    if (!isOldPush) wishes.someoneLeaves = true;
}

// After a journey by map a hero may still hold a key from before, which now happens to point out of the room. Such an
// old push mustn't take him away. This notes it when he arrives, until he lets go or has had time to look round.
void LevelEntrance::NoteOldPush(const PlatformerCharacter2D& hero, bool isPushing) {
    const float timeHere = World::FindInstance()->levelTimer;
    bool& isOldPush = isOldPush_[size_t(hero.playerIndex)];
    if (!isPushing || timeHere >= kLooksRound)
        isOldPush = false;
    else if (timeHere < kArriving)
        isOldPush = true;
}

// Notes what a hero wants who doesn't push out of the room. One who only stands in the opening has nothing against
// leaving, and goes along with his friend.
void LevelEntrance::NoteStaying(const PlatformerCharacter2D& hero, Wishes& wishes) const {
    if (hero.IsSilent()) return;                      // nobody waits for a friend whose line is broken
    const float out = DirectionToVector(direction).x; // 0 in a ceiling or a floor, where nobody can turn back
    const bool turnsBack = hero.movementInput * out < 0;
    const bool isInOpening = IsBehind(hero.Position());
    if (turnsBack)
        wishes.someoneTurnsBack = true;
    else if (!isInOpening)
        wishes.someoneStays = true;
}

// Asks whether the hero has come so far through the opening that he has to wait there.
bool LevelEntrance::HasGoneThrough(const PlatformerCharacter2D& hero) const {
    const float below = Position().y - hero.Position().y, rising = hero.thisRigidbody->velocity.y;
    // Through a ceiling he jumps, and drops back into the room when he lets go of the key.
    if (direction == Direction::Up) return rising > 0 && hero.jumpInput && below <= kHeldBelowCeiling;
    // Through a floor he falls.
    if (direction == Direction::Down) return rising < 0 && below >= 0;
    // Through a wall he walks. Another opening of the same wall is further away.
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
    const bool isRunningOut = hero.movementInput * out > 0;
    const bool isDashingOut = hero.isDashing && float(hero.dashDirection) * out > 0;
    return isRunningOut || isDashingOut;
}

// Called in each frame in which a hero waits in the opening for his friend. Puts him back to where he waits: he hangs
// in a ceiling, stands in a wall, and can jump out of a floor again.
void LevelEntrance::HoldBack(PlatformerCharacter2D& hero) const {
    float& rising = hero.thisRigidbody->velocity.y;
    if (direction == Direction::Up) {
        hero.SetPosition(AtDepth(hero.Position(), kHeldBelowCeiling));
        rising = std::max(rising, kSlowestRise);
        hero.isStomping = false;
        hero.userControl->enteringLevelBlockStomp = true; // nor does he begin to stomp before he is on the ground
    } else if (direction == Direction::Down) {
        hero.SetPosition(AtDepth(hero.Position(), 0));
        rising = std::max(rising, -kFastestFall);
        hero.jumpCountNow = 0; // as if he stood there: he may only have fallen in
    } else {
        hero.SetPosition(AtDepth(hero.Position(), -extraXOffset)); // nor does a blow or recoil get him further
    }
}

// Helps those who jump at this opening, which is in the ceiling.
void LevelEntrance::HelpJumps() const {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        if (!hero->isDead) HelpJump(*hero);
}

// Speeds up a jump at an opening in the ceiling that would end just below it.
void LevelEntrance::HelpJump(PlatformerCharacter2D& hero) const {
    const Vec2 toOpening = Position() - hero.Position();
    const bool isWithinReach = std::abs(toOpening.x) < kJumpHelpReach.x && toOpening.y < kJumpHelpReach.y;
    float& rising = hero.thisRigidbody->velocity.y;
    const bool isJumping = hero.jumpInput && rising > kJumpHelpFrom;
    if (!isWithinReach || !isJumping || IsRockInWay(hero, Position().y)) return;
    rising = std::max(rising, kJumpHelpSpeed);
}

// Called while somebody leaves the room. Asks whether everybody does. Whoever stands close to his friend goes along,
// but not against his will: two who pull both ways would go to and fro.
bool LevelEntrance::DoAllGo(const Wishes& wishes) {
    if (wishes.someoneTurnsBack) return false;
    if (!wishes.someoneStays) return true;
    // One leaves and one stays, so there are two heroes.
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = SessionData::FindInstance()->players;
    return (heroes.at(0)->Position() - heroes.at(1)->Position()).Length() < kTogether;
}

// Called in each frame in which somebody wants to leave. That takes two frames: once all agree, the first one announces
// it, so that the rooms that are still missing are asked for. In the next one the heroes go.
void LevelEntrance::LeaveTogether(const Wishes& wishes) {
    const bool isDecidedByHost = TorvexMultiplayer::IsClient();
    if (isDecidedByHost || IsWaitingForRoom()) return;
    const bool wasAnnounced = World::FindInstance()->worldMap->willGoToNextLevel; // in the last frame
    if (wasAnnounced) {
        TakeBackAnnouncement();
        EnterEntrance();
    } else if (DoAllGo(wishes)) {
        AnnounceLeaving();
    }
}

void LevelEntrance::AnnounceLeaving() {
    World& world = *World::FindInstance();
    world.worldMap->willGoToNextLevel = true; // LeaveTogether finds it in the next frame
    world.needToLoadLevels = true;            // so the world loads the rooms that are still missing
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

// Shows this opening's mark in the panel's border, which says that the opening has been used. Once shown, it stays.
void LevelEntrance::PlaceAndEnableEntranceAdd() {
    const Ref<SceneObject> mark = entranceAdd;
    const bool isHidden = mark && !mark->IsActiveSelf();
    if (!isHidden) return;
    // The border may have been moved outward since the mark was put into it, except in the epilogue.
    const float outward = IsInEpilogue() ? 0 : CurrentRoom()->entranceAddOffset;
    mark->SetPosition(mark->Position() + Vec3(DirectionToVector(direction).x * outward, 0));
    mark->SetActive(true);
}
COMPONENT(LevelEntrance)
