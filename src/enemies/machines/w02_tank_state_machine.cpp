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
constexpr float kCannonDown = 90, kCannonUp = 270;      // degrees; it points left at 0
constexpr float kPoisonSlowsTank = 1.4f;

// Turns an angle of the cannon, which is 0 to the left and 90 straight down, into one that is 0 straight up, 90 to the
// left and -90 to the right. Counted like that, it only jumps where the cannon never points, straight down.
float FromTop(float angle) {
    return Rotation(angle - kCannonUp).Signed();
}

// Returns this frame's turn toward the angle at which the cannon waits for a hero who is too low for it.
float TurnToWait(float now, float waitsAt, float step) {
    const float wayLeft = waitsAt - now;
    const bool isThere = std::abs(wayLeft) <= kCannonParked;
    return isThere ? 0 : std::clamp(wayLeft, -step, step);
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

// The tank begins to drive at once. Ice and poison slow it down later: they change only the `actual` speeds.
void W02TankStateMachine::Start() {
    actualSpeed = speed;
    actualRotationSpeed = rotationSpeed;
    actualtimeBetweenAttacks = timeBetweenAttacks;
    Add<StateMoving>(*this);
    Add<StateAttack>(*this);
    StateMachineComponent::Start();
    LookToRandomSide();
}

// The parts are drawn looking right, and are mirrored to look left.
void W02TankStateMachine::LookToRandomSide() {
    const bool looksRight = Random(0, 2) == 1;
    const float facing = looksRight ? 1 : -1;
    for (const char* name : {"Part_01", "Part_02"}) {
        const Ref<SceneObject> part = CommonTools::FindInHierarchy(tankBody, name);
        part->SetLocalScale({facing, part->LocalScale().y, part->LocalScale().z});
    }
}

float W02TankStateMachine::CalculateTargetAngle(Vec2 direction) {
    return Rotation(direction.Angle() + 180).Degrees();
}

// The cannon follows the hero by `rotationStep` degrees a second. It stops, and may fire, once it nearly points at him.
void W02TankStateMachine::ThisFrameRotation(Vec2 direction, float rotationStep) {
    const float hero = CalculateTargetAngle(direction);
    isLookingAtPlayer = std::abs(cannon->LocalRotation().Degrees() - hero) < kCannonOnTarget;
    const bool isHeroStraightBelow = hero == kCannonDown; // then neither side is nearer
    if (!isLookingAtPlayer && !isHeroStraightBelow) TurnCannon(FromTop(hero), Time::Delta() * rotationStep);
}

// Turns the cannon toward a hero, over the top if need be, and on his side no further down than it can.
void W02TankStateMachine::TurnCannon(float heroFromTop, float step) {
    const float angle = cannon->LocalRotation().Degrees(), fromTop = FromTop(angle);
    const float lowest = 90 + float(cannonRotationLimit); // from the top, on both sides
    const bool isInReach = std::abs(heroFromTop) < lowest;
    const float turn = isInReach ? std::copysign(step, heroFromTop - fromTop)
                                 : TurnToWait(fromTop, std::copysign(lowest, heroFromTop), step);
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
