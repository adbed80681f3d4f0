#include "hazards/traps/w03_laser_trap.h"

#include "enemies/enemy_time.h"
#include "engine/animation/animator.h"
#include "engine/physics/physics.h"
#include "hazards/check_player_trigger.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr float kFarthestWall = 500, kIntoWall = 0.2f; // units
}

void W03LaserTrap::Enabled() {
    if (animator->IsLive()) animator->SetTrigger("Reset");
}

void W03LaserTrap::Start() {
    StartLastingRoutine(MeasureSoon());
}

// Stretches the beam only after two frames, in which the room's unused openings are walled up.
Routine W03LaserTrap::MeasureSoon() {
    co_await EndOfFrame();
    co_await EndOfFrame();
    RaycastOppositeWall();
}

// Stretches the beam from its start to the wall across. Until then its end only says which way it points. The search
// for that wall begins a little farther on, outside the rock in which the trap sits.
void W03LaserTrap::RaycastOppositeWall() {
    SceneObject& beam = *rayTransform;
    const Vec2 start = startPointTransform->Position();
    const Vec2 along = (Vec2(endPointTransform->Position()) - start).Unit();
    const RayHit wall = Physics::Ray(rayStartPointTransform->Position(), along, kFarthestWall, kWalls);
    if (wall) {
        endPointTransform->SetPosition(wall.point);
        const float length = (wall.point - start).Length() + kIntoWall;
        beam.SetLocalScale({beam.LocalScale().x, length, 1});
    }
    beam.SetPosition(startPointTransform->Position());
}

// The trap shoots when a hero comes into the line of its beam. The trigger there always notices heroes, but hurts them
// only while it is enabled.
void W03LaserTrap::Update() {
    const bool isHeroInLine = checkPlayerTrigger->playerInside;
    if (isHeroInLine && animator->IsIn("Idle")) StartShot();
    actualGlaringTime -= EnemyDelta(); // seconds that are left of the shot
    const bool isOver = actualGlaringTime < 0;
    if (isOver)
        EndShot(); // changes nothing if that has been done
    else if (animator->IsIn("Fire"))
        checkPlayerTrigger->SetEnabled(true);
}

void W03LaserTrap::StartShot() {
    animator->SetBool("Fire", true);
    actualGlaringTime = glaringTime;
    if (!beamActivatedSound) return;
    const Ref<SceneObject> emitter = beamActivatedSound->Play(Object());
    if (emitter) emitter->SetPosition(Lerp(Position(), endPointTransform->Position(), 0.5f)); // the beam's middle
}

void W03LaserTrap::EndShot() {
    animator->SetBool("Fire", false);
    checkPlayerTrigger->SetEnabled(false);
}

// Called when its room falls asleep, too: a shot doesn't go on after that.
void W03LaserTrap::Disabled() {
    actualGlaringTime = 0;
    if (animator->IsLive()) {
        animator->SetBool("Fire", false);
        animator->Play("Idle");
    }
    checkPlayerTrigger->SetEnabled(false);
    // A sleeping trigger isn't told that the hero has left, and would hurt that hero anywhere after the return.
    if (!Object().IsActive()) checkPlayerTrigger->Forget();
}
COMPONENT(W03LaserTrap)

// A beam that ignores heroes and fires in a rhythm of its own.
class W03LaserTrapAlter : public W03LaserTrap {
public:
    float pauseTime = 0;       // seconds between two shots
    float actualPauseTime = 0; // seconds until the next
    FIELDS(pauseTime, actualPauseTime)

    void Update() override {
        if (animator->IsIn("Idle")) {
            actualPauseTime -= EnemyDelta();
            if (actualPauseTime < 0) StartShot();
        }
        if (!animator->IsIn("Fire")) return;
        checkPlayerTrigger->SetEnabled(true);
        actualGlaringTime -= Time::Delta();
        if (actualGlaringTime >= 0) return;
        EndShot();
        actualPauseTime = pauseTime;
    }
};
COMPONENT(W03LaserTrapAlter)
