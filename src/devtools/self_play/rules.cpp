#include "devtools/self_play/rules.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/common_elements_loader.h"
#include "devtools/describe_run.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "hazards/blockade_wall.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "progression/challenge_component.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <chrono>

namespace {
constexpr double kFixedWithin = 20;       // seconds of play
constexpr double kFixedWithinOnline = 30; // seconds by the clock, as a broken line is noticed

double SecondsOf(const Bot& bot) {
    using Clock = std::chrono::steady_clock;
    return bot.options.isOnline ? std::chrono::duration<double>(Clock::now().time_since_epoch()).count() : Time::Now();
}

using Hero = Ref<PlatformerCharacter2D>;

// Returns a number that changes with whatever is shown, down to the pages of a window.
size_t StampOfScreen() {
    size_t stamp = std::hash<std::string>()(Scenes::Active().name);
    const auto add = [&](const void* thing) { stamp = stamp * 31 + size_t(thing); };
    if (const Ref<EventSystem> events = EventSystem::Current()) add(events->Selected().Get());
    if (const Ref<World> world = World::FindInstance()) add(world->currentlyLoadedLevel.get());
    if (!UIRoot::Get()) return stamp;
    for (const Ref<SceneObject>& part : UIRoot::Get()->Object().Children())
        for (const Ref<SceneObject>& window : part->Children())
            for (const Ref<SceneObject>& page : window->Children())
                if (page->IsActive()) add(page.Get());
    return stamp;
}

// Returns the combo of each hero, and the seconds that it still has. It is 0 while it may stand still, as at an opening
// where one hero waits for the other.
std::vector<std::pair<int, float>> RunningCombos() {
    std::vector<std::pair<int, float>> combos;
    for (const Hero& hero : SessionData::FindInstance()->players) {
        const Ref<ComboSystem>& combo = hero->comboSystem; // none before he first plays
        const bool runs = combo && IsInPlay(hero) && !combo->isPaused && combo->changeLevelTimer <= 0;
        combos.emplace_back(runs ? combo->actualCombo : 0, combo ? combo->actualTime : 0);
    }
    return combos;
}

// Returns an empty text unless two devices play.
std::string DescribeSharedRoom() {
    constexpr float kSilence = 2; // seconds without a word: the other device is gone
    const TorvexMultiplayer& hub = *TorvexMultiplayer::Get();
    const bool areBothPlaying = hub.isOnlineMultiplayer && CurrentRoom() && !Time::IsPaused() &&
                                hub.remotePlayerGameState == GameMaster::GameState::Gameplay &&
                                TorvexMultiplayer::GetRemotePlayer()->lastTimeReceivedMessage < kSilence;
    if (!areBothPlaying) return {};
    std::string text = CurrentRoom()->description.name;
    for (const std::string& line : CommonTools::Split(DescribeTeam(), '\n')) {
        const bool changesAllTheTime = line.find("health") != line.npos;
        if (!changesAllTheTime) text += ", " + line;
    }
    return text;
}

bool IsSomebodyToBeat() {
    if (const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active()); trap && trap->IsEnabled())
        return true;
    return std::ranges::any_of(FindAllIn<DamageableObjectEnemy>(Scenes::Active()), [](const auto& enemy) {
        return !enemy->isDead && !DamageInfo::IsPassiveObject(enemy->damageInfo.source);
    });
}
}

const Rules::Rule Rules::kRules[] = {
    {"somebody can act, or a screen answers", &Rules::SomebodyCanAct},
    {"the pause menu opens", &Rules::PauseMenuOpens},
    {"no menu is left while the heroes play", &Rules::MenuIsClosed},
    {"a cleared room opens", &Rules::ClearedRoomOpens},
    {"an opening lets the heroes through", &Rules::OpeningLetsThrough},
    {"the page turns", &Rules::PageTurns},
    {"boxes and persons can be used", &Rules::ThingsCanBeUsed},
    {"combos run out", &Rules::CombosRunOut},
    {"challenges that run can be won", &Rules::ChallengesCanBeWon},
    {"health, gold and ink are within their limits", &Rules::NumbersAreWithinLimits},
};

// Called in each frame. Returns what has been wrong for too long, or an empty text.
std::string Rules::Check(const Bot& bot) {
    if (!SessionData::FindInstance() || !World::FindInstance()) return {};
    NoteWhatBothSee();
    const double now = SecondsOf(bot), patience = bot.options.isOnline ? kFixedWithinOnline : kFixedWithin;
    heldAt_.resize(std::size(kRules), now);
    for (size_t i = 0; i < heldAt_.size(); ++i) {
        if ((this->*kRules[i].holds)(bot)) heldAt_[i] = now;
        if (now - heldAt_[i] > patience) return Join("this doesn't hold: ", kRules[i].name);
    }
    wasAtTitle_ = CommonElementsLoader::isMainMenu || (wasAtTitle_ && !bot.hero);
    return {};
}

