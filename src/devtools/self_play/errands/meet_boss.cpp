#include "combat/damage/traits.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "devtools/self_play/errand.h"
#include "devtools/self_play/shortcuts.h"
#include "world/generator/boss_lists.h"
#include "world/world.h"

namespace {
// Takes two players to the boss that was asked for. They begin a book as usual, turn over to the page that has him, and
// travel to his room by map. Both devices prepare the page that they turn, and the host leads.
// The last boss is behind the doors of the epilogue's first room, which stand open for a new profile. PassLastDoors
// goes through them.
class MeetBoss : public Errand {
    // Seconds in each room, as the other player may not be ready, and in the last one, as he may be slow to take notes.
    static constexpr float kLooksRound = 1, kLooksBack = 10;

    bool Play(Bot& bot) override {
        const DamageSource boss = bot.options.boss;
        if (boss == DamageSource::NotSet) return false;
        if (!isPrepared_) Prepare(boss);
        isPrepared_ = true;
        if (TorvexMultiplayer::IsClient()) return false;
        const World& world = *World::FindInstance();
        const bool isReady = world.isDoneLoading && world.levelTimer > kLooksRound;
        if (hasMet_) {
            const bool hasLeft = isReady && bossRoom_.lock() != world.currentLevel;
            bot.isDone = hasLeft && world.levelTimer > kLooksBack;
            return hasLeft;
        }
        if (!isReady) return true;
        const bool isLastBoss = HasTrait(boss, Trait::FinalBoss);
        if (isLastBoss)
            bossRoom_ = world.mrScrivoLevel;
        else
            TravelTo(boss);
        hasMet_ = world.currentLevel == bossRoom_.lock();
        return !isLastBoss;
    }

    // Goes to the end of a page that hasn't got him, and turns it.
    void TravelTo(DamageSource boss) {
        for (const World::Room& one : World::FindInstance()->RoomsOfGrid())
            if (one->chosenBoss == boss) bossRoom_ = one;
        const World::Room here = World::FindInstance()->currentLevel, room = bossRoom_.lock();
        const World::Room goal = room ? room : Shortcuts::ExitRoom();
        if (here != goal)
            Shortcuts::TravelTo(goal);
        else if (!room)
            Shortcuts::LeavePage();
    }

    static void Prepare(DamageSource boss) {
        World& world = *World::FindInstance();
        SessionData& run = *SessionData::FindInstance();
        for (const Ref<PlatformerCharacter2D>& hero : run.activePlayers) Shortcuts::Give(hero, "AssaultRifle");
        if (world.worldIndex == kEpilogue) return; // its only page has them all
        const bool isMini = DamageInfo::IsMiniBossSource(boss);
        world.worldSubIndex = kMainBossPage - 1 - isMini;
        world.cheatedChosenBoss = isMini ? DamageSource::NotSet : boss;
        run.generatedBosses = MiniBossesOfBook(world.worldIndex); // what a run has had doesn't come again
        std::erase(run.generatedBosses, boss);
    }

    bool isPrepared_ = false, hasMet_ = false;
    std::weak_ptr<Level> bossRoom_;
};
ERRAND(MeetBoss, Urgency::Danger)
}
