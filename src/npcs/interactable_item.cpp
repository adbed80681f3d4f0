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
// When one of these is used up, its room counts as empty, as after a shop.
constexpr NPCType kLeavingNpcs[] = {NPCType::ChaosPackageMonster, NPCType::NinjaStartPage, NPCType::GeneralStartPage,
                                    NPCType::InkmasterUnlocker};

Ref<PlatformerCharacter2D> VisitorOf(const Collider& collider) {
    return IsHeroTrigger(collider) ? collider.GetComponentInParent<PlatformerCharacter2D>(kInactiveToo) : nullptr;
}

void StrikeFromRoom(const InteractableItem& item, bool isShop) {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room || &item.Object().GetScene() != &Scenes::Active())
        return; // it has never stood there: a reward is carried
    if (item.isMonsterTrap) room->monsterTrapPackage = true;
    if (FindAllIn<Package>(Scenes::Active()).size() <= 1) room->hasPackage = false;
    if (isShop || std::ranges::count(kLeavingNpcs, room->hasNPC)) {
        room->hasNPC = NPCType::None;
        room->hasPackage = false;
    }
}
}

void InteractableItem::Enabled() {
    if (const Ref<Canvas> bubble = GetComponentInChildren<Canvas>(kInactiveToo)) canvasPopUp = bubble->Object();
    showGUI = false; // the heroes may have left the room from here
    FadePopUp(0, 0);
    SetShown(canvasPopUp, false);
    playersInRange.clear();
    // The figure is drawn unlit, so that a dark room does not hide it.
    const Ref<PrefabReference> registry = PrefabReference::GetInstance();
    if (const Ref<Animator> figure = GetComponentInChildren<Animator>(); figure && registry)
        figure->Object().VisitBelow<SpriteRenderer>(
            [&](SpriteRenderer& part) { part.material = registry->SpritesDefault; });
}

void InteractableItem::Start() {
    wasStartCalled = true;
    storedItems = GetFinalPossibleItemsList();
    if (!player) player = OrFirstHero(SessionData::FindInstance()->GetRandomAlivePlayer());
    if (const Ref<SceneObject> graphics = Object().FindChild("Graphics")) {
        activeAnimator = graphics->GetComponent<Animator>();
        activeAnimator->keepState = true;
    }
    sketchBlockade = Object().FindChild("Sketch_Shield");
    if (!levelSettings) levelSettings = FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include);
    RollTraps();
    Texts::WhenLanguageChanged().Add(*this, [this] { RefreshLocalizedText(); });

    const std::shared_ptr<Level> room = CurrentRoom();
    if (IsTrailerBuild() && !room->HasBoss() && !room->isMainBossLevel &&
        (room->hasPackage || room->hasNPC != NPCType::None))
        Object().SetActive(false);
}

// The start of a derived class may have disarmed the traps.
void InteractableItem::Started() {
    if (TorvexMultiplayer::IsHost()) InteractableItemTrapStatusMessage::Send(*this);
}

void InteractableItem::Disabled() {
    if (isGoingToBeDestroyed) Destroy(Object());
    StopRoutines();
    LetHeroesGo(); // the room sleeps, or goes with its run
}

// An item with nobody beside it says nothing, or it would take the button from another one.
void InteractableItem::LetHeroesGo() {
    if (playersInRange.empty()) return;
    for (const Hero& hero : std::exchange(playersInRange, {})) hero->isNearPackage = false;
    AndroidInput::OfferUseButton(false);
}

void InteractableItem::TriggerEntered(const Ref<Collider>& other) {
    const Hero hero = VisitorOf(*other);
    if (!hero || !IsEnabled()) return;
    player = hero;
    showGUI = hero->isNearPackage = true;
    if (!std::ranges::count(playersInRange, hero)) playersInRange.push_back(hero);
    UpdateText();
}

