#include "coop/messages/hero_messages.h"

#include "combat/combo_system.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "common/ranges.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "hero/placing.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/packages/package.h"
#include "ui/hud/in_game_ui.h"

MESSAGE(BulletFiredMessage, 6)
MESSAGE(WeaponChangeMessage, 7)
MESSAGE(RocketExplodedMessage, 18, ActsOn::Host)
MESSAGE(PlayerHitMessage, 26)
MESSAGE(PlayerRespawnMessage, 27, ActsOn::Client)
MESSAGE(PlayerInputMessage, 35)
MESSAGE(PlayerHealthMessage, 43)
MESSAGE(WeaponsCompareSlotChangedMessage, 50)
MESSAGE(ClientCoopPlayerTemporarilyActiveMessage, 58)
MESSAGE(PlayerStateMessage, 67)
MESSAGE(ResourcesStateMessage, 68, ActsOn::Client)
MESSAGE(PlayerDiedMessage, 72, ActsOn::Client)
MESSAGE(DeveloperToolsMessage, 74)
MESSAGE(IncredibleUpgradeParameterMessage, 99, ActsOn::Client)
MESSAGE(CheatItemsUsedMessage, 102)

namespace {
// Far beyond what a run reaches, and small enough to be calculated with.
constexpr int kMostPoints = 10'000'000; // of health or damage
constexpr int kMostCombo = 100'000;     // it becomes a record of the profile
constexpr int kMostInk = 1'000'000'000;

void ExpectPossibleHealth(int health) {
    CheckRange("health", health, -kMostPoints, kMostPoints);
}
void ExpectCheatsAreAllowed() {
    const Ref<BuildVersion> build = GameData::FindInstance()->BuildVersion();
    if (!build || !build->GetIsNotPublicBuild()) throw GameError("a cheat in a public build");
}

// A friend who has yet to load the host's new page may still tell of a hero who fell on the one before.
bool IsAboutPageBefore() {
    const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    return hub.clientNeedsNextPageWorldData || hub.isAwaitingForClientLoading;
}

PlatformerCharacter2D& Hero(int playerIndex) {
    return *SessionData::FindInstance()->players.at(size_t(playerIndex));
}

void TakeOverHealth(PlatformerCharacter2D& hero, int health) {
    hero.playerData.Health = health;
    if (Hud()) GameMaster::gm->UpdatePlayerHealthBarValue(hero);
}

// In a shop's window things are paid here at once, while the host's count from before that may still be on its way. So
// gold can only become less while one is open.
void TakeOverGold(int hostsGold) {
    int& gold = SessionData::FindInstance()->goldenInk;
    const bool isWindowOpen = bool(InteractableItemUI::Shown());
    gold = isWindowOpen ? std::min(gold, hostsGold) : hostsGold;
}

// The other device may send any number.
DamageSource SourceOf(const PlayerHitMessage& hit) {
    const bool isKnown = hit.damageSource >= 0 && hit.damageSource < int(DamageSource::NumElements);
    return isKnown ? DamageSource(hit.damageSource) : DamageSource::NotSet;
}

// The friend's device has counted a hit on his hero, who had `beforeHitHealth` until then.
void HurtFriend(PlatformerCharacter2D& hero, const PlayerHitMessage& hit) {
    DamageInfo info;
    info.source = SourceOf(hit);
    hero.playerData.Health = hit.beforeHitHealth;
    hero.DamagePlayer(hit.damage, /*velocity=*/{}, info, /*cameraShakeValue=*/0, hit.isChaosDamage,
                      /*isRemoteCall=*/true);
}

// The host tells its client of the same hit, so that both agree on it.
void ConfirmToClient(const PlatformerCharacter2D& hero, const PlayerHitMessage& hit) {
    // Whether it was chaos damage only matters where the hit is dealt with.
    PlayerHitMessage::Send(hero, hit.damage, SourceOf(hit), /*isChaosDamage=*/false);
}

// A combo as its own device tells of it: the kills that it counts now, and those that it told of the last time. Only
// these two say what has happened, because this device may have counted some kills by itself in between.
struct ToldCombo {
    int killsBefore, kills;
    bool HasGrown() const { return kills == killsBefore + 1; }
};

// Returns the combo as it is told now, and notes its kills for the next time.
ToldCombo CompareWithLastTold(int& killsToldLast, int kills) {
    const ToldCombo combo{.killsBefore = killsToldLast, .kills = kills};
    killsToldLast = kills;
    return combo;
}

// A combo without kills has ended. But this device may have counted the first kill already, while the friend's has yet
// to hear of it. So when that one never told of any, it isn't believed at once.
bool HasFriendsComboEnded(const ComboSystem& combo, const ToldCombo& told) {
    const bool isFirstKillUnderWay = told.killsBefore <= 0 && combo.actualCombo != 0;
    return told.kills == 0 && !isFirstKillUnderWay;
}

// Shows once more how many kills the combo had. The HUD reads that from the combo, where another count may stand.
void SumUpFriendsCombo(const PlatformerCharacter2D& hero, int kills) {
    hero.comboSystem->actualCombo = kills;
    Hud()->HideComboGui(hero.playerIndex);
}

void RewardLongerCombo(ComboSystem& combo, int kills) {
    combo.GrowHealth(kills); // with an item he can have more health after so many kills
    combo.NoteLongest();
}

// The friend's combo is here what it is on his own device, with all that a longer one or its end brings.
void TakeOverFriendsCombo(const PlatformerCharacter2D& hero, const ToldCombo& told) {
    ComboSystem& combo = *hero.comboSystem;
    if (Hud() && HasFriendsComboEnded(combo, told)) SumUpFriendsCombo(hero, told.killsBefore);
    combo.actualCombo = told.kills;
    if (told.HasGrown()) RewardLongerCombo(combo, told.kills);
}

// This player's own hero is rewarded for a longer combo when his kill is counted here, and the friend's hero when his
// device tells of it.
void TakeOverKills(const PlatformerCharacter2D& hero, const ToldCombo& told) {
    if (hero.isLocalPlayer)
        hero.comboSystem->actualCombo = told.kills;
    else
        TakeOverFriendsCombo(hero, told);
}

void AddPresses(Platformer2DUserControl::PlayerInput& input, const PlayerInputMessage& told) {
    input.jumpInput |= told.jumpInput;
    input.crouch |= told.crouch;
    input.dashInput |= told.dashInput;
    input.shoot |= told.shoot;
    input.reload |= told.reload;
    input.melee |= told.melee;
    input.superpower |= told.superpower;
    input.grenade |= told.grenade;
    input.use |= told.use;
    input.useHold |= told.useHold;
}

// Makes a box for the hero. Nobody sees it, and it only holds what it is given.
Package& MakeHiddenBox(const Ref<PlatformerCharacter2D>& hero) {
    constexpr Vec3 kOutOfRoom{-100, 0, 0};
    Package& box = *Instantiate(PrefabReference::GetInstance()->package, kOutOfRoom)->GetComponent<Package>();
    box.player = hero;
    box.overwrittenValues = true; // or it would roll its contents
    return box;
}

// Makes the item that the other device describes, and puts it into the box. If there is no such item, the box goes.
InteractableItem::Item PutItemIntoBox(Package& box, const std::string& described) {
    const InteractableItem::Item item = box.CreateShopItemFromString(described, box.player);
    if (!item) {
        DestroyNow(box.Object());
        throw GameError("no such item");
    }
    box.instantiated = item;
    return item;
}
}

