// The gun that a hero begins with, and the ones that take its place.
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/log.h"
#include "engine/render/sprite_renderer.h"
#include "hero/bonuses.h"
#include "hero/loadout/hero_loadout.h"
#include "hero/loadout/rhythm_item.h"
#include "npcs/inventory.h"

void HeroLoadout::UnlockWeapons() {
    unlockedGranades.resize(std::min<size_t>(1, unlockedGranades.size())); // the skill may have been sold or lost
    const auto unlock = [](Skill skill, const auto& all, size_t index, auto& unlocked) {
        const bool isGranted = SkillLevel(skill) > 0 || TorvexMultiplayer::IsClient();
        if (isGranted && index < all.size() && std::ranges::count(unlocked, all[index]) == 0)
            unlocked.push_back(all[index]);
    };
    unlock(Skill::UnlockShotgun, defaultFirearm, 1, unlockedFirearms);
    unlock(Skill::UnlockSniperRifle, defaultFirearm, 2, unlockedFirearms);
    unlock(Skill::UnlockBazooka, defaultFirearm, 3, unlockedFirearms);
    unlock(Skill::UnlockIncendiaryGranade, defaultGrenades, 1, unlockedGranades);
    GameData::PlayerCustomizable& choice = GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon);
    choice.numElements = int(defaultFirearm.size());
    if (unlockedFirearms.size() <= 1) choice.value = 0;
}

void HeroLoadout::ResetDefaultWeapon() {
    if (defaultFirearm.empty() || !genderRootTransform) return;
    if (isLocalPlayer) UnlockWeapons();
    const size_t choice =
        size_t(GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon).GetMPAdjustedValue(playerIndex));
    Ref<SceneObject> kind =
        defaultFirearm[choice < defaultFirearm.size() ? choice : 0]; // a friend's device may say anything
    if (const Ref<SceneObject> forRhythm = RhythmItem(GameData::PlayerCustomizableType::Weapon)) kind = forRhythm;
    defaultWeapon = Instantiate(kind, Ref<SceneObject>(Object()));
    const Ref<Firearm> gun = defaultWeapon->GetComponent<Firearm>();
    if (GameMaster::gm) gun->SetDamage(int(float(gun->damage) * GameMaster::gm->playerWorldScaledDamage()));
    ChangeWeaponTo(defaultWeapon);
    if (inventory) inventory->RecalculateModifiers();
}

void HeroLoadout::ChangeWeaponTo(const Ref<SceneObject>& weapon) {
    PlayerWeaponController& hands = *playerWeaponController;
    const Ref<Firearm> gun = weapon->GetComponent<Firearm>();
    for (const Ref<Firearm>& old : std::exchange(hands.firearms, {})) {
        if (!old || old == gun) continue;
        old->Object().SetActive(false);
        Destroy(old->Object());
    }
    gun->isPlayerWeapon = true;
    hands.AssignNewWeapon(gun, hands.GetFirearm(1) ? 2 : 1); // the slot that the backpack leaves
    for (const Ref<Firearm>& held : hands.firearms)
        for (const char* name : {"Gun_01", "Hand_02"})
            if (const Ref<SceneObject> part = held->Object().FindChild(name))
                if (const Ref<SpriteRenderer> picture = part->GetComponent<SpriteRenderer>()) picture->SetEnabled(true);
}

void HeroLoadout::RestoreSavedWeapon() {
    if (!savedWeapon) return;
    Log(savedWeapon->name);
    savedWeapon->SetActive(true);
    ChangeWeaponTo(std::exchange(savedWeapon, nullptr));
    inventory->RecalculateModifiers();
}
