// A hero as a part of a stored run: six texts that each end in '*'.
#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "common/ranges.h"
#include "common/texts.h"
#include "engine/log.h"
#include "engine/objects/component_records.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"

namespace {
struct StoredCounters {
    int teleportUsagesCounter = 0;
    bool isInControl = true, isOnGround = false, onSaveSuperGrenade = false;
    int comboShieldCounter = 0, onSaveGrenades = 0, onSaveAvailableUsages = 0, onSaveCharges = 0;
    int additionalReducedMaxHP = 0, additionalStackedMaxHP = 0;
    FIELDS(teleportUsagesCounter, isInControl, isOnGround, comboShieldCounter, onSaveGrenades, onSaveAvailableUsages,
           onSaveCharges, onSaveSuperGrenade, additionalReducedMaxHP, additionalStackedMaxHP)
};

// Copies what a hero and his record both have, in either direction. How full his powers are is left to CopyCharges.
void CopyCommonValues(const auto& from, auto& to) {
    to.teleportUsagesCounter = from.teleportUsagesCounter;
    to.isInControl = from.isInControl;
    to.isOnGround = from.isOnGround;
    to.comboShieldCounter = from.comboShieldCounter;
    to.additionalReducedMaxHP = from.additionalReducedMaxHP;
    to.additionalStackedMaxHP = from.additionalStackedMaxHP;
}

// Copies how full the hero's powers are into his record, or back: first that of his grenades, then of his other power.
void CopyCharges(const auto& from, auto& to) {
    to.onSaveGrenades = from.onSaveGrenades;
    to.onSaveSuperGrenade = from.onSaveSuperGrenade;
    to.onSaveAvailableUsages = from.onSaveAvailableUsages;
    to.onSaveCharges = from.onSaveCharges;
}

struct StoredHands {
    int chosenSlot = 0;
    FIELDS(chosenSlot)
};

struct StoredHero {
    StoredCounters counters;
    SessionData::PlayerStats health;
    std::string items;
    StoredHands hands;
    Vec2 position;
    ComboSystem combo;

    static constexpr float kFarthest = 100'000; // units; from nearer places outside the room he is brought back

    explicit StoredHero(std::string_view text) {
        const std::vector<std::string> parts = CommonTools::Split(text, '*');
        if (parts.size() != 7) throw GameError("a stored hero is cut off");
        FromJson(counters, std::string_view(parts[0]));
        FromJson(health, std::string_view(parts[1]));
        items = parts[2];
        FromJson(hands, std::string_view(parts[3]));
        position = CommonTools::StringToVector3(parts[4]);
        FromJson(combo, std::string_view(parts[5]));
        if (health.MaxHealth < 1) throw GameError("a stored hero can't live");
        for (const float coordinate : {position.x, position.y})
            CheckRange("a stored hero's place", coordinate, -kFarthest, kFarthest);
    }
};

void RestoreHealthAndCombo(PlatformerCharacter2D& hero, const StoredHero& stored) {
    hero.playerData.MaxHealth = stored.health.MaxHealth;
    hero.playerData.Health = stored.health.Health;
    hero.comboSystem->FromJsonOverrideValues(stored.combo);
    ComboSystem::RefreshShieldIcons(hero.playerIndex);
}

// Keeps what the stored hero wears and holds until ResetPlayer has taken away what this one has now.
void KeepGearForReset(PlatformerCharacter2D& hero, const StoredHero& stored) {
    hero.inventory->readInventoryJson = stored.items;
    hero.playerWeaponController->fromSaveChosenSlotNumber = stored.hands.chosenSlot;
}

// Gives the hero all that his record says, except for the charges of his powers. His gear follows with ResetPlayer.
void TakeOverRecord(PlatformerCharacter2D& hero, const StoredHero& stored) {
    hero.savedPlayerPosition = stored.position;
    PlaceHero(hero, stored.position); // before the rest, because it ends what he was doing
    CopyCommonValues(stored.counters, hero);
    RestoreHealthAndCombo(hero, stored);
    KeepGearForReset(hero, stored);
}
}

// Notes anew how full the hero's powers are (onSave...). New powers are started first, because only then are they full.
void PlatformerCharacter2D::UpdateNotedCharges() {
    if (isBeingRestored) return; // what a record says was noted, and new powers take that until the frame is over
    StartNewPowers();
    NoteCharges();
}

