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
};

// Where no wall is seen, the last distance that was measured still holds.
float DistanceToWall(Vec2 place, Vec2 way, float lastDistance) {
    const RayHit wall = Physics::Ray(place, way, kCorridorSight, kWalls);
    return wall ? wall.distance : lastDistance;
}

// An entrance lies in a short corridor. This walks into the room for as long as both walls stay where they are, and
// returns the middle between them there.
Vec2 MouthOfCorridor(const LevelEntrance& entrance) {
    const Vec2 inward = -LevelEntrance::DirectionToVector(entrance.direction), aside{-inward.y, inward.x};
    Vec2 place{float(Round(entrance.Position().x)), float(Round(entrance.Position().y))};
    Clearance here;
    bool hasCorridorEnded = false;
    for (int step = 0; step < kCorridorSteps; ++step) {
        const Vec2 next = place + inward * kCorridorStep;
        const Clearance there{DistanceToWall(next, aside, here.left), DistanceToWall(next, -aside, here.right)};
        hasCorridorEnded = step > 0 && !there.IsAsWideAs(here);
        if (hasCorridorEnded) break;
        place = next;
        here = there;
    }
    if (!hasCorridorEnded) LogError("Unable to place DoorBlocker");
    return place + aside * ((here.left - here.right) / 2);
}

bool HasEnemies(const Level& room) {
    return std::ranges::any_of(room.enemiesOnLevel, [](const auto& enemy) { return enemy && !enemy->isDead; });
}

// A trap snaps shut while the heroes are about in the room.
bool IsTrapRoom(const Level& room) {
    return room.isSketchTrapLevel || room.hasNPC == NPCType::ChaosPackageMonster;
}

const char* TemplateOfBlockade(const RoomClosing& closing) {
    if (closing.challengeBlockade) return "DoorBlockade_WithColider_";
    const bool isInPencil = closing.sketchBlockade || World::FindInstance()->worldIndex >= kEpilogue;
    return isInPencil ? "ScrivoShieldLine_" : "DoorBlocker_";
}

// Two heroes who come from below are lifted away from the entrance there, as far as the rock leaves room.
float LiftInEpilogue(Vec3 place) {
    const RayHit rock = Physics::Ray(place, {0, 1}, kEpilogueLift + kHeadroom, kWalls);
    return rock ? std::max(rock.distance - kHeadroom, 0.f) : kEpilogueLift;
}
}

void FlashWhite(Vec2 place) {
    if (const Ref<SceneObject> fade = Effects::Show(PrefabReference::GetPrefab("WhiteFade"), place))
        fade->GetComponent<Animator>()->SetTrigger("Show");
}

// The list is emptied first, so that each blockade is opened once.
void BlockadeOwner::OpenBlockades() {
    const std::vector<Ref<BlockadeWall>> opened = std::move(blockadeWalls);
    blockadeWalls.clear();
    for (const Ref<BlockadeWall>& blockade : opened)
        if (blockade) blockade->DestroyBlockade();
    BlockadeWall::OpenRoomIfNoneStands();
}

// Closes the room in the first frame.
void RoomClosing::Update() {
    const World& world = *World::FindInstance();
    if (world.currentLevel == world.storyLevel) return;
    if (!hasBlockedEntrance) {
        hasBlockedEntrance = true;
        // A room that was cleared before the run was stored stays open, and its heroes stay where they stood.
        const Level& room = *world.currentLevel;
        const bool wasCleared =
            epilogueBlockade && world.worldLoadedFromSave && room.restoredEnemies && !HasEnemies(room);
        if (!wasCleared) Close();
    }
    if (epilogueBlockade) OpenWhenClear();
}

// Only what is drawn in pencil catches: a shaman may shut a room whose trap still waits.
bool RoomClosing::CatchesHeroes(const Level& room) const {
    return sketchBlockade && (epilogueBlockade || room.hasNPC == NPCType::MrScrivo || IsTrapRoom(room));
}

// Shuts all openings. A room that catches the heroes also puts them inside, at the opening that is closest to them.
void RoomClosing::Close() {
    const World& world = *World::FindInstance();
    Level& room = *world.currentLevel;
    const bool catches = CatchesHeroes(room);
    levelEntrances = FindAllIn<LevelEntrance>(Scenes::Active());
    closestEntrance = nullptr;
    for (const Ref<LevelEntrance>& entrance : levelEntrances) {
        if (entrance->isDisabled) continue;
        const Ref<SceneObject> blockade = Block(*entrance);
        room.hasBlockedEnterances = !catches; // whoever catches the heroes says when they may go
        if (catches) NoteIfClosest(*entrance, blockade);
    }
    const bool pullsHeroesIn = closestEntrance && world.currentLevel != world.beforeStoryLevel;
    if (pullsHeroesIn) PlacePlayer(*closestEntrance, closestBlockade->Position());
    EnsurePlayersInside();
}

