// The attacks of the last boss that are more than volleys.
#include "bosses/epilogue/author/mr_scrivo.h"
#include "bosses/epilogue/author/wave_points_spawner.h"
#include "bosses/teleport_points.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/parts/render_line_to_point.h"
#include "common/position_history.h"
#include "core/run/session_data.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/physics/collider.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/time.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/widgets/localized_text_label.h"

namespace {
using Author = MrScrivo_MainBossStateMachine;

// The chaos attack, in seconds from its start.
constexpr float kFirstChaosAt = 1, kBetweenChaos = 0.5f;
constexpr float kSparksAt = 6.8f, kSparksTake = 0.73f, kBubblesAt = 7.5f, kBubblesUntil = 8.6f;
constexpr float kHuntAt = 8, kBetweenHunters = 0.05f, kCannotMissAt = 9, kDrainAt = 10.4f, kChaosLasts = 11;
constexpr Vec2 kChaosAboveHim{-2, 10};
constexpr float kChaosRadius = 3, kBubbleRadius = 4.7f;
constexpr float kTabletRisesTo = 66, kTabletRiseSpeed = 14; // units above the machine's object; units a second
constexpr int kChaosDamage = 10;
constexpr size_t kEveryNthHurts = 3;
constexpr int kChaosComes = 3, kHeroesAreProtected = 4; // texts of his talk after the tablet

constexpr float kGoneAt = 0.5f, kBackAt = 0.4f; // of the clips in which he hides and shows himself

constexpr float kFirstBeamAfter = 0.4f, kBeamAfter = 0.1f; // seconds, from the second phase on
constexpr float kSpikesWarnFor = 1.5f;                     // seconds, as in their animators

struct SpikeOdds {
    int oneIn;        // that it rises
    float nearHeroes; // units to a hero, within which it always does
};
constexpr SpikeOdds kOddsOfVeryFirst{8, 1}, kOddsOfOthers{5, 6};

constexpr float kBetweenTaunts = 7; // seconds
constexpr int kTauntsInVisit = 5;
constexpr int kEnemiesAfterFirstPhase = 10, kEnemiesAfterSecondPhase = 15;

const std::vector<Ref<PlatformerCharacter2D>>& HeroesAlive() {
    return SessionData::FindInstance()->alivePlayers;
}

void MoveToward(SceneObject& object, Vec2 target, float speed) {
    const Vec2 way = target - object.Position();
    object.SetPosition(object.Position() + Vec3(way.Unit() * std::min(way.Length(), speed * Time::Delta())));
}

// Shows the author's mark on it.
void MarkHealthBar(const PlatformerCharacter2D& hero) {
    const Ref<HealthBar>& bar = Hud()->healthBars.at(size_t(hero.playerIndex));
    SetShown(bar->Object().FindChild("Scrivo"), true);
}

// Lets a spike rise from the floor. The animator that is returned warns of it, lets it strike, and hides it again.
Ref<Animator> RaiseSpike(SceneObject& spike) {
    spike.SetActive(true);
    const Ref<Animator> animator = spike.GetComponentInChildren<Animator>();
    animator->speed = Author::Pace();
    return animator;
}

// Returns the sideways distance to where the nearest hero was a moment ago.
float DistanceToHero(const Ref<SceneObject>& spike) {
    const auto hero = OrFirstHero(SessionData::FindInstance()->GetClosestPlayer(spike));
    return std::abs(spike->Position().x - hero->GetComponent<PositionHistory>()->GetPosition(0.1f).x);
}

// Returns whether the spike rises: by lot, and always near a hero.
bool RollsToRise(const Ref<SceneObject>& spike, const SpikeOdds& odds) {
    const bool isDrawn = Random(0, odds.oneIn) == 1; // one of so many numbers
    const bool isNearHero = DistanceToHero(spike) < odds.nearHeroes;
    return isDrawn || isNearHero;
}
}

// The fight begins with chaos, which he calls while nobody can hurt him.
void Author::StateChaosAttack::OnEnter(State*) {
    // A particle that hits a hero hangs on him from then on. While it still has this parent, it flies.
    chaosParent = machine.chaosAttackParticles.at(0)->Object().Parent();
    machine.damageableObject->isInvulnerable = true; // until OnLeave
    machine.delayStateChanges = true;                // likewise
    machine.Say(kAfterTablet, kChaosComes);
    machine.soundIntro->Play();
    ReleaseHeroes(); // the cutscene before his talk may still hold them
}

