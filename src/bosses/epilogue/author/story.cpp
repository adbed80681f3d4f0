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
constexpr float kClipIsOver = 0.97f, kHeroesWaitAfterCutscene = 0.8f;                                      // of a clip
constexpr size_t kLinesToFirstHero = 3;

// His part of the fight is over, so nothing may hurt the heroes any longer.
void SpareHeroes() {
    BossStateMachine::DestroyBossAmmo();
    ComboSystem::Hold(ComboHold::Boss);
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers)
        hero->isInvulnerable = true;
}

// The line moves along with that point from then on.
void BeginLineAt(const Ref<SceneObject>& start, RenderLineToPoint& line) {
    line.SetPosition(start->Position());
    line.Object().SetParent(start);
}

void RecordStory(GameData::StoryVariant story) {
    if (BossStateMachine::Decides()) GameData::FindInstance()->ReachStory(story);
}

// Heroes who have died a moment before him have lost, also if the next run is already on its way.
bool IsRunLost() {
    return SessionData::FindInstance()->IsNobodyLeft() ||
           GameMaster::gm->GetGameState() == GameMaster::GameState::LoadingWorld;
}

// Records once that the heroes have won. That is stored at once, because the last pages may never come.
void WinRun() {
    SessionData& session = *SessionData::FindInstance();
    if (session.isLastBossBeaten) return;
    session.isLastBossBeaten = true;
    RecordStory(GameData::StoryVariant::EpilogueMainBoss);
    GameData::FindInstance()->Store(/*storeWithCurrentRunData=*/true, /*onLoadLevelSave=*/true);
}

bool IsStoryPart(int part) {
    return part == Author::kGreeting || part == Author::kAfterTablet || part == Author::kSecondFight ||
           part == Author::kReplay;
}

// When two heroes press at once, the index runs one past the end.
bool IsTextIndex(int index) {
    return index >= 0 && index <= kTextsInPart + 1;
}
}

std::string Author::StoryText(int part, int index) {
    return LocalizedText(Join("MRScrivo_MainBoss_StoryPart_", part, index));
}

// Shows one of his texts in the balloon. That is called in each frame, so a text is looked up only when it is new.
void Author::Say(int part, int index) {
    const std::pair words(part, index);
    if (words == said) return;
    said = words;
    mrScrivoBgrText->text = StoryText(part, index);
}

void Author::SendProgress() const {
    if (Decides()) FinalBossFightProgressMessage::Send(*this);
}

// Tells the client how far the host's author has got with his talk, and with his last words.
void FinalBossFightProgressMessage::Send(const Author& boss) {
    SendValues(boss.Body()->objectID, boss.actualStoryPart,
               boss.FindStateByType<Author::StateStory>()->displayedStoryFragmentIndex,
               boss.FindStateByType<Author::StateEnd>()->displayedStoryFragmentIndex);
}

// The client's author says what the host's does.
void FinalBossFightProgressMessage::Process() {
    const Ref<Author> boss = FindFirstIn<Author>(Scenes::Active());
    if (!boss || boss->GetStates().empty()) return;
    const bool hasTexts = IsStoryPart(actualStoryPart) && IsTextIndex(displayedStoryFragmentIndex) &&
                          IsTextIndex(endDisplayedStoryFragmentIndex);
    if (!hasTexts) throw GameError(Join(boss->Name(), " has no such text"));
    boss->actualStoryPart = actualStoryPart;
    boss->FindStateByType<Author::StateStory>()->FollowHostTo(displayedStoryFragmentIndex);
    boss->FindStateByType<Author::StateEnd>()->FollowHostTo(endDisplayedStoryFragmentIndex);
}

// Called on a client with the number of the host's text. The host tells those of all speeches whenever one changes.
void Author::Speech::FollowHostTo(int index) {
    const bool isUnchanged = index == displayedStoryFragmentIndex;
    if (isUnchanged) return;
    displayedStoryFragmentIndex = index;
    ProcessStoryProgress();
}

bool Author::Speech::HasBeenRead() const {
    return After(kTimeToRead) && timeSinceLastClick > kTimeToRead;
}

