// Who takes part in a run, and every way in which that changes, on one device as online. A hero plays, is set aside
// while the friend plays alone, or is away; who has fallen takes part until the next page brings him back. The lists
// that the rest of the game reads answer from this record, and nobody else writes them.
#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/layers.h"
#include "coop/messages/hero_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/run_life_cycle.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "hero/crosshair.h"
#include "hero/figure/head_rotation.h"
#include "hero/placing.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "progression/challenge_life.h"
#include "progression/challenge_reward.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
using Hero = Ref<PlatformerCharacter2D>;

constexpr float kBeside = 2, kDeepest = 60; // units: where a friend appears, and how far he may fall

// Returns how far to the right of his partner a hero can appear without landing in a trap; 0 if neither side is safe.
float FindSafeDistance(const PlatformerCharacter2D& partner) {
    const bool comesThroughFloor = partner.stopAtOneWayPlatform;
    if (comesThroughFloor) return 0; // the opening has room for one
    constexpr Vec2 kDown{0, -1};
    for (const float distance : {kBeside, -kBeside}) {
        const RayHit floor = Physics::Ray(partner.Position() + Vec3(distance, 1), kDown, kDeepest, kGround);
        if (floor && !IsBesideTrap(floor.point)) return distance;
    }
    return 0;
}

// Puts a hero beside his partner. If that one is in the middle of a jump, both go on with it.
void AppearBeside(const PlatformerCharacter2D& partner, PlatformerCharacter2D& hero) {
    PlaceHero(hero, partner.Position(), FindSafeDistance(partner));
    hero.thisRigidbody->velocity = partner.thisRigidbody->velocity;
    hero.velocityWhenPaused = partner.velocityWhenPaused;
    hero.stopAtOneWayPlatform = partner.stopAtOneWayPlatform;
    hero.stopAtOneWayPlatformTime = partner.stopAtOneWayPlatformTime;
}

void SetShownWithCrosshair(PlatformerCharacter2D& hero, bool isShown) {
    hero.Object().SetActive(isShown);
    if (hero.crosshair) hero.crosshair->Object().SetActive(isShown);
}

// Restores a hero exactly as he was written down, but not where he stood.
void TakeUpRecord(PlatformerCharacter2D& hero, const std::string& record) {
    Guard(&hero, "restoring a hero", [&] {
        hero.GetPlatformerCharacterFromSave(record);
        // ResetPlayer would leave the items for the next frame, but the run may be sent to a friend in this one.
        const std::string items = hero.inventory->readInventoryJson;
        hero.inventory->readInventoryJson.clear();
        hero.ResetPlayer(true);
        Inventory::GetInventoryValuesFromJsonString(items, hero);
    });
    hero.savedPlayerPosition = {};
}

void StartInRoom(PlatformerCharacter2D& hero) {
    hero.LevelStart();
    if (hero.userControl) hero.userControl->LevelStart();
    hero.playerWeaponController->LevelStart();
    if (hero.headRotation) hero.headRotation->LevelStart();
}
}

// The rest of the game reads who takes part from two lists. They are written anew after each change.
void SessionData::UpdateLists() {
    isCoOpPlayerTemporarilyDisabled = std::ranges::count(presence_, Presence::SetAside) > 0;
    std::vector<Hero> inPlay;
    activePlayers.clear();
    for (size_t i = 0; i < players.size(); ++i) {
        const Hero& hero = players[i];
        const Presence presence = presence_.at(i);
        if (presence == Presence::Away) continue;
        activePlayers.push_back(hero);
        const bool isInPlay = presence == Presence::Playing && !hero->isDead;
        if (isInPlay) inPlay.push_back(hero);
    }
    if (inPlay.empty()) {
        // Much of the game asks for somebody there, so the last one who fell stays among the living.
        const bool isLastOneHere = !alivePlayers.empty() && TakesPart(alivePlayers[0]);
        inPlay = {isLastOneHere ? alivePlayers[0] : activePlayers.at(0)};
    }
    alivePlayers = inPlay;
}

