#include "npcs/interactable_item.h"

#include "combat/combo_system.h"
#include "common/button_glyphs.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/text.h"
#include "hazards/hero_trigger.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/packages/package.h"
#include "npcs/secret_entrance.h"
#include "presentation/devices/android_input.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/props/level_settings.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kNoticeDistanceSquared = 80; // units
constexpr Vec2 kEyes{0, 1.2f};               // heroes are looked for from this height, or the floor would hide them
constexpr float kBubbleFade = 0.25f;         // seconds
constexpr float kCallVolume = 0.25f;
constexpr float kSecretSlowdown = 0.65f; // of time, while the hero leaves the secret room
// Rooms of these count as empty as soon as anything in them is used up.
constexpr NPCType kLeavingNpcs[] = {NPCType::ChaosPackageMonster, NPCType::NinjaStartPage, NPCType::GeneralStartPage,
                                    NPCType::InkmasterUnlocker};

Ref<PlatformerCharacter2D> VisitorOf(const Collider& collider) {
    return IsHeroTrigger(collider) ? collider.GetComponentInParent<PlatformerCharacter2D>(kInactiveToo) : nullptr;
}

// Called when a box or a person in the room is used up. The map and a stored run only show what can still be used
// there: a person if `hasNPC` names one, and a box if `hasPackage` is set.
void StrikeFromRoom(Level& room, bool leavesRoomEmpty) {
    const bool isEmpty = leavesRoomEmpty || std::ranges::count(kLeavingNpcs, room.hasNPC) > 0;
    if (isEmpty) room.hasNPC = NPCType::None;
    const size_t boxes = FindAllIn<Package>(Scenes::Active()).size(); // a used one is still among them
    const bool hasBoxLeft = !isEmpty && boxes > 1;
    if (!hasBoxLeft) room.hasPackage = false;
}

// In trailers, boxes and people are only seen in the rooms of bosses.
bool IsHiddenInTrailer() {
    if (!IsTrailerBuild()) return false;
    const Level& room = *CurrentRoom();
    const bool isOfBoss = room.HasBoss() || room.isMainBossLevel;
    return !isOfBoss && (room.hasPackage || room.hasNPC != NPCType::None);
}

// The figure is drawn unlit, so that a dark room does not hide it.
void DrawFigureUnlit(const InteractableItem& item) {
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    const Ref<Animator> figure = item.GetComponentInChildren<Animator>();
    if (!figure || !registry) return;
    figure->Object().VisitBelow<SpriteRenderer>(
        [&](SpriteRenderer& part) { part.material = registry->SpritesDefault; });
}

// Finds the item's figure, the blockade that shuts it as a trap, and what its room allows.
void FindParts(InteractableItem& item) {
    if (const Ref<SceneObject> graphics = item.Object().FindChild("Graphics")) {
        item.activeAnimator = graphics->GetComponent<Animator>();
        item.activeAnimator->keepState = true; // while the heroes are in other rooms
    }
    item.sketchBlockade = item.Object().FindChild("Sketch_Shield");
    if (!item.levelSettings) item.levelSettings = FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include);
}

// Returns the hero who will use the item: the one whom it serves, or another who stands there if he has gone away.
Ref<PlatformerCharacter2D> LikelyUserOf(const InteractableItem& item) {
    const std::vector<InteractableItem::Hero>& heroesThere = item.playersInRange;
    const bool hasServedHeroLeft = !heroesThere.empty() && !std::ranges::count(heroesThere, item.player);
    return hasServedHeroLeft ? heroesThere.front() : item.player;
}

// Returns the hero whose button the bubble has to name. A friend online reads the bubble on his own device, so this one
// names the button of its own hero.
Ref<PlatformerCharacter2D> ReaderOfBubble(const InteractableItem& item) {
    const Ref<PlatformerCharacter2D> user = LikelyUserOf(item);
    if (user->isLocalPlayer) return user;
    const int otherHero = 1 - user->playerIndex; // there are two
    return SessionData::FindInstance()->players.at(otherHero);
}

// Returns whether the item's bubble is for anybody here. A hero at the secret entrance reads the one there instead.
bool HasReaderOfBubble(const InteractableItem& item) {
    const Ref<SecretEntrance> secret = CurrentRoom()->secretEntrance;
    return std::ranges::any_of(item.playersInRange, [&](const InteractableItem::Hero& hero) {
        return !secret || !secret->HasAttentionOf(*hero);
    });
}

