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
constexpr int kLayoutChance = 25, kEnemyChance = 40; // percent; both must come up
constexpr int kJunglePairChance = 25, kPairChance = 5;
constexpr float kApart = 1.9f; // units
constexpr float kDrop = 1;     // so that what stands beside an enemy on a slope isn't in the rock

constexpr float kSpikeHeight = 0.9f;  // what pricks: a little less than what is drawn, so that a near miss is one
constexpr float kSpikesHurtEvery = 1; // seconds
constexpr Vec2 kSpikePush{16, 130};   // out of the spikes; heroes take a fifth of what goes up
constexpr DamageSource kSpikeSources[] = {DamageSource::Spikes, DamageSource::W02Spikes, DamageSource::W03Spikes,
                                          DamageSource::W04Spikes};

constexpr Vec3 kAboveTheGround{0, 2}; // where a wave's enemy is drawn
constexpr size_t kFewestTrapPoints = 3;

bool MayHaveDestructibles(const ChooseVariant& chooser) {
    if (chooser.variants.empty()) {
        LogWarning("Missing variants in ", chooser.Name());
        return false;
    }
    if (size_t(chooser.chosenVariant) >= chooser.variants.size()) {
        LogWarning("Incorrent variant ", chooser.chosenVariant, " chosen in ", chooser.Name());
        return false;
    }
    if (CommonTools::GetComponentInHierarchy<ChooseVariant>(chooser.Object()) ||
        chooser.GetComponentInChildren<TerrainPath>(kInactiveToo))
        return false;
    const Ref<SceneObject>& chosen = chooser.variants[size_t(chooser.chosenVariant)];
    return chosen && chosen->IsActive() && (chosen->ChildCount() == 0 || Rolls(kLayoutChance));
}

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
}

void Level::CreateDestructibles() {
    const Ref<WorldPrefabReference> registry = WorldPrefabReference::GetInstance();
    if (!registry || registry->destructibleDecorations.empty()) return;
    std::vector<Vec3> taken;
    for (const Ref<ChooseVariant>& chooser : FindAllIn<ChooseVariant>(*loadedScene)) {
        if (!MayHaveDestructibles(*chooser)) continue;
        const std::vector<Vec3> places = PlacesOf(chooser->Object(), DamageInfo::IsBasicEnemy);
        if (places.empty() || !Rolls(kEnemyChance)) continue;
        const bool isPair = Rolls(World::FindInstance()->worldIndex == kJungle ? kJunglePairChance : kPairChance);
        for (int i = 0; i < (isPair ? 2 : 1); ++i) {
            Vec3 place = RandomOf(places);
            place += Vec3(float(isPair ? 2 * i - 1 : Random(-1, 1)), kDrop);
            if (std::ranges::any_of(taken, [&](Vec3 other) { return (other - place).Length() < kApart; })) continue;
            Instantiate(RandomOf(registry->destructibleDecorations), place, Rotation(0), chooser->Object());
            taken.push_back(place);
        }
    }
}

void Level::CreateSpikes() {
    const int world = World::FindInstance()->worldIndex;
    for (const Ref<TerrainPath>& path : FindAllIn<TerrainPath>(*loadedScene)) {
        SceneObject& strip = path->Object();
        if (!NameHas(strip.name, "F2D_Spikes") || strip.GetComponent<CheckPlayerTrigger>()) continue;
        const std::vector<Vec2>& line = path->vertices;
        const Vec2 along = line.back() - line.front(), out = Vec2(-along.y, along.x).Unit() * kSpikeHeight;
        strip.tag = "Spikes";
        Ref<PolygonCollider> area = strip.AddComponent<PolygonCollider>();
        area->isTrigger = true;
        area->points = {line.front(), line.front() + out, line.back() + out, line.back()};
        Ref<CheckPlayerTrigger> trigger = strip.AddComponent<CheckPlayerTrigger>();
        trigger->dealDamage = true;
        trigger->damageVelocity = out * kSpikePush;
        trigger->attackDamage = 10 + 5 * world;
        trigger->damageCooldownStart = kSpikesHurtEvery;
        trigger->damageInfo.source = kSpikeSources[std::clamp(world, 0, 3)];
    }
}

