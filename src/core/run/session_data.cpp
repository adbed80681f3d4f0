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
void StandStill(PlatformerCharacter2D& hero) {
    if (hero.isDashing) hero.StopDash();
    hero.thisRigidbody->velocity = {};
    for (const Ref<Animator>& animator : {hero.anim, hero.upperBodyAnimator}) {
        animator->SetBool("Move", false);
        animator->SetBool("MoveBack", false);
    }
    if (hero.doubleWeaponRightHandAnimator) hero.doubleWeaponRightHandAnimator->SetBool("Move", false);
}

// Does now what screens would do when they are shown or left: turns ink into levels, notes records, dresses the hero.
void FinishScreens() {
    GameData::CheckCanContinueLastGame(); // a stored run has its ink and its records still to come
    GameData& data = *GameData::FindInstance();
    if (!GameData::canContinueLastGame) {
        data.InstantlyCalculateAllSkillPoints();
        data.GetSessionStats();
    }
    if (const Ref<CustomizeHeroUI> looks = CustomizeHeroUI::Find()) looks->TakeOffBorrowedLook();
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
    UpdateLists();
    newSession();
}

void SessionData::Destroyed() {
    if (instance == this) instance = nullptr;
}

// Nothing is left of the former run. If a stored one is to be continued, its values are taken up at once.
void SessionData::newSession() {
    static_cast<RunValues&>(*this) = {};
    ComboSystem::ReleaseAll();
    heroStats.Initialize();
    ResetChancesOfItems();
    itemsUnlockedThisSession.clear();
    RemoveRewards();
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
    const bool continuesStoredRun = data->continuingLastGame && data->AcceptStoredRun();
    if (continuesStoredRun) TakeUpStoredRun();
    isOnlineSession = IsPlayedOnline();
}

// Guns are found more often than all other kinds of items.
void SessionData::ResetChancesOfItems() {
    ItemTypeGenerationChances.assign(Index(ItemType::NumTypes), 1);
    ItemTypeGenerationChances[Index(ItemType::Firearm)] = 7;
    ItemRarityGenerationChances.assign(Index(ItemRarity::NumRarities), 1);
}

void SessionData::RemoveRewards() {
    const std::vector<CompletedChallenge> outcomes = std::move(activeChallengeRewards);
    activeChallengeRewards.clear();
    for (const CompletedChallenge& outcome : outcomes)
        if (outcome.challengeReward) DestroyNow(outcome.challengeReward->Object());
    // A reward's box that was open as the run ended is in no list, and would keep the heroes from using anything else.
    for (const Ref<InteractableItem>& box : GetComponentsInChildren<InteractableItem>(kInactiveToo))
        DestroyNow(box->Object());
}

// What a hero carried or did in the former run ends.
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

// Challenges and blueprints are in the profile, but some belong only to the run.
void SessionData::ResetRecordsOfRun() {
    Ref<GameData> data = GameData::FindInstance();
    data->EndChallengesOfRun();
    for (const Ref<PlatformerCharacter2D>& hero : players) // one who is away may have a lent weapon
        for (const Ref<ChallengeComponent>& challenge : hero->GetComponents<ChallengeComponent>()) challenge->Remove();
    for (GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList) {
        const bool isUndelivered = blueprint.blueprintStatus == GameData::BlueprintStatus::hasBlueprint;
        if (isUndelivered) blueprint.SetStatus(GameData::BlueprintStatus::isLocked); // it is lost
    }
}

// Takes over what the stored run holds for profile and session. If that fails, the run goes on with what was restored
// so far.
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

// Of two heroes who are equally far away, the first one counts as closest.
Ref<PlatformerCharacter2D> SessionData::GetClosestPlayer(const Ref<SceneObject>& to) const {
    if (alivePlayers.empty()) return nullptr;
    return std::ranges::min(alivePlayers, {}, [&](const Ref<PlatformerCharacter2D>& hero) {
        return (hero->Position() - to->Position()).Length();
    });
}

// Returns none when nobody but `hero` is in play.
Ref<PlatformerCharacter2D> SessionData::GetOtherAlivePlayer(const Ref<PlatformerCharacter2D>& hero) const {
    for (const Ref<PlatformerCharacter2D>& other : alivePlayers)
        if (other != hero) return other;
    return nullptr;
}

// Takes the heroes out of their players' hands during a scene that tells something, or gives them back when
// `playerControl` is true.
void SessionData::CutsceneTakeoverControl(bool playerControl) {
    for (const Ref<PlatformerCharacter2D>& hero : FindInstance()->alivePlayers) {
        hero->isInControl = playerControl;
        hero->playerWeaponController->isInControl = playerControl;
        hero->isInvulnerable = !playerControl;
        if (!playerControl) StandStill(*hero);
    }
}

void SessionData::Update() {
    if (!testQuit) return;
    testQuit = false;
    QuitRequested();
}

// Somebody closes the window during a run.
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
