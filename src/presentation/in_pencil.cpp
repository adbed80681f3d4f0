#include "engine/render/sprite.h"
#include "engine/render/sprite_renderer.h"

// Shows its object and all below it as pencil on paper. So the twin of an enemy for the sketchbook is one line:
//     {template: Guard_SKETCH, extends: Guard, components: {InPencil: {}}}
// Pictures from folders that have no sketches stay in ink; so do its shots, which must still warn by their colour.
class InPencil : public Component {
public:
    void Created() override {
        Object().VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) {
            const std::string sketch = picture.sprite ? picture.sprite->name + "@sketch" : "";
            if (Sprite::Exists(sketch)) picture.sprite = Asset<Sprite>(sketch);
        });
    }
};
COMPONENT(InPencil)
