#pragma once
#include "common/types/damage_source.h"

// The kind that takes the place of an enemy that a room was drawn with, by chance; often the same one.
DamageSource RollReplacement(DamageSource kind, int worldIndex, int page, bool isInDoor);
