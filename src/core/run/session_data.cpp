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

bool IsRunStored() {
    GameData::CheckCanContinueLastGame(); // which brings the answer up to date
    return GameData::canContinueLastGame;
}

// The heroes get what still flies to them. If they have won, the game counts as completed, though they never see the
// run's last page.
void SecureVictory() {
    Collectible::Deliver();
    GameplayTools::CompleteGameIfWon();
}

// The run's last page and the wardrobe won't close any more. So what they do then is done here.
void FinishOpenScreens() {
    const bool doesRunEndHere = !IsRunStored(); // else it goes on another time, with its ink
    if (doesRunEndHere) GameplayTools::SettleInkAndRecords();
    if (const Ref<CustomizeHeroUI> wardrobe = CustomizeHeroUI::Find()) wardrobe->TakeOffBorrowedLook(); // only tried on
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

// Forgets the former run, and gives the session the values with which a new one begins. If the player continues a
// stored run, its values replace these.
void SessionData::newSession() {
    ForgetFormerRun();
    GameData& data = *GameData::FindInstance();
    sessionStartInk = data.ink();                                          // a stored run has its own
    const bool goesStoredRunOn = IsContinuing() && data.AcceptStoredRun(); // which refuses one that can't be played
    if (goesStoredRunOn) TakeUpStoredRun();
    isOnlineSession = IsPlayedOnline();
}

// Clears the former run away: from the session, from the heroes, from the profile, and from what else remembers it.
void SessionData::ForgetFormerRun() {
    ResetValues();
    ComboSystem::ReleaseAll();
    RemoveRewards();
    for (const Ref<PlatformerCharacter2D>& hero : activePlayers) FreeFromLastRun(*hero);
    LoseChallengesAndBlueprints();
    if (Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get()) hub->hpWhenLeft.clear();
    if (Ref<InGameUI> hud = Hud()) hud->ForceHideChallangeCompleteGui();
    if (Ref<World> world = World::FindInstance()) world->chaosMonsterWorld = -1; // it may hide in any book again
}

// The session's own counts and lists begin anew.
void SessionData::ResetValues() {
    static_cast<RunValues&>(*this) = {};
    heroStats.Initialize();
    ResetChancesOfItems();
    itemsUnlockedThisSession.clear();
    lastItemsSeenInPackagesNames.clear();
    ammoToIgnoreCollisionColliders.clear();
    friendsRecord.clear();
}

// Guns are found more often than all other kinds of items.
void SessionData::ResetChancesOfItems() {
    ItemTypeGenerationChances.assign(Index(ItemType::NumTypes), 1);
    ItemTypeGenerationChances[Index(ItemType::Firearm)] = 7;
    ItemRarityGenerationChances.assign(Index(ItemRarity::NumRarities), 1);
}

// Nobody can take the rewards of the former run any more.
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
    hero.inventory->Clear(/*leaveBlessings=*/false);
    for (const Ref<ChallengeReward>& reward : hero.GetComponentsInChildren<ChallengeReward>(kInactiveToo)) {
        Destroy(reward->Object());
        hero.blockUseInput = false;
    }
    hero.coopMarkerDisabled = false;
}

// The challenges of the former run end, and blueprints that a hero still carried in it are lost.
void SessionData::LoseChallengesAndBlueprints() {
    Ref<GameData> data = GameData::FindInstance();
    data->EndChallengesOfRun();
    for (const Ref<PlatformerCharacter2D>& hero : players) // one who is away may have a lent weapon
        for (const Ref<ChallengeComponent>& challenge : hero->GetComponents<ChallengeComponent>()) challenge->Remove();
    for (GameData::BlueprintCollectionStatus& blueprint : data->blueprintsStatusList) {
        const bool isCarried = blueprint.blueprintStatus == GameData::BlueprintStatus::hasBlueprint;
        if (isCarried) blueprint.SetStatus(GameData::BlueprintStatus::isLocked);
    }
}

// Takes over what the stored run holds for profile and session. All of it was checked before. If something fails even
// so, a new run begins, with what was restored so far.
void SessionData::TakeUpStoredRun() {
    Ref<GameData> data = GameData::FindInstance();
    try {
        data->OverrideValuesFromSave(data->jsonSavedGameData);
        OverrideValuesFromSave(data->jsonSavedSession);
        FillChallengeListFromJson(data->jsonSavedChallengesList); // last: it asks both what was won and counted
        if (!IsCoOp()) friendsRecord = data->jsonSavedPlayer2;    // for whoever joins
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

// Called when a scene begins, with `playerControl` false: the heroes stand still, and nothing can hurt them. Called
// again with true when it is over, and the players have their heroes back.
void SessionData::CutsceneTakeoverControl(bool playerControl) {
    const bool isSceneOn = !playerControl;
    for (const Ref<PlatformerCharacter2D>& hero : FindInstance()->alivePlayers) {
        hero->isInControl = playerControl;
        hero->playerWeaponController->isInControl = playerControl;
        hero->isInvulnerable = isSceneOn;
        if (isSceneOn) StandStill(*hero);
    }
}

// `testQuit` acts once like a wish to quit.
void SessionData::Update() {
    if (!testQuit) return;
    testQuit = false;
    QuitRequested();
}

// Called when somebody closes the window. The profile is stored with all that he has won, and then the run ends. Errors
// before that are only logged, so that it is stored in any case.
void SessionData::Quitting() {
    Guard(this, "the end of the run", SecureVictory);
    if (UIRoot::Get()) Guard(this, "the end of the screens", FinishOpenScreens);
    if (TorvexMultiplayer::IsClient()) TorvexMultiplayer::Get()->EndCurrentSession(); // which gives the profile back
    GameData::FindInstance()->StoreKeepingRun(); // closing the window must not cost more than killing the program
    FreeHeroesFromRun();
}

// Nothing of the run protects the heroes any more, or asks anything of them.
void SessionData::FreeHeroesFromRun() {
    for (const Ref<PlatformerCharacter2D>& hero : activePlayers) {
        hero->isInvulnerable = false;
        for (const Ref<ChallengeComponent>& challenge : hero->GetComponents<ChallengeComponent>())
            DestroyComponent(challenge);
    }
    ammoToIgnoreCollisionColliders.clear();
}

COMPONENT(SessionData, Order{order::kManager})
