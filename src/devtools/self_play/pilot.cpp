#include "devtools/self_play/pilot.h"

#include "common/layers.h"
#include "devtools/self_play/controls.h"
#include "enemies/enemy_time.h"
#include "enemies/paths/follow_path.h"
#include "engine/physics/body.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "hazards/platforms/moving_platform.h"
#include "hero/platformer_character_2d.h"
#include "world/level_entrance.h"
#include "world/reach/hero_measures.h"

namespace {
constexpr int kNowhere = ReachGraph::kNone;
constexpr double kSurveyEvery = 0.5; // seconds between two looks for rock that came or went

// Seconds that a move costs beyond its time.
constexpr float kLeapCost = 0.25f, kDashCost = 0.3f, kClimbCost = 2, kSpikesCost = 8, kFailureCost = 1.5f;
constexpr float kDraughtCost = 3, kFerryCost = 8; // a ferry must come first
constexpr Vec2 kDraughtReach{4, 13};              // units from an opening in the ceiling to the ground below a leap
constexpr float kAlike = 4;                       // units between the ends of two leaps that go the same way

constexpr float kPrecision = 0.13f;                         // units: half of what the hero runs in a frame
constexpr float kBlockedAfter = 0.6f;                       // seconds
constexpr float kWedgedAfter = 4;                           // seconds
constexpr float kLateLanding = 1.5f;                        // seconds after its time at which a leap is given up
constexpr float kLongestWait = 40;                          // seconds for a platform, which may be slowed
constexpr float kBoardsWithin = 0.7f, kLeavesWithin = 0.4f; // units between a platform and its stop
constexpr float kCarriedAway = 5;                           // units in a frame
constexpr float kFallReach = 0.8f;                          // units to the side for each unit that a hero still falls

// An opening in the ceiling draws in a hero who jumps below it, also one who only wants to pass.
bool PassesBelowOpening(const RoomShape& room, Vec2 from, Vec2 to) {
    if (std::abs(to.x - from.x) < 2 * kDraughtReach.x) return false; // a short leap stays low, or is meant to go up
    return std::ranges::any_of(room.openings, [&](const RoomShape::Opening& opening) {
        const Vec2 mouth = opening.position;
        return opening.side == RoomShape::Side::Up && mouth.y - std::max(from.y, to.y) < kDraughtReach.y &&
               std::min(from.x, to.x) < mouth.x + kDraughtReach.x && std::max(from.x, to.x) > mouth.x - kDraughtReach.x;
    });
}

// Returns where a platform will be. It goes from point to point at one speed.
Vec2 Predict(const FollowPath& platform, float seconds) {
    Vec2 place = platform.Position();
    if (!platform._currentPoint || Time::IsPaused()) return place;
    PathDefinition::Enumerator points = *platform._currentPoint;
    float way = platform.Speed * seconds * EnemyDelta() / Time::Delta();
    for (size_t passed = 0; passed <= platform.Path->Points.size(); ++passed, points.MoveNext()) {
        const Vec2 leg = Vec2(points.Current()->Position()) - place;
        if (leg.Length() >= way) return place + leg.Unit() * way;
        place += leg;
        way -= leg.Length();
    }
    return place;
}

RayHit GroundAt(Vec2 feet) {
    for (float aside : {0.f, -hero_measures::kWidth / 2, hero_measures::kWidth / 2})
        if (RayHit hit = Physics::Ray(feet + Vec2(aside, 0.5f), {0, -1}, 1.2f, kGround)) return hit;
    return {};
}
}

// Called first in each frame of play. Finds out where the hero is, and steers him while he is in the air.
void Pilot::Look(const Ref<PlatformerCharacter2D>& hero) {
    hero_ = hero;
    isCourseKept_ = false;
    SurveyIfChanged();
    if (WasCarriedAway()) leap_ = nullptr;
    WatchProgress();
    spot_ = hero->isOnGround ? Locate() : kNowhere;
    if (IsWedged()) {
        leap_ = nullptr;
        isCourseKept_ = true;
        return Wriggle();
    }
    CheckWalk();
    if (leap_) SteerLeap();
    if (leap_) return;
    if (!hero->isOnGround)
        SteerFall();
    else if (spot_ == kNowhere)
        Wriggle();
}

// The game has put the hero somewhere else.
bool Pilot::WasCarriedAway() const {
    return (Vec2(hero_->Position()) - before_).Length() > kCarriedAway;
}

