#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/geometry.h"
#include "common/parts/effects.h"
#include "enemies/enemy_time.h"
#include "enemies/flyers/flying_melee_attacker.h"
#include "enemies/flying_object.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/aiming.h"
#include "engine/animation/animator.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/physics/body.h"
#include "engine/physics/flying_agent.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

namespace {
constexpr float kEliteDaze = 0.4f;     // times as long
constexpr float kBraking = 250;        // units a second, each second
constexpr float kAimingTurn = 180;     // degrees a second
constexpr float kAimedWithin = 1;      // degrees
constexpr float kHalfCorridor = 1.5f;  // units that must be free on each side of a charge
constexpr float kPointBlank = 4;       // units: nearer than this, the line alone must be free
constexpr float kLaserRange = 100;     // units
constexpr float kBackIntoRoom = 4;     // units from an entrance
constexpr float kRebound = 2;          // units
constexpr float kRamRadius = 1;        // units from its middle, for heroes and for the wall ahead
constexpr float kScrapeRadius = 0.25f; // units: nearer to rock than its agent ever takes it
}

// Shows its line with a laser, charges along it until it hits a wall, and is dazed for a while.
class ChargeDroneMeleeAttacker : public FlyingMeleeAttacker, public ICharger {
public:
    Ref<SceneObject> laserLight;         // one unit long, hanging down from its origin
    float stunTime = 2, warningTime = 1; // seconds
    Ref<SceneObject> shield;             // shown while it charges
    Ref<ParticleSystem> wallHitEffect;   // a template
    Ref<SoundEventEmitter> soundIdleLoop, soundFlyStart, soundFlyLoop, soundFlyImpact, soundFlyStop;
    FIELDS(laserLight, stunTime, warningTime, shield, wallHitEffect, soundIdleLoop, soundFlyStart, soundFlyLoop,
           soundFlyImpact, soundFlyStop)
    NEEDS("states: Attack?", "parameters: Stun Attack? EndAttack?", "laserLight states: Hide Hidden",
          "laserLight parameters: Visible")

    bool HasOwnDestination() const override { return blockDestinationSearch; }
    bool HasClearLine() const override { return canDashToPlayer; }
    void UnblockDestinationSearch() { blockDestinationSearch = false; }
    void OnDamage() override {} // hits neither delay nor cancel a charge

    void Start() override {
        FlyingMeleeAttacker::Start();
        flyingObject->agent->whenArrived.Add(*this, [this] { UnblockDestinationSearch(); });
        laser = laserLight->GetComponent<Animator>();
        shield->SetActive(false);
        Effects::Prepare(wallHitEffect);
    }

    void Update() override {
        BecomeEliteOnce();
        if (isSlowingDown) Brake();
        if (!isDashing) FeelForRock();
        const bool isAttacking = warning || waitingForLaserAnim || isDashing;
        if (!isAttacking) {
            stunTimeLeft -= EnemyDelta();
            if (stunTimeLeft <= 0) Hunt();
        }
        if (warning) Aim();
        if (waitingForLaserAnim && laser->IsIn("Hidden")) StartDash();
        if (isDashing) Charge();
    }

    bool CalculateDash() override {
        const Vec2 from = Position(), to = player->playerCenter->Position();
        // Around a hero in a corner there is never a corridor, and the drone would only hang on him.
        const float halfCorridor = (to - from).Length() > kPointBlank ? kHalfCorridor : 0;
        const Vec2 aside = Rotation(90) * (to - from).Unit() * halfCorridor;
        return std::ranges::none_of(std::array{Vec2(), aside, -aside}, [&](Vec2 offset) {
            return bool(CommonTools::RaycastFromTo(from + offset, to + offset, kWalls));
        });
    }

    void OnChangeIsFrozen(bool isFrozen) override {
        if (isFrozen && isDashing) EndCharge();
    }

private:
    void BecomeEliteOnce() {
        if (isEliteInitialized) return;
        isEliteInitialized = true;
        if (IsElite()) stunTime *= kEliteDaze;
    }

    void Brake() {
        const float step = kBraking * EnemyDelta();
        body->velocity = {Toward(body->velocity.x, 0, step), Toward(body->velocity.y, 0, step)};
        if (body->velocity.Length() > step) return;
        body->velocity = {};
        isSlowingDown = false;
    }

    void Hunt() {
        flyingObject->SetFlying(true);
        animator->SetBool("Stun", false);
        soundIdleLoop->KeepPlaying();
        Aiming::TargetRandomHero(player);
        if (!flyingObject->agent->HasGoal()) UnblockDestinationSearch(); // a stun has cut its way back short

        const bool isNear = IsInPlay(player) && DistanceToPlayer() <= flyingObject->minimumPlayerDistance;
        if (isNear) canDashToPlayer = CalculateDash();
        const bool mayCharge = isNear && canDashToPlayer && World::FindInstance()->CanEnemiesAttack();
        if (mayCharge && CheckIfCanDash()) return BeginWarning();
        const Vec2 way = flyingObject->agent->MovingDirection();
        if (way != Vec2()) flyingObject->RotateTowardsDirection(way);
    }

    // From here on its target stays where the hero was.
    void BeginWarning() {
        warning = true;
        warningTimeLeft = warningTime;
        if (flippableObject) flippableObject->FlipToPlayer(player);
        targetPosition = player->playerCenter->Position();
        targetAngle = flyingObject->CalculateRotation(targetPosition - Position());
    }