void RoomClosing::NoteIfClosest(LevelEntrance& entrance, const Ref<SceneObject>& blockade) {
    const float distance = (OrFirstHero({})->Position() - entrance.Position()).Length();
    if (closestEntrance && distance > closestDistance) return;
    closestEntrance = entrance;
    closestDistance = distance;
    closestBlockade = blockade;
}

// Puts a blockade into the entrance.
Ref<SceneObject> RoomClosing::Block(LevelEntrance& entrance) {
    const std::string name = TemplateOfBlockade(*this) + NameOf(entrance.direction);
    const Ref<SceneObject> blockade = Instantiate(PrefabReference::GetPrefab(name), entrance.Position());
    const Ref<BlockadeWall> wall = blockade->GetComponent<BlockadeWall>();
    wall->levelEntrance = entrance;
    HandOver(wall);

    const bool isInWall = entrance.direction == Direction::Left || entrance.direction == Direction::Right;
    const bool staysAtEntrance = sketchBlockade && isInWall;
    if (!staysAtEntrance) blockade->SetPosition(MouthOfCorridor(entrance));
    // The wall's collider is off until now, because the rays would meet it.
    if (const Ref<Collider> solid = blockade->GetComponentInChildren<Collider>()) solid->SetEnabled(true);
    return blockade;
}

// Says for whom the blockade stands, and gives it to whoever opens the room again.
void RoomClosing::HandOver(const Ref<BlockadeWall>& wall) {
    // A boss keeps the room shut until his reward is taken, any other enemy until he falls.
    const auto enemy = GetComponent<DamageableObjectEnemy>();
    if (enemy && !enemy->isBoss) wall->fighters = {enemy};
    for (const Ref<BlockadeOwner>& owner : GetComponents<BlockadeOwner>()) {
        const bool opensRoom = owner != this || epilogueBlockade; // only in the epilogue the room opens by itself
        if (opensRoom) owner->TakeBlockade(wall);
    }
}

// Called when the room catches the heroes. A trap leaves those where they are who are well inside.
void RoomClosing::PlacePlayer(const LevelEntrance& entrance, Vec3 blockadePosition) const {
    const bool isTrap = IsTrapRoom(*CurrentRoom());
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const bool staysThere = isTrap && entrance.DepthOf(hero->Position()) > kWellInside;
        if (!staysThere) PutInside(*hero, entrance.direction, blockadePosition);
        BringAlong(*hero);
    }
}

// Puts the hero just inside a blockade on that side of the room.
void RoomClosing::PutInside(PlatformerCharacter2D& hero, Direction side, Vec3 blockadePosition) const {
    Vec3 place = blockadePosition + BlockadeWall::StepInside(side);
    if (side == Direction::Down) {
        hero.jumpCountNow = 1;
        const bool areTwo = SessionData::FindInstance()->IsCoOp();
        if (areTwo) place.x += hero.playerIndex == 0 ? -1 : 1; // side by side
        if (areTwo && epilogueBlockade) place.y += LiftInEpilogue(place);
    }
    PlaceHero(hero, place);
    hero.alignWithGround = side != Direction::Up;
}

void RoomClosing::EnsurePlayersInside() const {
    for (const Ref<LevelEntrance>& entrance : levelEntrances) entrance->KeepHeroesInside();
}

// The room turns back from its dark look when it opens.
void RoomClosing::OpenWhenClear() {
    Level& room = *CurrentRoom();
    const bool isClear = !HasEnemies(room);
    room.hasBlockedEnterances = !isClear;
    if (!isClear) return;
    OpenBlockades();
    AdditionalScrivoBackground::SetAllDark(false);
    FlashWhite(GameMaster::mainCamera->Position());
    SetEnabled(false);
    hasBlockedEntrance = false;
}

// The lesson about the map closes the room, too. It leaves the screen with this component.
void RoomClosing::Destroyed() {
    if (!World::instance || !World::instance->worldMap) return;
    const Ref<SceneObject> screen = World::instance->worldMap->Object().Parent();
    const Ref<SceneObject> lesson = screen ? screen->FindChild("Tutorial") : nullptr;
    if (lesson) lesson->SetActive(false);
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