bool SessionData::TakesPart(const Hero& hero) const {
    return hero && presence_.at(size_t(hero->playerIndex)) != Presence::Away;
}

bool SessionData::IsNobodyLeft() const {
    return std::ranges::all_of(activePlayers, [](const Hero& hero) { return hero->isDead; });
}

// The heroes of the stored run are complete at once, and free to be put anywhere.
void SessionData::TakeUpHeroes() {
    const GameData& data = *GameData::FindInstance();
    const std::vector<Hero> heroes = activePlayers; // one may have fallen, which writes that list anew
    for (const Hero& hero : heroes)
        TakeUpRecord(*hero, hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2);
}

// A run begins: nobody is dead or set aside.
void SessionData::BeginTogether() {
    for (const Hero& hero : activePlayers) {
        presence_.at(size_t(hero->playerIndex)) = Presence::Playing;
        hero->isDead = false;
        hero->Object().SetActive(true);
    }
    UpdateLists();
}

// The second hero comes into the run, as he left if he was there before. He is complete before anybody reads him.
void SessionData::Join() {
    const Hero hero = players.at(1), partner = players.at(0);
    presence_[1] = Presence::Playing;
    hero->Object().SetActive(true);
    hero->isDead = false;
    UpdateLists();
    hero->Initialize();
    hero->ResetPlayer(false);
    if (!friendsRecord.empty()) {
        const std::string record = std::move(friendsRecord);
        friendsRecord.clear();
        TakeUpRecord(*hero, record);
    } else if (World::FindInstance()->HasGrid()) { // on the title he waits for the run to begin
        GameplayTools::ReadLastWill(*hero);
    }
    if (hero->isDead && MayLiveAgain(*hero)) Revive(hero);
    hero->speedChallengeActive = partner->speedChallengeActive; // a race is lost when one of them isn't in it

    StartInRoom(*hero);
    AppearBeside(*partner, *hero);
    SetShownWithCrosshair(*hero, !hero->isDead);
    ChallengeLife::Return(*hero);
    OverrideDefaultBodyLookWithCoopColored();
    // The General's challenges are for one hero.
    const bool mustPartnerPlayAlone = partner->comboSystem->comboChallengeActive || partner->speedChallengeActive;
    if (mustPartnerPlayAlone) SetCoopPlayerTemporarilyActive(1, false);
}

// Who left dead comes back dead, unless a page has turned since then, or somebody else plays him now. A friend who left
// without a name may be anybody, also the one who comes now.
bool SessionData::MayLiveAgain(const PlatformerCharacter2D& hero) const {
    const bool isSomebodyElse = !friendWhoLeft.empty() && friendWhoLeft != hero.playerInfo.userName;
    return hasPageTurnedSinceFriendLeft || isSomebodyElse;
}

// The second hero leaves the run. He takes nothing along that the first one needs.
void SessionData::Leave() {
    if (!IsCoOp()) return;
    const Hero hero = players.at(1), partner = players.at(0);
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->LetGo(hero);
    hero->comboSystem->ResetCombo();
    NoteHowFriendLeaves(*hero);
    if (hero->playerHitOnBossLevel) partner->playerHitOnBossLevel = true; // a victory isn't flawless without him either

    const bool wasLost = IsNobodyLeft();
    presence_[1] = Presence::Away;
    if (presence_[0] == Presence::SetAside) SetCoopPlayerTemporarilyActive(0, true);
    UpdateLists();
    ChallengeLife::Leave(*hero);
    PassRewards(hero, partner);
    hero->inventory->Clear(false);
    if (hero->fxPlayerDead) hero->fxPlayerDead->Stop();
    SetShownWithCrosshair(*hero, false);
    OverrideDefaultBodyLookWithCoopColored();
    if (!wasLost) TorvexMultiplayer::Get()->HandleOnlyAlivePlayerDisconnect(); // who stays may be dead
}