// Particles of chaos gather above him one by one, circle there, and then hunt the heroes. Meanwhile his tablet rises.
void Author::StateChaosAttack::Update() {
    Gather();
    LiftTablet();
    const float time = machine.TimeInActiveState();
    for (size_t i = 0; i < activeChaosParticles; ++i)
        if (IsInTheAir(i)) Fly(i, time);
    if (AreHeroesProtected()) Protect(time);
    if (AfterOnce(kDrainAt)) machine.BeginFight(); // from now on a fight that is meant to be lost drains the heroes
    if (After(kChaosLasts)) Shift<StateActive1>();
}

void Author::StateChaosAttack::LiftTablet() const {
    const Vec2 above{machine.tablet->Position().x, machine.Position().y + kTabletRisesTo};
    MoveToward(*machine.tablet, above, kTabletRiseSpeed);
}

// Shows the particles whose time has come.
void Author::StateChaosAttack::Gather() {
    const std::vector<Ref<ParticleSystem>>& chaos = machine.chaosAttackParticles;
    while (activeChaosParticles < chaos.size() && After(kFirstChaosAt + kBetweenChaos * float(activeChaosParticles))) {
        chaos[activeChaosParticles]->Object().SetActive(true);
        ++activeChaosParticles;
    }
}

// A particle that has reached a hero clings to him, or has burst on his bubble.
bool Author::StateChaosAttack::IsInTheAir(size_t index) const {
    const Ref<ParticleSystem>& particle = machine.chaosAttackParticles[index];
    return particle && particle->Object().IsActiveSelf() && particle->Object().Parent() == chaosParent;
}

// Sparks run from the far ends of the lines to the first hero, to protect him.
void Author::StateChaosAttack::RunSparks(float time) const {
    if (HeroesAlive().empty()) return;
    const Vec3 hero = HeroesAlive()[0]->playerCenter->Position();
    const float shareOfWay = (time - kSparksAt) / kSparksTake;
    for (size_t i = 0; i < machine.antiChaosAttackParticles.size(); ++i) {
        const Ref<RenderLineToPoint> line = machine.lineRenderers.at(i);
        if (!line) continue;
        const Vec3 start = line->Position();
        SceneObject& spark = machine.antiChaosAttackParticles[i]->Object();
        spark.SetPosition(start + (hero - start) * shareOfWay);
        spark.SetActive(true);
    }
}

// Moves a particle by one frame. The hunters leave the ring one after the other.
void Author::StateChaosAttack::Fly(size_t index, float time) const {
    const bool isHunting = time > kHuntAt + kBetweenHunters * float(index) && !HeroesAlive().empty();
    if (isHunting)
        Hunt(index, time);
    else
        Circle(index, time);
}

float Author::StateChaosAttack::SpeedAt(float time) {
    constexpr float kAtFirst = 12, kMoreEachSecond = 5; // units a second
    return std::max(kMoreEachSecond * time, kAtFirst);
}

// Moves a particle toward its place in the ring, which turns above him.
void Author::StateChaosAttack::Circle(size_t index, float time) const {
    const float angle = AngleInRing(index, time);
    const Vec2 centre = machine.mrScrivoEnemy->GetComponent<Collider>()->Bounds().Center() + kChaosAboveHim;
    const Vec2 place = centre + Vec2{-std::sin(angle), std::cos(angle)} * kChaosRadius;
    MoveToward(machine.chaosAttackParticles[index]->Object(), place, SpeedAt(time));
}

// Returns radians. The particles are evenly spread, and their ring turns faster and faster.
float Author::StateChaosAttack::AngleInRing(size_t index, float time) const {
    const float placeInRing = float(index) * 2 * kPi / float(machine.chaosAttackParticles.size());
    const float meanSpeed = std::min(time, 10.f); // radians a second, from the start until now
    return placeInRing + time * meanSpeed;
}

