#include "bosses/epilogue/author/mr_scrivo.h"

#include "bosses/epilogue/author/wave_points_spawner.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/lifetimes.h"
#include "common/parts/render_line_to_point.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "devtools/developer_tools.h"
#include "engine/physics/collider.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"
#include "npcs/epilogue/epilogue_arch.h"
#include "presentation/camera/camera_controller.h"
#include "presentation/sound/sound_trigger.h"
#include "progression/story_tablet.h"
#include "ui/gameplay_tools.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"

namespace {
constexpr double kUnhurtableBelow = 0.1; // of his health, until the shield has fallen

// The camera's borders close in to these, in units from the machine's own object.
constexpr float kViewLeft = -12, kViewRight = 32, kViewBottom = 16;
constexpr float kViewCloses = 0.5f;    // units a second
constexpr float kSeenBeyondBorder = 5; // units, because he is seen from farther away than a room

constexpr float kBetweenDrains = 2.5f; // seconds
constexpr int kDrain = 5, kDrainBelowHalf = 15;

GameData::StoryVariant CurrentStory() {
    return GameData::FindInstance()->GetCurrentStoryVariantIdx();
}
}

// Called when the heroes come into his room, where he talks before he fights.
void MrScrivo_MainBossStateMachine::Start() {
    PrepareStates();
    BossStateMachine2::Start(); // enters the first state, and gives him more or less health, as every boss
    ScaleHealth();              // a second time: two heroes, or the rhythm mode, count double for him
    BeginTalk();
    PrepareTablet();
    mrScrivoWavePointsSpawner->Spawn(); // its enemies wait until he sends them
    SendProgress();
}

void MrScrivo_MainBossStateMachine::PrepareStates() {
    FindParts(); // which the states use
    AddStates();
    SetPhase<StateActive1>();
}

// The figure that fights is his body, and its animator counts as the boss's own.
void MrScrivo_MainBossStateMachine::FindParts() {
    if (!damageableObject) damageableObject = mrScrivoEnemy->GetComponent<DamageableObjectEnemy>();
    mrScrivoBgrAnimator = mrScrivoBgr->GetComponentInChildren<Animator>(kInactiveToo);
    animator = mrScrivoEnemy->GetComponentInChildren<Animator>();
    verticalSpikesGameObjects = verticalSpikesGameObject->Children();
}

// He greets the heroes, while the figure that fights is still hidden.
void MrScrivo_MainBossStateMachine::BeginTalk() {
    ShowFigure(false);
    swirlAnimatorOnScene->SetBool("Visible", true); // behind him
    Say(kGreeting, 0);
    GameplayTools::InGameUI(true);
    GameMaster::mainCamera->SetCameraDistance(float(cameraDistance), 0, 0.2f); // other bosses leave this to their card
}

// The prompt to go on stays hidden until the tablet is read.
void MrScrivo_MainBossStateMachine::PrepareTablet() {
    const Ref<SceneObject> lastFragment = tablet->FindChild(" Story_08"); // its name does begin with a blank
    tabletContinuePopup = lastFragment->FindChild("PopUp");
    tabletContinuePopup->SetActive(false);
    tablet->GetComponentInChildren<StoryTablet>()->EnableStoryFragment(int(GameData::StoryVariant::EpilogueEntered));
}

// The host names a state by its place in this order, so both devices need the same one.
void MrScrivo_MainBossStateMachine::AddStates() {
    Add<StateStory>(*this);
    Add<StateTablet>(*this);
    Add<StateCutscene>(*this);
    Add<StateActive1>(*this);
    Add<StateChaosAttack>(*this);
    Add<StateTeleporting>(*this);
    Add<StateSpikes>(*this);
    Add<StateSpawning>(*this);
    Add<StateActive2>(*this);
    Add<StateActive3>(*this);
    Add<StateActive4>(*this);
    Add<StateShielded>(*this);
    Add<StateDroneShooting>(*this);
    Add<StateVerticalSpikes>(*this);
    Add<StateEnd>(*this);
    Add<StateShooting>(*this, AimedShot());
    Add<StateShooting2>(*this, ShotOfRing());
}

