#pragma once
#include "objects.h"
#include "room_plan.h"

// Refuses a room that can strand a player in any of its variants, see world/reach/reach_proof.h. `placed` has the
// object of each thing of the plan.
void CheckReach(const RoomPlan& plan, const std::vector<Object*>& placed, Library& library);