// Each press brings the next text.
void Author::Speech::GoOnAtPress() {
    for (int presses = ContinuePrompt::Presses(); presses > 0; --presses) {
        ++displayedStoryFragmentIndex;
        machine.SendProgress();
        ProcessStoryProgress();
    }
}

// He begins to talk: at the start of the fight, and again after he has shown his tablet.
void Author::StateStory::OnEnter(State* previousState) {
    const bool isStartOfFight = !previousState;
    isAfterTablet = dynamic_cast<StateCutscene*>(previousState); // then EndTalk doesn't show it once more
    displayedStoryFragmentIndex = 0;
    machine.mrScrivoBgrAnimator->SetBool("Visible", true); // the figure that talks
    machine.ShowFigure(false);                             // the one that fights
    const Ref<SceneObject> balloon = machine.bgrContinuePopup->Parent();
    GameMaster::mainCamera->otherTarget = balloon; // so that all of it is seen, on narrow screens, too
    if (isStartOfFight) machine.HideBar();
    if (AreHeroesProtected()) TieLinesToHeroes(); // along which their protection comes when the chaos does
}

// Most of the lines lead from where they are to the first hero, and the last one leads on from him to the second.
void Author::StateStory::TieLinesToHeroes() const {
    const std::vector<Ref<PlatformerCharacter2D>>& heroes = SessionData::FindInstance()->alivePlayers;
    for (size_t i = 0; i < machine.lineRenderers.size(); ++i) {
        const Ref<RenderLineToPoint> line = machine.lineRenderers[i];
        const bool leadsToSecond = i >= kLinesToFirstHero;
        const size_t hero = leadsToSecond ? 1 : 0;
        if (!line || hero >= heroes.size()) continue;
        line->targetTransform = heroes[hero]->playerCenter;
        line->Object().SetActive(true);
        if (leadsToSecond) BeginLineAt(heroes[0]->playerCenter, *line);
    }
}

// He talks, and goes on to his next text whenever a player presses. The second fight has a cutscene before that.
void Author::StateStory::Update() {
    if (machine.isSecondFight) UpdateCutscene();
    if (IsCutscenePlaying()) return;
    if (After(kTimeToRead)) machine.bgrContinuePopup->SetActive(true);
    const int lastText = CountTexts() - 1;
    machine.Say(machine.actualStoryPart, std::min(displayedStoryFragmentIndex, lastText));
    timeSinceLastClick += Time::Delta(); // a text has to be there for a moment before a press counts
    if (HasBeenRead()) GoOnAtPress();
}

// Called in each frame before the second fight. The heroes stand still during its cutscene, and for a moment after it.
void Author::StateStory::UpdateCutscene() const {
    machine.secondFightCutscene->SetActive(true);
    Animator& cutscene = *machine.secondFightCutscene->GetComponent<Animator>();
    cutscene.SetBool("Visible", true);
    if (IsCutscenePlaying())
        HoldHeroes();
    else if (cutscene.StateTime() > kHeroesWaitAfterCutscene)
        ReleaseHeroes();
}

bool Author::StateStory::IsCutscenePlaying() const {
    return machine.isSecondFight && !machine.secondFightCutscene->GetComponent<Animator>()->IsIn("Idle");
}

int Author::StateStory::CountTexts() {
    return CurrentEncounter() == Encounter::Replay ? 1 : kTextsInPart;
}

// Called when his text has a new number (`displayedStoryFragmentIndex`). Update shows it, unless the talk ends here.
void Author::StateStory::ProcessStoryProgress() {
    machine.mrScrivoBgrTextAnimator->SetTrigger("NewTxt");
    timeSinceLastClick = 0; // the text has to be there for a moment before the next press counts
    const bool isTalking = machine.CurrentState() == this; // a client may hear of a text after it has left the talk
    const bool hasSaidAll = displayedStoryFragmentIndex >= CountTexts();
    if (isTalking && hasSaidAll) EndTalk();
}

// After his talk the fight begins with chaos. Only in the first fight he shows his tablet before, and talks once more.
void Author::StateStory::EndTalk() {
    const Encounter encounter = CurrentEncounter(); // before the story moves on, which changes the answer
    if (encounter == Encounter::Second) RecordStory(GameData::StoryVariant::EpilogueBossSecondTime);
    if (encounter == Encounter::First && !isAfterTablet)
        Shift<StateTablet>();
    else
        Shift<StateChaosAttack>();
}

