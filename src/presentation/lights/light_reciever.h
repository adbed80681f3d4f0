#pragma once
#include "engine/objects/component.h"

// Marks a picture on a hero that lights up with each shot, in the colour of the gun.
class LightReciever : public Component {};
