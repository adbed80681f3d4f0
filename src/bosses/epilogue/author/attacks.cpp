// The attacks of the last boss that are more than volleys.
#include "bosses/epilogue/author/mr_scrivo.h"
#include "bosses/epilogue/author/wave_points_spawner.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/parts/lifetimes.h"
#include "common/parts/render_line_to_point.h"
#include "common/position_history.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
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
constexpr float kCounterStreamAt = 6.8f, kCounterStreamTakes = 0.73f, kBubblesAt = 7.5f, kBubblesUntil = 8.6f;
constexpr float kHuntAt = 8, kBetweenHunters = 0.05f, kCannotMissAt = 9, kDrainAt = 10.4f, kChaosLasts = 11;
constexpr Vec2 kChaosAboveHim{-2, 10};
constexpr float kChaosRadius = 3, kBubbleRadius = 4.7f;
constexpr float kTabletRisesTo = 66, kTabletRiseSpeed = 14; // units above the machine's object; units a second
constexpr int kChaosDamage = 10;

constexpr float kSpikesWarnFor = 1.5f; // seconds, as in their animators
constexpr float kBetweenTaunts = 7;    // seconds
constexpr int kTauntsInVisit = 5;

const std::vector<Ref<PlatformerCharacter2D>>& HeroesAlive() {
    return SessionData::FindInstance()->alivePlayers;
}

void MoveToward(SceneObject& object, Vec2 target, float speed) {
    const Vec2 way = target - object.Position();
    object.SetPosition(object.Position() + Vec3(way.Unit() * std::min(way.Length(), speed * Time::Delta())));
}

// Returns the sideways distance to where the nearest hero was a moment ago.
float DistanceToHero(const Ref<SceneObject>& spike) {
    const auto hero = OrFirstHero(SessionData::FindInstance()->GetClosestPlayer(spike));
    return std::abs(spike->Position().x - hero->GetComponent<PositionHistory>()->GetPosition(0.1f).x);
}
}

void Author::StateChaosAttack::OnEnter(State*) {
    chaosParent = machine.chaosAttackParticles.at(0)->Object().Parent();
    machine.damageableObject->isInvulnerable = machine.delayStateChanges = true;
    machine.Say(kAfterTablet, 3);
    machine.soundIntro->Play();
    GameOptions::FindInstance()->blockInput = false;
    SessionData::CutsceneTakeoverControl(true);
}

void Author::StateChaosAttack::Update() {
    const float time = machine.TimeInActiveState();
    const auto& chaos = machine.chaosAttackParticles;
    while (activeChaosParticles < chaos.size() && After(kFirstChaosAt + kBetweenChaos * float(activeChaosParticles)))
        chaos[activeChaosParticles++]->Object().SetActive(true);
    MoveToward(*machine.tablet, {machine.tablet->Position().x, machine.Position().y + kTabletRisesTo},
               kTabletRiseSpeed);

    if (AreHeroesProtected() && time > kCounterStreamAt && time <= kBubblesAt) SendCounterStream(time);
    for (size_t i = 0; i < activeChaosParticles; ++i)
        if (chaos[i] && chaos[i]->Object().IsActiveSelf() && chaos[i]->Object().Parent() == chaosParent) Fly(i, time);
    if (AreHeroesProtected()) Protect();
    if (After(kDrainAt)) machine.storyDamageActive = true;
    if (After(kChaosLasts)) Shift<StateActive1>();
}

void Author::StateChaosAttack::SendCounterStream(float time) const {
    if (HeroesAlive().empty()) return;
    const Vec3 hero = HeroesAlive()[0]->playerCenter->Position();
    for (size_t i = 0; i < machine.antiChaosAttackParticles.size(); ++i) {
        const Ref<RenderLineToPoint> line = machine.lineRenderers.at(i);
        if (!line) continue;
        SceneObject& spark = machine.antiChaosAttackParticles[i]->Object();
        spark.SetPosition(line->Position() +
                          (hero - line->Position()) * ((time - kCounterStreamAt) / kCounterStreamTakes));
        spark.SetActive(true);
    }
}

// A particle circles faster and faster, and then hunts a hero.
void Author::StateChaosAttack::Fly(size_t index, float time) const {
    SceneObject& particle = machine.chaosAttackParticles[index]->Object();
    const float speed = std::max(5 * time, 12.f);
    if (time <= kHuntAt + kBetweenHunters * float(index) || HeroesAlive().empty()) {
        const float angle =
            float(index) * 2 * kPi / float(machine.chaosAttackParticles.size()) + time * std::min(time, 10.f);
        const Vec2 centre = machine.mrScrivoEnemy->GetComponent<Collider>()->Bounds().Center() + kChaosAboveHim;
        return MoveToward(particle, centre + Vec2{-std::sin(angle), std::cos(angle)} * kChaosRadius, speed);
    }
    const Ref<PlatformerCharacter2D> hunted = HeroesAlive()[index % HeroesAlive().size()];
    const Vec2 target = hunted->playerCenter->Position();
    const float reach = AreHeroesProtected() ? kBubbleRadius : time > kCannotMissAt ? 10 : 0.1f;
    if ((target - particle.Position()).Length() < reach) Hit(index, *hunted);
    MoveToward(particle, target, speed);
}

