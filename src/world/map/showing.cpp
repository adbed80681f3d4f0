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

bool IsUp(const Ref<Component>& panel) {
    return panel && panel->IsEnabled() && panel->Object().IsActive();
}
}

UIButtons& WorldMap::Prompts() {
    return *UIRoot::Get()->UIButtons();
}

bool WorldMap::IsShown() const {
    return canvas && canvas->IsEnabled();
}

WorldMap::Hero WorldMap::ControllingHero() const {
    const SessionData& run = *SessionData::FindInstance();
    return size_t(activePlayerIdx) < run.activePlayers.size() ? run.activePlayers[size_t(activePlayerIdx)] : run.player;
}

void WorldMap::Created() {
    if (canvas) canvas->SetEnabled(false);
}

void WorldMap::Update() {
    if (!canvas || !world || !world->currentLevel || !GameMaster::HasSetMainController()) return;
    if (isDevModeMapRevealed) RevealMap();
    if (fastTravel) {
        UpdateFastTravel();
    } else {
        const bool wasShown = IsShown(); // the press that opens it means nothing else
        OpenOrClose();
        if (wasShown && IsShown()) OfferFastTravel();
    }
    if (IsShown()) UpdateObjectMarkers();
}

// A tap opens the map until the next tap; a long press shows it as long as it lasts. A pad has a second button, which
// shows it only while held, and which can be switched off. Returns whether a key is held.
bool WorldMap::ReadMapKeys() {
    if (DevicePopup::IsMenuCovered()) return false;
    const bool mayPeek = !fastTravel && GameOptions::FindInstance()->leftStickMapEnabled; // who travels keeps the map
    Hero holder, peeker;
    for (const Hero& hero : SessionData::FindInstance()->alivePlayers) {
        if (!hero->controller) continue;
        const bool isPad = IsSteeredByPad(hero), isQuick = hero->controller->IsHeld("QuickViewMap");
        if (isQuick && isPad && mayPeek) peeker = hero;
        if (hero->controller->IsHeld("ShowMap") || (isQuick && !isPad)) holder = hero;
    }
    // A press that answers another menu, or this map's prompt for fast travel, means only that.
    const bool isAnswer = IsShown() ? holder && IsSteeredByPad(holder) && MayTravel() &&
                                          holder->controller->WasPressed("MenuAdditionalAction")
                                    : Time::IsPaused();
    if (holder && !wasShowMapInput && !isAnswer) {
        showMap = !showMap;
        if (showMap) activePlayerIdx = holder->playerIndex;
    }
    if (!holder && showMapTimer > kLongestTap) showMap = false;
    if (IsShown() && (GameMaster::HandsFor(*ControllingHero())->WasPressed("Cancel") || Input::WasPressed(Key::Escape)))
        showMap = false;
    // The frame before the press doesn't count: after a slow one every tap would be a long press.
    showMapTimer = holder && wasShowMapInput ? showMapTimer + Time::UnscaledDelta() : 0;

    if (peeker || wasQuickViewMapInput) showMap = bool(peeker);
    if (peeker) activePlayerIdx = peeker->playerIndex;
    wasQuickViewMapInput = bool(peeker);
    return holder || peeker;
}

bool WorldMap::CanBeVisible(const PlatformerCharacter2D& hero) const {
    const Level& room = *world->currentLevel;
    const Ref<SceneObject> pageTurn = Hud() ? Hud()->openNextPageCutscene : nullptr;
    if (room.isMainBossLevel || room.isSecretLevel || room.isStoryLevel ||
        room.chosenBoss == DamageSource::W04FinalBoss)
        return false;
    if (room.HasBoss() && world->levelTimer < kBossRoomOpening) return false;
    if (world->waitingForRewardsCollection) return false; // the page turns as soon as they are chosen
    if (hero.isDead || GameOptions::FindInstance()->blockInput || (pageTurn && pageTurn->IsActive())) return false;
    return !IsUp(UIRoot::Get()->MainMenu()) && !(room.HasBoss() && IsUp(UIRoot::Get()->BossUI()));
}

void WorldMap::OpenOrClose() {
    const bool isKeyHeld = ReadMapKeys();
    const bool isHost = TorvexMultiplayer::IsHost();
    const Hero hero = remotePlayerWantsShowMap ? SessionData::FindInstance()->players.at(isHost) : ControllingHero();
    const bool canBeVisible = CanBeVisible(*hero);
    canShowMap = canBeVisible && !Time::IsPaused() && !world->isTutorial;

    // A wish that can't be met lasts only as long as the key is held.
    if (!isKeyHeld && !wasShowMapInput && !canShowMap && !IsShown()) showMap = false;
    wasShowMapInput = isKeyHeld;
    if (std::exchange(remotePlayerWantsShowMap, false)) showMap = true;
    if (std::exchange(remotePlayerWantsHideMap, false)) showMap = false;

    if (showMap && canShowMap) {
        if (isHost) ShowMap(hero);
        ViewingMapMessage::Send(true);
    } else if (!showMap && IsShown()) {
        OnClickHideMap(canBeVisible);
    }
}

