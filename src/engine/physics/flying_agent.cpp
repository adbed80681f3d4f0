#include "engine/physics/flying_agent.h"

#include "engine/time.h"

namespace {
constexpr float kArrived = 0.1f;
constexpr float kLookAgain = 0.25f; // seconds between two searches for a way while the destination moves
constexpr float kMoved = 1;         // a destination that moved farther is looked for at once
constexpr float kStill = 0.05f;
constexpr float kTurned = 1;           // degrees
constexpr float kArrivingMass = 20;    // a heavier one would swing around its destination for ever
constexpr float kTimeToArrive = 0.3f;  // seconds that the rest of the way would take, for each unit of decelerationRate
constexpr float kFramesPerSecond = 60; // for which masses are meant
}

// Sends the flyer to a place, or as near as it can get. May be called in every frame, with a place that moves.
void FlyingAgent::SetDestination(Vec2 destination) {
    const bool isKnown = hasGoal_ && destination == destination_;
    if (isKnown) return;
    destination_ = destination;
    const Ref<FlightMap> map = FlightMap::Current();
    SetGoal(map ? map->NearestReachable(Position(), destination) : destination);
    const bool isReachable = goal_ == destination;
    if (!isReachable && !closestIfUnreachable) Stop();
}

// A way around walls is searched for at once only when the goal is new or has jumped. Until the next search the old way
// just ends at the new goal.
void FlyingAgent::SetGoal(Vec2 goal) {
    const bool needsNewWay = !hasGoal_ || (goal - goal_).Length() > kMoved;
    if (needsNewWay) untilNextLook_ = 0;
    if (!way_.empty()) way_.back() = goal;
    goal_ = goal;
    hasGoal_ = true;
}

void FlyingAgent::Stop() {
    hasGoal_ = false;
    way_.clear();
    velocity_ = direction_ = {};
    acceleration = 0;
}

// The flyer keeps its goal. As soon as it is switched on again it looks for a way from where it is then.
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

// Returns the push toward a point at which it shall come to rest: the nearer, the slower.
Vec2 FlyingAgent::Arrive(Vec2 target) const {
    const Vec2 way = target - Vec2(Position());
    const float seconds = std::max(decelerationRate * kTimeToArrive, 0.01f);
    const float speed = std::min(way.Length() / seconds, maxSpeed);
    return Truncate(way.Unit() * speed - velocity_, maxForce);
}

// Returns whether the flyer faces the next corner of its way, or has none to face.
bool FlyingAgent::HasFinishedTurning() const {
    if (turningSpeed <= 0 || !hasGoal_) return true;
    const Vec2 next = way_.empty() ? goal_ : way_.front();
    const Vec2 wayThere = next - Vec2(Position());
    if (wayThere.Length() < kArrived) return true;
    const float degreesLeft = Rotation(wayThere.Angle() - Object().WorldRotation().Degrees()).Signed();
    return std::abs(degreesLeft) < kTurned;
}

// Looks for a way around the walls. Where there is none the flyer goes straight, as far as they let it.
void FlyingAgent::FindWay() {
    untilNextLook_ = kLookAgain;
    const Ref<FlightMap> map = FlightMap::Current();
    const bool isFound = map && map->FindWay(Position(), goal_, way_);
    if (!isFound) way_.assign(1, goal_); // straight there
}

// Flies on toward the goal, around walls.
void FlyingAgent::LateUpdate() {
    const float delta = Time::Delta();
    if (!hasGoal_ || delta == 0) return;
    untilNextLook_ -= delta;
    if (untilNextLook_ <= 0) FindWay();
    SkipSeenCorners();
    TurnToward(way_.front(), delta);

    const bool isThere = way_.size() == 1 && (goal_ - Vec2(Position())).Length() < kArrived;
    if (isThere) return RestAtGoal();
    Accelerate(delta);
    if (const Ref<FlightMap> map = FlightMap::Current()) AvoidWalls(*map, delta);
    direction_ = velocity_.Length() > kStill ? velocity_.Unit() : Vec2();
    SetPosition(Position() + Vec3(velocity_ * delta));
}

// Heads for the corner after the next one as soon as nothing is between.
void FlyingAgent::SkipSeenCorners() {
    const Ref<FlightMap> map = FlightMap::Current();
    while (way_.size() > 1 && (!map || map->IsClear(Position(), way_[1]))) way_.erase(way_.begin());
}

void FlyingAgent::TurnToward(Vec2 point, float seconds) {
    const Vec2 way = point - Vec2(Position());
    if (turningSpeed <= 0 || way.Length() <= kArrived) return;
    const Rotation wanted(way.Angle());
    Object().SetWorldRotation(Object().WorldRotation().Toward(wanted, turningSpeed * seconds));
}

// Called in each frame in which the flyer is at its goal. It tells so once, when it comes to rest there.
void FlyingAgent::RestAtGoal() {
    const bool wasMoving = direction_ != Vec2();
    velocity_ = direction_ = {};
    acceleration = 0;
    if (wasMoving) whenArrived.Call();
}

// Returns how much the velocity changes in a 60th of a second: less for a heavy flyer. Near the goal it slows down.
Vec2 FlyingAgent::PushToNextCorner() const {
    const Vec2 next = way_.front();
    const bool isNearGoal = way_.size() == 1 && (next - Vec2(Position())).Length() < slowingDistance;
    if (isNearGoal) return Arrive(next) / std::max(std::min(mass, kArrivingMass), 1.f);
    return Seek(next) / std::max(mass, 1.f);
}

// Changes the velocity toward the next corner. `acceleration` is the part of its top speed that the flyer may have by
// now: it grows up to 1.
void FlyingAgent::Accelerate(float seconds) {
    const float frames = kFramesPerSecond * seconds;
    acceleration = std::min(acceleration + accelerationRate * seconds, 1.f);
    velocity_ = Truncate(velocity_ + PushToNextCorner() * frames, maxSpeed * acceleration);
}

// Changes a velocity that would lead the flyer into a wall, or that leaves it in one.
void FlyingAgent::AvoidWalls(const FlightMap& map, float seconds) {
    const Vec2 position = Position();
    const auto staysClear = [&] { return map.IsClear(position, position + velocity_ * seconds); };
    const bool isAtWall = !map.IsClear(position, position);
    if (isAtWall) {
        // The flyer was pushed against a wall. The straight way from there may cut a corner, so it backs off first.
        const Vec2 out = map.WayOut(position) - position;
        if (out != Vec2()) velocity_ = out.Unit() * std::min(maxSpeed * acceleration, out.Length() / seconds);
    } else if (!staysClear()) {
        // The flyer is too heavy for the bend and would end up in the wall, so it turns at once.
        FindWay();
        velocity_ = (way_.front() - position).Unit() * velocity_.Length();
        if (!staysClear()) velocity_ = {};
    }
}

COMPONENT(FlyingAgent)
