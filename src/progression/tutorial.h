#pragma once
#include "engine/objects/component.h"

// A zone of the tutorial's rooms that teaches one thing.
// TODO: the lessons.
class Tutorial : public Component {
public:
    void CheckMovePlayerHere() {} // a zone may ask for the heroes to begin at it
    static void SkipTutorial(bool) {}
};
