#include "combat/combo_system.h"
#include "combat/damage/kinds.h"
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/geometry.h"
#include "common/layers.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "devtools/developer_tools.h"
#include "enemies/parts/invisible_object.h"
#include "enemies/spawning/wave_system_spawn_point.h"
#include "engine/log.h"
#include "engine/physics/physics.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/sketch_level_trap.h"
#include "npcs/blueprints/package_blueprint_unlock.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "progression/combo_challenge_wave_system.h"
#include "world/level_entrance.h"
#include "world/pencil_enemies.h"
#include "world/rooms/enemy_count.h"

namespace {
constexpr int kSpareEnemies = 2; // times as many as are needed are made: a busy point keeps its queue
constexpr int kForbiddenAreaLayer = 1;
constexpr float kPointsApart = 2, kFloorWithin = 4, kFreeRadius = 1.8f, kHarmlessBelow = 2; // units
// Where a better place is looked for: beside a mark, and above the floor there. Slopes need more than flat ground.
constexpr float kAside[] = {0, -2, 2, -4, 4}, kAboveFloor[] = {2, 3, 3.9f}, kSearchedHeight = 20; // units
constexpr float kBlueprintLift = 1.5f, kBlueprintRoom = 1; // units above its place, and from there to the rock

bool IsLift(const RayHit& floor) {
    return floor && floor.collider->GetComponentInParent<MovingPlatform>();
}

// Returns the room's package. Where only its spot is marked, it is put there now.
Ref<InteractableItem> FindPackageIn(Scene& scene) {
    if (const Ref<PackageProxy> spot = FindFirstIn<PackageProxy>(scene)) return spot->ReplaceWithPackage();
    return FindFirstIn<Package>(scene);
}

// A lift is no floor on which an enemy can stay, and none must come down on him.
bool HasSteadyFloor(Vec2 place) {
    const RayHit floor = Physics::Ray(place, {0, -1}, kFloorWithin, kGround);
    const RayHit above = Physics::Ray(place, {0, 1}, kSearchedHeight, kGround);
    return floor && !IsLift(floor) && !IsLift(above);
}

// Returns whether no rock is in the way of an enemy, and no trap, neither there nor where he lands.
bool HasSafeSpace(Vec2 place) {
    const LayerMask traps = LayerMask::Of(Layers::Find("Player_Triggers")); // all that notices heroes
    const Vec2 landing = place - Vec2{0, kHarmlessBelow};                   // he falls before he can walk
    return Physics::InCircle(place, kFreeRadius, kGround | traps).empty() &&
           Physics::InCircle(landing, kFreeRadius, traps).empty();
}

bool CanEnemiesAppearAt(Vec2 place) {
    const bool isForbidden = !Physics::InCircle(place, 0.01f, LayerMask::Of(kForbiddenAreaLayer)).empty();
    return !isForbidden && HasSteadyFloor(place) && HasSafeSpace(place);
}

// Returns the lowest place above this floor where enemies can appear.
std::optional<Vec2> FindPlaceAbove(Vec2 floor) {
    for (const float height : kAboveFloor) {
        const Vec2 place = floor + Vec2(0, height);
        if (CanEnemiesAppearAt(place)) return place;
    }
    return {};
}

// Returns where enemies can appear instead of a mark that stands on a slope, in the air or beside a trap.
std::optional<Vec2> FindPlaceNear(Vec2 mark) {
    if (CanEnemiesAppearAt(mark)) return mark;
    for (const float aside : kAside) {
        const Vec2 next = mark + Vec2(aside, 0);
        const bool isBehindWall = bool(CommonTools::RaycastFromTo(mark, next, kWalls));
        if (isBehindWall) continue;
        const RayHit floor = Physics::Ray(next, {0, -1}, kSearchedHeight, kGround);
        const std::optional<Vec2> place = floor ? FindPlaceAbove(floor.point) : std::nullopt;
        if (place) return place;
    }
    return {};
}
}

// Returns whether the room's trap pays with a blueprint, which then stands in the place of the room's person.
bool SketchLevelTrap::IsForBlueprint() {
    return CurrentRoom()->hasNPC == NPCType::FateSketchTrap;
}

void SketchLevelTrap::Start() {
    if (!wasStartCalled) DoStart();
}

// Sets the trap up. That of a challenge springs at once, any other one when the heroes spring it.
void SketchLevelTrap::DoStart() {
    wasStartCalled = true;
    numberOfEnemies = trapEnemies;
    if (challengeRoom)
        StartRoutine(SetUpChallenge());
    else
        SetUpSleepingTrap();
}

// The trap sleeps with its object switched off. Switching that on again springs it, now that it is `initialized`.
void SketchLevelTrap::SetUpSleepingTrap() {
    CreatePointsAndEnemies();
    // A trap that doesn't wait until the room's own enemies are dead does without them.
    if (HasPoints() && CurrentRoom()->sketchTrapInstantStart) DisableActiveEnemies();
    Object().SetActive(false);
    initialized = true;
}

