/*
 * Passes `showGUI` on to the rocks after the base update, which decides it, and compares the
 * deaths in the epilogue with the number required.
 */
#include "npcs/epilogue/epilogue_arch.h"

#include "core/profile/game_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"

void EpilogueArch::Update() {
    InteractableItem::Update();
    if (rocksAnimator) rocksAnimator->SetBool("PlayerClose", showGUI);
}

bool EpilogueArch::HasDiedEnough() const {
    return GameData::FindInstance()->GetCurrentDeathsInEpilogue() >= deathsRequired;
}
COMPONENT(EpilogueArch)

void TintKeepingAlpha(const std::vector<Ref<Image>>& images, Color color) {
    // Each image keeps its own transparency.
    for (const Ref<Image>& image : images) image->color = {color.r, color.g, color.b, image->color.a};
}
