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
constexpr float kArrowAfter = 2.5f;   // seconds
constexpr float kInkIsGoneAfter = 20; // seconds: it has dried up then, and the heroes would be shut in

// What the heroes can do in a lesson's room. The other steps leave that as it is.
constexpr struct {
    Step step;
    bool grenades = false, superPower = false, stomp = false, dash = false, shooting = false, melee = false;
} kAbilities[] = {{.step = Step::Start, .shooting = true},
                  {.step = Step::Dash, .dash = true, .shooting = true},
                  {.step = Step::AirDash, .dash = true, .shooting = true},
                  {.step = Step::Grenades, .grenades = true, .dash = true},
                  {.step = Step::Melee, .dash = true, .melee = true},
                  {.step = Step::Stomp, .stomp = true, .dash = true},
                  {.step = Step::Superpower, .superPower = true, .dash = true},
                  {Step::Combo, true, true, true, true, true, true}};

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

void EnableEverything() {
    Tutorial::EnablePlayerPower(true, true, true, true, true, true);
}

void GiveOneUsage(SuperPower& power) {
    power.availableUsages = std::max(power.availableUsages, 1);
}

void RefillGrenades() {
    for (const Ref<Hero>& hero : Pupils()) hero->GetComponent<Granades>()->RestackGrenades(false);
}

void ShowSlot(Slots slots, const Hero& hero, bool isShown) {
    (UIRoot::Get()->InGameUI().Get()->*slots).at(size_t(hero.playerIndex))->Parent()->SetActive(isShown);
}

void TellSlots(Slots slots, AnimatorName trigger) {
    for (const Ref<SceneObject>& slot : UIRoot::Get()->InGameUI().Get()->*slots)
        if (const Ref<Animator> rays = slot->GetComponent<Animator>()) rays->SetTrigger(trigger);
}

void ShowHint(const Hero& hero, const std::string& text) {
    if (const auto bubble = hero.GetComponentInChildren<PlayerActionPopup>()) bubble->SetPopupText(text);
}

void DeactivateWall(BlockadeWall& wall) {
    if (wall.levelEntrance) wall.levelEntrance->SetEnabled(true);
    wall.DestroyBlockade();
}

// The window goes on with the map on the first page of the book.
void AnnounceMapLesson(TutorialUI& window) {
    RefillGrenades();
    for (const Ref<Hero>& hero : Pupils()) GiveOneUsage(*hero->superPowers.at(0));
    window.FillInTextBoxAnim("Tutorial.Map", "", "Tutorial.MapTitle", window.tutorialMapImage);
    window.ShowWindow();
    World::additiveElementsLoaded = false;
}
}

bool Tutorial::blockingRightSide(TutorialStep tutorialStep) {
    return !std::ranges::count(std::array{Step::Any, Step::Map, Step::Start, Step::Dash}, tutorialStep);
}

void Tutorial::EnablePlayerPower(bool grenades, bool superPower, bool stomp, bool dash, bool shooting, bool melee) {
    for (const Ref<Hero>& hero : Pupils()) {
        ShowSlot(&InGameUI::grenadeAdd, *hero, grenades);
        Granades& pouch = *hero->GetComponent<Granades>();
        if (grenades)
            pouch.RestackGrenades(false);
        else
            pouch.availableUsages = 0;

        ShowSlot(&InGameUI::superPowerAdd, *hero, superPower);
        SuperPower& power = *hero->superPowers.at(0);
        power.availableUsages = superPower ? std::max(power.availableUsages, 1) : 0;
    }
    // A friend who has left counts too, or would come back later with a lesson's limits.
    for (const Ref<Hero>& hero : SessionData::FindInstance()->players) {
        if (!hero->hasBeenInitialized) continue;
        hero->tutorialBlockStomping = !stomp;
        hero->playerWeaponController->tutorialBlockShooting = !shooting;
        hero->tutorialBlockDashing = !dash;
        hero->tutorialBlockMelee = !melee;
        for (const char* part : {"Sword_01", "Sword_01_Magic"})
            for (const Ref<SpriteRenderer>& blade : hero->GetSpritesToSwapByName(part, ItemType::Melee))
                blade->SetEnabled(melee);
    }
}

void Tutorial::LiftLimits() {
    EnableEverything();
    EnableCombos(true);
}

void Tutorial::SkipTutorial(bool goToNextWorld) {
    World& world = *World::FindInstance();
    if (!world.isTutorial) return;
    TutorialUI::SetProgress(Progress::NumSteps);
    LiftLimits();
    if (TutorialUI& window = *UIRoot::Get()->TutorialUI(); window.Object().IsActive()) window.DisableTutorial();
    if (goToNextWorld) world.GoToNextWorld();
}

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

