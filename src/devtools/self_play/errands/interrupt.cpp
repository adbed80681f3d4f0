#include "common/current.h"
#include "core/game_master.h"
#include "core/profile/storage_module.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "devtools/self_play/errand.h"
#include "devtools/self_play/shortcuts.h"
#include "engine/engine.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "ui/hud/in_game_ui.h"
#include "ui/hud/main_boss_ui.h"
#include "ui/panels/pause_menu_panel.h"
#include "ui/ui_root.h"
#include "world/level_entrance.h"
#include "world/world.h"
#include "world/world_map.h"

#include <csignal>

namespace {
// An interruption that is under way.
struct Moment {
    Bot& bot;
    const char* key = "";        // the action or the button of the pause menu that does it
    double began = Time::Now();  // seconds of real time
    float lasts = 0;             // seconds, chosen anew for each
    std::weak_ptr<Level> room{}; // in which it began
    bool hasBegun = false;       // whatever had to come first is there
    std::unique_ptr<ScriptedPad> pad{};
    size_t stamp = 0; // of the last frame

    bool IsOver() const { return Time::Now() > began + lasts; }
};

bool IsPauseMenuOpen() {
    return UIRoot::Get() && UIRoot::Get()->PauseMenuPanel()->IsActiveAndEnabled();
}

void Click(const SceneObject& widget) {
    Hands::MoveMouse(Vec2(widget.Position()));
    Hands::SetMouse(0, Time::Frame() / 4 % 2);
}

// Both may be in their menus while one of them restarts, leaves or travels.
bool MayOpenScreen(const Bot& bot) {
    return bot.hero || GameOptions::FindInstance()->isRemotePause;
}

// A page between two rooms or after a fight, which waits for a press as long as the player likes.
bool IsPageWaiting(const Bot& bot) {
    return !bot.hero && !CommonElementsLoader::isMainMenu && !IsPauseMenuOpen() && EventSystem::Current() &&
           !InteractableItemUI::Shown() && (bot.controls.IsTapping("Submit") || bot.controls.IsTapping("Use2"));
}

// Each interruption is asked in every frame, until it says that it is done. While it waits, the run goes on.
enum class Step { Waits, Acts, Done };

// A screen is opened at whatever moment it is, and closed again.
Step OpenAndClose(Moment& moment) {
    constexpr double kClosesFor = 2; // seconds
    if (!moment.hasBegun)
        moment.bot.controls.Hold(moment.key);
    else if (moment.IsOver())
        moment.bot.controls.Tap("Cancel");
    moment.hasBegun = true;
    return Time::Now() > moment.began + moment.lasts + kClosesFor ? Step::Done : Step::Acts;
}

// Opens the pause menu, and clicks the button there that `moment.key` names.
Step ChooseInPauseMenu(Moment& moment) {
    if (!IsPauseMenuOpen()) {
        if (moment.hasBegun) return Step::Done;
        if (MayOpenScreen(moment.bot)) moment.bot.controls.Tap("Pause");
        return Step::Waits;
    }
    const SceneObject& button = *UIRoot::Get()->PauseMenuPanel()->Object().FindChild(moment.key, true);
    moment.hasBegun = button.IsActive() && button.GetComponent<Button>()->IsInteractable();
    if (moment.hasBegun)
        Click(button);
    else
        moment.bot.controls.Tap("Cancel");
    return Step::Acts;
}

// A friend joins, or the one who is there leaves, unless he is the only one alive.
Step ChangePlayers(Moment& moment) {
    const SessionData& session = *SessionData::FindInstance();
    if (!moment.hasBegun && session.IsCoOp() && !IsInPlay(session.player)) return Step::Done;
    if (!GameData::IsModeAvailableInCoOp(GameData::FindInstance()->gameMode)) return Step::Done;
    if (!moment.hasBegun) moment.key = session.IsCoOp() ? "Alone" : "Coop";
    const Step step = ChooseInPauseMenu(moment);
    if (step == Step::Done) moment.bot.options.isForTwo = moment.key == std::string_view("Coop");
    return step;
}

// The next window of a box or a person is closed at once, if it has a way back.
Step CloseWindow(Moment& moment) {
    constexpr float kTries = 2; // seconds
    const Ref<InteractableItemUI> window = WindowToAnswer();
    if (!window && !moment.hasBegun) return Step::Waits;
    if (!moment.hasBegun) moment.lasts = float(Time::Now() - moment.began) + kTries;
    moment.hasBegun = true;
    moment.bot.controls.Tap("Cancel");
    return window && !moment.IsOver() ? Step::Acts : Step::Done;
}

Ref<PlatformerCharacter2D> AnyLivingHero() {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        if (hero->isLocalPlayer && !hero->isDead && hero->Object().IsActive() && Random(0, 2) == 0) return hero;
    return {};
}

bool IsPlayed() {
    return World::FindInstance() && CurrentRoom() && !CommonElementsLoader::isMainMenu && !Time::IsPaused();
}

void Strike(PlatformerCharacter2D& hero) {
    hero.invulnerabilityTime = 0;
    DamageInfo blow;
    blow.source = DamageSource::Spikes;
    hero.DamagePlayer(100 * hero.playerData.MaxHealth, {}, blow);
}

// An armour or a shield may stop the first blow.
Step Slay(Moment& moment) {
    if (CommonElementsLoader::isMainMenu) return Step::Done; // the next run's heroes shall live
    const Ref<PlatformerCharacter2D> hero = IsPlayed() ? AnyLivingHero() : nullptr;
    if (!hero) return Step::Waits;
    Strike(*hero);
    return hero->isDead || moment.IsOver() ? Step::Done : Step::Waits;
}

// Some items cost their hero's last health, which no protection stops.
Step Bleed(Moment&) {
    const Ref<PlatformerCharacter2D> hero = IsPlayed() ? AnyLivingHero() : nullptr;
    if (!hero) return Step::Waits;
    SessionData::FindInstance()->ReduceHP(hero, hero->playerData.Health);
    return Step::Done;
}

// The first hero falls, and his friend's line breaks, best of all on a page that waits for a press.
Step LoseFriend(Moment& moment) {
    const SessionData& session = *SessionData::FindInstance();
    if (!session.IsCoOp() || CommonElementsLoader::isMainMenu) return Step::Done;
    if (IsPlayed() && !session.player->isDead) Strike(*session.player);
    if (!moment.IsOver() && !IsPageWaiting(moment.bot)) return Step::Waits;
    moment.bot.options.isForTwo = false;
    GameMaster::SetCoopActive(false, {}, true);
    return Step::Done;
}

// Whoever plays with the pad has to wait for it. With keys it is somebody else's, who only tries it.
Step PullOutPad(Moment& moment) {
    moment.bot.isPadAway = !moment.IsOver();
    if (!moment.hasBegun) moment.pad = std::make_unique<ScriptedPad>("Third pad");
    moment.hasBegun = true;
    if (moment.pad && Time::Now() > moment.began + 0.5) moment.pad.reset();
    return moment.bot.isPadAway ? Step::Waits : Step::Done;
}

// Leads the heroes through the nearest opening and back, however many enemies are left.
Step TurnBack(Moment& moment) {
    if (!moment.bot.hero) return Step::Waits;
    const World::Room room = CurrentRoom(), from = moment.room.lock();
    if (room != from) moment.hasBegun = true;
    if (room->hasBlockedEnterances || (moment.hasBegun && room == from)) return Step::Done;
    const auto distance = [&](const auto& entrance) {
        return (entrance->Position() - moment.bot.hero->Position()).Length();
    };
    const std::vector<Ref<LevelEntrance>> entrances = FindAllIn<LevelEntrance>(Scenes::Active());
    if (entrances.empty()) return Step::Done;
    moment.bot.pilot.Leave(std::ranges::min(entrances, {}, distance));
    return Step::Acts;
}

// Opens the map and clicks on the first arrow that is offered.
Step Travel(Moment& moment) {
    const Ref<WorldMap> map = World::FindInstance() ? World::FindInstance()->worldMap : nullptr;
    if (!map || !map->IsShown()) {
        if (moment.hasBegun) return Step::Done;
        if (MayOpenScreen(moment.bot)) moment.bot.controls.Tap("ShowMap");
        return Step::Waits;
    }
    moment.hasBegun = true;
    if (moment.IsOver() || !map->fastTravel || map->fastTravelButtons.empty())
        moment.bot.controls.Tap("Cancel");
    else
        Click(map->fastTravelButtons[0]->Object());
    return Step::Acts;
}

// A page that turns, a film, a boss's card or a window: each waits for a step of its own.
bool IsScreenShown() {
    if (CommonElementsLoader::isMainMenu || !CurrentRoom() || Time::Scale() != 0 || IsPauseMenuOpen()) return false;
    const Ref<SceneObject> bossPage = UIRoot::Get()->MainBossUI()->Object();
    return InteractableItemUI::Shown() || bossPage->IsActive() || Hud()->openNextPageCutscene->IsActive() ||
           Hud()->endWorldCutscene->IsActive();
}

// The game goes to the title out of any frame of such a screen, as it does on a friend's device when the host leaves.
Step ThrowOutOfScreen(Moment& moment) {
    constexpr float kShownFor = 4; // seconds
    if (!IsScreenShown()) {
        moment.hasBegun = false;
        return Step::Waits;
    }
    if (!moment.hasBegun) moment.lasts = float(Time::Now() - moment.began) + Random(0.f, kShownFor);
    moment.hasBegun = true;
    if (!moment.IsOver()) return Step::Waits;
    GameMaster::gm->ForceQuitToMainMenu();
    return Step::Done;
}

// Changes in the frame in which a room, a fight, a page's end, a fade or a window begins or is over.
size_t StampOfEvents() {
    const World& world = *World::FindInstance();
    const std::initializer_list<size_t> parts{size_t(world.currentLevel.get()),
                                              world.currentLevel->hasBlockedEnterances,
                                              world.goingToNextWorld,
                                              world.waitingForRewardsCollection,
                                              GameOptions::FindInstance()->blockInput,
                                              size_t(InteractableItemUI::Shown().Get())};
    size_t stamp = 0;
    for (const size_t part : parts) stamp = stamp * 31 + part;
    return stamp;
}

Step SlayAsThingsChange(Moment& moment) {
    if (!IsPlayed()) return Step::Waits;
    const size_t before = moment.stamp;
    moment.stamp = StampOfEvents();
    const bool isFirstFrame = before == 0;
    return isFirstFrame || before == moment.stamp ? Step::Waits : Slay(moment);
}

// Both owe Death a challenge then, often the same one.
Step BargainWithDeath(Moment& moment) {
    if (!IsPlayed() || !moment.bot.hero) return Step::Waits;
    for (const Ref<PlatformerCharacter2D>& hero : std::vector(SessionData::FindInstance()->alivePlayers)) {
        Shortcuts::Give(hero, "CallingCard");
        hero->inventory->RecalculateModifiers();
        SessionData::FindInstance()->ReduceHP(hero, hero->playerData.Health);
    }
    return Step::Done;
}

// Once a page's last reward is taken, the run is stored within this frame, and the ledger sees no frame after it.
Step CloseProgram(Moment&) {
    if (World::FindInstance()->waitingForRewardsCollection && !InteractableItemUI::Shown()) return Step::Waits;
    Engine::Quit();
    return Step::Acts;
}

// The run that is being written is lost, but the next program would expect it. .ci/break_off also kills then. Nor is a
// page stored that is only skipped.
Step KillProgram(Moment& moment) {
    if (StorageModule::Get().IsWorking() || moment.bot.options.page > 0) return Step::Waits;
    std::fflush(stdout);
    std::raise(SIGKILL);
    return Step::Acts;
}

struct Interruption {
    const char* name;
    Step (*play)(Moment&);
    const char* key = "";
    enum { OnlyOnOneDevice = 1, NeverLast = 2, NeedsNoHero = 4 };
    int traits = 0;
};
constexpr Interruption kInterruptions[] = {
    {"the pause menu opens and closes", OpenAndClose, "Pause"},
    {"the map opens and closes", OpenAndClose, "ShowMap"},
    {"the hero's stats open and close", OpenAndClose, "Hero Stats"},
    {"a window closes at once", CloseWindow},
    {"a friend joins or leaves", ChangePlayers, "", Interruption::OnlyOnOneDevice},
    {"a friend is lost", LoseFriend, "", Interruption::OnlyOnOneDevice | Interruption::NeverLast},
    {"a pad is pulled out", PullOutPad, "", Interruption::NeedsNoHero},
    {"a hero is slain", Slay, "", Interruption::NeverLast},
    {"a hero bleeds to death", Bleed, "", Interruption::NeverLast},
    {"a hero is slain as things change", SlayAsThingsChange, "", Interruption::NeverLast},
    {"the heroes bargain with Death", BargainWithDeath, "", Interruption::NeverLast | Interruption::OnlyOnOneDevice},
    {"out of a screen to the title", ThrowOutOfScreen},
    {"the heroes turn back", TurnBack},
    {"the heroes travel by map", Travel},
    {"restart", ChooseInPauseMenu, "Restart"},
    {"save and quit", ChooseInPauseMenu, "SaveAndQuit"},
    {"quit", ChooseInPauseMenu, "Quit"},
    {"the window is closed", CloseProgram, "", Interruption::NeverLast | Interruption::NeedsNoHero},
    {"the program is killed", KillProgram, "", Interruption::NeverLast | Interruption::NeedsNoHero},
};

// Breaks the run off at moments that the seed chooses, and proves after each that the pause menu still opens. Half of
// them come soon after something was won, or on a page that waits for a press: that is where most can be lost. The
// last one never ends the program, so whoever starts it again knows by their number when the run is over. Nor does it
// kill, as online the death may come after that proof.
class Interrupt : public Errand {
    static constexpr float kRarest = 40, kSoon = 2, kLongest = 30, kGivesUp = 40; // seconds

