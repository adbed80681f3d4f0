#pragma once
#include "engine/objects/component.h"

// The page-turning cutscene between two pages of a comic book.
// TODO: the cutscene and its statistics.
class NextPageCutscene : public Component {
public:
    bool skipPrevPage = false; // skips the summary of the previous page

    // Choose the picture of the finished page.
    void SetTutorialTexture() {}
    void SetMapRenderTexture() {}
};
