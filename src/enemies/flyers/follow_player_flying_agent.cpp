#include "enemies/flyers/follow_player_flying_agent.h"

#include "combat/damageable_object_base.h"
#include "enemies/enemy_time.h"
#include "engine/random.h"
#include "world/world.h"

namespace {
constexpr float kRestsWithin = 2.5f; // units from its target
constexpr float kNeighbourhood = 8;  // units
constexpr float kOwnSpace = 3;       // units around an agent and around its target
constexpr float kBelowRoom = 2;      // units that it may dive below the lowest rock
constexpr int kCrowd = 4;            // neighbours
constexpr int kTriesOnCircle = 101;

// Returns true when the other flyer is alive, and near enough to this position to push away who is there.
bool IsNeighbour(const FlyingAgent& other, Vec2 position) {
    const bool waitsForItsWave = !other.Object().IsActive();
    const bool isNear = (position - Vec2(other.Position())).Length() < kNeighbourhood;
    if (waitsForItsWave || !isNear) return false;
    const Ref<DamageableObjectBase> enemy = other.GetComponent<DamageableObjectBase>();
    const bool isDead = enemy && enemy->isDead;
    return !isDead;
}

// The neighbours of a flyer, as it feels them.
struct Crowd {
    int size = 0;
    Vec2 push;     // away from all of them
    Vec2 toMiddle; // of length 1
};

// A neighbour pushes the flyer away: one beside it hardly does, and one at the rim of the neighbourhood the most.
Vec2 PushOfNeighbour(Vec2 away) {
    return away * (1 - away.Length() / (2 * kNeighbourhood));
}

Crowd CrowdAround(const FlyingAgent& flyer, Vec2 position) {
    Crowd crowd;
    for (const Ref<FlyingAgent>& other : GameMaster::gm->flyingAgentsOnLevel) {
        if (!other || other.Get() == &flyer || !IsNeighbour(*other, position)) continue;
        const Vec2 away = position - Vec2(other->Position());
        crowd.push += PushOfNeighbour(away);
        crowd.toMiddle -= away;
        ++crowd.size;
    }
    crowd.toMiddle = crowd.toMiddle.Unit(); // only the direction counts
    return crowd;
}

// A crowd holds together on a long way, and the larger it is, the nearer to the target.
bool HoldsTogether(int neighbours, float distance) {
    return neighbours >= kCrowd && std::min(3.f, float(neighbours - kCrowd) / 5) - 1 + distance / 10 > 0;
}
}

void FollowPlayerFlyingAgent::Enabled() {
    GameMaster::gm->flyingAgentsOnLevel.push_back(*this);
}

// A flyer without a target stays where it was put.
void FollowPlayerFlyingAgent::Start() {
    if (targetPosition == Vec2()) targetPosition = Position();
}

// Returns true when another flyer of this kind is at the point, or on its way there.
bool FollowPlayerFlyingAgent::IsTaken(Vec2 point) const {
    for (const Ref<FlyingAgent>& agent : GameMaster::gm->flyingAgentsOnLevel) {
        const auto other = agent ? As<FollowPlayerFlyingAgent>(agent.Get()) : nullptr;
        if (!other || other == this || !other->Object().IsActive()) continue;
        const bool isThere = (Vec2(other->Position()) - point).Length() < kOwnSpace;
        const bool isComing = (other->targetPosition - point).Length() < kOwnSpace;
        if (isThere || isComing) return true;
    }
    return false;
}

// Draws random points of a circle until one is free. After too many tries the circle grows, so that it must have room.
Vec2 FollowPlayerFlyingAgent::FreePointAround(Vec2 center, float radius) const {
    Vec2 point;
    int tries = 0;
    do {
        const int surplusTries = std::max(0, tries - kTriesOnCircle);
        point = center + RandomDirection() * (radius + float(surplusTries));
        ++tries;
    } while (IsTaken(point));
    return point;
}

// Returns the velocity that the flyer would like to have: the farther its target, the faster, and apart from others.
Vec2 FollowPlayerFlyingAgent::chooseMovementDirection(Vec2 target, Vec2 position) const {
    const Vec2 toTarget = target - position;
    const bool isThere = toTarget.Length() < kRestsWithin;
    if (isThere) return {};
    const Crowd crowd = CrowdAround(*this, position);
    Vec2 wish = toTarget + crowd.push;
    if (HoldsTogether(crowd.size, toTarget.Length())) wish += crowd.toMiddle;
    return wish;
}

// Moves the flyer by one frame's step. It flies through rock, but not far below the room.
void FollowPlayerFlyingAgent::LateUpdate() {
    UpdateVelocity();
    Vec3 place = Position() + Vec3(velocityVector3 * EnemyDelta());
    if (const World::Room& room = World::FindInstance()->currentLevel)
        place.y = std::max(place.y, room->lowestColliderYPosition - kBelowRoom);
    SetPosition(place);
}

// The flyer gets the velocity that it would like to have, and is drawn to its target besides, as all agents are.
void FollowPlayerFlyingAgent::UpdateVelocity() {
    const bool isArriving = (targetPosition - Vec2(Position())).Length() < slowingDistance;
    const Vec2 pull = isArriving ? Arrive(targetPosition) : Seek(targetPosition);
    const Vec2 fullVelocity = chooseMovementDirection(targetPosition, Position()) + pull / mass;
    if (isArriving) {
        velocityVector3 = Truncate(fullVelocity, maxSpeed);
        acceleration = 0; // for its next way
    } else {
        // It sets off slowly: this is the share of its full velocity that it has reached.
        acceleration = std::clamp(acceleration + accelerationRate * EnemyDelta(), 0.f, 1.f);
        velocityVector3 = Truncate(fullVelocity * acceleration, maxSpeed);
    }
}
COMPONENT(FollowPlayerFlyingAgent)
