#include "combat/combo_system.h"
#include "hero/platformer_character_2d.h"
#include "npcs/packages/package.h"

// A box that opens only for a hero who brings a long combo.
class PackageCombo : public Package {
public:
    int requiredCombo = 30;
    FIELDS(requiredCombo)

    void OpenPackage() override {
        if (player->comboSystem->actualCombo >= requiredCombo) Package::OpenPackage();
    }
};
COMPONENT(PackageCombo)
