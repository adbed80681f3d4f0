#include "ui/gameplay_tools.h"

// Tells that an item has brought a hero back. The game stands still until the animation calls Close.
class ItemUseCutscene : public Component {
public:
    OPERATIONS(Close)

    void Close() {
        Object().SetActive(false);
        GameplayTools::InGameUI(true);
    }
};
COMPONENT(ItemUseCutscene)
