#include "enemies/spiders/spider_state_machine.h"

#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "hazards/blockade_wall.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"
#include "world/world.h"

#include <ranges>

namespace {
constexpr float kSnapReach = 100;                      // units
constexpr float kSnapSpeed = 10, kEliteSnapSpeed = 15; // units a second
constexpr float kSpiderTurn = 0.2f;                    // of the angle that is left, in a sixtieth of a second
constexpr float kLeapSpeed = 40;                       // units a second
constexpr float kShortestLeap = 2;                     // units: nearer rock is reached in the frame of the take-off
constexpr Vec2 kLeapLift{0, 15};
constexpr Vec2 kKick{6, 35}; // forward, too: off a gate in the floor, which no loop leads round
constexpr float kSightBeforeLeap = 0.4f, kWalkBeforeLeap = 0.2f; // seconds
constexpr float kHitPause = 0.5f, kWalkBeforePause = 1;          // seconds
constexpr float kShyDistance = 9, kHeadingFor = 0.3f; // units, and the cosine from which it walks toward something
constexpr float kShyTime = 1.5f;                      // seconds after the heroes came in
constexpr float kShyPause = 0.7f;                     // seconds that it walks on after turning back
constexpr float kFeelers = 0.7f;                      // units: it turns back at rock that lies across its loop
constexpr float kNoSpeed = 0.01f;                     // what the physics leave of a stopped body's speed
constexpr float kOnVertex = 0.001f;     // units: a step back after a turn ends this near, with no direction left
constexpr float kHostsRounding = 0.01f; // units by which a place that came from the host may be off
constexpr float kEliteSpeed = 5, kFrozenEliteSpeed = 3;
constexpr int kSyncedTurnWorld = 1; // only there the client is told of the turn after a landing
constexpr AnimatorName kSpiderMove = "Move", kSpiderJump = "Jump", kSpiderFall = "Fall";

Vec2 NearestOnSegment(Vec2 point, Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    return way == Vec2() ? from : Lerp(from, to, (point - from).Dot(way) / way.LengthSquared());
}

bool IsInRock(Vec2 point) {
    Ref<Collider> rock[1];
    return Physics::InCircle(point, 0.1f, kWalls, rock) > 0;
}

struct Foothold {
    Vec2 point;
    int segment; // of the loop, on which it lies
};

// Returns the nearest point of a loop that isn't in the rock, or nothing.
std::optional<Foothold> NearestFoothold(const std::vector<Vec2>& loop, Vec2 place) {
    std::optional<Foothold> nearest;
    for (size_t i = 0; i < loop.size(); ++i) {
        const Vec2 point = NearestOnSegment(place, loop[i], loop[(i + 1) % loop.size()]);
        const bool isNearer = !nearest || (point - place).Length() < (nearest->point - place).Length();
        if (isNearer && !IsInRock(point)) nearest = {point, int(i)};
    }
    return nearest;
}

struct Surface {
    RayHit rock; // empty if there is none
    Vec2 wayThere;
};

// Looks up, right, down and left.
Surface NearestSurface(Vec2 place) {
    Surface nearest;
    for (const Vec2 way : {Vec2{0, 1}, Vec2{1, 0}, Vec2{0, -1}, Vec2{-1, 0}}) {
        const RayHit rock = Physics::Ray(place, way, kSnapReach, kWalls);
        const bool isNearer = rock && (!nearest.rock || rock.distance < nearest.rock.distance);
        if (isNearer) nearest = {rock, way};
    }
    return nearest;
}
}

struct SpiderStateMachine::StateJumping : StateOf<SpiderStateMachine> {
    using StateOf::StateOf;

    void OnEnter(State*) override {
        machine.rigidbody->velocity = machine.moveDirection = {};
        machine.rigidbody->isKinematic = false;
        machine.animator->SetBool(kSpiderMove, false);
    }

    void Update() override {
        machine.animator->SetBool(kSpiderJump, true);
        if (!machine.animator->IsIn(kSpiderJump)) return;
        if (machine.jumpSoundTrigger) machine.jumpSoundTrigger->Play(machine.Object());
        const float pace = EnemyPace();
        machine.rigidbody->gravityScale = machine.initialGravity * pace * pace; // the same arc in less time
        machine.rigidbody->velocity = machine.jumpVelocity;
        Shift<StateLanding>();
    }
};

struct SpiderStateMachine::StateWandering : StateOf<SpiderStateMachine> {
    using StateOf::StateOf;
    float jumpRandomlyAfter = 0, canAttackPlayerTime = 0, stopMovingTime = 0, shyAgainAfter = 0; // seconds
    int currentPathIndex = -1, targetPathVertex = 0;
    int lastHeardFromHost = 0; // the frame in which the host sent its place

