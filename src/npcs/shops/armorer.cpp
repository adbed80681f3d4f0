/*
 * Sells repair kits: the package picks the kind of kit, and its window measures the hero's armour
 * to decide which to offer.
 */
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/shops/basic_golden_ink_npc_ui.h"
#include "npcs/shops/basic_npc_package.h"

// Repairs armour for gold.
class PackageArmorer : public BasicNpcPackage {
    void Start() override {
        // Must come before the base Start, which looks up and fills the kits by this type.
        basicActionConsumableType = Consumable::ConsumableType::RepairKit;
        BasicNpcPackage::Start();
    }
    void ChooseUI() override { UseWindow("ArmorerUI"); }
};
COMPONENT(PackageArmorer)

class ArmorerUI : public BasicGoldenInkNpcUI {
    void SetDisplayedPackage(const Ref<InteractableItem>& package, int playerIndex) override {
        ShowKits(package, playerIndex, "NPC.Armorer.Repair");
    }
    Gauge ReadGauge() const override {
        const Inventory& worn = *DisplayedHero()->inventory;
        return {worn.GetArmor(), worn.GetTotalArmor()};
    }
};
COMPONENT(ArmorerUI)
