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

constexpr float kBeside = 2, kDeepest = 60;         // units: where a friend appears, and how far he may fall
constexpr bool kIsSetAside = false, kIsBack = true; // for SetCoopPlayerTemporarilyActive

// Returns how far to the right of his partner a hero can appear without landing in a trap; on the left that is
// negative. If neither side is safe, it is 0, and he appears where his partner is.
float FindSafeOffset(const PlatformerCharacter2D& partner) {
    const bool comesThroughFloor = partner.stopAtOneWayPlatform;
    if (comesThroughFloor) return 0; // the opening has room for one
    constexpr Vec2 kDown{0, -1};
    for (const float offset : {kBeside, -kBeside}) {
        const RayHit floor = Physics::Ray(partner.Position() + Vec3(offset, 1), kDown, kDeepest, kGround);
        if (floor && !IsBesideTrap(floor.point)) return offset;
    }
    return 0;
}

// Puts a hero beside his partner. If that one is in the middle of a jump, both go on with it.
void AppearBeside(const PlatformerCharacter2D& partner, PlatformerCharacter2D& hero) {
    PlaceHero(hero, partner.Position(), FindSafeOffset(partner));
    hero.thisRigidbody->velocity = partner.thisRigidbody->velocity;
    hero.velocityWhenPaused = partner.velocityWhenPaused;
    hero.stopAtOneWayPlatform = partner.stopAtOneWayPlatform;
    hero.stopAtOneWayPlatformTime = partner.stopAtOneWayPlatformTime;
}

void SetShownWithCrosshair(PlatformerCharacter2D& hero, bool isShown) {
    hero.Object().SetActive(isShown);
    if (hero.crosshair) hero.crosshair->Object().SetActive(isShown);
}

// Makes a hero as he was written down. Usually ResetPlayer gives him his items, but only in the next frame, and the run
// may be sent to a friend in this one. So he gets them here.
void ReadHeroWithItems(PlatformerCharacter2D& hero, const std::string& record) {
    hero.GetPlatformerCharacterFromSave(record);
    const std::string items = hero.inventory->readInventoryJson;
    hero.inventory->readInventoryJson.clear(); // or ResetPlayer would give them to him once more
    hero.ResetPlayer(kAsHeWas);                // first, because it takes away the weapons that he has
    Inventory::GetInventoryValuesFromJsonString(items, hero);
}

// Makes a hero as he was written down, but not where he stood: callers put him where he belongs. An error is only
// logged, and the hero plays with what he has got so far.
void RestoreHero(PlatformerCharacter2D& hero, const std::string& record) {
    Guard(&hero, "restoring a hero", [&] { ReadHeroWithItems(hero, record); });
    hero.savedPlayerPosition = {};
}

void StartInRoom(PlatformerCharacter2D& hero) {
    hero.LevelStart();
    if (hero.userControl) hero.userControl->LevelStart();
    hero.playerWeaponController->LevelStart();
    if (hero.headRotation) hero.headRotation->LevelStart();
}

void EnterRoomBeside(const PlatformerCharacter2D& partner, PlatformerCharacter2D& hero) {
    StartInRoom(hero);
    AppearBeside(partner, hero);
    SetShownWithCrosshair(hero, !hero.isDead);
}

// Ends the blow that a hero is in the middle of.
void EndBlow(PlatformerCharacter2D& hero) {
    hero.upperBodyAnimator->Rebind();
    hero.playerWeaponController->isAttackingMelee = false;
}

// Whoever leaves lets go of the map, and his combo ends.
void LetGoOfMapAndCombo(const Hero& hero) {
    const Ref<World> world = World::FindInstance();
    if (world && world->worldMap) world->worldMap->LetGo(hero);
    hero->comboSystem->ResetCombo();
}

void Hide(PlatformerCharacter2D& hero) {
    if (hero.fxPlayerDead) hero.fxPlayerDead->Stop();
    SetShownWithCrosshair(hero, false);
}

