#pragma once
#include "engine/objects/component.h"

class Image;
class Label;

// Shows to which of two heroes a window belongs.
class UICoopPlayerFrame : public Component {
public:
    Ref<Image> vignette;
    Ref<SceneObject> player1Frame, player2Frame;
    Ref<Label> player1Name, player2Name;
    FIELDS(vignette, player1Frame, player2Frame, player1Name, player2Name)

    void ChoosePlayer(int playerIndex);
};
