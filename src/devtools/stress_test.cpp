/*
 * Runs in steps, at most one per frame: each adds an enemy, hits all but the newest, and switches
 * off surplus blood stains. Once enemyCounter reaches kMostEnemies nothing more is added and the
 * spared ones are hit too. Spawn appends to instantiatedEnemies, and HitAllBut relies on that
 * order to tell old from new.
 */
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
    // Adding on the left avoids an unsigned wrap-around when there are fewer than kStainsKept. Of
    // 130 stains the first 30 go.
    for (size_t i = 0; i + kStainsKept < stains.size(); ++i) stains[i]->SetActive(false);
}
}

void StressTest::Start() {
    DeveloperTools::isPlayerImmortal = true;
}

void StressTest::Update() {
    if (Input::IsHeld(Key::Y)) return Object().SetActive(false);
    timer -= Time::Delta();
    if (timer > 0) return;
    timer = step;
    const bool isSpawning = enemyCounter < kMostEnemies;
    if (isSpawning) Spawn();
    HitAllBut(isSpawning ? kSpared : 0);
    ThinOutStains();
    ++enemyCounter;
    Log(enemyCounter);
}

void StressTest::Spawn() {
    if (enemyTemplates.empty()) return;
    // Number 37 gets column 3 and row 7, so it appears at (14, 28) from here; number 100 starts
    // again at the first place.
    const int column = enemyCounter / kSide % kSide, row = enemyCounter % kSide;
    const Vec3 offset{kFloodGap * float(column) + kFloodAhead, kFloodGap * float(row), 0};
    const Ref<SceneObject>& kind = enemyTemplates[size_t(enemyCounter) % enemyTemplates.size()];
    instantiatedEnemies.push_back(Instantiate(kind, Position() + offset));
}

void StressTest::HitAllBut(size_t newest) {
    size_t i = 0;
    while (i + newest < instantiatedEnemies.size()) {
        const Ref<SceneObject> target = instantiatedEnemies[i];
        const bool isGone = !target;
        if (isGone) {
            // The next enemy moves into place i, so i must not advance.
            instantiatedEnemies.erase(instantiatedEnemies.begin() + ptrdiff_t(i));
            continue;
        }
        if (const auto enemy = target->GetComponentInChildren<DamageableObjectEnemy>())
            enemy->Hit(kDamage, {1, 0, 0}, {}, enemy->Position(), SessionData::FindInstance()->player, 1);
        ++i;
    }
}
COMPONENT(StressTest)
