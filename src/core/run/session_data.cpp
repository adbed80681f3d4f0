#include "core/run/session_data.h"

#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/objects/event.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "hazards/collectible.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "progression/challenge_component.h"
#include "progression/challenge_reward.h"
#include "ui/hud/in_game_ui.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
// Does now what screens would do when they are shown or left: turns ink into levels, notes records, dresses the hero.
void FinishScreens() {
    GameData::CheckCanContinueLastGame(); // a stored run has its ink and its records still to come
    GameData& data = *GameData::FindInstance();
    if (!GameData::canContinueLastGame) {
        data.InstantlyCalculateAllSkillPoints();
        data.GetSessionStats();
    }
    if (Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
}
}

Ref<SessionData> SessionData::FindInstance() {
    if (!instance) instance = FindFirst<SessionData>(Inactive::Include);
    return instance;
}

void SessionData::Created() {
    instance = this;
    KeepAcrossScenes(Object());
    for (const Ref<PlatformerCharacter2D>& hero : players) {
        KeepAcrossScenes(hero->Object());
        if (hero->crosshair) KeepAcrossScenes(hero->crosshair->Object());
    }
    ListPlayers();
    newSession();
}

void SessionData::Destroyed() {
    if (instance == this) instance = nullptr;
}

void SessionData::newSession() {
    static_cast<RunValues&>(*this) = {};
    ComboSystem::ReleaseAll();
    heroStats.Initialize();
    ItemTypeGenerationChances.assign(Index(ItemType::NumTypes), 1);
    ItemTypeGenerationChances[Index(ItemType::Firearm)] = 7;
    ItemRarityGenerationChances.assign(Index(ItemRarity::NumRarities), 1);
    itemsUnlockedThisSession.clear();
    for (const CompletedChallenge& outcome : std::exchange(activeChallengeRewards, {}))
        if (outcome.challengeReward) DestroyNow(outcome.challengeReward->Object());
    // A reward's box that was open as the run ended is in no list, and would keep the heroes from using anything else.
    for (const Ref<InteractableItem>& box : GetComponentsInChildren<InteractableItem>(kInactiveToo))
        DestroyNow(box->Object());
    for (const Ref<PlatformerCharacter2D>& hero : activePlayers) FreeFromLastRun(*hero);
    ResetRecordsOfRun();
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->hpWhenLeft.clear();

    if (Ref<InGameUI> hud = Hud()) hud->ForceHideChallangeCompleteGui();
    if (Ref<World> world = World::FindInstance()) world->chaosMonsterWorld = -1;
    Ref<GameData> data = GameData::FindInstance();
    sessionStartInk = data->ink();
    lastItemsSeenInPackagesNames.clear();
    ammoToIgnoreCollisionColliders.clear();
    friendsRecord.clear();
    if (data->continuingLastGame && data->AcceptStoredRun()) TakeUpStoredRun();
    isOnlineSession = IsPlayedOnline();
}

void SessionData::FreeFromLastRun(PlatformerCharacter2D& hero) {
    hero.savedPlayerPosition = {};
    hero.speedChallengeActive = false;
    hero.inventory->Clear(false);
    for (const Ref<ChallengeReward>& reward : hero.GetComponentsInChildren<ChallengeReward>(kInactiveToo)) {
        Destroy(reward->Object());
        hero.blockUseInput = false;
    }
    hero.coopMarkerDisabled = false;
}

void SessionData::ResetRecordsOfRun() {
    Ref<GameData> data = GameData::FindInstance();
    data->EndChallengesOfRun();
    for (const Ref<PlatformerCharacter2D>& hero : players) // one who is away may have a lent weapon
        for (const Ref<ChallengeComponent>& challenge : hero->GetComponents<ChallengeComponent>()) challenge->Remove();
    // A blueprint that was bought but not delivered is lost.
    for (GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList)
        if (blueprint.blueprintStatus == GameData::BlueprintStatus::hasBlueprint)
            blueprint.SetStatus(GameData::BlueprintStatus::isLocked);
}

// If restoring fails, the run goes on with what was restored so far.
void SessionData::TakeUpStoredRun() {
    Ref<GameData> data = GameData::FindInstance();
    try {
        data->OverrideValuesFromSave(data->jsonSavedGameData);
        OverrideValuesFromSave(data->jsonSavedSession);
        if (!IsCoOp()) friendsRecord = data->jsonSavedPlayer2; // for whoever joins
    } catch (const std::exception& error) {
        LogError("The stored run could not be taken up: ", error.what());
        data->continuingLastGame = false;
    }
}

bool SessionData::isLocalCoOp() const {
    return IsCoOp() && !IsPlayedOnline();
}

bool SessionData::IsRemotePlayerConnected() const {
    return std::ranges::any_of(players, [](const auto& hero) { return hero->IsConnected() && !hero->isLocalPlayer; });
}

Ref<PlatformerCharacter2D> SessionData::GetRandomAlivePlayer() const {
    return alivePlayers.empty() ? nullptr : RandomOf(alivePlayers);
}

Ref<PlatformerCharacter2D> SessionData::GetClosestPlayer(const Ref<SceneObject>& to) const {
    if (alivePlayers.empty()) return nullptr;
    auto distance = [&](size_t i) { return (alivePlayers[i]->Position() - to->Position()).Length(); };
    return alivePlayers.size() > 1 && distance(1) < distance(0) ? alivePlayers[1] : alivePlayers[0];
}

Ref<PlatformerCharacter2D> SessionData::GetOtherAlivePlayer(const Ref<PlatformerCharacter2D>& hero) const {
    auto other = std::ranges::find_if(alivePlayers, [&](const auto& one) { return one != hero; });
    return other == alivePlayers.end() ? nullptr : *other;
}

void SessionData::CutsceneTakeoverControl(bool playerControl) {
    for (const Ref<PlatformerCharacter2D>& hero : FindInstance()->alivePlayers) {
        hero->isInControl = hero->playerWeaponController->isInControl = playerControl;
        hero->isInvulnerable = !playerControl;
        if (playerControl) continue;
        if (hero->isDashing) hero->StopDash();
        hero->thisRigidbody->velocity = {};
        for (const Ref<Animator>& animator : {hero->anim, hero->upperBodyAnimator}) {
            animator->SetBool("Move", false);
            animator->SetBool("MoveBack", false);
        }
        if (hero->doubleWeaponRightHandAnimator) hero->doubleWeaponRightHandAnimator->SetBool("Move", false);
    }
}

void SessionData::Update() {
    if (std::exchange(testQuit, false)) QuitRequested();
}

void SessionData::Quitting() {
    Guard(this, "the end of the run", [] {
        Collectible::Deliver();
        GameplayTools::CompleteGameIfWon();
    });
    if (UIRoot::Get()) Guard(this, "the end of the screens", [] { FinishScreens(); });
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->EndCurrentSession();
    GameData::FindInstance()->StoreKeepingRun(); // closing the window must not cost more than killing the program
    for (const Ref<PlatformerCharacter2D>& hero : activePlayers) {
        hero->isInvulnerable = false;
        for (const Ref<ChallengeComponent>& challenge : hero->GetComponents<ChallengeComponent>())
            DestroyComponent(challenge);
    }
    ammoToIgnoreCollisionColliders.clear();
}

COMPONENT(SessionData, Order{order::kManager})
