#include "coop/messages/item_messages.h"

#include "common/current.h"
#include "common/texts.h"
#include "coop/lobby/multiplayer_lobby.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/ui/text.h"
#include "hazards/dependent_object_spawner_on_start.h"
#include "hero/platformer_character_2d.h"
#include "npcs/death/death_ui.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "npcs/secret_entrance.h"
#include "npcs/shops/package_shop.h"
#include "progression/gameplay_tools.h"
#include "ui/actionable_ui.h"
#include "ui/panels/page_stats_box.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/popups/ui_event.h"
#include "ui/ui_root.h"

MESSAGE(PlayerStatsMessage, 25, ActsOn::Client)
MESSAGE(InteractableItemUsedMessage, 46)
MESSAGE(InteractableItemContentsMessage, 47)
MESSAGE(UIControlPassedOnMessage, 48)
MESSAGE(InteractableItemUIActionMessage, 49)
MESSAGE(SpeedChallengeEndMessage, 59)
MESSAGE(RewardOpenMessage, 60)
MESSAGE(UIActionMessage, 62)
MESSAGE(ComboChallengeMessage, 75)
MESSAGE(MarkNinjaContractTargetMessage, 80, ActsOn::Client)
MESSAGE(HeroStatsChallengeMessage, 81)
MESSAGE(ForceBlueprintCollectorMessage, 83, ActsOn::Client)
MESSAGE(StreamChallengeFinishMessage, 84, ActsOn::Client)
MESSAGE(PageStatsBoxMessage, 85, ActsOn::Client)
MESSAGE(SpeedChallengeNextMessage, 86)
MESSAGE(EventUISubmitMessage, 91)
MESSAGE(EnableMonsterTrapMessage, 93, ActsOn::Client)
MESSAGE(EnableSkullTrapMessage, 94, ActsOn::Client)
MESSAGE(InteractableItemTrapStatusMessage, 95, ActsOn::Client)
MESSAGE(ContractTimeMessage, 104, ActsOn::Client)

namespace {
constexpr float kItemWithin = 5; // units from the place that a message names
constexpr int kMostSkulls = 8;
constexpr size_t kLongestStat = 200; // letters of one line in the page's summary

// Returns the item nearest to that place. Of two in the very same place, the last one has just replaced the other.
template <class Item> Ref<InteractableItem> Nearest(const std::vector<Ref<Item>>& items, Vec2 place, float within) {
    Ref<InteractableItem> nearest;
    float least = within;
    for (const Ref<Item>& item : items) {
        const float distance = (Vec2(item->Position()) - place).Length();
        const bool isNearest = distance < within && distance <= least;
        if (!isNearest) continue;
        least = distance;
        nearest = item;
    }
    return nearest;
}

Ref<InteractableItem> ItemNear(Vec2 place) {
    return Nearest(FindAllIn<InteractableItem>(Scenes::Active()), place, kItemWithin);
}
bool IsItemToAppearNear(Vec2 place) {
    return bool(Nearest(FindAllIn<InteractableItem>(Scenes::Active(), Inactive::Include), place, kItemWithin));
}

// Returns the item at that place if it can be a trap. One that is marked as a trap stays locked until it is sprung, and
// that takes a spawner.
Ref<InteractableItem> FindItemForTrap(Vec2 place) {
    const Ref<InteractableItem> item = ItemNear(place);
    if (!item || item->GetComponent<SketchTrapObjectSpawner>()) return item;
    LogWarning("The host sets a trap in ", item->Name(), ", which can hold none");
    return {};
}

// A challenge leaves its package out of sight above the hero who has won, and the hero goes on.
Ref<InteractableItem> RewardPackage(Vec2 place) {
    std::vector<Ref<Package>> packages = SessionData::FindInstance()->GetComponentsInChildren<Package>();
    std::erase_if(packages, [](const Ref<Package>& package) { return !package->challengeRewardPackage; });
    return Nearest(packages, place, INFINITY);
}

Ref<InteractableItem> FindUsedItem(const InteractableItemUsedMessage& used) {
    const Vec2 place = used.interactableItemPosition;
    return used.isPackageChallengeReward ? RewardPackage(place) : ItemNear(place);
}

std::string TellNotFound(Vec2 place) {
    return "InteractableItem not found near position " + CommonTools::ToStringCultureInvariant(place);
}

// Returns the item that a client wants to open for its hero. Returns none, and logs why, if it may not.
Ref<InteractableItem> FindItemForClient(const InteractableItemUsedMessage& asked) {
    const Ref<InteractableItem> item = FindUsedItem(asked);
    if (!item) {
        LogWarning(TellNotFound(asked.interactableItemPosition));
        return nullptr;
    }
    const bool isSecretDoor = As<SecretEntrance>(item.Get()); // which the host judges by itself
    if (!item->IsLocked() && !isSecretDoor) return item;
    LogWarning("The client may not open ", item->Name());
    return nullptr;
}

// A client asks this host to open an item for its hero. By now that may be impossible: the item may have been used up,
// or the host may have left the room.
void OpenForClient(const InteractableItemUsedMessage& asked) {
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(size_t(asked.userPlayerIndex));
    if (!InteractableItem::MayHeroesOpen()) return; // nobody can just now
    const bool canHeOpen = !hero->isLocalPlayer && IsInPlay(hero) && !InteractableItemUI::Shown();
    if (!canHeOpen) return LogWarning("The client can't open anything for hero ", asked.userPlayerIndex, " now");
    const Ref<InteractableItem> item = FindItemForClient(asked);
    if (!item) return;
    item->player = hero;                     // for whom it opens
    ProtectOtherHero(asked.userPlayerIndex); // whose view its window covers, too
    item->OpenPackage();
}

// A client may still see the boss fall while its host opens the box that he leaves.
bool IsStillToAppear(const InteractableItemUsedMessage& opened) {
    return !opened.isPackageChallengeReward && IsItemToAppearNear(opened.interactableItemPosition);
}

// The item opens as soon as it is there. No other message is read before, unless that takes too long.
void OpenOnceItIsThere(const InteractableItemUsedMessage& opened) {
    const auto isItemThere = [place = opened.interactableItemPosition] { return bool(ItemNear(place)); };
    const auto open = [copy = opened]() mutable { copy.Process(); };
    TorvexMultiplayer::Get()->ReadOnWhen(isItemThere, open);
}

// The host waits behind a window that only this client's player could close. It closes without him.
void GiveUpOpening(const InteractableItemUsedMessage& opened, const PlatformerCharacter2D& hero) {
    if (hero.isLocalPlayer) InteractableItemUIActionMessage::Send(kCloseAction, "");
    LogError(TellNotFound(opened.interactableItemPosition));
}

// The same window opens here as on the host, with the same things in it.
void OpenSameWindow(InteractableItem& item, const InteractableItemUsedMessage& opened,
                    const Ref<PlatformerCharacter2D>& hero) {
    item.player = hero;
    ProtectOtherHero(opened.userPlayerIndex);
    InteractableItemUI::FinishClosing(); // the last window has closed on the host, whose next words are for the new one
    item.jsonContent = opened.jsonContent;
    if (Package* package = As<Package>(&item)) package->flawlessVictory = opened.isFlawless;
    item.OpenPackage();
}

// The host has opened an item, for its own hero or for this client's.
void OpenLikeHost(const InteractableItemUsedMessage& opened) {
    const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->players.at(size_t(opened.userPlayerIndex));
    PauseMenuPanel::GiveWay();
    const Ref<InteractableItem> item = FindUsedItem(opened);
    if (item)
        OpenSameWindow(*item, opened, hero);
    else if (IsStillToAppear(opened))
        OpenOnceItIsThere(opened);
    else
        GiveUpOpening(opened, *hero);
}
}