    // A drone that has drifted out through an entrance can't charge, and is sent back in.
    bool CheckIfCanDash() {
        const LevelDescription& room = World::FindInstance()->currentLevel->description;
        bool isInside = true;
        for (size_t i = 0; i < room.entrancesPositions.size(); ++i) {
            const Vec2 entrance = room.entrancesPositions[i];
            const Vec2 outward = CommonTools::DirectionToVector3(room.entrancesDirections.at(i));
            const bool isBeyond = (Vec2(Position()) - entrance).Dot(outward) > 0;
            if (!isBeyond) continue;
            isInside = false;
            blockDestinationSearch = true;
            flyingObject->agent->SetDestination(entrance - outward * kBackIntoRoom);
        }
        return isInside;
    }

    // The warning time only runs while the drone points at its target.
    void Aim() {
        body->velocity = {};
        flyingObject->SetFlying(false);
        laserLight->SetActive(true);
        soundFlyStart->KeepPlaying();
        soundIdleLoop->Stop();
        const float degreesOff = Rotation(targetAngle - animator->Object().LocalRotation().Degrees()).Signed();
        const bool isAimed = std::abs(degreesOff) <= kAimedWithin;
        if (warningTimeLeft <= 0)
            EndWarning();
        else if (isAimed)
            Warn();
        else
            flyingObject->RotateTowardsDirection(targetAngle, kAimingTurn * Time::Delta());
    }

    // The drone charges when its laser has faded out.
    void EndWarning() {
        laser->SetBool("Visible", false);
        warning = false;
        waitingForLaserAnim = true;
    }

    void Warn() {
        warningTimeLeft -= EnemyDelta();
        StartRoutine(EnableAndRotateLaser(targetPosition - Position()));
        ScaleLaser(targetPosition - Position());
    }

    Routine EnableAndRotateLaser(Vec2 direction) {
        co_await EndOfFrame();
        laser->SetBool("Visible", true);
        laserLight->SetWorldRotation(Rotation(direction.Angle() + 90));
    }

    void ScaleLaser(Vec2 direction) {
        laserLight->SetLocalScale(
            {1, Physics::Ray(laserLight->Position(), direction, kLaserRange, kWalls).distance + 1, 1});
    }

    void StartDash() {
        isDashing = true;
        waitingForLaserAnim = hasDamagedPlayer = false;
        AimDash(targetPosition);
        if (dashingVelocity == Vec2()) dashingVelocity = {0, dashSpeed}; // a charge without a way would never end
        body->isKinematic = true;                                        // thin floors don't stop it
        chargedFrom = Vec2(Position()) - dashingVelocity;
        soundFlyLoop->Play();
    }

    // Looks ahead along the drone's step, so that no speed or frame rate carries it into the rock.
    void Charge() {
        flyingObject->SetSteering(false);
        shield->SetActive(true);
        laserLight->SetActive(false);
        FaceDash();
        const Vec2 step = dashingVelocity * EnemyDelta();
        if (step == Vec2()) return;
        const Vec2 moved = Vec2(Position()) - chargedFrom;
        chargedFrom = Position();
        const bool isHeldBack = moved.Dot(dashingVelocity) <= 0; // by an opening, which it can't leave through
        if (isHeldBack) return Crash(-dashingVelocity.Unit());
        if (const RayHit wall = Physics::Ray(Position(), dashingVelocity, step.Length() + kRamRadius, kWalls))
            return Crash(wall.normal);
        SetPosition(Position() + Vec3(step));
        if (!hasDamagedPlayer) Ram();
    }

    void Crash(Vec2 normal) {
        BounceOff(normal);
        CollisionReaction();
    }

    void Ram() {
        std::array<Ref<Collider>, 4> found; // two heroes have two colliders each
        const int count = Physics::InCircle(Position(), kRamRadius, {"Player"}, found);
        for (const Ref<Collider>& collider : std::span(found).first(size_t(count))) {
            const Ref<PlatformerCharacter2D> hero = collider->GetComponent<PlatformerCharacter2D>();
            if (!hero) continue;
            hero->DamagePlayer(attackDamage, dashingVelocity, GetComponent<DamageableObjectEnemy>()->damageInfo);
            hasDamagedPlayer = true;
            return soundFlyImpact->Play();
        }
    }

    void BounceOff(Vec2 normal) {
        const Vec2 way = dashingVelocity.Unit();
        body->isKinematic = false;
        body->velocity = (way - normal * (2 * way.Dot(normal))) * dashSpeed;
        flyingObject->Move(way * -kRebound);
        isSlowingDown = true;
    }

    // Rock that it meets outside a charge dazes it, too.
    void FeelForRock() {
        std::array<Ref<Collider>, 1> found;
        const bool touchedBefore = touchesRock;
        touchesRock = Physics::InCircle(Position(), kScrapeRadius, kWalls, found) > 0;
        const bool hasJustMetRock = touchesRock && !touchedBefore;
        if (!hasJustMetRock) return;
        body->velocity = {};
        CollisionReaction();
    }

    void EndCharge() {
        isDashing = false;
        shield->SetActive(false);
        soundFlyLoop->Stop();
    }

    void CollisionReaction() {
        EndCharge();
        warningTimeLeft = warningTime;
        stunTimeLeft = stunTime;
        animator->SetBool("Stun", true);
        Effects::Show(wallHitEffect, Position());
        soundFlyImpact->Play();
        soundFlyStop->Play();
    }

    Ref<Animator> laser;
    Vec3 targetPosition;   // where the hero was when the aiming began
    Vec2 chargedFrom;      // where it was a frame ago
    float targetAngle = 0; // the tilt that points there
    float stunTimeLeft = 0, warningTimeLeft = 0;
    bool warning = false, waitingForLaserAnim = false, isSlowingDown = false;
    bool canDashToPlayer = false, blockDestinationSearch = false;
    bool hasDamagedPlayer = false, touchesRock = false, isEliteInitialized = false;
};
COMPONENT(ChargeDroneMeleeAttacker)
