#include "common/current.h"
#include "common/texts.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/animation/animator.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/device_popups.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/tutorial_ui.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/boss_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"
#include "world/variants/choose_by_world.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kSurprise = 1;           // seconds in which a friend's map takes no press that was meant for the fight
constexpr float kLongestTap = 0.25f;     // seconds; after a longer press the map closes with the key
constexpr float kBossRoomOpening = 0.5f; // seconds in which a boss's intro may still begin
constexpr int kPagesWithExitHint = 4;    // a player is shown the exit until so many are completed

struct LayerPlacement {
    Vec3 scale, position;
};
constexpr LayerPlacement kTutorialLayers{{1, 1, 1}, {0, 150}}, kComicLayers{{3.5f, 3.5f, 1.2f}, {850.6f, 241.9f}},
    kEpilogueLayers{{1.5f, 1.5f, 1}, {-53, -142}};

const LayerPlacement& PlacementOnPage(const World& page) {
    if (page.isTutorial) return kTutorialLayers;
    return page.worldIndex >= kEpilogue ? kEpilogueLayers : kComicLayers;
}

bool IsUp(const Ref<Component>& panel) {
    return panel && panel->IsEnabled() && panel->Object().IsActive();
}

// Online the host plays the first hero, and the client the second.
WorldMap::Hero OwnHeroOnline() {
    return SessionData::FindInstance()->players.at(TorvexMultiplayer::IsHost() ? 0 : 1);
}
WorldMap::Hero FriendsHeroOnline() {
    return SessionData::FindInstance()->players.at(TorvexMultiplayer::IsHost() ? 1 : 0);
}

// Asks whether the hero's player holds a key that opens the map. A keyboard has two of them.
bool HoldsMapKey(const WorldMap::Hero& hero) {
    const bool holdsSecondKey = hero->controller->IsHeld("QuickViewMap") && !WorldMap::IsSteeredByPad(hero);
    return holdsSecondKey || hero->controller->IsHeld("ShowMap");
}

// Asks whether the hero's player holds the second button for the map on a pad, which shows it only while it is held.
bool HoldsPeekButton(const WorldMap::Hero& hero) {
    return hero->controller->IsHeld("QuickViewMap") && WorldMap::IsSteeredByPad(hero);
}

// Returns the hero whose player holds such a key; of two heroes the last one.
WorldMap::Hero FindHolder(bool holdsKey(const WorldMap::Hero&)) {
    WorldMap::Hero holder;
    for (const WorldMap::Hero& hero : SessionData::FindInstance()->alivePlayers)
        if (hero->controller && holdsKey(hero)) holder = hero;
    return holder;
}

// Tells the map's animation whether the map slides in or out.
void Slide(const SceneObject& drawnMap, bool isIn) {
    Animator& animator = *drawnMap.GetComponent<Animator>();
    animator.SetBool("Show", isIn);
    animator.SetBool("Hide", !isIn);
}

void SlideIn(const WorldMap& map) {
    map.inGameMap->SetActive(true);
    Slide(*map.inGameMap, /*isIn=*/true);
    map.canvas->SetEnabled(true); // from now on it counts as open
}

// Called on a host when its client wants the map to open or close, which the map's next update does. Until it closes it
// covers the view of the host's own player, too, so his hero gets a moment of safety.
void TakeClientsWish(WorldMap& map, bool wantsMap) {
    if (wantsMap) {
        map.remotePlayerWantsShowMap = true;
        return;
    }
    map.remotePlayerWantsHideMap = true;
    OwnHeroOnline()->AddHideMapInvulnerability();
}

// Closes the map for a player who didn't ask for that. He sees the fight only now, so his hero gets a moment of safety.
void CloseUnasked(WorldMap& map, PlatformerCharacter2D& hero) {
    map.HideMap();
    hero.AddHideMapInvulnerability();
}

// Called on a client when its host has opened or closed the map. Does the same here.
void FollowHost(WorldMap& map, bool hasOpened) {
    const WorldMap::Hero ownHero = OwnHeroOnline();
    if (hasOpened)
        map.ShowMap(ownHero);
    else if (WorldMap::IsSteeredByPad(ownHero))
        CloseUnasked(map, *ownHero);
    else
        map.CancelFastTravel(); // for mouse and finger this also closes the map, because the choice comes with it
}

// Rooms outside the page's grid aren't on the map, and neither is a main boss's page.
bool IsOffMap(const Level& room) {
    return room.isMainBossLevel || room.isSecretLevel || room.isStoryLevel ||
           room.chosenBoss == DamageSource::W04FinalBoss;
}