bool Rules::SomebodyCanAct(const Bot& bot) {
    if (bot.hero) return true;
    const size_t before = screen_;
    screen_ = StampOfScreen();
    const bool hasAnswered = screen_ != before;
    const bool isPressing = bot.controls.IsTapping("Submit") || bot.controls.IsTapping("Cancel");
    const bool awaitsHost = bot.options.isOnline && CommonElementsLoader::isMainMenu;
    return hasAnswered || !isPressing || bot.isPadAway || awaitsHost || bot.IsFriendPlaying();
}

bool Rules::PauseMenuOpens(const Bot& bot) {
    return !bot.hero || !bot.controls.IsTapping("Pause");
}

bool Rules::MenuIsClosed(const Bot& bot) {
    return !bot.hero || !UIRoot::Get()->MainMenu()->Object().IsActive();
}

bool Rules::ClearedRoomOpens(const Bot& bot) {
    return !bot.hero || !FindFirstIn<BlockadeWall>(Scenes::Active()) || IsSomebodyToBeat() ||
           FindFirstIn<InteractableItem>(Scenes::Active());
}

bool Rules::OpeningLetsThrough(const Bot&) {
    const World& world = *World::FindInstance();
    const SessionData& session = *SessionData::FindInstance();
    if (session.IsNobodyLeft()) return true; // a run that is won comes to its end without them
    const bool isOpen = !CommonElementsLoader::isMainMenu && CurrentRoom() && !CurrentRoom()->hasBlockedEnterances;
    const bool isPlayed = !Time::IsPaused() && world.levelTimer >= 1;
    const bool areAllWaiting = std::ranges::all_of(session.alivePlayers, [](const Hero& hero) {
        return hero->isDead || hero->wantsToLeaveLevel || hero->wantedToLeaveLevel;
    });
    return !(isOpen && isPlayed && areAllWaiting);
}

bool Rules::PageTurns(const Bot& bot) {
    return !bot.hero || !World::FindInstance()->waitingForRewardsCollection;
}

bool Rules::ThingsCanBeUsed(const Bot& bot) {
    return !bot.hero || !bot.controls.IsTapping("Use2") ||
           std::ranges::none_of(FindAllIn<InteractableItem>(Scenes::Active()), [&](const auto& item) {
               return item->showGUI && !item->IsLocked() && std::ranges::count(item->playersInRange, bot.hero);
           });
}

bool Rules::CombosRunOut(const Bot& bot) {
    const std::vector<std::pair<int, float>> before = combos_;
    combos_ = RunningCombos();
    // They never run out beside a box or a person.
    if (!bot.hero || FindFirstIn<InteractableItem>(Scenes::Active())) return true;
    return std::ranges::none_of(
        combos_, [&](const auto& combo) { return combo.first > 0 && std::ranges::count(before, combo); });
}

// Two heroes share the record of a challenge that both have.
bool Rules::ChallengesCanBeWon(const Bot&) {
    return std::ranges::all_of(SessionData::FindInstance()->activePlayers, [](const Hero& hero) {
        return std::ranges::all_of(hero->challengeComponents, [](const Ref<ChallengeComponent>& running) {
            return !running || running->toBeRemoved || !running->chosenChallenge ||
                   running->chosenChallenge->isUnlocked || running->chosenChallenge->isCompleted;
        });
    });
}

// Who takes off what gave health keeps that health, so the greatest maximum that a hero has had counts.
bool Rules::NumbersAreWithinLimits(const Bot&) {
    const SessionData& run = *SessionData::FindInstance();
    const auto isHealthy = [this](const Hero& hero) {
        const SessionData::PlayerStats& health = hero->playerData;
        int& most = mostHealth_.at(size_t(hero->playerIndex));
        most = std::max(wasAtTitle_ ? health.Health : most, health.MaxHealth); // a stored run may begin with more
        return hero->isDead || (health.Health > 0 && health.Health <= most);
    };
    return run.goldenInk >= 0 && std::ranges::all_of(run.activePlayers, isHealthy) &&
           std::ranges::all_of(GameData::FindInstance()->inkByMode, [](const auto& ink) { return *ink >= 0; });
}

// Logs what this device shows, for .ci/interrupted: what a client has seen for long, its host must have seen, too.
void Rules::NoteWhatBothSee() {
    constexpr double kSeenByHost = 2, kSeenByClient = 8; // seconds
    const std::string seen = DescribeSharedRoom();
    if (seen != seen_) {
        seen_ = seen;
        seenSince_ = Time::Now();
        isNoted_ = false;
    }
    const double longEnough = TorvexMultiplayer::IsHost() ? kSeenByHost : kSeenByClient;
    if (seen_.empty() || isNoted_ || Time::Now() < seenSince_ + longEnough) return;
    isNoted_ = true;
    Log("Both see ", seen);
}
