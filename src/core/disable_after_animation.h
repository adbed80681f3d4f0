#pragma once
#include "engine/objects/component.h"

// The end of a page turn. The world switches it on when the new page is shown.
// TODO: waiting for the rooms and a key, the zoom into the page, and the end of the pause.
class DisableAfterAnimation : public Component {};