// A challenge hides the room's package, which is its reward, and begins as soon as its enemies are made.
Routine SketchLevelTrap::SetUpChallenge() {
    Scene& scene = Object().GetScene();
    challengePackage = FindPackageIn(scene);
    if (challengePackage) challengePackage->Object().SetActive(false);
    if (waveSystemSpawnPoints.empty()) waveSystemSpawnPoints = FindAllIn<WaveSystemSpawnPoint>(scene);
    for (const Ref<WaveSystemSpawnPoint>& point : waveSystemSpawnPoints) point->sketchLevelTrap = *this;

    co_await EndOfFrame();
    PreInstantiateEnemies();
    initialized = true;
    StartChallenge();
}

// Makes the points where enemies appear, the enemies, and in some rooms a blueprint as the reward (`challengePackage`).
// In a room without a place for enemies the trap has no points, and never springs.
void SketchLevelTrap::CreatePointsAndEnemies() {
    if (!HasPoints()) CreatePoints();
    if (!HasPoints()) return;
    PreInstantiateEnemies();
    const bool paysWithBlueprint = !challengeRoom && IsForBlueprint();
    if (paysWithBlueprint) challengePackage = FindOrMakeBlueprint();
    if (paysWithBlueprint && challengePackage) HideBlueprint();
}

// Returns a free place for enemies near each mark that has one, and leaves out those too near to another.
std::vector<Vec2> SketchLevelTrap::FindPlacesNear(const std::vector<Vec3>& marks) {
    std::vector<Vec2> places;
    for (const Vec2 mark : marks) {
        const std::optional<Vec2> place = FindPlaceNear(mark);
        if (!place) continue;
        const auto isTooNear = [&](Vec2 other) { return (other - *place).Length() < kPointsApart; };
        if (std::ranges::none_of(places, isTooNear)) places.push_back(*place);
    }
    return places;
}

void SketchLevelTrap::CreatePoints() {
    for (const Vec2 place : FindPlacesNear(CurrentRoom()->sketchTrapSpawnPointsPositions)) CreatePoint(place);
}

void SketchLevelTrap::CreatePoint(Vec2 place) {
    const auto point = Instantiate(sketchTrapSpawnPointPrefab, Vec3(place))->GetComponent<WaveSystemSpawnPoint>();
    point->SetEnabled(false);
    point->sketchLevelTrap = *this;
    waveSystemSpawnPoints.push_back(point);
}

// A new blueprint stands where the lowest enemies appear: under the ceiling it would hang behind the HUD.
Ref<InteractableItem> SketchLevelTrap::FindOrMakeBlueprint() const {
    if (const auto found = FindFirstIn<PackageBlueprintUnlock>(Object().GetScene(), Inactive::Include)) return found;
    const Ref<InteractableItem> original = Level::GetReplacedPackage(NPCType::FateSketchTrap);
    if (!original) return nullptr;
    const auto height = [](const auto& point) { return point->Position().y; };
    return Instantiate(original, std::ranges::min(waveSystemSpawnPoints, {}, height)->Position());
}

// The blueprint waits unseen until the trap has ended, a little above its place if the rock leaves room.
void SketchLevelTrap::HideBlueprint() const {
    SceneObject& blueprint = challengePackage->Object();
    blueprint.SetParent(Object()); // as a hidden root it would go when the heroes look in and leave
    blueprint.SetActive(false);
    const RayHit roof = Physics::Ray(blueprint.Position(), {0, 1}, kBlueprintLift + kBlueprintRoom, kWalls);
    const float lift = roof ? std::max(0.f, roof.distance - kBlueprintRoom) : kBlueprintLift;
    blueprint.SetPosition(blueprint.Position() + Vec3(0, lift));
}

// Makes the enemies of all waves now, so that none costs a frame during the fight. A client gets those of its host.
void SketchLevelTrap::PreInstantiateEnemies() {
    if (areEnemiesInstantiated) return;
    if (TorvexMultiplayer::IsClient()) return TakeEnemiesOfHost();
    MakeEnemies();
    areEnemiesInstantiated = true;
}

// A room bears only so much danger together. Its own enemies don't count, because they will be gone by then.
void SketchLevelTrap::MakeEnemies() {
    Level& room = *CurrentRoom();
    const int threatOfOwnEnemies = room.threatLevel;
    room.threatLevel = 0;
    const PencilEnemies whileTheyAreMade(AreEnemiesInPencil()); // until this function ends
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, kSpareEnemies * trapEnemies);
    room.threatLevel = threatOfOwnEnemies;
}

bool SketchLevelTrap::AreEnemiesInPencil() const {
    return challengeRoom || CurrentRoom()->isSketchTrapLevel || IsForBlueprint();
}

