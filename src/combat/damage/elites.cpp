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

// Returns true for the first rooms of a comic book.
bool IsNearStartOfBook(const World& world, const Level& room) {
    const bool isFirstPage = world.worldSubIndex == 0;
    const Vec2 topLeft = room.gridPosition + Vec2(0, room.gridSize.y - 1); // of the room's cells on the map
    return isFirstPage && (topLeft - kStartOfBook).Length() <= kNearStart;
}

// A boss, the target of a contract, the General's challenge and the chaos monster each are enough for a room.
bool HasOtherFight(const Level& room) {
    const bool isForPersonsFight = room.hasNPC == NPCType::General || room.hasNPC == NPCType::ChaosPackageMonster;
    return room.HasBoss() || room.hasNinjaTarget || isForPersonsFight;
}

bool MayHaveElite(const World& world, const Level& room) {
    const bool hasOneAlready = room.eliteEnemiesCount > 0;
    const bool isInEpilogue = world.worldIndex >= kEpilogue;
    return !hasOneAlready && !isInEpilogue && !HasOtherFight(room) && !IsNearStartOfBook(world, room);
}

bool IsTooDangerousForElite(const Level& room) {
    return room.threatLevel + kThreatOfElite > room.maxThreatLevel || room.isSketchTrapLevel ||
           IsComboChallengeRunning();
}

// Some enemies are made as elites, and others become one. In a room that is dangerous enough nobody is one.
bool RollWhetherElite(const DamageableObjectBase& enemy, const World& world) {
    const Level& room = *world.currentLevel;
    bool isElite = enemy.isElite;
    if (MayBecomeElite(enemy) && MayHaveElite(world, room))
        isElite = IsAudienceAskingForElites() || Rolls(EliteChance(enemy.damageInfo.source));
    return isElite && !IsTooDangerousForElite(room);
}

void RaiseHealthOfElite(DamageableObjectBase& elite) {
    const int book = World::FindInstance()->worldIndex;
    elite.Health = EliteHealth(elite.Health, elite.eliteHealthModifier, book, IsRhythmGame());
}

// Some enemies have an aura of their own.
Ref<SceneObject> MakeAura(const DamageableObjectEnemy& elite, bool isVisible) {
    const Ref<SceneObject> usual = PrefabReference::GetInstance()->eliteEnemyBackground;
    const Ref<SceneObject> own = elite.alternativeEliteEnemyBackground;
    if (!own && !usual) return nullptr;
    const Ref<SceneObject> aura = Instantiate(own ? own : usual, Ref<SceneObject>(elite.Object()));
    aura->SetPosition(elite.BodyCenter());
    aura->SetActive(isVisible);
    return aura;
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

// A step of Start: decides whether the enemy is an elite, and then makes it one. If it has replaced another one, it has
// taken over `isElite` from that. A client decides nothing: the message sent here makes elites there.
void DamageableObjectBase::DecideElite() {
    const Ref<World> world = World::FindInstance();
    if (!world || !world->currentLevel || TorvexMultiplayer::IsClient()) return;
    const bool hasReplacedAnother = overwrittenValues;
    if (!hasReplacedAnother) isElite = RollWhetherElite(*this, *world);
    if (!isElite) return;
    MakeElite();
    MakeEliteMessage::Send(objectID);
}

// Makes an enemy as strong as an elite, which may be done only once. Its look comes from MakeEliteEnemy.
void DamageableObjectBase::MakeElite() {
    const bool hasReplacedElite = overwrittenValues; // and has taken over its health
    if (!hasReplacedElite) RaiseHealthOfElite(*this);
    ++World::FindInstance()->currentLevel->eliteEnemiesCount;
    if (const auto drops = GetComponent<SpawnCollectiblesOnDestroy>()) drops->isElite = true;
    if (const auto enemy = GetComponent<DamageableObjectEnemy>()) enemy->canPlayerStomp = false;
}

// Gives an elite its look, which must not give away an invisible enemy. Its strength comes from MakeElite.
void DamageableObjectEnemy::MakeEliteEnemy() {
    const bool isVisible = !GetComponent<InvisibleObject>();
    if (!eliteEnemyBackground) eliteEnemyBackground = MakeAura(*this, isVisible);
    if (healthBar) healthBar->healthBarMinimumAlpha = isVisible ? 1 : 0;
    canPlayerStomp = false; // MakeElite does that too, but a client doesn't call it for an elite that its page brings
}
