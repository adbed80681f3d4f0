// What a room adds to its layout, and what it clears away.
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/odds.h"
#include "common/parts/effects.h"
#include "common/search.h"
#include "common/world_prefab_reference.h"
#include "engine/log.h"
#include "engine/physics/terrain_path.h"
#include "hazards/check_player_trigger.h"
#include "hazards/sketch_level_trap.h"
#include "world/generator/room_names.h"
#include "world/variants/choose_epilogue_setting_variant.h"
#include "world/variants/choose_variant.h"
#include "world/variants/replace_prefab.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
// Chances of things to smash, beside basic enemies.
constexpr int kLayoutChance = 25, kBesideEnemiesChance = 40; // percent; both must come up
constexpr int kJunglePairChance = 25, kPairChance = 5;
constexpr float kApart = 1.9f; // units
constexpr float kRaised = 1;   // units: so that what stands beside an enemy on a slope isn't in the rock

constexpr float kSpikeHeight = 0.9f;  // what pricks: a little less than what is drawn, so that a near miss is one
constexpr float kSpikesHurtEvery = 1; // seconds
constexpr Vec2 kSpikePush{16, 130};   // out of the spikes; heroes take a fifth of what goes up
constexpr DamageSource kSpikeSources[] = {DamageSource::Spikes, DamageSource::W02Spikes, DamageSource::W03Spikes,
                                          DamageSource::W04Spikes};

constexpr Vec3 kAboveTheGround{0, 2}; // where a wave's enemy is drawn
constexpr size_t kFewestTrapPoints = 3;

// Returns false for a chooser that was drawn wrong, and says so.
bool HasValidChoice(const ChooseVariant& chooser) {
    if (chooser.variants.empty()) {
        LogWarning("Missing variants in ", chooser.Name());
        return false;
    }
    if (size_t(chooser.chosenVariant) >= chooser.variants.size()) {
        LogWarning("Incorrent variant ", chooser.chosenVariant, " chosen in ", chooser.Name());
        return false;
    }
    return true;
}

// Asks whether things to smash may be put into the layout that the chooser shows. If it has further choosers below it,
// those are asked instead. If it has rock below it, the ground depends on the choice, so nothing is put there.
bool MayHoldDestructibles(const ChooseVariant& chooser) {
    if (!HasValidChoice(chooser)) return false;
    const bool hasChoosersBelow = bool(CommonTools::GetComponentInHierarchy<ChooseVariant>(chooser.Object()));
    const bool hasRockBelow = bool(chooser.GetComponentInChildren<TerrainPath>(kInactiveToo));
    const Ref<SceneObject>& chosen = chooser.variants[size_t(chooser.chosenVariant)];
    const bool isShown = chosen && chosen->IsActive();
    return isShown && !hasChoosersBelow && !hasRockBelow;
}

// Rolls whether things to smash may come into that layout. An empty one is never passed over.
bool RollsDestructibles(const ChooseVariant& chooser) {
    const bool isEmpty = chooser.variants[size_t(chooser.chosenVariant)]->ChildCount() == 0;
    return isEmpty || Rolls(kLayoutChance);
}

// Returns where the wanted kinds of enemies stand or have their places.
std::vector<Vec3> PlacesOf(const SceneObject& top, bool isWanted(DamageSource)) {
    std::vector<Vec3> places;
    ForEachEnemyBelow(top, [&](SceneObject& object, const DamageableObjectEnemy& enemy) {
        if (isWanted(enemy.damageInfo.source)) places.push_back(object.Position());
    });
    return places;
}

bool IsBasicWalker(DamageSource kind) {
    return DamageInfo::IsBasicEnemy(kind) && kind != DamageSource::W04Demon01;
}
bool IsRealEnemy(DamageSource kind) {
    return !DamageInfo::IsPassiveObject(kind);
}

bool IsBarrel(const Component& candidate) {
    const Ref<ReplaceableEnemy> place = candidate.GetComponent<ReplaceableEnemy>();
    const Ref<DamageableObjectEnemy> enemy = place ? place->Enemy() : candidate.GetComponent<DamageableObjectEnemy>();
    return enemy && enemy->damageInfo.source == DamageSource::W02ExplosiveBarrel;
}

bool IsTooClose(Vec3 place, const std::vector<Vec3>& taken) {
    return std::ranges::any_of(taken, [place](Vec3 other) { return (other - place).Length() < kApart; });
}

// Makes a thing to smash beside an enemy, unless that is too close to another one. `aside` is how far to his right.
void PutThingBeside(Vec3 enemy, int aside, const Ref<SceneObject>& parent, std::vector<Vec3>& taken) {
    const Vec3 place = enemy + Vec3(float(aside), kRaised);
    if (IsTooClose(place, taken)) return;
    Instantiate(RandomOf(WorldPrefabReference::GetInstance()->destructibleDecorations), place, Rotation(0), parent);
    taken.push_back(place);
}

