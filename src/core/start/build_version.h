#pragma once
#include "engine/objects/component.h"

// Describes this build of the game. Every scene that the game can start from has one.
class BuildVersion : public Component {
public:
    std::string actualPCBuildVersion = "1.7.0"; // must be equal on both devices to play online
    std::string buildName, tag;
    bool isVelmoroBuild = false; // a partner's edition
    bool isExpoBuild = false;
    bool isTrailerBuild = false, isTrailerWithUIBuild = false; // for recording, without and with the HUD
    bool isPreviewBuild = false, isStandaloneBuild = false;
    bool isDevBuild = false;
    bool useAudioMiddleware = true, disableNonMiddlewareSounds = false, isAudioWIPBuild = false;
    int earlyAccessBuildCounter = 0;
    std::vector<std::string> scenesInBuild;
    bool editorDisableAssetBundles = false;
    static inline std::string staticTag;
    static inline bool runsInEditor = false; // ./play --developer, which makes this a developer build
    FIELDS(actualPCBuildVersion, buildName, tag, isVelmoroBuild, isExpoBuild, isTrailerBuild, isTrailerWithUIBuild,
           isPreviewBuild, isStandaloneBuild, isDevBuild, useAudioMiddleware, disableNonMiddlewareSounds,
           isAudioWIPBuild, earlyAccessBuildCounter, scenesInBuild, editorDisableAssetBundles)

    bool GetIsNotPublicBuild() const;
    bool IsForTrailers() const { return isTrailerBuild || isTrailerWithUIBuild; }

    void Created() override;
};
