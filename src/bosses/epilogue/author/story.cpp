// What the last boss says before the fight, and how he ends.
#include "bosses/epilogue/author/mr_scrivo.h"
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/parts/render_line_to_point.h"
#include "coop/messages/enemy_messages.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/render/particle_system.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/placing.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/epilogue_arch.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/continue_prompt.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

namespace {
using Author = MrScrivo_MainBossStateMachine;

constexpr int kTextsInPart = 3;
constexpr float kTimeToRead = 0.2f; // seconds before a press counts
constexpr float kTabletReadingTime = 3, kTabletZoomTime = 0.8f, kCutsceneTime = 2.5f, kUntilOutro = 1.35f; // seconds
constexpr float kClipIsOver = 0.97f;
constexpr size_t kLinesToFirstHero = 3;

void HoldHeroes(bool areHeld) {
    GameOptions::FindInstance()->blockInput = areHeld;
    SessionData::CutsceneTakeoverControl(!areHeld);
}

void SpareHeroes() {
    BossStateMachine::DestroyBossAmmo();
    ComboSystem::Hold(ComboHold::Boss);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        hero->isInvulnerable = true;
}

void RecordStory(GameData::StoryVariant story) {
    if (BossStateMachine::Decides()) GameData::FindInstance()->ReachStory(story);
}

void WinRun() {
    if (std::exchange(SessionData::FindInstance()->isLastBossBeaten, true)) return;
    RecordStory(GameData::StoryVariant::EpilogueMainBoss);
    GameData::FindInstance()->Store(true, true); // the last pages may never come
}
}

std::string Author::StoryText(int part, int index) {
    return LocalizedText(Join("MRScrivo_MainBoss_StoryPart_", part, index));
}

void Author::Say(int part, int index) {
    if (std::exchange(said, {part, index}) != said) mrScrivoBgrText->text = StoryText(part, index);
}

void Author::SendProgress() const {
    if (Decides()) FinalBossFightProgressMessage::Send(*this);
}

void FinalBossFightProgressMessage::Send(const Author& boss) {
    SendValues(boss.Body()->objectID, boss.actualStoryPart,
               boss.FindStateByType<Author::StateStory>()->displayedStoryFragmentIndex,
               boss.FindStateByType<Author::StateEnd>()->displayedStoryFragmentIndex);
}

void FinalBossFightProgressMessage::Process() {
    const Ref<Author> boss = FindFirstIn<Author>(Scenes::Active());
    if (!boss || boss->GetStates().empty()) return;
    const int parts[] = {Author::kGreeting, Author::kAfterTablet, Author::kSecondFight, Author::kReplay};
    const auto isText = [](int index) {
        return index >= 0 && index <= kTextsInPart + 1;
    }; // two heroes may press at once
    if (!std::ranges::count(parts, actualStoryPart) || !isText(displayedStoryFragmentIndex) ||
        !isText(endDisplayedStoryFragmentIndex))
        throw GameError(Join(boss->Name(), " has no such text"));
    boss->actualStoryPart = actualStoryPart;
    const auto follow = [](Author::Speech& speech, int index) {
        if (std::exchange(speech.displayedStoryFragmentIndex, index) != index) speech.ProcessStoryProgress();
    };
    follow(*boss->FindStateByType<Author::StateStory>(), displayedStoryFragmentIndex);
    follow(*boss->FindStateByType<Author::StateEnd>(), endDisplayedStoryFragmentIndex);
}

bool Author::Speech::HasBeenRead() const {
    return After(kTimeToRead) && timeSinceLastClick > kTimeToRead;
}

void Author::Speech::GoOnAtPress() {
    for (int presses = ContinuePrompt::Presses(); presses > 0; --presses) {
        ++displayedStoryFragmentIndex;
        machine.SendProgress();
        ProcessStoryProgress();
    }
}

void Author::StateStory::OnEnter(State* previousState) {
    isAfterTablet = dynamic_cast<StateCutscene*>(previousState);
    displayedStoryFragmentIndex = 0;
    machine.mrScrivoBgrAnimator->SetBool("Visible", true);
    machine.ShowFigure(false);
    GameMaster::mainCamera->otherTarget =
        machine.bgrContinuePopup->Parent(); // all of his words, on narrow screens, too
    if (!previousState) machine.ShowBar(false);
    if (AreHeroesProtected()) TieLinesToHeroes();
}

