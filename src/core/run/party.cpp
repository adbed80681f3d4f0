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

// Returns how far beside his partner a friend can appear without landing in a trap.
float SafeSide(const PlatformerCharacter2D& partner) {
    if (partner.stopAtOneWayPlatform) return 0; // he comes up through the floor, where the opening has room for one
    for (const float aside : {kBeside, -kBeside}) {
        const RayHit floor = Physics::Ray(partner.Position() + Vec3(aside, 1), {0, -1}, kDeepest, kGround);
        if (floor && !IsBesideTrap(floor.point)) return aside;
    }
    return 0;
}

// Puts a hero beside his friend, who may be in the middle of a jump.
void JumpAlong(PlatformerCharacter2D& hero, const PlatformerCharacter2D& partner) {
    PlaceHero(hero, partner.Position(), SafeSide(partner));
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
        // At once, because the run may be sent in this very frame.
        const std::string items = std::exchange(hero.inventory->readInventoryJson, "");
        hero.ResetPlayer(true);
        Inventory::GetInventoryValuesFromJsonString(items, hero);
    });
    hero.savedPlayerPosition = {};
}
}

void SessionData::ListPlayers() {
    isCoOpPlayerTemporarilyDisabled = std::ranges::count(parts_, Part::SetAside) > 0;
    std::vector<Hero> living;
    activePlayers.clear();
    for (size_t i = 0; i < players.size(); ++i) {
        if (parts_.at(i) == Part::Away) continue;
        activePlayers.push_back(players[i]);
        if (parts_[i] == Part::Plays && !players[i]->isDead) living.push_back(players[i]);
    }
    // Much of the game asks for somebody there, so the last one who fell stays among the living.
    if (living.empty())
        living = {alivePlayers.empty() || !TakesPart(alivePlayers[0]) ? activePlayers.at(0) : alivePlayers[0]};
    alivePlayers = living;
}

bool SessionData::TakesPart(const Hero& hero) const {
    return hero && parts_.at(size_t(hero->playerIndex)) != Part::Away;
}

bool SessionData::IsNobodyLeft() const {
    return std::ranges::all_of(activePlayers, [](const Hero& hero) { return hero->isDead; });
}

void SessionData::TakeUpHeroes() {
    const GameData& data = *GameData::FindInstance();
    for (const Hero& hero :
         std::vector(activePlayers)) // a copy, because one may have fallen, which writes the list anew
        TakeUpRecord(*hero, hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2);
}

void SessionData::BeginTogether() {
    for (const Hero& hero : activePlayers) {
        parts_.at(size_t(hero->playerIndex)) = Part::Plays;
        hero->isDead = false;
        hero->Object().SetActive(true);
    }
    ListPlayers();
}

// Whoever comes is complete before anybody reads him.
void SessionData::Join() {
    const Hero hero = players.at(1), partner = players.at(0);
    parts_[1] = Part::Plays;
    hero->Object().SetActive(true);
    hero->isDead = false;
    ListPlayers();
    hero->Initialize();
    hero->ResetPlayer(false);
    if (!friendsRecord.empty())
        TakeUpRecord(*hero, std::exchange(friendsRecord, ""));
    else if (World::FindInstance()->HasGrid()) // on the title he waits for the run to begin
        GameplayTools::ReadLastWill(*hero);
    // A fallen hero waits for his own player. A friend who left without a name may be anybody, also this one.
    const bool isSomebodyElse = !friendWhoLeft.empty() && friendWhoLeft != hero->playerInfo.userName;
    if (hero->isDead && (hasPageTurnedSinceFriendLeft || isSomebodyElse)) Revive(hero);
    hero->speedChallengeActive = partner->speedChallengeActive; // a race is lost when one of them isn't in it

    hero->LevelStart();
    if (hero->userControl) hero->userControl->LevelStart();
    hero->playerWeaponController->LevelStart();
    if (hero->headRotation) hero->headRotation->LevelStart();
    JumpAlong(*hero, *partner);
    SetShownWithCrosshair(*hero, !hero->isDead);
    ChallengeLife::Return(*hero);
    OverrideDefaultBodyLookWithCoopColored();
    const bool playsAlone = partner->comboSystem->comboChallengeActive || partner->speedChallengeActive;
    if (playsAlone) SetCoopPlayerTemporarilyActive(1, false); // the General's challenge is for one
}

