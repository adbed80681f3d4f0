#pragma once
#include "engine/objects/component.h"

// The page that is turned between two pages of a comic book.
class NextPageCutscene : public Component {
public:
    bool skipPrevPage = false; // there is nothing to tell of the page before
};