    const SpiderPaths::SpiderPath& Path() const { return machine.spiderPaths->pathsList.at(size_t(currentPathIndex)); }
    Vec2 Vertex(int index) const { return Path().vertices.at(size_t(index)); }

    // Tells which way along the path keeps the air above the spider's back.
    bool IsWalkingTowardsIncrementingPathNumbers() const {
        return machine.flippableObject->facingRight != Path().isInside;
    }
    int GetNeighbourVertex(bool getPrevious) const {
        const int count = int(Path().vertices.size());
        const bool countsUp = getPrevious != IsWalkingTowardsIncrementingPathNumbers();
        return (targetPathVertex + (countsUp ? 1 : count - 1)) % count;
    }
    int EndAhead(int segment) const { // a segment has the number of its first vertex
        return (segment + IsWalkingTowardsIncrementingPathNumbers()) % int(Path().vertices.size());
    }
    int NearestSegment() const {
        const Vec2 place = machine.Position();
        const int count = int(Path().vertices.size());
        return std::ranges::min(std::views::iota(0, count), {}, [&](int segment) {
            return (NearestOnSegment(place, Vertex(segment), Vertex((segment + 1) % count)) - place).LengthSquared();
        });
    }
    void Turn() {
        machine.flippableObject->Flip();
        machine.moveDirection = -machine.moveDirection;
        targetPathVertex = GetNeighbourVertex(/*getPrevious=*/false);
    }
    void SendLanding() const {
        SpiderLandMessage::Send(*machine.damageableObject, currentPathIndex, targetPathVertex,
                                machine.flippableObject->facingRight, machine.Position());
    }

    void OnEnter(State*) override {
        jumpRandomlyAfter = float(Random(5, 15));
        shyAgainAfter = 0;
        machine.airCollider->SetEnabled(false);
        machine.rigidbody->isKinematic = true;
        const bool mayTurn = currentPathIndex >= 0 && !TorvexMultiplayer::IsClient();
        if (!mayTurn) return;
        const bool turns = Random(0, 2) != 0;
        if (!turns) return;
        Turn();
        if (World::FindInstance()->worldIndex == kSyncedTurnWorld) SendLanding();
    }

    void Update() override {
        stopMovingTime -= EnemyDelta();
        if (stopMovingTime < 0 || machine.EnemyTimeInState() < kWalkBeforePause)
            MoveForward();
        else
            machine.rigidbody->velocity = {};
    }

    void MoveForward() {
        if (currentPathIndex < 0) return Shift<StateLanding>();
        const World& world = *World::FindInstance();
        machine.rigidbody->gravityScale = 0;
        machine.animator->SetBool(kSpiderMove, true);
        HeadOnFromHostsPlace();
        TurnIfShy(world);
        PassVertex();
        TurnIfBlocked();

        machine.RotateTowardsMoveDirection(kSpiderTurn);
        machine.moveDirection = WayToVertex().Unit();
        machine.rigidbody->velocity = machine.moveDirection * machine.walkingSpeed * EnemyPace();

        const bool canAttack = !machine.neverAttackPlayer && machine.CanAttackPlayer() && world.CanEnemiesAttack();
        canAttackPlayerTime = canAttack ? canAttackPlayerTime + EnemyDelta() : 0;
        if (TorvexMultiplayer::IsHost()) LeapWhenReady();
    }

    void LeapWhenReady() {
        const bool isReadyToAttack =
            canAttackPlayerTime > kSightBeforeLeap && machine.EnemyTimeInState() > kWalkBeforeLeap;
        const bool mayLeapAnywhere = !machine.neverAttackPlayer || machine.canJumpRandomly;
        if (isReadyToAttack)
            TryAttackLeap();
        else if (mayLeapAnywhere && machine.EnemyTimeInState() > jumpRandomlyAfter)
            TryRandomLeap();
    }

    Vec2 WayToVertex() const { return Vertex(targetPathVertex) - machine.Position(); }

    // A client's spider is put where its host's is, and that one may have turned or passed a corner meanwhile.
    void HeadOnFromHostsPlace() {
        const int heard = machine.damageableObject->lastReceivedObjectPositionMessageFrame;
        if (heard == lastHeardFromHost) return;
        lastHeardFromHost = heard;
        targetPathVertex = EndAhead(NearestSegment());
        if (WayToVertex().Length() < kHostsRounding) targetPathVertex = GetNeighbourVertex(/*getPrevious=*/false);
        machine.moveDirection = WayToVertex().Unit();
    }

