/*
 * Adds up how many grenades a hero may carry.
 */
#include "hero/granades.h"

#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

int Granades::GetMaxCarriedGrenades() const {
    constexpr int kAtFirst = 3;
    int bought = GameData::FindInstance()->GetPlayerParameter(GameData::PlayerParameterType::GrenadesCapacity).value;
    Ref<Inventory> items = GetComponent<Inventory>();
    // Fractions of the items' bonus are dropped, and without an Inventory it is 0.
    return kAtFirst + bought + (items ? int((*items)[Modifier::CarriedGranades]) : 0);
}
COMPONENT(Granades)
