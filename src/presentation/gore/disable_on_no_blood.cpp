/*
 * Reads the option only in `Created`, so a later change of it does not switch the object here.
 */
#include "presentation/gore/disable_on_no_blood.h"

#include "core/settings/game_options.h"

void DisableOnNoBlood::Created() {
    if (GameOptions::noBloodMode) Object().SetActive(false);
}
COMPONENT(DisableOnNoBlood)
