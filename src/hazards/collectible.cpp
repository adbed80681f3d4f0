#include "hazards/collectible.h"

void Collectible::SetInkAmmount(int inkValue, float size) {
    ink = inkValue;
    scale = size;
    Object().SetLocalScale({size, size, size});
}

void Collectible::SetHealthAmmount(int health, float size) {
    bonusHealth = health;
    hasBeenHealthAmountSet = true;
    scale = size;
    Object().SetLocalScale({size, size, size});
}
COMPONENT(Collectible)
