#include "ui/customize_hero_ui.h"

COMPONENT(CustomizeHeroUI)
COMPONENT(YourOwnHeadBtn)