// The item is seen by a hero who is near, unless a wall is between them.
bool IsInSightOfHero(const InteractableItem& item) {
    const Vec2 eyes = Vec2(item.Position()) + kEyes;
    return std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [&](const InteractableItem::Hero& hero) {
        if (Vec2(hero->Position() - item.Position()).LengthSquared() >= kNoticeDistanceSquared) return false;
        const Vec2 way = Vec2(hero->GetCollectionPoint()) - eyes;
        return !Physics::Ray(eyes, way, way.Length(), kWalls);
    });
}

// Called when a hero sees the item. The map shows it from the first time on.
void MarkRoomOnMap() {
    const World& world = *World::FindInstance();
    if (world.currentLevel->packageSeenInGame) return;
    world.currentLevel->packageSeenInGame = true;
    if (world.worldMap) world.worldMap->UpdateObjectMarkers();
}

// A stored run keeps the contents of one item for each room, whether a hero has visited it or not. That is never a
// secret entrance, or a reward that a hero carries.
void RememberForStoredRun(InteractableItem& item) {
    Ref<InteractableItem>& itemOfRoom = CurrentRoom()->visitedPackage;
    const bool belongsToRoom = !As<SecretEntrance>(&item) && !item.challengeRewardPackage;
    if (!itemOfRoom && belongsToRoom && !item.isGoingToBeDestroyed) itemOfRoom = item;
}

// The secret entrance is used with the same button, and a hero may stand at both.
bool IsAskingForSecretRoom(const PlatformerCharacter2D& hero) {
    const Ref<SecretEntrance> secret = CurrentRoom()->secretEntrance;
    return secret && secret->IsMeantBy(hero);
}

bool IsMapOrMenuOpen() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    const bool isMapOpen = map && map->canvas && map->canvas->IsEnabled();
    return isMapOpen || UIRoot::Get()->MainMenu()->Object().IsActive();
}

// Some items have a sound of their own. In builds that leave those out, all sound the same.
void PlayOpeningSound(const InteractableItem& item) {
    const bool playsOwnSound =
        item.packageOpenSound && !GameData::FindInstance()->BuildVersion()->disableNonMiddlewareSounds;
    const Ref<SoundTrigger> sound =
        playsOwnSound ? item.packageOpenSound : PrefabReference::GetInstance()->soundTriggerPackageOpen;
    sound->Play(item.Object());
}

// The client opens the same item, with the host's contents. Both messages arrive together: a friend may press a
// button as soon as he sees the window, which has to show the host's wares by then.
void OpenForClient(InteractableItem& item) {
    TorvexMultiplayer::Get()->JoinMessages(); // until they are sent
    InteractableItemContentsMessage::Send(item.ToJson());
    InteractableItemUsedMessage::Send(item.player->playerIndex, item);
}
}

// Called each time that the heroes enter the item's room. They may have left it from here, so its bubble is hidden.
void InteractableItem::Enabled() {
    if (const Ref<Canvas> bubble = GetComponentInChildren<Canvas>(kInactiveToo)) canvasPopUp = bubble->Object();
    FadePopUp(0, 0);
    SetShown(canvasPopUp, false);
    showGUI = false;
    playersInRange.clear();
    DrawFigureUnlit(*this);
}

// Decides what the item can offer, and whether it is a trap.
void InteractableItem::Start() {
    wasStartCalled = true;
    storedItems = GetFinalPossibleItemsList(); // for any hero; each roll asks what suits `player`
    // Shops roll their wares before anybody comes, for one of the heroes.
    if (!player) player = OrFirstHero(SessionData::FindInstance()->GetRandomAlivePlayer());
    FindParts(*this);
    RollTraps(); // the room's settings, which were just found, may forbid them
    Texts::WhenLanguageChanged().Add(*this, [this] { RefreshLocalizedText(); });
    if (IsHiddenInTrailer()) Object().SetActive(false);
}

// The start of a derived class may have disarmed the traps.
void InteractableItem::Started() {
    if (TorvexMultiplayer::IsHost()) InteractableItemTrapStatusMessage::Send(*this);
}

// Called when the room falls asleep, or is gone with its run. An item that is playing its way out then goes at once.
void InteractableItem::Disabled() {
    if (isGoingToBeDestroyed) Destroy(Object());
    StopRoutines();
    LetHeroesGo();
}

