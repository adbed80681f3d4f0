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

// A hero who is read from his record gets his items only in the next frame. Returns their text, so that he can have
// them at once, and not a second time.
std::string TakeWaitingItems(Inventory& inventory) {
    const std::string items = inventory.readInventoryJson;
    inventory.readInventoryJson.clear();
    return items;
}

// Restores a hero exactly as he was written down, but not where he stood. He is complete in this frame, because the run
// may be sent to a friend in it. An error is only logged: the hero then plays with what he has got so far.
void RestoreHero(PlatformerCharacter2D& hero, const std::string& record) {
    Guard(&hero, "restoring a hero", [&] {
        hero.GetPlatformerCharacterFromSave(record);
        const std::string items = TakeWaitingItems(*hero.inventory);
        hero.ResetPlayer(kAsHeWas); // takes away what he has until now, so he gets his items after that
        Inventory::GetInventoryValuesFromJsonString(items, hero);
    });
    hero.savedPlayerPosition = {}; // callers put him where he belongs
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

// Takes away the blood of a dead hero, and what he was saying.
void EndDeathScene(PlatformerCharacter2D& hero) {
    hero.fxPlayerDead->Stop();
    if (!hero.comicCloud) return;
    hero.comicCloud->SetActive(false);
    Destroy(hero.comicCloud);
}

// The second hero joins the run. If he left it before, he is again as he was then, which may be dead. Else he is new.
void PrepareWhoJoins(SessionData& session, PlatformerCharacter2D& hero) {
    hero.Initialize();
    hero.ResetPlayer(kAsNew);
    const std::string howHeLeft = std::move(session.friendsRecord);
    session.friendsRecord.clear();
    if (!howHeLeft.empty())
        RestoreHero(hero, howHeLeft);
    else if (World::FindInstance()->HasGrid()) // a run is under way; on the title he waits for it to begin
        GameplayTools::GiveThingsOfLastWill(hero);
}

// The General's challenges are for one hero, who plays alone until they are over.
bool HasChallengeForOne(const PlatformerCharacter2D& hero) {
    return hero.comboSystem->comboChallengeActive || hero.speedChallengeActive;
}
}

// Called after each change of `presence_` or of who is dead. The rest of the game reads from two lists who takes part
// (`activePlayers`, also who is dead or set aside), and who of them is in play (`alivePlayers`).
void SessionData::UpdateLists() {
    std::vector<Hero> takePart, inPlay;
    for (size_t i = 0; i < players.size(); ++i) {
        const Hero& hero = players[i];
        const Presence presence = presence_.at(i);
        if (presence == Presence::Away) continue;
        takePart.push_back(hero);
        const bool isInPlay = presence == Presence::Playing && !hero->isDead;
        if (isInPlay) inPlay.push_back(hero);
    }
    // Much of the game needs somebody in that list. So when nobody is in play, it keeps who was there last.
    if (inPlay.empty()) {
        const Hero last = alivePlayers.empty() ? nullptr : alivePlayers[0];
        inPlay.push_back(TakesPart(last) ? last : takePart.at(0));
    }
    activePlayers = takePart;
    alivePlayers = inPlay;
    isCoOpPlayerTemporarilyDisabled = std::ranges::count(presence_, Presence::SetAside) > 0;
}

bool SessionData::TakesPart(const Hero& hero) const {
    return hero && presence_.at(size_t(hero->playerIndex)) != Presence::Away;
}

bool SessionData::IsNobodyLeft() const {
    return std::ranges::all_of(activePlayers, [](const Hero& hero) { return hero->isDead; });
}

