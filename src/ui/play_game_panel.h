#pragma once
#include "engine/objects/component.h"

// Starts the run in a comic book.
class PlayGamePanel : public Component {
public:
    int comicNumber = 0;
};