// With a pad fast travel has a button of its own. Mouse and finger get its choice together with the map.
void WorldMap::OfferFastTravel() {
    const Hero hero = ControllingHero();
    if (IsSteeredByPad(hero)) {
        const bool isAsked = hero->controller->WasPressed("MenuAdditionalAction") && !ReadingTime::IsRunning();
        if (isAsked && MayTravel()) OpenFastTravel(hero);
        return;
    }
    if (const Ref<SceneObject>& back = Prompts().LeftButtons.at(0); !back->IsActiveSelf())
        Prompts().Offer(back, Prompt::Back, *this, [this] { OnClickHideMap(); });
    if (MayTravel())
        OpenFastTravel(hero);
    else
        Prompts().DeactivateButton(Prompts().RightButtons.at(0));
}

void WorldMap::ShowMap(const Hero& actualPlayerControllingMap) {
    const GameData& profile = *GameData::FindInstance();
    showMap = true;
    // A friend far away may have opened it, but here it answers to the keys of a hero who is played here.
    if (actualPlayerControllingMap->isLocalPlayer) activePlayerIdx = actualPlayerControllingMap->playerIndex;
    const bool opens = !IsShown();
    if (opens) {
        OnShow();
        UpdatePlayerIcons();
        soundTriggerMapOn->Play(Object());
    }
    tutorialEndPageMarker->SetActive(profile.heroStats.GetPagesCompleted() < kPagesWithExitHint &&
                                     world->worldIndex < kEpilogue);
    WorldMapScaling();
    RefreshDisplayedChapterText();
    const SceneObject& sheet = *Object().Parent();
    sheet.FindChild("Tutorial_FastTravel")->SetActive(false);
    // The lesson about the map ends in this very frame, so the player reads about its arrows only this once.
    sheet.FindChild("Tutorial")->SetActive(profile.currentTutorialStep == int(TutorialUI::LinearTutorialStep::Map));

    inGameMap->SetActive(true);
    if (opens && !actualPlayerControllingMap->isLocalPlayer) inGameMap->GetComponent<ReadingTime>()->Begin(kSurprise);
    Animator& animator = *inGameMap->GetComponent<Animator>();
    animator.SetBool("Show", true);
    animator.SetBool("Hide", false);
    canvas->SetEnabled(true);
    GameplayTools::InGameUI(false);
    GameMaster::gm->Pause(inGameMap);
    for (const Ref<ChooseGameobjectByWorld>& chooser : sideComicsChoosers) chooser->Refresh();
    RefreshFastTravel(actualPlayerControllingMap);
}

void WorldMap::HideMap() {
    showMap = false;
    Animator& animator = *inGameMap->GetComponent<Animator>();
    animator.SetBool("Show", false);
    animator.SetBool("Hide", true);
    const World& page = *World::FindInstance();
    const bool isLoading = !page.isDoneLoading && page.canStartLoading && page.needToLoadLevels;
    if (!isLoading) GameplayTools::InGameUI(true); // else the end of the loading does it
    inGameMap->SetActive(false);
    GameMaster::gm->UnPause(inGameMap); // gives the heroes their speed back, before a journey stops them
    canvas->SetEnabled(false);
    if (!CommonElementsLoader::isMainMenu) Prompts().DeactivateAllButtons();
}

void WorldMap::Abandon() {
    if (fastTravel) CancelFastTravel(); // with a pad this goes back to the plain map
    if (IsShown()) HideMap();
}

void WorldMap::OnClickHideMap(bool canBeVisible) {
    const bool isHost = TorvexMultiplayer::IsHost();
    if (isHost) HideMap();
    if (isHost || canBeVisible) ViewingMapMessage::Send(false);
}

void WorldMap::WorldMapScaling() {
    if (!world) return;
    const LayerPlacement& placement = world->isTutorial                ? kTutorialLayers
                                      : world->worldIndex >= kEpilogue ? kEpilogueLayers
                                                                       : kComicLayers;
    for (const Ref<SceneObject>& layer :
         {Ref<SceneObject>(Object()), packagesGroup, bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup,
          entrancesGroupFastTravel, playerIconParent}) {
        layer->SetLocalScale(placement.scale);
        layer->SetLocalPosition(placement.position);
    }
}

void WorldMap::RefreshDisplayedChapterText() {
    if (!world || CommonElementsLoader::isMainMenu) return;
    chapterText->Object().Parent()->SetActive(world->worldSubIndex < kMainBossPage && world->worldIndex < kEpilogue);
    chapterText->text = LocalizedText("ComicStart.Chapter");
    CommonTools::ReplaceAll(chapterText->text, "[#V]", std::to_string(world->worldSubIndex + 1));
}

void ViewingMapMessage::Process() {
    const Ref<WorldMap> map = World::FindInstance()->worldMap;
    if (!map || !CurrentRoom() || showMap == map->IsShown()) return;
    const bool isHost = TorvexMultiplayer::IsHost();
    const WorldMap::Hero ownHero = SessionData::FindInstance()->players.at(!isHost);
    if (isHost) {
        (showMap ? map->remotePlayerWantsShowMap : map->remotePlayerWantsHideMap) = true;
        if (!showMap) ownHero->AddHideMapInvulnerability();
    } else if (showMap) {
        map->ShowMap(ownHero);
    } else if (WorldMap::IsSteeredByPad(ownHero)) {
        map->HideMap();
        ownHero->AddHideMapInvulnerability();
    } else {
        map->CancelFastTravel();
    }
}
