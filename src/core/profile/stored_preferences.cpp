#include "core/game_master.h"
#include "core/profile/profile_keys.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "engine/data/preferences.h"
#include "presentation/sound/music_manager.h"

namespace {
// The next start of the game needs these before the profile is loaded.
void StoreForNextStart(const GameOptions& options) {
    Preferences::SetInt("ResolutionWidth", options.resolutionWidth);
    Preferences::SetInt("ResolutionHeight", options.resolutionHeight);
    Preferences::SetInt("FullScreenState", options.fullScreenState);
    Preferences::SetInt("VSync", ScreenSettings::wantsVsync);
    Preferences::SetFloat("SoundVolume", options.userSoundModifier); // of the logo
}

// Copies of what the save file has. The game itself reads it there.
void StoreCopiesOfSettings(const GameData& data, const GameOptions& options) {
    Preferences::SetInt("IDP", data.isDeveloperPlaying); // "is developer playing"
    Preferences::SetFloat("MusicVolume", GameMaster::gm->musicManager->userMusicVolume);
    Preferences::SetInt("UIScaling", options.uiScalingModifier);
    for (size_t i = 0; i < std::size(kQualityKeys); ++i)
        Preferences::SetInt(kQualityKeys[i], options.graphicQualities.at(i));
    for (size_t i = 0; i < options.autoAdjustmentStatuses.size(); ++i)
        Preferences::SetInt("AutoAdjustmentStatus" + std::to_string(i), options.autoAdjustmentStatuses[i]);
}
}

// Stores settings in the preferences of this device, beside the save file.
void GameData::StoreToPlayerPrefs() {
    const GameOptions& options = *GameOptions::FindInstance();
    StoreForNextStart(options);
    StoreCopiesOfSettings(*this, options);
    Preferences::SaveInBackground();
}