// The camera is free again, and his health bar comes with the fight. It waits while he shows his tablet.
void Author::StateStory::OnLeave(State* nextState) {
    GameMaster::mainCamera->otherTarget = nullptr;
    machine.bgrContinuePopup->SetActive(false);
    if (!dynamic_cast<StateTablet*>(nextState)) machine.ShowBar();
}

// The camera turns to the tablet, which the players read without the HUD.
void Author::StateTablet::OnEnter(State*) {
    GameMaster::mainCamera->otherTarget = machine.tablet;
    GameMaster::mainCamera->SetCameraDistance(CameraController::baseCameraDistance, 0, kTabletZoomTime);
    GameplayTools::InGameUI(false); // the HUD would lie over the text
    machine.tabletContinuePopup->SetActive(true);
}

// The heroes stand still while the tablet is read. After a few seconds a press of any player ends that.
void Author::StateTablet::Update() {
    HoldHeroesUnlessPaused();
    if (!After(kTabletReadingTime)) return;
    BringBackFallenHeroes();
    const bool hasBeenRead = ContinuePrompt::Presses() > 0;
    if (hasBeenRead) machine.Choose<StateCutscene>();
}

// A pause menu that has opened in the same frame must answer, so it gets the players' input.
void Author::StateTablet::HoldHeroesUnlessPaused() {
    const bool isGamePaused = Time::Scale() <= 0;
    if (isGamePaused)
        ReleaseHeroes();
    else
        HoldHeroes();
}

// A hero below the floor has fallen out of the room. The point at the centre lies just below it.
void Author::StateTablet::BringBackFallenHeroes() const {
    const Vec3 centre = machine.teleportPoints.at(kCentre)->Position();
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const bool hasFallen = hero->Position().y < centre.y;
        if (!hasFallen) continue;
        const TeleportPoint side = hero->Position().x > centre.x ? kRight : kLeft;
        PlaceHero(*hero, machine.teleportPoints[side]->Position());
    }
}

// The picture leaves the tablet for the heroes, and then for the author, who goes on with the next part of his story.
void Author::StateTablet::OnLeave(State*) {
    machine.actualStoryPart = kAfterTablet;
    machine.Say(kAfterTablet, 0);
    GameMaster::mainCamera->otherTarget = machine.player->playerWeaponController->cameraPoint;
    GameMaster::mainCamera->SetCameraDistance(float(machine.cameraDistance), 0, kTabletZoomTime);
    ReleaseHeroes();
    GameplayTools::InGameUI(true);
    machine.tabletContinuePopup->SetActive(false);
}

// For a moment the picture shows the heroes. Then the camera returns to the author, who talks on.
void Author::StateCutscene::Update() {
    if (!After(kCutsceneTime)) return;
    GameMaster::mainCamera->otherTarget = nullptr;
    Shift<StateStory>();
}

void Author::StateCutscene::OnLeave(State*) {
    for (const Ref<SceneObject>& bubble : machine.chaosAttackShields) SetShown(bubble, false);
}

// Entered at the last hit, whatever he was doing.
void Author::StateEnd::OnEnter(State*) {
    machine.isDefeated = true;
    // Heroes who died a moment before him have lost. If a friend revives them in time, the run is won in BeginToFade.
    if (!IsRunLost()) WinRun();
    BeginToFall();
    EndAttacks();
}

void Author::StateEnd::BeginToFall() {
    machine.animator->Rebind(); // forgets what his last attack has asked for, which could keep him from falling
    machine.animator->SetTrigger("Dead");
    delay = machine.onEndDestructionDelay; // seconds from his burst to his last words
    machine.deadContinuePopup->SetActive(false);
}

void Author::StateEnd::EndAttacks() const {
    machine.ring->SetActive(false);
    machine.centerFirearm->shoot = false; // announced, not yet fired
    SpareHeroes();
    Hud()->bossHealthBar->SetActive(false);
}

