/*
 * Holds no logic of its own, just the COMPONENT line for the tutorial window.
 */
#include "progression/tutorial_ui.h"

COMPONENT(TutorialUI)
