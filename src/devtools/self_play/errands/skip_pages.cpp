#include "common/current.h"
#include "devtools/developer_tools.h"
#include "devtools/self_play/errand.h"
#include "world/world.h"

namespace {
// Turns over to the page that was asked for as soon as the first one is there.
class SkipPages : public Errand {
    bool Play(Bot& bot) override {
        World& world = *World::FindInstance();
        const int page = std::exchange(bot.options.page, 0) - 1;
        const bool isOnlyPage = world.worldIndex == kEpilogue;
        if (page <= world.worldSubIndex || world.worldLoadedFromSave || isOnlyPage) return false;
        world.worldSubIndex = page - 1;
        DeveloperTools::DeveloperGoToNextWorld();
        return true;
    }
};
ERRAND(SkipPages, Urgency::Danger)
}