// Notices a hero who runs without getting on.
void Pilot::WatchProgress() {
    const Vec2 place = hero_->Position();
    const bool isBlocked = hero_->movementInput != 0 && std::abs(place.x - before_.x) <= Time::Delta();
    blockedFor_ = isBlocked ? blockedFor_ + Time::Delta() : 0;
    before_ = place;

    // Once he is wedged, only another place ends that.
    const bool isRunning = hero_->movementInput != 0 && !hero_->wantsToLeaveLevel;
    const bool isThere = (place - wedgedAt_).Length() < hero_measures::kWidth / 2;
    wedgedFor_ = isThere && (isRunning || IsWedged()) ? wedgedFor_ + Time::Delta() : 0;
    if (!isThere) wedgedAt_ = place;
}

// Between an edge and a corner above it there may be less room than the graph takes for enough.
bool Pilot::IsWedged() const {
    return wedgedFor_ > kWedgedAfter;
}

// Surveys each new room, and the same room again when it has changed.
void Pilot::SurveyIfChanged() {
    const Ref<Scene> room = Scenes::Active();
    if (room != room_) {
        if (room_) RememberIfDrawnIn();
        SurveyRoom(room, 0);
        nextSurvey_ = Time::Now(); // its platforms and spikes may still be in the making during its first frame
        return;
    }
    if (leap_ || Time::Now() < nextSurvey_) return;
    nextSurvey_ = Time::Now() + kSurveyEvery;
    const size_t stamp = Survey::Stamp(*room);
    if (stamp != stamp_) SurveyRoom(room, stamp);
}

// Called when the hero has come into another room. A leap that he was in has led him there, though it wasn't meant to.
void Pilot::RememberIfDrawnIn() {
    if (leap_ && Graph()[leap_->to].opening == kNowhere)
        drawnIn_.push_back({room_->name, Graph()[leap_->from].feet, Graph()[leap_->to].feet});
}

void Pilot::SurveyRoom(const Ref<Scene>& room, size_t stamp) {
    room_ = room;
    stamp_ = stamp;
    survey_ = Survey(*room);
    graph_.emplace(survey_.shape);
    // All of these hold moves of the graph before.
    blame_.clear();
    leap_ = walk_ = next_ = nullptr;
    routesFrom_ = kNowhere;
}

// Blames a walk that has ended in a wrong place.
void Pilot::CheckWalk() {
    const bool isWalkOver = walk_ && spot_ != kNowhere && spot_ != walk_->from;
    if (!isWalkOver) return;
    const Move& walk = *walk_;
    walk_ = nullptr;
    if (spot_ == walk.to) return;
    const Vec2 feet = Graph()[spot_].feet, from = Graph()[walk.from].feet, to = Graph()[walk.to].feet;
    // A way down a slope may end on a floor that begins there, and from that floor the same way would be chosen again.
    const bool isAboveOrBelowGoal = std::abs(feet.x - to.x) < hero_measures::kWidth / 4;
    const bool hasFallen = feet.y < std::min(from.y, to.y) - 1; // a platform may have vanished under him
    if (isAboveOrBelowGoal || hasFallen) Blame(walk);
}

// Returns the spot at which the hero stands, and notes what he rides on.
int Pilot::Locate() {
    const Vec2 feet = hero_->Position();
    const RayHit ground = GroundAt(feet);
    const Ref<MovingPlatform> platform = ground ? ground.collider->GetComponentInParent<MovingPlatform>() : nullptr;
    ridden_ = platform ? platform->GetComponent<FollowPath>() : nullptr;
    return ridden_ ? StopNearestTo(*ridden_) : graph_->SpotAt({NextX(), feet.y}, hero_measures::kWidth);
}

// Returns the spot at which the hero could leave that platform soonest.
int Pilot::StopNearestTo(const FollowPath& platform) const {
    const auto lift = std::ranges::find(survey_.liftPaths, platform.Path) - survey_.liftPaths.begin();
    int stop = kNowhere;
    float nearest = Leap::kNever;
    for (int spot = 0; spot < int(graph_->Spots().size()); ++spot) {
        const float distance = (Graph()[spot].feet - Vec2(platform.Position())).Length();
        if (Graph()[spot].lift != lift || distance >= nearest) continue;
        nearest = distance;
        stop = spot;
    }
    return stop;
}

