#include "engine/render/sprite.h"
#include "engine/ui/image.h"

// Fills its rectangle with what is drawn of a sprite. A plain image fits the whole sheet, on which a part may be tiny.
class FittedImage : public Image {
public:
    FittedImage() { keepAspect = true; }

    void Paint(Painter& painter, const Placement& place, float alpha) override {
        if (!sprite) return;
        const Rect onto = GetRect().Local(), sheet = sprite->picture, drawn = sprite->area;
        const auto fit = [&](Rect part) { return std::min(onto.width / part.width, onto.height / part.height); };
        const auto middle = [](Rect part) { return (part.Min() + part.Max()) / 2; };
        if (fit(sheet) <= 0) return;
        const float zoom = fit(drawn) / fit(sheet);
        const Vec2 drawnAt = middle(onto) + (middle(drawn) - middle(sheet)) * fit(sheet);
        Placement closer = place;
        closer.position = place.ToWorld(middle(onto) - drawnAt * zoom);
        closer.xAxis = place.xAxis * zoom;
        closer.yAxis = place.yAxis * zoom;
        Image::Paint(painter, closer, alpha);
    }
};
COMPONENT(FittedImage)
