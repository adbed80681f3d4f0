#include "world/choose_color.h"

#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"

void ChooseColor::SetColor(int index) {
    chosenColor = index;
    SetColor(colors.at(size_t(index)));
}

void ChooseColor::SetColor(Color color) {
    if (isImage)
        GetComponent<Image>()->color = color;
    else
        GetComponent<SpriteRenderer>()->color = color;
}

void ChooseColor::SetColorSaveAlpha(Color color) {
    color.a = isImage ? GetComponent<Image>()->color.a : GetComponent<SpriteRenderer>()->color.a;
    SetColor(color);
}
COMPONENT(ChooseColor)
