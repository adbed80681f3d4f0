#pragma once
#include "engine/input/keys.h"
#include "engine/objects/component.h"

// Switches for developers, read all over the game. All are off until a developer's panel turns them on, and they
// outlive scenes.
class DeveloperTools : public Component {
public:
    CLASS_ENUM(AnalyticsEventType, playerquit, gameover, pagecompleted, comiccompleted, gamecompleted, discordvisited,
               twittervisited, changenotesvisited, facebookvisited, tutorialfinished, itempickup, itemabsord,
               npcgoldspend)

    static inline Ref<DeveloperTools> instance;
    static inline bool isPlayerImmortal = false, immortalEnemies = false;
    static inline bool unlockContent = false;           // unlocks blueprints and the doors of the last bosses
    static inline bool automateLoading = false;         // the game continues without input
    static inline bool hidePlatformDependantUI = false; // hides all button prompts
    static inline bool lowInk = false, disableUI = false, showPlayedSounds = false;
    static inline bool disableNonEventSounds = false; // unfinished sounds are heard
    static inline int displayedFPS = 0;
    static inline std::string debugText, persistentDebugText;
    static inline std::map<Key, std::string> registeredKeys;

    // Analytics events are never sent anywhere.
    static void AnalyticsCustomEvent(AnalyticsEventType eventType, const std::vector<std::string>& customValues = {});
    static void EnableSketchSetting(bool withEnemies, bool forceActive); // switches the room between pencil and ink
    static void registerKey(Key keyCode, const std::string& name);       // keeps the first name given for a key
    static void TogglePlatformDependantUI() { hidePlatformDependantUI = !hidePlatformDependantUI; }

    // These take apart the texts of a saved run. ExtractValueFromTags returns "17" for "ID17/ID", ignoring the tag's
    // case; a missing tag is logged and gives "".
    static std::string ExtractValueFromTags(std::string_view origin, std::string_view tag);
    static std::vector<std::string> JsonGetListValues(std::string_view listJson); // "a;;b; ;" gives two values
    // Returns "30" for the key "hp" in "hpMax:30;". The last item that begins with the key counts.
    static std::string GetValueString(std::string_view json, std::string_view key);

    void Created() override;
    void Destroyed() override;
};
