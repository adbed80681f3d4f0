#pragma once
#include "engine/objects/component.h"

class CustomizeHeroUI;

// The page on which the player makes and chooses what heroes look like.
// TODO: the screen.
class WorkshopPanel : public Component {
public:
    Ref<CustomizeHeroUI> customizeUI; // empty until it is first needed
};
