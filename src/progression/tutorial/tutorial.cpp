#include "progression/tutorial.h"

#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "combat/player_weapon_controller.h"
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

bool HasHappened(StatsNames stat) {
    return SessionData::FindInstance()->heroStats[stat] > 0;
}

bool IsBeaten(const Ref<DamageableObjectEnemy>& enemy) {
    return !enemy || enemy->isDead;
}

void EnableCombos(bool enabled) {
    for (const Ref<Hero>& hero : SessionData::FindInstance()->players)
        if (hero->comboSystem) hero->comboSystem->comboDisabled = !enabled;
}

void GiveOneUsage(SuperPower& power) {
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
        GiveOneUsage(power);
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

// The heroes go on to the first page of the book, where the window explains the map.
void AnnounceMapLesson(TutorialUI& window) {
    window.FillInTextBoxAnim("Tutorial.Map", "", "Tutorial.MapTitle", window.tutorialMapImage);
    window.ShowWindow();
}

// Urns and gold can be broken too, but no task waits for that.
std::vector<Ref<DamageableObjectEnemy>> LivingEnemiesOfRoom() {
    std::vector<Ref<DamageableObjectEnemy>> found = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
    std::erase_if(found, [](const auto& enemy) { return IsLifeless(enemy->damageInfo.source); });
    return found;
}
}

bool Tutorial::blockingRightSide(TutorialStep tutorialStep) {
    return !std::ranges::count(std::array{Step::Any, Step::Map, Step::Start, Step::Dash}, tutorialStep);
}

// From now on the heroes can do what is allowed, and nothing else.
void Tutorial::EnablePlayerPower(const Abilities& allowed) {
    for (const Ref<Hero>& hero : Pupils()) {
        AllowGrenades(*hero, allowed.grenades);
        AllowSuperPower(*hero, allowed.superPower);
    }
    // A friend who has left counts too, or would come back later with a lesson's limits.
    for (const Ref<Hero>& hero : SessionData::FindInstance()->players) {
        const bool hasEverPlayed = hero->hasBeenInitialized;
        if (hasEverPlayed) LimitMoves(*hero, allowed);
    }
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

// The heroes may have to begin the page at this line.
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

// The heroes have come into the room, and the lesson begins.
void Tutorial::Start() {
    if (enemies.empty()) enemies = LivingEnemiesOfRoom();
    zones = FindAllIn<Tutorial>(Scenes::Active());
    tutorialUI = UIRoot::Get()->TutorialUI();
    tutorialUI->Object().SetActive(true);
    resetTimer = timeToReset;
    // A friend online keeps his own progress: he may have finished the tutorial long ago.
    if (TorvexMultiplayer::IsHost()) TutorialUI::SetProgress(Progress::Initial);
    ShutExits();
    GameData::FindInstance()->wasTutorialInCurrentSession = true;
    Texts::WhenLanguageChanged().Add(*this, [this] {
        if (isActive && !taskDone && Object().IsActive()) UpdatePlayerActionPopupText();
    });
}

// Nobody goes back to the last lesson. Most lessons also keep the way on shut until their task is done.
void Tutorial::ShutExits() {
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active())) {
        const bool isOpenWayBack = entrance->direction == Direction::Left && entrance->IsEnabled();
        const bool isWayOn = entrance->direction == Direction::Right;
        if (isOpenWayBack) {
            entrance->SetEnabled(false);
            Instantiate(PrefabReference::GetPrefab("DoorBlocker_Tutorial"), entrance->Position() + kGateBehind);
        } else if (isWayOn && blockingRightSide(step) && !blockadeWall) {
            entrance->SetEnabled(false);
            const Ref<SceneObject> gate = PrefabReference::GetPrefab("DoorBlocker_Tutorial_Right");
            blockadeWall = Instantiate(gate, entrance->Position() + kGateAhead)->GetComponent<BlockadeWall>();
            blockadeWall->levelEntrance = entrance;
        }
    }
}

// The heroes can do what the lesson is about. If that has a place on the HUD, it is pointed out there.
void Tutorial::GiveAbilities() const {
    EnableCombos(step == Step::Combo);
    for (const auto& given : kAbilities)
        if (given.step == step) EnablePlayerPower(given.allowed);
    if (step == Step::Grenades) TellSlots(&InGameUI::grenadeAdd, "New");
    if (step == Step::Superpower) TellSlots(&InGameUI::superPowerAdd, "New");
}