void Author::StateChaosAttack::Hit(size_t index, PlatformerCharacter2D& hunted) const {
    ParticleSystem& particle = *machine.chaosAttackParticles[index];
    Effects::Show(AreHeroesProtected() ? machine.particleShieldHit : machine.particleChaosHit, particle.Position());
    if (AreHeroesProtected()) return particle.Object().SetActive(false);

    particle.Object().SetParent(hunted.Object());
    if (index < HeroesAlive().size()) // one stays on each hero, and marks its health bar
        SetShown(Hud()->healthBars.at(size_t(hunted.playerIndex))->Object().FindChild("Scrivo"), true);
    else
        particle.Stop();
    if (index <= 8 && index % 3 == 0) machine.HurtHeroes(kChaosDamage);
}

void Author::StateChaosAttack::Protect() {
    const std::vector<Ref<SceneObject>>& bubbles = machine.chaosAttackShields;
    if (AfterOnce(kBubblesAt)) {
        for (size_t i = 0; i < std::min(bubbles.size(), HeroesAlive().size()); ++i) {
            bubbles[i]->SetPosition(HeroesAlive()[i]->playerCenter->Position());
            bubbles[i]->SetParent(HeroesAlive()[i]->Object());
            bubbles[i]->SetActive(true);
        }
        for (const Ref<ParticleSystem>& spark : machine.antiChaosAttackParticles) spark->Stop();
    }
    if (!AfterOnce(kBubblesUntil)) return;
    machine.Say(kAfterTablet, 4);
    for (const Ref<SceneObject>& bubble : bubbles)
        if (bubble && bubble->IsActive()) bubble->GetComponent<Animator>()->SetBool("Visible", false);
    for (const Ref<RenderLineToPoint>& line : machine.lineRenderers)
        if (line) line->Object().SetActive(false);
}

void Author::StateChaosAttack::OnLeave(State*) {
    machine.damageableObject->isInvulnerable = machine.delayStateChanges = false;
}

void Author::StateTeleporting::OnEnter(State*) {
    machine.animator->SetBool("Visible", false);
    machine.animator->speed = 1 + 0.25f * machine.GetDangerFactor();
    hasHidden = false;
    machine.Sound(machine.soundTeleport);
    machine.delayStateChanges = true;
}

void Author::StateTeleporting::Update() {
    Animator& figure = *machine.animator;
    if (figure.IsIn("Hide") && figure.StateTime() > 0.5f) machine.SetHittable(false);
    if (figure.IsIn("Show") && figure.StateTime() > 0.4f) machine.SetHittable(true);
    if (figure.IsIn("Hidden") && !std::exchange(hasHidden, true)) {
        figure.SetBool("Visible", true);
        machine.SetHittable(false);
        machine.mrScrivoEnemy->SetPosition(Destination());
    }
    if (!hasHidden || !figure.IsIn("Idle")) return;
    if (std::exchange(gotoCenter, false))
        machine.Choose<StateShielded>();
    else
        machine.Shift(*machine.stateInactive);
}

// Returns the point nearest to his target, except the one on which he stands.
Vec3 Author::StateTeleporting::Destination() const {
    if (gotoCenter) return machine.teleportPoints.at(kCentre)->Position();
    const auto distance = [this](const Ref<SceneObject>& point) {
        const bool standsThere = Vec2(point->Position() - machine.mrScrivoEnemy->Position()).Length() <= 1;
        return standsThere ? INFINITY : (machine.TargetCenter() - point->Position()).Length();
    };
    return std::ranges::min(machine.teleportPoints, {}, distance)->Position();
}

void Author::StateTeleporting::OnLeave(State*) {
    machine.SetHittable(true);
    machine.animator->speed = 1;
    machine.delayStateChanges = false;
}

// The beam comes sooner from the second phase on.
void Author::StateSpikes::OnEnter(State* previousState) {
    if (dynamic_cast<StateActive2*>(previousState))
        timeToBlowSpikes = std::exchange(firstTimeAfterSpawning, false) ? 0.4f : 0.1f;
    SceneObject& beam = *machine.spikesGameObject;
    beam.SetLocalRotation(Rotation((machine.TargetCenter() - beam.Position()).Angle() + 180));
    beam.GetComponentInChildren<Animator>(kInactiveToo)->speed = Pace(); // it strikes with its sound
    machine.delayStateChanges = true;
}

