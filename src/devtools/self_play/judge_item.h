/*
 * Decides whether an offer beats what the hero has: a gun by its GetDPS against the one in hand,
 * other items by rarity against his own of that type.
 */
#pragma once
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

// The self-playing run only knows how to aim straight and pull the trigger.
inline bool IsEasyToUse(const Firearm& gun) {
    return gun.weaponType == WeaponType::Revolver || gun.weaponType == WeaponType::SMG ||
           gun.weaponType == WeaponType::AssaultRifle || gun.weaponType == WeaponType::SniperRifle;
}

inline bool IsBetter(const SceneObject& offer, const Ref<PlatformerCharacter2D>& hero) {
    if (const Ref<Firearm> gun = offer.GetComponent<Firearm>())
        return IsEasyToUse(*gun) && gun->GetDPS(hero) > GunInHand(*hero)->GetDPS(hero);
    const ItemInfo& info = *offer.GetComponent<ItemInfo>();
    const Ref<SceneObject> own = hero->inventory->GetItemByType(info.itemType);
    // Equal rarity doesn't win. The first two conditions accept the offer before own, which may be
    // null, is dereferenced.
    return !info.ComparableItemTypes() || !own || info.itemRarity > own->GetComponent<ItemInfo>()->itemRarity;
}
