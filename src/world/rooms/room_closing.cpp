#include "world/room_closing.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/backdrops.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "hazards/blockade_wall.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"
#include "presentation/camera/camera_controller.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
// Finding the mouth of a corridor, in units.
constexpr float kCorridorStep = 0.1f, kCorridorSight = 110, kSameWidth = 0.01f;
constexpr int kCorridorSteps = 200;

constexpr float kWellInside = 2;   // units behind the entrance
constexpr float kEpilogueLift = 4; // units, for two heroes who come from below, where the rock leaves room for it
constexpr float kHeadroom = 3;     // units above a hero's feet

// How far away the walls on both sides of a place are.
struct Clearance {
    float left = 0, right = 0;

    bool IsAsWideAs(const Clearance& other) const {
        return std::abs(left - other.left) < kSameWidth && std::abs(right - other.right) < kSameWidth;
    }
    float LeftToMiddle() const { return (left - right) / 2; }
};

// Measures how far away the walls are. Where none is seen, the distance that was measured `before` still holds.
Clearance Measure(Vec2 place, Vec2 left, const Clearance& before) {
    const RayHit leftWall = Physics::Ray(place, left, kCorridorSight, kWalls);
    const RayHit rightWall = Physics::Ray(place, -left, kCorridorSight, kWalls);
    return {leftWall ? leftWall.distance : before.left, rightWall ? rightWall.distance : before.right};
}

// An entrance lies in a short corridor, and its blockade stands where that opens into the room. Returns the middle of
// that place. To find it, this goes inward in small steps, until the next one would leave the corridor: there one of
// the walls is nearer or further away.
Vec2 MouthOfCorridor(const LevelEntrance& entrance) {
    const Vec2 inward = -LevelEntrance::DirectionToVector(entrance.direction), left{-inward.y, inward.x};
    const Vec2 start{float(Round(entrance.Position().x)), float(Round(entrance.Position().y))};
    Vec2 place = start + inward * kCorridorStep;
    Clearance here = Measure(place, left, {});
    for (int step = 1; step < kCorridorSteps; ++step) {
        const Vec2 next = place + inward * kCorridorStep;
        const Clearance there = Measure(next, left, here);
        const bool isAtMouth = !there.IsAsWideAs(here);
        if (isAtMouth) return place + left * here.LeftToMiddle();
        place = next;
        here = there;
    }
    LogError("Unable to place DoorBlocker"); // it comes to stand at the last step
    return place + left * here.LeftToMiddle();
}

bool HasEnemies(const Level& room) {
    return std::ranges::any_of(room.enemiesOnLevel, [](const auto& enemy) { return enemy && !enemy->isDead; });
}

std::vector<Ref<LevelEntrance>> FindOpenEntrances() {
    std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(Scenes::Active());
    std::erase_if(entrances, [](const Ref<LevelEntrance>& entrance) { return entrance->isDisabled; }); // a wall
    return entrances;
}

// The room is from a stored run, and had no enemies left in it.
bool WasClearedInStoredRun(const Level& room) {
    return World::FindInstance()->worldLoadedFromSave && room.restoredEnemies && !HasEnemies(room);
}

// A trap snaps shut while the heroes are about in the room.
bool IsTrapRoom(const Level& room) {
    return room.isSketchTrapLevel || room.hasNPC == NPCType::ChaosPackageMonster;
}

// Returns the name of the blockade's template without its end, which says the side of the room.
const char* BlockadeNameWithoutSide(const RoomClosing& closing) {
    if (closing.challengeBlockade) return "DoorBlockade_WithColider_";
    const bool isInPencil = closing.sketchBlockade || World::FindInstance()->worldIndex >= kEpilogue;
    return isInPencil ? "ScrivoShieldLine_" : "DoorBlocker_";
}

// The map's screen has the lesson as a child. While the game ends, the map may be gone already.
void HideLessonAboutMap() {
    const bool hasMap = World::instance && World::instance->worldMap;
    if (!hasMap) return;
    const Ref<SceneObject> screenOfMap = World::instance->worldMap->Object().Parent();
    const Ref<SceneObject> lesson = screenOfMap ? screenOfMap->FindChild("Tutorial") : nullptr;
    if (lesson) lesson->SetActive(false);
}

// Puts the blockade where it closes the entrance. Pencil lines in a wall stand in the entrance itself, and all others
// where its corridor opens into the room.
void PlaceInCorridor(SceneObject& blockade, const LevelEntrance& entrance, bool isInPencil) {
    const bool isInWall = entrance.direction == Direction::Left || entrance.direction == Direction::Right;
    const bool staysAtEntrance = isInPencil && isInWall;
    if (!staysAtEntrance) blockade.SetPosition(MouthOfCorridor(entrance));
}

