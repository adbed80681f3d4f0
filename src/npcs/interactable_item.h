#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;

struct TemplateListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// Whatever a hero can walk up to and use: packages, chests, shops, rewards, portals.
class InteractableItem : public Component {
public:
    std::vector<TemplateListWrapper> storedItemsByType; // the catalogue of all items, as the package's template has it
    Ref<PlatformerCharacter2D> player;                  // who uses it
    int packageValue = 0;                               // the ink that it gives in place of an item
    FIELDS(storedItemsByType, packageValue)
};
