#include "progression/continue_prompt.h"

#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/input/input_player.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/android_input.h"

// Returns how many players have just pressed the button that goes on. A client waits for its host instead.
int ContinuePrompt::Presses() {
    if (TorvexMultiplayer::IsClient() || Time::IsPaused()) return 0;
    return int(std::ranges::count_if(SessionData::FindInstance()->activePlayers, [](const auto& hero) {
        return hero->isLocalPlayer && hero->controller->WasPressed("Use2");
    }));
}

void ContinuePrompt::Enabled() {
    AndroidInput::OfferUseButton(true);
}
void ContinuePrompt::Disabled() {
    AndroidInput::OfferUseButton(false);
}
COMPONENT(ContinuePrompt)