void InteractableItem::TriggerLeft(const Ref<Collider>& other) {
    const Hero hero = VisitorOf(*other);
    if (!hero || !std::erase(playersInRange, hero)) return;
    hero->isNearPackage = false;
    if (!playersInRange.empty()) return RefreshLocalizedText(); // it may have named his button
    showGUI = false;
    AndroidInput::OfferUseButton(false);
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

void InteractableItem::UpdateText() {
    SetShown(canvasPopUp, !UIButtons::IsHiddenForDevelopers());
    RefreshLocalizedText();
    FadePopUp(1, kBubbleFade);
}

std::string InteractableItem::GetPopupText() {
    player = OrFirstHero(player);
    if (isPerson) return LocalizedText("NPC.PopUpText");
    return LocalizedText(player->usesPad ? "Package.PopUpText.Pad" : "Package.PopUpText");
}

void InteractableItem::RefreshLocalizedText() {
    if (!canvasPopUp) return;
    popUpText = GetPopupText();
    const bool isPlayerThere = playersInRange.empty() || std::ranges::count(playersInRange, player);
    const Hero reader = isPlayerThere ? player : playersInRange.front();
    const auto& heroes = SessionData::FindInstance()->players;
    CommonTools::ShowActionGlyphs(canvasPopUp->GetComponentInChildren<RichText>(kInactiveToo), popUpText,
                                  reader->isLocalPlayer ? reader : heroes.at(1 - reader->playerIndex));
}

void InteractableItem::Update() {
    if (!CurrentRoom()) return;
    UpdateShowGUI();
    const bool isSomeoneClose = NoticeHeroes();
    if (isSomeoneClose && isMonsterTrap && TorvexMultiplayer::IsHost()) return EnablePackageMonster();
    Greet(isSomeoneClose);
    const Ref<SecretEntrance> secret = CurrentRoom()->secretEntrance;
    if (showGUI && !challengeRewardPackage) {
        const auto isAtWall = [&](const Hero& hero) { return secret && secret->IsNearestTo(*hero); };
        const bool isMeant = !IsShielded() && !std::ranges::all_of(playersInRange, isAtWall);
        SetShown(canvasPopUp, isMeant && !UIButtons::IsHiddenForDevelopers());
    }
    if (CanOpenInteractableItem() && !(secret && secret->IsMeantBy(*player))) Use();
}

void InteractableItem::UpdateShowGUI() {
    if (!playersInRange.empty()) {
        showGUI = !challengeRewardPackage || IsLastWon();
        if (challengeRewardPackage)
            for (const Hero& hero : playersInRange) hero->blockUseInput = true; // his friend may open what he likes
    }
    if (showGUI && !wasShowGUI)
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_UpgradeBox_InfoAppear", kCallVolume);
    if (!showGUI && wasShowGUI) AndroidInput::OfferUseButton(false);
    wasShowGUI = showGUI;
}

// Of the rewards that a hero carries, the newest opens first.
bool InteractableItem::IsLastWon() const {
    const auto outcomes = std::views::reverse(SessionData::FindInstance()->activeChallengeRewards);
    const auto newest = std::ranges::find_if(outcomes, [this](const SessionData::CompletedChallenge& outcome) {
        return outcome.challengeReward && outcome.challengeReward->player == player;
    });
    return newest != outcomes.end() && newest->challengeReward == this;
}

// Returns true when a hero is near and in sight. No combo runs out meanwhile, and the map learns of the place.
bool InteractableItem::NoticeHeroes() const {
    const Vec2 eyes = Vec2(Position()) + kEyes;
    const bool isSomeoneClose = std::ranges::any_of(SessionData::FindInstance()->alivePlayers, [&](const Hero& hero) {
        if (Vec2(hero->Position() - Position()).LengthSquared() >= kNoticeDistanceSquared) return false;
        const Vec2 way = Vec2(hero->GetCollectionPoint()) - eyes;
        return !Physics::Ray(eyes, way, way.Length(), kWalls);
    });
    if (!isSomeoneClose) return false;
    ComboSystem::RefreshCombos();
    const World& world = *World::FindInstance();
    if (!std::exchange(world.currentLevel->packageSeenInGame, true) && world.worldMap)
        world.worldMap->UpdateObjectMarkers();
    return true;
}

void InteractableItem::Greet(bool isSomeoneClose) {
    if (!activeAnimator || !activeAnimator->HasParameter("PlayerClose")) return;
    if (isSomeoneClose && !std::exchange(wasEverPlayerClose, true))
        SoundTrigger::PlayUISound("event:/UserInterface/Interface_Ingame/InGame_UpgradeBox_Approach", kCallVolume);
    activeAnimator->SetBool("PlayerClose", isSomeoneClose && !IsShielded());
}

bool InteractableItem::IsLocked() const {
    return !wasStartCalled || (isSkullTrap && !afterTrap) || isMonsterTrap || IsShielded() || isGoingToBeDestroyed;
}

void InteractableItem::Use() {
    const bool isHost = TorvexMultiplayer::IsHost();
    if (IsLocked()) {
        if (isHost && isSkullTrap && !afterTrap) EnableSkullTrap();
    } else if (isHost) {
        OpenPackage();
    } else {
        InteractableItemUsedMessage::Send(player->playerIndex, *this);
    }
}

bool InteractableItem::CanOpenInteractableItem() {
    const World& world = *World::FindInstance();
    const bool belongsToRoom = !As<SecretEntrance>(this) && !challengeRewardPackage;
    if (belongsToRoom && !world.currentLevel->visitedPackage && !isGoingToBeDestroyed)
        world.currentLevel->visitedPackage = *this;
    if (!showGUI || !CheckPlayerInput()) return false;
    const Ref<WorldMap> map = world.worldMap;
    const Ref<UIRoot> screens = UIRoot::Get();
    return !(map && map->canvas && map->canvas->IsEnabled()) && !screens->MainMenu()->Object().IsActive() &&
           !InteractableItemUI::Shown();
}

// Not in the frame in which a window closes either: its key would open the next one.
bool InteractableItem::MayHeroesOpen() {
    return !Time::IsPaused() && Time::Scale() != 0 && !GameOptions::FindInstance()->blockInput &&
           !SessionData::FindInstance()->IsNobodyLeft();
}

bool InteractableItem::CheckPlayerInput() {
    if (!MayHeroesOpen()) return false;
    for (const Hero& hero : playersInRange) {
        const bool mayUse = !hero->isDead && (!hero->blockUseInput || challengeRewardPackage);
        AndroidInput::OfferUseButton(mayUse);
        if (!mayUse || !hero->userControl->PressesUse()) continue;
        if (InteractableItemUI::Shown()) return false; // the other hero was faster, in this very frame
        player = hero;
        return true;
    }
    return false;
}

void InteractableItem::PassTo(const Hero& hero) {
    player = hero;
    playersInRange = {hero};
}

void InteractableItem::OpenPackage() {
    const bool isOwn = packageOpenSound && !GameData::FindInstance()->BuildVersion()->disableNonMiddlewareSounds;
    (isOwn ? packageOpenSound : PrefabReference::GetInstance()->soundTriggerPackageOpen)->Play(Object());
    GameMaster::gm->Pause(Object());
    AssignUIControl(player); // before the window, which hands control back when it has nothing to show
    ChooseUI();
    OpenUi();
    GameMaster::gm->UnPause(Object()); // a window that has opened holds the game itself
    if (TorvexMultiplayer::IsClient()) return;
    // A friend may press a button as soon as he sees the window, which has to show the host's wares by then.
    TorvexMultiplayer::Get()->JoinMessages();
    InteractableItemContentsMessage::Send(ToJson());
    InteractableItemUsedMessage::Send(player->playerIndex, *this);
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

void InteractableItem::Vanish(bool isShop) {
    if (const Ref<Animator> figure = GetComponentInChildren<Animator>()) figure->SetTrigger("Hide");
    StartRoutine(DestroyPackage(Object(), destroyDelay, isShop));
}

Routine InteractableItem::DestroyPackage(Ref<SceneObject> object, float delay, bool isShop) {
    if (canvasPopUp) Destroy(std::exchange(canvasPopUp, nullptr));
    isGoingToBeDestroyed = true;
    showGUI = false;
    LetHeroesGo();
    if (const Ref<PersistentObject> record = GetComponent<PersistentObject>()) record->isDestroyed = true;
    if (As<Package>(this)) TutorialUI::SetFollowed(TutorialUI::Hint::Package);
    if (const Ref<Collider> area = GetComponent<Collider>()) area->SetEnabled(false);
    StrikeFromRoom(*this, isShop);

    co_await Seconds(delay);
    Destroy(object);
    if (secretReward) player->ReturnFromSketchbook(kSecretSlowdown, false);
}
COMPONENT(InteractableItem)
