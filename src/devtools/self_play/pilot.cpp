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
constexpr float kCarriedAway = 5;  // units in a frame: the game has put the hero somewhere else
constexpr float kFallReach = 0.8f; // units to the side for each unit that a hero still falls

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

void Pilot::Look(const Ref<PlatformerCharacter2D>& hero) {
    hero_ = hero;
    isCourseKept_ = false;
    SurveyIfChanged();
    if ((Vec2(hero->Position()) - before_).Length() > kCarriedAway) leap_ = nullptr;
    const bool hasMoved = std::abs(hero->Position().x - std::exchange(before_, hero->Position()).x) > Time::Delta();
    blockedFor_ = hasMoved || hero->movementInput == 0 ? 0 : blockedFor_ + Time::Delta();
    spot_ = hero->isOnGround ? Locate() : kNowhere;
    if (IsWedged()) {
        leap_ = nullptr;
        isCourseKept_ = true;
        return Wriggle();
    }
    CheckWalk();
    if (leap_) SteerLeap();
    if (leap_ || spot_ != kNowhere) return;
    if (hero->isOnGround)
        Wriggle();
    else
        SteerFall();
}

// Between an edge and a corner above it there may be less room than the graph takes for enough.
bool Pilot::IsWedged() {
    const bool isRunning = hero_->movementInput != 0 && !hero_->wantsToLeaveLevel;
    const bool isThere = (Vec2(hero_->Position()) - wedgedAt_).Length() < hero_measures::kWidth / 2;
    wedgedFor_ = isThere && (isRunning || wedgedFor_ > kWedgedAfter) ? wedgedFor_ + Time::Delta() : 0;
    if (!isThere) wedgedAt_ = hero_->Position();
    return wedgedFor_ > kWedgedAfter;
}

void Pilot::SurveyIfChanged() {
    const Ref<Scene> room = Scenes::Active();
    const bool isNewRoom = room != room_;
    if (!isNewRoom && (leap_ || Time::Now() < nextSurvey_)) return;
    // A room's platforms and spikes may still be in the making during its first frame.
    nextSurvey_ = Time::Now() + (isNewRoom ? 0 : kSurveyEvery);
    if (isNewRoom && room_ && leap_ && Graph()[leap_->to].opening == kNowhere)
        drawnIn_.push_back({room_->name, Graph()[leap_->from].feet, Graph()[leap_->to].feet});
    const size_t stamp = isNewRoom ? 0 : Survey::Stamp(*room);
    if (!isNewRoom && stamp == stamp_) return;
    room_ = room;
    stamp_ = stamp;
    survey_ = Survey(*room);
    graph_.emplace(survey_.shape);
    blame_.clear();
    leap_ = walk_ = next_ = nullptr;
    routesFrom_ = kNowhere;
}

// A walk down a slope may end on a floor that begins there, and from that floor the same way would be chosen again. A
// platform may have vanished under the hero.
void Pilot::CheckWalk() {
    if (!walk_ || spot_ == kNowhere || spot_ == walk_->from) return;
    const Move& walk = *std::exchange(walk_, nullptr);
    const bool isBesideGoal = std::abs(Graph()[spot_].feet.x - Graph()[walk.to].feet.x) < hero_measures::kWidth / 4;
    const bool hasFallen = Graph()[spot_].feet.y < std::min(Graph()[walk.from].feet.y, Graph()[walk.to].feet.y) - 1;
    if (spot_ != walk.to && (isBesideGoal || hasFallen)) Blame(walk);
}

// A hero on a platform is at the stop that is nearest to the platform.
int Pilot::Locate() {
    const Vec2 feet = hero_->Position();
    const RayHit ground = GroundAt(feet);
    const Ref<MovingPlatform> platform = ground ? ground.collider->GetComponentInParent<MovingPlatform>() : nullptr;
    ridden_ = platform ? platform->GetComponent<FollowPath>() : nullptr;
    if (!ridden_) return graph_->SpotAt({NextX(), feet.y}, hero_measures::kWidth);

    const auto lift = std::ranges::find(survey_.liftPaths, ridden_->Path) - survey_.liftPaths.begin();
    int stop = kNowhere;
    float nearest = Leap::kNever;
    for (int spot = 0; spot < int(graph_->Spots().size()); ++spot) {
        const float distance = (Graph()[spot].feet - Vec2(ridden_->Position())).Length();
        if (Graph()[spot].lift != lift || distance >= nearest) continue;
        nearest = distance;
        stop = spot;
    }
    return stop;
}

