// What a hero begins a run with, and how that is exchanged.
#include "combat/combo_system.h"
#include "combat/damage_enemy_on_contact.h"
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "core/game_master.h"
#include "hero/bonuses.h"
#include "hero/loadout/rhythm_item.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/auto_helpers.h"
#include "hero/powers/bullet_time.h"
#include "hero/powers/granades.h"
#include "hero/powers/hand_over.h"
#include "hero/powers/healing_time.h"
#include "hero/powers/ice_blast.h"
#include "hero/powers/overcharge.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "world/world.h"

namespace {
constexpr float kGrenadeDamage = 60; // in the first comic book
constexpr int kTeleports = 3, kTeleportsInEpilogue = 5;
constexpr int kTeleportsAnUpgradeWhenHard = 3;
constexpr bool kStartItem = true, kFoundItem = false;
constexpr int kNoPoolYet = -1; // the next throw looks for the pool of the new grenade

Ref<SuperPower> AddPowerTo(SceneObject& hero, Powers kind) {
    switch (kind) {
    case Powers::IceBlast: return hero.AddComponent<IceBlast>();
    case Powers::OverCharge: return hero.AddComponent<Overcharge>();
    case Powers::BulletTime: return hero.AddComponent<BulletTime>();
    case Powers::AutoTurret: return hero.AddComponent<AutoTurretPower>();
    case Powers::AutoDrone: return hero.AddComponent<AutoDronePower>();
    case Powers::HealingTime: return hero.AddComponent<HealingTime>();
    case Powers::Granades: return hero.AddComponent<Granades>();
    default: return {};
    }
}

static_assert(Powers::NumElements == Powers::Granades, "a new power stands before the grenades, and counts, too");

// Returns the power with this number. Numbers that no power has stand for the ice blast.
Powers PowerOf(int number) {
    const bool isKnown = number > 0 && number < int(Powers::NumElements);
    return isKnown ? Powers(number) : Powers::IceBlast;
}

// From book to book grenades gain more than guns do.
int DamageOfGrenade() {
    const float growthOfGuns = GameMaster::gm ? GameMaster::gm->playerWorldScaledDamage() : 1;
    return int(kGrenadeDamage * growthOfGuns * growthOfGuns);
}

int TeleportsForEverybody() {
    const Ref<World> world = World::FindInstance();
    const bool isEpilogue = world && world->worldIndex == kEpilogue;
    return isEpilogue ? kTeleportsInEpilogue : kTeleports;
}

int BoughtTeleports() {
    const bool isHard = GameData::FindInstance()->gameMode == GameData::GameMode::Hard;
    return SkillLevel(Skill::Teleport) * (isHard ? kTeleportsAnUpgradeWhenHard : 1);
}

// Two heroes travel together, so the items of both count.
int TeleportsOfItems() {
    int teleports = 0;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        teleports += int(ItemValue(hero, Modifier::Teleport));
    return teleports;
}

// Returns a copy that waits, switched off, for the next run.
Ref<SceneObject> KeepCopy(const Ref<SceneObject>& thing) {
    if (!thing) return {};
    Ref<SceneObject> copy = Instantiate(thing);
    KeepAcrossScenes(copy);
    copy->SetActive(false);
    return copy;
}
}

// Equips all that the player has chosen on the loadout page.
void HeroLoadout::WearChosenGear() {
    ResetDefaultWeapon();
    ResetSuperPower();
    SetDefaultMeleeWeapon();
    ResetGrenade();
}

// Returns which of these weapons the hero begins with. A friend's device may say anything, and then he gets the first.
Ref<SceneObject> HeroLoadout::ChosenOf(const std::vector<Ref<SceneObject>>& offered,
                                       GameData::PlayerCustomizableType slot) {
    if (const Ref<SceneObject> forRhythm = RhythmItem(slot)) return forRhythm;
    const size_t choice = size_t(ChoiceOf(slot));
    return offered[choice < offered.size() ? choice : 0];
}

// Puts the melee weapon into the hero's hands with which the player has chosen to begin.
void HeroLoadout::SetDefaultMeleeWeapon() {
    const bool hasHands = bool(genderRootTransform); // they are parts of his figure
    if (!hasHands || defaultMeleeWeapons.empty()) return;
    TakeMeleePartsOfFigure();
    const Ref<SceneObject> weapon = CreateChosenMeleeWeapon();
    inventory->Wear(weapon->GetComponent<InventoryItem>(), kStartItem);
}

// Returns a copy of the melee weapon that the player has chosen, as strong as this comic book needs it.
Ref<SceneObject> HeroLoadout::CreateChosenMeleeWeapon() {
    defaultMeleeWeapon = ChosenOf(defaultMeleeWeapons, GameData::PlayerCustomizableType::Melee);
    const Ref<SceneObject> copy = Instantiate(defaultMeleeWeapon);
    int& damage = copy->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    damage = ScaledToBook(damage);
    return copy;
}

// Each figure has its own collider and trace for strikes. From now on those of the figure that is shown are used.
void HeroLoadout::TakeMeleePartsOfFigure() {
    PlayerWeaponController& weapons = *playerWeaponController;
    if (weapons.meleeWeaponCollider) weapons.meleeWeaponCollider->SetEnabled(false); // it may be the other figure's
    weapons.meleeWeaponCollider = genderRootTransform->GetComponentInChildren<DamageEnemyOnContact>(kInactiveToo);
    weapons.meleeTrace = genderRootTransform->FindChild("Melee_Trace");
}

// Puts on a weapon that was found, in place of the one in use.
void HeroLoadout::ChangeMeleeWeaponTo(const Ref<SceneObject>& weapon) {
    inventory->Wear(weapon->GetComponent<InventoryItem>(), kFoundItem);
}

