// The places of services that this build doesn't have: stores, consoles, streaming sites and lit keyboards. A build
// for one of them fills in its class.
#include "engine/objects/component.h"
#include "engine/scenes/scene.h"

#define EMPTY_SHELL(Name)                                                                                              \
    class Name : public Component {};                                                                                  \
    COMPONENT(Name)

// A PC store: friends, statistics and achievements, cloud storage, leaderboards.
EMPTY_SHELL(GalaxyManager)
EMPTY_SHELL(GogGalaxyManager)
EMPTY_SHELL(FriendsGalaxy)
EMPTY_SHELL(StatsAndAchievementsGalaxy)
EMPTY_SHELL(StorageGalaxy)
EMPTY_SHELL(LeaderboardsGalaxy)

// Consoles and phones.
EMPTY_SHELL(NintendoManager)
EMPTY_SHELL(IOSGameCenter)
EMPTY_SHELL(PS4Commerce)
EMPTY_SHELL(PS4Matching)
EMPTY_SHELL(PS4Modules)
EMPTY_SHELL(PS4Ranking)
EMPTY_SHELL(PS4RichPresence)
EMPTY_SHELL(PS4SaveGame)
EMPTY_SHELL(PS4Trophies)
EMPTY_SHELL(SetXboxVersion)
EMPTY_SHELL(XboxOneModules)
EMPTY_SHELL(XboxOneStorage)
EMPTY_SHELL(XboxOneUserManager)
EMPTY_SHELL(DisableInputPrefsXboxOne)

#undef EMPTY_SHELL

class SteamManager : public Component {
public:
    static constexpr bool Initialized = false;
};
COMPONENT(SteamManager)

class PS4BuildSettings : public Component {
public:
    CLASS_ENUM(PS4Region, EU, US, JP)
    static constexpr int kDefaultAgeRestriction[] = {16, 13, 15}, kParentalLevel[] = {7, 5, 7}; // by region
    PS4Region ps4Region = PS4Region::US;
    FIELDS(ps4Region)

    void Created() override { KeepAcrossScenes(Object()); }
};
COMPONENT(PS4BuildSettings)

class CallbackReceptorPS4 : public Component {
public:
    static inline Ref<PS4BuildSettings> buildSettings;
    Ref<SceneObject> buildSettingsPrefab;
    FIELDS(buildSettingsPrefab)
};
COMPONENT(CallbackReceptorPS4)

class ChromaManager : public Component {
public:
    float timeSinceLastAnimation = 0; // seconds
};
COMPONENT(ChromaManager)

class SteelseriesManager : public Component {
public:
    float timeSinceLastAnimation = 0; // seconds
};
COMPONENT(SteelseriesManager)

class MouseSensitivity : public Component {
public:
    Vec2 previousPosition, leftoverMovement;
};
COMPONENT(MouseSensitivity)

// Nothing in this build enters an instance of these two, so Get returns none.
class StreamEventManager : public Component {
public:
    CLASS_ENUM(CurrentStreamMode, None, Twitch, Mixer)
    static inline Ref<StreamEventManager> instance;
    CurrentStreamMode currentStreamMode = CurrentStreamMode::None;

    static Ref<StreamEventManager> Get() { return instance; }
};
COMPONENT(StreamEventManager)

class TwitchManager : public Component {
public:
    static inline Ref<TwitchManager> instance;
    bool isActive = false;

    static Ref<TwitchManager> Get() { return instance; }
};
COMPONENT(TwitchManager)

// Shows the first of its three children: the icon that belongs to no particular streaming site.
class StreamIcon : public Component {
public:
    void Enabled() override {
        const std::vector<Ref<SceneObject>> icons = Object().Children();
        for (size_t i = 0; i < 3; ++i) icons.at(i)->SetActive(i == 0);
    }
};
COMPONENT(StreamIcon)