    bool Play(Bot& bot) override {
        bot.isInterrupted = moment_ || isProving_;
        if (bot.interruptionsLeft == 0 || !World::FindInstance()) return false;
        if (moment_) return Break(bot);
        if (isProving_) return Prove(bot);
        if (!hasPlayed_ && !bot.hero) return false;
        if (!hasPlayed_) ChooseTime();
        hasPlayed_ = true;
        if (HasComeSooner(bot)) {
            awaited_ = Moments::Any;
            next_ = Time::Now() + Random(0.f, kSoon);
        }
        if (Time::Now() > next_) Begin(bot);
        return false;
    }

    // Returns true when the moment is there that it waits for.
    bool HasComeSooner(const Bot& bot) const {
        return (awaited_ == Moments::Win && bot.wonAt > chosenAt_) || (awaited_ == Moments::Page && IsPageWaiting(bot));
    }

    // Short waits are more frequent, for most things go wrong soon after each other.
    void ChooseTime() {
        chosenAt_ = Time::Now();
        awaited_ = Random(0, 2) ? Moments::Any : Random(0, 2) ? Moments::Win : Moments::Page;
        next_ = chosenAt_ + (awaited_ == Moments::Any ? Random(0.f, 1.f) * Random(0.f, kRarest) : kRarest);
    }

