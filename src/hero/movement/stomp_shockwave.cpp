#include "hero/movement/stomp_shockwave.h"

#include "combat/damageable_object_enemy.h"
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
constexpr int kShownEvery = 14;     // steps
constexpr float kStunningFall = 10; // units
}

void StompShockwave::Enabled() {
    const Ref<World> world = World::FindInstance();
    const Ref<WorldPrefabReference> templates = WorldPrefabReference::GetInstance();
    if (!world || !templates) return;
    world->CheckIsSketchbook();
    const Ref<PoolableObject> wave = StunsEnemies()        ? world->isSketchbook
                                                                 ? templates->stompSketchShockwavePoolableObject
                                                                 : templates->stompShockwavePoolableObject
                                     : world->isSketchbook ? templates->stompSketchNormalWavePoolableObject
                                                           : templates->stompNormalWavePoolableObject;
    stompShockwaveParticle = wave ? Ref<SceneObject>(wave->Object()) : nullptr;
    if (Ref<SpriteRenderer> marker = GetComponent<SpriteRenderer>()) marker->SetEnabled(false);
}

bool StompShockwave::StunsEnemies() const {
    const auto skill = Skill::StompStunShockwave;
    return stompDistance > kStunningFall && SkillLevel(skill) > 0;
}

void StompShockwave::GenerateShockwave() {
    actualXShift = 0;
    onGround = {true, true};
    hasBeenStarted = true;
    propagationFrequency = invokeTime / radius;
    startPosition = Position();
    wave_ = CallRepeatedly(0, propagationFrequency / kStepsAUnit, [this] { Shockwave(); });
}

void StompShockwave::Shockwave() {
    actualXShift += kStep;
    ++count;
    for (size_t i = 0; i < 2; ++i) {
        if (!onGround[i]) continue;
        const float side = i == 0 ? -1.f : 1.f;
        const Vec2 front = Vec2(startPosition) + Vec2(side * actualXShift, 0);
        const bool isOver = !Physics::Ray(front, {0, -1}, 2, LayerMask{"CollisionOneWay"} | kWalls);
        if (isOver || Physics::Ray(front + Vec2(0, 0.3f), {side, 0}, 0.5f, kWalls)) {
            onGround[i] = false;
        } else if (count % kShownEvery == 0) {
            if (Ref<ObjectPool> pool = ObjectPool::Get(); pool && stompShockwaveParticle)
                pool->GetFromPoolRepositioned(stompShockwaveParticle, front + Vec2(0, -1));
        }
    }
    if (StunsEnemies()) StunEnemies();
}

void StompShockwave::StunEnemies() const {
    const Vec2 size{2 * actualXShift, 1};
    for (const Ref<Collider>& hit : Physics::InBox(Vec2(startPosition) + Vec2(0, 0.5f), size, kAllLayers))
        if (Ref<DamageableObjectEnemy> enemy = hit->GetComponent<DamageableObjectEnemy>()) enemy->Stun(true, stunTime);
}

void StompShockwave::Update() {
    if (!hasBeenStarted) return;
    invokeTime -= Time::Delta();
    if (invokeTime > 0) return;
    actualXShift = 0;
    hasBeenStarted = false;
    invokeTime = kLife;
    StopRoutine(wave_);
    onGround = {true, true};
    Object().SetActive(false);
}
COMPONENT(StompShockwave)