// Called on the client, with the lists that came in the host's message. The points go where the host has them, and get
// the same enemies. One may be missing, because something that moves stood in its way on this device.
void SketchLevelTrap::TakeEnemiesOfHost() {
    const PencilEnemies whileTheyAreMade(AreEnemiesInPencil()); // until this function ends
    for (size_t i = 0; i < wavePointsPositions.size(); ++i) {
        const bool isMissing = i == waveSystemSpawnPoints.size();
        if (isMissing) CreatePoint(wavePointsPositions[i]);
        waveSystemSpawnPoints[i]->SetPosition(wavePointsPositions[i]);
    }
    WaveSystemSpawnPoint::FillQueues(waveSystemSpawnPoints, enemiesDamageSources, wavePointsIndex, enemiesIDs);
    areEnemiesInstantiated = true;
}

// The room's own enemies vanish, and it gets no others of its own.
void SketchLevelTrap::DisableActiveEnemies() {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(Scenes::Active())) {
        if (IsLifeless(enemy->damageInfo.source)) continue; // urns and barrels stay
        const Ref<InvisibleObject> hidden = enemy->GetComponentInChildren<InvisibleObject>();
        if (hidden && hidden->particles) hidden->particles->SetActive(false);
        ForgetMeeting(*enemy);
        enemy->Object().SetActive(false);
    }
    CurrentRoom()->forceNoEnemies = true;
}

// Begins the fight of any trap, not only of a challenge.
void SketchLevelTrap::StartChallenge() {
    trapActive = true;
    canSpawnNext = true; // until the first wave is sent
    isBeingDisabled = false;
    ComboSystem::RefreshCombos();
}

// Called when the trap has been loaded, and again when the heroes spring it: until then its object is off.
void SketchLevelTrap::Enabled() {
    const bool hasOnlyBeenLoaded = !initialized;
    if (hasOnlyBeenLoaded) return;
    if (!areEnemiesInstantiated) CreatePointsAndEnemies();
    if (HasPoints())
        Spring();
    else
        SetEnabled(false);
}

// The room turns to pencil and shuts, and the waves begin.
void SketchLevelTrap::Spring() {
    WaveSystemSpawnPoint::TellQueues(waveSystemSpawnPoints); // a friend may have come since the enemies were made
    DeveloperTools::EnableSketchSetting(/*withEnemies=*/false, /*forceActive=*/true); // turns the room to pencil
    StartChallenge();
    const bool mustShutRoom = !challengeRoom && !GetComponent<RoomClosing>();
    if (mustShutRoom) Object().AddComponent<RoomClosing>()->sketchBlockade = true;
    enterances = FindAllIn<LevelEntrance>(Object().GetScene());
    if (CurrentRoom()->sketchTrapInstantStart) DisableActiveEnemies(); // those who have come since the set-up
}

// A message may hold anything, but each enemy needs a kind, a point and an id.
static bool ArePossible(const PreInstantiateEnemiesWavePointMessage& waves) {
    constexpr size_t kMostEnemies = 500, kMostPoints = 100; // far more than any room has
    const size_t count = waves.enemiesDamageSources.size();
    const bool isEachComplete = waves.wavePointsIndex.size() == count && waves.enemiesIDs.size() == count;
    return isEachComplete && count <= kMostEnemies && waves.wavePointsPositions.size() <= kMostPoints;
}

// The host has drawn the enemies of all waves. They go to the General's arena if this room has it, and to its trap if
// there is one. `FillQueues` leaves out an enemy without a point.
void PreInstantiateEnemiesWavePointMessage::Process() {
    if (!ArePossible(*this))
        return LogWarning("The host's waves have ", enemiesDamageSources.size(), " enemies for ",
                          wavePointsIndex.size(), " points");

    // The host's arena may start before this one is switched on.
    if (const auto arena = FindFirstIn<ComboChallengeWaveSystem>(Scenes::Active(), Inactive::Include))
        WaveSystemSpawnPoint::FillQueues(arena->waveSystemSpawnPointsList, enemiesDamageSources, wavePointsIndex,
                                         enemiesIDs);
    if (const auto trap = FindFirstIn<SketchLevelTrap>(Scenes::Active(), Inactive::Include))
        trap->NoteEnemiesOfHost(*this);
}

// A trap that isn't set up yet takes the enemies when it is.
void SketchLevelTrap::NoteEnemiesOfHost(const PreInstantiateEnemiesWavePointMessage& waves) {
    enemiesDamageSources = waves.enemiesDamageSources;
    wavePointsIndex = waves.wavePointsIndex;
    enemiesIDs = waves.enemiesIDs;
    wavePointsPositions = waves.wavePointsPositions;
    if (initialized) TakeEnemiesOfHost();
}
