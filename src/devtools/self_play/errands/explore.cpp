#include "common/current.h"
#include "devtools/self_play/errand.h"
#include "world/level_entrance.h"
#include "world/world.h"

#include <deque>
#include <set>

namespace {
// Goes to the nearest room of the page that it hasn't seen, and when there is none, to the exit. The epilogue has
// none: its last doors are in its first room.
class Explore : public Errand {
    void EnterRoom() override {
        const World& world = *World::FindInstance();
        const bool isOnOtherPage = firstRoom_.lock() != world.initialLvl;
        if (isOnOtherPage) seen_.clear();
        firstRoom_ = world.initialLvl;
        seen_.insert(world.currentLevel.get());
        entrance_ = nullptr;
    }

    bool Play(Bot& bot) override {
        const World& world = *World::FindInstance();
        if (bot.options.staysInRoom || world.currentLevel->hasBlockedEnterances || bot.IsLed()) return false;
        if (!entrance_) entrance_ = FindWay(world, [&](const Level* room) { return room && !seen_.contains(room); });
        if (!entrance_) entrance_ = FindWay(world, [](const Level* room) { return !room; });
        if (!entrance_ && world.worldIndex == kEpilogue && world.currentLevel != world.initialLvl)
            entrance_ = FindWay(world, [&](const Level* room) { return room == world.initialLvl.get(); });
        return entrance_ && bot.pilot.Leave(entrance_) != Pilot::Trip::NoWay;
    }

    // Returns the opening of the hero's room through which the fewest rooms lead to a goal. Beyond the exit there is no
    // room.
    static Ref<LevelEntrance> FindWay(const World& world, const std::function<bool(const Level*)>& isGoal) {
        struct Step {
            const Level* room;
            Ref<LevelEntrance> first;
        };
        std::deque<Step> open{{world.currentLevel.get(), nullptr}};
        std::set<const Level*> known{open.front().room};
        for (; !open.empty(); open.pop_front()) {
            const auto [room, first] = open.front();
            for (size_t i = 0; i < room->areEntrancesDisabled.size(); ++i) {
                if (room->areEntrancesDisabled[i]) continue;
                const Level* next = world.GetLevelFromGridPosition(room->GetEntranceTargetGridPosition(int(i))).get();
                const Ref<LevelEntrance> through = first ? first : EntranceAt(room->description.entrancesPositions[i]);
                if (!through || !through->IsEnabled()) continue; // a lesson's gate is shut behind the hero
                if (isGoal(next)) return through;
                if (next && known.insert(next).second) open.push_back({next, through});
            }
        }
        return {};
    }

    static Ref<LevelEntrance> EntranceAt(Vec2 position) {
        for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active()))
            if (Vec2(entrance->Position()) == position) return entrance;
        return {};
    }

    std::weak_ptr<Level> firstRoom_; // of the page
    std::set<const Level*> seen_;
    Ref<LevelEntrance> entrance_;
};
ERRAND(Explore, Urgency::Travel)
}
