#pragma once
#include "engine/objects/component.h"

// Starts the run in a comic book.
// TODO: the screen and starting the run.
class PlayGamePanel : public Component {
public:
    int comicNumber = 0;
};