Pilot::Trip Pilot::GoTo(const std::function<bool(int spot)>& isGoal) {
    if (IsHeldByOpening() && !isGoal(leap_->to)) leap_ = nullptr; // the friend has gone to another one
    if (leap_ || isCourseKept_ || spot_ == kNowhere) return Trip::Underway;
    if (routesFrom_ != spot_) {
        routesFrom_ = spot_;
        routes_ = graph_->Search(spot_, [this](const Move& move) { return Cost(move); });
    }
    const int goal = CheapestOf(isGoal);
    return goal == kNowhere ? Trip::NoWay : Follow(routes_.To(goal));
}

// Returns kNowhere if the hero can get to no such spot.
int Pilot::CheapestOf(const std::function<bool(int spot)>& isGoal) const {
    int best = kNowhere;
    for (int spot = 0; spot < int(routes_.costs.size()); ++spot) {
        const bool isCheaper = best == kNowhere || routes_.costs[size_t(spot)] < routes_.costs[size_t(best)];
        if (routes_.Reaches(spot) && isCheaper && isGoal(spot)) best = spot;
    }
    return best;
}

Pilot::Trip Pilot::Follow(const std::vector<const Move*>& route) {
    const auto next = std::ranges::find_if(route, [](const Move* move) { return move->kind != Move::Kind::Ride; });
    if (next != route.end()) {
        Play(**next);
        return Trip::Underway;
    }
    // All that is left is to stand still, on the goal or on the platform that goes there.
    const bool isInPlace = SteerTo(PlaceToStand(spot_)) || blockedFor_ > 0;
    return route.empty() && isInPlace ? Trip::Arrived : Trip::Underway;
}

// Returns the x at which the hero stands on that spot, or in the middle of the platform that carries him.
float Pilot::PlaceToStand(int spot) const {
    return ridden_ ? ridden_->Position().x : Graph()[spot].feet.x;
}

Pilot::Trip Pilot::GoTo(Vec2 place, float within) {
    return GoTo(
        [&](int spot) { return Graph()[spot].opening == kNowhere && (Graph()[spot].feet - place).Length() < within; });
}

Pilot::Trip Pilot::Leave(const Ref<LevelEntrance>& entrance) {
    const auto found = std::ranges::find(survey_.entrances, entrance);
    if (found == survey_.entrances.end()) return Trip::NoWay;
    const int exit = graph_->Exit(int(found - survey_.entrances.begin()));
    if (leap_ || isCourseKept_ || exit == kNowhere || spot_ != exit)
        return GoTo([&](int spot) { return spot == exit; });
    controls_.Hold("Horizontal", entrance->direction == Direction::Right ? 1 : -1);
    return Trip::Underway;
}

void Pilot::TurnBack() {
    if (next_) Blame(*next_);
}

void Pilot::Play(const Move& move) {
    next_ = &move;
    if (move.kind == Move::Kind::Walk) return Walk(move);
    if (!LineUp(move)) return;
    if (!IsTimeFor(move)) return WaitFor(move);
    // The buttons must have been up for a frame, or they wouldn't be pressed.
    const bool isPressing = hero_->jumpInput || hero_->isCrouching || hero_->isDashing;
    if (!isPressing) BeginLeap(move);
}

void Pilot::Walk(const Move& move) {
    walk_ = &move;
    controls_.Hold("Horizontal", Graph()[move.to].feet.x > Graph()[move.from].feet.x ? 1 : -1);
    if (blockedFor_ < kBlockedAfter) return;
    Blame(move); // something is in the way that the survey doesn't know
    controls_.Hold("Jump");
}

// Makes for the place of the take-off. Returns true when the hero can leap.
bool Pilot::LineUp(const Move& move) {
    if (SteerTo(PlaceToStand(move.from))) {
        liningUpFor_ = 0;
        return true;
    }
    // Between two spots the hero may turn from one to the other in every frame. Then he leaps from where he is.
    liningUpFor_ += Time::Delta();
    return std::max(blockedFor_, liningUpFor_) >= kBlockedAfter;
}

// Platforms must be where the graph has them: the one to leave now, the one to land on when the leap ends.
bool Pilot::IsTimeFor(const Move& move) const {
    if (ridden_ && (Vec2(ridden_->Position()) - Graph()[move.from].feet).Length() > kLeavesWithin) return false;
    const ReachGraph::Spot& goal = Graph()[move.to];
    if (goal.lift != kNowhere) return bool(PlatformToMeet(move));
    return goal.opening != kNowhere || GroundAt(goal.feet); // a floor may have vanished for a moment
}