// Asks whether the page is being turned, or will be as soon as the players have chosen their rewards.
bool IsPageTurning(const World& page) {
    const Ref<SceneObject> cutscene = Hud() ? Hud()->openNextPageCutscene : nullptr;
    return page.waitingForRewardsCollection || (cutscene && cutscene->IsActive());
}

// Asks whether the boss of the heroes' room is being introduced, or may be in a moment.
bool IsBossIntroduced(const World& page) {
    const bool mayIntroBegin = page.levelTimer < kBossRoomOpening;
    return page.currentLevel->HasBoss() && (mayIntroBegin || IsUp(UIRoot::Get()->BossUI()));
}
}

UIButtons& WorldMap::Prompts() {
    return *UIRoot::Get()->UIButtons();
}

bool WorldMap::IsShown() const {
    return canvas && canvas->IsEnabled();
}

// Returns whose buttons the map answers to: whoever opened it, or the first hero if that one has left.
WorldMap::Hero WorldMap::ControllingHero() const {
    const SessionData& run = *SessionData::FindInstance();
    const bool isStillHere = activePlayerIdx >= 0 && activePlayerIdx < int(run.activePlayers.size());
    return isStillHere ? run.activePlayers[activePlayerIdx] : run.player;
}

void WorldMap::Created() {
    if (canvas) canvas->SetEnabled(false);
}

// Runs each frame, also while the map is put away.
void WorldMap::Update() {
    const bool isInPlay = world && world->currentLevel && GameMaster::HasSetMainController();
    if (!canvas || !isInPlay) return;
    if (isDevModeMapRevealed) RevealMap(); // each time, because OnShow hides again what no hero has found
    const bool isChoosingPassage = fastTravel;
    if (isChoosingPassage) {
        UpdateFastTravel();
    } else {
        const bool wasShown = IsShown();
        OpenOrClose();
        const bool staysShown = wasShown && IsShown(); // the press that opens it means nothing else
        if (staysShown) OfferFastTravel();
    }
    if (IsShown()) UpdateObjectMarkers();
}

// Called each frame. Notes in showMap whether the players of this device want to see the map. A key opens and closes
// it, Cancel closes it, and a pad's second button shows it for a peek, as long as it is held.
void WorldMap::FollowMapKeys() {
    if (DevicePopup::IsMenuCovered()) {
        wasShowMapInput = false;
        return;
    }
    const Hero holder = FindHolder(HoldsMapKey);
    const bool mayPeek = !fastTravel && GameOptions::FindInstance()->leftStickMapEnabled; // who travels keeps the map
    const Hero peeker = mayPeek ? FindHolder(HoldsPeekButton) : Hero();

    FollowTapOrLongPress(holder, /*wasKeyHeld=*/wasShowMapInput);
    if (IsShown() && IsCancelPressed()) showMap = false;
    FollowPeek(peeker); // last, because whoever peeks sees the map, whatever else is pressed

    wasShowMapInput = holder || peeker; // for the next frame
}

// Each press of the map's key opens or closes the map. A long one also closes it when the key is released. `holder` is
// the hero whose player holds the key in this frame, if anybody does.
void WorldMap::FollowTapOrLongPress(const Hero& holder, bool wasKeyHeld) {
    if (!holder) {
        const bool wasLongPress = showMapTimer > kLongestTap;
        if (wasLongPress) showMap = false;
        showMapTimer = 0;
    } else if (wasKeyHeld) {
        showMapTimer += Time::UnscaledDelta();
    } else {
        showMapTimer = 0; // without this frame: it may have been a slow one, which would make every tap a long press
        if (!IsPressForSomethingElse(holder)) OpenOrCloseByPress(*holder);
    }
}

// Once he has opened it, the map answers to this hero's player.
void WorldMap::OpenOrCloseByPress(const PlatformerCharacter2D& presser) {
    showMap = !showMap;
    if (showMap) activePlayerIdx = presser.playerIndex;
}

bool WorldMap::IsCancelPressed() const {
    return GameMaster::HandsFor(*ControllingHero())->WasPressed("Cancel") || Input::WasPressed(Key::Escape);
}

// Shows the map exactly as long as a player holds a pad's second button. `peeker` is his hero, if there is one.
void WorldMap::FollowPeek(const Hero& peeker) {
    const bool hasEndedPeek = !peeker && wasQuickViewMapInput;
    if (hasEndedPeek) showMap = false;
    if (peeker) {
        showMap = true;
        activePlayerIdx = peeker->playerIndex; // the map answers to him
    }
    wasQuickViewMapInput = bool(peeker); // for the next frame
}

