#pragma once
#include "engine/objects/component.h"

// A gun that rides on a rail.
// TODO: what it does.
class Railgun : public Component {};
