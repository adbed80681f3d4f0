#include "hazards/consumable.h"

#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"

void Consumable::DestroyConsumable(const Ref<PlatformerCharacter2D>& player) {
    Destroy(Object());
    if (player) player->inventory->RecalculateModifiers();
}
COMPONENT(Consumable)