// Returns whether a press of the map's key isn't meant to open or close the map: it belongs to another menu, or it is
// the press with which a pad's player begins fast travel, since both can be the same button.
bool WorldMap::IsPressForSomethingElse(const Hero& presser) const {
    const bool isOtherMenuOpen = !IsShown() && Time::IsPaused();
    if (isOtherMenuOpen) return true;
    const bool canBeginFastTravel = IsShown() && IsSteeredByPad(presser) && CanAffordFastTravel();
    return canBeginFastTravel && presser->controller->WasPressed("MenuAdditionalAction");
}

// Asks whether this hero's player may see the map now, or whether it would cover something that matters more.
bool WorldMap::CanBeVisible(const PlatformerCharacter2D& hero) const {
    const Level& room = *world->currentLevel;
    const bool isPopupOpen = GameOptions::FindInstance()->blockInput; // and takes all keys
    if (IsOffMap(room) || hero.isDead || isPopupOpen) return false;
    return !IsPageTurning(*world) && !IsBossIntroduced(*world) && !IsUp(UIRoot::Get()->MainMenu());
}

// Called each frame. Opens or closes the map as the players want it, which `showMap` says, if they may see it.
void WorldMap::OpenOrClose() {
    const bool wasKeyHeld = wasShowMapInput; // in the last frame
    FollowMapKeys();                         // first, because they may change to whom the map answers
    const bool isPressOver = !wasKeyHeld && !wasShowMapInput;

    const Hero asker = remotePlayerWantsShowMap ? FriendsHeroOnline() : ControllingHero();
    const bool mayHeSeeIt = CanBeVisible(*asker);
    canShowMap = mayHeSeeIt && !Time::IsPaused() && !world->isTutorial;
    if (isPressOver) ForgetPressInVain();
    FollowFriendsWish(); // last, because a friend's wish counts more

    if (showMap && canShowMap)
        OpenForBoth(asker);
    else if (!showMap && IsShown())
        OnClickHideMap(/*canBeVisible=*/mayHeSeeIt);
}

// A press that couldn't open the map mustn't do so later, when the player no longer expects it.
void WorldMap::ForgetPressInVain() {
    const bool couldNotOpen = !canShowMap && !IsShown();
    if (couldNotOpen) showMap = false;
}

// Opens the map on both devices. A client only asks its host for that, in each frame until the host has opened it.
void WorldMap::OpenForBoth(const Hero& opener) {
    if (TorvexMultiplayer::IsHost()) ShowMap(opener);
    ViewingMapMessage::Send(true);
}

// On a host: takes over what its client wants, whose message has left that here.
void WorldMap::FollowFriendsWish() {
    if (remotePlayerWantsShowMap) showMap = true;
    if (remotePlayerWantsHideMap) showMap = false;
    remotePlayerWantsShowMap = false;
    remotePlayerWantsHideMap = false;
}

// Called each frame while the map is open, until a player chooses where to travel.
void WorldMap::OfferFastTravel() {
    const Hero hero = ControllingHero();
    if (IsSteeredByPad(hero))
        OfferFastTravelByPad(hero);
    else
        BeginFastTravelByPointer(hero);
}

// With a pad fast travel has a button of its own.
void WorldMap::OfferFastTravelByPad(const Hero& hero) {
    const bool isAsked = hero->controller->WasPressed("MenuAdditionalAction") && !ReadingTime::IsRunning();
    if (isAsked && CanAffordFastTravel()) OpenFastTravel(hero);
}

// With mouse or finger the choice of a passage begins as soon as the map is open. While nobody may travel, this is
// called in each frame, and the player can only go back.
void WorldMap::BeginFastTravelByPointer(const Hero& hero) {
    const Ref<SceneObject>& back = Prompts().LeftButtons.at(0);
    const Ref<SceneObject>& confirm = Prompts().RightButtons.at(0);
    const bool isBackOffered = back->IsActiveSelf();
    if (!isBackOffered) Prompts().Offer(back, Prompt::Back, *this, [this] { OnClickHideMap(); });
    if (CanAffordFastTravel())
        OpenFastTravel(hero);
    else
        Prompts().DeactivateButton(confirm); // there is nothing to confirm
}