    void PassVertex() {
        const Vec2 place = machine.Position(), target = Vertex(targetPathVertex);
        const Vec2 previous = Vertex(GetNeighbourVertex(/*getPrevious=*/true));
        const bool hasPassed = (place - previous).LengthSquared() > (target - previous).LengthSquared();
        if (!hasPassed && (place - target).Length() > kOnVertex) return;
        machine.SetPosition(target);
        targetPathVertex = GetNeighbourVertex(/*getPrevious=*/false);
    }

    // Where both ways are shunned it would whirl on the spot, so it walks on for a while once it has turned back.
    void TurnIfShy(const World& world) {
        if (machine.EnemyTimeInState() <= shyAgainAfter) return;
        const bool facedRight = machine.flippableObject->facingRight;
        if (world.currentLevel) TurnIfNearingEntrance(*world.currentLevel);
        if (world.levelTimer < kShyTime) TurnIfNearingPlayer();
        if (machine.flippableObject->facingRight != facedRight) shyAgainAfter = machine.EnemyTimeInState() + kShyPause;
    }

    void TurnIfNearingEntrance(const Level& room) {
        const Vec2 place = machine.Position();
        for (size_t i = 0; i < room.description.entrancesPositions.size(); ++i) {
            const Vec2 entrance = room.description.entrancesPositions[i];
            const Vec2 out = CommonTools::DirectionToVector3(room.description.entrancesDirections.at(i));
            const bool isNear = (entrance - place).Length() < kShyDistance;
            const bool isHeadingOut = machine.moveDirection.Dot(out) > kHeadingFor;
            const bool isDisabled = i < room.areEntrancesDisabled.size() && room.areEntrancesDisabled[i];
            if (!isNear || !isHeadingOut || isDisabled) continue;
            const RayHit between = CommonTools::RaycastFromTo(place, entrance, kWalls);
            const bool isInSight = !between || between.collider->GetComponentInParent<BlockadeWall>();
            if (isInSight) Turn();
        }
    }

    void TurnIfNearingPlayer() {
        if (!machine.player) return;
        const Vec2 way = machine.Target() - machine.Position();
        if (way.Length() < kShyDistance && machine.moveDirection.Dot(way.Unit()) > kHeadingFor) Turn();
    }

    // Pieces of rock may overlap, and each loop only knows its own.
    void TurnIfBlocked() {
        const Vec2 way = WayToVertex();
        const RayHit rock = Physics::Ray(machine.Position(), way, std::min(kFeelers, way.Length()), kWalls);
        if (rock && rock.distance > 0) Turn();
    }

    RayHit EndOfLeap(Vec2 velocity, bool toPlayer) const {
        return GameplayTools::PredictCollisionOnDirection(machine.bottomPoint->Position(), velocity,
                                                          machine.initialGravity, kWalls, toPlayer);
    }

    // The spider leaps when no rock stops it short of the hero.
    void TryAttackLeap() {
        const Vec2 place = machine.Position(), way = machine.Target() - place;
        const Vec2 velocity = way.Unit() * kLeapSpeed + kLeapLift;
        const RayHit end = EndOfLeap(velocity, /*toPlayer=*/true);
        const bool getsAsFarAsHero = end && (end.point - place).LengthSquared() > way.LengthSquared();
        if (getsAsFarAsHero) Leap(velocity * EnemyPace());
    }

    // The spider leaps when it would meet a surface head-on.
    void TryRandomLeap() {
        const Rotation turn(float(Random(30, 150)) * machine.flippableObject->GetDirectionSign());
        const Vec2 velocity = turn * machine.moveDirection * kLeapSpeed + kLeapLift;
        const RayHit end = EndOfLeap(velocity, /*toPlayer=*/false);
        const bool meetsSurface = end && end.normal.Dot(velocity) < 0;
        const bool isFarEnough = (end.point - machine.Position()).Length() > kShortestLeap;
        if (meetsSurface && isFarEnough) Leap(velocity);
    }

    void Leap(Vec2 velocity) {
        const bool facingRight = machine.flippableObject->facingRight;
        machine.Leap(velocity, facingRight);
        ObjectPositionMessage::Send(*machine.damageableObject);
        SpiderJumpMessage::Send(*machine.damageableObject, velocity, facingRight);
    }
};

struct SpiderStateMachine::StateLanding : StateOf<SpiderStateMachine> {
    using StateOf::StateOf;
    bool isFirstLanding = false;
    bool awaitsHost = false; // a client's spider stays where it has landed until the host tells it how to walk on

