#include "combat/gameplay_tools.h"

#include "combat/beams/laser_weapon.h"
#include "common/current.h"
#include "enemies/parts/flippable_object.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kLongestFlight = 10;                  // seconds
constexpr float kJumpStep = 0.1f, kBulletStep = 0.3f; // seconds of a flight that count as straight
constexpr float kNearHero = 3;
constexpr float kBoltLength = 4; // units, as lightning is drawn

bool IsOpening(const LevelDescription& room, size_t entrance) {
    const Direction outward = room.entrancesDirections.at(entrance);
    return outward != Direction::NumDirections && outward != Direction::None;
}

// Looks in so many `directions`, the first to the right. Returns the side of the first wall that is found, or None.
Direction SideOfNearWall(Vec2 position, float distance, int directions) {
    for (int i = 0; i < directions; ++i) {
        const Vec2 way = Rotation(float(i) * 360 / float(directions)) * Vec2{distance, 0};
        const bool hasWall = bool(CommonTools::RaycastFromTo(position, position + way, kWalls));
        if (hasWall) return way.x < 0 ? Direction::Left : Direction::Right;
    }
    return Direction::None;
}

// Returns true when a place is more than `distance` beyond the wall in which one of the room's openings is.
bool IsBeyondOpening(const LevelDescription& room, Vec2 place, float distance) {
    for (size_t i = 0; i < room.entrancesPositions.size(); ++i) {
        const Vec2 outward = CommonTools::DirectionToVector3(room.entrancesDirections.at(i));
        const float beyondWall = (place - room.entrancesPositions[i]).Dot(outward); // below 0 in the room
        if (IsOpening(room, i) && beyondWall > distance) return true;
    }
    return false;
}

bool IsNearOpening(const LevelDescription& room, Vec2 place, float distance) {
    for (size_t i = 0; i < room.entrancesPositions.size(); ++i)
        if (IsOpening(room, i) && (place - room.entrancesPositions[i]).Length() < distance) return true;
    return false;
}

// Follows a thrown thing or a bullet, in straight pieces of `step` seconds, to what it hits.
RayHit FollowPathOf(Vec2 place, Vec2 velocity, float gravityScale, LayerMask layers, float step, bool endsNearHero) {
    for (float time = 0; time < kLongestFlight; time += step) {
        const Vec2 next = place + velocity * step;
        const RayHit hit = CommonTools::RaycastFromTo(place, next, layers);
        if (hit) return hit;
        if (endsNearHero && IsHeroWithin(kNearHero, next)) return {};
        place = next;
        velocity.y -= gravityScale * Physics::kGravity * step;
    }
    return {};
}
}

// Predicts what a thrown thing or a jump hits. Unless it goes `toPlayer`, it ends near a hero without a hit.
RayHit GameplayTools::PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                                  LayerMask collisionLayerMask, bool toPlayer) {
    const bool endsNearHero = !toPlayer;
    return FollowPathOf(initialPosition, velocity, gravityScale, collisionLayerMask, kJumpStep, endsNearHero);
}

// Predicts what a bullet hits.
RayHit GameplayTools::PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                                  LayerMask collisionLayerMask) {
    return FollowPathOf(initialPosition, velocity, gravityScale, collisionLayerMask, kBulletStep,
                        /*endsNearHero=*/false);
}

// Checks a place for walls, and returns true when there is NONE. Else `outflagDirection` is the side of the wall.
bool GameplayTools::CheckWallCollision(Vec2 position, float distance, Direction& outflagDirection, int directions) {
    outflagDirection = SideOfNearWall(position, distance, directions);
    return outflagDirection == Direction::None;
}

// Checks a place for walls, and returns true when there is NONE within `distance`.
bool GameplayTools::CheckWallCollision(Vec2 position, float distance, int directions) {
    return SideOfNearWall(position, distance, directions) == Direction::None;
}

// Nobody begins with his face to a wall.
void GameplayTools::FlipFromWallAtStart(const Ref<SceneObject>& transform, const Ref<FlippableObject>& flippableObject,
                                        int toWallDistance) {
    const Direction sideOfWall = SideOfNearWall(transform->Position(), float(toWallDistance), /*directions=*/2);
    if (sideOfWall != Direction::None) flippableObject->SetFacingRight(sideOfWall == Direction::Left);
}

// An enemy notices a hero within `range`, or later if the hero wears camouflage. Both distances count in whole units.
bool GameplayTools::CheckPlayerInRange(const Ref<SceneObject>& transform, int range,
                                       const Ref<PlatformerCharacter2D>& player) {
    const Vec3 middleOfHero(player->GetComponent<Collider>()->Center(), player->Position().z);
    const float camouflage = ItemValue(player, Modifier::Camouflage) * 0.01f;
    const int reach = int((1 - camouflage) * float(range));
    const int distance = int((transform->Position() - middleOfHero).Length());
    return distance < reach;
}

// Despite its name also true near an opening. A negative `minimumDistance` allows to be so far outside instead.
bool GameplayTools::CheckIfPositionIsOutsideOfEnterance(Vec2 position, float minimumDistance) {
    const std::shared_ptr<Level> current = CurrentRoom();
    if (!current) return true; // the page was put away, and a shot is still in the air
    const LevelDescription& room = current->description;
    const bool mayBeOutside = minimumDistance < 0;
    if (mayBeOutside) return IsBeyondOpening(room, position, -minimumDistance);
    return IsBeyondOpening(room, position, 0) || IsNearOpening(room, position, minimumDistance);
}

// Points a bolt of lightning at its target and stretches it to there.
void GameplayTools::RotateAndScaleToTarget(const Ref<SceneObject>& transform, Vec2 targetPosition, float range,
                                           LayerMask layer, const Ref<SceneObject>& transformForCollisionCheck) {
    const Vec2 way = (targetPosition - transform->Position()).Unit();
    transform->SetWorldRotation(Rotation(way.Angle() - 90)); // it is drawn upright
    const int reach = int(std::floor(range + 1));
    const bool goesThroughOthers = bool(transformForCollisionCheck);
    if (goesThroughOthers)
        LaserWeapon::CalculateAndScaleBeamLength(transform, transform, way, reach, transformForCollisionCheck, layer);
    else
        LaserWeapon::CalculateAndScaleBeamLength(transform, transform, way, reach, layer);
    const Vec3 scale = transform->LocalScale(); // for a picture one unit long
    transform->SetLocalScale({scale.x, scale.y / kBoltLength, scale.z});
}
