#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/layers.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "devtools/developer_tools.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/sketch_level_trap.h"
#include "npcs/blueprints/package_blueprint_unlock.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "progression/combo_challenge_wave_system.h"
#include "world/level_entrance.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"

namespace {
constexpr int kSpareEnemies = 2; // times as many as are needed are made: a busy point keeps its queue
constexpr int kForbiddenAreaLayer = 1;
constexpr float kPointsApart = 2, kFloorWithin = 4, kFreeRadius = 1.8f, kHarmlessBelow = 2; // units
constexpr Vec3 kBlueprintLift{0, 1.5f};

// An enemy needs free space, a floor that stays, and no trap where it lands.
bool CanEnemiesAppearAt(Vec2 place) {
    const LayerMask traps = LayerMask::Of(Layers::Find("Player_Triggers"));
    const RayHit floor = Physics::Ray(place, {0, -1}, kFloorWithin, kGround);
    return floor && !floor.collider->GetComponentInParent<MovingPlatform>() &&
           Physics::InCircle(place, kFreeRadius, kGround | traps).empty() &&
           Physics::InCircle(place - Vec2{0, kHarmlessBelow}, kFreeRadius, traps).empty() &&
           Physics::InCircle(place, 0.01f, LayerMask::Of(kForbiddenAreaLayer)).empty();
}

// While one of these lives, the templates of enemies are their twins in pencil.
struct PencilEnemies {
    explicit PencilEnemies(bool isChallenge) {
        const Level& room = *CurrentRoom();
        if (isChallenge || room.isSketchTrapLevel || room.hasNPC == NPCType::FateSketchTrap) world.isSketchbook = true;
    }
    ~PencilEnemies() { world.isSketchbook = wasSketchbook; }

    World& world = *World::FindInstance();
    const bool wasSketchbook = world.isSketchbook;
};
}

void SketchLevelTrap::Start() {
    if (!wasStartCalled) DoStart();
}

void SketchLevelTrap::DoStart() {
    wasStartCalled = true;
    numberOfEnemies = trapEnemies;
    if (challengeRoom) {
        StartRoutine(SetUpChallenge());
        return;
    }
    if (CreatePointsAndEnemies() && CurrentRoom()->sketchTrapInstantStart) DisableActiveEnemies();
    Object().SetActive(false);
    initialized = true;
}

Routine SketchLevelTrap::SetUpChallenge() {
    Scene& scene = Object().GetScene();
    if (const Ref<PackageProxy> spot = FindFirstIn<PackageProxy>(scene))
        challengePackage = spot->ReplaceWithPackage();
    else
        challengePackage = FindFirstIn<Package>(scene);
    if (challengePackage) challengePackage->Object().SetActive(false);
    if (waveSystemSpawnPoints.empty()) waveSystemSpawnPoints = FindAllIn<WaveSystemSpawnPoint>(scene);
    for (const Ref<WaveSystemSpawnPoint>& point : waveSystemSpawnPoints) point->sketchLevelTrap = *this;

    co_await EndOfFrame();
    PreInstantiateEnemies();
    initialized = true;
    StartChallenge();
}

bool SketchLevelTrap::CreatePointsAndEnemies() {
    if (waveSystemSpawnPoints.empty()) CreatePoints();
    if (waveSystemSpawnPoints.empty()) return false;
    PreInstantiateEnemies();
    if (!challengeRoom && CurrentRoom()->hasNPC == NPCType::FateSketchTrap) HideBlueprintPackage();
    return true;
}

void SketchLevelTrap::CreatePoints() {
    for (const Vec2 place : CurrentRoom()->sketchTrapSpawnPointsPositions) {
        const auto isNear = [&](auto& point) { return (Vec2(point->Position()) - place).Length() < kPointsApart; };
        if (std::ranges::any_of(waveSystemSpawnPoints, isNear) || !CanEnemiesAppearAt(place)) continue;
        const auto point = Instantiate(sketchTrapSpawnPointPrefab, Vec3(place))->GetComponent<WaveSystemSpawnPoint>();
        point->SetEnabled(false);
        point->sketchLevelTrap = *this;
        waveSystemSpawnPoints.push_back(point);
    }
}