void Pilot::WaitFor(const Move& move) {
    waitedFor_ += Time::Delta();
    blame_[&move] += Time::Delta(); // or a platform could carry the hero back again and again
    if (waitedFor_ > kLongestWait) Blame(move);
}

void Pilot::BeginLeap(const Move& move) {
    leap_ = &move;
    walk_ = nullptr; // or the leap's landing would be taken for its end
    aimedAt_ = PlatformToMeet(move);
    leapTime_ = -Time::Delta(); // the keys act a frame later
    waitedFor_ = liningUpFor_ = 0;
    hasLeftGround_ = false;
    if (move.leap.start == Leap::Start::Drop) controls_.Hold("Vertical", -1);
    SteerLeap();
}

// Returns none if the leap doesn't lead to a lift's stop, or if no platform will be there when it ends.
Ref<FollowPath> Pilot::PlatformToMeet(const Move& leap) const {
    return Graph()[leap.to].lift == kNowhere ? nullptr : PlatformAt(leap.to, leap.seconds, kBoardsWithin);
}

Ref<FollowPath> Pilot::PlatformAt(int spot, float inSeconds, float within) const {
    for (const Ref<MovingPlatform>& platform : FindAllIn<MovingPlatform>(*room_)) {
        const Ref<FollowPath> follower = platform->GetComponent<FollowPath>();
        if (follower && follower->Path == survey_.liftPaths[size_t(Graph()[spot].lift)] &&
            (Predict(*follower, inSeconds) - Graph()[spot].feet).Length() < within)
            return follower;
    }
    return {};
}

// An opening holds the hero until the friend comes, too.
bool Pilot::IsHeldByOpening() const {
    return leap_ && hero_->wantsToLeaveLevel && Graph()[leap_->to].opening != kNowhere;
}

// Holds the keys of the leap that has begun, until the hero has landed.
void Pilot::SteerLeap() {
    if (IsHeldByOpening()) {
        if (leap_->leap.start == Leap::Start::Jump) controls_.Hold("Jump"); // one in the ceiling lets go of him without
        return;
    }
    leapTime_ += Time::Delta();
    hasLeftGround_ |= !hero_->isOnGround;
    const float middleOfFrame = leapTime_ + Time::Delta() / 2;
    if (HasLanded(middleOfFrame) || middleOfFrame > leap_->seconds + kLateLanding)
        EndLeap();
    else
        PressKeysOfLeap(middleOfFrame);
}

bool Pilot::HasLanded(float time) const {
    const float dashAt = leap_->leap.dashAt;
    const bool isDashToCome = dashAt != Leap::kNever && time <= dashAt + hero_measures::kDashTime;
    if (!hasLeftGround_ || spot_ == kNowhere || isDashToCome) return false; // a low leap may graze the ground before it
    const bool isLate = time > leap_->seconds + kLateLanding / 4;
    const bool isRising = hero_->thisRigidbody->velocity.y > 0; // he only brushes a slope
    return isLate || HasArrived() || !(IsOnToes() || isRising);
}

void Pilot::PressKeysOfLeap(float time) {
    const Leap& leap = leap_->leap;
    const bool isRising = !hasLeftGround_ || hero_->thisRigidbody->velocity.y > 0;
    if (leap.start == Leap::Start::Jump && time < leap.releaseAt && isRising) controls_.Hold("Jump");
    if (time > leap.dashAt && time < leap.dashAt + hero_measures::kDashTime) controls_.Hold("Dash");
    controls_.Hold("Horizontal", 0); // whatever an errand has pressed
    if (time <= leap.steerFrom) return;
    SteerTo(aimedAt_ ? Predict(*aimedAt_, std::max(0.f, leap_->seconds - time)).x : leap.targetX);
}

// Another platform of the same path is elsewhere on it, and may lead away from the goal.
bool Pilot::HasArrived() const {
    return spot_ != kNowhere && (ridden_ ? ridden_ == aimedAt_ : Graph()[spot_].ledge == Graph()[leap_->to].ledge);
}

// A hero who only grazes an edge flies on.
bool Pilot::IsOnToes() const {
    return !ridden_ && graph_->SpotAt(hero_->Position()) == kNowhere;
}

void Pilot::EndLeap() {
    if (!HasArrived()) Blame(*leap_);
    leap_ = nullptr;
}

