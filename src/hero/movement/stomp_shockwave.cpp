#include "hero/movement/stomp_shockwave.h"

#include "combat/damageable_object_enemy.h"
#include "common/layers.h"
#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "core/profile/game_data.h"
#include "engine/physics/physics.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "hero/bonuses.h"
#include "world/world.h"

namespace {
constexpr float kLife = 0.2f; // seconds of a wave
constexpr float kStep = 0.1f; // units; fifteen of them for each unit of the radius
constexpr int kStepsAUnit = 15;
constexpr int kShownEvery = 14; // steps
constexpr size_t kLeftFront = 0, kRightFront = 1;
constexpr float kStunningFall = 10; // units

Ref<PoolableObject> WaveTemplate(const WorldPrefabReference& templates, bool isStunning, bool isSketch) {
    if (isStunning)
        return isSketch ? templates.stompSketchShockwavePoolableObject : templates.stompShockwavePoolableObject;
    return isSketch ? templates.stompSketchNormalWavePoolableObject : templates.stompNormalWavePoolableObject;
}

bool IsAtLedgeOrWall(Vec2 front, float side) {
    const bool isOverLedge = !Physics::Ray(front, {0, -1}, 2, kGround);
    return isOverLedge || Physics::Ray(front + Vec2(0, 0.3f), {side, 0}, 0.5f, kWalls);
}
}

// Chooses the look of the wave, which is switched on for each stomp.
void StompShockwave::Enabled() {
    const Ref<World> world = World::FindInstance();
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (!world || !templates) return;
    world->CheckIsSketchbook(); // brings isSketchbook up to date
    const Ref<PoolableObject> wave = WaveTemplate(*templates, StunsEnemies(), world->isSketchbook);
    stompShockwaveParticle = wave ? Ref<SceneObject>(wave->Object()) : nullptr;
    if (Ref<SpriteRenderer> marker = GetComponent<SpriteRenderer>()) marker->SetEnabled(false);
}

// Only with the skill, and after a long fall.
bool StompShockwave::StunsEnemies() const {
    return stompDistance > kStunningFall && SkillLevel(Skill::StompStunShockwave) > 0;
}

// Sends the wave out from where the hero has landed. It gets as far as its radius while the seconds of `invokeTime` run
// out, and then Update ends it.
void StompShockwave::GenerateShockwave() {
    startPosition = Position();
    actualXShift = 0;                           // both fronts begin there
    onGround = {true, true};                    // and run until they come to a ledge or a wall
    propagationFrequency = invokeTime / radius; // seconds for each unit of the radius
    wave_ = CallRepeatedly(0, propagationFrequency / kStepsAUnit, [this] { Shockwave(); });
    hasBeenStarted = true;
}

// Moves both fronts of the wave outward by a step. GenerateShockwave lets this be called again and again.
void StompShockwave::Shockwave() {
    actualXShift += kStep;
    ++count; // of steps, so that ShowOrEndFront shows only some of them
    for (size_t front : {kLeftFront, kRightFront})
        if (onGround[front]) ShowOrEndFront(front);
    if (StunsEnemies()) StunEnemies();
}

// A front ends at a ledge or a wall. While it runs, it is shown every few steps.
void StompShockwave::ShowOrEndFront(size_t which) {
    const float side = which == kLeftFront ? -1.f : 1.f;
    const Vec2 front = Vec2(startPosition) + Vec2(side * actualXShift, 0);
    const bool isShownNow = count % kShownEvery == 0;
    if (IsAtLedgeOrWall(front, side))
        onGround[which] = false;
    else if (isShownNow)
        ShowWaveAt(front + Vec2(0, -1));
}

void StompShockwave::ShowWaveAt(Vec2 place) const {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (pool && stompShockwaveParticle) pool->GetFromPoolRepositioned(stompShockwaveParticle, place);
}

// Called in each step of the wave. Stuns everybody so near, also behind a wall that has ended a front.
void StompShockwave::StunEnemies() const {
    const Vec2 size{2 * actualXShift, 1};
    for (const Ref<Collider>& hit : Physics::InBox(Vec2(startPosition) + Vec2(0, 0.5f), size, kAllLayers))
        if (Ref<DamageableObjectEnemy> enemy = hit->GetComponent<DamageableObjectEnemy>()) enemy->Stun(true, stunTime);
}

// Ends the wave when its seconds have run out.
void StompShockwave::Update() {
    if (!hasBeenStarted) return;
    invokeTime -= Time::Delta();
    if (invokeTime <= 0) EndWave();
}

void StompShockwave::EndWave() {
    hasBeenStarted = false;
    invokeTime = kLife; // the seconds of the next wave
    StopRoutine(wave_);
    Object().SetActive(false);
}
COMPONENT(StompShockwave)
