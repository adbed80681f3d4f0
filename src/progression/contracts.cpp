// The challenges that mark enemies for a melee kill. kill_rewards.cpp decides what a kill means for them.
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/prefab_reference.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/item_messages.h"
#include "coop/torvex_multiplayer.h"
#include "enemies/parts/invisible_object.h"
#include "engine/random.h"
#include "hero/platformer_character_2d.h"
#include "progression/challenge_component.h"
#include "world/world.h"

namespace {
constexpr int kMostRefusals = 1000, kRefusalsOfInvisible = 199;
constexpr int kChanceWhenBehind = 15, kChanceForOneMore = 80; // percent
constexpr float kTargetsOfACell = 1.5f;
constexpr DamageSource kNeverTargets[] = {DamageSource::Skeleton03,          DamageSource::WaspElite,
                                          DamageSource::W02SoldierGrenadier, DamageSource::W02SoldierJetpacker02,
                                          DamageSource::W03ShieldDrone,      DamageSource::DestroyableItem,
                                          DamageSource::Skeleton03_B,        DamageSource::DestroyableGold};
constexpr DamageSource kAlwaysTargets[] = {DamageSource::Skeleton01, DamageSource::W02Soldier01,
                                           DamageSource::W03Alien01, DamageSource::W03Alien02};

std::vector<Ref<DamageableObjectEnemy>> EnemiesHere() {
    return FindAllIn<DamageableObjectEnemy>(Scenes::Active());
}

bool MayBeTarget(const DamageableObjectEnemy& enemy) {
    const DamageSource kind = enemy.damageInfo.source;
    return !enemy.isDead && !enemy.isSpawn && !enemy.isNinjaContractTarget && !enemy.isBoss && !enemy.isElite &&
           !DamageInfo::IsPassiveObject(kind) && !std::ranges::count(kNeverTargets, kind);
}

// Returns the marked enemies of the whole page. They are all of one contract, because no two run at a time.
std::vector<Ref<DamageableObjectEnemy>> MarkedEnemies() {
    const Ref<World> world = World::FindInstance();
    if (!world) return {}; // the program ends
    std::vector<Ref<DamageableObjectEnemy>> marked;
    for (const World::Room& room : world->RoomsOfGrid())
        for (const Ref<DamageableObjectEnemy>& enemy : room->enemiesOnLevel)
            if (enemy && enemy->isNinjaContractTarget) marked.push_back(enemy);
    return marked;
}

Ref<SceneObject> CreateMarkerAbove(const DamageableObjectEnemy& enemy) {
    const Ref<SceneObject> head = enemy.hitNumberPoint ? enemy.hitNumberPoint : Ref<SceneObject>(enemy.Object());
    const Ref<SceneObject> marker = Instantiate(PrefabReference::GetPrefab("NinjaMarker"), head->Position());
    marker->SetParent(enemy.Object()); // as its last part, or an enemy that has not started would take its animator
    marker->SetActive(true);
    return marker;
}

// Rolls how many enemies of a room may become targets. A larger room may get more.
int RollMostTargets(const Level& room, int chance) {
    const int most = int(Random(1.f, kTargetsOfACell * room.gridSize.Length()));
    return chance > kChanceForOneMore ? most + 1 : most;
}
}

bool SuitsContract(const Level& room) {
    return !room.isSecretLevel && !room.isStoryLevel && !room.HasBoss() && !room.isSketchTrapLevel &&
           !room.forceNoEnemies && room.hasNPC != NPCType::General && room.hasNPC != NPCType::ChaosPackageMonster;
}

bool HasPossibleTarget(const Level& room) {
    return std::ranges::any_of(room.enemiesOnLevel, [](const auto& enemy) { return enemy && MayBeTarget(*enemy); });
}

// Marks the targets in the heroes' room. A contract on a single enemy knows his room from the start, and chooses him
// when the heroes have come there.
void ContractKillChallengeComponent::Update() {
    TimedChallengeComponent::Update();
    if (HasFailed() || !World::FindInstance()->isDoneLoading) return;
    MarkRemadeTargets();
    const bool isTargetInThisRoom = chosenTargetLevel == CurrentRoom();
    if (isTargetInThisRoom && LacksTarget()) ChooseAndMarkTargetEnemy();
}

// An enemy that was made anew, for the heroes' return or from a stored run, is a target but has no marker yet.
void ContractKillChallengeComponent::MarkRemadeTargets() {
    for (const Enemy& enemy : CurrentRoom()->enemiesOnLevel) {
        const bool isTarget = enemy && !enemy->isDead && enemy->isNinjaContractTarget;
        if (isTarget && !enemy->ninjaContractMarker) MarkTargetEnemy(enemy);
    }
}

// At first nobody may be found, because the room's enemies are still behind their doors.
bool ContractKillChallengeComponent::LacksTarget() const {
    const bool hasStoredRunLostIt = overwrittenFromSave && !targetEnemy; // it rode on a platform
    return !gotTarget || hasStoredRunLostIt;
}

void ContractKillChallengeComponent::ChooseAndMarkTargetEnemy() {
    if (TorvexMultiplayer::IsHost()) MarkTargetEnemy(ChoosePreferedEnemy(EnemiesHere()));
}

// Draws until somebody suits, and takes an invisible enemy only if there seems to be no other.
auto ContractKillChallengeComponent::ChoosePreferedEnemy(const std::vector<Enemy>& damageableObjects) -> Enemy {
    if (damageableObjects.empty()) return nullptr;
    for (int refused = 0; refused < kMostRefusals; ++refused) {
        const Enemy& candidate = RandomOf(damageableObjects);
        if (!MayBeTarget(*candidate)) continue;
        const bool mayBeInvisible = refused >= kRefusalsOfInvisible;
        if (mayBeInvisible || !candidate->GetComponent<InvisibleObject>()) return candidate;
    }
    return nullptr;
}

