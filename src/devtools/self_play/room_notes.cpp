#include "devtools/self_play/room_notes.h"

#include "common/current.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "devtools/describe_run.h"
#include "engine/log.h"
#include "engine/time.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

namespace {
constexpr double kLastKill = 3; // seconds in which the host hears what a client did before it left a room

void Note(std::string_view moment, const Level& room, const std::string& what) {
    for (const std::string& line : CommonTools::Split(what, '\n')) Log(moment, ' ', room.description.name, ": ", line);
}
}

void RoomNotes::Look() {
    const Ref<World> world = World::FindInstance();
    if (!world) return;
    const std::shared_ptr<Level> room = world->currentLevel, left = room_.lock();
    const bool isEnding =
        (Hud() && Hud()->endWorldCutscene->IsActiveSelf()) || UIRoot::Get()->outroCutscene->IsActive();
    const bool isPagePlayed = world->isDoneLoading && !isEnding;
    const bool leavesPage = std::exchange(wasPagePlayed_, isPagePlayed) && !isPagePlayed;
    const bool leavesRoom = room != left;
    isLost_ |= SessionData::FindInstance()->IsNobodyLeft();
    while (!behind_.empty() && (leavesPage || Time::Now() > behind_.front().second + kLastKill)) {
        const Level& empty = *behind_.front().first;
        if (empty.loadedScene) Note("Behind", empty, DescribeRoomLeft(empty));
        behind_.pop_front();
    }
    if (!leavesRoom && !leavesPage) return;
    const bool wasLost = std::exchange(isLost_, false); // and the host alone begins anew
    if (left && left->wasSetup && !isPageTurning_ && !wasLost && TorvexMultiplayer::Get()->isOnlineMultiplayer) {
        Note("Left", *left, DescribeTeam());
        at_ = Time::Now();
        if (leavesRoom) behind_.emplace_back(left, at_);
    }
    isPageTurning_ = !leavesRoom; // the room stands until the next page is there
    room_ = room;
}