    void OnEnter(State* previous) override {
        isFirstLanding = !previous;
        awaitsHost = false;
        machine.airCollider->SetEnabled(true);
    }

    void Update() override {
        if (awaitsHost) return;
        Vec2& velocity = machine.rigidbody->velocity;
        machine.animator->SetBool(kSpiderJump, velocity.y >= 0);
        machine.animator->SetBool(kSpiderFall, velocity.y < 0);
        machine.flippableObject->SetFacingRight(velocity.x > 0);
        machine.moveDirection = velocity.Unit();
        if (!isFirstLanding) machine.RotateTowardsMoveDirection(kSpiderTurn);
        if (velocity.Length() >= kNoSpeed) return;
        velocity = {kKick.x * machine.flippableObject->GetDirectionSign(), kKick.y};
        Log("Bouncing a static spider");
    }

    // A leap covers more than its own size in a frame, so it could be in the rock before a contact is reported.
    void FeelAhead() {
        if (awaitsHost) return;
        const Vec2 velocity = machine.rigidbody->velocity;
        if (const RayHit rock = Physics::Ray(machine.Position(), velocity, velocity.Length() * Time::Delta(), kWalls))
            OnContact({rock.collider, rock.normal});
    }

    void OnContact(const Touch& touch) {
        if (touch.normal.Dot(machine.rigidbody->velocity) > kNoSpeed) return; // it is on its way from there
        const int index = machine.spiderPaths->IndexOf(touch.rock);
        if (index < 0 || !StepOnto(index)) return;
        machine.ClearLandingAnimationState();
        awaitsHost = TorvexMultiplayer::IsClient();
        if (awaitsHost) {
            machine.rigidbody->isKinematic = true;
            machine.rigidbody->velocity = {};
        } else {
            machine.wandering->SendLanding();
            Shift<StateWandering>();
        }
    }

    // Puts the spider on the nearest point of that loop which lies in the air. Returns false if there is none.
    bool StepOnto(int pathIndex) {
        const std::vector<Vec2>& loop = machine.spiderPaths->pathsList.at(size_t(pathIndex)).vertices;
        const std::optional<Foothold> nearest = NearestFoothold(loop, machine.Position());
        if (!nearest) return false;
        machine.SetPosition(nearest->point);
        StateWandering& walk = *machine.wandering;
        walk.currentPathIndex = pathIndex;
        walk.targetPathVertex = walk.EndAhead(nearest->segment);
        return true;
    }
};

// The spider begins by landing on the nearest surface, unless the host has said already where it walks.
void SpiderStateMachine::Start() {
    Aiming::TargetRandomHero(player);
    FindParts();
    spiderPaths = SpiderPaths::OfActiveScene();
    AddStates();
    SnapToNearestSurface();
    StateMachineComponent::Start(); // begins to land
    const bool hasHostSpoken = bool(whenStarted);
    if (hasHostSpoken) whenStarted();
}

void SpiderStateMachine::FindParts() {
    flippableObject = GetComponent<FlippableObject>();
    rigidbody = GetComponent<Body>();
    initialGravity = rigidbody->gravityScale;
    damageableObject = GetComponent<DamageableObjectEnemy>();
    if (!airCollider) airCollider = GetComponent<BoxCollider>();
}

void SpiderStateMachine::AddStates() {
    landing = &AddTwice<StateLanding>(*this); // the first, with which the machine begins
    AddTwice<StateJumping>(*this);
    wandering = &AddTwice<StateWandering>(*this);
}

// Puts the spider on the nearest surface, and lets it land there like after a leap.
void SpiderStateMachine::SnapToNearestSurface() {
    const Surface nearest = NearestSurface(Position());
    if (!nearest.rock) return;
    SetPosition(nearest.rock.point);
    rigidbody->velocity = nearest.wayThere * (damageableObject->isElite ? kEliteSnapSpeed : kSnapSpeed);
    // A body that begins half in the rock may report no contact. This one has no normal, and so always counts.
    awaitingCollision = {nearest.rock.collider, {}};
}

// A spider in the air feels for rock before each step, which might take it right into that.
void SpiderStateMachine::Update() {
    RetryContact();
    ProcessStateChanges(); // tells whether it is in the air from this frame on
    const bool isInAir = CurrentState() == landing;
    if (isInAir) landing->FeelAhead();
    StateMachineComponent::Update(); // acts at once on what it has felt
}

// A contact that came just before the spider was in the air counts now. It has been kept for that by Collided.
void SpiderStateMachine::RetryContact() {
    if (!awaitingCollision) return;
    const Touch touch = *awaitingCollision;
    awaitingCollision.reset();
    if (CurrentState() == landing) landing->OnContact(touch);
}

