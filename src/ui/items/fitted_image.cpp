#include "engine/render/sprite.h"
#include "engine/ui/image.h"

// Fills its rectangle with what is drawn of a sprite. A plain image fits the whole sheet, on which a part may be tiny.
class FittedImage : public Image {
public:
    FittedImage() { keepAspect = true; }

    void Paint(Painter& painter, const Placement& place, float alpha) override {
        if (!sprite) return;
        const Rect widget = GetRect().Local(), sheet = sprite->picture, drawn = sprite->area;
        const float usualScale = ScaleToFit(sheet, widget); // in which Image paints the whole sheet
        if (usualScale <= 0) return;
        const float zoom = ScaleToFit(drawn, widget) / usualScale;
        const Vec2 usualMiddle =
            MiddleOf(widget) + (MiddleOf(drawn) - MiddleOf(sheet)) * usualScale; // of what is drawn

        Placement closer = place;
        closer.position = place.ToWorld(MiddleOf(widget) - usualMiddle * zoom);
        closer.xAxis = place.xAxis * zoom;
        closer.yAxis = place.yAxis * zoom;
        Image::Paint(painter, closer, alpha);
    }

private:
    static float ScaleToFit(const Rect& part, const Rect& widget) {
        return std::min(widget.width / part.width, widget.height / part.height);
    }
    static Vec2 MiddleOf(const Rect& part) { return (part.Min() + part.Max()) / 2; }
};
COMPONENT(FittedImage)