// He shoots at a hero with his own gun.
Volleys MrScrivo_MainBossStateMachine::AimedShot() const {
    return {.firearms = {centerFirearm},
            .minNumBulletsInRow = 1, // volley
            .numberOfBulletsType = Volleys::NumBullets::ConstantBulletNumber,
            .startNumberOfBullets = 1, // in the volley
            .bulletsSpeedType = Volleys::BulletsSpeedType::RageFactorSpeedModifier,
            .minSpeed = 16, // anger adds to it
            .additionalShootAnimator = animator};
}

// All guns of the ring that turns around him fire outward at once.
Volleys MrScrivo_MainBossStateMachine::ShotOfRing() const {
    Volleys shot = Volleys::Steady(rotatingFirearms, /*volleys=*/1, /*interval=*/0.8f, /*speed=*/7);
    shot.aimType = Volleys::AimType::InFrontOfSelf;
    shot.secondFirePoints = rotatingSecondFirepoints;
    shot.additionalShootAnimator = animator;
    return shot;
}

// His states say what he does. The end begins with his death, whatever the last one has asked for.
void MrScrivo_MainBossStateMachine::Update() {
    const bool isDead = damageableObject->isDead;
    const bool hasEndBegun = isDefeated; // StateEnd notes it, because it must be entered only once
    if (isDead && !hasEndBegun) Shift<StateEnd>();
    BossStateMachine2::Update(); // runs the states
    if (!isDead) UpdateBesideStates();
}

// What goes on while he lives, whatever state he is in.
void MrScrivo_MainBossStateMachine::UpdateBesideStates() {
    SurviveUntilShield();
    if (HasFightBegun()) CloseInCamera();
    ShowAndTurnRing();
    DrainHeroes();
    FollowStory();
    ShowOrHideBalloon();
}

// Nobody beats him before his shield has been up. He can be hurt again when that falls.
void MrScrivo_MainBossStateMachine::SurviveUntilShield() const {
    const bool isNearlyBeaten = double(HealthShare()) < kUnhurtableBelow;
    if (isNearlyBeaten && !isAfterShield) damageableObject->isInvulnerable = true;
}

// The ring of guns is there only for its own attack, StateShooting2.
void MrScrivo_MainBossStateMachine::ShowAndTurnRing() const {
    if (isShooting2) {
        const float turn = rotationTransformPivot->LocalRotation().Signed();
        rotationTransformPivot->SetLocalRotation(Rotation(turn + Time::Delta() * rotationSpeed * Pace()));
    }
    ring->GetComponentInChildren<Animator>()->SetBool("Visible", isShooting2);
}

// The balloon has his words, which wait for the cutscene. Beside the tablet it would be half in the picture.
void MrScrivo_MainBossStateMachine::ShowOrHideBalloon() const {
    const Ref<SceneObject> balloon = bgrTxtGameObject;
    const bool isTabletShown = dynamic_cast<StateTablet*>(CurrentState());
    balloon->SetActive(!isTabletShown && !IsCutscenePlaying());
}

// The second fight begins with a cutscene. Its animator comes to Idle only at the end.
bool MrScrivo_MainBossStateMachine::IsCutscenePlaying() const {
    const Ref<Animator> cutscene = secondFightCutscene->GetComponent<Animator>();
    const bool isOver = cutscene->IsLive() && cutscene->IsIn("Idle");
    return isSecondFight && !isOver;
}

// During the fight the camera's borders slowly close in on him, from the left, the right and below. A hero who would
// leave the picture pushes them out again at once.
void MrScrivo_MainBossStateMachine::CloseInCamera() const {
    const CameraBorders closest = ClosestCameraBorders();
    const float step = kViewCloses * Time::Delta();
    Vec3& bottomLeft = GameMaster::mainCamera->_min;
    Vec3& topRight = GameMaster::mainCamera->_max;
    bottomLeft = {std::min(bottomLeft.x + step, closest.left), std::min(bottomLeft.y + step, closest.bottom), 0};
    topRight = {std::max(topRight.x - step, closest.right), topRight.y, 0};
}

