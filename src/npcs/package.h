#pragma once
#include "npcs/interactable_item.h"

// An ordinary package with an item in it.
// TODO: its item and its window.
class Package : public InteractableItem {
public:
    bool autoAccept = false; // for developers: a hero takes its item as it starts
    bool wasStartCalled = false;

    void Start() override {
        wasStartCalled = true;
        InteractableItem::Start();
    }
};