// Forgets who stands here, and takes the use button off a touch screen.
void InteractableItem::LetHeroesGo() {
    if (playersInRange.empty()) return; // the button may be there for another item
    for (const Hero& hero : playersInRange) hero->isNearPackage = false;
    playersInRange.clear();
    AndroidInput::OfferUseButton(false);
}

// Called when something comes near. A hero is offered the item.
void InteractableItem::TriggerEntered(const Ref<Collider>& other) {
    const Hero hero = VisitorOf(*other);
    if (!hero || !IsEnabled()) return;
    player = hero;
    showGUI = true;
    hero->isNearPackage = true;
    const bool wasThere = std::ranges::count(playersInRange, hero) > 0;
    if (!wasThere) playersInRange.push_back(hero);
    UpdateText();
}

// Called when something goes away. The item is offered until the last hero has gone.
void InteractableItem::TriggerLeft(const Ref<Collider>& other) {
    const Hero hero = VisitorOf(*other);
    const bool wasThere = hero && std::ranges::count(playersInRange, hero) > 0;
    if (!wasThere) return;
    std::erase(playersInRange, hero);
    hero->isNearPackage = false;
    if (!playersInRange.empty()) return RefreshLocalizedText(); // it may have named his button
    showGUI = false;
    AndroidInput::OfferUseButton(false);
    FadeBubbleOut();
}

// The bubble is switched off when it has faded, unless a hero has come back meanwhile.
void InteractableItem::FadeBubbleOut() {
    FadePopUp(0, kBubbleFade);
    CallLater(kBubbleFade, [this] {
        if (!showGUI) SetShown(canvasPopUp, false);
    });
}

void InteractableItem::FadePopUp(float alpha, float seconds) const {
    if (!canvasPopUp) return;
    for (const Ref<Graphic>& part : canvasPopUp->GetComponentsInChildren<Graphic>(kInactiveToo))
        part->FadeTo(alpha, seconds);
}

// Shows the bubble that says how to use the item.
void InteractableItem::UpdateText() {
    SetShown(canvasPopUp, !UIButtons::IsHiddenForDevelopers());
    RefreshLocalizedText();
    FadePopUp(1, kBubbleFade);
}

// Returns what the bubble says, with a mark where the button belongs.
std::string InteractableItem::GetPopupText() {
    if (isPerson) return LocalizedText("NPC.PopUpText");
    return LocalizedText(player->usesPad ? "Package.PopUpText.Pad" : "Package.PopUpText");
}

// Writes the bubble's text, with the picture of the button that its reader has to press.
void InteractableItem::RefreshLocalizedText() {
    if (!canvasPopUp) return;
    if (!player) player = OrFirstHero({});
    popUpText = GetPopupText();
    const Ref<RichText> bubble = canvasPopUp->GetComponentInChildren<RichText>(kInactiveToo);
    CommonTools::ShowActionGlyphs(bubble, popUpText, ReaderOfBubble(*this));
}

// Called in each frame. The item reacts to heroes who see it, and is used when one beside it presses the button.
void InteractableItem::Update() {
    if (!CurrentRoom()) return;
    if (challengeRewardPackage) ReserveUseButton();
    DecideWhetherOffered();
    const bool isSeen = IsInSightOfHero(*this);
    if (isSeen) {
        ComboSystem::RefreshCombos(); // none runs out beside an item
        MarkRoomOnMap();
    }
    const bool attacks = isSeen && isMonsterTrap && TorvexMultiplayer::IsHost();
    if (attacks) return EnablePackageMonster(); // in place of this box

    AnimateForVisitor(isSeen);
    ShowOrHideBubble();
    const bool isAskedFor = CanOpenInteractableItem(); // by `player`, who has just been set
    if (isAskedFor && !IsAskingForSecretRoom(*player)) Use();
}

// Called in each frame. The item is offered to those who stand there, and a sound says when that begins.
void InteractableItem::DecideWhetherOffered() {
    const bool isSomeoneThere = !playersInRange.empty();
    const bool isItsTurn = !challengeRewardPackage || IsLastWon(); // rewards are opened one after the other
    showGUI = isSomeoneThere && isItsTurn;

    const bool begins = showGUI && !wasShowGUI;
    const bool ends = !showGUI && wasShowGUI;
    if (begins)
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_UpgradeBox_InfoAppear", kCallVolume);
    if (ends) AndroidInput::OfferUseButton(false);
    wasShowGUI = showGUI;
}

