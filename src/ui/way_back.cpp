#include "common/gameplay_tools.h"
#include "engine/input/input.h"

// Leads from a room back to the title.
class WayBack : public Component {
public:
    void Update() override {
        if (Input::Player(0).WasPressed("Pause")) GameplayTools::QuitGameAndGotoMenu(false, true);
    }
};
COMPONENT(WayBack)