// Puts one thing to the left of an enemy, and one to the right of another or the same.
void PutPair(const std::vector<Vec3>& enemies, const Ref<SceneObject>& parent, std::vector<Vec3>& taken) {
    PutThingBeside(RandomOf(enemies), /*aside=*/-1, parent, taken);
    PutThingBeside(RandomOf(enemies), /*aside=*/1, parent, taken);
}

// Puts a thing to the left of an enemy, or where he stands.
void PutSingleThing(const std::vector<Vec3>& enemies, const Ref<SceneObject>& parent, std::vector<Vec3>& taken) {
    const Vec3 enemy = RandomOf(enemies);
    const bool isBesideHim = Random(0, 2) == 0;
    PutThingBeside(enemy, /*aside=*/isBesideHim ? -1 : 0, parent, taken);
}

// Puts things to smash beside the basic enemies of that layout, if it has any and the roll is lucky. `taken` are the
// places of all that the room has got so far.
void PutThingsInto(const ChooseVariant& layout, int pairChance, std::vector<Vec3>& taken) {
    const std::vector<Vec3> enemies = PlacesOf(layout.Object(), DamageInfo::IsBasicEnemy);
    if (enemies.empty()) return;
    const bool isLucky = Rolls(kBesideEnemiesChance);
    if (!isLucky) return;
    const bool isPair = Rolls(pairChance);
    if (isPair)
        PutPair(enemies, layout.Object(), taken);
    else
        PutSingleThing(enemies, layout.Object(), taken);
}

// Gives a strip of spikes the area in which it hurts. Spikes are drawn as a straight line along the ground, and stick
// out to its left. They hurt more in each book.
void MakeSpikesHurt(SceneObject& strip, const std::vector<Vec2>& line, int worldIndex) {
    const Vec2 from = line.front(), to = line.back(), along = to - from;
    const Vec2 out = Vec2(-along.y, along.x).Unit() * kSpikeHeight;
    strip.tag = "Spikes";
    const Ref<PolygonCollider> area = strip.AddComponent<PolygonCollider>();
    area->isTrigger = true;
    area->points = {from, from + out, to + out, to};
    const Ref<CheckPlayerTrigger> trigger = strip.AddComponent<CheckPlayerTrigger>();
    trigger->dealDamage = true;
    trigger->damageVelocity = out * kSpikePush;
    trigger->attackDamage = 10 + 5 * worldIndex;
    trigger->damageCooldownStart = kSpikesHurtEvery;
    trigger->damageInfo.source = kSpikeSources[std::clamp(worldIndex, 0, 3)];
}

// Returns the choosers of which `branch` may be a variant. That is its parent, or else those among its siblings: a
// chooser that isn't above its variants has a list of them, and only that says which of the siblings are its own.
std::vector<Ref<ChooseVariant>> ChoosersOf(const Ref<SceneObject>& branch) {
    const Ref<SceneObject> parent = branch->Parent();
    if (const Ref<ChooseVariant> chooser = parent->GetComponent<ChooseVariant>()) return {chooser};
    std::vector<Ref<ChooseVariant>> choosers;
    for (const Ref<SceneObject>& sibling : parent->Children())
        if (const Ref<ChooseVariant> chooser = sibling->GetComponent<ChooseVariant>()) choosers.push_back(chooser);
    return choosers;
}

// Returns the root below which the room's enemies were drawn.
Ref<SceneObject> FindRootOfEnemies() {
    Ref<SceneObject> gameplays;
    for (const Ref<SceneObject>& root : Scenes::Active().Roots())
        if (NameHas(root->name, "Gameplays")) gameplays = root;
    return gameplays;
}

// Returns points a little above where the wanted kinds of enemies were drawn.
std::vector<Vec3> TrapPointsAbove(const SceneObject& rootOfEnemies, bool isWanted(DamageSource)) {
    std::vector<Vec3> points = PlacesOf(rootOfEnemies, isWanted);
    for (Vec3& point : points) point += kAboveTheGround;
    return points;
}

bool IsTrap(Component& part) {
    if (As<RemovableTrap>(&part)) return true;
    return As<CheckPlayerTrigger>(&part) && part.Name().starts_with("W04_Spikes_0");
}

bool IsPool(Component& part) {
    return As<ReplacePrefab>(&part) && NameHasAny(part.Name(), {"W02_AcidPool_01", "W02_FirePool_01"});
}

// Returns the number that decides which traps are missing. The room keeps it, so that a stored run has the same.
int FindOrRollSeedOfTraps(Level& room) {
    const int newSeed = Random(0, 1 << 20);            // rolled in any case, so that later random numbers are the same
    room.chosenVariants.try_emplace("Traps", newSeed); // unless it has one
    return room.chosenVariants.at("Traps");
}

// Returns whether the trap in this place is left out, which happens to so many percent. The seed and the place decide,
// so that the same traps are missing whenever the room is set up.
bool IsLeftOut(Vec3 place, int seed, int percent) {
    std::seed_seq mix{seed, Round(10 * place.x), Round(10 * place.y)};
    std::array<uint32_t, 1> roll;
    mix.generate(roll.begin(), roll.end());
    return int(roll[0] % 100) < percent;
}
}

