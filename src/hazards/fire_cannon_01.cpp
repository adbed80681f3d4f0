/*
 * Lets one cannon go on in another's rhythm by copying its pause settings, ball speed and running
 * countdown.
 */
#include "hazards/fire_cannon_01.h"

void FireCannon_01::GetCopiedValues(const FireCannon_01& other) {
    pauseTime = other.pauseTime;
    minimumPauseTime = other.minimumPauseTime;
    maximumPauseTime = other.maximumPauseTime;
    ammoSpeed = other.ammoSpeed;
    currentTime = other.currentTime;
    wasFirstUpdate = other.wasFirstUpdate;
}
COMPONENT(FireCannon_01)
