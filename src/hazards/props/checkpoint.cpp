/*
 * Makes the checkpoint that a hero entered last the current one, even an earlier one.
 */
#include "hazards/props/checkpoint.h"

#include "core/game_master.h"
#include "hazards/hero_trigger.h"

void Checkpoint::TriggerEntered(const Ref<Collider>& other) {
    if (IsHeroTrigger(*other)) GameMaster::gm->actualCheckpoint = Object();
}
COMPONENT(Checkpoint)
