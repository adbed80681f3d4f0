#pragma once
#include "engine/objects/component.h"
#include "engine/physics/layers.h"

class DamageableObjectBase;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// Aiming helpers for all enemies that shoot, with or without a state machine.
//
// An enemy faces left until it is mirrored. Its gun and its head point straight ahead at a turn of 0, and below 0 they
// point up. That holds on both sides, and also inside a figure that was drawn facing right and placed mirrored.
namespace Aiming {
using Hero = Ref<PlatformerCharacter2D>;

// Choosing whom to shoot at.
void TargetRandomHero(Hero& target); // picks a random living hero; keeps `target` when there is none

// Seeing.
inline LayerMask SightLayers() {
    return {"Default", "Player"};
}
float SightFactor(const Hero& hero); // the factor that camouflage puts on sight, 1 to 0
// Returns the distance to the corner of an enemy's box of sight, which is wider on a wide screen.
float SightLength(int halfWidth, int halfHeight, float sightFactor);
// Returns true when the hero is the first thing on this line.
bool Reaches(Vec2 from, Vec2 direction, float length, LayerMask layers, const Hero& hero);
// Returns where a point of the hero was `seconds` ago. A shot at that place can be outrun.
Vec2 PlaceAgo(const Hero& hero, const Ref<SceneObject>& point, float seconds);
Vec2 Trail(Vec2 aim, Vec2 target, float step); // moves `aim` by `step` units, without overshooting

// Turning; limits are degrees from straight ahead.
Rotation TurnAlong(Vec2 direction, bool facingRight, float upLimit = 180, float downLimit = 180);
Rotation TurnOf(const SceneObject& part, const SceneObject& enemy);
void SetTurn(SceneObject& part, const SceneObject& enemy, Rotation turn);
float HalfRise(Vec2 way, float upLimit, float downLimit); // half the angle of `way` above the horizontal
void TurnHead(SceneObject& head, float bodyX, Vec2 target, float upLimit, float downLimit); // half-way to the target

// Timing of shots.
float Hastened(float timeToFire); // shortens the time during the "faster enemies" stream challenge
// Longer when the hit took over a tenth of the health.
float DelayOfHit(float delay, const Ref<DamageableObjectBase>& enemy);

// A close attack: hurts the hero and pushes it back at the speed `push`.
void Strike(const Hero& hero, const DamageableObjectBase& enemy, float damage, float push);
constexpr float kBlowLands = 0.5f; // the part of the attack's animation at which it hits

// The effect shown when an enemy notices a hero. `effect` may be empty.
void PrepareSign(const Ref<ParticleSystem>& effect, int count);
void ShowSign(const Ref<ParticleSystem>& effect, const Ref<SceneObject>& place);

// The warning sound before a shot. It does not repeat while the shot is delayed.
struct ShotWarning {
    float cooldown = 0; // seconds; its owner counts it down
    void Sound(const Ref<SoundTrigger>& sound, SceneObject& enemy);
};
}
