#pragma once
#include "engine/ui/graphic.h"

class Sprite;
class RenderTexture;

class Image : public Graphic {
public:
    CLASS_ENUM(Kind, Simple, Sliced, Tiled, Filled)
    CLASS_ENUM(Fill, LeftToRight, RightToLeft, BottomToTop, TopToBottom, Clockwise, CounterClockwise)

    Asset<Sprite> sprite;         // none paints a plain rectangle
    Asset<Sprite> overrideSprite; // shown instead while it is set
    Kind kind = Kind::Simple;
    Fill fill = Fill::LeftToRight;
    float fillAmount = 1; // 0 to 1, for the kind Filled
    Rect border;          // for the kind Sliced: left, bottom, right and top edge that keep their size, in pixels
    bool keepAspect = false;
    FIELDS(sprite, overrideSprite, kind, fill, fillAmount, border, keepAspect)

    void SetNativeSize();

    void Paint(Painter& painter, const Placement& place, float alpha) override;
    Vec2 PreferredSize() const override;

protected:
    void GoLive() override;

private:
    const Sprite* Shown() const;
};

// Shows what a camera draws into a texture.
class RawImage : public Graphic {
public:
    Ref<RenderTexture> texture;
    Rect part{0, 0, 1, 1}; // of the texture
    FIELDS(part)

    void Paint(Painter& painter, const Placement& place, float alpha) override;
};
