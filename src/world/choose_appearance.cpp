/*
 * Puts a sprite from the list on the object's image or sprite renderer.
 */
#include "world/choose_appearance.h"

#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"

void ChooseAppearance::SetAppearance(int index) {
    chosenAppearance = index;
    // As size_t, -1 becomes huge, so it is turned away here as well.
    if (size_t(index) >= sprites.size()) return;
    if (isImage)
        GetComponent<Image>()->sprite = sprites[size_t(index)];
    else
        GetComponent<SpriteRenderer>()->sprite = sprites[size_t(index)];
}
COMPONENT(ChooseAppearance)