// Notes how many grenades the hero has, and how full the power of his other slot is.
void PlatformerCharacter2D::NoteCharges() {
    for (const Ref<SuperPower>& each : GetComponents<SuperPower>()) {
        if (each->kind == Powers::Granades) {
            onSaveGrenades = each->availableUsages;
        } else {
            onSaveAvailableUsages = each->availableUsages;
            onSaveCharges = each->chargingCounter;
        }
    }
    if (const Ref<Granades> grenades = GetComponent<Granades>()) onSaveSuperGrenade = grenades->superGrenadeActive;
}

// The engine starts new powers, as those of a friend who has just joined, only in the next frame. That they have
// started here already changes nothing then.
void PlatformerCharacter2D::StartNewPowers() {
    for (const Ref<SuperPower>& each : GetComponents<SuperPower>()) {
        const bool hasStarted = bool(each->player); // a power finds its hero when it starts
        if (!hasStarted) each->Start();
    }
}

// Fills the hero's powers with the charges that were noted for them (onSave...).
void PlatformerCharacter2D::TakeNotedCharges() {
    for (const Ref<SuperPower>& each : GetComponents<SuperPower>()) {
        if (each->kind == Powers::Granades) {
            each->availableUsages = onSaveGrenades;
        } else {
            each->availableUsages = onSaveAvailableUsages;
            each->chargingCounter = onSaveCharges;
        }
    }
    if (const Ref<Granades> grenades = GetComponent<Granades>()) grenades->EnableSuperGrenade(onSaveSuperGrenade);
}

// Whoever has fallen may lie anywhere. If he goes on without his friend, he begins where that one stood.
Vec3 PlatformerCharacter2D::PlaceToGoOn() {
    const Ref<PlatformerCharacter2D> living =
        isDead ? SessionData::FindInstance()->GetOtherAlivePlayer(*this) : nullptr;
    return living ? living->Position() : Position();
}

// Returns the texts of his record, in the order in which StoredHero reads them.
std::vector<std::string> PlatformerCharacter2D::CreatePlayerJsonList() {
    UpdateNotedCharges(); // which are among the counters
    StoredCounters counters;
    CopyCommonValues(*this, counters);
    CopyCharges(*this, counters);
    return {::ToJson(counters),
            ::ToJson(playerData),
            inventory->ActualItemsToJson(),
            ::ToJson(StoredHands{playerWeaponController->chosenSlot}),
            CommonTools::ToStringCultureInvariant(PlaceToGoOn()),
            ::ToJson(*comboSystem)};
}

// Returns the hero's part of a stored run: several texts, each with a '*' behind it. None of them holds that sign.
std::string PlatformerCharacter2D::ToJson() {
    std::string text;
    for (const std::string& part : CreatePlayerJsonList()) {
        text += part;
        text += '*';
    }
    return text;
}

// Reading a record throws when it can't be played.
void PlatformerCharacter2D::CheckRecord(std::string_view playerString) {
    const StoredHero hero(playerString);
}

int PlatformerCharacter2D::StoredHealth(std::string_view playerString) {
    return StoredHero(playerString).health.Health;
}

std::string PlatformerCharacter2D::StoredItems(std::string_view playerString) {
    return StoredHero(playerString).items;
}

// Turns this hero into the one of a stored run, whose items follow with the next ResetPlayer. With `keepsCharges` his
// powers stay as full as they are.
void PlatformerCharacter2D::GetPlatformerCharacterFromSave(std::string_view playerString, bool keepsCharges) {
    Log("RequestGameStateMessage GetPlatformerCharacterFromSave  ", Name());
    const StoredHero stored(playerString); // throws before anything has changed
    if (keepsCharges)
        UpdateNotedCharges();
    else
        CopyCharges(stored.counters, *this);
    ChargeOldAndNewPowers();
    TakeOverRecord(*this, stored);
}

// Fills the hero's powers with the charges that were noted. ResetPlayer will give him new ones, which ask when they
// start whether he is being restored, and then take the same charges.
void PlatformerCharacter2D::ChargeOldAndNewPowers() {
    TakeNotedCharges();
    isBeingRestored = true; // until LateUpdate
}