// A walking spider glides, and would glide on in the ice.
void SpiderStateMachine::Disabled() {
    if (rigidbody && rigidbody->isKinematic) rigidbody->velocity = {};
}

// A spider in the air lands on what it touches. It may touch that a frame too early: see RetryContact.
void SpiderStateMachine::Collided(const Collision& collision) {
    const Touch touch{collision.other, collision.contacts[0].normal};
    if (landing && CurrentState() == landing)
        landing->OnContact(touch);
    else
        awaitingCollision = touch;
}

Vec2 SpiderStateMachine::Target() const {
    return player->playerCenter->Position();
}

// Returns true when the spider sees its target. If not, it takes a random hero, whose camouflage counts already now.
bool SpiderStateMachine::CanAttackPlayer() {
    const Aiming::Hero nextTarget = SessionData::FindInstance()->GetRandomAlivePlayer();
    if (!nextTarget) return false;
    const bool seesTarget = SeesTargetWithin(attackPlayerDistance * Aiming::SightFactor(nextTarget));
    if (!seesTarget) player = nextTarget;
    return seesTarget;
}

bool SpiderStateMachine::SeesTargetWithin(float distance) const {
    const bool isNear = IsInPlay(player) && (Target() - Position()).Length() < distance;
    return isNear && !CommonTools::RaycastFromTo(Position(), Target(), kWalls);
}

// Turns the spider toward where it moves, by a part of the way. `rotationSpeed` is that for a sixtieth of a second.
void SpiderStateMachine::RotateTowardsMoveDirection(float rotationSpeed) {
    const bool isStandingStill = moveDirection == Vec2();
    if (isStandingStill) return;
    const float now = Object().LocalRotation().Degrees();
    // A mirrored spider moves backward along its body.
    const float target = (moveDirection * flippableObject->GetDirectionSign()).Angle();
    const float wayLeft = Rotation(target - now).Signed();
    const float partOfWay = rotationSpeed * 60 * Time::Delta();
    Object().SetLocalRotation(Rotation(now + Lerp(0, wayLeft, partOfWay)));
}

void SpiderStateMachine::ClearLandingAnimationState() {
    animator->SetBool(kSpiderJump, false);
    animator->SetBool(kSpiderFall, false);
}

// Lets the spider take off with this velocity, as soon as its animation has come so far. Called on the host when it has
// decided so, and then on the client. One that hasn't started yet doesn't leap.
void SpiderStateMachine::Leap(Vec2 velocity, bool facingRight) {
    if (!HasStarted()) return;
    jumpVelocity = velocity;
    flippableObject->SetFacingRight(facingRight);
    Shift<StateJumping>();
}

// Called on a client when the host's spider has landed at `place`, which may be before the client's own has started.
void SpiderStateMachine::ShiftStateWandering(int pathIndex, int targetVertex, bool facingRight, Vec2 place) {
    const auto walkLikeHosts = [=, this] { WalkOnFrom(place, pathIndex, targetVertex, facingRight); };
    if (HasStarted())
        walkLikeHosts();
    else
        whenStarted = walkLikeHosts; // Start calls it at its end
}

// Puts the spider at `place`, from where it walks on to a vertex of one of the loops in SpiderPaths.
void SpiderStateMachine::WalkOnFrom(Vec2 place, int pathIndex, int targetVertex, bool facingRight) {
    if (!spiderPaths->HasVertex(pathIndex, targetVertex)) return; // the other device may name any numbers
    wandering->currentPathIndex = pathIndex;
    wandering->targetPathVertex = targetVertex;
    SetPosition(place);
    flippableObject->SetFacingRight(facingRight);
    Shift<StateWandering>();
    ClearLandingAnimationState(); // it may still have been in the air
}

// A hit stops the spider for a moment. Elites and spider bots don't care.
void SpiderStateMachine::OnDamage() {
    const bool canHitsStopIt = isBlockedByDamage;
    if (!HasStarted() || !canHitsStopIt || damageableObject->isElite) return;
    wandering->stopMovingTime = kHitPause;
    const bool clingsToRock = rigidbody->gravityScale == 0; // else it is in the air, and flies on
    if (clingsToRock) rigidbody->velocity = {};
    animator->SetBool(kSpiderJump, false);
    animator->SetBool(kSpiderMove, false);
}

void SpiderStateMachine::OnChangeIsFrozen(bool isFrozen) {
    if (damageableObject && damageableObject->isElite) walkingSpeed = isFrozen ? kFrozenEliteSpeed : kEliteSpeed;
}
COMPONENT(SpiderStateMachine)