// The particles are dealt out to the heroes in turn.
void Author::StateChaosAttack::Hunt(size_t index, float time) const {
    ParticleSystem& particle = *machine.chaosAttackParticles[index];
    const Ref<PlatformerCharacter2D> hunted = HeroesAlive()[index % HeroesAlive().size()];
    const Vec2 target = hunted->playerCenter->Position();
    const bool hasReachedHero = (target - particle.Position()).Length() < ReachAt(time);
    if (hasReachedHero && AreHeroesProtected())
        BurstOnBubble(particle);
    else if (hasReachedHero)
        Hit(index, *hunted);
    MoveToward(particle.Object(), target, SpeedAt(time));
}

void Author::StateChaosAttack::BurstOnBubble(const ParticleSystem& particle) const {
    Effects::Show(machine.particleShieldHit, particle.Position());
    particle.Object().SetActive(false);
}

// Returns how near to a hero a particle must come. After a while nobody can run away from it any longer.
float Author::StateChaosAttack::ReachAt(float time) {
    constexpr float kTouch = 0.1f, kCannotMiss = 10; // units
    if (AreHeroesProtected()) return kBubbleRadius;
    return time > kCannotMissAt ? kCannotMiss : kTouch;
}

// Called when a particle has reached its hero. Every third one hurts, and then all heroes alike.
void Author::StateChaosAttack::Hit(size_t index, PlatformerCharacter2D& hunted) const {
    ClingTo(hunted, index);
    const bool hurts = index % kEveryNthHurts == 0;
    if (hurts) machine.HurtHeroes(kChaosDamage);
}

// The particle stays on the hero. Only the first one is seen there, and marks his health bar.
void Author::StateChaosAttack::ClingTo(PlatformerCharacter2D& hunted, size_t index) const {
    const Ref<ParticleSystem>& particle = machine.chaosAttackParticles[index];
    Effects::Show(machine.particleChaosHit, particle->Position());
    particle->Object().SetParent(hunted.Object());
    const bool isFirstOnHero = index < HeroesAlive().size(); // they are dealt out to the heroes in turn
    if (isFirstOnHero)
        MarkHealthBar(hunted);
    else
        particle->Stop();
}

// Who has lost to the chaos before is protected: sparks run to the heroes, and bubbles enclose them until it is over.
void Author::StateChaosAttack::Protect(float time) {
    const bool areSparksRunning = time > kSparksAt && time <= kBubblesAt;
    if (areSparksRunning) RunSparks(time);
    if (AfterOnce(kBubblesAt)) EncloseHeroes();
    if (AfterOnce(kBubblesUntil)) {
        machine.Say(kAfterTablet, kHeroesAreProtected);
        OpenBubbles();
    }
}

// Each hero gets a bubble, which moves along with him. The sparks end with that.
void Author::StateChaosAttack::EncloseHeroes() const {
    const std::vector<Ref<SceneObject>>& bubbles = machine.chaosAttackShields;
    for (size_t i = 0; i < std::min(bubbles.size(), HeroesAlive().size()); ++i) {
        bubbles[i]->SetPosition(HeroesAlive()[i]->playerCenter->Position());
        bubbles[i]->SetParent(HeroesAlive()[i]->Object());
        bubbles[i]->SetActive(true);
    }
    for (const Ref<ParticleSystem>& spark : machine.antiChaosAttackParticles) spark->Stop();
}

// The bubbles fade, and the lines to the heroes go.
void Author::StateChaosAttack::OpenBubbles() const {
    for (const Ref<SceneObject>& bubble : machine.chaosAttackShields)
        if (bubble && bubble->IsActive()) bubble->GetComponent<Animator>()->SetBool("Visible", false);
    for (const Ref<RenderLineToPoint>& line : machine.lineRenderers)
        if (line) line->Object().SetActive(false);
}

void Author::StateChaosAttack::OnLeave(State*) {
    machine.damageableObject->isInvulnerable = false;
    machine.delayStateChanges = false;
}

// He vanishes from where he is. The angrier he is, the sooner he is back.
void Author::StateTeleporting::OnEnter(State*) {
    machine.animator->SetBool("Visible", false);
    machine.animator->speed = 1 + 0.25f * machine.GetDangerFactor();
    hasHidden = false;
    machine.Sound(machine.soundTeleport);
    machine.delayStateChanges = true; // until OnLeave
}

