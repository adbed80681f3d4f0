#include "npcs/interactable_item_ui.h"

#include "combat/combo_system.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "coop/messages/item_messages.h"
#include "coop/overlays/ui_coop_player_frame.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/end_world_panel.h"
#include "core/run/run_life_cycle.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/render/kept_picture.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "presentation/devices/device_popups.h"
#include "presentation/sound/play_sound_on_button_action.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/popups/ui_killed_bosses_comic_unlocked.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/world.h"

#include <charconv>

namespace {
constexpr int kSwapImage = 0, kSwapActionId = 12; // of the prompts
constexpr float kHiddenAt = 0.8f;                 // of the closing animation
constexpr float kAutoAcceptAfter = 1.2f;          // seconds
constexpr float kFollowsWithin = 0.2f;            // seconds
constexpr int kVoteOptions = 3;
constexpr int kBonusRolls = 100; // what a hero finds in a box besides depends on a roll

double lastClosed = -1; // when the last window did

bool AreTwoAlive() {
    return SessionData::FindInstance()->alivePlayers.size() > 1;
}

bool HasSecondHeroLeft() {
    const SessionData& session = *SessionData::FindInstance();
    return !session.IsCoOp() || (IsPlayedOnline() && !session.players.back()->IsConnected());
}

// No message goes out until a friend who joins has got the run.
bool IsFriendWaitingForRun() {
    return TorvexMultiplayer::Get()->clientNeedsInitialWorldData;
}

void HideHudButVitals() {
    GameplayTools::InGameUI(/*general=*/false, /*health=*/true, /*ink=*/true);
}

// Returns whether the other player may do that in the window that both see. As a rule, that has to be his own hero's.
bool MayPeerDo(int actionIndex, bool isPeersWindow) {
    const bool isPeerHost = TorvexMultiplayer::IsClient();
    if (actionIndex == kBonusAction) return isPeerHost; // only the host rolls what is found in a box besides
    if (actionIndex == kStoryRoomAction) return true;   // either player may go on from the author's window
    const bool saysWhatWindowHolds = std::ranges::count(kHostActions, actionIndex) > 0;
    const bool isHostsDecision = isPeerHost && saysWhatWindowHolds;
    return isPeersWindow || isHostsDecision;
}

// The first victory over a main boss has a screen of its own, which shows what it unlocks. All others have a cutscene.
void ShowEndOfBook(bool isFirstVictory) {
    const Ref<UIKilledBossesComicUnlocked> unlocked = UIRoot::Get()->uiComicUnlocked;
    if (!isFirstVictory || !unlocked) return Hud()->endWorldCutscene->SetActive(true);
    unlocked->killedBoss = EndWorldPanel::bossNumber; // of the main boss who died last
    unlocked->world = World::FindInstance()->worldIndex;
    unlocked->Object().SetActive(true);
}

void EndBook(bool isFirstVictory) {
    World::FindInstance()->EndComic();
    if (TorvexMultiplayer::IsClient())
        TorvexMultiplayer::Get()->isAwaitingForWorldData = true; // the host sends the next book's first page
    ShowEndOfBook(isFirstVictory);
}

// The button that has closed a window does nothing else until it is released.
void IgnoreHeldButtons(PlatformerCharacter2D& hero) {
    hero.blockUseInput = true;
    hero.userControl->uiBlockJump = true;
}

// A hero gets all his guns loaded while a window is open.
void LoadGuns(const PlatformerCharacter2D& hero) {
    for (const Ref<Firearm>& gun : hero.playerWeaponController->GetFirearms()) gun->InstantReloadStart();
}

// The next gun replaces the one in hand, even if the player had marked his other one for an offer that he didn't take.
void MarkGunInHand(const PlatformerCharacter2D& hero) {
    if (const Ref<Firearm> gun = GunInHand(hero)) hero.playerWeaponController->chosenSlot = gun->slot;
}
}

Ref<InteractableItemUI> InteractableItemUI::Shown() {
    const Ref<UIRoot> screens = UIRoot::Get();
    return screens ? screens->GetComponentInChildren<InteractableItemUI>() : nullptr;
}

