#pragma once
#include "engine/objects/component.h"

class LevelSettings;
class PlatformerCharacter2D;

struct TemplateListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// Base of everything that a hero can walk up to and use: packages, chests, shops, rewards, portals.
// TODO: being used, rolling items and opening a window; only the fields that others read exist.
class InteractableItem : public Component {
public:
    std::vector<TemplateListWrapper> storedItemsByType; // the catalogue of all items, set on the package's template
    Ref<PlatformerCharacter2D> player;                  // the hero who is using it
    Ref<LevelSettings> levelSettings;                   // of its room
    int packageValue = 0;                               // the ink that it gives in place of an item
    FIELDS(storedItemsByType, packageValue)
};
