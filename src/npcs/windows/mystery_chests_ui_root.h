#pragma once
#include "engine/objects/component.h"

// The windows of the five people who keep a chest.
class MysteryChestsUIRoot : public Component {
public:
    Ref<class ChestUI> doctorChestUI, inkmasterChestUI;
    Ref<class GeneralChestUI> generalChestUI;
    Ref<class ChestUI> vampireChestUI;
    Ref<class NinjaChestUI> ninjaChestUi;
    FIELDS(doctorChestUI, inkmasterChestUI, generalChestUI, vampireChestUI, ninjaChestUi)
};
