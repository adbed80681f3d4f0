#include "core/build_version.h"

#include "core/game_master.h"
#include "engine/log.h"

bool BuildVersion::GetIsNotPublicBuild() const {
    return isDevBuild && !isTrailerBuild && !isTrailerWithUIBuild;
}

void BuildVersion::Created() {
    GameMaster::useAudioMiddleware = useAudioMiddleware;
    Log("Build ", buildName);
    staticTag = tag;
}
COMPONENT(BuildVersion, Order{order::kManager})
