#include "progression/story_tablet.h"

COMPONENT(StoryTablet)
