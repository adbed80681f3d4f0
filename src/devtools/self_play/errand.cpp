/*
 * Answers what the errands ask about the run, from the session, the screens and the connection as
 * they are at the moment of the call, and holds the list that ERRAND fills with a maker for each
 * errand.
 */
#include "devtools/self_play/errand.h"

#include "coop/overlays/ui_online_session_status.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "ui/ui_root.h"

// Returns true while a friend plays on another device, and the own hero is dead or away.
bool Bot::IsFriendPlaying() const {
    const Ref<SessionData> run = SessionData::FindInstance();
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<UIOnlineSessionStatus> wait = screens ? screens->onlineSessionStatusUi : nullptr;
    // The wait for a boss fight is enough by itself, even during a pause or with a hero; the test
    // below needs neither.
    if (wait && wait->Object().IsActive() && wait->lastTagSet == "OnlineSessionStatus.BossFight") return true;
    return !hero && run && !Time::IsPaused() && std::ranges::any_of(run->alivePlayers, [](const auto& one) {
        return !one->isLocalPlayer && !one->isDead && one->Object().IsActive();
    });
}

bool Bot::IsLed() const {
    return TorvexMultiplayer::IsClient() && !TorvexMultiplayer::GetRemotePlayer()->isDead;
}

void Bot::NoteProgress() {
    lastProgress = Time::Now();
}

Ref<InteractableItemUI> WindowToAnswer() {
    return EventSystem::Current() ? InteractableItemUI::Shown() : nullptr;
}

std::vector<Errand::Kind>& Errand::Kinds() {
    // Built at the first call, because errands register from other source files during static
    // initialisation, whose order between files isn't fixed.
    static std::vector<Kind> kinds;
    return kinds;
}
