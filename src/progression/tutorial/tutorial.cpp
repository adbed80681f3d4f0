#include "progression/tutorial.h"

#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "coop/torvex_multiplayer.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/data/texts.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hazards/blockade_wall.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "progression/tutorial_ui.h"
#include "ui/hud/in_game_ui.h"
#include "ui/popups/action_popups.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "world/level_entrance.h"
#include "world/world.h"

namespace {
using Hero = PlatformerCharacter2D;
using Step = Tutorial::TutorialStep;
using Progress = TutorialUI::LinearTutorialStep;
using Slots = std::vector<Ref<SceneObject>> InGameUI::*;

constexpr Vec3 kGateBehind{2, 0}, kGateAhead{-3, 0}; // from their entrances
constexpr float kBetweenHeroes = 2;                  // units
constexpr int kInkToBeat = 10;
constexpr bool kWithSound = true;
constexpr float kArrowAfter = 2.5f;   // seconds
constexpr float kInkIsGoneAfter = 20; // seconds: it has dried up then, and the heroes would be shut in

constexpr Tutorial::Abilities kEverything{
    .grenades = true, .superPower = true, .stomp = true, .dash = true, .shooting = true, .melee = true};

// What the heroes can do in a lesson's room. The other steps leave that as it is.
constexpr struct {
    Step step;
    Tutorial::Abilities allowed;
} kAbilities[] = {{Step::Start, {.shooting = true}},
                  {Step::Dash, {.dash = true, .shooting = true}},
                  {Step::AirDash, {.dash = true, .shooting = true}},
                  {Step::Grenades, {.grenades = true, .dash = true}},
                  {Step::Melee, {.dash = true, .melee = true}},
                  {Step::Stomp, {.stomp = true, .dash = true}},
                  {Step::Superpower, {.superPower = true, .dash = true}},
                  {Step::Combo, kEverything}};

const std::vector<Ref<Hero>>& Pupils() {
    return SessionData::FindInstance()->activePlayers;
}

bool HasHappenedInRun(StatsNames stat) {
    return SessionData::FindInstance()->heroStats[stat] > 0;
}

bool IsBeaten(const Ref<DamageableObjectEnemy>& enemy) {
    return !enemy || enemy->isDead;
}

void EnableCombos(bool enabled) {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->players)
        if (hero->comboSystem) hero->comboSystem->comboDisabled = !enabled;
}

void EnsureOneUsage(SuperPower& power) {
    power.availableUsages = std::max(power.availableUsages, 1);
}

void RefillGrenades() {
    for (const Ref<Hero>& hero : Pupils()) hero->GetComponent<Granades>()->RestackGrenades(!kWithSound);
}

void ShowSlot(Slots slots, const Hero& hero, bool isShown) {
    (UIRoot::Get()->InGameUI().Get()->*slots).at(size_t(hero.playerIndex))->Parent()->SetActive(isShown);
}

void TellSlots(Slots slots, AnimatorName trigger) {
    for (const Ref<SceneObject>& slot : UIRoot::Get()->InGameUI().Get()->*slots)
        if (const Ref<Animator> rays = slot->GetComponent<Animator>()) rays->SetTrigger(trigger);
}

void StopPointingAtGrenades() {
    const bool isFull = SessionData::FindInstance()->player->GetComponent<Granades>()->CheckIfMaxGrenades();
    TellSlots(&InGameUI::grenadeAdd, isFull ? "Full" : "Idle");
}

void ShowHint(const Hero& hero, const std::string& text) {
    if (const auto bubble = hero.GetComponentInChildren<PlayerActionPopup>()) bubble->SetPopupText(text);
}

// An option lets heroes drop through a platform by pressing down alone. Without it they must also press jump.
bool NeedsDownAndJump(const std::string& lesson) {
    return lesson == "Tutorial.Drop" && !GameOptions::FindInstance()->autoJumpDownEnabled;
}

void ShutWayBack(LevelEntrance& exit) {
    exit.SetEnabled(false);
    Instantiate(PrefabReference::GetPrefab("DoorBlocker_Tutorial"), exit.Position() + kGateBehind);
}

void DeactivateWall(BlockadeWall& wall) {
    if (wall.levelEntrance) wall.levelEntrance->SetEnabled(true);
    wall.DestroyBlockade();
}

void AllowGrenades(const Hero& hero, bool areAllowed) {
    ShowSlot(&InGameUI::grenadeAdd, hero, areAllowed);
    Granades& pouch = *hero.GetComponent<Granades>();
    if (areAllowed)
        pouch.RestackGrenades(!kWithSound);
    else
        pouch.availableUsages = 0;
}