// The figure that has fought falls and then bursts. A moment after that a beaten man takes its place and speaks.
void Author::StateEnd::Update() {
    const bool hasFallen = stage == Stage::Falling && machine.animator->HasPassed("Dead", kClipIsOver);
    if (hasFallen) Burst();
    if (stage != Stage::Falling) GoOnAfterBurst();
}

// Called in each frame from the burst on.
void Author::StateEnd::GoOnAfterBurst() {
    const bool isBurstOver = machine.animator->HasPassed("Dead_02", kClipIsOver);
    if (isBurstOver) machine.mrScrivoEnemy->SetActive(false);
    delay -= Time::Delta(); // seconds until a beaten man takes its place
    if (delay > 0) return;
    if (stage == Stage::Bursting) DeadGraphicChange();
    SpeakAndFade();
}

// Called in each frame in which the beaten man is there. He says his last words, and then he fades away.
void Author::StateEnd::SpeakAndFade() {
    Animator& beatenMan = *machine.mrScrivoDead->GetComponentInChildren<Animator>();
    const bool hasSaidAll = displayedStoryFragmentIndex >= kTextsInPart;
    if (!hasSaidAll) return ContinueLastWords(beatenMan);
    if (stage == Stage::Speaking) BeginToFade(beatenMan);
    FadeToOutro(beatenMan);
}

// The figure that has fought bursts. What has been fired at the heroes since his last hit goes, too.
void Author::StateEnd::Burst() {
    stage = Stage::Bursting;
    machine.SetHittable(false);
    machine.onDeathParticles->SetPosition(machine.damageableObject->Position());
    machine.onDeathParticles->Object().SetActive(true);
    SpareHeroes();
}

// Called in each frame until he has said all. When a text has been there for a moment, a press brings the next one.
void Author::StateEnd::ContinueLastWords(const Animator& beatenMan) {
    timeSinceLastClick += Time::Delta(); // HasBeenRead asks for it
    if (!HasBeenRead()) return;
    if (beatenMan.IsIn("Idle")) machine.deadContinuePopup->SetActive(true);
    GoOnAtPress();
}

// The figure that has fought makes way for one that is beaten, and speaks.
void Author::StateEnd::DeadGraphicChange() {
    stage = Stage::Speaking;
    machine.mrScrivoDead->SetPosition(machine.mrScrivoEnemy->Position());
    machine.mrScrivoDead->SetActive(true);
    machine.mrScrivoDead->GetComponentInChildren<Animator>()->SetBool("Visible", true);
    DestroyBossAmmo();
    ProcessStoryProgress(); // shows his first words
}

// Called when `displayedStoryFragmentIndex` has changed: the beaten man says the text with that number.
void Author::StateEnd::ProcessStoryProgress() {
    timeSinceLastClick = 0;
    Label& words = *machine.mrScrivoDeadText;
    const bool isThere = words.Object().IsActive(); // a client may hear from its host before he is
    const bool hasSaidAll = displayedStoryFragmentIndex >= kTextsInPart;
    if (!isThere || hasSaidAll) return;
    words.text = StoryText(kLastWords, displayedStoryFragmentIndex);
    if (const Ref<Animator> bubble = words.GetComponentInParent<Animator>()) bubble->SetTrigger("NewTxt");
}

// He has said his last words.
void Author::StateEnd::BeginToFade(Animator& beatenMan) {
    stage = Stage::Fading;
    machine.deadContinuePopup->SetActive(false);
    WinRun(); // unless it was won at his last hit: all heroes may have lain dead then
    beatenMan.SetBool("Visible", false);
    machine.Sound(machine.damageableObject->soundDeath);
}

// The swirl behind him fades with him, and a moment later the outro begins.
void Author::StateEnd::FadeToOutro(const Animator& beatenMan) {
    if (beatenMan.IsIn("End")) machine.swirlAnimatorOnScene->SetBool("Visible", false);
    if (beatenMan.IsIn("Hidden")) timeIsHidden += Time::Delta();
    const bool isTimeForOutro = timeIsHidden > kUntilOutro && stage != Stage::Outro;
    if (isTimeForOutro) {
        stage = Stage::Outro;
        UIRoot::Get()->outroCutscene->SetActive(true);
    }
}
