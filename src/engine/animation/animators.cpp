#include "engine/animation/animators.h"

void Animators::Advance() {}
