#pragma once
#include "engine/objects/component.h"

// A way into the secret room of a page, and back.
class SecretEntrance : public Component {
public:
    Routine FadeOutAndToggleSecret();
};
