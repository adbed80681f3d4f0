#pragma once
#include "npcs/interactable_item.h"

// What a completed challenge pays; the hero carries it until it is opened.
class ChallengeReward : public InteractableItem {};
