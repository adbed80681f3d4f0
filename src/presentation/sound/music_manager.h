#pragma once
#include "engine/objects/component.h"

// Chooses the music: the menu's, the world's or a boss fight's.
// TODO: playing music; only the fields that others set exist.
class MusicManager : public Component {
public:
    CLASS_ENUM(MenuStatus, None, Active)
    CLASS_ENUM(BossFightStatus, None, Stage1, Stage2, Stage3)

    bool isMrScrivo = false; // set while the final boss speaks
    BossFightStatus bossFightStatus = BossFightStatus::None;
    MenuStatus menuStatus = MenuStatus::Active;
    float globalMusicVolume = 1; // 0 while the game is in the background
    float userMusicVolume = 0.7f;
    bool delaySoundtrackChange = false; // the next world's music waits
    FIELDS(isMrScrivo, bossFightStatus, menuStatus, globalMusicVolume, userMusicVolume, delaySoundtrackChange)

    void Reset() { bossFightStatus = BossFightStatus::None; }
};