// Returns the borders at which the camera stops closing in. A little more than lies between them is seen. A hero who is
// farther outside, as on a narrow screen, would leave the picture, so the borders give way to him.
MrScrivo_MainBossStateMachine::CameraBorders MrScrivo_MainBossStateMachine::ClosestCameraBorders() const {
    float left = Position().x + kViewLeft;
    float right = Position().x + kViewRight;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->alivePlayers) {
        left = std::min(left, hero->Position().x + kSeenBeyondBorder);
        right = std::max(right, hero->Position().x - kSeenBeyondBorder);
    }
    return {.left = left, .right = right, .bottom = Position().y + kViewBottom};
}

// The first fight of the story is meant to be lost: it takes some of the heroes' health again and again.
void MrScrivo_MainBossStateMachine::DrainHeroes() {
    storyDamageDeltaTime -= Time::Delta(); // seconds until the next time; none are left when the fight begins
    // Who has lost it once is protected from then on, and the harder modes have no story.
    const bool isMeantToBeLost = !AreHeroesProtected() && !IsHardOrHarder();
    const bool isTimeToDrain = HasFightBegun() && isMeantToBeLost && storyDamageDeltaTime < 0;
    if (!isTimeToDrain) return;
    storyDamageDeltaTime = kBetweenDrains;
    HurtHeroes(HealthShare() < 0.5f ? kDrainBelowHalf : kDrain);
}

// Called in each frame, because a client may hear of the host's story only after he has begun to talk.
void MrScrivo_MainBossStateMachine::FollowStory() {
    const Encounter encounter = CurrentEncounter();
    if (encounter == Encounter::Second && !isSecondFight) BeginSecondFight();
    if (encounter == Encounter::Replay && !HasSecondFightOrReplayBegun()) BeginReplay();
}

// Both begin with the cutscene, which then stays. A second fight must not begin again as a replay, which it counts as
// once his talk has moved the story on.
bool MrScrivo_MainBossStateMachine::HasSecondFightOrReplayBegun() const {
    return secondFightCutscene->IsActiveSelf();
}

// He is beaten for the story in the second fight, after the three letters. The harder modes have no story.
MrScrivo_MainBossStateMachine::Encounter MrScrivo_MainBossStateMachine::CurrentEncounter() {
    constexpr auto kAllLetters = GameData::StoryVariant::EpilogueAllLetterCollected;
    if (IsHardOrHarder() || CurrentStory() > kAllLetters) return Encounter::Replay;
    return CurrentStory() == kAllLetters ? Encounter::Second : Encounter::First;
}

void MrScrivo_MainBossStateMachine::BeginSecondFight() {
    isSecondFight = true;
    StartRoutine(TakeoverControlNextFrame()); // the heroes stand still for the cutscene, which StateStory shows
    BeginPart(kSecondFight);
}

// Shows how the cutscene of the second fight ends, without playing it.
void MrScrivo_MainBossStateMachine::BeginReplay() {
    secondFightCutscene->SetActive(true);
    Animator& cutscene = *secondFightCutscene->GetComponent<Animator>();
    cutscene.SetBool("Visible", true);
    cutscene.CrossFade("Idle", 0);
    BeginPart(kReplay);
}

// Begins another of his talks with its first text, and lets the client know.
void MrScrivo_MainBossStateMachine::BeginPart(StoryPart part) {
    actualStoryPart = part;
    Say(part, 0);
    SendProgress();
}

Routine MrScrivo_MainBossStateMachine::TakeoverControlNextFrame() {
    for (int frames = 0; frames < 3; ++frames) co_await EndOfFrame();
    SessionData::CutsceneTakeoverControl(false);
}

