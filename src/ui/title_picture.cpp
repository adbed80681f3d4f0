#include "core/game_master.h"

// What the loading screen leaves behind when it goes: a first title, whose one button leads into the first room.
class TitlePicture : public Component {
public:
    void Play() {
        if (GameMaster::gm) GameMaster::gm->LoadInitialLevel();
    }
    OPERATIONS(Play)
};
COMPONENT(TitlePicture)
