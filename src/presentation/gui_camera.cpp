/*
 * Registers the component, whose one method of its own has an empty body.
 */
#include "presentation/gui_camera.h"
COMPONENT(GuiCamera)