// Puts things to smash into some of the room's layouts of enemies, never two close to each other.
void Level::CreateDestructibles() {
    const Ref<WorldPrefabReference> registry = WorldPrefabReference::GetInstance();
    if (!registry || registry->destructibleDecorations.empty()) return;
    const bool isJungle = World::FindInstance()->worldIndex == kJungle;
    const int pairChance = isJungle ? kJunglePairChance : kPairChance;
    std::vector<Vec3> taken;
    for (const Ref<ChooseVariant>& chooser : FindAllIn<ChooseVariant>(*loadedScene)) {
        if (!MayHoldDestructibles(*chooser)) continue;
        if (RollsDestructibles(*chooser)) PutThingsInto(*chooser, pairChance, taken);
    }
}

// Lets the room's spikes hurt. They are there already, drawn as strips of terrain that are known by their name.
void Level::CreateSpikes() {
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        SceneObject& strip = path->Object();
        const bool isOfSpikes = NameHas(strip.name, "F2D_Spikes");
        const bool hurtsAlready = bool(strip.GetComponent<CheckPlayerTrigger>()); // which MakeSpikesHurt adds
        if (isOfSpikes && !hurtsAlready) MakeSpikesHurt(strip, path->vertices, World::FindInstance()->worldIndex);
    }
}

// Shows the variant in which the object stands, and all those in which that one is nested.
void Level::ActivateObjectVariant(const Component& chosenObject) {
    for (Ref<SceneObject> branch = chosenObject.Object(); branch->Parent(); branch = branch->Parent())
        for (const Ref<ChooseVariant>& chooser : ChoosersOf(branch)) {
            chooser->SetVariant(branch); // if the branch is one of its variants, else its choice stays
            chooser->Apply();
        }
}

// The sketch trap's enemies come where the room's basic ones were drawn, or any if those are too few for a wave.
void Level::GenerateSketchTrapSpawnPoints() {
    const Ref<SceneObject> enemies = FindRootOfEnemies();
    if (!enemies) return;
    sketchTrapSpawnPointsPositions = TrapPointsAbove(*enemies, IsBasicWalker);
    const size_t placesToStand = SketchLevelTrap::FindPlacesNear(sketchTrapSpawnPointsPositions).size();
    if (placesToStand < kFewestTrapPoints) sketchTrapSpawnPointsPositions = TrapPointsAbove(*enemies, IsRealEnemy);
}

// Destroys all explosive barrels among these but one, and takes them out of the list, which it also returns.
std::vector<Ref<Component>>& Level::DeleteDoubleBarrels(std::vector<Ref<Component>>& candidates) {
    bool hasBarrel = false;
    for (const Ref<Component>& candidate : candidates) {
        const bool isBarrel = candidate && IsBarrel(*candidate);
        if (!isBarrel) continue;
        if (hasBarrel) DestroyNow(candidate->Object()); // `candidate` is empty from now on
        hasBarrel = true;
    }
    const auto isDestroyed = [](const Ref<Component>& candidate) { return !candidate; };
    std::erase_if(candidates, isDestroyed);
    return candidates;
}

// Makes a room easier, if its `removeTrapsPercentage` isn't 0: each trap has that chance to be left out, and all pools
// of acid and fire are. Secret rooms and those of the General stay as they were drawn.
void Level::RemoveTraps() {
    const bool isRoomOfGeneral = hasNPC == NPCType::General;
    if (isRoomOfGeneral) removeTrapsPercentage = 0; // which still holds once he has gone
    if (isSecretLevel || removeTrapsPercentage == 0) return;

    const int seed = FindOrRollSeedOfTraps(*this);
    for (const Ref<Component>& part : FindAllIn<Component>(Scenes::Active())) {
        const bool isMissingTrap = IsTrap(*part) && IsLeftOut(part->Position(), seed, removeTrapsPercentage);
        if (isMissingTrap || IsPool(*part)) part->Object().SetActive(false);
    }
}

// Removes every shot in the air, with a puff. The shot goes also when the puff fails.
void Level::RemoveAmmo() {
    const Ref<SceneObject> puff = PrefabReference::GetPrefab("AmmoRemove_White");
    for (const Ref<Ammo>& shot : ObjectPool::Get()->GetComponentsInChildren<Ammo>()) {
        try {
            Effects::Show(puff, shot->Position(), shot->Object().WorldRotation());
        } catch (const std::exception& error) {
            LogError(error.what());
        }
        shot->Object().SetActive(false);
    }
}

// Furnishes the room for whoever is fought in the epilogue.
void Level::ChooseEpilogueVariants() {
    if (!loadedScene) return;
    for (const auto& chooser : FindAllIn<ChooseEpilogueSettingVariant>(*loadedScene, Inactive::Include))
        chooser->ChooseAccordingToEpilogueVariant();
}

// Called when the room is in ink again. Shows what was hidden while it was in pencil, and begins a new list of that.
void Level::SketchbookObjectEnable() {
    const std::vector<Ref<SceneObject>> hiddenInPencil = std::move(sketchBookDisabledGameObjects);
    sketchBookDisabledGameObjects.clear();
    ShowAll(hiddenInPencil, /*isShown=*/true);
}