void Tutorial::Start() {
    const auto inRoom = FindAllIn<DamageableObjectEnemy>(Scenes::Active());
    if (enemies.empty()) // urns and gold can be broken too, but no task waits for that
        std::ranges::copy_if(inRoom, std::back_inserter(enemies),
                             [](const auto& enemy) { return !IsLifeless(enemy->damageInfo.source); });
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

void Tutorial::ShutExits() {
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active())) {
        if (entrance->direction == Direction::Left && entrance->IsEnabled()) {
            entrance->SetEnabled(false);
            Instantiate(PrefabReference::GetPrefab("DoorBlocker_Tutorial"), entrance->Position() + kGateBehind);
        } else if (entrance->direction == Direction::Right && blockingRightSide(step) && !blockadeWall) {
            entrance->SetEnabled(false);
            const Ref<SceneObject> gate = PrefabReference::GetPrefab("DoorBlocker_Tutorial_Right");
            blockadeWall = Instantiate(gate, entrance->Position() + kGateAhead)->GetComponent<BlockadeWall>();
            blockadeWall->levelEntrance = entrance;
        }
    }
}

void Tutorial::GiveAbilities() const {
    EnableCombos(step == Step::Combo);
    for (const auto& given : kAbilities)
        if (given.step == step)
            EnablePlayerPower(given.grenades, given.superPower, given.stomp, given.dash, given.shooting, given.melee);
    if (step == Step::Grenades) TellSlots(&InGameUI::grenadeAdd, "New");
    if (step == Step::Superpower) TellSlots(&InGameUI::superPowerAdd, "New");
}

void Tutorial::Update() {
    const size_t pupils = Pupils().size(); // a friend may join in the middle of a lesson
    if (std::exchange(taughtPupils, pupils) < pupils && !taskDone) GiveAbilities();
    if (isDoneIndicator && IsCrossed()) {
        tutorialUI->doneAnimator->SetBool("Visible", true);
        return Object().SetActive(false);
    }
    if (!isActive && IsCrossed()) TryToActivate();
    if (isActive) HealWhenHurt();
    const int withPad = int(std::ranges::count_if(Pupils(), [](const Ref<Hero>& hero) { return hero->usesPad; }));
    const std::pair controls{withPad, GameOptions::FindInstance()->autoJumpDownEnabled};
    if (std::exchange(hintedControls, controls) != controls && isActive && !taskDone) UpdatePlayerActionPopupText();
    WatchTask();
}

bool Tutorial::IsCrossed() const {
    return std::ranges::any_of(Pupils(), [&](const Ref<Hero>& hero) {
        const Vec3 beyond = hero->Position() - Position();
        if (setup == Setup::Horizontal) return beyond.x >= 0;
        return setup == Setup::VerticalLower ? beyond.y <= 0
                                             : beyond.y >= 0 && hero->playerData.Health >= hero->playerData.MaxHealth;
    });
}

// A zone stays silent once the heroes have got to one further on.
void Tutorial::TryToActivate() {
    bool isPassed = false;
    for (const Ref<Tutorial>& zone : zones) {
        if (zone->Position().x >= Position().x)
            isPassed |= zone->isActive;
        else if (isCheckpoint)
            zone->isActive = false;
    }
    if (!isPassed) Activate();
}

void Tutorial::Activate() {
    isActive = true;
    if (popupText.empty()) {
        tutorialUI->HideWindow();
    } else if (tutorialUI->previousTextSet != popupText) {
        tutorialUI->FillInTextBoxAnim(popupText, popupText2, popupText + "Title", videoStaticImage);
        tutorialUI->previousTextSet = popupText;
        tutorialUI->ShowWindow();
    }
    UpdatePlayerActionPopupText();
}

void Tutorial::UpdatePlayerActionPopupText() const {
    const std::string words = playerActionTextTag.empty() ? "" : LocalizedText(playerActionTextTag);
    const bool dropsByJump = popupText == "Tutorial.Drop" && !GameOptions::FindInstance()->autoJumpDownEnabled;
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers) {
        const std::string button =
            (hero->usesPad ? playerActionIconPad : playerActionIconKeyboard) + (dropsByJump ? " + #Jump#" : "");
        const bool hasHint = !popupText.empty() && hero->isLocalPlayer && !(button.empty() && words.empty());
        ShowHint(*hero, hasHint ? button + (playerActionNewLine || dropsByJump ? "\n" : " ") + words : "");
    }
}

