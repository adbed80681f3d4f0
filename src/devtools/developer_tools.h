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
    static inline bool unlockContent = false;           // blueprints and the doors of the last bosses
    static inline bool automateLoading = false;         // the game plays on by itself
    static inline bool hidePlatformDependantUI = false; // everything that shows a button
    static inline bool lowInk = false, disableUI = false, showPlayedSounds = false;
    static inline bool disableNonEventSounds = false; // unfinished sounds are heard
    static inline int displayedFPS = 0;
    static inline std::string debugText, persistentDebugText;
    static inline std::map<Key, std::string> registeredKeys;

    // Nothing is ever sent anywhere.
    static void AnalyticsCustomEvent(AnalyticsEventType eventType, const std::vector<std::string>& customValues = {});
    static void EnableSketchSetting(bool withEnemies, bool forceActive); // the room in pencil, or in ink again
    static void registerKey(Key keyCode, const std::string& name);       // the first name stays
    static void TogglePlatformDependantUI() { hidePlatformDependantUI = !hidePlatformDependantUI; }

    // Stored runs are texts made of smaller ones.
    // "17" of "ID17/ID", in any case of the tag; a missing one is logged and gives "".
    static std::string ExtractValueFromTags(std::string_view origin, std::string_view tag);
    static std::vector<std::string> JsonGetListValues(std::string_view listJson); // "a;;b; ;" has two
    // "30" for "hp" in "hpMax:30;": the last item that begins with the key counts.
    static std::string GetValueString(std::string_view json, std::string_view key);

    void Created() override;
    void Destroyed() override;
};