void ProtectOtherHero(int playerIndex) {
    SessionData::FindInstance()->players.at(size_t(1 - playerIndex))->AddHideMapInvulnerability();
}

void InteractableItemUsedMessage::Send(int playerIndex, InteractableItem& item) {
    const Package* package = As<Package>(&item);
    const bool isFlawlessPackage = package && package->flawlessVictory;
    const std::string contents = TorvexMultiplayer::IsHost() ? item.ToJson() : ""; // the host decides what is in it
    SendValues(playerIndex, item.Position(), contents, item.challengeRewardPackage, isFlawlessPackage);
}

// A client asks, and the host answers with the same message once it has opened the item.
void InteractableItemUsedMessage::Process() {
    if (TorvexMultiplayer::IsHost())
        OpenForClient(*this);
    else
        OpenLikeHost(*this);
}

// A window is open on both devices, and only one player steers it. The friend, whose turn it was, hands it over.
void UIControlPassedOnMessage::Process() {
    const Ref<InteractableItemUI> window = InteractableItemUI::Shown();
    if (!window) return;
    if (window->IsOurs()) return LogWarning("The other device passes on a window that is not its own");
    window->ControlPassedOn();
}

// The other player has done something in the window that is open on both devices. Only Death's challenge, which his
// device has drawn, may come before the window is open here.
void InteractableItemUIActionMessage::Process() {
    const std::string text(json); // a copy, because the window may answer, and the answer is written into this message
    const bool isDeathsChallenge = actionIndex == kChoiceAction; // no other window sends that
    if (isDeathsChallenge) return UIRoot::Get()->GetComponentInChildren<DeathUI>(kInactiveToo)->ReceiveChoice(text);
    if (const Ref<InteractableItemUI> window = InteractableItemUI::Shown()) window->ReceiveAction(actionIndex, text);
}

void InteractableItemTrapStatusMessage::Send(const InteractableItem& item) {
    SendValues(item.isSkullTrap, item.isMonsterTrap, item.Position());
}
// The host has decided whether the item is a trap, and of which kind.
void InteractableItemTrapStatusMessage::Process() {
    const bool isTrap = isSkullTrap || isMonsterTrap;
    const Ref<InteractableItem> item =
        isTrap ? FindItemForTrap(interactableItemPosition) : ItemNear(interactableItemPosition);
    if (!item) return;
    item->isSkullTrap = isSkullTrap;
    item->isMonsterTrap = isMonsterTrap;
}

