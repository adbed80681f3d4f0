#pragma once
#include "engine/objects/component.h"

// The title page.
class MainPanel : public Component {};