void AllowSuperPower(const Hero& hero, bool isAllowed) {
    ShowSlot(&InGameUI::superPowerAdd, hero, isAllowed);
    SuperPower& power = *hero.superPowers.at(0);
    if (isAllowed)
        EnsureOneUsage(power);
    else
        power.availableUsages = 0;
}

void ShowSword(const Hero& hero, bool isShown) {
    for (const char* part : {"Sword_01", "Sword_01_Magic"})
        for (const Ref<SpriteRenderer>& blade : hero.GetSpritesToSwapByName(part, ItemType::Melee))
            blade->SetEnabled(isShown);
}

void LimitMoves(PlatformerCharacter2D& hero, const Tutorial::Abilities& allowed) {
    hero.tutorialBlockStomping = !allowed.stomp;
    hero.playerWeaponController->tutorialBlockShooting = !allowed.shooting;
    hero.tutorialBlockDashing = !allowed.dash;
    hero.tutorialBlockMelee = !allowed.melee;
    ShowSword(hero, allowed.melee);
}

// A friend who has left counts here, too. Or he would come back after the lessons with their limits on his moves.
void LimitMovesOfAll(const Tutorial::Abilities& allowed) {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->players) {
        const bool hasEverPlayed = hero->hasBeenInitialized;
        if (hasEverPlayed) LimitMoves(*hero, allowed);
    }
}

// Urns and gold can be broken too, but no task waits for that.
std::vector<Ref<DamageableObjectEnemy>> EnemiesOfRoom() {
    std::vector<Ref<DamageableObjectEnemy>> found = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
    std::erase_if(found, [](const auto& enemy) { return IsLifeless(enemy->damageInfo.source); });
    return found;
}

bool IsProgramEnding() {
    return !UIRoot::Get() || !World::FindInstance() || !SessionData::FindInstance();
}

bool HasRunDestroyedHeroes() {
    return std::ranges::count(Pupils(), nullptr) > 0;
}
}

bool Tutorial::blockingRightSide(TutorialStep tutorialStep) {
    return !std::ranges::count(std::array{Step::Any, Step::Map, Step::Start, Step::Dash}, tutorialStep);
}

// Gives the heroes the abilities that are allowed, and takes all others away.
void Tutorial::EnablePlayerPower(const Abilities& allowed) {
    for (const Ref<Hero>& hero : Pupils()) {
        AllowGrenades(*hero, allowed.grenades);
        AllowSuperPower(*hero, allowed.superPower);
    }
    LimitMovesOfAll(allowed);
}

void Tutorial::LiftLimits() {
    EnablePlayerPower(kEverything);
    EnableCombos(true);
}

// The lessons end at once, wherever the heroes are in them.
void Tutorial::SkipTutorial(bool goToNextWorld) {
    World& world = *World::FindInstance();
    if (!world.isTutorial) return;
    TutorialUI::SetProgress(Progress::NumSteps);
    LiftLimits();
    TutorialUI& window = *UIRoot::Get()->TutorialUI();
    if (window.Object().IsActive()) window.DisableTutorial();
    if (goToNextWorld) world.GoToNextWorld();
}

// Called when the page begins. One of its lessons may be the place where the heroes start, and puts them there.
void Tutorial::CheckMovePlayerHere() const {
    if (!movePlayerHere) return;
    for (const Ref<Hero>& hero : Pupils()) {
        PlaceHero(*hero, Position(), kBetweenHeroes * float(hero->playerIndex));
        hero->alignWithGround = true;
    }
}

void Tutorial::Created() {
    if (arrow) arrow->SetActive(false);
}

// The profile knows that there were lessons in this run. A friend online keeps his own progress in them: he may have
// finished them long ago.
static void NoteThatLessonsAreOn() {
    GameData::FindInstance()->wasTutorialInCurrentSession = true;
    if (TorvexMultiplayer::IsHost()) TutorialUI::SetProgress(Progress::Initial);
}

// The heroes have come into the room, and the lesson begins.
void Tutorial::Start() {
    if (enemies.empty()) enemies = EnemiesOfRoom();
    zones = FindAllIn<Tutorial>(Scenes::Active());
    tutorialUI = UIRoot::Get()->TutorialUI();
    tutorialUI->Object().SetActive(true);
    resetTimer = timeToReset;
    NoteThatLessonsAreOn();
    ShutExits();
    Texts::WhenLanguageChanged().Add(*this, [this] {
        if (isActive && !taskDone && Object().IsActive()) UpdatePlayerActionPopupText();
    });
}