Ref<PlatformerCharacter2D> InteractableItemUI::DisplayedHero() const {
    const auto& heroes = SessionData::FindInstance()->activePlayers;
    return heroes.at(size_t(displayedPlayerIndex) < heroes.size() ? size_t(displayedPlayerIndex) : 0); // one may leave
}

Ref<InputPlayer> InteractableItemUI::CurrentController() const {
    return GameMaster::HandsFor(*DisplayedHero());
}

bool InteractableItemUI::IsOurs() const {
    return DisplayedHero()->isLocalPlayer;
}

bool InteractableItemUI::IsFriendOnline() {
    return TorvexMultiplayer::Get()->isOnlineMultiplayer;
}

// Says what the window is about, and for which hero it opens.
void InteractableItemUI::SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) {
    displayedInteractableItem = package;
    displayedPlayerIndex = playerIndex;
    hasItem = bool(package);
}

// Called when the window opens. The game waits until it is closed.
void InteractableItemUI::Enabled() {
    buttons = UIRoot::Get()->UIButtons();
    ForgetLastVisit();
    GameMaster::gm->Pause(Object());
    if (!OpensUnasked()) IgnorePressesFor(kDoubleClick); // to jump and to accept are the same key
    ClearScreen();
    SelectFirstButton();
    AssignSoundsOnButtonAction();
}

// The same window opens again and again.
void InteractableItemUI::ForgetLastVisit() {
    wasControlPassedOn = false;
    wasAutoAccepted = false;
    isClosing = false;
    timeIsVisible = 0;
    if (const Ref<CanvasGroup> widgets = GetComponent<CanvasGroup>()) widgets->interactable = true; // until it closes
}

// The window needs the middle of the screen for itself, and offers prompts of its own at the lower edge.
void InteractableItemUI::ClearScreen() {
    Renderer::SkipFirstPicture(); // the window's texts and places are only right in the second one
    buttons->Object().SetActive(true);
    buttons->DeactivateAllButtons();
    if (HidesHud()) HideHudButVitals();
    Hud()->HideGuiElementsInScreenCenter();
}

// A window that the friend steers locks its buttons in its first update, and none of them may be pressed before.
void InteractableItemUI::SelectFirstButton() {
    if (IsOurs())
        StartRoutine(highlightButtonNextFrame());
    else
        EventSystem::SelectNothing();
}

// The page's end opens the rewards that are left, and some windows lead to another. Else a hero has pressed the use
// key, and is quick.
bool InteractableItemUI::OpensUnasked() const {
    return World::FindInstance()->waitingForRewardsCollection || std::abs(Time::Now() - lastClosed) < kFollowsWithin;
}

void InteractableItemUI::IgnorePressesFor(float seconds) const {
    GetComponent<ReadingTime>()->Begin(seconds);
}

bool InteractableItemUI::WasPressed(std::string_view action) const {
    const bool isMeantForPopup = GameOptions::FindInstance()->blockInput;
    return CurrentController()->WasPressed(action) && !ReadingTime::IsRunning() && !isMeantForPopup;
}

// Called when the window is gone. The middle of the screen is free again; the HUD comes back in ReturnToPlay.
void InteractableItemUI::Disabled() {
    lastClosed = Time::Now(); // a window that opens at once hasn't been asked for
    const Ref<UIRoot> screens = UIRoot::Get();
    if (!screens || !buttons) return; // the program ends
    if (const Ref<InGameUI> hud = Hud()) hud->ShowGuiElementsInScreenCenter();
    buttons->DeactivateAllButtons();
    HideComparison();
    if (screens->GUICoopPlayerMarker) screens->GUICoopPlayerMarker->Object().SetActive(false);
}

// Called in each frame while the window is open.
void InteractableItemUI::Update() {
    if (isClosing) return;
    const bool isItemGone = hasItem && !displayedInteractableItem;
    if (isItemGone) return CloseWithoutItem();
    if (DevicePopup::IsMenuCovered()) return;

    EnsureDiplayedPlayerIsConnected();                                // or the window goes on for his friend
    if (IsOurs()) InteractableItem::AssignUIControl(DisplayedHero()); // his pad may have gone
    const int placeOfSwapButton = hasBackButton ? 1 : 0;              // beside "Back"
    UpdateSwapButton(placeOfSwapButton);
    UpdateCoopPlayerMarker();
    if (EventSystem::IsNothingSelected()) GameplayTools::HighlightFirstButton(Object());
    if (hasBackButton) RefreshBackButton();
    DoDefaultTestActionIfNeeded();
}

