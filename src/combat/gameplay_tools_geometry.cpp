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

RayHit FollowPathOf(Vec2 place, Vec2 velocity, float gravityScale, LayerMask layers, float step, bool avoidsHero) {
    for (float time = 0; time < kLongestFlight; time += step) {
        Vec2 next = place + velocity * step;
        velocity.y -= gravityScale * Physics::kGravity * step;
        RayHit hit = CommonTools::RaycastFromTo(place, next, layers);
        if (hit) return hit;
        place = next;
        if (avoidsHero && IsHeroWithin(kNearHero, place)) break;
    }
    return {};
}
}

RayHit GameplayTools::PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                                  LayerMask collisionLayerMask, bool toPlayer) {
    return FollowPathOf(initialPosition, velocity, gravityScale, collisionLayerMask, kJumpStep, !toPlayer);
}
RayHit GameplayTools::PredictCollisionOnDirection(Vec2 initialPosition, Vec2 velocity, float gravityScale,
                                                  LayerMask collisionLayerMask) {
    return FollowPathOf(initialPosition, velocity, gravityScale, collisionLayerMask, kBulletStep, false);
}

bool GameplayTools::CheckWallCollision(Vec2 position, float distance, Direction& outflagDirection, int directions) {
    for (int i = 0; i < directions; ++i) {
        Vec2 way = Rotation(float(i) * 360 / float(directions)) * Vec2{distance, 0};
        if (!CommonTools::RaycastFromTo(position, position + way, kWalls)) continue;
        outflagDirection = i == 0 ? Direction::Right : Direction::Left;
        return false;
    }
    outflagDirection = Direction::None;
    return true;
}
bool GameplayTools::CheckWallCollision(Vec2 position, float distance, int directions) {
    Direction side;
    return CheckWallCollision(position, distance, side, directions);
}

void GameplayTools::FlipFromWallAtStart(const Ref<SceneObject>& transform, const Ref<FlippableObject>& flippableObject,
                                        int toWallDistance) {
    Direction side;
    if (!CheckWallCollision(transform->Position(), float(toWallDistance), side))
        flippableObject->SetFacingRight(side == Direction::Left);
}

bool GameplayTools::CheckPlayerInRange(const Ref<SceneObject>& transform, int range,
                                       const Ref<PlatformerCharacter2D>& player) {
    Vec3 middle(player->GetComponent<Collider>()->Center(), player->Position().z);
    float reach = (1 - ItemValue(player, Modifier::Camouflage) * 0.01f) * float(range);
    return int((transform->Position() - middle).Length()) < int(reach);
}

bool GameplayTools::CheckIfPositionIsOutsideOfEnterance(Vec2 position, float minimumDistance) {
    const std::shared_ptr<Level> current = CurrentRoom();
    if (!current) return true; // the page was put away, and a shot is still in the air
    const LevelDescription& room = current->description;
    const float beyond = std::max(-minimumDistance, 0.f);
    for (size_t i = 0; i < room.entrancesPositions.size(); ++i) {
        Vec2 way = position - room.entrancesPositions[i];
        Direction direction = room.entrancesDirections.at(i);
        if (direction == Direction::NumDirections || direction == Direction::None) continue;
        if (way.Dot(CommonTools::DirectionToVector3(direction)) > beyond || way.Length() < minimumDistance) return true;
    }
    return false;
}

void GameplayTools::RotateAndScaleToTarget(const Ref<SceneObject>& transform, Vec2 targetPosition, float range,
                                           LayerMask layer, const Ref<SceneObject>& transformForCollisionCheck) {
    Vec2 way = (targetPosition - transform->Position()).Unit();
    transform->SetWorldRotation(Rotation(way.Angle() - 90));
    int beamRange = int(std::floor(range + 1));
    if (transformForCollisionCheck)
        LaserWeapon::CalculateAndScaleBeamLength(transform, transform, way, beamRange, transformForCollisionCheck,
                                                 layer);
    else
        LaserWeapon::CalculateAndScaleBeamLength(transform, transform, way, beamRange, layer);
    Vec3 scale = transform->LocalScale();
    transform->SetLocalScale({scale.x, scale.y / kBoltLength, scale.z});
}
