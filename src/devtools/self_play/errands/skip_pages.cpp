#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "devtools/developer_tools.h"
#include "devtools/self_play/errand.h"
#include "devtools/self_play/shortcuts.h"
#include "world/world.h"

namespace {
// Turns over to the page that was asked for as soon as the first one is there. Two devices turn each page by
// themselves, so a host takes his friend along through the exits.
class SkipPages : public Errand {
    static constexpr float kLooksRound = 1; // seconds in each room, as the friend may not be ready

    bool Play(Bot& bot) override {
        World& world = *World::FindInstance();
        const int page = bot.options.page - 1;
        const bool isHost = TorvexMultiplayer::IsHost(), isOnlyPage = world.worldIndex == kEpilogue;
        if (page <= world.worldSubIndex || (isHost && world.worldLoadedFromSave) || isOnlyPage)
            return bot.options.page = 0, false;
        if (!isHost) return false;
        if (bot.options.isOnline) {
            if (!world.isDoneLoading || world.levelTimer < kLooksRound) return true;
            world.currentLevel == Shortcuts::ExitRoom() ? Shortcuts::LeavePage()
                                                        : Shortcuts::TravelTo(Shortcuts::ExitRoom());
            return true;
        }
        world.worldSubIndex = page - 1;
        DeveloperTools::DeveloperGoToNextWorld();
        return true;
    }
};
ERRAND(SkipPages, Urgency::Danger)
}
