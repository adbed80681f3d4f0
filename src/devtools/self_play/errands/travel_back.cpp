#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "devtools/self_play/errand.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

namespace {
// Opens the map in a dead end and travels by the passage that is offered first, as long as it has charges.
class TravelBack : public Errand {
    void EnterRoom() override { step_ = Step::Arrived; }

    bool Play(Bot& bot) override {
        const Ref<World> world = World::FindInstance();
        if (!world || !world->worldMap) return false;
        const WorldMap& map = *world->worldMap;
        if (!map.IsShown()) {
            if (step_ != Step::Arrived || !bot.hero || !map.canShowMap || !IsWorthIt(*world)) return false;
            bot.controls.Tap("ShowMap");
            return true;
        }
        // Whatever comes of it, this is tried only once in each room, and never ends on the map.
        step_ = Step::Tried;
        const bool canGo = WorldMap::IsSteeredByPad(SessionData::FindInstance()->player) && IsWorthIt(*world);
        if (!map.fastTravel)
            bot.controls.Tap(canGo ? "MenuAdditionalAction" : "Cancel");
        else
            bot.controls.Tap(canGo && !map.fastTravelButtons.empty() ? "Submit" : "Cancel");
        return true;
    }

    static bool IsWorthIt(const World& world) {
        const Level& room = *world.currentLevel;
        return TorvexMultiplayer::IsHost() && SessionData::FindInstance()->player->teleportUsagesCounter > 0 &&
               !room.isExitLevel && !room.hasPackage && room.enemiesOnLevel.empty() && world.worldGenerator &&
               world.worldGenerator->IsPlayerInADeadEnd() && WorldMap::CanFastTravel();
    }

    enum class Step { Arrived, Tried } step_ = Step::Tried;
};
ERRAND(TravelBack, Urgency::Screen)
}
