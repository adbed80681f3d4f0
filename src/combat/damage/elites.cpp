#include "combat/damage/elites.h"

#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/prefab_reference.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/parts/invisible_object.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/health_bar.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
constexpr int kThreat = 5;       // that an elite adds to its room
constexpr Vec2 kFirstCell{0, 3}; // where a comic book begins
constexpr float kNearIt = 2.02f; // cells

template <class Test> bool AnyHero(Test test) {
    return std::ranges::any_of(SessionData::FindInstance()->activePlayers, test);
}
bool IsAudienceAskingForElites() {
    return AnyHero([](const auto& hero) { return ItemValue(hero, Modifier::StreamBonusChallengeEveryRoomEilte) > 0; });
}
}

int EliteChance(DamageSource kind) {
    return DamageInfo::IsBasicEnemy(kind) ? 3 : 6;
}

int EliteHealth(int health, float modifier, int worldIndex, bool isRhythmBased) {
    return int(std::min(isRhythmBased ? (modifier + 1) / 2 : modifier, float(5 - worldIndex)) * float(health));
}

bool MayRollElite(const World& world) {
    const Level& room = *world.currentLevel;
    const Vec2 topLeft = room.gridPosition + Vec2(0, room.gridSize.y - 1);
    const bool isAtTheBeginning = world.worldSubIndex == 0 && (topLeft - kFirstCell).Length() <= kNearIt;
    return room.eliteEnemiesCount == 0 && !room.hasNinjaTarget && !isAtTheBeginning && !room.HasBoss() &&
           world.worldIndex < kEpilogue && room.hasNPC != NPCType::ChaosPackageMonster &&
           room.hasNPC != NPCType::General;
}

bool IsComboChallengeRunning() {
    return AnyHero([](const auto& hero) { return hero->comboSystem && hero->comboSystem->comboChallengeActive; });
}

void DamageableObjectBase::DecideElite() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || TorvexMultiplayer::IsClient()) return;
    if (!overwrittenValues) {
        const bool isOpen = !isElite && !isIsEliteDefined && eliteHealthModifier != 1 && !isBoss && !isSpawn &&
                            !isNinjaContractTarget &&
                            !GetComponentInParent<IrreplaceableEnemy>(kInactiveToo) && // it isn't stored
                            MayRollElite(*world);
        if (isOpen) isElite = IsAudienceAskingForElites() || Rolls(EliteChance(damageInfo.source));
        const Level& room = *world->currentLevel;
        if (room.threatLevel + kThreat > room.maxThreatLevel || room.isSketchTrapLevel || IsComboChallengeRunning())
            isElite = false;
    }
    if (!isElite) return;
    MakeElite();
    MakeEliteMessage::Send(objectID);
}

void DamageableObjectBase::MakeElite() {
    const World& world = *World::FindInstance();
    const bool isRhythmBased = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    if (!overwrittenValues) Health = EliteHealth(Health, eliteHealthModifier, world.worldIndex, isRhythmBased);
    ++world.currentLevel->eliteEnemiesCount;
    if (const auto drops = GetComponent<SpawnCollectiblesOnDestroy>()) drops->isElite = true;
    if (const auto enemy = GetComponent<DamageableObjectEnemy>()) enemy->canPlayerStomp = false;
}

// Neither aura nor health bar gives an invisible enemy away.
void DamageableObjectEnemy::MakeEliteEnemy() {
    const bool isSeen = !GetComponent<InvisibleObject>();
    const Ref<SceneObject> aura = alternativeEliteEnemyBackground
                                      ? alternativeEliteEnemyBackground
                                      : PrefabReference::GetInstance()->eliteEnemyBackground;
    if (!eliteEnemyBackground && aura) {
        eliteEnemyBackground = Instantiate(aura, Ref<SceneObject>(Object()));
        eliteEnemyBackground->SetPosition(BodyCenter());
        eliteEnemyBackground->SetActive(isSeen);
    }
    if (healthBar) healthBar->healthBarMinimumAlpha = isSeen ? 1 : 0;
    canPlayerStomp = false;
}
