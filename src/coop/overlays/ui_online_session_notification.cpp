#include "coop/overlays/ui_online_session_notification.h"

#include "common/texts.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(UIOnlineSessionNotification)

namespace {
constexpr float kShortest = 3;                        // seconds
constexpr float kToNotice = 1, kPerLetter = 1 / 15.f; // seconds that slow readers need while it stands still
constexpr float kLongestStep = 0.05f; // seconds: people come and go while a page loads, which must not swallow it
constexpr float kMoving = 0.1f;       // the share of its time in which a notice comes, and in which it leaves
constexpr float kWay = 200;           // units

// Returns for how many seconds such a text is shown. It can only be read while it stands still.
float SecondsFor(const std::string& text) {
    const float toRead = kToNotice + kPerLetter * float(text.size());
    const float shareOfStandingStill = 1 - 2 * kMoving;
    return std::max(kShortest, toRead / shareOfStandingStill);
}
}

// Shows a notice for as long as it takes to read it.
void UIOnlineSessionNotification::EnableAndSetMessage(const std::string& tag, const std::string& playerName) {
    lastTagSet = tag;
    message->text = LocalizedText(tag);
    CommonTools::ReplaceAll(message->text, "[#PLAYER_NAME]", EscapeTags(playerName));
    length_ = SecondsFor(message->text);
    currentNotificationProgress = 0;
    Place();
    Object().SetActive(true);
}

void UIOnlineSessionNotification::Update() {
    currentNotificationProgress += std::min(Time::UnscaledDelta(), kLongestStep) / length_;
    Place();
    if (currentNotificationProgress > 1) Object().SetActive(false);
}

// The notice comes from the right and leaves upwards.
void UIOnlineSessionNotification::Place() const {
    const float timeLeft = 1 - currentNotificationProgress;
    const float wayStillToCome = std::max(0.f, 1 - currentNotificationProgress / kMoving); // from 1 to 0
    const float wayGone = std::max(0.f, 1 - timeLeft / kMoving);                           // from 0 to 1
    slip->alpha = 1 - wayStillToCome - wayGone;
    slip->Object().SetLocalPosition({kWay * wayStillToCome, kWay * wayGone});
}