// Sends what the player holds and has pressed, and forgets the presses, or the next message would repeat them.
void PlayerInputMessage::Send(Platformer2DUserControl& control, int playerIndex) {
    Platformer2DUserControl::PlayerInput& input = control.playerInput;
    SendValues(playerIndex, input.jumpInput, input.crouch, input.horizontalMovement, input.dashInput, input.shoot,
               input.reload, input.melee, input.usedWeaponSlot, input.superpower, input.grenade, input.use,
               input.useHold, input.aimDirection.x, input.aimDirection.y);
    input.Clear();
}
// The friend's device tells what he presses. Several such messages may come before his hero has acted on them
// (`wasProcessed`). Then no press gets lost, and he moves and aims as the newest one says.
void PlayerInputMessage::Process() {
    CheckRange("movement", horizontalMovement, -1.f, 1.f);
    const PlatformerCharacter2D& hero = Hero(playerIndex);
    if (hero.isLocalPlayer) return; // nobody steers it from elsewhere
    Platformer2DUserControl::PlayerInput& input = hero.userControl->playerInput;
    if (input.wasProcessed) input.Clear();
    AddPresses(input, *this);
    input.horizontalMovement = horizontalMovement;
    input.usedWeaponSlot = usedWeaponSlot;
    input.aimDirection = {aimDirectionX, aimDirectionY};
}

void PlayerRespawnMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    if (hero.isLocalPlayer) PlaceHero(hero, Hero(1 - playerIndex).Position());
}

void PlayerHitMessage::Send(const PlatformerCharacter2D& player, int damage, DamageSource source, bool isChaosDamage) {
    SendValues(player.playerIndex, damage, int(source), isChaosDamage, player.playerData.Health);
}
// A hero was hit, and the other device tells of it. The friend's hero is hurt here, too. This player's own was hurt
// when it happened.
void PlayerHitMessage::Process() {
    if (IsAboutPageBefore()) return;
    PlatformerCharacter2D& hero = Hero(playerIndex);
    CheckRange("damage", damage, -kMostPoints, kMostPoints);
    ExpectPossibleHealth(beforeHitHealth);
    const PlayerHitMessage hit = *this; // a copy, because a hit that is sent below is written into this message
    if (!hero.isLocalPlayer) HurtFriend(hero, hit);
    if (TorvexMultiplayer::IsHost()) ConfirmToClient(hero, hit);
}

