#pragma once
#include "npcs/death/death_window.h"

class ItemInfo;
class Label;

// Tells which item brings the hero back, and spends it when the player goes on.
class DeathResurrectionUI : public DeathWindow {
public:
    Ref<Label> itemTextDescription;
    Ref<class Image> itemPicture;
    FIELDS(itemTextDescription, itemPicture)
    OPERATIONS(Continue)

    Ref<ItemInfo> item; // none once it is spent
    int combo = 0;      // the health that an item gives which counts the run's best combo

    void SetDisplayedItemAndEnable(const Item& resurrectionItem, const Ref<PlatformerCharacter2D>& hero,
                                   int comboValue = 0);
    void Continue();
    void DoResurrect();

    void RemoteActionTaken(int actionIndex, const std::string& json) override;
    void DoDefaultTestAction() override { Continue(); }
};