// The dead hero's body stands there again, and can be hit.
void RaiseBody(PlatformerCharacter2D& hero) {
    hero.thisCollider->SetEnabled(true);
    hero.Object().SetActive(true);
    hero.anim->Rebind(); // he may still have been falling
}

// Takes away the blood of a dead hero, and what he was saying.
void EndDeathScene(PlatformerCharacter2D& hero) {
    hero.fxPlayerDead->Stop();
    if (!hero.comicCloud) return;
    hero.comicCloud->SetActive(false);
    Destroy(hero.comicCloud);
}

bool IsRunUnderWay() {
    const Ref<World> world = World::FindInstance();
    return world && world->HasGrid(); // the title has none
}

// The General's challenges are for one hero, who plays alone until they are over.
bool HasChallengeForOne(const PlatformerCharacter2D& hero) {
    return hero.comboSystem->comboChallengeActive || hero.speedChallengeActive;
}
}

// Called after each change of who takes part or who is dead. The rest of the game reads that from two lists:
// `activePlayers` are all who take part, and `alivePlayers` those of them who are in play. When nobody is, one hero
// stays in that list all the same, because much of the game needs somebody there.
void SessionData::UpdateLists() {
    std::vector<Hero> takePart, inPlay;
    for (const Hero& hero : players) {
        if (TakesPart(hero)) takePart.push_back(hero);
        if (PresenceOf(*hero) == Presence::Playing && !hero->isDead) inPlay.push_back(hero);
    }
    if (inPlay.empty()) inPlay = {StandInFor(takePart)};
    activePlayers = takePart;
    alivePlayers = inPlay;
    isCoOpPlayerTemporarilyDisabled = std::ranges::count(presence_, Presence::SetAside) > 0;
}

// Nobody is in play. Returns who was last, or if he has left, one of those who take part.
Hero SessionData::StandInFor(const std::vector<Hero>& takePart) const {
    const Hero last = alivePlayers.empty() ? nullptr : alivePlayers[0];
    return TakesPart(last) ? last : takePart.at(0);
}

SessionData::Presence& SessionData::PresenceOf(const PlatformerCharacter2D& hero) {
    return presence_.at(size_t(hero.playerIndex));
}

bool SessionData::TakesPart(const Hero& hero) const {
    return hero && presence_.at(size_t(hero->playerIndex)) != Presence::Away;
}

bool SessionData::IsNobodyLeft() const {
    return std::ranges::all_of(activePlayers, [](const Hero& hero) { return hero->isDead; });
}

// Makes the heroes as they are in the stored run, but not where they stood: callers put them somewhere.
void SessionData::RestoreHeroes() {
    const GameData& data = *GameData::FindInstance();
    const std::vector<Hero> heroes = activePlayers; // a copy: who was stored without health dies, and that changes it
    for (const Hero& hero : heroes)
        RestoreHero(*hero, hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2);
}

// A run begins: nobody is dead or set aside.
void SessionData::BeginTogether() {
    for (const Hero& hero : activePlayers) {
        PresenceOf(*hero) = Presence::Playing;
        hero->isDead = false;
        hero->Object().SetActive(true);
    }
    UpdateLists();
}

// The second hero comes into the run. First he takes part, then he gets his things, and then he enters the room, which
// needs both. If his friend has a challenge for one alone, he waits out of sight until that is over.
void SessionData::Join() {
    const Hero hero = players.at(1), partner = players.at(0);
    presence_[1] = Presence::Playing;
    hero->Object().SetActive(true);
    hero->isDead = false;
    UpdateLists();

    PrepareWhoJoins(hero);
    hero->speedChallengeActive = partner->speedChallengeActive; // a race is lost when one of them isn't in it
    EnterRoomBeside(*partner, *hero);
    ChallengeLife::Return(*hero);             // he goes on with those that he had
    OverrideDefaultBodyLookWithCoopColored(); // while two play, each has colours of his own
    const bool mustWait = HasChallengeForOne(*partner);
    if (mustWait) SetCoopPlayerTemporarilyActive(hero->playerIndex, kIsSetAside);
}

