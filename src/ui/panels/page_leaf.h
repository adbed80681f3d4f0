#pragma once
#include "engine/ui/image.h"

// A page of the comic that can be turned: it curls up from its lower right corner and rolls over to the left.
class PageLeaf : public RawImage {
public:
    float turned = 0;     // 0 lies flat, 1 has gone over its left edge
    Asset<Sprite> sprite; // shown in place of the texture while it is set
    FIELDS(turned, sprite)

    void Paint(Painter& painter, const Placement& place, float alpha) override;
};