// Two heroes who come from below are lifted away from the entrance there, as far as the rock leaves room.
float LiftInEpilogue(Vec3 place) {
    const RayHit rock = Physics::Ray(place, {0, 1}, kEpilogueLift + kHeadroom, kWalls);
    return rock ? std::max(rock.distance - kHeadroom, 0.f) : kEpilogueLift;
}

// Returns where a hero is put inside a blockade on that side of the room. Two who come from below stand side by side.
Vec3 PlaceJustInside(const RoomClosing& closing, const PlatformerCharacter2D& hero, Direction side,
                     Vec3 blockadePosition) {
    Vec3 place = blockadePosition + BlockadeWall::StepInside(side);
    const bool areTwoFromBelow = side == Direction::Down && SessionData::FindInstance()->IsCoOp();
    if (!areTwoFromBelow) return place;
    place.x += hero.playerIndex == 0 ? -1 : 1;
    if (closing.epilogueBlockade) place.y += LiftInEpilogue(place);
    return place;
}

// Says whether the heroes may travel by map from now on, and the run be stored. Blockades alone don't forbid that.
void AllowTravelByMap(Level& room, bool isAllowed) {
    room.hasBlockedEnterances = !isAllowed;
}
}

void FlashWhite(Vec2 place) {
    if (const Ref<SceneObject> fade = Effects::Show(PrefabReference::GetPrefab("WhiteFade"), place))
        fade->GetComponent<Animator>()->SetTrigger("Show");
}

// Opens those that still stand. The list is emptied first, so that each one is opened once.
void BlockadeOwner::OpenBlockades() {
    const std::vector<Ref<BlockadeWall>> opened = std::move(blockadeWalls);
    blockadeWalls.clear();
    for (const Ref<BlockadeWall>& blockade : opened)
        if (blockade) blockade->DestroyBlockade();
    BlockadeWall::OpenRoomIfNoneStands();
}

// Closes any room but the story room in the first frame. One of the epilogue also opens once its enemies are dead.
void RoomClosing::Update() {
    const World& world = *World::FindInstance();
    const bool isStoryRoom = world.currentLevel == world.storyLevel;
    if (isStoryRoom) return;
    const bool isFirstFrame = !hasBlockedEntrance;
    hasBlockedEntrance = true; // even if the room stays open: closing it is only tried once
    if (isFirstFrame) {
        // A stored run may go on in a room of the epilogue that has no enemies left. That one stays open.
        const bool staysOpen = epilogueBlockade && WasClearedInStoredRun(*world.currentLevel);
        if (!staysOpen) Close();
    }
    if (epilogueBlockade) OpenWhenClear();
}

// Only what is drawn in pencil catches: a shaman may shut a room whose trap still waits.
bool RoomClosing::CatchesHeroes(const Level& room) const {
    return sketchBlockade && (epilogueBlockade || room.hasNPC == NPCType::MrScrivo || IsTrapRoom(room));
}

// Puts a blockade into each open entrance, with the heroes inside. Most rooms only take in who stands in an opening,
// but some catch the heroes wherever they are.
void RoomClosing::Close() {
    levelEntrances = FindOpenEntrances();
    if (levelEntrances.empty()) return;
    std::vector<Ref<SceneObject>> blockades; // one for each entrance
    for (const Ref<LevelEntrance>& entrance : levelEntrances) blockades.push_back(Block(*entrance));

    Level& room = *CurrentRoom();
    const bool catchesHeroes = CatchesHeroes(room);
    AllowTravelByMap(room, /*isAllowed=*/catchesHeroes); // whoever catches them has his own ways to hold them
    if (catchesHeroes) CatchHeroes(blockades);
    EnsurePlayersInside();
}

// Puts the heroes behind the blockade that is closest to the first of them. Those who come back from the story room
// stand where they stood before.
void RoomClosing::CatchHeroes(const std::vector<Ref<SceneObject>>& blockades) {
    closestEntrance = nullptr;
    for (size_t i = 0; i < blockades.size(); ++i) NoteIfClosest(*levelEntrances[i], blockades[i]);
    const World& world = *World::FindInstance();
    const bool haveComeBack = world.currentLevel == world.beforeStoryLevel;
    if (!haveComeBack) PlacePlayer(*closestEntrance, closestBlockade->Position());
}