// If the hero was in the run before, he is again as he left it, which may be dead. Else he is new.
void SessionData::PrepareWhoJoins(const Hero& hero) {
    hero->Initialize();
    hero->ResetPlayer(kAsNew);
    const std::string howHeLeft = std::move(friendsRecord);
    friendsRecord.clear();
    const bool wasHereBefore = !howHeLeft.empty();
    if (wasHereBefore)
        RestoreHero(*hero, howHeLeft);
    else if (IsRunUnderWay()) // on the title he gets these things when the run begins
        GameplayTools::GiveThingsOfLastWill(*hero);
    if (hero->isDead && MayLiveAgain(*hero)) Revive(hero);
}

// Who left dead comes back dead, unless a page has turned since then, or somebody else plays him now. A friend who left
// without a name may be anybody, also the one who comes now.
bool SessionData::MayLiveAgain(const PlatformerCharacter2D& hero) const {
    const bool isSomebodyElse = !friendWhoLeft.empty() && friendWhoLeft != hero.playerInfo.userName;
    return hasPageTurnedSinceFriendLeft || isSomebodyElse;
}

// The second hero leaves the run, here or online. If his friend is dead, nobody is left, and the run is lost.
void SessionData::Leave() {
    if (!IsCoOp()) return;
    const bool wasRunLostBefore = IsNobodyLeft();
    TakeSecondHeroOut();
    const bool isRunLostByThis = IsNobodyLeft() && !wasRunLostBefore;
    if (isRunLostByThis) TorvexMultiplayer::Get()->HandleOnlyAlivePlayerDisconnect(); // ends it, unless it was won
}

void SessionData::TakeSecondHeroOut() {
    const Hero hero = players.at(1), whoStays = players.at(0);
    LetGoOfMapAndCombo(hero);
    NoteHowFriendLeaves(*hero); // while he still has everything

    presence_[1] = Presence::Away;
    BringBackWhoIsSetAside(); // the first hero, if he was waiting for this one
    UpdateLists();

    LoseEverything(hero, whoStays); // now that he takes no part, or his challenges would stay open
    Hide(*hero);
    OverrideDefaultBodyLookWithCoopColored(); // his friend has the usual colours again
}

// A hero who has left loses his challenges and items. Only the rewards that he hasn't taken yet go to his friend.
void SessionData::LoseEverything(const Hero& whoLeft, const Hero& whoStays) {
    ChallengeLife::Leave(*whoLeft);
    PassRewards(whoLeft, whoStays);
    // A boss who has hit one of them isn't beaten flawlessly, even when that one has left.
    if (whoLeft->playerHitOnBossLevel) whoStays->playerHitOnBossLevel = true;
    whoLeft->inventory->Clear(/*leaveBlessings=*/false);
}

// Notes what Join needs when the friend comes back: how he was, his name, and whether a page has turned since then. If
// he leaves in the middle of a run, the stored run also learns that he has left, for whoever continues it.
void SessionData::NoteHowFriendLeaves(PlatformerCharacter2D& hero) {
    const Ref<World> world = World::FindInstance();
    const bool isAmongLessons = world && world->isTutorial;
    if (!isAmongLessons) friendsRecord = hero.ToJson(); // his counts there are a lesson's
    friendWhoLeft = hero.playerInfo.userName;
    hasPageTurnedSinceFriendLeft = false;
    if (IsRunUnderWay()) MarkAsPlayedAlone(GameData::FindInstance()->jsonSavedSession);
}

// With `active` false a hero is set aside: he waits out of sight while his friend plays alone. With true he comes back.
// The other device may ask for either at any time, so nothing happens when that can't be.
void SessionData::SetCoopPlayerTemporarilyActive(int playerIndex, bool active) {
    const bool isKnown = playerIndex >= 0 && playerIndex < ssize(players);
    if (!isKnown) return;
    const Hero hero = players[size_t(playerIndex)];
    if (active && CanComeBack(*hero)) ChangePresence(hero, Presence::Playing);
    if (!active && CanBeSetAside(*hero)) ChangePresence(hero, Presence::SetAside);
}

