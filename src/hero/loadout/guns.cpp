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

// Makes one of `all` selectable once the player has bought its skill. A client may choose any.
void Unlock(Skill skill, const TemplateList& all, size_t index, TemplateList& unlocked) {
    const bool isGranted = SkillLevel(skill) > 0 || TorvexMultiplayer::IsClient();
    if (!isGranted || index >= all.size()) return;
    const bool isUnlocked = std::ranges::count(unlocked, all[index]) > 0;
    if (!isUnlocked) unlocked.push_back(all[index]);
}

void ShowPicture(const Firearm& gun, std::string_view partName) {
    const Ref<SceneObject> part = gun.Object().FindChild(partName);
    if (!part) return;
    if (const Ref<SpriteRenderer> picture = part->GetComponent<SpriteRenderer>()) picture->SetEnabled(true);
}
}

// Makes the weapons selectable whose skills the player has bought.
void HeroLoadout::UnlockWeapons() {
    unlockedGranades.resize(std::min<size_t>(1, unlockedGranades.size())); // the skill may have been sold or lost
    Unlock(Skill::UnlockShotgun, defaultFirearm, 1, unlockedFirearms);
    Unlock(Skill::UnlockSniperRifle, defaultFirearm, 2, unlockedFirearms);
    Unlock(Skill::UnlockBazooka, defaultFirearm, 3, unlockedFirearms);
    Unlock(Skill::UnlockIncendiaryGranade, defaultGrenades, 1, unlockedGranades);
    GameData::PlayerCustomizable& choice = GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon);
    choice.numElements = int(defaultFirearm.size());
    const bool hasNoChoice = unlockedFirearms.size() <= 1;
    if (hasNoChoice) choice.value = 0;
}

// Gives the hero the gun that the player has chosen to begin with, as strong as this comic book needs it.
void HeroLoadout::ResetDefaultWeapon() {
    if (defaultFirearm.empty() || !genderRootTransform) return;
    if (isLocalPlayer) UnlockWeapons();
    const Ref<SceneObject> chosen = ChosenOf(defaultFirearm, GameData::PlayerCustomizableType::Weapon);
    defaultWeapon = Instantiate(chosen, Ref<SceneObject>(Object()));
    const Ref<Firearm> gun = defaultWeapon->GetComponent<Firearm>();
    if (GameMaster::gm) gun->SetDamage(int(float(gun->damage) * GameMaster::gm->playerWorldScaledDamage()));
    ChangeWeaponTo(defaultWeapon);
    if (inventory) inventory->RecalculateModifiers();
}

// Puts another gun into the hero's hands and destroys what they held.
void HeroLoadout::ChangeWeaponTo(const Ref<SceneObject>& weapon) {
    PlayerWeaponController& hands = *playerWeaponController;
    const Ref<Firearm> gun = weapon->GetComponent<Firearm>();
    std::vector<Ref<Firearm>> heldBefore;
    heldBefore.swap(hands.firearms);
    for (const Ref<Firearm>& old : heldBefore) {
        if (!old || old == gun) continue;
        old->Object().SetActive(false);
        Destroy(old->Object());
    }
    gun->isPlayerWeapon = true;
    const int freeSlot = hands.GetFirearm(1) ? 2 : 1; // the backpack may have the other one
    hands.AssignNewWeapon(gun, freeSlot);
    for (const Ref<Firearm>& held : hands.firearms) {
        ShowPicture(*held, "Gun_01");
        ShowPicture(*held, "Hand_02");
    }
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
