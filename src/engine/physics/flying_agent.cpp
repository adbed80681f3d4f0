#include "engine/physics/flying_agent.h"

#include "engine/time.h"

namespace {
constexpr float kArrived = 0.1f;
constexpr float kLookAgain = 0.25f; // seconds between two searches for a way while the destination moves
constexpr float kMoved = 1;         // a destination that moved farther is looked for at once
constexpr float kStill = 0.05f;
constexpr float kTurned = 1;        // degrees
constexpr float kArrivingMass = 20; // a heavier one would swing around its destination for ever
}

void FlyingAgent::SetDestination(Vec2 destination) {
    if (hasGoal_ && destination == destination_) return;
    Vec2 position = Position(), before = goal_;
    destination_ = goal_ = destination;
    if (Ref<FlightMap> map = FlightMap::Current()) {
        goal_ = map->NearestReachable(position, destination);
        if (goal_ != destination && !closestIfUnreachable) return Stop();
    }
    if (!hasGoal_ || (goal_ - before).Length() > kMoved) untilNextLook_ = 0;
    hasGoal_ = true;
    if (!way_.empty()) way_.front() = goal_;
}

void FlyingAgent::Stop() {
    hasGoal_ = false;
    way_.clear();
    velocity_ = direction_ = {};
    acceleration = 0;
}

void FlyingAgent::Disabled() {
    velocity_ = direction_ = {};
    acceleration = 0;
    untilNextLook_ = 0;
}

Vec2 FlyingAgent::Truncate(Vec2 vector, float length) {
    return vector.LengthSquared() > length * length ? vector.Unit() * length : vector;
}

Vec2 FlyingAgent::Seek(Vec2 target) const {
    return Truncate((target - Vec2(Position())).Unit() * maxSpeed - velocity_, maxForce);
}

Vec2 FlyingAgent::Arrive(Vec2 target) const {
    Vec2 way = target - Vec2(Position());
    float speed = std::min(way.Length() / std::max(decelerationRate * 0.3f, 0.01f), maxSpeed);
    return Truncate(way.Unit() * speed - velocity_, maxForce);
}

bool FlyingAgent::HasFinishedTurning() const {
    if (turningSpeed <= 0 || !hasGoal_) return true;
    Vec2 wanted = (way_.empty() ? goal_ : way_.back()) - Vec2(Position());
    if (wanted.Length() < kArrived) return true;
    return std::abs(Rotation(wanted.Angle() - Object().WorldRotation().Degrees()).Signed()) < kTurned;
}

void FlyingAgent::FindWay() {
    untilNextLook_ = kLookAgain;
    Ref<FlightMap> map = FlightMap::Current();
    if (!map || !map->FindWay(Position(), goal_, way_)) way_.assign(1, goal_);
    std::reverse(way_.begin(), way_.end());
}

void FlyingAgent::LateUpdate() {
    float delta = Time::Delta();
    if (!hasGoal_ || delta == 0) return;
    Vec2 position = Position();
    Ref<FlightMap> map = FlightMap::Current();
    untilNextLook_ -= delta;
    if (untilNextLook_ <= 0) FindWay();
    while (way_.size() > 1 && (!map || map->IsClear(position, way_[way_.size() - 2]))) way_.pop_back();

    Vec2 next = way_.back();
    if (turningSpeed > 0 && (next - position).Length() > kArrived)
        Object().SetWorldRotation(
            Object().WorldRotation().Toward(Rotation((next - position).Angle()), turningSpeed * delta));

    bool isLast = way_.size() == 1;
    if (isLast && (next - position).Length() < kArrived) {
        bool wasMoving = direction_ != Vec2();
        velocity_ = direction_ = {};
        acceleration = 0;
        if (wasMoving) whenArrived.Call();
        return;
    }
    acceleration = std::min(acceleration + accelerationRate * delta, 1.f);
    bool slowsDown = isLast && (next - position).Length() < slowingDistance;
    float weight = std::max(slowsDown ? std::min(mass, kArrivingMass) : mass, 1.f);
    Vec2 push = (slowsDown ? Arrive(next) : Seek(next)) / weight;
    velocity_ = Truncate(velocity_ + push * (60 * delta), maxSpeed * acceleration); // masses are meant for 60 frames
    if (map && map->IsClear(position, position) && !map->IsClear(position, position + velocity_ * delta)) {
        // The flyer is too heavy for the bend and would end up in the wall, so it turns at once.
        FindWay();
        velocity_ = (way_.back() - position).Unit() * velocity_.Length();
        if (!map->IsClear(position, position + velocity_ * delta)) velocity_ = {};
    }
    if (map && !map->IsClear(position, position)) {
        // The flyer was pushed against a wall. The straight way from there may cut a corner, so it backs off first.
        const Vec2 out = map->WayOut(position) - position;
        if (out != Vec2()) velocity_ = out.Unit() * std::min(maxSpeed * acceleration, out.Length() / delta);
    }
    direction_ = velocity_.Length() > kStill ? velocity_.Unit() : Vec2();
    SetPosition(Position() + Vec3(velocity_ * delta));
}

COMPONENT(FlyingAgent)