// From now on the contract is on this enemy, on both devices. It may be on others, too.
void ContractKillChallengeComponent::MarkTargetEnemy(const Enemy& tTargetEnemy) {
    if (!tTargetEnemy || tTargetEnemy->ninjaContractMarker) return; // nobody suited, or he is marked already
    if (TorvexMultiplayer::IsHost()) MarkNinjaContractTargetMessage::Send(*tTargetEnemy);
    tTargetEnemy->ninjaContractMarker = CreateMarkerAbove(*tTargetEnemy);
    tTargetEnemy->isNinjaContractTarget = true;
    targetEnemy = tTargetEnemy;
    gotTarget = true;
}

// The contract has ended, and nobody is its target any more.
void ContractKillChallengeComponent::Destroyed() {
    if (chosenTargetLevel) chosenTargetLevel->hasNinjaTarget = false;
    for (const Enemy& enemy : MarkedEnemies()) {
        if (enemy->ninjaContractMarker) Destroy(enemy->ninjaContractMarker);
        enemy->ninjaContractMarker = nullptr;
        enemy->isNinjaContractTarget = false;
    }
}
COMPONENT(ContractKillChallengeComponent)

void ContractManyEnemiesChallengeComponent::Start() {
    TimedChallengeComponent::Start();
    isNotTimed = true;
}

int ContractManyEnemiesChallengeComponent::MissingTargets() const {
    return enemiesToKill - count - int(std::ranges::count(MarkedEnemies(), false, &DamageableObjectEnemy::isDead));
}

// Targets are only chosen in rooms that the heroes see for the first time.
bool ContractManyEnemiesChallengeComponent::CanStillBeMet() const {
    const bool hasAllTargets = MissingTargets() < 1;
    if (hasAllTargets) return true;
    return std::ranges::any_of(World::FindInstance()->RoomsOfGrid(), [](const World::Room& room) {
        return !room->wasVisited && SuitsContract(*room) && HasPossibleTarget(*room);
    });
}

// The heroes see a room for the first time. If the contract still lacks targets, the host marks some there.
void ContractManyEnemiesChallengeComponent::ChooseEnemyOnEnterLevel() {
    const Level& room = *CurrentRoom();
    if (TorvexMultiplayer::IsClient() || !SuitsContract(room) || room.enemiesOnLevel.empty()) return;
    enemiesLeftToKill = MissingTargets(); // it counts those who are still to be marked, and not the marked ones
    if (LacksTargets()) MarkTargetsOf(room);
}

// All common enemies of the room become targets. Others do with some luck, if the contract still lacks targets then.
void ContractManyEnemiesChallengeComponent::MarkTargetsOf(const Level& newRoom) {
    RaiseChanceWhenBehind();
    MarkCommonEnemies();
    const int mostFurtherTargets = RollMostTargets(newRoom, actualEnemyChance);
    if (LacksTargets() && Rolls(actualEnemyChance)) MarkFurtherEnemies(mostFurtherTargets);
}

// While the page is explored faster than targets turn up, each new room makes them more likely. That never falls again.
void ContractManyEnemiesChallengeComponent::RaiseChanceWhenBehind() {
    const int areaVisited = SessionData::FindInstance()->heroStats[StatsNames::OnPageAreaVisited];
    areaExplored = float(areaVisited) / float(World::FindInstance()->loadedWorldArea);
    const float targetsFound = float(enemiesToKill - enemiesLeftToKill) / float(enemiesToKill);
    if (areaExplored > targetsFound) actualEnemyChance += kChanceWhenBehind;
}

// The plainest enemies of each book are always targets, even if that makes more than the contract needs.
void ContractManyEnemiesChallengeComponent::MarkCommonEnemies() {
    for (const Enemy& enemy : EnemiesHere()) {
        if (!std::ranges::count(kAlwaysTargets, enemy->damageInfo.source)) continue;
        --enemiesLeftToKill;
        MarkTargetEnemy(enemy);
    }
}

// Each try may fail, because nobody who is left in the room suits the contract.
void ContractManyEnemiesChallengeComponent::MarkFurtherEnemies(int most) {
    for (int tries = 0; tries < most && LacksTargets(); ++tries) {
        targetEnemy = ChoosePreferedEnemy(EnemiesHere());
        if (!targetEnemy) continue;
        MarkTargetEnemy(targetEnemy);
        --enemiesLeftToKill;
    }
}

COMPONENT(ContractManyEnemiesChallengeComponent)

void ContractTimeMessage::Process() {
    const auto& hero = SessionData::FindInstance()->players.at(size_t(playerIndex));
    if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>()) contract->actualTime = actualTime;
}

void MarkNinjaContractTargetMessage::Send(const DamageableObjectEnemy& enemy) {
    if (!enemy.isDead) SendValues(enemy.objectID);
}

// The host has chosen this enemy as a target, and the same contract is on him here. No two contracts run at a time, so
// only one hero has it.
void MarkNinjaContractTargetMessage::Process() {
    const Ref<SyncedObject> found = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    DamageableObjectEnemy* enemy = found ? As<DamageableObjectEnemy>(found.Get()) : nullptr;
    if (!enemy) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->activePlayers) {
        const auto contract = hero->GetComponent<ContractKillChallengeComponent>();
        if (contract) contract->MarkTargetEnemy(enemy);
    }
}
