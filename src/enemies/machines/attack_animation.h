#pragma once
#include "engine/animation/animator.h"

// Returns true when the attack that the trigger "Shoot" began is over. An attack that was cut short, or that played
// while its machine was switched off, counts as over too.
inline bool IsBackInIdle(const Animator& animator) {
    return animator.IsIn("Idle") && !animator.InTransition() && !animator.GetBool("Shoot");
}
