#include "enemies/follow_path.h"

COMPONENT(FollowPath)