// No choice could be carried out any more, so none would close the window. It closes in the way of all windows, because
// some do something with their item when they close.
void InteractableItemUI::CloseWithoutItem() {
    LogError("What this window was about is gone");
    InteractableItemUI::ExitUI();
}

// In some builds all buttons of these windows sound the same.
void InteractableItemUI::AssignSoundsOnButtonAction() const {
    if (!GameData::FindInstance()->BuildVersion()->disableNonMiddlewareSounds) return;
    const PrefabReference& registry = *PrefabReference::GetInstance();
    for (const auto& sounds : GetComponentsInChildren<PlaySoundOnButtonAction>(kInactiveToo)) {
        sounds->soundOnSelect = registry.soundTriggerPackageScreenHover;
        sounds->soundOnSubmit = registry.soundTriggerPackageScreenEnter;
    }
}

Routine InteractableItemUI::highlightButtonNextFrame() {
    return GameplayTools::HighlightButtonNextFrame(Object());
}

Routine InteractableItemUI::RefreshUiNextFrame() {
    co_await EndOfFrame();
    RefreshUI();
}

// Chooses something after a moment in an automated run, which has no player who would.
void InteractableItemUI::DoDefaultTestActionIfNeeded() {
    timeIsVisible += Time::UnscaledDelta();
    const bool choosesByItself = DeveloperTools::automateLoading && TorvexMultiplayer::IsHost();
    const bool isTimeToChoose = timeIsVisible > kAutoAcceptAfter && !wasAutoAccepted;
    if (!choosesByItself || !isTimeToChoose) return;
    wasAutoAccepted = true;
    DoDefaultTestAction();
}

// Called in each frame. The player whose window it is can go back, by a click on the prompt or with its key.
void InteractableItemUI::RefreshBackButton() {
    const Ref<SceneObject> prompt = buttons->LeftButtons.at(0);
    if (!IsOurs()) return buttons->DeactivateButton(prompt);
    if (!prompt->IsActiveSelf()) buttons->Offer(prompt, Prompt::Back, *this, [this] { ExitUI(); });
    if (WasCancelled()) ExitUI();
}

// Called in each frame. As long as two heroes play, the window can be handed over to the other one.
void InteractableItemUI::UpdateSwapButton(int swapButtonNumber) {
    const Ref<SceneObject> prompt = buttons->LeftButtons.at(size_t(swapButtonNumber));
    const bool canSwap = AreTwoAlive() && IsOurs() && !IsFriendWaitingForRun();
    if (!canSwap) return buttons->DeactivateButton(prompt);
    if (!prompt->IsActiveSelf())
        buttons->Offer(prompt, {"SwapPlayer", kSwapImage, kSwapActionId}, *this, [this] { OnClickSwapPlayer(); });
    if (CurrentController()->WasPressed("MenuAdditionalAction2")) OnClickSwapPlayer();
}

// Shows whose window it is, as long as two heroes play.
void InteractableItemUI::UpdateCoopPlayerMarker() {
    const Ref<UICoopPlayerFrame> marker = UIRoot::Get()->GUICoopPlayerMarker;
    if (!marker) return;
    marker->Object().SetActive(AreTwoAlive());
    if (AreTwoAlive()) marker->ChoosePlayer(displayedPlayerIndex);
}

// Called in each frame. When the second hero has left, a window that needs him goes on for the one who stays.
void InteractableItemUI::EnsureDiplayedPlayerIsConnected() {
    if (NeedsSecondHero() && HasSecondHeroLeft()) SwapPlayer();
}

void InteractableItemUI::OnClickSwapPlayer() {
    SwapPlayer();
    if (IsFriendOnline()) UIControlPassedOnMessage::Send();
}

// The window goes on for the next hero who takes part. Alone, that is the same one.
void InteractableItemUI::SwapPlayer() {
    wasControlPassedOn = true;
    const int heroes = int(SessionData::FindInstance()->activePlayers.size());
    const int next = displayedPlayerIndex + 1;
    displayedPlayerIndex = next < heroes ? next : 0;
    if (displayedInteractableItem) displayedInteractableItem->player = DisplayedHero();
    InteractableItem::AssignUIControl(DisplayedHero());
}

