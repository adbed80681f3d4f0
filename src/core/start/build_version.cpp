#include "core/start/build_version.h"

#include "common/texts.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/ui/text.h"

bool BuildVersion::GetIsNotPublicBuild() const {
    return (isDevBuild || runsInEditor) && !IsForTrailers();
}

// Called in every scene from which the game can start, since each has such an object. Others have none, so what is
// asked for there is noted where it outlives this scene.
void BuildVersion::Created() {
    if (runsInEditor)
        isDevBuild = true;
    else if (FirstTime(buildName))
        Log("Build ", buildName);
    staticTag = tag;
    GameMaster::useAudioMiddleware = useAudioMiddleware;                // whether sound events are heard
    DeveloperTools::disableNonEventSounds = disableNonMiddlewareSounds; // whether unfinished ones are, too
}
COMPONENT(BuildVersion, Order{order::kManager})

// Writes the version into labels that are laid out with "1.0.1" in its place.
class BuildVersionText : public Component {
public:
    void LateUpdate() override {
        constexpr std::string_view kPlaceholder = "1.0.1";
        if (!build_) build_ = FindFirst<BuildVersion>(Inactive::Include);
        const std::string& version = build_->actualPCBuildVersion;
        for (const Ref<Label>& label : GetComponents<Label>()) {
            if (label->text.find(version) != std::string::npos) continue; // the version may hold the placeholder
            CommonTools::ReplaceAll(label->text, kPlaceholder, version);
        }
    }

private:
    Ref<BuildVersion> build_;
};
COMPONENT(BuildVersionText)

// Does nothing but keep its object across scenes.
class GameParameters : public Component {
public:
    void Created() override { KeepAcrossScenes(Object()); }
};
COMPONENT(GameParameters)
