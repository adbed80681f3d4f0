#pragma once
#include "engine/data/fields.h"

// The hero's super powers. Granades and NumElements share a value, because grenades are a power that cannot be chosen.
ENUM(Powers, None, IceBlast, OverCharge, BulletTime, AutoTurret, AutoDrone, HealingTime, Granades, NumElements = 7)