Pilot::Trip Pilot::GoTo(const std::function<bool(int spot)>& isGoal) {
    const bool waitsInOpening = leap_ && hero_->wantsToLeaveLevel && Graph()[leap_->to].opening != kNowhere;
    if (waitsInOpening && !isGoal(leap_->to)) leap_ = nullptr; // the friend has gone to another one
    if (leap_ || isCourseKept_ || spot_ == kNowhere) return Trip::Underway;
    if (std::exchange(routesFrom_, spot_) != spot_)
        routes_ = graph_->Search(spot_, [this](const Move& move) { return Cost(move); });
    int goal = kNowhere;
    for (int spot = 0; spot < int(routes_.costs.size()); ++spot) {
        const bool isNearer = goal == kNowhere || routes_.costs[size_t(spot)] < routes_.costs[size_t(goal)];
        if (routes_.Reaches(spot) && isNearer && isGoal(spot)) goal = spot;
    }
    if (goal == kNowhere) return Trip::NoWay;

    const std::vector<const Move*> route = routes_.To(goal);
    const auto next = std::ranges::find_if(route, [](const Move* move) { return move->kind != Move::Kind::Ride; });
    if (next != route.end()) {
        Play(**next);
        return Trip::Underway;
    }
    const bool isThere = SteerTo(ridden_ ? ridden_->Position().x : Graph()[spot_].feet.x);
    return route.empty() && (isThere || blockedFor_ > 0) ? Trip::Arrived : Trip::Underway;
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
    const bool isLinedUp = SteerTo(ridden_ ? ridden_->Position().x : Graph()[move.from].feet.x);
    // Between two spots the hero may turn from one to the other in every frame. Then it leaps from where it is.
    liningUpFor_ = isLinedUp ? 0 : liningUpFor_ + Time::Delta();
    if (!isLinedUp && std::max(blockedFor_, liningUpFor_) < kBlockedAfter) return;
    if (!IsTimeFor(move)) {
        waitedFor_ += Time::Delta();
        blame_[&move] += Time::Delta(); // or a platform could carry the hero back again and again
        if (waitedFor_ > kLongestWait) Blame(move);
        return;
    }
    // The buttons must have been up for a frame, or they wouldn't be pressed.
    if (hero_->jumpInput || hero_->isCrouching || hero_->isDashing) return;
    leap_ = &move;
    walk_ = nullptr; // or the leap's landing would be taken for its end
    leapTime_ = -Time::Delta();
    waitedFor_ = liningUpFor_ = 0;
    hasLeftGround_ = false;
    if (move.leap.start == Leap::Start::Drop) controls_.Hold("Vertical", -1);
    SteerLeap();
}

void Pilot::Walk(const Move& move) {
    walk_ = &move;
    controls_.Hold("Horizontal", Graph()[move.to].feet.x > Graph()[move.from].feet.x ? 1 : -1);
    if (blockedFor_ < kBlockedAfter) return;
    Blame(move); // something is in the way that the survey doesn't know
    controls_.Hold("Jump");
}