void Tutorial::HealWhenHurt() {
    SessionData& session = *SessionData::FindInstance();
    for (const Ref<Hero>& hero : session.alivePlayers)
        if (hero->playerData.Health < hero->playerData.MaxHealth) resetTimer -= Time::Delta();
    if (resetTimer >= 0) return;
    resetTimer = timeToReset;
    for (const Ref<Hero>& hero : session.alivePlayers) {
        session.AddHP(hero, hero->playerData.MaxHealth);
        if (step == Step::Combo) hero->comboSystem->actualCombo = 0;
    }
}

void Tutorial::WatchTask() {
    if (step == Step::Combo) EnableCombos(true);
    if (step == Step::Grenades)
        for (const Ref<Hero>& hero : Pupils()) GiveOneUsage(*hero->GetComponent<Granades>());
    if (step == Step::Ink && isActive) WatchInk();
    if (taskDone) return;

    const auto dashes = [this](const Ref<Hero>& hero) {
        return hero->isDashing && hero->isOnGround == (step == Step::Dash);
    };
    // Enemies who have all died in some other way must not leave the heroes shut in.
    const auto hasKilled = [this](StatsNames kills) {
        return HasHappened(kills) || (!enemies.empty() && std::ranges::all_of(enemies, IsBeaten));
    };
    bool isDone = false;
    switch (step) {
    case Step::Dash:
    case Step::AirDash: isDone = std::ranges::any_of(Pupils(), dashes); break;
    case Step::Combo: isDone = std::ranges::all_of(enemies, IsBeaten); break;
    case Step::Grenades: isDone = blockadeWall && hasKilled(StatsNames::KillsWithGrenades); break;
    case Step::Superpower: isDone = blockadeWall && HasHappened(StatsNames::SuperpowerUsed); break;
    case Step::Stomp: isDone = blockadeWall && hasKilled(StatsNames::StompKills); break;
    case Step::Shooting: isDone = blockadeWall && std::ranges::any_of(enemies, IsBeaten); break;
    case Step::Melee:
        isDone = blockadeWall && std::ranges::any_of(enemies, IsBeaten) && hasKilled(StatsNames::MeleeKills);
        break;
    default: break;
    }
    if (!isDone) return;
    if (step == Step::Superpower) EnableEverything();
    TaskDone();
}

void Tutorial::WatchInk() {
    const int ink = GameData::FindInstance()->ink();
    if (initialInkValue < 0) initialInkValue = ink;
    if (taskDone || !std::ranges::all_of(enemies, IsBeaten)) return;
    if (ink > initialInkValue + kInkToBeat || timer > kInkIsGoneAfter) TaskDone();
    timer += Time::Delta();
    if (arrow) arrow->SetActive(!taskDone && timer > kArrowAfter);
}

void Tutorial::TaskDone() {
    if (const Ref<BlockadeWall> wall = std::exchange(blockadeWall, nullptr)) DeactivateWall(*wall);
    taskDone = true;
    if (tutorialUI->previousTextSet != popupText) return; // the heroes have run on, and the window shows another lesson
    tutorialUI->doneAnimator->SetBool("Visible", true);
    for (const Ref<Hero>& hero : SessionData::FindInstance()->alivePlayers) ShowHint(*hero, "");
}

// Ends the lesson when its room is left. The room also sleeps before the heroes have come, and goes with the run or the
// program.
void Tutorial::Disabled() {
    if (!tutorialUI || !UIRoot::Get() || !World::FindInstance() || !SessionData::FindInstance()) return;
    if (std::ranges::count(Pupils(), nullptr)) return;
    if (step == Step::Map && TutorialUI::Progress() == Progress::Map) AnnounceMapLesson(*tutorialUI);
    if (step == Step::Stomp) RefillGrenades();
    if (step == Step::Grenades) {
        const bool isFull = SessionData::FindInstance()->player->GetComponent<Granades>()->CheckIfMaxGrenades();
        TellSlots(&InGameUI::grenadeAdd, isFull ? "Full" : "Idle");
    }
    if (step == Step::Melee && GameData::FindInstance()->singleTutorialLevelGenerated) FinishSingleRoom();
}

// A tutorial of one room ends with its melee lesson.
void Tutorial::FinishSingleRoom() const {
    TutorialUI::SetProgress(Progress::NumSteps);
    if (!taskDone) return;
    GameData& profile = *GameData::FindInstance();
    profile.singleTutorialLevelGenerated = World::additiveElementsLoaded = World::FindInstance()->isTutorial = false;
    profile.wasTutorialCompleted = true;
    LiftLimits();
    tutorialUI->HideWindow();
}
COMPONENT(Tutorial)