void EnableMonsterTrapMessage::Send(int playerIndex, const InteractableItem& item) {
    SendValues(playerIndex, item.Position());
}
// This box has turned into a monster on the host, and does so here, too.
void EnableMonsterTrapMessage::Process() {
    const Ref<InteractableItem> item = FindItemForTrap(interactableItemPosition);
    if (!item) return;
    item->isMonsterTrap = true;
    item->EnablePackageMonster();
}

void EnableSkullTrapMessage::Send(int playerIndex, const InteractableItem& item, int skullsNumber) {
    SendValues(playerIndex, skullsNumber, item.Position());
}
// A hero has sprung this trap on the host. It springs here, too, with as many skulls.
void EnableSkullTrapMessage::Process() {
    if (numberOfSkulls < 0 || numberOfSkulls > kMostSkulls)
        return LogWarning("No trap holds ", numberOfSkulls, " skulls");
    const Ref<InteractableItem> item = FindItemForTrap(interactableItemPosition);
    if (!item) return;
    item->isSkullTrap = true;
    item->GetComponent<SketchTrapObjectSpawner>()->numberOfObjectsToSpawn = numberOfSkulls;
    item->EnableSkullTrap();
}

void ForceBlueprintCollectorMessage::Process() {
    if (const Ref<PackageShop> shop = FindFirstIn<PackageShop>(Scenes::Active(), Inactive::Include))
        shop->forcedBlueprint = true;
}

void StreamChallengeFinishMessage::Process() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        Inventory::OnGoToNextWorldFinishStreamBonus(hero);
}

// Sends the four lines of the page's summary as the host's screen shows them.
void PageStatsBoxMessage::Send(const PageStatsBox& pageStatsBox) {
    const auto text = [&](size_t row) { return pageStatsBox.statsValues.at(row)->text; };
    const auto color = [&](size_t row) {
        const Color& shown = pageStatsBox.statsValues.at(row)->color;
        return Vec3(shown.r, shown.g, shown.b);
    };
    SendValues(text(0), text(1), text(2), text(3), color(0), color(1), color(2), color(3),
               pageStatsBox.bestCombo->IsActiveSelf());
}
// Shows a line of the page's summary as it is on the host's screen.
static void ShowStat(Text& line, const std::string& value, Vec3 color) {
    line.text = EscapeTags(value);
    line.color = {color.x, color.y, color.z, 1};
}

// The summary of a finished page shows the host's values.
void PageStatsBoxMessage::Process() {
    const Ref<PageStatsBox> box = UIRoot::Get()->GetComponentInChildren<PageStatsBox>();
    if (!box) return;
    for (const std::string& value : {value1, value2, value3, value4})
        if (value.size() > kLongestStat) throw GameError("the host's page summary is endless");
    ShowStat(*box->statsValues.at(0), value1, color1);
    ShowStat(*box->statsValues.at(1), value2, color2);
    ShowStat(*box->statsValues.at(2), value3, color3);
    ShowStat(*box->statsValues.at(3), value4, color4);
    box->bestCombo->SetActive(bestCombo);
}

void PlayerStatsMessage::Send(const GameData::Challenge& challenge, int reached) {
    SendValues(GameplayTools::GetChallengeType(&challenge), reached);
}

void HeroStatsChallengeMessage::Send(bool wasMet, const GameData::Challenge& challenge, int player) {
    SendValues(wasMet, GameplayTools::GetChallengeType(&challenge), player);
}

// A window that isn't open has nothing to close, and would end somebody else's pause.
void EventUISubmitMessage::Process() {
    const Ref<SceneObject> window = UIRoot::Get()->guiEvent;
    if (window->IsActive()) window->GetComponent<UIEvent>()->OnClickSubmit();
}

namespace {
// Returns the open screen on which the players choose how the run goes on, if there is one.
Ref<ActionableUI> OpenChoiceScreen() {
    return UIRoot::Get()->GetComponentInChildren<ActionableUI>();
}

// No other message is read before, unless that takes too long.
void ChooseOnceScreenIsOpen(int choice) {
    const auto isScreenOpen = [] { return bool(OpenChoiceScreen()); };
    const auto choose = [choice] { OpenChoiceScreen()->RemoteActionTaken(choice); };
    TorvexMultiplayer::Get()->ReadOnWhen(isScreenOpen, choose);
}
}

// The host has chosen how the run goes on, which only a host may do. This client chooses the same as soon as the screen
// for that is open here. If none is to come, nothing happens.
void UIActionMessage::Process() {
    const bool isFromHost = TorvexMultiplayer::IsClient() && sender == TorvexMultiplayer::Lobby()->service.HostNumber();
    if (!isFromHost) return LogWarning("A client chooses how the run goes on");
    const Ref<ActionableUI> screen = OpenChoiceScreen();
    const bool isScreenToCome = SessionData::FindInstance()->IsNobodyLeft(); // the last hero may still be falling here
    if (screen)
        screen->RemoteActionTaken(actionIndex);
    else if (isScreenToCome)
        ChooseOnceScreenIsOpen(actionIndex);
}
