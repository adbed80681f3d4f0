#include "enemies/shooters/aiming.h"

#include "combat/damageable_object_base.h"
#include "common/parts/effects.h"
#include "common/position_history.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/physics/physics.h"
#include "engine/render/particle_system.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "presentation/sound/sound_trigger.h"

namespace Aiming {
namespace {
constexpr float kBetweenWarnings = 1.25f; // seconds

bool IsMirrored(const SceneObject& object) {
    return object.WorldScale().x * object.WorldScale().y < 0;
}

// Returns -1 for a part of a figure that stands mirrored in its enemy, else 1.
float SenseOf(const SceneObject& part, const SceneObject& enemy) {
    return &part != &enemy && IsMirrored(*part.Parent()) != IsMirrored(enemy) ? -1 : 1;
}
}

void TargetRandomHero(Hero& target) {
    if (const Hero other = SessionData::FindInstance()->GetRandomAlivePlayer()) target = other;
}

float SightFactor(const Hero& hero) {
    return 1 - 0.01f * ItemValue(hero, Modifier::Camouflage);
}

float SightLength(int halfWidth, int halfHeight, float sightFactor) {
    return Vec2{float(halfWidth), float(halfHeight)}.Length() * sightFactor * GameOptions::aspectRatioModifier;
}

bool Reaches(Vec2 from, Vec2 direction, float length, LayerMask layers, const Hero& hero) {
    const RayHit hit = Physics::Ray(from, direction, length, layers);
    if (!hit) return false;
    const SceneObject* met = &hit.collider->Object();
    return met == &hero->Object() || met == &hero->playerTrigger->Object();
}

Vec2 PlaceAgo(const Hero& hero, const Ref<SceneObject>& point, float seconds) {
    return hero->GetComponent<PositionHistory>()->GetPosition(seconds) + (point->Position() - hero->Position());
}

Vec2 Trail(Vec2 aim, Vec2 target, float step) {
    const Vec2 way = target - aim;
    return aim + way.Unit() * std::min(step, way.Length());
}

Rotation TurnAlong(Vec2 direction, bool facingRight, float upLimit, float downLimit) {
    const float rise = Vec2{facingRight ? direction.x : -direction.x, direction.y}.Angle();
    return Rotation(rise > 0 ? -std::min(rise, upLimit) : std::min(-rise, downLimit));
}

Rotation TurnOf(const SceneObject& part, const SceneObject& enemy) {
    return Rotation(SenseOf(part, enemy) * part.LocalRotation().Degrees());
}

void SetTurn(SceneObject& part, const SceneObject& enemy, Rotation turn) {
    part.SetLocalRotation(Rotation(SenseOf(part, enemy) * turn.Degrees()));
}

float HalfRise(Vec2 way, float upLimit, float downLimit) {
    return std::max(-downLimit, std::min(Vec2{std::abs(way.x), way.y}.Angle() / 2, upLimit));
}

// Lifts or lowers a head half-way to the target, by as many degrees as its limits allow. The body's middle at `bodyX`
// decides on which side the target is; one straight above or below leaves the head as it is.
void TurnHead(SceneObject& head, float bodyX, Vec2 target, float upLimit, float downLimit) {
    const Vec2 way = target - Vec2{bodyX, head.Position().y};
    if (way.x == 0) return;
    const float rise = HalfRise(way, upLimit, downLimit);
    const bool looksRight = way.x > 0; // then it looks up by turning counter-clockwise
    head.SetWorldRotation(Rotation(looksRight ? rise : -rise));
}

// The challenge gives the percentage of its time that an enemy still takes: less than 100 makes it faster.
float Hastened(float timeToFire) {
    for (const Hero& hero : SessionData::FindInstance()->activePlayers) {
        const float percentLeft = ItemValue(hero, Modifier::StreamBonusChallengeFasterEnemies);
        if (percentLeft > 0) timeToFire *= percentLeft / 100;
    }
    return timeToFire;
}

float DelayOfHit(float delay, const Ref<DamageableObjectBase>& enemy) {
    if (!enemy) return delay;
    return delay * std::max(1.f, 10 * float(enemy->lastDamageTakenValue) / float(std::max(1, enemy->initialHealth)));
}

void Strike(const Hero& hero, const DamageableObjectBase& enemy, float damage, float push) {
    const Vec3 away = (hero->playerCenter->Position() - enemy.Position()).Unit();
    hero->DamagePlayer(int(damage), away * push, enemy.damageInfo);
}

void PrepareSign(const Ref<ParticleSystem>& effect, int count) {
    Effects::Prepare(effect, count);
}

void ShowSign(const Ref<ParticleSystem>& effect, const Ref<SceneObject>& place) {
    if (place) Effects::Show(effect, place->Position(), place->WorldRotation());
}

// Called in each frame shortly before a shot. Plays the sound once, and not again until `cooldown` has run out.
void ShotWarning::Sound(const Ref<SoundTrigger>& sound, SceneObject& enemy) {
    const bool hasJustWarned = cooldown >= 0;
    if (!sound || hasJustWarned) return;
    sound->Play(enemy);
    cooldown = kBetweenWarnings;
}
}