// Who carries a reward opens that before anything else. His friend may open what he likes.
void InteractableItem::ReserveUseButton() const {
    for (const Hero& hero : playersInRange) hero->blockUseInput = true;
}

// Called in each frame. A reward that a hero carries has no bubble.
void InteractableItem::ShowOrHideBubble() const {
    if (!showGUI || challengeRewardPackage) return;
    const bool isShown = !IsShielded() && HasReaderOfBubble(*this) && !UIButtons::IsHiddenForDevelopers();
    SetShown(canvasPopUp, isShown);
}

// Of the rewards that a hero carries, the newest opens first.
bool InteractableItem::IsLastWon() const {
    const auto outcomes = std::views::reverse(SessionData::FindInstance()->activeChallengeRewards);
    const auto newest = std::ranges::find_if(outcomes, [this](const SessionData::CompletedChallenge& outcome) {
        return outcome.challengeReward && outcome.challengeReward->player == player;
    });
    return newest != outcomes.end() && newest->challengeReward == this;
}

// The figure is animated for a hero who comes close. The first time, a sound is heard, too.
void InteractableItem::AnimateForVisitor(bool isSomeoneClose) {
    if (!activeAnimator || !activeAnimator->HasParameter("PlayerClose")) return;
    if (isSomeoneClose && !wasEverPlayerClose) {
        wasEverPlayerClose = true;
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_UpgradeBox_Approach", kCallVolume);
    }
    activeAnimator->SetBool("PlayerClose", isSomeoneClose && !IsShielded());
}

bool InteractableItem::IsLocked() const {
    return !wasStartCalled || IsSkullTrapSet() || isMonsterTrap || IsShielded() || isGoingToBeDestroyed;
}

// Called when a hero wants to use the item. The first attempt on a trap springs that instead.
void InteractableItem::Use() {
    if (TorvexMultiplayer::IsClient()) return AskHostToOpen();
    if (IsSkullTrapSet())
        EnableSkullTrap();
    else if (!IsLocked())
        OpenPackage();
}

// Only the host opens items, for both devices. Traps need no message: it sees the client's presses, and springs them.
void InteractableItem::AskHostToOpen() {
    if (!IsLocked()) InteractableItemUsedMessage::Send(player->playerIndex, *this);
}

// Asked in each frame by everything that can be used. Returns whether a hero has just pressed the button for it, and
// makes him its `player`. A stored run has to know of an item that nobody uses, too, so it is noted here first.
bool InteractableItem::CanOpenInteractableItem() {
    RememberForStoredRun(*this);
    const bool isHeroThere = showGUI;
    if (!isHeroThere) return false;
    const bool isAskedFor = CheckPlayerInput();
    return isAskedFor && !IsMapOrMenuOpen();
}

// Not in the frame in which a window closes either: its key would open the next one.
bool InteractableItem::MayHeroesOpen() {
    return !Time::IsPaused() && Time::Scale() != 0 && !GameOptions::FindInstance()->blockInput &&
           !SessionData::FindInstance()->IsNobodyLeft();
}

// Returns whether a hero beside the item presses the use button. From now on he is its `player`, whom it serves.
bool InteractableItem::CheckPlayerInput() {
    if (!MayHeroesOpen()) return false;
    const Hero asking = LetHeroesPressUse();
    // A window that a friend has just opened holds the game only from the next frame on.
    const bool mayOpen = asking && !InteractableItemUI::Shown();
    if (mayOpen) player = asking;
    return mayOpen;
}

// Lets each hero beside the item press the use button, in turn, and returns the first who does. On a touch screen that
// button appears only when a hero may press it.
InteractableItem::Hero InteractableItem::LetHeroesPressUse() const {
    for (const Hero& hero : playersInRange) {
        const bool isBlocked = hero->blockUseInput && !challengeRewardPackage; // a reward only blocks all else
        const bool mayUse = !hero->isDead && !isBlocked;
        AndroidInput::OfferUseButton(mayUse);
        if (mayUse && hero->userControl->PressesUse()) return hero;
    }
    return {};
}

void InteractableItem::PassTo(const Hero& hero) {
    player = hero;
    playersInRange = {hero};
}

