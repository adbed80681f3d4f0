#pragma once
#include "engine/ui/graphic.h"

class SpriteRenderer;

// Shows figures of the world on a screen without a camera: puppets, or templates that never run.
class FigureImage : public Graphic {
public:
    std::vector<Ref<SceneObject>> figures; // shown together, around the middle of what they cover
    float halfHeight = 0;                  // world units in half the widget's height; 0 fits the figures into it
    bool inPencil = false;                 // uses the sketch drawings where there are any
    FIELDS(figures, halfHeight, inPencil)

    void Paint(Painter& painter, const Placement& place, float alpha) override;

private:
    struct Part {
        const SpriteRenderer* renderer;
        size_t figure; // the highest one stands in front
        size_t number; // in which the part was found
    };
    struct Area {
        Vec2 least, most; // its corners, in the world
    };
    void FindParts();
    Area CoveredArea() const;
    float ZoomFor(Vec2 sizeOfFigures) const;
    void CollectParts(const SceneObject& object, size_t figure);

    std::vector<Part> parts_; // valid only while painting
};