bool InteractableItemUI::RepeatsHost() const {
    return isReplaying && TorvexMultiplayer::IsClient();
}

void InteractableItemUI::TellPeer(int actionIndex, const std::string& json) const {
    if (IsFriendOnline() && IsOurs() && !isReplaying) InteractableItemUIActionMessage::Send(actionIndex, json);
}

// Repeats what the other player has done in his copy of the window.
void InteractableItemUI::ReceiveAction(int actionIndex, const std::string& json) {
    if (!MayPeerDo(actionIndex, /*isPeersWindow=*/!IsOurs()))
        return LogWarning("Dropped action ", actionIndex, ": the window is not the sender's");
    isReplaying = true; // so TellPeer doesn't send it back, and a client pays what the host could pay
    Guard(this, "the other player's action", [&] {
        if (actionIndex == kBonusAction)
            GrantHostsBonus(json);
        else
            RemoteActionTaken(actionIndex, json);
    });
    isReplaying = false;
}

// Gives the hero what he has found in a box besides, as the host has rolled it.
void InteractableItemUI::GrantHostsBonus(const std::string& json) const {
    constexpr int kNoBonus = 0; // the lowest roll
    const int roll = ParseIndex(json, kBonusRolls).value_or(kNoBonus);
    if (displayedInteractableItem) displayedInteractableItem->GrantBonus(roll);
}

void InteractableItemUI::RemoteActionTaken(int actionIndex, const std::string&) {
    if (actionIndex == kCloseAction) ExitUI();
}

// Reads a whole number from 0 to below `count`. The text comes from outside, and may be anything.
std::optional<int> InteractableItemUI::ParseIndex(std::string_view text, int count) {
    const char* const endOfText = text.data() + text.size();
    int index = 0;
    const auto [endOfNumber, error] = std::from_chars(text.data(), endOfText, index);
    const bool isWholeNumber = error == std::errc() && endOfNumber == endOfText;
    const bool isInRange = index >= 0 && index < count;
    return isWholeNumber && isInRange ? std::optional(index) : std::nullopt;
}

// Closes the window on both devices.
void InteractableItemUI::ExitUI() {
    if (isClosing) return;
    isClosing = true;
    EventSystem::SelectNothing();
    TellPeer(kCloseAction);
    StartRoutine(ExitUIAction());
}

// Plays the window's way out, and then lets the game go on.
Routine InteractableItemUI::ExitUIAction() {
    HideComparison();
    if (const Ref<CanvasGroup> widgets = GetComponent<CanvasGroup>())
        widgets->interactable = false; // nothing is bought on the way out
    if (const Ref<Animator> animator = GetComponentInChildren<Animator>()) {
        animator->SetTrigger("Hide");
        while (!animator->HasPassed("ItemPanel_Hide", kHiddenAt)) co_await NextFrame();
    }
    Leave();
}

void InteractableItemUI::Leave() {
    Object().SetActive(false);
    ReturnToPlay();
}

void InteractableItemUI::FinishClosing() {
    for (const Ref<InteractableItemUI>& window : UIRoot::Get()->GetComponentsInChildren<InteractableItemUI>())
        if (window->isClosing) window->Leave();
}

// Called after each window. The HUD comes back, unless something else covers the room at once.
void InteractableItemUI::ReturnToPlay() {
    Renderer::SkipFirstPicture(); // or the room would flash up before another window or the turning page
    const Ref<EndWorldPanel> endOfBook = UIRoot::Get()->EndWorldPanel();
    const bool isBookEnding = endOfBook && endOfBook->Object().IsActive();
    if (!Shown() && !isBookEnding) GameplayTools::InGameUI(/*active=*/true);
    ComboSystem::RefreshCombos(); // none has run out meanwhile
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        IgnoreHeldButtons(*hero);
        LoadGuns(*hero);
        MarkGunInHand(*hero);
    }
}

int InteractableItemUI::GetPrice(const Item& item) {
    return item->GetComponent<ItemInfo>()->itemGoldPrice;
}