// For a hero who was thrown, or who falls in from above.
void Pilot::SteerFall() {
    const bool isRising = hero_->thisRigidbody->velocity.y > 0;
    if (hero_->wantsToLeaveLevel) {
        if (!isRising) JumpOut(); // an opening in the ceiling lets go of him by itself
        return;
    }
    if (hero_->jumpInput && isRising) controls_.Hold("Jump"); // let go, the jump would end here
    const int below = graph_->SpotBelow(hero_->Position());
    const bool isSafeBelow = below != kNowhere && !Graph()[below].hurts;
    if (!isSafeBelow && !hero_->stopAtOneWayPlatform) SteerToSafeGround();
}

// Makes for the ground that is least to the side, of all that the hero can reach in his fall.
void Pilot::SteerToSafeGround() {
    const Vec2 feet = hero_->Position();
    float nearest = Leap::kNever;
    for (const ReachGraph::Spot& spot : graph_->Spots()) {
        const Vec2 way = spot.feet - feet;
        const bool isSafe = !spot.hurts && spot.lift == kNowhere && spot.opening == kNowhere;
        const bool isInReach = way.y < 0 && std::abs(way.x) < 3 - way.y * kFallReach;
        if (isSafe && isInReach && std::abs(way.x) < std::abs(nearest)) nearest = way.x;
    }
    if (nearest != Leap::kNever) SteerTo(feet.x + nearest);
}

// Jumps out of an opening in the floor.
void Pilot::JumpOut() {
    controls_.PressAnew("Jump", 1);
}

// Returns where the hero will be when keys act, a frame later.
float Pilot::NextX() const {
    return hero_->Position().x + hero_->thisRigidbody->velocity.x * Time::Delta();
}

bool Pilot::SteerTo(float x) {
    const float way = x - NextX();
    const float stride = std::max(hero_measures::kRunSpeed, std::abs(hero_->thisRigidbody->velocity.x)) * Time::Delta();
    if (std::abs(way) <= std::max(kPrecision, 0.55f * stride)) return true;
    controls_.Hold("Horizontal", std::copysign(1.f, way));
    return false;
}

// The hero stands on something that the graph doesn't know, and gets off it to either side: on foot and in jumps by
// turns, for it may be a ledge below a low ceiling, a thin floor, or a pit as narrow as he is.
void Pilot::Wriggle() {
    const int second = int(Time::GameNow());
    controls_.Hold("Horizontal", second % 2 ? 1 : -1);
    if (second % 4 < 2) return;
    if (std::fmod(Time::GameNow(), 1.3) > 0.3)
        controls_.Hold("Jump");
    else
        controls_.Hold("Vertical", -1);
}

// Returns how much an opening in the ceiling endangers a leap: one for passing below it, and one for each time that it
// has drawn the hero in on this way.
int Pilot::Draught(const Move& leap) const {
    const Vec2 from = Graph()[leap.from].feet, to = Graph()[leap.to].feet;
    const bool isMeantToLeave = Graph()[leap.to].opening != kNowhere;
    const bool mayBeDrawnIn = !isMeantToLeave && PassesBelowOpening(survey_.shape, from, to);
    const auto timesDrawnIn = std::ranges::count_if(drawnIn_, [&](const LostLeap& lost) {
        return lost.room == room_->name && (from - lost.from).Length() < kAlike && (to - lost.to).Length() < kAlike;
    });
    return int(timesDrawnIn) + mayBeDrawnIn;
}

// Returns the seconds that a move takes, and what its risks and its failures are worth.
float Pilot::Cost(const Move& move) const {
    float cost = move.seconds;
    if (move.kind == Move::Kind::Leap) {
        cost += kLeapCost;
        cost += kDraughtCost * float(Draught(move));
    }
    if (Graph()[move.to].lift != kNowhere && Graph()[move.from].lift == kNowhere) cost += kFerryCost;
    if (move.leap.dashAt != Leap::kNever) cost += kDashCost;
    if (move.climbs) cost += kClimbCost;
    if (move.hurts) cost += kSpikesCost;
    if (const auto blamed = blame_.find(&move); blamed != blame_.end()) cost += blamed->second;
    return cost;
}

void Pilot::Blame(const Move& move) {
    blame_[&move] += kFailureCost;
    waitedFor_ = blockedFor_ = 0;
    routesFrom_ = kNowhere;
}
