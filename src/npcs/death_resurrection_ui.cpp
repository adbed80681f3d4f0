/*
 * Stores the hero, the item and the combo's health before activating its object, so that whatever
 * the activation runs finds them set.
 */
#include "npcs/death_resurrection_ui.h"

#include "hero/platformer_character_2d.h"

void DeathResurrectionUI::SetDisplayedItemAndEnable(const Ref<SceneObject>& item,
                                                    const Ref<PlatformerCharacter2D>& hero, int combo) {
    player = hero;
    displayedItem = item;
    comboValue = combo;
    Object().SetActive(true);
}
COMPONENT(DeathResurrectionUI)