// Opens the map on this device, and pauses the game. The opener may be a friend who plays on another device.
void WorldMap::ShowMap(const Hero& actualPlayerControllingMap) {
    const Hero& opener = actualPlayerControllingMap;
    const bool wasClosed = !IsShown();                                // asked first, because SlideIn opens it
    showMap = true;                                                   // or the next update would close it again
    if (opener->isLocalPlayer) activePlayerIdx = opener->playerIndex; // the map answers to him
    if (wasClosed) ShowWhatHeroesFound();
    LayOutSheet();
    SlideIn(*this);
    const bool isSurprise = wasClosed && !opener->isLocalPlayer; // this player may still press buttons of the fight
    if (isSurprise) inGameMap->GetComponent<ReadingTime>()->Begin(kSurprise);
    GameplayTools::InGameUI(false);
    GameMaster::gm->Pause(inGameMap);

    for (const Ref<ChooseGameobjectByWorld>& chooser : sideComicsChoosers) chooser->Refresh();
    RefreshFastTravel(opener);
}

void WorldMap::ShowWhatHeroesFound() {
    OnShow(); // tiles, passages and markers
    UpdatePlayerIcons();
    soundTriggerMapOn->Play(Object());
}

// Prepares the sheet on which the map is seen: its size, the number of the page, and hints for new players.
void WorldMap::LayOutSheet() {
    ShowHints();
    WorldMapScaling();
    RefreshDisplayedChapterText();
}

// Shows new players where the page ends, and what the map's arrows mean.
void WorldMap::ShowHints() {
    const GameData& profile = *GameData::FindInstance();
    const bool isNewPlayer = profile.heroStats.GetPagesCompleted() < kPagesWithExitHint;
    tutorialEndPageMarker->SetActive(isNewPlayer && world->worldIndex < kEpilogue);

    const SceneObject& sheet = *Object().Parent();
    sheet.FindChild("Tutorial_FastTravel")->SetActive(false); // until a player chooses where to travel
    // The lesson about the map ends in this very frame, so the player reads about its arrows only this once.
    const bool isLesson = profile.currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map);
    sheet.FindChild("Tutorial")->SetActive(isLesson);
}

// Closes the map on this device alone, and lets the game go on.
void WorldMap::HideMap() {
    showMap = false; // or the next update would open it again
    Slide(*inGameMap, /*isIn=*/false);
    if (!World::FindInstance()->IsPageLoading()) GameplayTools::InGameUI(true); // else the HUD comes back after that
    inGameMap->SetActive(false);
    GameMaster::gm->UnPause(inGameMap);
    canvas->SetEnabled(false); // from now on it counts as closed
    if (!CommonElementsLoader::isMainMenu) Prompts().DeactivateAllButtons();
}

// The page is cleared away while the map may still show it, as when an online session is lost.
void WorldMap::Abandon() {
    if (fastTravel) CancelFastTravel(); // with a pad this goes back to the plain map
    if (IsShown()) HideMap();
}

// Called when a player wants to close the map, by whatever key or button. The host closes it on both devices. A client
// only asks him for that, and not if its hero mustn't see the map anyway.
void WorldMap::OnClickHideMap(bool canBeVisible) {
    if (TorvexMultiplayer::IsHost())
        CloseForBoth();
    else if (canBeVisible)
        ViewingMapMessage::Send(/*isShown=*/false);
}

// Closes the map on this device and on the friend's.
void WorldMap::CloseForBoth() {
    HideMap();
    ViewingMapMessage::Send(/*isShown=*/false);
}

// Gives all layers of the map the size and the place that suit the page: the tutorial, a comic's page or the epilogue.
void WorldMap::WorldMapScaling() {
    if (!world) return;
    const LayerPlacement& placement = PlacementOnPage(*world);
    for (const Ref<SceneObject>& layer :
         {Ref<SceneObject>(Object()), packagesGroup, bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup,
          entrancesGroupFastTravel, playerIconParent}) {
        layer->SetLocalScale(placement.scale);
        layer->SetLocalPosition(placement.position);
    }
}

// Writes the number of the page above the map.
void WorldMap::RefreshDisplayedChapterText() {
    if (!world || CommonElementsLoader::isMainMenu) return;
    const bool hasNumber = world->worldSubIndex < kMainBossPage && world->worldIndex < kEpilogue;
    chapterText->Object().Parent()->SetActive(hasNumber);
    chapterText->text = LocalizedText("ComicStart.Chapter");
    CommonTools::ReplaceAll(chapterText->text, "[#V]", std::to_string(world->worldSubIndex + 1));
}

// The other device wants the map to be open or closed, or has done that as the host.
void ViewingMapMessage::Process() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    if (!map || !CurrentRoom()) return;
    const bool isDone = showMap == map->IsShown();
    if (isDone) return;
    if (TorvexMultiplayer::IsHost())
        TakeClientsWish(*map, showMap);
    else
        FollowHost(*map, showMap);
}
