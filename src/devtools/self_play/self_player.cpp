#include "devtools/self_play/self_player.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/time.h"
#include "engine/ui/event_system.h"
#include "hazards/sketch_level_trap.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/epilogue_arch.h"
#include "npcs/interactable_item.h"
#include "progression/challenge_component.h"
#include "world/world.h"

namespace {
// Returns true while waves or a boss's reward are still to come. A main boss's room has no way out to shut, and only
// ends with its reward.
bool IsMoreToCome() {
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active());
    const Level& room = *CurrentRoom();
    return (trap && trap->IsEnabled()) || room.HasBoss() || room.hasBlockedEnterances || room.isMainBossLevel;
}

constexpr double kPatience = 60;            // seconds without progress
constexpr double kOnlinePatience = 180;     // the same with another device, which may be slower
constexpr double kFarewell = 3;             // seconds that a host stays when it is done
constexpr int kMostVisits = 8;              // of one room: more are a circle, and no progress
constexpr float kHealedBelow = 0.6f;        // of the hero's health, so that no single blow kills it
constexpr float kHealedBelowIfHard = 0.75f; // there even two blows at once must not
constexpr float kRestAfterFight = 2;        // seconds, for the last drops and effects

// The author must win when the two first meet. Only then is there more of the epilogue than his doors.
bool IsMeantToLose() {
    const World& world = *World::FindInstance();
    return world.currentLevel == world.mrScrivoLevel && !IsHardOrHarder() &&
           GameData::FindInstance()->GetCurrentStoryVariantIdx() == GameData::StoryVariant::EpilogueEntered;
}

// Whoever owes Death a challenge may die of a single hit, however healthy he is.
bool OwesDeath(const Ref<PlatformerCharacter2D>& hero) {
    return std::ranges::any_of(hero->GetComponents<ChallengeComponent>(), [](const auto& running) {
        return running->chosenChallenge && running->chosenChallenge->npcType == NPCType::Death;
    });
}

bool IsTimeShift() {
    return GameData::FindInstance()->gameMode == GameData::GameMode::TimeShift;
}

bool HasCompletedMode() {
    const GameData& profile = *GameData::FindInstance();
    const GameData::GameMode mode = profile.gameMode;
    return profile.IsSingleComicMode() ? profile.singleComicModesCompletionStatuses[Index(mode)] != 0
                                       : profile.highestDifficultyCompleted >= int(mode);
}

void Protect(PlatformerCharacter2D& hero) {
    const SessionData::PlayerStats& health = hero.playerData;
    if (IsTimeShift()) hero.invulnerabilityTime = 1; // any hit would kill
    const float healedBelow = IsHardOrHarder() ? kHealedBelowIfHard : kHealedBelow;
    if (float(health.Health) < healedBelow * float(health.MaxHealth))
        SessionData::FindInstance()->AddHP(hero, health.MaxHealth);
}

// Returns false in menus, windows, pauses and cutscenes.
bool IsPlayGoingOn() {
    const Ref<World> world = World::FindInstance();
    return SessionData::FindInstance() && world && world->currentLevel && World::IsInRoom() &&
           !world->goingToNextWorld && Time::Scale() > 0 && !GameOptions::FindInstance()->blockInput;
}

// Returns the hero that leads: the second one while the first is dead, or waits outside.
Ref<PlatformerCharacter2D> SteerableHero() {
    if (!IsPlayGoingOn()) return {};
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const bool isThere = hero->Object().IsActive() && hero->hasBeenInitialized && !hero->isDead;
        if (hero->isLocalPlayer && isThere && hero->isInControl) return hero;
    }
    return {};
}

// Some windows only listen to the hero who has opened them, and so does the map.
int HandsInCharge(const Bot& bot) {
    if (bot.hero) return bot.hero->controller->id;
    const Ref<EventSystem> events = EventSystem::Current();
    if (events && events->players.size() == 1) return events->players[0];
    return SessionData::FindInstance() && SessionData::FindInstance()->IsCoOp() ? bot.controls.Player() : 0;
}

