/*
 * Keeps the heroes, their resources and upgrades alike on both devices. Each hero goes by his
 * index, which Process turns into the local copy through Hero. Health, combo and ink arrive as
 * finished values that replace the local ones, whereas a hit, a death or an upgrade is carried out
 * again here. Some of these leave the hero alone whom this device steers.
 */
#include "coop/hero_messages.h"

#include "combat/combo_system.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "hero/platformer_character_2d.h"

#include "devtools/developer_tools.h"

MESSAGE(BulletFiredMessage, 6)
MESSAGE(WeaponChangeMessage, 7)
MESSAGE(RocketExplodedMessage, 18, ActsOn::Host)
MESSAGE(PlayerHitMessage, 26)
MESSAGE(PlayerRespawnMessage, 27)
MESSAGE(PlayerInputMessage, 35)
MESSAGE(PlayerHealthMessage, 43)
MESSAGE(WeaponsCompareSlotChangedMessage, 50)
MESSAGE(ClientCoopPlayerTemporarilyActiveMessage, 58)
MESSAGE(PlayerStateMessage, 67)
MESSAGE(ResourcesStateMessage, 68, ActsOn::Client)
MESSAGE(PlayerDiedMessage, 72)
MESSAGE(DeveloperToolsMessage, 74)
MESSAGE(IncredibleUpgradeParameterMessage, 99, ActsOn::Client)
MESSAGE(CheatItemsUsedMessage, 102)

namespace {
PlatformerCharacter2D& Hero(int playerIndex) {
    // The session and the hero at this index must exist already, because both are dereferenced
    // unchecked.
    return *SessionData::FindInstance()->players.at(size_t(playerIndex));
}
}

void PlayerRespawnMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    // With two heroes, 1 - playerIndex is the other one: 0 gives 1, and 1 gives 0. Only the device
    // that steers the hero moves him.
    if (hero.isLocalPlayer) hero.SetPosition(Hero(1 - playerIndex).Position());
}

void PlayerHitMessage::Send(const PlatformerCharacter2D& player, int damage, DamageSource source, bool isChaosDamage) {
    // The receiver takes this health as that before the hit, so a new hit is to be sent before it
    // is subtracted.
    SendValues(player.playerIndex, damage, int(source), isChaosDamage, player.playerData.Health);
}
// The host tells it back, so that both know what they agreed on; who was hit leaves that alone.
void PlayerHitMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    // A number outside the enum, such as -1 or NumElements itself, becomes NotSet instead of an
    // enum value that doesn't exist.
    const bool isKnown = damageSource >= 0 && damageSource < int(DamageSource::NumElements);
    const DamageSource source = isKnown ? DamageSource(damageSource) : DamageSource::NotSet;
    const int dealt = damage; // the fields are those of the next message that is sent
    if (!hero.isLocalPlayer) {
        // The hit starts from the sender's health: if that was 80 and this copy had 75, the damage
        // is taken from 80.
        hero.playerData.Health = beforeHitHealth;
        DamageInfo info;
        info.source = source;
        hero.DamagePlayer(dealt, {}, info, 0, isChaosDamage, true);
    }
    // If a client answered too, the same hit would go back and forth without end.
    if (TorvexMultiplayer::IsHost()) Send(hero, dealt, source, false);
}

void PlayerHealthMessage::Send(const PlatformerCharacter2D& player) {
    SendValues(player.playerData.Health, player.playerIndex);
}
void PlayerHealthMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    if (hero.isLocalPlayer) return;
    hero.playerData.Health = health;
    GameMaster::gm->UpdatePlayerHealthBarValue(hero);
}

void PlayerStateMessage::Send(const Ref<PlatformerCharacter2D>& player) {
    const Ref<ComboSystem>& combo = player->comboSystem;
    // A hero without a combo system sends 0 for both combo values.
    SendValues(player->playerData.Health, player->isDead, combo ? combo->actualCombo : 0, player->playerIndex,
               player->comboShieldCounter, combo ? combo->actualTime : 0);
}
void PlayerStateMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    hero.playerData.Health = playerHealth;
    // Without a combo system only the health is taken over, and the shield counter stays as it was
    // too.
    if (!hero.comboSystem) return;
    hero.comboSystem->actualCombo = comboValue;
    hero.comboSystem->actualTime = comboTime;
    hero.comboShieldCounter = comboShieldCounter;
}

void PlayerDiedMessage::Send(const PlatformerCharacter2D& player) {
    SendValues(player.playerIndex);
}
void PlayerDiedMessage::Process() {
    PlatformerCharacter2D& hero = Hero(playerIndex);
    // A death that is already known here, or told twice, must not be carried out again.
    if (hero.isDead) return;
    hero.playerData.Health = 0;
    // The message brings only the index, so the cause is the damage that this device noted last.
    hero.CheckIfIsDead(hero.lastReceivedDamageInfo);
}

void ClientCoopPlayerTemporarilyActiveMessage::Process() {
    SessionData::FindInstance()->SetCoopPlayerTemporarilyActive(playerIndex, active);
}

void ResourcesStateMessage::Process() {
    SessionData::FindInstance()->goldenInk = goldenInk;
    GameData::FindInstance()->ink() = ink;
}

void IncredibleUpgradeParameterMessage::Process() {
    // This is a step and not a total: 3 becomes 4, and the same message twice would make it 5.
    ++GameData::FindInstance()->playerParameters().at(size_t(intParameterType)).value;
}

void DeveloperToolsMessage::Process() {
    DeveloperTools::ProcessRemoteAction(actionID);
}