// Whoever leaves takes nothing along that the other one needs.
void SessionData::Leave() {
    if (!IsCoOp()) return;
    const Hero hero = players.at(1), partner = players.at(0);
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->LetGo(hero);
    hero->comboSystem->ResetCombo();
    // Who leaves among the lessons begins anew: there his counts are a lesson's.
    if (!world || !world->isTutorial) friendsRecord = hero->ToJson();
    friendWhoLeft = hero->playerInfo.userName;
    hasPageTurnedSinceFriendLeft = false;
    if (world && world->HasGrid()) NoteFriendLeft(GameData::FindInstance()->jsonSavedSession); // not from the title
    partner->playerHitOnBossLevel |= hero->playerHitOnBossLevel; // the victory isn't flawless without him either
    const bool wasLost = IsNobodyLeft();
    parts_[1] = Part::Away;
    if (parts_[0] == Part::SetAside) SetCoopPlayerTemporarilyActive(0, true);
    ListPlayers();
    ChallengeLife::Leave(*hero);
    PassRewards(hero, partner);
    hero->inventory->Clear(false);
    if (hero->fxPlayerDead) hero->fxPlayerDead->Stop();
    SetShownWithCrosshair(*hero, false);
    OverrideDefaultBodyLookWithCoopColored();
    if (!wasLost) TorvexMultiplayer::Get()->HandleOnlyAlivePlayerDisconnect();
}

void SessionData::SetCoopPlayerTemporarilyActive(int playerIndex, bool active) {
    if (playerIndex < 0 || playerIndex >= ssize(activePlayers)) return; // the index may come from the other device
    const Hero hero = activePlayers[size_t(playerIndex)];
    Part& part = parts_.at(size_t(playerIndex));
    if (hero->isDead || active == (part == Part::Plays)) return;
    if (!active && alivePlayers.size() <= 1) return; // somebody has to go on
    part = active ? Part::Plays : Part::SetAside;
    ListPlayers();
    SetShownWithCrosshair(*hero, active);
    hero->upperBodyAnimator->Rebind();
    hero->playerWeaponController->isAttackingMelee = false;
    if (active) hero->fxPlayerDead->Stop();
    if (!hero->isLocalPlayer) SetMultiplayerClientCoopPlayerTemporarilyActive(playerIndex, active);
}

void SessionData::BringBackWhoIsSetAside() {
    for (const Hero& hero : players)
        if (parts_.at(size_t(hero->playerIndex)) == Part::SetAside)
            SetCoopPlayerTemporarilyActive(hero->playerIndex, true);
}

void SessionData::Fall(const Hero& hero) {
    hero->isDead = true;
    hero->playerData.Health = std::min(0, hero->playerData.Health); // Death takes a life whole
    hero->timeIsDead = 0;
    BringBackWhoIsSetAside();
    ListPlayers();
    if (!IsNobodyLeft()) PassRewards(hero, alivePlayers[0]);
}

void SessionData::Revive(const Hero& hero) {
    hero->isDead = false;
    hero->thisCollider->SetEnabled(true);
    hero->Object().SetActive(true);
    hero->anim->Rebind(); // he may still have been falling
    ListPlayers();
    const int health = players.at(size_t(1 - hero->playerIndex))->playerData.Health;
    hero->ResurrectPlayer(std::min(health, hero->playerData.MaxHealth), false, false);
    hero->isInControl = true;
    PlaceHero(*hero, {});
    hero->fxPlayerDead->Stop();
    if (!hero->comicCloud) return;
    hero->comicCloud->SetActive(false);
    Destroy(hero->comicCloud);
}

// A hero carries his rewards, also those of a secret room, and stands at his boxes, wherever these are.
void SessionData::PassRewards(const Hero& from, const Hero& to) {
    for (const Ref<ChallengeReward>& reward : from->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
        reward->PassTo(to);
    for (const Ref<InteractableItem>& box : GetComponentsInChildren<InteractableItem>(kInactiveToo))
        if (std::ranges::count(box->playersInRange, from)) box->PassTo(to);
    from->blockUseInput = false;
}

void SessionData::SetMultiplayerClientCoopPlayerTemporarilyActive(int playerIdx, bool active) {
    if (IsPlayedOnline()) ClientCoopPlayerTemporarilyActiveMessage::Send(playerIdx, active);
}

void SessionData::OverrideDefaultBodyLookWithCoopColored() {
    for (const Hero& hero : activePlayers) hero->OverridePlayerDefaultBodyLookWithCoopColored();
}