// His animator hides him, and shows him again elsewhere. He can be hit while enough of him is seen.
void Author::StateTeleporting::Update() {
    const Animator& figure = *machine.animator;
    if (figure.IsIn("Hide") && figure.StateTime() > kGoneAt) machine.SetHittable(false);
    if (figure.IsIn("Show") && figure.StateTime() > kBackAt) machine.SetHittable(true);
    if (figure.IsIn("Hidden") && !hasHidden) {
        hasHidden = true;
        Reappear();
    }
    const bool hasArrived = hasHidden && figure.IsIn("Idle");
    if (hasArrived) GoOn();
}

// At the centre he raises his shield. Elsewhere the phase chooses his next attack.
void Author::StateTeleporting::GoOn() {
    if (gotoCenter) {
        gotoCenter = false;
        machine.Choose<StateShielded>();
    } else {
        machine.ReturnToPhase();
    }
}

// Called once he is hidden: his figure moves on and shows itself there.
void Author::StateTeleporting::Reappear() {
    machine.animator->SetBool("Visible", true);
    machine.SetHittable(false); // until enough of him is seen
    machine.mrScrivoEnemy->SetPosition(Destination());
}

// Returns the point nearest to his target, except the one on which he stands.
Vec3 Author::StateTeleporting::Destination() const {
    const std::vector<Ref<SceneObject>>& points = machine.teleportPoints;
    if (gotoCenter) return points.at(kCentre)->Position();
    return points.at(NextTeleportPoint(points, machine.TargetCenter(), machine.mrScrivoEnemy->Position()))->Position();
}

void Author::StateTeleporting::OnLeave(State*) {
    machine.SetHittable(true);
    machine.animator->speed = 1;
    machine.delayStateChanges = false;
}

// Called as he begins his beam. (What rises from the floor is StateVerticalSpikes.)
void Author::StateSpikes::OnEnter(State* previousState) {
    machine.delayStateChanges = true; // until OnLeave
    const bool isSecondPhase = dynamic_cast<StateActive2*>(previousState);
    if (isSecondPhase) ShortenDelay(); // and it stays so in the later phases
    AimBeam();
}

// The beam keeps its direction from now on.
void Author::StateSpikes::AimBeam() const {
    SceneObject& beam = *machine.spikesGameObject;
    const float directionOfTarget = (machine.TargetCenter() - beam.Position()).Angle();
    beam.SetLocalRotation(Rotation(directionOfTarget + 180));            // it is drawn to the left
    beam.GetComponentInChildren<Animator>(kInactiveToo)->speed = Pace(); // it strikes with its sound
}

// In the second phase the beam comes sooner, and soonest after its first time there.
void Author::StateSpikes::ShortenDelay() {
    timeToBlowSpikes = firstTimeAfterSpawning ? kFirstBeamAfter : kBeamAfter;
    firstTimeAfterSpawning = false;
}

// Shows the beam after a delay. From then on its animator leads: it warns, strikes, and hides the beam again.
void Author::StateSpikes::Update() {
    const float showsAt = timeToBlowSpikes / Pace();
    const float strikesAt = (timeToBlowSpikes + kSpikesWarnFor) / Pace();
    if (!After(showsAt)) return;
    const SceneObject& beam = *machine.spikesGameObject;
    if (!beam.IsActiveSelf()) ShowBeam();
    if (AfterOnce(strikesAt)) machine.Sound(machine.soundBlackrayShot);
    const bool isOver = beam.GetComponentInChildren<Animator>()->IsIn("Hidden");
    if (isOver) EndBeam();
}

// His figure begins to recover first, because the phase asks whether he is idle.
void Author::StateSpikes::EndBeam() const {
    machine.animator->SetBool("Attack_01", false);
    machine.ReturnToPhase();
}

void Author::StateSpikes::ShowBeam() const {
    machine.Sound(machine.soundBlackrayIntro);
    machine.spikesGameObject->SetActive(true);
    machine.animator->SetBool("Attack_01", true);
}

void Author::StateSpikes::OnLeave(State*) {
    machine.spikesGameObject->SetActive(false);
    machine.delayStateChanges = false;
}

// Lets spikes rise from the floor. The attack lasts until the last one that was raised is hidden again.
void Author::StateVerticalSpikes::OnEnter(State*) {
    chosenSpikeAnimator = nullptr;
    RaiseSpikesByLot();
    const bool hasNoneRisen = !chosenSpikeAnimator;
    if (hasNoneRisen)
        chosenSpikeAnimator = RaiseSpike(*std::ranges::min(machine.verticalSpikesGameObjects, {}, DistanceToHero));
    machine.Sound(machine.soundBlackrayIntro);
}