void PlayerHealthMessage::Send(const PlatformerCharacter2D& player) {
    SendValues(player.playerData.Health, player.playerIndex);
}
// The other device tells how much health its hero has. Whether he dies of it is for the host to say.
void PlayerHealthMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    if (hero.isLocalPlayer || IsAboutPageBefore()) return;
    ExpectPossibleHealth(health);
    TakeOverHealth(hero, health);
    const bool mayDieOfIt = TorvexMultiplayer::IsHost() && !hero.isDead;
    if (mayDieOfIt) hero.CheckIfIsDead(hero.lastReceivedDamageInfo);
}

void PlayerStateMessage::Send(const Ref<PlatformerCharacter2D>& player) {
    const Ref<ComboSystem>& combo = player->comboSystem;
    SendValues(player->playerData.Health, player->isDead, combo ? combo->actualCombo : 0, player->playerIndex,
               player->comboShieldCounter, combo ? combo->actualTime : 0);
}
// Each device tells its own hero's health and combo. The host also tells those of the client's hero.
void PlayerStateMessage::Process() {
    if (IsAboutPageBefore()) return;
    PlatformerCharacter2D& hero = Hero(playerIndex);
    const bool isHostsOwnHero = TorvexMultiplayer::IsHost() && hero.isLocalPlayer;
    if (isHostsOwnHero) return LogWarning("PlayerStateMessage: dropped, it is about the host's hero");
    ExpectPossibleHealth(playerHealth);
    CheckRange("combo", comboValue, -kMostCombo, kMostCombo);
    CheckRange("combo", comboShieldCounter, -kMostCombo, kMostCombo);
    TakeOverHealth(hero, playerHealth);
    if (hero.comboSystem) TakeOverCombo(hero);
}

// From now on the hero's combo is here what it is on the device that tells of it.
void PlayerStateMessage::TakeOverCombo(PlatformerCharacter2D& hero) {
    const ToldCombo combo = CompareWithLastTold(killsToldLast.at(size_t(playerIndex)), comboValue);
    TakeOverKills(hero, combo);
    hero.comboSystem->actualTime = comboTime;
    hero.comboShieldCounter = comboShieldCounter;
    const bool hasKilled = combo.HasGrown(); // which this device may have seen as his friend's kill
    if (hasKilled && Hud()) Hud()->ShowComboGui(hero.playerIndex);
}

void PlayerDiedMessage::Send(const PlatformerCharacter2D& player) {
    SendValues(player.playerIndex);
}
// The hero has died on the host, and so he dies here, too.
void PlayerDiedMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    if (hero.isDead || !SessionData::FindInstance()->IsCoOp()) return; // whoever still joins learns of it with the run
    TakeOverHealth(hero, 0);
    hero.CheckIfIsDead(hero.lastReceivedDamageInfo); // he is, without health
}

// One of the two heroes is set aside while the other has to play alone, or comes back after that (`active`).
void ClientCoopPlayerTemporarilyActiveMessage::Process() {
    SessionData& session = *SessionData::FindInstance();
    const int heroes = int(session.activePlayers.size()); // who is set aside counts, too
    CheckRange("hero", playerIndex, 0, heroes - 1);
    session.SetCoopPlayerTemporarilyActive(playerIndex, active);
}

// The host says how much gold and ink the heroes have. That doesn't undo what this device has just spent by itself.
void ResourcesStateMessage::Process() {
    CheckRange("gold", goldenInk, -kMostInk, kMostInk);
    CheckRange("ink", ink, 0, kMostInk);
    TakeOverGold(goldenInk);
    // On the last page this device has turned its ink into levels already, and the host may not have come to that page.
    const bool isLastPage = GameMaster::gm->GetGameState() == GameMaster::GameState::GameOver;
    if (!isLastPage) GameData::FindInstance()->ink() = ink;
}

// The host's player has won one more level of a skill, and both heroes have the host's skills. With them it may have
// changed how much health they can have. ModifyHP computes that anew when it has nothing to add.
void IncredibleUpgradeParameterMessage::Process() {
    GameData::PlayerParameter& skill = GameData::FindInstance()->playerParameters().at(size_t(intParameterType));
    if (skill.value < skill.maxValue) ++skill.value;
    SessionData& session = *SessionData::FindInstance();
    for (const Ref<PlatformerCharacter2D>& hero : session.activePlayers) session.ModifyHP(hero, /*additionalHp=*/0);
}

void DeveloperToolsMessage::Process() {
    ExpectCheatsAreAllowed();
    DeveloperTools::ProcessRemoteAction(actionID);
}

void CheatItemsUsedMessage::Send(Package& package) {
    SendValues(package.ToJson());
}
// The other player has taken an item with the developer tools, and his hero gets it here, too. Only boxes hand items
// over, so one is made for that.
void CheatItemsUsedMessage::Process() {
    ExpectCheatsAreAllowed();
    Package& box = MakeHiddenBox(TorvexMultiplayer::GetRemotePlayer());
    const InteractableItem::Item item = PutItemIntoBox(box, jsonContent);
    box.Accept(item); // his hero takes it, and that uses the box up
}
