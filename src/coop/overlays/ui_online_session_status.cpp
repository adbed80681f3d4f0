/*
 * Counts how long the local player holds on, and turns a wait into its end or into another text.
 * Each Update runs in the same order: first the holding, then the change of tag, then the texts.
 * Both labels are built anew from lastTagSet and timeHoldingUse2, so a change to either is seen in
 * the same frame.
 */
#include "coop/overlays/ui_online_session_status.h"

#include "common/button_glyphs.h"
#include "common/texts.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/overlays/player_name.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/input/touch_controls.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

COMPONENT(UIOnlineSessionStatus)

namespace {
constexpr float kGivesUp = 3;     // seconds of holding
constexpr float kDotEvery = 0.5f; // seconds; the dots show that the holding counts

bool HasClientLoaded() {
    return TorvexMultiplayer::Get()->remotePlayerGameState == GameMaster::GameState::AwaitingForContinue;
}

void GiveUpWaiting() {
    if (TorvexMultiplayer::IsHost())
        TorvexMultiplayer::Lobby()->SendFriendAway();
    else
        GameMaster::gm->ForceQuitToMainMenu();
}
}

void UIOnlineSessionStatus::EnableAndSetMessage(const std::string& tag) {
    lastTagSet = tag;
    Object().SetActive(true);
    // The tag must be set before this, because the main text is looked up by it.
    RefreshTexts();
}

void UIOnlineSessionStatus::Update() {
    LetPlayerGiveUp();
    NoticeThatClientHasLoaded();
    RefreshTexts();
}

// Whoever holds the key Use2 for long enough waits no longer.
void UIOnlineSessionStatus::LetPlayerGiveUp() {
    // One frame without holding starts the count again, so short presses never add up. Unscaled
    // time counts even while the game's time stands still.
    timeHoldingUse2 = IsHolding() ? timeHoldingUse2 + Time::UnscaledDelta() : 0;
    const bool hasGivenUp = timeHoldingUse2 > kGivesUp;
    if (!hasGivenUp) return;
    // A key that stays down would otherwise give up again in the next frame.
    timeHoldingUse2 = 0;
    GiveUpWaiting();
}

// From then on only the client's player is awaited, who has yet to press Continue.
void UIOnlineSessionStatus::NoticeThatClientHasLoaded() {
    // Other waits keep their tag. Once replaced, the tag no longer matches, so this happens once
    // for each wait.
    if (lastTagSet == kClientIsLoading && HasClientLoaded())
        lastTagSet = "OnlineSessionStatus.AwaitingForTheOtherPlayerToContinue";
}

bool UIOnlineSessionStatus::IsHolding() const {
    return TorvexMultiplayer::GetLocalPlayer()->controller->IsHeld("Use2") || middleScreenTouchRegion->IsHeld();
}

void UIOnlineSessionStatus::RefreshTexts() {
    SayWhatIsAwaited();
    SayHowToGiveUp();
}

void UIOnlineSessionStatus::SayWhatIsAwaited() {
    std::string message = LocalizedText(lastTagSet);
    CommonTools::ReplaceAll(message, "[#PLAYER_NAME]", PlayerName(TorvexMultiplayer::GetRemotePlayerIndex()));
    mainMessage->text = message + "\n" + LocalizedText("OnlineSessionStatus.PleaseWait");
}

// Names the key that ends the wait. A row of dots grows while it is held.
void UIOnlineSessionStatus::SayHowToGiveUp() {
    const bool isTouched = UIButtons::DeviceInUse() == InputKind::Touch;
    const std::string hint = LocalizedText(isTouched ? "OnlineSessionStatus.HoldToDisconnect.Mobile.Touch"
                                                     : "OnlineSessionStatus.HoldToDisconnect.Mobile");
    // The division is cut to a whole number: 1.7 seconds give 3.4, so three dots.
    disconnectMessage->text = CommonTools::ReplaceActionIdWithSpriteKey(hint, TorvexMultiplayer::GetLocalPlayer()) +
                              std::string(size_t(timeHoldingUse2 / kDotEvery), '.');
}