// Says how much the hero has learnt so far and what hurt him most, for whoever balances the game.
std::string DescribeDangers(const std::map<DamageSource, int>& healthLostTo) {
    std::vector<std::pair<int, DamageSource>> most;
    for (const auto& [source, health] : healthLostTo) most.emplace_back(health, source);
    std::ranges::sort(most, std::greater());
    std::string text = Join("  with ", GameData::FindInstance()->heroStats[StatsNames::UsedSkillPoints],
                            " skill points spent, hurt by");
    for (const auto& [health, source] : most) text += Join(' ', NameOf(source), ' ', health);
    return text;
}

std::string DescribeHeroes() {
    std::string text;
    for (const Ref<PlatformerCharacter2D>& player : SessionData::FindInstance()->players)
        if (player->comboSystem)
            text += Join("\n  ", player->Object().IsActive() ? "" : "hidden ", player->isDead ? "dead " : "", "hero ",
                         player->playerIndex + 1, " with ", player->playerData.Health, " health and combo ",
                         player->comboSystem->actualCombo);
    return text;
}

std::string DescribeItems() {
    std::string text;
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active(), Inactive::Include))
        text += Join("\n  ", item->Object().IsActive() ? "" : "hidden ", item->Object().name, " at ",
                     item->Position().x, " ", item->Position().y);
    return text;
}

std::string DescribeEnemies() {
    std::string text;
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active()))
        if (!enemy->isDead && !DamageInfo::IsPassiveObject(enemy->damageInfo.source))
            text += Join("\n  ", enemy->Object().name, " at ", enemy->Position().x, " ", enemy->Position().y, " with ",
                         enemy->Health, " health");
    return text;
}

std::string PageName(const World& world) {
    const bool hasGoneBack = SessionData::FindInstance()->heroStats[StatsNames::EpilogueWorldTeleportUsed] > 0;
    return world.isTutorial ? "Tutorial"
                            : Join("Book ", world.worldIndex + 1, " page ", world.worldSubIndex + 1,
                                   hasGoneBack ? " after the portal" : "");
}
}

SelfPlayer::SelfPlayer(const SelfPlayOptions& options) {
    bot_.options = options;
    bot_.interruptionsLeft = options.interruptions;
    bot_.NoteProgress();
    for (const Errand::Kind& kind : Errand::Kinds()) errands_.push_back({kind, kind.make()});
    // Equally urgent errands stand by name, so that a seed repeats a run however the program was linked.
    std::ranges::sort(errands_, {}, [](const Running& running) {
        return std::pair(running.kind.urgency, std::string_view(running.kind.name));
    });
}

// Called before each frame. Presses the buttons for the hero, and notices when something is wrong.
void SelfPlayer::Play() {
    if (isOver_ || !SessionData::FindInstance()) return; // a slow machine puts the game together over several frames
    notes_.Look();
    bot_.hero = SteerableHero();
    bot_.controls.PassTo(HandsInCharge(bot_));
    CountFrame();
    if (bot_.IsFriendPlaying()) bot_.NoteProgress(); // his device notices when he is stuck
    const std::string wrong = FindFault();
    FollowRun();
    if (!wrong.empty()) Fail(wrong);
    if (!isOver_) RunErrands();
    if (!bot_.missedPage.empty()) Fail("a page was gone before its player could see it: " + bot_.missedPage);
    // Any held button keeps time at full speed, on which the pilot's leaps count.
    if (bot_.hero && IsTimeShift()) bot_.controls.Hold("MenuAdditionalAction2");
    if (bot_.isPadAway && bot_.controls.Player() == 1) bot_.controls.Drop();
    bot_.controls.Send();
    const double patience = bot_.options.isOnline ? kOnlinePatience : kPatience;
    if (!isOver_ && Time::Now() - bot_.lastProgress > patience) Fail("no progress for too long");
    if (isOver_) Log(frames_.Describe());
    frames_.Begin();
}

// Only frames between two frames of play count, so that no loading screen is in them.
void SelfPlayer::CountFrame() {
    const double frame = frames_.End();
    const bool wasPagePlayed = wasPagePlayed_;
    wasPagePlayed_ = notes_.IsPagePlayed();
    if (!wasPagePlayed || !wasPagePlayed_) return;
    frames_.Count(frame);
    if (page_) page_->longestFrame = std::max(page_->longestFrame, frame);
}