// Nobody goes back to the last lesson, which is to the left. Most lessons also keep the way on shut.
void Tutorial::ShutExits() {
    for (const Ref<LevelEntrance>& exit : FindAllIn<LevelEntrance>(Scenes::Active())) {
        const bool isOpenWayBack = exit->direction == Direction::Left && exit->IsEnabled();
        const bool isWayOn = exit->direction == Direction::Right;
        if (isOpenWayBack) ShutWayBack(*exit);
        if (isWayOn && blockingRightSide(step) && !blockadeWall) ShutWayOn(exit);
    }
}

// The gate opens when the lesson's task is done.
void Tutorial::ShutWayOn(const Ref<LevelEntrance>& exit) {
    exit->SetEnabled(false);
    const Ref<SceneObject> gate = PrefabReference::GetPrefab("DoorBlocker_Tutorial_Right");
    blockadeWall = Instantiate(gate, exit->Position() + kGateAhead)->GetComponent<BlockadeWall>();
    blockadeWall->levelEntrance = exit;
}

// The heroes can do what the lesson is about. If that has a place on the HUD, it is pointed out there.
void Tutorial::GiveAbilities() const {
    EnableCombos(step == Step::Combo);
    for (const auto& given : kAbilities)
        if (given.step == step) EnablePlayerPower(given.allowed);
    if (step == Step::Grenades) TellSlots(&InGameUI::grenadeAdd, "New");
    if (step == Step::Superpower) TellSlots(&InGameUI::superPowerAdd, "New");
}

// The heroes can do what the lesson is about as soon as they are in its room, and may do its task at once. Its text is
// shown when they cross its line.
void Tutorial::Update() {
    TeachNewPupils();
    const bool isOnlyStamp = isDoneIndicator;
    if (isOnlyStamp && IsCrossed()) return StampFormerLesson(); // and has nothing to teach itself
    if (!isActive && IsCrossed()) TryToActivate();
    if (isActive) HealWhenHurt();
    FollowControls();
    WatchTask();
}

// Some lines have no text of their own. Whoever crosses them has done the lesson before, and its window says so.
void Tutorial::StampFormerLesson() {
    tutorialUI->doneAnimator->SetBool("Visible", true);
    Object().SetActive(false);
}

// Gives the lesson's abilities to all heroes when they have come into its room, and again when a friend joins them
// there.
void Tutorial::TeachNewPupils() {
    const size_t pupils = Pupils().size();
    const bool hasSomebodyCome = pupils > taughtPupils;
    taughtPupils = pupils;
    if (hasSomebodyCome && !taskDone) GiveAbilities();
}

// The hints name buttons, so they change when a player takes another device or changes an option.
void Tutorial::FollowControls() {
    const int withPad = int(std::ranges::count_if(Pupils(), [](const Ref<Hero>& hero) { return hero->usesPad; }));
    const std::pair controls{withPad, GameOptions::FindInstance()->autoJumpDownEnabled};
    const bool haveChanged = controls != hintedControls;
    hintedControls = controls;
    if (haveChanged && isActive && !taskDone) UpdatePlayerActionPopupText();
}

bool Tutorial::IsCrossed() const {
    return std::ranges::any_of(Pupils(), [this](const Ref<Hero>& hero) { return HasCrossed(*hero); });
}

// A hero has crossed the line when he is on its far side. Upwards he must also be unhurt.
bool Tutorial::HasCrossed(const Hero& hero) const {
    const Vec3 beyond = hero.Position() - Position();
    if (setup == Setup::Horizontal) return beyond.x >= 0;
    if (setup == Setup::VerticalLower) return beyond.y <= 0;
    const bool isUnhurt = hero.playerData.Health >= hero.playerData.MaxHealth;
    return beyond.y >= 0 && isUnhurt;
}

// The heroes have crossed the line. Whoever comes back from further on isn't taught again.
void Tutorial::TryToActivate() {
    if (isCheckpoint) EndLessonsToTheLeft();
    if (!HaveHeroesBeenFurther()) Activate();
}

void Tutorial::EndLessonsToTheLeft() const {
    for (const Ref<Tutorial>& other : zones)
        if (other->Position().x < Position().x) other->isActive = false;
}

