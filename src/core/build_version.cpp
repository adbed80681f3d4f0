#include "core/build_version.h"

#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/ui/text.h"

bool BuildVersion::GetIsNotPublicBuild() const {
    return isDevBuild && !isTrailerBuild && !isTrailerWithUIBuild;
}

void BuildVersion::Created() {
    GameMaster::useAudioMiddleware = useAudioMiddleware;
    DeveloperTools::disableNonEventSounds = disableNonMiddlewareSounds;
    if (FirstTime(buildName)) Log("Build ", buildName); // every room has one of these
    staticTag = tag;
}
COMPONENT(BuildVersion, Order{order::kManager})

// Writes the version into labels that are laid out with "1.0.1" in its place.
class BuildVersionText : public Component {
public:
    void LateUpdate() override {
        constexpr std::string_view kPlaceholder = "1.0.1";
        const std::string& version = FindFirst<BuildVersion>(Inactive::Include)->actualPCBuildVersion;
        for (const Ref<Label>& label : GetComponents<Label>()) {
            if (label->text.find(version) != std::string::npos) continue; // the version may hold the placeholder
            for (size_t at = 0; (at = label->text.find(kPlaceholder, at)) != std::string::npos; at += version.size())
                label->text.replace(at, kPlaceholder.size(), version);
        }
    }
};
COMPONENT(BuildVersionText)

// Only stays when scenes change.
class GameParameters : public Component {
public:
    void Created() override { KeepAcrossScenes(Object()); }
};
COMPONENT(GameParameters)
