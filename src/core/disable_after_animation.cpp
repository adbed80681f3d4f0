#include "core/disable_after_animation.h"

COMPONENT(DisableAfterAnimation)