// Keeps this entrance and its blockade, unless one that is closer to the first hero is known already.
void RoomClosing::NoteIfClosest(LevelEntrance& entrance, const Ref<SceneObject>& blockade) {
    const Ref<PlatformerCharacter2D> firstHero = OrFirstHero({});
    const float distance = (firstHero->Position() - entrance.Position()).Length();
    const bool isAnotherCloser = closestEntrance && distance > closestDistance;
    if (isAnotherCloser) return;
    closestEntrance = entrance;
    closestDistance = distance;
    closestBlockade = blockade;
}

// Puts a blockade into the entrance, and gives it to those who open it again. Returns it.
Ref<SceneObject> RoomClosing::Block(LevelEntrance& entrance) {
    const std::string name = BlockadeNameWithoutSide(*this) + NameOf(entrance.direction);
    const Ref<SceneObject> blockade = Instantiate(PrefabReference::GetPrefab(name), entrance.Position());
    const Ref<BlockadeWall> wall = blockade->GetComponent<BlockadeWall>();
    wall->levelEntrance = entrance;
    LinkToEnemy(*wall);
    HandToOwners(wall);
    PlaceInCorridor(*blockade, entrance, sketchBlockade);
    // Only now, because the rays that have measured the corridor would have met it.
    if (const Ref<Collider> solid = blockade->GetComponentInChildren<Collider>()) solid->SetEnabled(true);
    return blockade;
}

// If an enemy has closed the room, this links the blockade to him, and it opens by itself when he dies. But a boss
// keeps the room shut until his reward is taken.
void RoomClosing::LinkToEnemy(BlockadeWall& wall) const {
    const Ref<DamageableObjectEnemy> enemy = GetComponent<DamageableObjectEnemy>();
    const bool opensWhenHeFalls = enemy && !enemy->isBoss;
    if (opensWhenHeFalls) wall.fighters = {enemy};
}

// Gives the blockade to those who open the room again. They are on the same object as this component: a boss, a
// challenge or a trap. This component is such an owner, too, but only opens rooms of the epilogue.
void RoomClosing::HandToOwners(const Ref<BlockadeWall>& wall) {
    for (const Ref<BlockadeOwner>& owner : GetComponents<BlockadeOwner>()) {
        const bool isThisComponent = owner == this;
        const bool opensRoom = !isThisComponent || epilogueBlockade;
        if (opensRoom) owner->TakeBlockade(wall);
    }
}

// Puts the heroes inside the room that catches them. A trap leaves those where they are who are well inside.
void RoomClosing::PlacePlayer(const LevelEntrance& entrance, Vec3 blockadePosition) const {
    const bool isTrap = IsTrapRoom(*CurrentRoom());
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const bool staysThere = isTrap && entrance.DepthOf(hero->Position()) > kWellInside;
        if (!staysThere) PutInside(*hero, entrance.direction, blockadePosition);
        BringAlong(*hero); // with whatever follows him
    }
}

// Puts the hero just inside a blockade on that side of the room.
void RoomClosing::PutInside(PlatformerCharacter2D& hero, Direction side, Vec3 blockadePosition) const {
    if (side == Direction::Down) hero.jumpCountNow = 1; // as if he had jumped up there
    PlaceHero(hero, PlaceJustInside(*this, hero, side, blockadePosition));
    hero.alignWithGround = side != Direction::Up; // he stands on the ground in the next picture, unless he drops in
}

void RoomClosing::EnsurePlayersInside() const {
    for (const Ref<LevelEntrance>& entrance : levelEntrances) entrance->KeepHeroesInside();
}

// Called in each frame in a room of the epilogue: it opens once all of its enemies are dead.
void RoomClosing::OpenWhenClear() {
    const bool isClear = !HasEnemies(*CurrentRoom());
    AllowTravelByMap(*CurrentRoom(), isClear);
    if (isClear) OpenRoom();
}

// A flash covers that the room's backdrop is no longer dark.
void RoomClosing::OpenRoom() {
    OpenBlockades();
    AdditionalScrivoBackground::SetAllDark(false);
    FlashWhite(GameMaster::mainCamera->Position());
    SetEnabled(false);
    hasBlockedEntrance = false; // so it closes the room once more if somebody enables it again
}

// A room may be closed until new players have learned to use the map. If shown, that lesson ends with the closing.
void RoomClosing::Destroyed() {
    HideLessonAboutMap();
}
COMPONENT(RoomClosing)

// For an enemy with whom the room goes back to ink.
class OpenRoomBlockadesOnDestroy : public Component, public IOnDestroy {
public:
    void OnDestroyCustom() override {
        CurrentRoom()->isHalfSketchActive = false;
        FlashWhite(Position());
    }
};
COMPONENT(OpenRoomBlockadesOnDestroy)