void Author::StateStory::TieLinesToHeroes() const {
    const auto& heroes = SessionData::FindInstance()->alivePlayers;
    for (size_t i = 0; i < machine.lineRenderers.size(); ++i) {
        const Ref<RenderLineToPoint> line = machine.lineRenderers[i];
        const size_t target = i < kLinesToFirstHero ? 0 : 1;
        if (!line || target >= heroes.size()) continue;
        line->targetTransform = heroes[target]->playerCenter;
        line->Object().SetActive(true);
        if (target == 0) continue;
        line->SetPosition(heroes[0]->playerCenter->Position());
        line->Object().SetParent(heroes[0]->playerCenter);
    }
}

void Author::StateStory::Update() {
    if (WaitsForCutscene()) return;
    if (After(kTimeToRead)) machine.bgrContinuePopup->SetActive(true);
    const int lastText = machine.actualStoryPart == kReplay ? 0 : kTextsInPart - 1;
    machine.Say(machine.actualStoryPart, std::min(displayedStoryFragmentIndex, lastText));
    timeSinceLastClick += Time::Delta();
    if (HasBeenRead()) GoOnAtPress();
}

bool Author::StateStory::WaitsForCutscene() const {
    if (!machine.isSecondFight) return false;
    machine.secondFightCutscene->SetActive(true);
    Animator& cutscene = *machine.secondFightCutscene->GetComponent<Animator>();
    cutscene.SetBool("Visible", true);
    const bool isPlaying = !cutscene.IsIn("Idle");
    if (isPlaying || cutscene.StateTime() > 0.8f) HoldHeroes(isPlaying);
    return isPlaying;
}

void Author::StateStory::ProcessStoryProgress() {
    using enum GameData::StoryVariant;
    timeSinceLastClick = 0;
    machine.mrScrivoBgrTextAnimator->SetTrigger("NewTxt");
    if (machine.CurrentState() != this) return; // the host can't start the story again
    const GameData::StoryVariant story = GameData::FindInstance()->GetCurrentStoryVariantIdx();
    const bool isReplay = story > EpilogueAllLetterCollected || IsHardOrHarder();
    if (displayedStoryFragmentIndex < (isReplay ? 1 : kTextsInPart)) return;
    if (!isReplay && story == EpilogueAllLetterCollected) RecordStory(EpilogueBossSecondTime);
    const bool showsTablet = !isReplay && story < EpilogueAllLetterCollected && !isAfterTablet;
    if (showsTablet)
        Shift<StateTablet>();
    else
        Shift<StateChaosAttack>();
}

void Author::StateStory::OnLeave(State* nextState) {
    GameMaster::mainCamera->otherTarget = nullptr;
    machine.bgrContinuePopup->SetActive(false);
    if (!dynamic_cast<StateTablet*>(nextState)) machine.ShowBar(true);
}

void Author::StateTablet::OnEnter(State*) {
    GameMaster::mainCamera->otherTarget = machine.tablet;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, kTabletZoomTime);
    GameplayTools::InGameUI(false); // it would lie over the tablet's text
    machine.tabletContinuePopup->SetActive(true);
}

void Author::StateTablet::Update() {
    HoldHeroes(Time::Scale() > 0); // a pause menu that has opened in the same frame must answer
    if (!After(kTabletReadingTime)) return;
    const Vec3 centre = machine.teleportPoints.at(kCentre)->Position();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers)
        if (hero->Position().y < centre.y) // it has fallen out of the room
            PlaceHero(*hero, machine.teleportPoints[hero->Position().x > centre.x]->Position());
    if (ContinuePrompt::Presses() > 0) machine.Choose<StateCutscene>();
}