// The lessons follow each other from left to right.
bool Tutorial::HaveHeroesBeenFurther() const {
    return std::ranges::any_of(
        zones, [this](const auto& other) { return other->isActive && other->Position().x >= Position().x; });
}

bool Tutorial::IsInWindow() const {
    return tutorialUI->previousTextSet == popupText;
}

// The lesson of this line begins, and the window shows its text.
void Tutorial::Activate() {
    isActive = true;
    if (OnlyClosesWindow()) {
        tutorialUI->HideWindow();
    } else if (!IsInWindow()) {
        tutorialUI->FillInTextBoxAnim(popupText, popupText2, popupText + "Title", videoStaticImage);
        tutorialUI->previousTextSet = popupText;
        tutorialUI->ShowWindow();
    }
    UpdatePlayerActionPopupText();
}

// Writes above each hero of this device which button the lesson is about.
void Tutorial::UpdatePlayerActionPopupText() const {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers)
        ShowHint(*hero, hero->isLocalPlayer ? HintFor(*hero) : "");
}

// Returns the button on the hero's device, and then the words about it. Either may be missing, or both.
std::string Tutorial::HintFor(const Hero& hero) const {
    if (OnlyClosesWindow()) return "";
    const bool needsJumpToo = NeedsDownAndJump(popupText);
    std::string button = hero.usesPad ? playerActionIconPad : playerActionIconKeyboard;
    if (needsJumpToo) button += " + #Jump#";
    const std::string words = playerActionTextTag.empty() ? "" : LocalizedText(playerActionTextTag);
    if (button.empty() && words.empty()) return "";
    const bool areWordsBelow = playerActionNewLine || needsJumpToo;
    return button + (areWordsBelow ? "\n" : " ") + words;
}

// Heals the heroes once somebody has been hurt for a while.
void Tutorial::HealWhenHurt() {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers) {
        const bool isHurt = hero->playerData.Health < hero->playerData.MaxHealth;
        if (isHurt) resetTimer -= Time::Delta(); // two who are hurt wait half as long
    }
    const bool haveWaitedLongEnough = resetTimer < 0;
    if (!haveWaitedLongEnough) return;
    resetTimer = timeToReset;
    HealHeroes();
}

// In the lesson about combos the heroes also count from 0 again.
void Tutorial::HealHeroes() const {
    SessionData& session = *SessionData::FindInstance();
    for (const Ref<Hero>& hero : session.alivePlayers) {
        session.AddHP(hero, hero->playerData.MaxHealth);
        if (step == Step::Combo) hero->comboSystem->actualCombo = 0;
    }
}

// Ends the lesson when the heroes have done what it asks for.
void Tutorial::WatchTask() {
    KeepTaskPossible();
    if (step == Step::Ink) {
        if (isActive) WatchInk();
    } else if (!taskDone && IsTaskDone()) {
        const bool isLastAbility = step == Step::Superpower; // the heroes have learnt them all one by one
        if (isLastAbility) EnablePlayerPower(kEverything);
        TaskDone();
    }
}

void Tutorial::KeepTaskPossible() const {
    if (step == Step::Combo) EnableCombos(true); // another lesson in this room may have forbidden them
    if (step == Step::Grenades)                  // whoever misses can throw another one
        for (const Ref<Hero>& hero : Pupils()) EnsureOneUsage(*hero->GetComponent<Granades>());
}

// Says whether the heroes have done what the lesson asks for. Some lessons ask for nothing, and about the one with ink
// WatchInk decides.
bool Tutorial::IsTaskDone() const {
    const auto anyPupil = [](auto does) { return std::ranges::any_of(Pupils(), does); };
    switch (step) {
    case Step::Dash: return anyPupil([](const auto& hero) { return hero->isDashing && hero->isOnGround; });
    case Step::AirDash: return anyPupil([](const auto& hero) { return hero->isDashing && !hero->isOnGround; });
    case Step::Combo: return std::ranges::all_of(enemies, IsBeaten);
    default: return blockadeWall && HaveHeroesFoughtAsTaught(); // a lesson that keeps no way shut asks for nothing
    }
}