// Called when his room goes, whoever has won. The base class isn't asked: it would let the heroes feel their victory.
void MrScrivo_MainBossStateMachine::Destroyed() {
    if (!HasToCleanUp()) return;
    DeveloperTools::AnalyticsCustomEvent(DeveloperTools::AnalyticsEventType::comiccompleted); // also if it was lost
    RemoveWhatHangsOnHeroes();
    ReleaseCamera();
    ReleaseHeroes();
}

void MrScrivo_MainBossStateMachine::ReleaseCamera() {
    const Ref<CameraController> camera = GameMaster::mainCamera;
    if (!camera) return;
    camera->otherTarget = nullptr;
    camera->SetCameraDistance(CameraController::baseCameraDistance, 0, 0);
}

// What he has hung on the heroes would outlast his room.
void MrScrivo_MainBossStateMachine::RemoveWhatHangsOnHeroes() const {
    if (const Ref<InGameUI> hud = Hud())
        for (const Ref<HealthBar>& bar : hud->healthBars) SetShown(bar->Object().FindChild("Scrivo"), false);
    for (const Ref<ParticleSystem>& chaos : chaosAttackParticles)
        if (chaos) Destroy(chaos->Object());
    for (const Ref<SceneObject>& bubble : chaosAttackShields)
        if (bubble) Destroy(bubble);
    for (const Ref<RenderLineToPoint>& line : lineRenderers)
        if (line) Destroy(line->Object());
}

// The heroes stand still, and can't be hurt meanwhile.
void MrScrivo_MainBossStateMachine::HoldHeroes() {
    GameOptions::FindInstance()->blockInput = true;
    SessionData::CutsceneTakeoverControl(/*playerControl=*/false);
}

// The players control their heroes again.
void MrScrivo_MainBossStateMachine::ReleaseHeroes() {
    GameOptions::FindInstance()->blockInput = false;
    SessionData::CutsceneTakeoverControl(/*playerControl=*/true);
}

bool MrScrivo_MainBossStateMachine::AreHeroesProtected() {
    return CurrentStory() >= GameData::StoryVariant::EpilogueMainBossFightLost;
}

void MrScrivo_MainBossStateMachine::ShowFigure(bool isShown) const {
    animator->SetBool("Visible", isShown);
    SetHittable(isShown);
}

void MrScrivo_MainBossStateMachine::SetHittable(bool isHittable) const {
    mrScrivoEnemy->GetComponent<Collider>()->SetEnabled(isHittable);
}

// His health bar slides in.
void MrScrivo_MainBossStateMachine::ShowBar() const {
    if (!damageableObject->healthBar) return;
    Hud()->bossHealthBar->SetActive(true); // in which it stands
    BarAnimator().SetBool("Visible", true);
    damageableObject->ShowHealth();
}

// His health bar is gone at once, until ShowBar lets it slide in.
void MrScrivo_MainBossStateMachine::HideBar() const {
    if (!damageableObject->healthBar) return;
    Hud()->bossHealthBar->SetActive(true); // stays on, because the bar's own animator hides it
    BarAnimator().SetBool("Visible", false);
    BarAnimator().CrossFade("Hidden", /*seconds=*/0);
}

Animator& MrScrivo_MainBossStateMachine::BarAnimator() const {
    return *damageableObject->healthBar->GetComponentInParent<Animator>(kInactiveToo);
}

// Hurts every hero. The list is a copy, because a hero who dies leaves the list of the living.
void MrScrivo_MainBossStateMachine::HurtHeroes(int damage) const {
    for (const Ref<PlatformerCharacter2D>& hero : std::vector(SessionData::FindInstance()->alivePlayers))
        hero->DamagePlayer(damage, {}, damageableObject->damageInfo, 0, true, false);
}

void MrScrivo_MainBossStateMachine::Sound(const Ref<SoundTrigger>& sound) const {
    if (sound) sound->Play(*mrScrivoEnemy);
}
COMPONENT(MrScrivo_MainBossStateMachine)