// Shows the hero while he plays, and hides him while he is set aside. Online his own device is told.
void SessionData::ChangePresence(const Hero& hero, Presence presence) {
    const bool isPlaying = presence == Presence::Playing;
    PresenceOf(*hero) = presence;
    UpdateLists();
    SetShownWithCrosshair(*hero, isPlaying);
    EndBlow(*hero);
    const bool isPlayedByFriendOnline = !hero->isLocalPlayer;
    if (isPlayedByFriendOnline) SetMultiplayerClientCoopPlayerTemporarilyActive(hero->playerIndex, isPlaying);
}

bool SessionData::CanComeBack(const PlatformerCharacter2D& hero) {
    return PresenceOf(hero) == Presence::SetAside && !hero.isDead;
}

bool SessionData::CanBeSetAside(const PlatformerCharacter2D& hero) {
    const bool isSomebodyLeftToPlay = alivePlayers.size() > 1;
    return PresenceOf(hero) == Presence::Playing && !hero.isDead && isSomebodyLeftToPlay;
}

void SessionData::BringBackWhoIsSetAside() {
    for (const Hero& hero : players)
        if (PresenceOf(*hero) == Presence::SetAside) SetCoopPlayerTemporarilyActive(hero->playerIndex, kIsBack);
}

// A hero has died. He still takes part, and the next page brings him back. His friend, who may have waited for him,
// plays on and gets his rewards.
void SessionData::CountAsDead(const Hero& hero) {
    hero->isDead = true; // first, because all that follows asks for it
    hero->timeIsDead = 0;
    const bool hasHealth = hero->playerData.Health > 0; // Death kills whoever loses his challenge, hurt or not
    if (hasHealth) hero->playerData.Health = 0;
    BringBackWhoIsSetAside();
    UpdateLists();
    const bool doesFriendPlayOn = !IsNobodyLeft();
    if (doesFriendPlayOn) PassRewards(hero, /*to=*/alivePlayers[0]);
}

// A dead hero lives again, with as much health as his friend has. Callers then put him where he belongs.
void SessionData::Revive(const Hero& hero) {
    hero->isDead = false;
    RaiseBody(*hero);
    UpdateLists();

    const Hero& partner = players.at(size_t(1 - hero->playerIndex));
    const int health = std::min(partner->playerData.Health, hero->playerData.MaxHealth);
    hero->ResurrectPlayer(health, /*fullHp=*/false, /*withBlessings=*/false); // also keeps him safe for a moment
    hero->isInControl = true;
    PlaceHero(*hero, /*place=*/{}); // ends what he was doing when he died
    EndDeathScene(*hero);
}

// What a hero has won but not taken yet goes to his friend. A hero carries his rewards, also those of a secret room,
// and stands at his boxes, which all lie below the session's object.
void SessionData::PassRewards(const Hero& from, const Hero& to) {
    for (const Ref<ChallengeReward>& reward : from->GetComponentsInChildren<ChallengeReward>(kInactiveToo))
        reward->PassTo(to);
    for (const Ref<InteractableItem>& box : GetComponentsInChildren<InteractableItem>(kInactiveToo)) {
        const bool isAtBox = std::ranges::count(box->playersInRange, from) > 0;
        if (isAtBox) box->PassTo(to);
    }
    from->blockUseInput = false; // a reward that waited to be opened had taken his use button
}

void SessionData::SetMultiplayerClientCoopPlayerTemporarilyActive(int playerIdx, bool active) {
    if (IsPlayedOnline()) ClientCoopPlayerTemporarilyActiveMessage::Send(playerIdx, active);
}

void SessionData::OverrideDefaultBodyLookWithCoopColored() {
    for (const Hero& hero : activePlayers) hero->OverridePlayerDefaultBodyLookWithCoopColored();
}
