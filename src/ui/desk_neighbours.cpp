#include "ui/desk_neighbours.h"

#include "engine/animation/animator.h"

COMPONENT(HandbookPanel)
COMPONENT(ChangeDifficultyPanel)
COMPONENT(ChangeDifficultyOnStartPanel)
COMPONENT(UIKilledBossesComicUnlocked)
