/*
 * Takes back the request in `shouldShow` and shows the popup over a paused game.
 */
#include "presentation/devices/ui_invited_user_differs.h"

#include "core/game_options.h"
#include "engine/time.h"

COMPONENT(UIInvitedUserDiffers)

void UIInvitedUserDiffers::Show() {
    shouldShow = false;
    Object().SetActive(true);
    // A delta of zero means that time already stands still, so no second pause is asked for.
    if (Time::Delta() != 0) GameOptions::FindInstance()->PauseGame(false, false, false);
}