// The friend can come back as he leaves now, also after the game was closed.
void SessionData::NoteHowFriendLeaves(PlatformerCharacter2D& hero) {
    const Ref<World> world = World::FindInstance();
    const bool isAmongLessons = world && world->isTutorial;
    if (!isAmongLessons) friendsRecord = hero.ToJson(); // his counts there are a lesson's
    friendWhoLeft = hero.playerInfo.userName;
    hasPageTurnedSinceFriendLeft = false;
    const bool isRunUnderWay = world && world->HasGrid(); // else he leaves from the title
    if (isRunUnderWay) NoteFriendLeft(GameData::FindInstance()->jsonSavedSession);
}

// Sets a hero aside while his friend plays alone, or brings him back when `active` is true.
void SessionData::SetCoopPlayerTemporarilyActive(int playerIndex, bool active) {
    const bool isKnown = playerIndex >= 0 && playerIndex < ssize(activePlayers);
    if (!isKnown) return; // the index may come from the other device
    const Hero hero = activePlayers[size_t(playerIndex)];
    Presence& presence = presence_.at(size_t(playerIndex));
    const bool isActive = presence == Presence::Playing;
    if (hero->isDead || active == isActive) return;
    const bool wouldNobodyPlay = !active && alivePlayers.size() <= 1;
    if (wouldNobodyPlay) return;

    presence = active ? Presence::Playing : Presence::SetAside;
    UpdateLists();
    SetShownWithCrosshair(*hero, active);
    hero->upperBodyAnimator->Rebind();
    hero->playerWeaponController->isAttackingMelee = false;
    if (active) hero->fxPlayerDead->Stop();
    if (!hero->isLocalPlayer) SetMultiplayerClientCoopPlayerTemporarilyActive(playerIndex, active);
}

void SessionData::BringBackWhoIsSetAside() {
    for (const Hero& hero : players)
        if (presence_.at(size_t(hero->playerIndex)) == Presence::SetAside)
            SetCoopPlayerTemporarilyActive(hero->playerIndex, true);
}

// A hero dies. He still takes part, and the next page brings him back.
void SessionData::Fall(const Hero& hero) {
    hero->isDead = true;
    hero->playerData.Health = std::min(0, hero->playerData.Health); // Death takes a life whole
    hero->timeIsDead = 0;
    BringBackWhoIsSetAside();
    UpdateLists();
    if (!IsNobodyLeft()) PassRewards(hero, alivePlayers[0]);
}

// A dead hero lives again, with as much health as his friend has.
void SessionData::Revive(const Hero& hero) {
    hero->isDead = false;
    hero->thisCollider->SetEnabled(true);
    hero->Object().SetActive(true);
    hero->anim->Rebind(); // he may still have been falling
    UpdateLists();
    const Hero& partner = players.at(size_t(1 - hero->playerIndex));
    const int health = std::min(partner->playerData.Health, hero->playerData.MaxHealth);
    hero->ResurrectPlayer(health, false, false);
    hero->isInControl = true;
    PlaceHero(*hero, {});
    hero->fxPlayerDead->Stop();
    if (!hero->comicCloud) return;
    hero->comicCloud->SetActive(false);
    Destroy(hero->comicCloud);
}

// What a hero has won but not taken yet goes to his friend. A hero carries his rewards, also those of a secret room,
// and stands at his boxes, wherever these are.
void SessionData::PassRewards(const Hero& from, const Hero& to) {
    for (const Ref<ChallengeReward>& reward : from->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
        reward->PassTo(to);
    for (const Ref<InteractableItem>& box : GetComponentsInChildren<InteractableItem>(kInactiveToo)) {
        const bool isAtBox = std::ranges::count(box->playersInRange, from) > 0;
        if (isAtBox) box->PassTo(to);
    }
    from->blockUseInput = false;
}

void SessionData::SetMultiplayerClientCoopPlayerTemporarilyActive(int playerIdx, bool active) {
    if (IsPlayedOnline()) ClientCoopPlayerTemporarilyActiveMessage::Send(playerIdx, active);
}

void SessionData::OverrideDefaultBodyLookWithCoopColored() {
    for (const Hero& hero : activePlayers) hero->OverridePlayerDefaultBodyLookWithCoopColored();
}