// Restores the heroes of the stored run at once, but not where they stood: callers put them somewhere.
void SessionData::TakeUpHeroes() {
    const GameData& data = *GameData::FindInstance();
    const std::vector<Hero> heroes = activePlayers; // who was stored without health dies here, and changes that list
    for (const Hero& hero : heroes)
        RestoreHero(*hero, hero->playerIndex == 0 ? data.jsonSavedPlayer1 : data.jsonSavedPlayer2);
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

// The second hero comes into the run. First he takes part, then he gets his things, and then he enters the room, which
// needs both. At last he goes on with his challenges, or waits until his partner has ended one.
void SessionData::Join() {
    const Hero hero = players.at(1), partner = players.at(0);
    presence_[1] = Presence::Playing;
    hero->Object().SetActive(true);
    hero->isDead = false;
    UpdateLists();

    PrepareWhoJoins(*this, *hero);
    const bool hadFallenBeforeHeLeft = hero->isDead; // who left dead is dead again now
    if (hadFallenBeforeHeLeft && MayLiveAgain(*hero)) Revive(hero);
    hero->speedChallengeActive = partner->speedChallengeActive; // a race is lost when one of them isn't in it

    EnterRoomBeside(*partner, *hero);
    ChallengeLife::Return(*hero);             // he goes on with those that he had
    OverrideDefaultBodyLookWithCoopColored(); // while two play, each has colours of his own
    // He waits until his partner has done what nobody may help him with.
    if (HasChallengeForOne(*partner)) SetCoopPlayerTemporarilyActive(hero->playerIndex, kIsSetAside);
}

// Who left dead comes back dead, unless a page has turned since then, or somebody else plays him now. A friend who left
// without a name may be anybody, also the one who comes now.
bool SessionData::MayLiveAgain(const PlatformerCharacter2D& hero) const {
    const bool isSomebodyElse = !friendWhoLeft.empty() && friendWhoLeft != hero.playerInfo.userName;
    return hasPageTurnedSinceFriendLeft || isSomebodyElse;
}

// The second hero leaves the run. He is written down while he still has everything. Then he takes no part any more, and
// only then his things go to the friend who plays on. That one may be dead, so that nobody is left.
void SessionData::Leave() {
    if (!IsCoOp()) return;
    const Hero hero = players.at(1), partner = players.at(0);
    const bool wasRunLostBefore = IsNobodyLeft();
    LetGoOfMapAndCombo(hero);
    NoteHowFriendLeaves(*hero);

    presence_[1] = Presence::Away;
    BringBackWhoIsSetAside(); // the first hero, if he was waiting for this one
    UpdateLists();

    GiveThingsAway(hero, partner);
    Hide(*hero);
    OverrideDefaultBodyLookWithCoopColored(); // his friend has the usual colours again
    // If nobody is left, this opens the game-over screen, or revives the first hero when the run was won already.
    if (!wasRunLostBefore) TorvexMultiplayer::Get()->HandleOnlyAlivePlayerDisconnect();
}

// Whoever leaves passes on what his friend needs of his things, and loses the rest.
void SessionData::GiveThingsAway(const Hero& hero, const Hero& partner) {
    ChallengeLife::Leave(*hero);
    PassRewards(hero, partner);
    if (hero->playerHitOnBossLevel) partner->playerHitOnBossLevel = true; // a victory isn't flawless without him either
    hero->inventory->Clear(/*leaveBlessings=*/false);
}

// Notes what Join needs when the friend comes back: how he was, his name, and whether a page has turned since then. If
// he leaves in the middle of a run, the stored run also learns that he has left, for whoever continues it.
void SessionData::NoteHowFriendLeaves(PlatformerCharacter2D& hero) {
    const Ref<World> world = World::FindInstance();
    const bool isAmongLessons = world && world->isTutorial;
    if (!isAmongLessons) friendsRecord = hero.ToJson(); // his counts there are a lesson's
    friendWhoLeft = hero.playerInfo.userName;
    hasPageTurnedSinceFriendLeft = false;
    const bool isRunUnderWay = world && world->HasGrid(); // else he leaves from the title
    if (isRunUnderWay) NoteFriendLeft(GameData::FindInstance()->jsonSavedSession);
}

// With `active` false a hero is set aside: he waits out of sight while his friend plays alone. With true he comes back.
// The other device may ask for either at any time. So nothing happens when he is dead or away, when he is so already,
// or when nobody would be left to play.
void SessionData::SetCoopPlayerTemporarilyActive(int playerIndex, bool active) {
    const bool isKnown = playerIndex >= 0 && playerIndex < ssize(players);
    if (!isKnown) return;
    const Hero hero = players[size_t(playerIndex)];
    Presence& presence = presence_.at(size_t(playerIndex));
    const Presence wanted = active ? Presence::Playing : Presence::SetAside;
    const bool canChange = TakesPart(hero) && !hero->isDead && presence != wanted;
    const bool wouldNobodyPlay = !active && alivePlayers.size() <= 1;
    if (!canChange || wouldNobodyPlay) return;

    presence = wanted;
    UpdateLists();
    SetShownWithCrosshair(*hero, active);
    EndBlow(*hero);
    if (active) hero->fxPlayerDead->Stop();
    const bool isPlayedByFriendOnline = !hero->isLocalPlayer;
    if (isPlayedByFriendOnline)
        SetMultiplayerClientCoopPlayerTemporarilyActive(playerIndex, active); // tells his device
}

void SessionData::BringBackWhoIsSetAside() {
    for (const Hero& hero : players)
        if (presence_.at(size_t(hero->playerIndex)) == Presence::SetAside)
            SetCoopPlayerTemporarilyActive(hero->playerIndex, kIsBack);
}

// A hero dies. He still takes part, and the next page brings him back. First he counts as dead, because the lists of
// who is in play follow from that.
void SessionData::Fall(const Hero& hero) {
    hero->isDead = true;
    hero->playerData.Health = std::min(0, hero->playerData.Health); // Death kills whoever loses his challenge
    hero->timeIsDead = 0;
    BringBackWhoIsSetAside(); // his friend, who has been waiting for him
    UpdateLists();
    if (!IsNobodyLeft()) PassRewards(hero, alivePlayers[0]);
}

// A dead hero lives again, with as much health as his friend has. Callers then put him where he belongs.
void SessionData::Revive(const Hero& hero) {
    hero->isDead = false;
    hero->thisCollider->SetEnabled(true);
    hero->Object().SetActive(true);
    hero->anim->Rebind(); // he may still have been falling
    UpdateLists();

    const Hero& partner = players.at(size_t(1 - hero->playerIndex));
    const int health = std::min(partner->playerData.Health, hero->playerData.MaxHealth);
    hero->ResurrectPlayer(health, /*fullHp=*/false, /*withBlessings=*/false); // also keeps him safe for a moment
    hero->isInControl = true;
    PlaceHero(*hero, /*place=*/{}); // nowhere yet: this only ends what he was doing when he died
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
