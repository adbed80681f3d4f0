#pragma once
#include "engine/objects/component.h"
#include "engine/physics/layers.h"

class DamageableObjectBase;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// What all enemies that shoot do alike, whether they have a state machine or not.
//
// An enemy faces left until it is mirrored. Its gun and its head point straight ahead at a turn of 0, and below 0 they
// point up. That holds on both sides, and also inside a figure that was drawn facing right and placed mirrored.
namespace Aiming {
using Hero = Ref<PlatformerCharacter2D>;

// Choosing whom to shoot at.
bool IsFair(const Hero& hero);   // alive, and in the game
void ChooseTarget(Hero& target); // any living hero; the old one stays when there is none

// Seeing.
inline LayerMask SightLayers() {
    return {"Default", "Player"};
}
float SightFactor(const Hero& hero); // what the hero's camouflage leaves of an enemy's sight, 1 to 0
// How far it looks: to the corner of its box of sight, which is wider on a wide screen.
float SightLength(int halfWidth, int halfHeight, float sightFactor);
// Whether the hero is the first thing on this line.
bool Reaches(Vec2 from, Vec2 direction, float length, LayerMask layers, const Hero& hero);
// Where a point of the hero was a moment ago: a shot at that place can be outrun.
Vec2 PlaceAgo(const Hero& hero, const Ref<SceneObject>& point, float seconds);
Vec2 Trail(Vec2 aim, Vec2 target, float step); // an aim that follows by so many units, and never overshoots

// Turning; limits are degrees from straight ahead.
Rotation TurnAlong(Vec2 direction, bool facingRight, float upLimit = 180, float downLimit = 180);
Rotation TurnOf(const SceneObject& part, const SceneObject& enemy);
void SetTurn(SceneObject& part, const SceneObject& enemy, Rotation turn);
float HalfRise(Vec2 way, float upLimit, float downLimit); // half of its angle above the level, on either side
// Half-way toward the target, seen from the head's height at `bodyX`. Straight above or below it stays as it is.
void TurnHead(SceneObject& head, float bodyX, Vec2 target, float upLimit, float downLimit);

// The rhythm of its shots.
float Hastened(float timeToFire);                                      // by a challenge of the audience
float DelayOfHit(float delay, const Ref<DamageableObjectBase>& enemy); // longer after more than a tenth of its health
// Doubles the time while something lames it, however often it is told so.
void SlowDown(float& timeToFire, bool& isSlow, bool wanted);

// Hurts a hero who has come too near to be shot, and throws him back at that speed.
void Strike(const Hero& hero, const DamageableObjectBase& enemy, float damage, float push);
constexpr float kBlowLands = 0.5f; // of its animation

// The sign that it has noticed somebody. There may be no effect.
void PrepareSign(const Ref<ParticleSystem>& effect, int count);
void ShowSign(const Ref<ParticleSystem>& effect, const Ref<SceneObject>& place);

// The sound before a shot, which doesn't repeat itself while the shot is put off.
struct ShotWarning {
    float cooldown = 0; // seconds; its owner counts it down
    void Sound(const Ref<SoundTrigger>& sound, SceneObject& enemy);
};
}
