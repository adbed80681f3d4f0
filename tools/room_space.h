#pragma once
#include "objects.h"
#include "room_plan.h"

using FindTemplate = std::function<const Object&(const std::string& name, const Place& place)>;

// Refuses a room in which somebody or something has no place: an enemy whose head would be in the rock, one who would
// stand in a hero as he comes up or in a person, a person in the air, and a lamp that hangs from nothing. `placed` has
// the object of each thing of the plan.
void CheckSpace(const RoomPlan& plan, const std::vector<Object*>& placed, const Classes& classes,
                const FindTemplate& find);
