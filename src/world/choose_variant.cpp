/*
 * Registers the component that keeps a difficulty, -1 until one is chosen.
 */
#include "world/choose_variant.h"
COMPONENT(ChooseVariant)
