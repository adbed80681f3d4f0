#include "enemies/machines/w02_tank_state_machine.h"

#include "common/search.h"
#include "core/run/session_data.h"
#include "enemies/enemy_time.h"
#include "enemies/paths/path_definition.h"
#include "enemies/shooters/railgun.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr float kCannonOnTarget = 5, kCannonParked = 1; // degrees that it may be off
constexpr float kCannonDown = 90;
constexpr float kPoisonSlowsTank = 1.4f;

// Returns by how many degrees the cannon turns toward `target`, at most `step`. It points left at 0, down at 90 and
// right at 180. Nearer to straight down than its limits allow it never aims, so it changes sides over the top, and
// waits at the limit for a target in between.
float CannonTurn(float angle, float target, float limit, float step) {
    if (angle == kCannonDown || target == kCannonDown) return 0;
    const bool isTargetToTheLeft = target < kCannonDown;
    const float leftLimit = limit, rightLimit = 180 - limit;

    const bool canPointAtTarget = target < leftLimit || target > rightLimit;
    if (canPointAtTarget) {
        const float shortWay = target > angle ? step : -step;
        const bool isDownBetween = (angle < kCannonDown) != isTargetToTheLeft;
        return isDownBetween ? -shortWay : shortWay;
    }
    const float nearerLimit = isTargetToTheLeft ? leftLimit : rightLimit;
    if (std::abs(angle - nearerLimit) <= kCannonParked) return 0;
    const float downward = isTargetToTheLeft ? 1 : -1; // the sense in which the cannon comes down to that limit
    const float left = Rotation(downward * (nearerLimit - angle)).Degrees();
    return downward * std::min(step, left); // a long frame must not pass the limit
}
}

struct W02TankStateMachine::StateAttack : StateOf<W02TankStateMachine> {
    using StateOf::StateOf;

    void OnEnter(State*) override {
        machine.railgun->InitShoot();
        machine.animator->SetBool("Move", false);
        machine.particleMove->Stop();
    }
    void Update() override;
};

struct W02TankStateMachine::StateMoving : StateOf<W02TankStateMachine> {
    using StateOf::StateOf;
    enum CurrentMovingDirection { Left, Right, NumElements }; // also the index of the point that it drives to
    CurrentMovingDirection currentMovingDirection = Left;

    // Returns 1 when it drives forward.
    int GetAnimationDirection() const {
        const bool facesRight = CommonTools::FindInHierarchy(machine.tankBody, "Part_01")->LocalScale().x > 0;
        return facesRight == (currentMovingDirection == Right);
    }

    void OnEnter(State*) override {
        if (machine.isMoving) {
            machine.animator->SetBool("Move", true);
            machine.animator->SetInt("MovingDirection", GetAnimationDirection());
        }
        machine.particleMove->Play();
    }

    void Update() override {
        machine.actualtimeBetweenAttacks -= EnemyDelta();
        if (machine.isLookingAtPlayer && machine.actualtimeBetweenAttacks <= 0)
            Shift<StateAttack>();
        else if (machine.isMoving)
            Drive();
        if (const auto hero = SessionData::FindInstance()->GetClosestPlayer(machine.Object()))
            machine.ThisFrameRotation(hero->playerCenter->Position() - machine.cannonPivotTransform->Position(),
                                      float(machine.actualRotationSpeed));
    }

    void Drive() {
        const Vec3 place = machine.tankBody->Position();
        const Vec3 end = machine.pathDefinition->Points.at(currentMovingDirection)->Position();
        const float step = Time::Delta() * machine.actualSpeed;
        const bool arrives = (end - place).Length() <= step;
        machine.tankBody->SetPosition(arrives ? end : place + (end - place).Unit() * step);
        if (!arrives) return;
        currentMovingDirection = currentMovingDirection == Left ? Right : Left;
        machine.animator->SetInt("MovingDirection", GetAnimationDirection());
    }
};

void W02TankStateMachine::StateAttack::Update() {
    if (machine.railgun->isShooting) return;
    machine.actualtimeBetweenAttacks = machine.timeBetweenAttacks;
    Shift<StateMoving>();
}

void W02TankStateMachine::Start() {
    Add<StateMoving>(*this);
    Add<StateAttack>(*this);
    actualtimeBetweenAttacks = timeBetweenAttacks;
    StateMachineComponent::Start();

    const float facing = float(Random(0, 2) * 2 - 1);
    for (const char* name : {"Part_01", "Part_02"}) {
        const Ref<SceneObject> part = CommonTools::FindInHierarchy(tankBody, name);
        part->SetLocalScale({facing, part->LocalScale().y, part->LocalScale().z});
    }
    actualSpeed = speed;
    actualRotationSpeed = rotationSpeed;
}

float W02TankStateMachine::CalculateTargetAngle(Vec2 direction) {
    return Rotation(direction.Angle() + 180).Degrees();
}

void W02TankStateMachine::ThisFrameRotation(Vec2 direction, float rotationStep) {
    const float angle = cannon->LocalRotation().Degrees(), target = CalculateTargetAngle(direction);
    isLookingAtPlayer = std::abs(angle - target) < kCannonOnTarget;
    if (isLookingAtPlayer) return;
    const float turn = CannonTurn(angle, target, float(cannonRotationLimit), Time::Delta() * rotationStep);
    cannon->SetLocalRotation(Rotation(angle + turn));
}

void W02TankStateMachine::OnChangeIsFrozen(bool isFrozen) {
    actualSpeed = isFrozen ? speed / 2 : speed;
    actualRotationSpeed = isFrozen ? rotationSpeed / 2 : rotationSpeed;
}

void W02TankStateMachine::OnChangeIsPoison(bool isPoisoned) {
    actualSpeed = isPoisoned ? speed / kPoisonSlowsTank : speed;
    actualRotationSpeed = isPoisoned ? Round(float(rotationSpeed) / kPoisonSlowsTank) : rotationSpeed;
}
COMPONENT(W02TankStateMachine)