void Author::StateSpikes::Update() {
    if (!After(timeToBlowSpikes / Pace())) return;
    if (!machine.spikesGameObject->IsActiveSelf()) {
        machine.Sound(machine.soundBlackrayIntro);
        machine.spikesGameObject->SetActive(true);
        machine.animator->SetBool("Attack_01", true);
    }
    if (AfterOnce((timeToBlowSpikes + kSpikesWarnFor) / Pace())) machine.Sound(machine.soundBlackrayShot);
    if (!machine.spikesGameObject->GetComponentInChildren<Animator>()->IsIn("Hidden")) return;
    machine.animator->SetBool("Attack_01", false); // now, so that the hub finds him recovering
    machine.Shift(*machine.stateInactive);
}

void Author::StateSpikes::OnLeave(State*) {
    machine.spikesGameObject->SetActive(false);
    machine.delayStateChanges = false;
}

// Raises the spikes near a hero, and some of the others.
void Author::StateVerticalSpikes::OnEnter(State*) {
    chosenSpikeAnimator = nullptr;
    for (const Ref<SceneObject>& spike : machine.verticalSpikesGameObjects) {
        const bool isFirst = std::exchange(firstSpikes, false);
        const bool isDrawn = Random(0, isFirst ? 8 : 5) == 1;
        if (isDrawn || DistanceToHero(spike) < (isFirst ? 1 : 6)) Raise(*spike);
    }
    // Without a spike there would be no end to wait for.
    if (!chosenSpikeAnimator) Raise(*std::ranges::min(machine.verticalSpikesGameObjects, {}, DistanceToHero));
    machine.Sound(machine.soundBlackrayIntro);
}

void Author::StateVerticalSpikes::Raise(SceneObject& spike) {
    spike.SetActive(true);
    chosenSpikeAnimator = spike.GetComponentInChildren<Animator>();
    chosenSpikeAnimator->speed = Pace();
}

void Author::StateVerticalSpikes::Update() {
    if (AfterOnce(kSpikesWarnFor / Pace())) machine.Sound(machine.soundBlackrayShot);
    if (chosenSpikeAnimator->IsIn("Hidden")) Shift<StateShooting>();
}

void Author::StateVerticalSpikes::OnLeave(State*) {
    for (const Ref<SceneObject>& spike : machine.verticalSpikesGameObjects) spike->SetActive(false);
}

// The author steps back and taunts the heroes while waves of his creatures come.
void Author::StateSpawning::OnEnter(State* previousState) {
    machine.ShowFigure(false);
    machine.damageableObject->isInvulnerable = started = false;
    if (dynamic_cast<StateActive1*>(previousState)) machine.stateInactive = &typeid(StateActive2);
    if (dynamic_cast<StateActive2*>(previousState)) machine.stateInactive = &typeid(StateActive3);
    tauntNumber = ++enableTimesCounter == 1 ? 1 : kTauntsInVisit + 1;
    actualNewTauntTime = 0;
    Taunt();
}

void Author::StateSpawning::Update() {
    MrScrivoWavePointsSpawner& spawner = *machine.mrScrivoWavePointsSpawner;
    if (!started && machine.animator->IsIn("Hidden")) {
        started = true;
        machine.mrScrivoBgrAnimator->SetBool("Visible", true);
        spawner.trapEnemies = 5 * enableTimesCounter + 5;
        spawner.Object().SetActive(true);
    }
    actualNewTauntTime += Time::Delta();
    if (actualNewTauntTime > kBetweenTaunts && tauntNumber % kTauntsInVisit != 0) {
        actualNewTauntTime = 0;
        ++tauntNumber;
        Taunt();
    }
    if (started && !spawner.IsActiveAndEnabled()) machine.Shift(*machine.stateInactive);
}

void Author::StateSpawning::Taunt() const {
    machine.mrScrivoBgrText->text = LocalizedText(Join("NPC.MrScrivo.Battle.Taunt", tauntNumber));
    machine.mrScrivoBgrTextAnimator->SetTrigger("NewTxt");
}

// The spawner is made ready for the next set here, because a client may be called away before its waves have ended.
void Author::StateSpawning::OnLeave(State*) {
    machine.mrScrivoWavePointsSpawner->Object().SetActive(false);
    machine.mrScrivoWavePointsSpawner->SetEnabled(true);
    machine.mrScrivoBgrAnimator->SetBool("Visible", false);
    machine.ShowFigure(true);
    machine.ShowBar(true); // the waves have borrowed it
}