// Returns what was lost, or what doesn't hold any more. Usual runs aren't watched.
std::string SelfPlayer::FindFault() {
    if (bot_.options.interruptions == 0 && !bot_.options.isHasty) return {};
    const std::string loss = ledger_.Check(bot_);
    return loss.empty() ? rules_.Check(bot_) : loss;
}

// Notices how the run goes on, and when it is over: after the pages that were asked for, or when the game is back at
// the title or begins anew.
void SelfPlayer::FollowRun() {
    const SelfPlayOptions& options = bot_.options;
    if (bot_.hero && isMeantToLose_) hasDied_ = false; // the story goes on from there
    if (IsJustLost()) NoteDefeat();
    if (isOver_) return;
    if (page_ && HasLeftPage()) EndPage("done");
    const bool isBrokenOff = bot_.interruptionsLeft > 0 || (options.interruptions > 0 && hasDied_);
    if (isBrokenOff) {
        pagesDone_.clear(); // it begins anew, and the page that is counted comes after it
        hasDied_ = hasDied_ && !bot_.hero;
    }
    const bool hasEnded = HasEnded();
    wasClient_ = TorvexMultiplayer::IsClient(); // for the next HasEnded
    isOver_ = HasEnoughPages() || (hasEnded && options.interruptions == 0);
    const bool playsToTheEnd = !options.isMortal && !options.pages && !options.saveAfter && !options.isOnline;
    if (isOver_ && playsToTheEnd && !HasCompletedMode()) Fail("the run ended before the game did");
    if (bot_.hero && !isOver_) FollowPlay(*bot_.hero);
}

bool SelfPlayer::IsJustLost() const {
    return page_ && !hasDied_ && SessionData::FindInstance()->IsNobodyLeft() &&
           GameMaster::gm->GetGameState() == GameMaster::GameState::GameOver;
}

void SelfPlayer::NoteDefeat() {
    hasDied_ = true;
    bot_.NoteProgress();
    const bool mayDie = bot_.options.isMortal || isMeantToLose_ || bot_.interruptionsLeft > 0 || owesDeath_;
    if (mayDie)
        EndPage("died");
    else
        Fail("the hero died although it was healed");
}

bool SelfPlayer::HasLeftPage() const {
    return CommonElementsLoader::isMainMenu ||
           (!bot_.options.staysInRoom && PageName(*World::FindInstance()) != page_->name);
}

bool SelfPlayer::HasEnded() const {
    const bool wasLeftByHost = wasClient_ && !TorvexMultiplayer::IsClient(); // which brings a client back to the title
    // After a death the way to the next run leads through the menu, where skills are bought.
    const bool isAtTitle = !pagesDone_.empty() && CommonElementsLoader::isMainMenu && !hasDied_;
    const bool beginsAnew = bot_.hero && (hasDied_ || pagesDone_.contains(PageName(*World::FindInstance())));
    return isAtTitle || beginsAnew || wasLeftByHost || bot_.isDone;
}

bool SelfPlayer::HasEnoughPages() const {
    const bool isFriendTold = Time::Now() > notes_.LeftAt() + kFarewell; // of the last change of rooms
    return bot_.options.pages > 0 && ssize(pagesDone_) >= bot_.options.pages && !hasDied_ && isFriendTold;
}

void SelfPlayer::FollowPlay(PlatformerCharacter2D& hero) {
    const World& world = *World::FindInstance();
    if (!page_) BeginPage(hero);
    // Before the first kill a fight may still be ahead: the way to the last boss leads through another room.
    if (bot_.options.staysInRoom && page_->kills == 0) page_->name = Scenes::Active().name;
    if (room_.lock() != world.currentLevel) EnterRoom(world.currentLevel);
    CountForPage(hero);
    ProtectHeroes();
    health_ = hero.playerData.Health;
    bot_.pilot.Look(bot_.hero);
    if (bot_.options.staysInRoom && idleFor_ > kRestAfterFight && IsFightOver()) {
        EndPage("won");
        isOver_ = true;
    }
}