// The heroes must have used the weapon that the lesson is about. If all enemies have died in some other way, that will
// do, or the heroes would be shut in.
bool Tutorial::HaveHeroesFoughtAsTaught() const {
    const bool isOneBeaten = std::ranges::any_of(enemies, IsBeaten);
    const bool isNobodyLeftToKill = !enemies.empty() && std::ranges::all_of(enemies, IsBeaten);
    switch (step) {
    case Step::Shooting: return isOneBeaten; // in whatever way
    case Step::Superpower: return HasHappenedInRun(StatsNames::SuperpowerUsed);
    case Step::Grenades: return isNobodyLeftToKill || HasHappenedInRun(StatsNames::KillsWithGrenades);
    case Step::Stomp: return isNobodyLeftToKill || HasHappenedInRun(StatsNames::StompKills);
    case Step::Melee: return isNobodyLeftToKill || (isOneBeaten && HasHappenedInRun(StatsNames::MeleeKills));
    default: return false;
    }
}

// The heroes have to beat the enemies and collect the ink that these drop.
void Tutorial::WatchInk() {
    NoteInkAtBeginning();
    const bool areEnemiesBeaten = std::ranges::all_of(enemies, IsBeaten);
    if (taskDone || !areEnemiesBeaten) return;
    if (!IsInkGone()) return ShowWhereInkLies();
    TaskDone();
    SetShown(arrow, false);
}

void Tutorial::NoteInkAtBeginning() {
    const bool isNoted = initialInkValue >= 0;
    if (!isNoted) initialInkValue = GameData::FindInstance()->ink();
}

// Returns whether the heroes have collected the ink, or left it lying until it has dried up.
bool Tutorial::IsInkGone() const {
    const bool isCollected = GameData::FindInstance()->ink() > initialInkValue + kInkToBeat;
    const bool hasDriedUp = secondsInkLies > kInkIsGoneAfter;
    return isCollected || hasDriedUp;
}

// The enemies have dropped ink, and after a while an arrow points at it.
void Tutorial::ShowWhereInkLies() {
    secondsInkLies += Time::Delta();
    SetShown(arrow, secondsInkLies > kArrowAfter);
}

// The heroes have done the lesson's task. The way on opens, and the window is stamped as done.
void Tutorial::TaskDone() {
    const Ref<BlockadeWall> wall = blockadeWall;
    blockadeWall = nullptr;
    if (wall) DeactivateWall(*wall);
    taskDone = true;
    if (!IsInWindow()) return; // the heroes have run on to another lesson
    tutorialUI->doneAnimator->SetBool("Visible", true);
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers) ShowHint(*hero, "");
}

// The lesson's room is switched off. That also happens before the heroes have ever come there, and when the program or
// the run ends. Otherwise they are leaving it.
void Tutorial::Disabled() {
    const bool haveHeroesComeHere = bool(tutorialUI); // Start, which finds it, waits for them
    const bool areHeroesLeaving = haveHeroesComeHere && !IsProgramEnding() && !HasRunDestroyedHeroes();
    if (areHeroesLeaving) FinishLesson();
}

// The heroes leave the lesson's room, and get what they need for the next one.
void Tutorial::FinishLesson() {
    switch (step) {
    case Step::Map:
        if (TutorialUI::Progress() == Progress::Map) LeadIntoBook();
        break;
    case Step::Stomp: RefillGrenades(); break;
    case Step::Grenades: StopPointingAtGrenades(); break;
    case Step::Melee:
        if (GameData::FindInstance()->singleTutorialLevelGenerated) FinishSingleRoom();
        break;
    default: break;
    }
}

// The heroes go on to the first page of the book, with grenades and super power. There the window explains the map.
void Tutorial::LeadIntoBook() {
    RefillGrenades();
    for (const Ref<Hero>& hero : Pupils()) EnsureOneUsage(*hero->superPowers.at(0));
    tutorialUI->FillInTextBoxAnim("Tutorial.Map", "", "Tutorial.MapTitle", tutorialUI->tutorialMapImage);
    tutorialUI->ShowWindow();
    World::additiveElementsLoaded = false; // so that the book's shared scenes are loaded instead of the tutorial's
}

// The heroes leave a tutorial that has only one room, so no other lesson follows. But only if they have done the room's
// task, the tutorial counts as completed.
void Tutorial::FinishSingleRoom() {
    TutorialUI::SetProgress(Progress::NumSteps);
    if (taskDone) CompleteTutorial();
}

// From now on the run goes on like any other.
void Tutorial::CompleteTutorial() const {
    GameData& profile = *GameData::FindInstance();
    profile.singleTutorialLevelGenerated = false;
    profile.wasTutorialCompleted = true;
    World::FindInstance()->isTutorial = false;
    World::additiveElementsLoaded = false; // so that the next page's shared scenes are loaded
    LiftLimits();
    tutorialUI->HideWindow();
}
COMPONENT(Tutorial)