// Called on both devices when a hero uses the item: on the host first, which then has the client open it, too.
void InteractableItem::OpenPackage() {
    PlayOpeningSound(*this);
    OpenWindow();
    if (TorvexMultiplayer::IsHost()) OpenForClient(*this); // with the contents that the window may just have rolled
}

// The item holds the game still until its window is open, which then does so itself.
void InteractableItem::OpenWindow() {
    GameMaster::gm->Pause(Object());
    AssignUIControl(player); // before the window, which hands control back when it has nothing to show
    ChooseUI();
    OpenUi();
    GameMaster::gm->UnPause(Object());
}

Ref<InteractableItemUI> InteractableItem::FindWindow(std::string_view className) {
    const Ref<Component> window = UIRoot::Get()->FindPanel(className);
    return window ? As<InteractableItemUI>(window.Get()) : nullptr;
}

void InteractableItem::UseWindow(const Ref<InteractableItemUI>& window) {
    ui = window;
    if (ui) ui->SetDisplayedPackage(*this, player->playerIndex);
}

void InteractableItem::UseWindow(std::string_view className) {
    UseWindow(FindWindow(className));
}

void InteractableItem::OpenUi() {
    if (!ui || ui->Object().IsActiveSelf()) return;
    ui->Object().SetActive(true);
    PlayWindowSound();
}

void InteractableItem::PlayWindowSound() const {
    PrefabReference::GetInstance()->soundTriggerPackageScreenActivate->Play(Object());
}

// A window listens to the device of the hero whom it serves, or to both players' where he has none of his own.
void InteractableItem::AssignUIControl(const Hero& hero) {
    if (!hero->controller) return;
    if (GameMaster::HasDevice(*hero))
        EventSystem::LetSteer({hero->controller->id});
    else
        EventSystem::LetBothSteer();
}

void InteractableItem::RestoreUIControl() const {
    EventSystem::LetBothSteer();
    player->blockJumpInput = true; // the same button has closed the window
}

void InteractableItem::Vanish() {
    PlayWayOut();
    StartRoutine(DestroyPackage(destroyDelay));
}

void InteractableItem::VanishLeavingRoomEmpty() {
    PlayWayOut();
    StartRoutine(DestroyPackage(destroyDelay, /*leavesRoomEmpty=*/true));
}

void InteractableItem::PlayWayOut() const {
    if (const Ref<Animator> figure = GetComponentInChildren<Animator>()) figure->SetTrigger("Hide");
}

// Nobody can use the item from now on: its bubble is gone, and it no longer notices who comes near.
void InteractableItem::StopOffering() {
    if (canvasPopUp) Destroy(canvasPopUp);
    canvasPopUp = nullptr;
    showGUI = false;
    LetHeroesGo();
    if (const Ref<Collider> area = GetComponent<Collider>()) area->SetEnabled(false);
}

// Called when this item, of whatever kind, is used up. Nobody can use it from now on, but it has `delay` seconds to
// play its way out. The reward of a secret room also takes the heroes back out of that.
Routine InteractableItem::DestroyPackage(float delay, bool leavesRoomEmpty) {
    isGoingToBeDestroyed = true;
    StopOffering();
    NoteUsedUp(leavesRoomEmpty);

    co_await Seconds(delay);
    Destroy(Object()); // at the end of this frame, so the item can still do what follows
    const bool endsSecretRoom = secretReward;
    if (endsSecretRoom) player->ReturnFromSketchbook(kSecretSlowdown, /*damageTaken=*/false);
}

// The item doesn't come back with its room, which no longer counts it. Who has used a box needs no hint how to.
void InteractableItem::NoteUsedUp(bool leavesRoomEmpty) {
    if (const Ref<PersistentObject> record = GetComponent<PersistentObject>()) record->isDestroyed = true;
    if (As<Package>(this)) TutorialUI::SetFollowed(TutorialUI::Hint::Package);

    const std::shared_ptr<Level> room = CurrentRoom();
    const bool belongsToRoom = &Object().GetScene() == &Scenes::Active(); // unlike a reward that a hero carries
    if (!room || !belongsToRoom) return;
    if (isMonsterTrap) room->monsterTrapPackage = true;
    StrikeFromRoom(*room, leavesRoomEmpty);
}
COMPONENT(InteractableItem)
