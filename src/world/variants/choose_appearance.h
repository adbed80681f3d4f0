#pragma once
#include "engine/render/sprite.h"
#include "world/persistent_object.h"

// One of several pictures for the same object.
class ChooseAppearance : public Component, public PersistentObject::IPersistentStatus {
public:
    std::vector<Asset<Sprite>> sprites;
    std::vector<int> odds; // without any, all are equally likely
    int chosenAppearance = -1;
    bool isImage = false; // a widget, or else a sprite in the world
    FIELDS(sprites, odds, chosenAppearance, isImage)

    void SetAppearance(int index); // one that isn't in the list leaves the picture as it is

    void ApplyStatus(PersistentObject::Status status) override;
    void GetStatus(PersistentObject::Status& status) override { status.chosenAppearance = chosenAppearance; }
};
