#include "hero/powers/hand_over.h"

#include "combat/projectiles/explosion.h"
#include "common/current.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "ui/hud/in_game_ui.h"

namespace {
// Removes the hero's power, and the item that gave it to him.
void TakeAwayPower(PlatformerCharacter2D& hero) {
    DestroyNow(Ref<Component>(hero.superPowers.at(0)));
    hero.inventory->Remove(hero.inventory->GetItemByType(ItemInfo::ItemType::SuperPower));
}

// Adds a power like the original to the hero, with the values that its template has changed.
Ref<SuperPower> AddCopyOf(const SuperPower& original, SceneObject& hero) {
    const Ref<SuperPower> copy = *As<SuperPower>(&hero.AddComponent(original.Class()));
    copy->duration = original.duration;
    copy->numRequiredCharges = original.numRequiredCharges;
    copy->soundSuperPowerStart = original.soundSuperPowerStart;
    copy->soundSuperPowerEnd = original.soundSuperPowerEnd;
    return copy;
}

// Gives the hero a power that no item gives: its template carries the power itself.
void CopyPower(PlatformerCharacter2D& hero, const SuperPower& original) {
    TakeAwayPower(hero);
    hero.superPowers.at(0) = AddCopyOf(original, hero.Object());
    if (const Ref<InGameUI> hud = Hud())
        hud->SuperPowerGui(original.kind, original.GetComponent<ItemInfo>()->interfaceImage, hero.playerIndex);
}
}

// Puts a copy of a power's item into the hero's inventory, in place of the one that is there.
void EquipPowerItem(PlatformerCharacter2D& hero, const Ref<SceneObject>& item) {
    const Ref<SceneObject> copy = Instantiate(item, hero.inventory->Position());
    hero.inventory->Wear(copy->GetComponent<InventoryItem>(), /*startItem=*/true);
}

// Replaces the hero's power or grenade with a copy of the template `item`. He gets all grenades of the new kind that he
// can carry. A new power charges itself when it starts.
void HandOver(PlatformerCharacter2D& hero, const Ref<SceneObject>& item) {
    if (item->GetComponent<Explosion>()) {
        hero.ChangeGrenades(Instantiate(item));
        hero.GetComponent<Granades>()->RestackGrenades();
    } else if (const Ref<SuperPower> power = item->GetComponent<SuperPower>()) {
        CopyPower(hero, *power);
    } else {
        EquipPowerItem(hero, item);
    }
    hero.inventory->RecalculateModifiers();
}
