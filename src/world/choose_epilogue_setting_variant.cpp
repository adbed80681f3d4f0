/*
 * Registers the chooser, whose fields hold a setting forced on it.
 */
#include "world/choose_epilogue_setting_variant.h"
COMPONENT(ChooseEpilogueSettingVariant)
