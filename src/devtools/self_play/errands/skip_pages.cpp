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
        const bool isThere = page <= world.worldSubIndex || (isHost && world.worldLoadedFromSave) || isOnlyPage;
        if (isThere) bot.options.page = 0;
        if (isThere || !isHost) return false;
        if (bot.options.isOnline) {
            const bool isReady = world.isDoneLoading && world.levelTimer >= kLooksRound;
            if (isReady) GoThroughExit(world);
        } else {
            world.worldSubIndex = page - 1;
            DeveloperTools::DeveloperGoToNextWorld();
        }
        return true;
    }

    static void GoThroughExit(const World& world) {
        const World::Room exit = Shortcuts::ExitRoom();
        if (world.currentLevel == exit)
            Shortcuts::LeavePage();
        else
            Shortcuts::TravelTo(exit);
    }
};
ERRAND(SkipPages, Urgency::Danger)
}