// A lesson begins when the heroes cross its line in the room, and is over when they have done its task.
void Tutorial::Update() {
    TeachNewPupils();
    const bool stampsLessonAsDone = isDoneIndicator && IsCrossed(); // some lines are there for nothing else
    if (stampsLessonAsDone) {
        tutorialUI->doneAnimator->SetBool("Visible", true);
        return Object().SetActive(false);
    }
    if (!isActive && IsCrossed()) TryToActivate();
    if (isActive) HealWhenHurt();
    FollowControls();
    WatchTask();
}

// Gives the lesson's abilities to all when it begins, and again when a friend joins in the middle of it.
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

// The heroes have crossed the line. It stays silent if they have been further on already. A checkpoint ends the lessons
// of all lines before it.
void Tutorial::TryToActivate() {
    const auto isBefore = [this](const Tutorial& other) { return other.Position().x < Position().x; };
    if (isCheckpoint)
        for (const Ref<Tutorial>& other : zones)
            if (isBefore(*other)) other->isActive = false;
    const bool haveBeenFurther =
        std::ranges::any_of(zones, [&](const auto& other) { return other->isActive && !isBefore(*other); });
    if (!haveBeenFurther) Activate();
}

// The lesson of this line begins, and the window shows its text.
void Tutorial::Activate() {
    isActive = true;
    const bool isTextNew = tutorialUI->previousTextSet != popupText;
    if (popupText.empty()) {
        tutorialUI->HideWindow();
    } else if (isTextNew) {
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
    const bool teachesNothing = popupText.empty();
    if (teachesNothing) return "";
    const bool isAboutDropping = popupText == "Tutorial.Drop";
    const bool needsJumpToo = isAboutDropping && !GameOptions::FindInstance()->autoJumpDownEnabled;

    std::string button = hero.usesPad ? playerActionIconPad : playerActionIconKeyboard;
    if (needsJumpToo) button += " + #Jump#";
    const std::string words = playerActionTextTag.empty() ? "" : LocalizedText(playerActionTextTag);
    if (button.empty() && words.empty()) return "";
    const bool areWordsBelow = playerActionNewLine || needsJumpToo;
    return button + (areWordsBelow ? "\n" : " ") + words;
}

// Heals the heroes once somebody has been hurt for a while. In the lesson about combos they then count from 0 again.
void Tutorial::HealWhenHurt() {
    SessionData& session = *SessionData::FindInstance();
    for (const Ref<Hero>& hero : session.alivePlayers) {
        const bool isHurt = hero->playerData.Health < hero->playerData.MaxHealth;
        if (isHurt) resetTimer -= Time::Delta(); // two who are hurt wait half as long
    }
    const bool haveWaitedLongEnough = resetTimer < 0;
    if (!haveWaitedLongEnough) return;
    resetTimer = timeToReset;
    for (const Ref<Hero>& hero : session.alivePlayers) {
        session.AddHP(hero, hero->playerData.MaxHealth);
        if (step == Step::Combo) hero->comboSystem->actualCombo = 0;
    }
}

// Notices when the heroes have done what the lesson asks for.
void Tutorial::WatchTask() {
    KeepTaskPossible();
    if (step == Step::Ink && isActive) WatchInk();
    if (taskDone || !IsTaskDone()) return;
    if (step == Step::Superpower) EnablePlayerPower(kEverything);
    TaskDone();
}

void Tutorial::KeepTaskPossible() const {
    if (step == Step::Combo) EnableCombos(true); // another lesson in this room may have forbidden them
    if (step == Step::Grenades)                  // whoever misses can throw another one
        for (const Ref<Hero>& hero : Pupils()) GiveOneUsage(*hero->GetComponent<Granades>());
}

// Answers for the tasks that a hero does in a moment. WatchInk decides about the ink, which takes a while.
bool Tutorial::IsTaskDone() const {
    const auto anyPupil = [](auto does) { return std::ranges::any_of(Pupils(), does); };
    if (step == Step::Dash) return anyPupil([](const auto& hero) { return hero->isDashing && hero->isOnGround; });
    if (step == Step::AirDash) return anyPupil([](const auto& hero) { return hero->isDashing && !hero->isOnGround; });
    if (step == Step::Combo) return std::ranges::all_of(enemies, IsBeaten);

    const bool isWayShut = bool(blockadeWall);
    if (!isWayShut) return false; // the other tasks are there to open it
    const bool isOneBeaten = std::ranges::any_of(enemies, IsBeaten);
    // Enemies who have all died in some other way must not leave the heroes shut in.
    const bool isNobodyLeftToKill = !enemies.empty() && std::ranges::all_of(enemies, IsBeaten);
    switch (step) {
    case Step::Shooting: return isOneBeaten;
    case Step::Superpower: return HasHappened(StatsNames::SuperpowerUsed);
    case Step::Grenades: return isNobodyLeftToKill || HasHappened(StatsNames::KillsWithGrenades);
    case Step::Stomp: return isNobodyLeftToKill || HasHappened(StatsNames::StompKills);
    case Step::Melee: return isNobodyLeftToKill || (isOneBeaten && HasHappened(StatsNames::MeleeKills));
    default: return false;
    }
}

// The heroes have to collect the ink of the enemies whom they have beaten. When they leave it lying, an arrow shows it.
void Tutorial::WatchInk() {
    const int ink = GameData::FindInstance()->ink();
    const bool isFirstLook = initialInkValue < 0;
    if (isFirstLook) initialInkValue = ink;
    const bool areEnemiesBeaten = std::ranges::all_of(enemies, IsBeaten);
    if (taskDone || !areEnemiesBeaten) return;

    const bool isCollected = ink > initialInkValue + kInkToBeat;
    const bool hasDriedUp = timer > kInkIsGoneAfter;
    const bool isOver = isCollected || hasDriedUp;
    if (isOver) TaskDone();
    timer += Time::Delta(); // how long the ink has been lying
    const bool isLeftLying = !isOver && timer > kArrowAfter;
    if (arrow) arrow->SetActive(isLeftLying);
}

// Opens the way on, and stamps the lesson as done.
void Tutorial::TaskDone() {
    const Ref<BlockadeWall> wall = blockadeWall;
    blockadeWall = nullptr;
    if (wall) DeactivateWall(*wall);
    taskDone = true;
    const bool haveHeroesRunOn = tutorialUI->previousTextSet != popupText; // the window shows another lesson
    if (haveHeroesRunOn) return;
    tutorialUI->doneAnimator->SetBool("Visible", true);
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers) ShowHint(*hero, "");
}

