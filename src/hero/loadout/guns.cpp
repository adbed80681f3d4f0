// The gun that a hero begins with, and the ones that take its place.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "engine/render/sprite_renderer.h"
#include "hero/bonuses.h"
#include "hero/loadout/hero_loadout.h"
#include "npcs/inventory.h"

namespace {
using TemplateList = std::vector<Ref<SceneObject>>;

constexpr size_t kShotgun = 1, kSniperRifle = 2, kBazooka = 3; // in the list of guns, after the one for everybody
constexpr size_t kFireGrenade = 1;                             // in the list of grenades

// Makes one of `all` selectable, if the player has bought its skill. A client may choose any.
void UnlockIfBought(Skill skill, const TemplateList& all, size_t index, TemplateList& unlocked) {
    const bool isGranted = SkillLevel(skill) > 0 || TorvexMultiplayer::IsClient();
    if (!isGranted || index >= all.size()) return;
    const bool isUnlocked = std::ranges::count(unlocked, all[index]) > 0;
    if (!isUnlocked) unlocked.push_back(all[index]);
}

// The player's choice is a number in the list of all guns. He can't have any but the first while that alone is
// unlocked.
void ChooseFirstIfOthersAreLocked(GameData::PlayerCustomizable& choice, const TemplateList& all,
                                  const TemplateList& unlocked) {
    choice.numElements = int(all.size());
    const bool areOthersLocked = unlocked.size() <= 1;
    if (areOthersLocked) choice.value = 0;
}

// Takes all guns out of the hero's hands, and destroys them unless he goes on with one.
void EmptyHands(PlayerWeaponController& hands, const Ref<Firearm>& kept) {
    const std::vector<Ref<Firearm>> held = hands.firearms;
    hands.firearms.clear();
    for (const Ref<Firearm>& gun : held) {
        if (!gun || gun == kept) continue;
        gun->Object().SetActive(false);
        Destroy(gun->Object());
    }
}

// Returns the slot for the gun in hand: the one that the gun in the backpack leaves free.
int SlotForHand(const PlayerWeaponController& weapons) {
    constexpr int kFirstSlot = 1, kSecondSlot = 2;
    return weapons.GetFirearm(kFirstSlot) ? kSecondSlot : kFirstSlot;
}

// Shows a gun in the hero's hands, and the hand that some guns bring along.
void ShowGunWithHand(const Firearm& gun) {
    for (const char* name : {"Gun_01", "Hand_02"}) {
        const Ref<SceneObject> part = gun.Object().FindChild(name);
        const Ref<SpriteRenderer> picture = part ? part->GetComponent<SpriteRenderer>() : nullptr;
        if (picture) picture->SetEnabled(true);
    }
}
}

// Makes the guns and grenades selectable whose skills the player has bought.
void HeroLoadout::UnlockWeapons() {
    const TemplateList& allGuns = defaultFirearm;
    UnlockIfBought(Skill::UnlockShotgun, allGuns, kShotgun, unlockedFirearms);
    UnlockIfBought(Skill::UnlockSniperRifle, allGuns, kSniperRifle, unlockedFirearms);
    UnlockIfBought(Skill::UnlockBazooka, allGuns, kBazooka, unlockedFirearms);
    GameData::PlayerCustomizable& choice = GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon);
    ChooseFirstIfOthersAreLocked(choice, allGuns, unlockedFirearms);
    UnlockGrenades();
}

// The first kind of grenade is for everybody, and the other one for who has its skill.
void HeroLoadout::UnlockGrenades() {
    if (unlockedGranades.size() > 1) unlockedGranades.resize(1); // the skill may have been sold or lost
    UnlockIfBought(Skill::UnlockIncendiaryGranade, defaultGrenades, kFireGrenade, unlockedGranades);
}

// Returns the damage that a weapon of the first comic book has in this one.
int HeroLoadout::ScaledToBook(int damage) {
    return GameMaster::gm ? int(float(damage) * GameMaster::gm->playerWorldScaledDamage()) : damage;
}

// Puts a new copy of the gun with which the player has chosen to begin into the hero's hands. What they held is gone.
void HeroLoadout::ResetDefaultWeapon() {
    const bool hasHands = bool(genderRootTransform); // they are parts of his figure
    const bool areThereGuns = !defaultFirearm.empty();
    if (!hasHands || !areThereGuns) return;
    if (isLocalPlayer) UnlockWeapons(); // skills may have been bought since the last time
    defaultWeapon = CreateChosenGun();
    ChangeWeaponTo(defaultWeapon);
    if (inventory) inventory->RecalculateModifiers();
}

// Returns a copy of the gun that the player has chosen, as strong as this comic book needs it.
Ref<SceneObject> HeroLoadout::CreateChosenGun() {
    const Ref<SceneObject> chosen = ChosenOf(defaultFirearm, GameData::PlayerCustomizableType::Weapon);
    const Ref<SceneObject> copy = Instantiate(chosen, Ref<SceneObject>(Object()));
    const Ref<Firearm> gun = copy->GetComponent<Firearm>();
    gun->SetDamage(ScaledToBook(gun->damage));
    return copy;
}

// Puts another gun into the hero's hands and destroys what they held. The one in his backpack stays there, in its slot.
void HeroLoadout::ChangeWeaponTo(const Ref<SceneObject>& weapon) {
    PlayerWeaponController& hands = *playerWeaponController;
    const Ref<Firearm> gun = weapon->GetComponent<Firearm>();
    EmptyHands(hands, gun);
    gun->isPlayerWeapon = true;
    hands.AssignNewWeapon(gun, SlotForHand(hands)); // which makes the other gun of a pair, too
    for (const Ref<Firearm>& held : hands.firearms) ShowGunWithHand(*held);
}

// Gives back the gun that was kept over a restart.
void HeroLoadout::RestoreSavedWeapon() {
    if (!savedWeapon) return;
    Log(savedWeapon->name);
    savedWeapon->SetActive(true);
    ChangeWeaponTo(savedWeapon);
    savedWeapon = nullptr;
    inventory->RecalculateModifiers();
}