void SketchLevelTrap::HideBlueprintPackage() {
    challengePackage = FindFirstIn<PackageBlueprintUnlock>(Object().GetScene(), Inactive::Include);
    if (const Ref<InteractableItem> original = Level::GetReplacedPackage(NPCType::FateSketchTrap);
        !challengePackage && original)
        challengePackage = Instantiate(original, waveSystemSpawnPoints[0]->Position());
    if (!challengePackage) return;
    challengePackage->Object().SetActive(false);
    challengePackage->Object().SetPosition(challengePackage->Position() + kBlueprintLift);
}

// All enemies are made now, so that no wave costs a frame.
void SketchLevelTrap::PreInstantiateEnemies() {
    if (areEnemiesInstantiated) return;
    if (!TorvexMultiplayer::IsHost()) return PreInstantiateEnemies(enemiesDamageSources, wavePointsIndex);

    Level& room = *CurrentRoom();
    const int threatOfRoom = std::exchange(room.threatLevel, 0);
    const PencilEnemies pencil(challengeRoom);
    numberOfEnemies = trapEnemies;
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, kSpareEnemies * trapEnemies);
    room.threatLevel = threatOfRoom;
    areEnemiesInstantiated = true;
}

void SketchLevelTrap::PreInstantiateEnemies(const std::vector<int>& enemies,
                                            const std::vector<int>& wavepointsIdxList) {
    const PencilEnemies pencil(challengeRoom);
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, enemies, wavepointsIdxList);
    areEnemiesInstantiated = true;
}

void SketchLevelTrap::DisableActiveEnemies() {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) {
        const Ref<InvisibleObject> hidden = enemy->GetComponentInChildren<InvisibleObject>();
        if (hidden && hidden->particles) hidden->particles->SetActive(false);
        for (const Ref<BlockadeOwner>& owner : enemy->GetComponents<BlockadeOwner>()) // a shaman, who would never open
            if (!owner->blockadeWalls.empty()) owner->OpenBlockades();
        ForgetMeeting(*enemy);
        enemy->Object().SetActive(false);
    }
    CurrentRoom()->forceNoEnemies = true;
}

void SketchLevelTrap::StartChallenge() {
    trapActive = canSpawnNext = true;
    isBeingDisabled = false;
    ComboSystem::RefreshCombos();
}

void SketchLevelTrap::Enabled() {
    if (!initialized) return;
    if (!areEnemiesInstantiated) CreatePointsAndEnemies();
    if (waveSystemSpawnPoints.empty()) return SetEnabled(false);

    DeveloperTools::EnableSketchSetting(false, true);
    StartChallenge();
    if (!challengeRoom && !GetComponent<RoomClosing>()) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
    enterances = FindAllIn<LevelEntrance>(Object().GetScene());
    if (CurrentRoom()->sketchTrapInstantStart) DisableActiveEnemies();
}

void PreInstantiateEnemiesWavePointMessage::Process() {
    constexpr size_t kMostEnemies = 500; // far more than any room queues
    if (enemiesDamageSources.size() != wavePointsIndex.size() || wavePointsIndex.size() > kMostEnemies)
        return LogWarning("The host's waves have ", enemiesDamageSources.size(), " enemies for ",
                          wavePointsIndex.size(), " points");
    // The host's arena may start before this one is switched on.
    if (const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active(), Inactive::Include))
        arena->PreInstantiateEnemies(enemiesDamageSources, wavePointsIndex);
    const Ref<SketchLevelTrap> trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include);
    if (!trap) return;
    if (trap->initialized) return trap->PreInstantiateEnemies(enemiesDamageSources, wavePointsIndex);
    trap->enemiesDamageSources = enemiesDamageSources;
    trap->wavePointsIndex = wavePointsIndex;
}