// Gives the hero the kind of grenade that the player has chosen, as strong as this comic book needs it.
void HeroLoadout::ResetGrenade() {
    if (unlockedGranades.empty()) return;
    const Ref<SceneObject> chosen = ChosenOf(OfferedGrenades(), GameData::PlayerCustomizableType::Grenade);
    const Ref<SceneObject> grenade = Instantiate(chosen);
    grenade->GetComponent<Explosion>()->SetDamage(DamageOfGrenade());
    ChangeGrenades(grenade);
}

// What a friend has unlocked is known on his own device alone. Here he may have chosen any grenade.
const std::vector<Ref<SceneObject>>& HeroLoadout::OfferedGrenades() const {
    const bool isChosenHere = GameData::PlayerCustomizable::IsOwn(playerIndex);
    return isChosenHere ? unlockedGranades : defaultGrenades;
}

// Below the hero waits one grenade, switched off, of which all that he throws are copies. This puts another one there.
void HeroLoadout::ChangeGrenades(const Ref<SceneObject>& pattern) {
    for (const Ref<Explosion>& old : GetComponentsInChildren<Explosion>(kInactiveToo))
        if (pattern != &old->Object()) Destroy(old->Object());
    pattern->SetActive(false);
    pattern->SetParent(Object(), /*keepWorldPlacement=*/false);
    Granades& holder = *GetComponent<Granades>();
    holder.usedGranade = pattern;
    holder.grenadesPoolIdx = kNoPoolYet;
    playerWeaponController->AssignNewGrenade(pattern->GetComponent<Explosion>()); // shows them on his belt
}

// Keeps copies of the gun in hand and of the grenades over a restart.
void HeroLoadout::KeepWeapons() {
    const auto& guns = playerWeaponController->firearms;
    const Ref<Granades> grenades = GetComponent<Granades>();
    savedWeapon = guns.empty() ? nullptr : KeepCopy(Ref<SceneObject>(guns[0]->Object()));
    savedGrenades = grenades ? KeepCopy(grenades->usedGranade) : nullptr;
}

// Gives back the grenades that were kept over a restart.
void HeroLoadout::RestoreGrenades() {
    if (!savedGrenades) return;
    ChangeGrenades(savedGrenades);
    savedGrenades = nullptr;
}

// Fills the hero's belt with the chosen grenades.
void HeroLoadout::StartWithGranades() {
    ResetGrenade();
    Granades& holder = *GetComponent<Granades>();
    holder.availableUsages = holder.maxNumberOfGranades;
}

// Ends the hero's power if it is at work, and gives him the one that his player has chosen, with new grenades.
void HeroLoadout::ResetSuperPower() {
    for (const Ref<SuperPower>& running : GetComponents<SuperPower>())
        if (running->isActive) running->EndPower();
    power = PowerOf(ChoiceOf(GameData::PlayerCustomizableType::SuperPower));
    SetSuperPowers(); // gives him `power`
}

// Fills both of the hero's slots anew: the first with the power that `power` says, and the second with grenades.
void HeroLoadout::SetSuperPowers() {
    superPowers.clear();
    for (const Ref<SuperPower>& old : GetComponents<SuperPower>()) DestroyNow(Ref<Component>(old));
    AddPower(power);
    AddGrenades();
    // An ice blast that a hero begins with freezes for as long as ever. Only one that he finds follows its item.
    if (const Ref<IceBlast> ice = GetComponent<IceBlast>()) ice->duration = IceBlast::kFreezeTime;
}

// Lets the hero put on the item of a power. That item fills the first slot, by a call of SetSuperPower.
void HeroLoadout::AddPower(Powers kind) {
    EquipPowerItem(Hero(), basicSuperPowersPrefabs.at(Index(kind)));
}

// Fills the second slot with new grenades, of the kind that the player has chosen.
void HeroLoadout::AddGrenades() {
    const Ref<SuperPower> grenades = CreateSuperpower(power2); // which is never another power
    const bool isInPlay = hasBeenInitialized;
    if (isInPlay) grenades->Start(); // their number is needed at once, and the engine starts them only later
    ResetGrenade();
    superPowers.push_back(grenades);
}

// Called when the hero puts on the item of a power. That replaces what is in his first slot; the grenades stay.
void HeroLoadout::SetSuperPower(Powers kind) {
    if (superPowers.empty()) superPowers.emplace_back();
    if (superPowers[0]) DestroyNow(Ref<Component>(superPowers[0]));
    superPowers[0] = CreateSuperpower(kind);
}

// Gives the hero the component that does what the power does. Whoever has no power gets the ice blast.
Ref<SuperPower> HeroLoadout::CreateSuperpower(Powers kind) {
    return AddPowerTo(Object(), kind == Powers::None ? Powers::IceBlast : kind);
}

// Goes on to the next power; after the last one the first follows.
void HeroLoadout::changeSuperPower(Powers& choice) {
    choice = PowerOf(int(choice) + 1);
    SetSuperPowers();
}

// Gives the hero his teleports for a new page.
void HeroLoadout::SetTeleportUsagesCounter() {
    if (GameData::FindInstance()->continuingLastGame) return; // the stored run says how many are left
    teleportUsagesCounter = TeleportsForEverybody() + BoughtTeleports() + TeleportsOfItems();
}

GameData::PlayerParameter& HeroLoadout::GetPlayerParameter(GameData::PlayerParameterType parameterType) {
    return GameData::FindInstance()->GetPlayerParameter(parameterType);
}
COMPONENT(HeroLoadout)
