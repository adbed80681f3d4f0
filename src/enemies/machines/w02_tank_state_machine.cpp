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

// Returns how far the cannon turns toward `target`, at most `step`. It never aims into the band round straight down: it
// goes the long way, and waits at the band's edge for a target inside.
float CannonTurn(float angle, float target, float limit, float step) {
    if (angle == kCannonDown || target == kCannonDown) return 0;
    if (target < limit || target > 180 - limit) {
        const bool isSameSide = (angle < kCannonDown) == (target < kCannonDown);
        return (target > angle) == isSameSide ? step : -step;
    }
    const float sense = target < kCannonDown ? 1 : -1;
    const float edge = target < kCannonDown ? limit : 180 - limit;
    if (std::abs(angle - edge) <= kCannonParked) return 0;
    return sense * std::min(step, Rotation(sense * (edge - angle)).Degrees()); // a long frame must not pass the edge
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