// Called when the player buys an item. It is made of the template `chosenItem` first, because each one rolls a price of
// its own, and destroyed again if he can't pay that. What the host's player could pay is paid here, too.
void InteractableItemUI::DoAccept(const Item& chosenItem) {
    const Item ware = displayedInteractableItem->CreateItem(chosenItem);
    if (!ware) return;
    SessionData& session = *SessionData::FindInstance();
    const int price = GetPrice(ware);
    const bool canPay = session.CanPay(price, RepeatsHost());
    if (!canPay) return DestroyNow(ware);

    session.Pay(price, RepeatsHost());
    CountGoldSpent(price);
    displayedInteractableItem->Accept(ware);
    ReportSale(price);
    GameplayTools::HighlightFirstButton(Object());
}

void InteractableItemUI::CountGoldSpent(int price) {
    SessionData::FindInstance()->heroStats[StatsNames::InkUsedForItems] += price;
    GameData::FindInstance()->heroStats[StatsNames::InkUsedForItems] += price;
}

void InteractableItemUI::ReportSale(int price) const {
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::npcgoldspend,
                                         {std::string(Class().name), std::to_string(price)});
}

// Pays with a gold coin of the hero whose coins are listed in `goldCoins`. No other one pays until the window shows its
// prices again, and lists the rest.
void InteractableItemUI::UseGoldCoin(int playerIdx) {
    const Ref<PlatformerCharacter2D> owner = SessionData::FindInstance()->activePlayers.at(size_t(playerIdx));
    const Item coin = goldCoins.empty() ? nullptr : goldCoins[0];
    owner->inventory->Remove(coin);
    goldCoins.clear();
    hasFreeItem = false;
}

// Returns an item's name as the windows show it.
std::string InteractableItemUI::ItemTitle(const Item& item) {
    const ItemInfo& info = *item->GetComponent<ItemInfo>();
    const Ref<Firearm> gun = item->GetComponent<Firearm>();
    const bool isPair = gun && gun->handHolding == Firearm::kPair;
    const std::string name = LocalizedText("Item." + info.nameOfItem);
    if (isPair) return name + " x2";
    return info.editorOnly ? name + " (Editor only)" : name;
}

std::string InteractableItemUI::AbsorbText(int ink) {
    return Join(LocalizedText("Package.Button.Absorb"), " (", ink, ')');
}

void InteractableItemUI::HideComparison() {
    SetShown(UIRoot::Get()->itemCompare, false);
}

// Shows the offer beside what the hero has of its type, if that can be compared.
void InteractableItemUI::ShowComparison(const Item& offer, const Ref<PlatformerCharacter2D>& hero) {
    HideComparison();
    const Ref<SceneObject> area = UIRoot::Get()->itemCompare;
    const ItemInfo& info = *offer->GetComponent<ItemInfo>();
    if (!area || !info.ComparableItemTypes()) return;
    area->SetActive(true);
    const ItemsCompareUI& panel = *area->GetComponent<ItemsCompareUI>();
    if (info.itemType == ItemType::Firearm)
        panel.DisplayWeapon(hero, offer);
    else
        panel.DisplayInventoryItem(info.itemType, hero, offer);
}

// Called when any box has been answered. Only the one that a main boss leaves ends the book.
void InteractableItemUI::EndWorldCutScene(const Package& package) {
    if (package.lastPackageOnWorld) EndBook(package.firstKilledBoss);
}

// A hero who came out of the epilogue by Death's portal may return there instead of taking what the box offers. The
// screen fades to white, and the game waits until that is over.
void InteractableItemUI::GoBackToEpilogue() {
    Object().SetActive(false);
    displayedInteractableItem->RestoreUIControl();
    const auto beginEpilogue = [] { GameplayTools::RestartGameCutScene(kEpilogue, /*cleanSession=*/false); };
    constexpr Color kWhite{1, 1, 1, 1};
    World::FindInstance()->StartRoutine(GameplayTools::FadeOutAndInvokeMethod(beginEpilogue, kWhite));
    const Ref<SceneObject> fade = UIRoot::Get()->GUIFade->Object();
    GameMaster::gm->Pause(fade); // the pause ends when that is hidden
}

int InteractableItemUI::GetVotingIntResultFromString(std::string_view result) {
    const int vote = ParseIndex(result, kVoteOptions + 1).value_or(0);
    return vote > 0 ? vote - 1 : Random(0, kVoteOptions);
}
COMPONENT(InteractableItemUI)
