#pragma once
#include "engine/data/fields.h"

// The hero's super powers. Grenades count as one, and as the number of those that can be chosen.
ENUM(Powers, None, IceBlast, OverCharge, BulletTime, AutoTurret, AutoDrone, HealingTime, Granades, NumElements = 7)