// A chooser may also stand beside the variants that it chooses among.
void Level::ActivateObjectVariant(const Component& chosenObject) {
    for (Ref<SceneObject> branch = chosenObject.Object(); branch->Parent(); branch = branch->Parent()) {
        const Ref<SceneObject> parent = branch->Parent();
        for (const Ref<SceneObject>& holder :
             parent->GetComponent<ChooseVariant>() ? std::vector{parent} : parent->Children())
            if (const Ref<ChooseVariant> chooser = holder->GetComponent<ChooseVariant>()) {
                chooser->CheckAutogenerateVariants();
                chooser->SetVariant(branch);
                chooser->Apply();
            }
    }
}

void Level::GenerateSketchTrapSpawnPoints() {
    Ref<SceneObject> gameplays;
    for (const Ref<SceneObject>& root : Scenes::Active().Roots())
        if (NameHas(root->name, "Gameplays")) gameplays = root;
    if (!gameplays) return;
    const auto mark = [&](bool isWanted(DamageSource)) {
        sketchTrapSpawnPointsPositions = PlacesOf(*gameplays, isWanted);
        for (Vec3& place : sketchTrapSpawnPointsPositions) place += kAboveTheGround;
    };
    mark(IsBasicWalker);
    if (SketchLevelTrap::FindPlacesNear(sketchTrapSpawnPointsPositions).size() < kFewestTrapPoints)
        mark(IsRealEnemy); // or no wave would be one
}

std::vector<Ref<Component>>& Level::DeleteDoubleBarrels(std::vector<Ref<Component>>& replaceableEnemy) {
    bool hasOne = false;
    for (const Ref<Component>& candidate : replaceableEnemy)
        if (candidate && IsBarrel(*candidate) && std::exchange(hasOne, true)) DestroyNow(candidate->Object());
    std::erase_if(replaceableEnemy, [](const Ref<Component>& candidate) { return !candidate; });
    return replaceableEnemy;
}

// A stored run keeps the choice by its seed, as it keeps the variants of the room's other parts.
void Level::RemoveTraps() {
    if (hasNPC == NPCType::General) removeTrapsPercentage = 0; // also once he has gone
    if (isSecretLevel || removeTrapsPercentage == 0) return;
    const int seed = chosenVariants.try_emplace("Traps", Random(0, 1 << 20)).first->second;
    const auto isLeftOut = [&](Vec3 place) {
        std::seed_seq mix{seed, Round(10 * place.x), Round(10 * place.y)};
        std::array<uint32_t, 1> roll;
        mix.generate(roll.begin(), roll.end());
        return int(roll[0] % 100) < removeTrapsPercentage;
    };
    for (const Ref<Component>& each : FindAllIn<Component>(Scenes::Active())) {
        const std::string& name = each->Name();
        const bool isTrap =
            As<RemovableTrap>(&*each) || (As<CheckPlayerTrigger>(&*each) && name.starts_with("W04_Spikes_0"));
        const bool isPool = As<ReplacePrefab>(&*each) && NameHasAny(name, {"W02_AcidPool_01", "W02_FirePool_01"});
        if (isPool || (isTrap && isLeftOut(each->Position()))) each->Object().SetActive(false);
    }
}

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

void Level::ChooseEpilogueVariants() {
    if (!loadedScene) return;
    for (const auto& chooser : FindAllIn<ChooseEpilogueSettingVariant>(*loadedScene, Inactive::Include))
        chooser->ChooseAccordingToEpilogueVariant();
}

void Level::SketchbookObjectEnable() {
    ShowAll(std::exchange(sketchBookDisabledGameObjects, {}), true);
}