void Author::StateTablet::OnLeave(State*) {
    machine.actualStoryPart = kAfterTablet;
    machine.Say(kAfterTablet, 0);
    GameMaster::mainCamera->otherTarget = machine.player->playerWeaponController->cameraPoint;
    GameMaster::mainCamera->SetCameraDistance(float(machine.cameraDistance), 0, kTabletZoomTime);
    SessionData::CutsceneTakeoverControl(true);
    GameplayTools::InGameUI(true);
    machine.tabletContinuePopup->SetActive(false);
}

void Author::StateCutscene::OnEnter(State*) {
    GameOptions::FindInstance()->blockInput = false;
}

void Author::StateCutscene::Update() {
    if (!After(kCutsceneTime)) return;
    GameMaster::mainCamera->otherTarget = nullptr;
    Shift<StateStory>();
}

void Author::StateCutscene::OnLeave(State*) {
    for (const Ref<SceneObject>& bubble : machine.chaosAttackShields) SetShown(bubble, false);
}

void Author::StateEnd::OnEnter(State*) {
    machine.isDefeated = true;
    // Who has died a moment before has lost, also if the next run is already on its way.
    const bool isLost = SessionData::FindInstance()->IsNobodyLeft() ||
                        GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld;
    if (!isLost) WinRun();
    delay = machine.onEndDestructionDelay;
    machine.animator->Rebind();
    machine.animator->SetTrigger("Dead");
    machine.ring->SetActive(false);
    machine.centerFirearm->shoot = false; // announced, not yet fired
    machine.deadContinuePopup->SetActive(false);
    Hud()->bossHealthBar->SetActive(false);
    SpareHeroes();
}

void Author::StateEnd::Update() {
    if (!Burst()) return;
    delay -= Time::Delta();
    if (delay > 0) return;
    if (!std::exchange(deadGraphicEnabled, true)) DeadGraphicChange();

    Animator& picture = *machine.mrScrivoDead->GetComponentInChildren<Animator>();
    if (displayedStoryFragmentIndex >= kTextsInPart) return FadeAway(picture);
    timeSinceLastClick += Time::Delta();
    if (!HasBeenRead()) return;
    if (picture.IsIn("Idle")) machine.deadContinuePopup->SetActive(true);
    GoOnAtPress();
}

bool Author::StateEnd::Burst() {
    const Animator& figure = *machine.animator;
    if (!deadSequence && figure.HasPassed("Dead", kClipIsOver)) {
        deadSequence = true;
        machine.SetHittable(false);
        machine.onDeathParticles->SetPosition(machine.damageableObject->Position());
        machine.onDeathParticles->Object().SetActive(true);
        SpareHeroes();
    }
    if (deadSequence && figure.HasPassed("Dead_02", kClipIsOver)) machine.mrScrivoEnemy->SetActive(false);
    return deadSequence;
}

void Author::StateEnd::DeadGraphicChange() {
    machine.mrScrivoDead->SetPosition(machine.mrScrivoEnemy->Position());
    machine.mrScrivoDead->SetActive(true);
    machine.mrScrivoDead->GetComponentInChildren<Animator>()->SetBool("Visible", true);
    DestroyBossAmmo();
    ProcessStoryProgress();
}

void Author::StateEnd::ProcessStoryProgress() {
    timeSinceLastClick = 0;
    Label& words = *machine.mrScrivoDeadText;
    if (!words.Object().IsActive() || displayedStoryFragmentIndex >= kTextsInPart) return;
    words.text = StoryText(kLastWords, displayedStoryFragmentIndex);
    if (const Ref<Animator> bubble = words.GetComponentInParent<Animator>()) bubble->SetTrigger("NewTxt");
}

void Author::StateEnd::FadeAway(Animator& picture) {
    if (!std::exchange(isFading, true)) {
        machine.deadContinuePopup->SetActive(false);
        WinRun(); // also if somebody has come to the help of the dead
        picture.SetBool("Visible", false);
        machine.Sound(machine.damageableObject->soundDeath);
    }
    if (picture.IsIn("End")) machine.swirlAnimatorOnScene->SetBool("Visible", false);
    if (picture.IsIn("Hidden")) timeIsHidden += Time::Delta();
    if (wasOutroActivated || timeIsHidden <= kUntilOutro) return;
    wasOutroActivated = true;
    UIRoot::Get()->outroCutscene->SetActive(true);
}
