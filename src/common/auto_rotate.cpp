/*
 * Turns its object a little in each Update, by unscaled time.
 */
#include "common/auto_rotate.h"

#include "engine/time.h"

void AutoRotate::Update() {
    Object().SetLocalRotation(Rotation(Object().LocalRotation().Degrees() + degreesPerSecond * Time::UnscaledDelta()));
}
COMPONENT(AutoRotate)
