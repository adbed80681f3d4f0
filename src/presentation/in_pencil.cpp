#include "engine/render/sprite.h"
#include "engine/render/sprite_renderer.h"

// Shows its object and all below it as pencil on paper. The twin that `sketch: true` gives a template carries it.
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
