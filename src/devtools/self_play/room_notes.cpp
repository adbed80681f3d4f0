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

bool IsBookEnding() {
    return (Hud() && Hud()->endWorldCutscene->IsActiveSelf()) || UIRoot::Get()->outroCutscene->IsActive();
}
}

// Called in each frame. Notes when the heroes leave a room, or the page with it.
void RoomNotes::Look() {
    const Ref<World> world = World::FindInstance();
    if (!world) return;
    const bool wasPagePlayed = wasPagePlayed_;
    wasPagePlayed_ = world->isDoneLoading && !IsBookEnding();
    const bool leavesPage = wasPagePlayed && !wasPagePlayed_;
    const bool leavesRoom = world->currentLevel != room_.lock();
    isLost_ |= SessionData::FindInstance()->IsNobodyLeft();
    NoteRoomsBehind(leavesPage);
    if (!leavesRoom && !leavesPage) return;
    // A room stands until the next page is there, and is left only once. After a defeat the host alone begins anew.
    if (!isPageTurning_ && !isLost_) NoteLeaving(leavesRoom);
    isLost_ = false;
    isPageTurning_ = !leavesRoom;
    room_ = world->currentLevel;
}

// What the host hears a moment later of what a client did there must be in the notes, too.
void RoomNotes::NoteRoomsBehind(bool leavesPage) {
    while (!behind_.empty() && (leavesPage || Time::Now() > behind_.front().second + kLastKill)) {
        const Level& room = *behind_.front().first;
        if (room.loadedScene) Note("Behind", room, DescribeRoomLeft(room));
        behind_.pop_front();
    }
}

void RoomNotes::NoteLeaving(bool leavesRoom) {
    const std::shared_ptr<Level> room = room_.lock();
    if (!room || !room->wasSetup || !TorvexMultiplayer::Get()->isOnlineMultiplayer) return;
    Note("Left", *room, DescribeTeam());
    at_ = Time::Now();
    if (leavesRoom) behind_.emplace_back(room, at_);
}
