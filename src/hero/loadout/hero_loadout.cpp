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

Ref<SceneObject> KeepCopy(const Ref<SceneObject>& thing) {
    if (!thing) return {};
    Ref<SceneObject> copy = Instantiate(thing);
    KeepAcrossScenes(copy);
    copy->SetActive(false);
    return copy;
}
}

void HeroLoadout::WearChosenGear() {
    ResetDefaultWeapon();
    ResetSuperPower();
    SetDefaultMeleeWeapon();
    ResetGrenade();
}

void HeroLoadout::SetDefaultMeleeWeapon() {
    if (!genderRootTransform || defaultMeleeWeapons.empty()) return;
    PlayerWeaponController& weapons = *playerWeaponController;
    if (weapons.meleeWeaponCollider) weapons.meleeWeaponCollider->SetEnabled(false); // it may be the other figure's
    weapons.meleeWeaponCollider = genderRootTransform->GetComponentInChildren<DamageEnemyOnContact>(kInactiveToo);
    weapons.meleeTrace = genderRootTransform->FindChild("Melee_Trace");

    const size_t choice =
        size_t(GetPlayerCustomizable(GameData::PlayerCustomizableType::Melee).GetMPAdjustedValue(playerIndex));
    defaultMeleeWeapon = defaultMeleeWeapons[choice < defaultMeleeWeapons.size() ? choice : 0];
    if (const Ref<SceneObject> forRhythm = RhythmItem(GameData::PlayerCustomizableType::Melee))
        defaultMeleeWeapon = forRhythm;
    const Ref<SceneObject> weapon = Instantiate(defaultMeleeWeapon);
    int& damage = weapon->GetComponent<MeleeWeapon>()->meleeAttackDamage;
    if (GameMaster::gm) damage = int(float(damage) * GameMaster::gm->playerWorldScaledDamage());
    inventory->Wear(weapon->GetComponent<InventoryItem>(), true);
}

void HeroLoadout::ChangeMeleeWeaponTo(const Ref<SceneObject>& weapon) {
    inventory->Wear(weapon->GetComponent<InventoryItem>(), false);
}

void HeroLoadout::ResetGrenade() {
    if (unlockedGranades.empty() || playerCustomizables.empty()) return;
    const GameData::PlayerCustomizable& slot = GetPlayerCustomizable(GameData::PlayerCustomizableType::Grenade);
    // Another device has looked at its own skills.
    const auto& offered = GameData::PlayerCustomizable::IsOwn(playerIndex) ? unlockedGranades : defaultGrenades;
    const size_t choice = size_t(slot.GetMPAdjustedValue(playerIndex));
    const Ref<SceneObject> grenade = Instantiate(offered[choice < offered.size() ? choice : 0]);
    const float scale = GameMaster::gm ? GameMaster::gm->playerWorldScaledDamage() : 1;
    grenade->GetComponent<Explosion>()->SetDamage(int(kGrenadeDamage * scale * scale));
    ChangeGrenades(grenade);
}

// The new grenade waits below the hero, switched off, as the pattern of those that are thrown.
void HeroLoadout::ChangeGrenades(const Ref<SceneObject>& grenades) {
    Granades& holder = *GetComponent<Granades>();
    if (holder.usedGranade && holder.usedGranade != grenades) Destroy(holder.usedGranade);
    holder.usedGranade = grenades;
    holder.grenadesPoolIdx = -1;
    for (const Ref<Explosion>& other : GetComponentsInChildren<Explosion>(kInactiveToo))
        if (grenades != &other->Object()) Destroy(other->Object());
    grenades->SetActive(false);
    grenades->SetParent(Object(), false);
    playerWeaponController->AssignNewGrenade(grenades->GetComponent<Explosion>());
}

void HeroLoadout::KeepWeapons() {
    const auto& guns = playerWeaponController->firearms;
    const Ref<Granades> grenades = GetComponent<Granades>();
    savedWeapon = guns.empty() ? nullptr : KeepCopy(Ref<SceneObject>(guns[0]->Object()));
    savedGrenades = grenades ? KeepCopy(grenades->usedGranade) : nullptr;
}

void HeroLoadout::RestoreGrenades() {
    if (savedGrenades) ChangeGrenades(std::exchange(savedGrenades, nullptr));
}

void HeroLoadout::StartWithGranades() {
    ResetGrenade();
    Granades& holder = *GetComponent<Granades>();
    holder.availableUsages = holder.maxNumberOfGranades;
}

void HeroLoadout::ResetSuperPower() {
    for (const Ref<SuperPower>& running : GetComponents<SuperPower>())
        if (running->isActive && running->kind != Powers::Granades) running->EndPower();
    const auto choice = GameData::PlayerCustomizableType::SuperPower;
    const int chosen = playerCustomizables.empty() ? 0 : GetPlayerCustomizable(choice).GetMPAdjustedValue(playerIndex);
    power = chosen > 0 && chosen < int(Powers::NumElements) ? Powers(chosen) : Powers::IceBlast;
    SetSuperPowers();
}

void HeroLoadout::SetSuperPowers() {
    superPowers.clear();
    for (const Ref<SuperPower>& old : GetComponents<SuperPower>()) DestroyNow(Ref<Component>(old));
    AddPower(power);
    AddPower(power2 = Powers::Granades);
    if (const Ref<IceBlast> ice = GetComponent<IceBlast>()) ice->duration = IceBlast::kFreezeTime;
}

void HeroLoadout::AddPower(Powers kind) {
    if (kind == Powers::Granades)
        superPowers.push_back(CreateSuperpower(kind));
    else
        EquipPowerItem(Hero(), basicSuperPowersPrefabs.at(Index(kind)));
}

void HeroLoadout::SetSuperPower(Powers kind) {
    if (superPowers.empty()) superPowers.emplace_back();
    if (superPowers[0]) DestroyNow(Ref<Component>(superPowers[0]));
    superPowers[0] = CreateSuperpower(kind);
}

Ref<SuperPower> HeroLoadout::CreateSuperpower(Powers kind) {
    if (kind == Powers::None) kind = Powers::IceBlast;
    const Ref<SuperPower> created = AddPowerTo(Object(), kind);
    if (kind == Powers::Granades) {
        if (hasBeenInitialized) created->Start();
        ResetGrenade();
    }
    return created;
}

void HeroLoadout::changeSuperPower(Powers& choice) {
    const int next = int(choice) + 1;
    choice = next > 0 && next < int(Powers::NumElements) ? Powers(next) : Powers::IceBlast;
    SetSuperPowers();
}

void HeroLoadout::SetTeleportUsagesCounter() {
    const GameData& data = *GameData::FindInstance();
    if (data.continuingLastGame) return;
    const Ref<World> world = World::FindInstance();
    const int bought = SkillLevel(Skill::Teleport);
    teleportUsagesCounter = (world && world->worldIndex == kEpilogue ? kTeleportsInEpilogue : kTeleports) +
                            bought * (data.gameMode == GameData::GameMode::Hard ? kTeleportsAnUpgradeWhenHard : 1);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) // they travel together
        teleportUsagesCounter += int(ItemValue(hero, Modifier::Teleport));
}

GameData::PlayerParameter& HeroLoadout::GetPlayerParameter(GameData::PlayerParameterType parameterType) {
    return GameData::FindInstance()->GetPlayerParameter(parameterType);
}
COMPONENT(HeroLoadout)