// The heroes leave the lesson's room. But this is also called when the room falls asleep before they have come, and
// when it goes with the run or the program.
void Tutorial::Disabled() {
    const bool haveHeroesComeHere = bool(tutorialUI); // Start, which finds it, waits for them
    const bool isProgramEnding = !UIRoot::Get() || !World::FindInstance() || !SessionData::FindInstance();
    if (!haveHeroesComeHere || isProgramEnding) return;
    const bool hasRunTakenHeroes = std::ranges::count(Pupils(), nullptr) > 0;
    if (!hasRunTakenHeroes) FinishLesson();
}

// Some lessons leave something behind for the next room.
void Tutorial::FinishLesson() const {
    if (step == Step::Map && TutorialUI::Progress() == Progress::Map) {
        RefillGrenades();
        for (const Ref<Hero>& hero : Pupils()) GiveOneUsage(*hero->superPowers.at(0));
        AnnounceMapLesson(*tutorialUI);
        World::additiveElementsLoaded = false; // the book has its own
    }
    if (step == Step::Stomp) RefillGrenades();
    if (step == Step::Grenades) StopPointingAtGrenades();
    if (step == Step::Melee && GameData::FindInstance()->singleTutorialLevelGenerated) FinishSingleRoom();
}

// The heroes leave a tutorial that has only one room. No other lesson follows, but only who has learnt this one is
// through, and goes on as in any run.
void Tutorial::FinishSingleRoom() const {
    TutorialUI::SetProgress(Progress::NumSteps);
    const bool wasLearnt = taskDone;
    if (!wasLearnt) return;
    GameData& profile = *GameData::FindInstance();
    profile.singleTutorialLevelGenerated = false;
    profile.wasTutorialCompleted = true;
    World::FindInstance()->isTutorial = false;
    World::additiveElementsLoaded = false; // the next page has its own
    LiftLimits();
    tutorialUI->HideWindow();
}
COMPONENT(Tutorial)
