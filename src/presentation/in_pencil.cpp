#include "presentation/in_pencil.h"

#include "engine/render/sprite.h"
#include "engine/render/sprite_renderer.h"

// Each picture that has been drawn in pencil, too, shows that drawing.
void DrawInPencil(const SceneObject& top) {
    top.VisitBelow<SpriteRenderer>([](SpriteRenderer& picture) {
        const std::string sketch = picture.sprite ? picture.sprite->name + "@sketch" : "";
        if (Sprite::Exists(sketch)) picture.sprite = Asset<Sprite>(sketch);
    });
}

// The twin that `sketch: true` gives a template carries this. Its shots stay in ink: they must still warn by their
// colour.
class InPencil : public Component {
public:
    void Created() override { DrawInPencil(Object()); }
};
COMPONENT(InPencil)
