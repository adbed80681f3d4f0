#pragma once
#include "engine/objects/component.h"

class CustomizeHeroUI;

// The page on which the player makes and chooses what heroes look like.
class WorkshopPanel : public Component {
public:
    Ref<CustomizeHeroUI> customizeUI; // none until somebody needs it
};
