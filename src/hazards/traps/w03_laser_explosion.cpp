#include "hazards/traps/w03_laser_explosion.h"

#include "combat/beams/laser_weapon.h"
#include "common/parts/effects.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr int kFanRange = 300;      // units
constexpr float kOuterFreedom = 3;  // the outer beams stray so much farther outward
constexpr float kNearlyOver = 0.8f; // of an animator's state
constexpr float kFanLingers = 0.3f; // seconds
}

// Begins anew, because the fan comes from a pool.
void W03LaserExplosion::Enabled() {
    hasBurst_ = isGoingToBeDestroyed = false;
    activeRemovalParticles = nullptr;
}

// Draws a beam's angle, a little off its even place. The outer ones may stray more outward, but none leaves the fan.
float W03LaserExplosion::DrawAngle(size_t beam) const {
    const bool isFirst = beam == 0, isLast = beam + 1 == lasers.size();
    const float towardStart = angleUpDownRandomization * (isFirst ? kOuterFreedom : 1);
    const float towardEnd = angleUpDownRandomization * (isLast ? kOuterFreedom : 1);
    const float angle = EvenAngle(beam) + Random(-towardStart, towardEnd);
    return std::min(std::max(angle, startAngle), endAngle);
}

// Returns where a beam would be if all were spread evenly over the fan, with gaps at both ends.
float W03LaserExplosion::EvenAngle(size_t beam) const {
    const float gap = (endAngle - startAngle) / float(lasers.size() + 1);
    return startAngle + gap * float(beam + 1);
}

// Points each beam in a direction of its own, away from the wall, and shows it.
void W03LaserExplosion::Spread() {
    for (size_t i = 0; i < lasers.size(); ++i) {
        const Rotation turn(DrawAngle(i) + wallBasicAngle);
        directions.push_back(turn * Vec2(1, 0));
        lasers[i]->GetComponentInChildren<Animator>()->SetBool("Visible", true);
        lasers[i]->SetLocalRotation(turn);
    }
}

// The beams spring out, burst as they are full, and end when they have faded.
void W03LaserExplosion::Update() {
    if (lasers.empty()) return;
    if (directions.empty()) Spread(); // not in Enabled: the wall's angle is only set after that
    StretchToWalls();

    const Animator& first = *lasers[0]->GetComponentInChildren<Animator>();
    if (!hasBurst_ && first.HasPassed("Idle", kNearlyOver)) Burst();
    if (!isGoingToBeDestroyed && first.HasPassed("End", kNearlyOver)) End();
}

void W03LaserExplosion::StretchToWalls() const {
    for (size_t i = 0; i < lasers.size(); ++i)
        LaserWeapon::CalculateAndScaleBeamLength(lasers[i], lasersToScaleTransforms.at(i), directions[i], kFanRange,
                                                 {});
}

void W03LaserExplosion::Burst() {
    hasBurst_ = true;
    activeRemovalParticles = Effects::Show(onDestroyParticle, Position());
    if (onExplosionSoundTrigger) onExplosionSoundTrigger->Play(Object());
}

void W03LaserExplosion::End() {
    isGoingToBeDestroyed = true;
    if (disableInstead)
        Object().SetActive(false);
    else
        Destroy(Object(), kFanLingers);
}
COMPONENT(W03LaserExplosion)
