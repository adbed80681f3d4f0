/*
 * Registers the component that keeps the touch buttons and their positions.
 */
#include "presentation/android_input.h"
COMPONENT(AndroidInput)
