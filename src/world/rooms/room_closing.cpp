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

// Walks into the room for as long as both walls stay where they are, and returns the middle between them there.
Vec2 MouthOfCorridor(const LevelEntrance& entrance) {
    const Vec2 inward = -LevelEntrance::DirectionToVector(entrance.direction), aside{-inward.y, inward.x};
    Vec2 place{float(Round(entrance.Position().x)), float(Round(entrance.Position().y))};
    float left = 0, right = 0;
    for (int step = 0; step < kCorridorSteps; ++step) {
        const Vec2 next = place + inward * kCorridorStep;
        const auto measure = [next](Vec2 way, float before) {
            const RayHit wall = Physics::Ray(next, way, kCorridorSight, kWalls);
            return wall ? wall.distance : before;
        };
        const float nextLeft = measure(aside, left), nextRight = measure(-aside, right);
        if (step > 0 && (std::abs(nextLeft - left) >= kSameWidth || std::abs(nextRight - right) >= kSameWidth))
            return place + aside * ((left - right) / 2);
        place = next, left = nextLeft, right = nextRight;
    }
    LogError("Unable to place DoorBlocker");
    return place + aside * ((left - right) / 2);
}

bool HasEnemies(const Level& room) {
    return std::ranges::any_of(room.enemiesOnLevel, [](const auto& enemy) { return enemy && !enemy->isDead; });
}

// A trap snaps shut while the heroes are about in the room.
bool IsTrapRoom(const Level& room) {
    return room.isSketchTrapLevel || room.hasNPC == NPCType::ChaosPackageMonster;
}
}

void FlashWhite(Vec2 place) {
    if (const Ref<SceneObject> fade = Effects::Show(PrefabReference::GetPrefab("WhiteFade"), place))
        fade->GetComponent<Animator>()->SetTrigger("Show");
}

void BlockadeOwner::OpenBlockades() {
    for (const Ref<BlockadeWall>& blockade : std::exchange(blockadeWalls, {}))
        if (blockade) blockade->DestroyBlockade();
    BlockadeWall::CheckRoom();
}

void RoomClosing::Update() {
    const World& world = *World::FindInstance();
    if (world.currentLevel == world.storyLevel) return;
    // A room that was cleared before the run was stored stays open, and its heroes stay where they stood.
    const Level& room = *world.currentLevel;
    const bool wasCleared = epilogueBlockade && world.worldLoadedFromSave && room.restoredEnemies && !HasEnemies(room);
    if (!std::exchange(hasBlockedEntrance, true) && !wasCleared) Close();
    if (epilogueBlockade) OpenWhenClear();
}

void RoomClosing::Close() {
    const World& world = *World::FindInstance();
    Level& room = *world.currentLevel;
    // Only what is drawn in pencil catches: a shaman may shut a room whose trap still waits.
    const bool catches = sketchBlockade && (epilogueBlockade || room.hasNPC == NPCType::MrScrivo || IsTrapRoom(room));
    levelEntrances = FindAllIn<LevelEntrance>(Scenes::Active());
    closestEntrance = nullptr;
    for (const Ref<LevelEntrance>& entrance : levelEntrances) {
        if (entrance->isDisabled) continue;
        const Ref<SceneObject> blockade = Block(*entrance);
        room.hasBlockedEnterances = !catches; // whoever catches the heroes says when they may go
        const float distance = (OrFirstHero({})->Position() - entrance->Position()).Length();
        if (!catches || (closestEntrance && distance > closestDistance)) continue;
        closestEntrance = entrance;
        closestDistance = distance;
        closestBlockade = blockade;
    }
    if (closestEntrance && world.currentLevel != world.beforeStoryLevel)
        PlacePlayer(*closestEntrance, closestBlockade->Position());
    EnsurePlayersInside();
}

Ref<SceneObject> RoomClosing::Block(LevelEntrance& entrance) {
    const bool isPencil = sketchBlockade || World::FindInstance()->worldIndex >= kEpilogue;
    const char* kind = challengeBlockade ? "DoorBlockade_WithColider_"
                       : isPencil        ? "ScrivoShieldLine_"
                                         : "DoorBlocker_";
    const Ref<SceneObject> blockade =
        Instantiate(PrefabReference::GetPrefab(kind + NameOf(entrance.direction)), entrance.Position());
    const Ref<BlockadeWall> wall = blockade->GetComponent<BlockadeWall>();
    wall->levelEntrance = entrance;
    // A boss keeps the room shut until his reward is taken, any other enemy until he falls.
    if (const auto enemy = GetComponent<DamageableObjectEnemy>(); enemy && !enemy->isBoss) wall->fighters = {enemy};
    for (const Ref<BlockadeOwner>& owner : GetComponents<BlockadeOwner>())
        if (owner != this || epilogueBlockade) owner->TakeBlockade(wall);
    if (!sketchBlockade || entrance.direction == Direction::Up || entrance.direction == Direction::Down)
        blockade->SetPosition(MouthOfCorridor(entrance));
    // The wall's collider is off until now, because the rays would meet it.
    if (const Ref<Collider> solid = blockade->GetComponentInChildren<Collider>()) solid->SetEnabled(true);
    return blockade;
}

void RoomClosing::PlacePlayer(const LevelEntrance& entrance, Vec3 blockadePosition) const {
    const SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.players) {
        if (!IsTrapRoom(*CurrentRoom()) || entrance.DepthOf(hero->Position()) <= kWellInside) {
            Vec3 place = blockadePosition + BlockadeWall::StepInside(entrance.direction);
            if (entrance.direction == Direction::Down) {
                hero->jumpCountNow = 1;
                if (session.IsCoOp()) place.x += hero->playerIndex ? 1 : -1;
                if (session.IsCoOp() && epilogueBlockade) {
                    const RayHit rock = Physics::Ray(place, {0, 1}, kEpilogueLift + kHeadroom, kWalls);
                    place.y += rock ? std::max(rock.distance - kHeadroom, 0.f) : kEpilogueLift;
                }
            }
            PlaceHero(*hero, place);
            hero->alignWithGround = entrance.direction != Direction::Up;
        }
        BringAlong(*hero);
    }
}

void RoomClosing::EnsurePlayersInside() const {
    for (const Ref<LevelEntrance>& entrance : levelEntrances) entrance->KeepHeroesInside();
}

void RoomClosing::OpenWhenClear() {
    Level& room = *CurrentRoom();
    room.hasBlockedEnterances = HasEnemies(room);
    if (room.hasBlockedEnterances) return;
    OpenBlockades();
    AdditionalScrivoBackground::SetAllDark(false);
    FlashWhite(GameMaster::mainCamera->Position());
    SetEnabled(false);
    hasBlockedEntrance = false;
}

// The lesson about the map closes the room, too.
void RoomClosing::Destroyed() {
    const Ref<WorldMap> map = World::instance ? World::instance->worldMap : nullptr;
    const Ref<SceneObject> screen = map ? map->Object().Parent() : nullptr;
    if (const Ref<SceneObject> lesson = screen ? screen->FindChild("Tutorial") : nullptr) lesson->SetActive(false);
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
