/*
 * Passes on to another device what happens to packages, challenges and screens. No pointer can be
 * sent, so a package is known by its position and a challenge by its place in the list, while the
 * stats box and the current screen are searched for under the UI root. If the receiver has no such
 * package, box or screen, the message has no effect.
 */
#include "coop/item_messages.h"

#include "coop/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/session_data.h"
#include "engine/scenes/scene.h"
#include "engine/ui/text.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "ui/actionable_ui.h"
#include "ui/page_stats_box.h"
#include "ui/ui_root.h"

MESSAGE(InteractableItemUsedMessage, 46)
MESSAGE(InteractableItemContentsMessage, 47)
MESSAGE(UIControlPassedOnMessage, 48)
MESSAGE(InteractableItemUIActionMessage, 49)
MESSAGE(SpeedChallengeEndMessage, 59)
MESSAGE(RewardOpenMessage, 60)
MESSAGE(UIActionMessage, 62)
MESSAGE(ComboChallengeMessage, 75)
MESSAGE(MarkNinjaContractTargetMessage, 80, ActsOn::Client)
MESSAGE(HeroStatsChallengeMessage, 81, ActsOn::Client)
MESSAGE(ForceBlueprintCollectorMessage, 83, ActsOn::Client)
MESSAGE(StreamChallengeFinishMessage, 84, ActsOn::Client)
MESSAGE(PageStatsBoxMessage, 85, ActsOn::Client)
MESSAGE(SpeedChallengeNextMessage, 86)
MESSAGE(EventUISubmitMessage, 91)
MESSAGE(EnableMonsterTrapMessage, 93, ActsOn::Client)
MESSAGE(EnableSkullTrapMessage, 94, ActsOn::Client)
MESSAGE(InteractableItemTrapStatusMessage, 95, ActsOn::Client)

// TODO: what a package holds, rewards, and a client that asks the host to open something.
void InteractableItemUsedMessage::Send(int playerIndex, const Component& interactableItem) {
    // The position stands for the item, so the receiver's copy must be at nearly the same place.
    SendValues(playerIndex, interactableItem.Position(), "", false, false);
}
void InteractableItemUsedMessage::Process() {
    if (TorvexMultiplayer::IsHost()) return;
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active())) {
        // Less than one unit apart counts as the same item, and depth is ignored: 0.6 and 0.7 give
        // 0.85, which matches, but 0.8 and 0.7 give 1.13.
        if ((Vec2(item->Position()) - interactableItemPosition).LengthSquared() >= 1) continue;
        // The user is set before the package opens. The first item near enough ends the search, so
        // one message opens one package.
        item->player = SessionData::FindInstance()->players.at(userPlayerIndex);
        return item->OpenPackage();
    }
}

void StreamChallengeFinishMessage::Process() {
    // The bonus goes to those whom this device lists as alive when the message arrives.
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        Inventory::OnGoToNextWorldFinishStreamBonus(hero);
}

void PageStatsBoxMessage::Send(const PageStatsBox& pageStatsBox) {
    const auto text = [&](size_t row) { return pageStatsBox.statsValues.at(row)->text; };
    const auto color = [&](size_t row) {
        const Color& shown = pageStatsBox.statsValues.at(row)->color;
        // Alpha isn't sent, and the receiver sets it to 1.
        return Vec3(shown.r, shown.g, shown.b);
    };
    SendValues(text(0), text(1), text(2), text(3), color(0), color(1), color(2), color(3),
               pageStatsBox.bestCombo->IsActiveSelf());
}
void PageStatsBoxMessage::Process() {
    const Ref<PageStatsBox> box = UIRoot::Get()->GetComponentInChildren<PageStatsBox>();
    // The box may not exist here yet, and then these values are dropped, not kept for later.
    if (!box) return;
    const auto show = [&](size_t row, const std::string& value, Vec3 color) {
        // The text comes from another device, so tags in it are escaped before it is shown.
        box->statsValues.at(row)->text = EscapeTags(value);
        box->statsValues.at(row)->color = {color.x, color.y, color.z, 1};
    };
    show(0, value1, color1);
    show(1, value2, color2);
    show(2, value3, color3);
    show(3, value4, color4);
    box->bestCombo->SetActive(bestCombo);
}

void HeroStatsChallengeMessage::Send(bool wasMet, const GameData::Challenge& challenge) {
    const auto& all = GameData::FindInstance()->challenges;
    // Addresses are compared, not contents, so the caller must pass the element of this list
    // itself and not a copy. The third challenge gives 2.
    auto place = std::ranges::find_if(all, [&](const GameData::Challenge& each) { return &each == &challenge; });
    SendValues(wasMet, place == all.end() ? 0 : place - all.begin());
}

// Only the host chooses how a run goes on.
void UIActionMessage::Process() {
    // The host ignores these messages, and a client takes them only from the member whose number
    // is the host's.
    if (TorvexMultiplayer::IsHost() || sender != TorvexMultiplayer::Lobby()->service.HostNumber()) return;
    if (const auto screen = UIRoot::Get()->GetComponentInChildren<ActionableUI>())
        screen->RemoteActionTaken(actionIndex);
}
