#pragma once
#include "npcs/interactable_item.h"

// A chest that a hero pays to open, before he knows what is in it. The chests that hold a challenge extend it too.
class PackageChest : public InteractableItem {
public:
    int openPrice = 50;
    FIELDS(openPrice)

    Item chosenItem; // none until it is paid for

    virtual bool IsPossiblePrice(int price) const;
    void ChooseItem();                             // rolls `chosenItem`; finding one uses the chest up
    void OpenWithPeersItem(std::string_view text); // the same for the item that the peer has rolled
    void ChooseInk();

    void Start() override;
    void OpenPackage() override;
    void ConsumePackage() override;
};