// `chosenSpikeAnimator` is that of the last one in the end.
void Author::StateVerticalSpikes::RaiseSpikesByLot() {
    for (const Ref<SceneObject>& spike : machine.verticalSpikesGameObjects) {
        const SpikeOdds& odds = firstSpikes ? kOddsOfVeryFirst : kOddsOfOthers;
        firstSpikes = false; // only the very first spike of the fight rises more seldom
        if (RollsToRise(spike, odds)) chosenSpikeAnimator = RaiseSpike(*spike);
    }
}

void Author::StateVerticalSpikes::Update() {
    if (AfterOnce(kSpikesWarnFor / Pace())) machine.Sound(machine.soundBlackrayShot);
    if (chosenSpikeAnimator->IsIn("Hidden")) Shift<StateShooting>();
}

void Author::StateVerticalSpikes::OnLeave(State*) {
    for (const Ref<SceneObject>& spike : machine.verticalSpikesGameObjects) spike->SetActive(false);
}

// After each of the first two phases the author steps back and taunts the heroes, while waves of his creatures come.
void Author::StateSpawning::OnEnter(State* previousState) {
    machine.ShowFigure(false);
    machine.damageableObject->isInvulnerable = false; // he can be hit again as soon as his figure is back
    ChooseNextPhase(previousState);
    started = false;      // the waves: Update sends them once he is gone
    ++enableTimesCounter; // the second time, taunts and waves are others
    BeginTaunts();
}

// He says other taunts after the second phase than after the first.
void Author::StateSpawning::BeginTaunts() {
    tauntNumber = IsAfterFirstPhase() ? 1 : 1 + kTauntsInVisit;
    actualNewTauntTime = 0; // since the last taunt
    Taunt();
}

void Author::StateSpawning::ChooseNextPhase(const State* lastPhase) const {
    if (dynamic_cast<const StateActive1*>(lastPhase)) machine.stateInactive = &typeid(StateActive2);
    if (dynamic_cast<const StateActive2*>(lastPhase)) machine.stateInactive = &typeid(StateActive3);
}

// Waits until he is gone, then sends the waves, and returns to the fight when they are over.
void Author::StateSpawning::Update() {
    if (!started && machine.animator->IsIn("Hidden")) SendWaves();
    TauntInTime();
    const bool areWavesOver = started && !machine.mrScrivoWavePointsSpawner->IsActiveAndEnabled();
    if (areWavesOver) machine.ReturnToPhase(); // to the next one, which OnEnter has chosen
}

// The figure that talks looks on while the waves come.
void Author::StateSpawning::SendWaves() {
    started = true;
    machine.mrScrivoBgrAnimator->SetBool("Visible", true);
    MrScrivoWavePointsSpawner& spawner = *machine.mrScrivoWavePointsSpawner;
    spawner.trapEnemies = IsAfterFirstPhase() ? kEnemiesAfterFirstPhase : kEnemiesAfterSecondPhase; // in all waves
    spawner.Object().SetActive(true); // which begins the first wave
}

// His taunts are numbered through: 1 to 5 come after the first phase, and 6 to 10 after the second.
void Author::StateSpawning::TauntInTime() {
    actualNewTauntTime += Time::Delta(); // since the last one
    const bool hasSaidAll = tauntNumber % kTauntsInVisit == 0;
    if (hasSaidAll || actualNewTauntTime <= kBetweenTaunts) return;
    actualNewTauntTime = 0;
    ++tauntNumber;
    Taunt();
}

void Author::StateSpawning::Taunt() const {
    machine.mrScrivoBgrText->text = LocalizedText(Join("NPC.MrScrivo.Battle.Taunt", tauntNumber));
    machine.mrScrivoBgrTextAnimator->SetTrigger("NewTxt");
}

// The spawner is made ready for the next set here, because a client may be called away before its waves have ended.
void Author::StateSpawning::OnLeave(State*) {
    machine.mrScrivoWavePointsSpawner->Object().SetActive(false);
    machine.mrScrivoWavePointsSpawner->SetEnabled(true); // it has disabled itself after the last wave
    machine.mrScrivoBgrAnimator->SetBool("Visible", false);
    machine.ShowFigure(true);
    machine.ShowBar(); // the waves have borrowed it
}
