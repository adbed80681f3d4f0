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
constexpr int kThreatOfElite = 5;   // that it adds to its room
constexpr Vec2 kStartOfBook{0, 3};  // the cell where a comic book begins
constexpr float kNearStart = 2.02f; // cells from there
constexpr int kMostInFirstBook = 5; // times the health of its kind; one less in each later book

template <class Test> bool AnyHero(Test test) {
    return std::ranges::any_of(SessionData::FindInstance()->activePlayers, test);
}

// The audience of a stream may have voted for an elite in every room. A hero carries its votes like items.
bool IsAudienceAskingForElites() {
    return AnyHero([](const auto& hero) { return ItemValue(hero, Modifier::StreamBonusChallengeEveryRoomEilte) > 0; });
}

int EliteChance(DamageSource kind) { // percent
    return DamageInfo::IsBasicEnemy(kind) ? 3 : 6;
}

// Asks whether chance may make an elite of this enemy. A kind that is never one has an `eliteHealthModifier` of 1.
bool MayBecomeElite(const DamageableObjectBase& enemy) {
    const bool isDecidedAlready = enemy.isElite || enemy.isIsEliteDefined;
    const bool isOfKindWithElites = enemy.eliteHealthModifier != 1 && !enemy.isBoss;
    // A stored run doesn't hold an irreplaceable enemy, so it would be an ordinary one when the run goes on.
    const bool isForgottenByRun = bool(enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo));
    return !isDecidedAlready && isOfKindWithElites && !enemy.isSpawn && !enemy.isNinjaContractTarget &&
           !isForgottenByRun;
}

// A room has one elite at most. Rooms for somebody special, a book's first ones and those of the epilogue have none.
bool MayHaveElite(const World& world, const Level& room) {
    const bool isFirstPage = world.worldSubIndex == 0;
    const Vec2 topLeft = room.gridPosition + Vec2(0, room.gridSize.y - 1);
    const bool isWhereBookBegins = isFirstPage && (topLeft - kStartOfBook).Length() <= kNearStart;
    const bool isForSomethingElse = room.HasBoss() || room.hasNinjaTarget || room.hasNPC == NPCType::General ||
                                    room.hasNPC == NPCType::ChaosPackageMonster;
    return room.eliteEnemiesCount == 0 && !isForSomethingElse && !isWhereBookBegins && world.worldIndex < kEpilogue;
}

bool IsTooDangerousForElite(const Level& room) {
    return room.threatLevel + kThreatOfElite > room.maxThreatLevel || room.isSketchTrapLevel ||
           IsComboChallengeRunning();
}

// Some enemies are made as elites, and others become one by chance or because the audience wants it. In a room that is
// dangerous enough nobody is one.
bool RollWhetherElite(const DamageableObjectBase& enemy, const World& world) {
    const Level& room = *world.currentLevel;
    bool isElite = enemy.isElite;
    if (MayBecomeElite(enemy) && MayHaveElite(world, room))
        isElite = IsAudienceAskingForElites() || Rolls(EliteChance(enemy.damageInfo.source));
    return isElite && !IsTooDangerousForElite(room);
}
}

// An elite has several times the health of its kind; `modifier` says how many. In later books, whose enemies are tough
// anyway, they can't be so many, and in the rhythm mode an elite has only half as much more than others.
int EliteHealth(int health, float modifier, int worldIndex, bool isRhythmBased) {
    const float factor = isRhythmBased ? (modifier + 1) / 2 : modifier;
    const float highestFactor = float(kMostInFirstBook - worldIndex);
    return int(std::min(factor, highestFactor) * float(health));
}

bool IsComboChallengeRunning() {
    return AnyHero([](const auto& hero) { return hero->comboSystem && hero->comboSystem->comboChallengeActive; });
}

// A step of Start: decides whether the enemy is an elite, and then makes it one. If it replaces another one, `isElite`
// says by now whether that was one. A client decides nothing: the message sent here makes elites there.
void DamageableObjectBase::DecideElite() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || TorvexMultiplayer::IsClient()) return;
    const bool hasReplacedAnother = overwrittenValues;
    if (!hasReplacedAnother) isElite = RollWhetherElite(*this, *world);
    if (!isElite) return;
    MakeElite();
    MakeEliteMessage::Send(objectID);
}

// Gives an enemy what an elite has besides its look: more health and drops, and no hero can stomp it. To be called only
// once, because each call multiplies the health and counts one more elite in the room.
void DamageableObjectBase::MakeElite() {
    const World& world = *World::FindInstance();
    const bool isRhythmBased = GameData::FindInstance()->gameMode == GameData::GameMode::RhythmBased;
    const bool hasHealthOfElite = overwrittenValues; // taken over from the one that it replaces
    if (!hasHealthOfElite) Health = EliteHealth(Health, eliteHealthModifier, world.worldIndex, isRhythmBased);
    ++world.currentLevel->eliteEnemiesCount;
    if (const auto drops = GetComponent<SpawnCollectiblesOnDestroy>()) drops->isElite = true;
    if (const auto enemy = GetComponent<DamageableObjectEnemy>()) enemy->canPlayerStomp = false;
}

// Gives an elite its look: an aura, and a health bar that doesn't fade. Neither may give an invisible enemy away.
// MakeElite gives it the strength. But a client calls only this for an elite that comes with its page.
void DamageableObjectEnemy::MakeEliteEnemy() {
    const bool isVisible = !GetComponent<InvisibleObject>();
    const Ref<SceneObject> usualAura = PrefabReference::GetInstance()->eliteEnemyBackground;
    const Ref<SceneObject> aura = alternativeEliteEnemyBackground ? alternativeEliteEnemyBackground : usualAura;
    if (!eliteEnemyBackground && aura) {
        eliteEnemyBackground = Instantiate(aura, Ref<SceneObject>(Object()));
        eliteEnemyBackground->SetPosition(BodyCenter());
        eliteEnemyBackground->SetActive(isVisible);
    }
    if (healthBar) healthBar->healthBarMinimumAlpha = isVisible ? 1 : 0;
    canPlayerStomp = false; // as MakeElite does, for that client
}