// Platforms must be where the graph has them: the one to leave now, the one to land on when the leap ends.
bool Pilot::IsTimeFor(const Move& move) {
    if (ridden_ && (Vec2(ridden_->Position()) - Graph()[move.from].feet).Length() > kLeavesWithin) return false;
    const ReachGraph::Spot& goal = Graph()[move.to];
    aimedAt_ = goal.lift == kNowhere ? nullptr : PlatformAt(move.to, move.seconds, kBoardsWithin);
    if (goal.lift != kNowhere) return bool(aimedAt_);
    return goal.opening != kNowhere || GroundAt(goal.feet);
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

void Pilot::SteerLeap() {
    const Leap& leap = leap_->leap;
    // An opening holds the hero until the friend comes, too, but one in the ceiling only while he jumps.
    if (hero_->wantsToLeaveLevel && Graph()[leap_->to].opening != kNowhere) {
        if (leap.start == Leap::Start::Jump) controls_.Hold("Jump");
        return;
    }
    leapTime_ += Time::Delta();
    const float time = leapTime_ + Time::Delta() / 2;
    hasLeftGround_ |= !hero_->isOnGround;
    const float targetX = aimedAt_ ? Predict(*aimedAt_, std::max(0.f, leap_->seconds - time)).x : leap.targetX;
    // A low leap may graze the ground before its dash.
    const bool hasDashed = leap.dashAt == Leap::kNever || time > leap.dashAt + hero_measures::kDashTime;
    const bool hasLanded = hasLeftGround_ && hasDashed && spot_ != kNowhere &&
                           (time > leap_->seconds + kLateLanding / 4 || HasArrived() || !IsOnToes());
    if (hasLanded || time > leap_->seconds + kLateLanding) return EndLeap();

    const bool isRising = !hasLeftGround_ || hero_->thisRigidbody->velocity.y > 0;
    if (leap.start == Leap::Start::Jump && time < leap.releaseAt && isRising) controls_.Hold("Jump");
    if (time > leap.dashAt && time < leap.dashAt + hero_measures::kDashTime) controls_.Hold("Dash");
    controls_.Hold("Horizontal", 0);
    if (time > leap.steerFrom) SteerTo(targetX);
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

// A hero who was thrown, or who falls in from above, makes for the nearest safe ground below.
void Pilot::SteerFall() {
    const bool isRising = hero_->thisRigidbody->velocity.y > 0;
    if (hero_->wantsToLeaveLevel && !isRising) return JumpOut();
    if (hero_->wantsToLeaveLevel) return;                     // in the ceiling only the key holds him
    if (hero_->jumpInput && isRising) controls_.Hold("Jump"); // let go, the jump would end here
    const Vec2 feet = hero_->Position();
    const int below = graph_->SpotBelow(feet);
    if (hero_->stopAtOneWayPlatform || (below != kNowhere && !Graph()[below].hurts)) return;
    float best = Leap::kNever;
    for (const ReachGraph::Spot& spot : graph_->Spots()) {
        const Vec2 way = spot.feet - feet;
        const bool isSafe = !spot.hurts && spot.lift == kNowhere && spot.opening == kNowhere;
        if (isSafe && way.y < 0 && std::abs(way.x) < 3 - way.y * kFallReach && std::abs(way.x) < std::abs(best))
            best = way.x;
    }
    if (best != Leap::kNever) SteerTo(feet.x + best);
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

int Pilot::TimesDrawnIn(const Move& leap) const {
    return int(std::ranges::count_if(drawnIn_, [&](const LostLeap& lost) {
        return lost.room == room_->name && (Graph()[leap.from].feet - lost.from).Length() < kAlike &&
               (Graph()[leap.to].feet - lost.to).Length() < kAlike;
    }));
}

float Pilot::Cost(const Move& move) const {
    const auto blamed = blame_.find(&move);
    const bool isLeap = move.kind == Move::Kind::Leap;
    const bool mayBeDrawnIn = isLeap && Graph()[move.to].opening == kNowhere &&
                              PassesBelowOpening(survey_.shape, Graph()[move.from].feet, Graph()[move.to].feet);
    const int draughts = (mayBeDrawnIn ? 1 : 0) + (isLeap ? TimesDrawnIn(move) : 0);
    const bool boards = Graph()[move.to].lift != kNowhere && Graph()[move.from].lift == kNowhere;
    return move.seconds + (isLeap ? kLeapCost : 0) + kDraughtCost * float(draughts) + (boards ? kFerryCost : 0) +
           (move.leap.dashAt != Leap::kNever ? kDashCost : 0) + (move.climbs ? kClimbCost : 0) +
           (move.hurts ? kSpikesCost : 0) + (blamed != blame_.end() ? blamed->second : 0);
}

void Pilot::Blame(const Move& move) {
    blame_[&move] += kFailureCost;
    waitedFor_ = blockedFor_ = 0;
    routesFrom_ = kNowhere;
}