    void Begin(Bot& bot) {
        do chosen_ = &kInterruptions[Random(0, int(std::size(kInterruptions)))];
        while (!Suits(bot, *chosen_));
        moment_.emplace(Moment{.bot = bot, .key = chosen_->key, .room = CurrentRoom()});
        moment_->lasts = Random(0.f, 1.f) * Random(0.f, kLongest);
        Log("Interruption: ", chosen_->name, ", ", bot.interruptionsLeft, " left, ", moment_->began, " s, ",
            Scenes::Active().name);
    }

    static bool Suits(const Bot& bot, const Interruption& one) {
        if (bot.options.isOnline && (one.traits & Interruption::OnlyOnOneDevice)) return false;
        if (bot.interruptionsLeft == 1 && (one.traits & Interruption::NeverLast)) return false;
        return !IsPageWaiting(bot) || (one.traits & Interruption::NeedsNoHero);
    }

    bool Break(Bot& bot) {
        const Step step = chosen_->play(*moment_);
        if (step != Step::Done && Time::Now() < moment_->began + kGivesUp) return step == Step::Acts;
        moment_.reset();
        isProving_ = true;
        bot.isPadAway = false;
        Hands::SetMouse(0, false);
        bot.NoteProgress();
        return false;
    }

    bool Prove(Bot& bot) {
        if (IsPauseMenuOpen()) {
            hasProven_ = true;
            bot.controls.Tap("Cancel");
            return true;
        }
        if (!bot.hero) return false;
        if (!hasProven_) {
            bot.controls.Tap("Pause");
            return false;
        }
        isProving_ = hasProven_ = false;
        --bot.interruptionsLeft;
        ChooseTime();
        return false;
    }

    const Interruption* chosen_ = nullptr;
    std::optional<Moment> moment_;
    bool hasPlayed_ = false, isProving_ = false, hasProven_ = false;
    enum class Moments { Any, Win, Page } awaited_ = Moments::Any;
    double chosenAt_ = 0, next_ = 0;
};
ERRAND(Interrupt, Urgency::Interruption)
}