// A main boss's reward leads into the next book, whose first room may be shut.
bool SelfPlayer::IsFightOver() const {
    return Scenes::Active().name != page_->name || !IsMoreToCome();
}

void SelfPlayer::BeginPage(const PlatformerCharacter2D& hero) {
    page_ = Page{.name = bot_.options.staysInRoom ? Scenes::Active().name : PageName(*World::FindInstance()),
                 .killsBefore = SessionData::FindInstance()->heroStats.GetEnemiesKilles()};
    health_ = hero.playerData.Health;
}

void SelfPlayer::CountForPage(const PlatformerCharacter2D& hero) {
    page_->seconds += Time::Delta();
    page_->friendsHero.Look();
    page_->kills = SessionData::FindInstance()->heroStats.GetEnemiesKilles() - page_->killsBefore;
    const int lost = health_ - hero.playerData.Health;
    if (lost <= 0) return;
    page_->healthLost += lost;
    page_->healthLostTo[hero.lastReceivedDamageInfo.source] += lost;
}

// Heals the heroes of this device, unless they may die, or must.
void SelfPlayer::ProtectHeroes() {
    const auto& heroes = SessionData::FindInstance()->alivePlayers;
    const bool isSentToFight = bot_.options.staysInRoom || bot_.options.boss != DamageSource::NotSet;
    isMeantToLose_ = !isSentToFight && IsMeantToLose();
    owesDeath_ = std::ranges::any_of(heroes, OwesDeath);
    if (bot_.options.isMortal || isMeantToLose_) return;
    for (const Ref<PlatformerCharacter2D>& hero : heroes)
        if (hero->isLocalPlayer) Protect(*hero);
}

void SelfPlayer::EnterRoom(const std::shared_ptr<Level>& room) {
    room_ = room;
    if (++page_->visits[room.get()] <= kMostVisits) bot_.NoteProgress();
    for (const Running& running : errands_) running.errand->EnterRoom();
}

void SelfPlayer::EndPage(const char* how) {
    const Page page = *std::exchange(page_, std::nullopt);
    Log(page.name, " ", how, ": ", page.visits.size(), " rooms, ", page.kills, " kills, ", page.healthLost,
        " health lost, ", int(page.seconds), " s, longest frame ", std::round(page.longestFrame * 10) / 10, " ms");
    if (bot_.options.isMortal) Log(DescribeDangers(page.healthLostTo));
    if (page.friendsHero.longestStep > 0)
        Log("The friend's hero moved up to ", page.friendsHero.longestStep,
            " units in a frame and stood still for up to ", page.friendsHero.longestStall, " s");
    const bool isSkipped = bot_.options.page > 0;
    if (!isMeantToLose_ && !isSkipped) pagesDone_.insert(page.name);
    bot_.NoteProgress();
}

void SelfPlayer::RunErrands() {
    doing_ = "nothing";
    for (const Running& running : errands_) {
        if (!IsAsked(running.kind.urgency) || !running.errand->Play(bot_)) continue;
        doing_ = running.kind.name;
        idleFor_ = 0;
        return;
    }
    idleFor_ += Time::Delta();
}

// Some errands are for a hero who can be steered, AnyScreen is for the time without one, and the rest is for both.
bool SelfPlayer::IsAsked(Errand::Urgency urgency) const {
    if (urgency <= Errand::Urgency::Screen) return true;
    return (urgency == Errand::Urgency::AnyScreen) == !bot_.hero;
}

void SelfPlayer::Fail(const std::string& reason) {
    isOver_ = true;
    if (failure_.empty()) failure_ = reason + Describe();
}

std::string SelfPlayer::Describe() const {
    std::string text = Join("\n  in ", Scenes::Active().name, page_ ? ", " + page_->name : "", ", errand: ", doing_,
                            EventSystem::Current() ? "" : ", no menu", Time::Scale() > 0 ? "" : ", paused");
    if (bot_.hero) text += Join(", hero at ", bot_.hero->Position().x, " ", bot_.hero->Position().y);
    if (World::FindInstance() && CurrentRoom() && CurrentRoom()->hasBlockedEnterances) text += ", shut in";
    return text + DescribeHeroes() + DescribeItems() + DescribeEnemies();
}
