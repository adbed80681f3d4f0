#include "npcs/death/death_resurrection_ui.h"

#include "common/texts.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "ui/widgets/localized_text_label.h"

void DeathResurrectionUI::SetDisplayedItemAndEnable(const Item& resurrectionItem,
                                                    const Ref<PlatformerCharacter2D>& hero, int comboValue) {
    item = resurrectionItem->GetComponent<ItemInfo>();
    combo = comboValue;
    itemPicture->sprite = item->interfaceImage;
    itemTextDescription->text = LocalizedText("NPC.Death.Resurrection." + NameOf(item->properties.at(0).modifier));
    CommonTools::ReplaceAll(itemTextDescription->text, "[#V]", std::to_string(combo));
    ShowFor(hero);
}

// Called when the fallen hero's player goes on.
void DeathResurrectionUI::Continue() {
    if (!IsOurs() || !item) return;
    TellPeer(kAcceptAction); // before the window closes on the other device
    DoResurrect();
}

// Brings the hero back, and uses up the item that can do that. Some items give him all his health, and others as much
// as his combo was. The item goes first, because adding up the modifiers anew would cut his health down to the maximum.
void DeathResurrectionUI::DoResurrect() {
    if (!item) return;
    const bool givesComboAsHealth = item->properties.at(0).modifier == Modifier::ComboResurrection;
    const Item usedUp = item->Object();
    item = nullptr;
    player->inventory->Remove(usedUp);

    const bool givesAllHealth = !givesComboAsHealth;
    player->ResurrectPlayer(combo, givesAllHealth, /*withBlessings=*/true);
    ExitUI();
}

void DeathResurrectionUI::RemoteActionTaken(int actionIndex, const std::string& json) {
    InteractableItemUI::RemoteActionTaken(actionIndex, json);
    if (actionIndex == kAcceptAction) DoResurrect();
}
COMPONENT(DeathResurrectionUI)
