#pragma once
#include "engine/objects/component.h"

// Which build of the game this is. One of them stands in every scene that the game can start from.
class BuildVersion : public Component {
public:
    std::string actualPCBuildVersion = "1.7.0"; // two players can only meet with the same one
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
    FIELDS(actualPCBuildVersion, buildName, tag, isVelmoroBuild, isExpoBuild, isTrailerBuild, isTrailerWithUIBuild,
           isPreviewBuild, isStandaloneBuild, isDevBuild, useAudioMiddleware, disableNonMiddlewareSounds,
           isAudioWIPBuild, earlyAccessBuildCounter, scenesInBuild, editorDisableAssetBundles)

    bool GetIsNotPublicBuild() const;

    void Created() override;
};
