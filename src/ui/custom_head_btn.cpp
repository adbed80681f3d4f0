/*
 * Contains just the COMPONENT line for the button of one head.
 */
#include "ui/custom_head_btn.h"

COMPONENT(CustomHeadBtn)
