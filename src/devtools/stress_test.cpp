#include "devtools/stress_test.h"

#include "combat/damageable_object_enemy.h"
#include "common/object_pool.h"
#include "common/search.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/platformer_character_2d.h"

namespace {
constexpr int kMostEnemies = 300000, kSide = 10; // the enemies appear in a square with so many to a side
constexpr float kFloodGap = 4, kFloodAhead = 2;  // units
constexpr size_t kSpared = 25, kStainsKept = 100;
constexpr int kDamage = 25;

void ThinOutStains() {
    const auto stains = CommonTools::FindAllInHierarchy(ObjectPool::Get()->Object(), "BloodStain(", true);
    for (size_t i = 0; i + kStainsKept < stains.size(); ++i) stains[i]->SetActive(false);
}
}

void StressTest::Start() {
    DeveloperTools::isPlayerImmortal = true;
}

void StressTest::Update() {
    if (Input::IsHeld(Key::Y)) return Object().SetActive(false);
    if ((timer -= Time::Delta()) > 0) return;
    timer = step;
    const bool isSpawning = enemyCounter < kMostEnemies;
    if (isSpawning) Spawn();
    HitAllBut(isSpawning ? kSpared : 0);
    ThinOutStains();
    Log(++enemyCounter);
}

void StressTest::Spawn() {
    if (enemyTemplates.empty()) return;
    const Vec3 offset{kFloodGap * float(enemyCounter / kSide % kSide) + kFloodAhead,
                      kFloodGap * float(enemyCounter % kSide), 0};
    const Ref<SceneObject>& kind = enemyTemplates[size_t(enemyCounter) % enemyTemplates.size()];
    instantiatedEnemies.push_back(Instantiate(kind, Position() + offset));
}

void StressTest::HitAllBut(size_t newest) {
    for (size_t i = 0; i + newest < instantiatedEnemies.size();) {
        if (!instantiatedEnemies[i]) {
            instantiatedEnemies.erase(instantiatedEnemies.begin() + ptrdiff_t(i));
        } else if (const auto enemy = instantiatedEnemies[i++]->GetComponentInChildren<DamageableObjectEnemy>()) {
            enemy->Hit(kDamage, {1, 0, 0}, {}, enemy->Position(), SessionData::FindInstance()->player, 1);
        }
    }
}
COMPONENT(StressTest)
