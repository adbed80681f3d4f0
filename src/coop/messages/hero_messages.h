/*
 * Carries what happens to the two heroes from one device to the other: input, hits, health,
 * combos, deaths, shared ink and developer actions. A static Send packs its arguments into the
 * values that FIELDS lists, and on the receiving device Process acts on them as members. Send and
 * FIELDS have to agree on the order. A member left out of FIELDS isn't sent. With two heroes, a
 * playerIndex is 0 or 1.
 */
#pragma once
#include "common/types/damage_source.h"
#include "coop/messages/multiplayer_message.h"

class Package;
class Platformer2DUserControl;
class PlatformerCharacter2D;

// Messages about the two heroes. A playerIndex is an index into SessionData::players.

// Nothing sends these two, and they do nothing. They keep their codes.
struct BulletFiredMessage : Message<BulletFiredMessage> {};
struct WeaponChangeMessage : Message<WeaponChangeMessage> {};

// One hero's input, sent in every frame.
struct PlayerInputMessage : Message<PlayerInputMessage> {
    int playerIndex = 0;
    bool jumpInput = false, crouch = false;
    float horizontalMovement = 0;
    // Send takes the control as non-const because it clears the presses there. A press left
    // standing would go out again with the next frame's message and count twice.
    bool dashInput = false, shoot = false, reload = false, melee = false, usedWeaponSlot = false, superpower = false,
         grenade = false, use = false, useHold = false;
    float aimDirectionX = 0, aimDirectionY = 0;
    FIELDS(playerIndex, jumpInput, crouch, horizontalMovement, dashInput, shoot, reload, melee, usedWeaponSlot,
           superpower, grenade, use, useHold, aimDirectionX, aimDirectionY)
    static void Send(Platformer2DUserControl& control, int playerIndex); // and forgets the presses that it has sent
    void Process() override;
};

struct PlayerHitMessage : Message<PlayerHitMessage> {
    int playerIndex = 0, damage = 0, damageSource = 0;
    bool isChaosDamage = false;
    // Send has no parameter for this, unlike for the damage, its source and the chaos flag.
    int beforeHitHealth = 0;
    FIELDS(playerIndex, damage, damageSource, isChaosDamage, beforeHitHealth)
    static void Send(const PlatformerCharacter2D& player, int damage, DamageSource source, bool isChaosDamage);
    void Process() override;
};

struct PlayerHealthMessage : Message<PlayerHealthMessage> {
    // The health comes before the index here, the reverse of PlayerHitMessage. Both are ints, so a
    // mix-up compiles: health 3 for hero 1 would arrive as health 1 for hero 3, who doesn't exist.
    int health = 0, playerIndex = 0;
    FIELDS(health, playerIndex)
    static void Send(const PlatformerCharacter2D& player);
    void Process() override;
};

struct PlayerStateMessage : Message<PlayerStateMessage> {
    int playerHealth = 0;
    bool isDead = false;
    int comboValue = 0, playerIndex = 0, comboShieldCounter = 0;
    float comboTime = 0; // seconds left
    FIELDS(playerHealth, isDead, comboValue, playerIndex, comboShieldCounter, comboTime)
    static void Send(const Ref<PlatformerCharacter2D>& player);
    void Process() override;

    // Not in FIELDS, so it stays on this device. It is memory kept between messages, one entry for
    // each playerIndex, and both start at 0.
    std::array<int, 2> killsToldLast{}; // of each hero's combo
    void TakeOverCombo(PlatformerCharacter2D& hero);
};

struct PlayerDiedMessage : Message<PlayerDiedMessage> {
    int playerIndex = 0;
    FIELDS(playerIndex)
    static void Send(const PlatformerCharacter2D& player);
    void Process() override;
};

struct PlayerRespawnMessage : Message<PlayerRespawnMessage> {
    int playerIndex = 0;
    FIELDS(playerIndex)
    void Process() override;
};

struct ClientCoopPlayerTemporarilyActiveMessage : Message<ClientCoopPlayerTemporarilyActiveMessage> {
    // Goes first in FIELDS, though Send takes the index first and turns the two round: Send(0,
    // true) becomes active = true, playerIndex = 0.
    bool active = false;
    int playerIndex = 0;
    FIELDS(active, playerIndex)
    static void Send(int playerIdx, bool isActive) { SendValues(isActive, playerIdx); }
    void Process() override;
};

// The ink that both heroes share.
struct ResourcesStateMessage : Message<ResourcesStateMessage> {
    // No playerIndex goes along, since the amounts belong to neither hero alone.
    int goldenInk = 0, ink = 0;
    FIELDS(goldenInk, ink)
    static void Send(int gold, int plain) { SendValues(gold, plain); }
    void Process() override;
};

struct IncredibleUpgradeParameterMessage : Message<IncredibleUpgradeParameterMessage> {
    int intParameterType = 0;
    FIELDS(intParameterType)
    static void Send(int parameterType) { SendValues(parameterType); }
    void Process() override;
};

struct WeaponsCompareSlotChangedMessage : Message<WeaponsCompareSlotChangedMessage> {
    int chosenSlotIndex = 0;
    FIELDS(chosenSlotIndex)
    static void Send(int chosenSlot) { SendValues(chosenSlot); }
    void Process() override;
};

struct RocketExplodedMessage : Message<RocketExplodedMessage> {
    // Process sends these on just as they were received, because Send without arguments takes the
    // members as they stand.
    float positionX = 0, positionY = 0;
    FIELDS(positionX, positionY)
    void Process() override { Send(); } // the host passes it on
};

// Messages of the developer tools.
struct DeveloperToolsMessage : Message<DeveloperToolsMessage> {
    // An action travels as its int value, so both devices must number the actions alike.
    // Reordering them changes what a sent number means.
    CLASS_ENUM(DeveloperToolsID, Immortality, GoToNextWorld, RevealMap)
    int actionID = 0;
    FIELDS(actionID)
    static void Send(DeveloperToolsID action) { SendValues(int(action)); }
    void Process() override;
};
struct CheatItemsUsedMessage : Message<CheatItemsUsedMessage> {
    std::string jsonContent; // of a package
    FIELDS(jsonContent)
    static void Send(Package& package);
    void Process() override;
};
