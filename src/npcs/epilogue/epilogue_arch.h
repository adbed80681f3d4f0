#pragma once
#include "npcs/interactable_item.h"

class Image;

// Base of those who wait under an arch of rocks in the epilogue, for heroes who have died there before.
class EpilogueArch : public InteractableItem {
public:
    Ref<Animator> rocksAnimator;
    int deathsRequired = 1;
    FIELDS(rocksAnimator, deathsRequired)
    NEEDS("rocksAnimator parameters: PlayerClose")

    void Update() override;

protected:
    bool HasDiedEnough() const;
};

void TintKeepingAlpha(const std::vector<Ref<Image>>& images, Color color);
