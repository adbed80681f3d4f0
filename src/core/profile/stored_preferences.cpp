#include "core/game_master.h"
#include "core/profile/profile_keys.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "core/start/build_version.h"
#include "engine/data/preferences.h"
#include "presentation/sound/music_manager.h"

// The game reads back those of the screen, and how loud the logo is. The rest is for whoever looks at the settings
// without the save file.
void GameData::StoreToPlayerPrefs() {
    if (BuildVersion()->isExpoBuild) return;
    const GameOptions& options = *GameOptions::FindInstance();
    Preferences::SetInt("IDP", isDeveloperPlaying);
    Preferences::SetFloat("SoundVolume", options.userSoundModifier);
    Preferences::SetFloat("MusicVolume", GameMaster::gm->musicManager->userMusicVolume);
    Preferences::SetInt("ResolutionWidth", options.resolutionWidth);
    Preferences::SetInt("ResolutionHeight", options.resolutionHeight);
    Preferences::SetInt("FullScreenState", options.fullScreenState);
    for (size_t i = 0; i < std::size(kQualityKeys); ++i)
        Preferences::SetInt(kQualityKeys[i], options.graphicQualities.at(i));
    Preferences::SetInt("UIScaling", options.uiScalingModifier);
    for (size_t i = 0; i < options.autoAdjustmentStatuses.size(); ++i)
        Preferences::SetInt("AutoAdjustmentStatus" + std::to_string(i), options.autoAdjustmentStatuses[i]);
    Preferences::SetInt("VSync", ScreenSettings::wantsVsync);
    Preferences::SaveInBackground();
}
