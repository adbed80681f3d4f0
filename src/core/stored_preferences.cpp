/*
 * Copies the sound, display and quality settings from the options and the music manager into the
 * preferences, one key at a time, then asks once for a save of them all.
 */
#include "core/build_version.h"
#include "core/game_master.h"
#include "core/game_options.h"
#include "core/profile_keys.h"
#include "engine/data/preferences.h"
#include "engine/render/renderer.h"
#include "presentation/sound/music_manager.h"

// For whoever looks at this machine's settings without the save file; the game itself doesn't read them back.
void GameData::StoreToPlayerPrefs() {
    // An expo build leaves before anything is written, so the preferences keep what they had.
    if (BuildVersion()->isExpoBuild) return;
    const GameOptions& options = *GameOptions::FindInstance();
    Preferences::SetInt("IDP", isDeveloperPlaying);
    Preferences::SetFloat("SoundVolume", options.userSoundModifier);
    Preferences::SetFloat("MusicVolume", GameMaster::gm->musicManager->userMusicVolume);
    Preferences::SetInt("ResolutionWidth", options.resolutionWidth);
    Preferences::SetInt("ResolutionHeight", options.resolutionHeight);
    Preferences::SetInt("FullScreenState", options.fullScreenState);
    // The keys set the count here: graphicQualities needs an entry for each of them, since at()
    // throws when one is missing.
    for (size_t i = 0; i < std::size(kQualityKeys); ++i)
        Preferences::SetInt(kQualityKeys[i], options.graphicQualities.at(i));
    Preferences::SetInt("UIScaling", options.uiScalingModifier);
    // Here the list sets the count, and its index ends the key: AutoAdjustmentStatus0,
    // AutoAdjustmentStatus1 and so on.
    for (size_t i = 0; i < options.autoAdjustmentStatuses.size(); ++i)
        Preferences::SetInt("AutoAdjustmentStatus" + std::to_string(i), options.autoAdjustmentStatuses[i]);
    Preferences::SetInt("VSync", Renderer::HasVsync());
    Preferences::SaveInBackground();
}
