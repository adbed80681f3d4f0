/*
 * Opens a fan of beams and follows it to its end. Enabled draws a direction for each beam, and
 * Update stretches the beams along these in each frame. The first beam's animator sets the pace
 * for all: late in Idle comes the burst, late in End the removal. Entries of `directions` match
 * `lasers` by index, so Disabled must empty the list before the next Enabled fills it.
 */
#include "hazards/w03_laser_explosion.h"

#include "combat/beams/laser_weapon.h"
#include "common/effects.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "presentation/sound/sound_trigger.h"

namespace {
constexpr int kFanRange = 300;      // units
constexpr float kOuterBeamPlay = 3; // the outermost beams stray this many times as far outward
constexpr float kNearlyOver = 0.8f; // of a beam's state
constexpr float kFanLingers = 0.3f; // seconds
}

void W03LaserExplosion::Enabled() {
    hasBurntOut = isGoingToBeDestroyed = false;
    const float step = (endAngle - startAngle) / float(lasers.size() + 1);
    for (size_t i = 0; i < lasers.size(); ++i) {
        // With a randomization of 5, the first beam strays by -15 to 5 degrees, the last by -5 to
        // 15, and those between by -5 to 5.
        const float play = Random(-angleUpDownRandomization * (i == 0 ? kOuterBeamPlay : 1),
                                  angleUpDownRandomization * (i + 1 == lasers.size() ? kOuterBeamPlay : 1));
        const Rotation turn(std::clamp(step * float(i + 1) + play, startAngle, endAngle) + wallBasicAngle);
        directions.push_back(turn * Vec2{1, 0});
        lasers[i]->GetComponentInChildren<Animator>(true)->SetBool("Visible", true);
        lasers[i]->SetLocalRotation(turn);
    }
}

void W03LaserExplosion::Update() {
    for (size_t i = 0; i < directions.size(); ++i)
        LaserWeapon::CalculateAndScaleBeamLength(lasers[i], lasersToScaleTransforms.at(i), directions[i], kFanRange,
                                                 LayerMask());
    if (lasers.empty()) return;
    const Animator& first = *lasers[0]->GetComponentInChildren<Animator>(true);
    if (first.StateTime() <= kNearlyOver) return;
    // The flag is set only once Idle is reached, and then keeps later frames from repeating the
    // burst.
    if (first.IsIn("Idle") && !std::exchange(hasBurntOut, true)) {
        Effects::Show(onDestroyParticle, Position());
        if (onExplosionSoundTrigger) onExplosionSoundTrigger->Play(Object());
    }
    // Destruction is delayed, so Update can come here again; the flag lets the removal start once.
    if (!first.IsIn("End") || std::exchange(isGoingToBeDestroyed, true)) return;
    if (disableInstead)
        Object().SetActive(false);
    else
        Destroy(Object(), kFanLingers);
}
COMPONENT(W03LaserExplosion)
