// What a room's scene shows: chosen once a page, and kept while the heroes come and go.
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "common/odds.h"
#include "common/parts/store_velocity_on_disable.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/start/asset_bundle_loader.h"
#include "core/start/build_version.h"
#include "enemies/parts/invisible_object.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/challenges/package_loadout_weapon.h"
#include "npcs/packages/package.h"
#include "npcs/shops/package_shop.h"
#include "world/generator/room_names.h"
#include "world/rooms/enemy_budget.h"
#include "world/variants/choose_epilogue_setting_variant.h"
#include "world/variants/choose_variant.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
constexpr int kLayoutAttempts = 51;
constexpr int kChooserPasses = 5; // a layout may hold further choosers, and so on
constexpr int kTrimmings = 49;

// Tries layouts until the enemies in them suit the room, and finds the room's package on the way.
class LayoutSearch {
public:
    explicit LayoutSearch(Level& room)
        : room_(room), choosers_(FindAllIn<ChooseVariant>(*room.loadedScene, Inactive::Include)) {}

    Ref<Package> Run(const EnemyBudget* budget) {
        for (int attempt = 1;; ++attempt) {
            const Ref<Package> package = ChooseLayout();
            room_.threatLevel = 0;
            if (!budget) return package;
            const EnemyBudget::Tally enemies = CountEnemies();
            room_.threatLevel = enemies.threat;
            room_.maxThreatLevel = budget->MaxThreat(attempt);
            if (attempt == kLayoutAttempts) {
                LogWarning("Unable to generate level within parameters");
                Trim();
                return package;
            }
            // The enemies of a stored run come from its record.
            if (IsContinuing() ? !IsMissed(package) : budget->Allows(enemies, attempt)) return package;
        }
    }

    void DestroyUnchosen() const {
        for (const Ref<ChooseVariant>& chooser : choosers_)
            for (int i = 0; chooser && chooser->chosenVariant != -1 && i < int(chooser->variants.size()); ++i) {
                const Ref<SceneObject>& variant = chooser->variants[i];
                if (i == chooser->chosenVariant || !variant) continue;
                variant->SetActive(false);
                Destroy(variant);
            }
    }

private:
    struct Occupant {
        Ref<SceneObject> object; // an enemy, or its place
        int threat;
    };

    Ref<Package> ChooseLayout() {
        const bool isFirst = !room_.levelStatus;
        const bool needsPackage = isFirst && room_.hasPackage && room_.hasNPC != NPCType::General;
        for (const Ref<ChooseVariant>& chooser : choosers_)
            if (chooser) chooser->Reset();
        if (needsPackage) room_.PlacePackages(!(IsContinuing() && room_.wasVisited));
        if (room_.removePackages) room_.RemovePackages();
        if (isFirst && room_.HasBoss()) room_.PlaceBoss();
        for (int pass = 0; pass < kChooserPasses; ++pass)
            for (const Ref<ChooseVariant>& chooser : choosers_)
                if (chooser && chooser->Object().IsActive()) chooser->SetAndApply();
        if (needsPackage && IsContinuing()) room_.PlacePackages(false); // the stored layout shows its spot by now
        return room_.hasNPC == NPCType::None ? nullptr : FindFirstIn<Package>(*room_.loadedScene);
    }

    // A person needs a package whose place he can take.
    bool IsMissed(const Ref<Package>& package) const {
        return room_.hasPackage && room_.hasNPC != NPCType::None && !package;
    }

    EnemyBudget::Tally CountEnemies() {
        EnemyBudget::Tally tally;
        occupants_.clear();
        for (const Ref<SceneObject>& root : room_.loadedScene->Roots())
            ForEachEnemyBelow(*root, [&](SceneObject& object, const DamageableObjectEnemy& enemy) {
                if (!object.IsActive() || enemy.isSpawn) return;
                occupants_.push_back({object, enemy.threatLevel});
                ++tally.count;
                tally.threat += enemy.threatLevel;
                tally.invisible += bool(enemy.GetComponentInChildren<InvisibleObject>(true));
            });
        return tally;
    }

    void Trim() {
        for (int i = 0; i < kTrimmings && room_.threatLevel > room_.maxThreatLevel && !occupants_.empty(); ++i) {
            const Occupant& spared = RandomOf(occupants_);
            if (!spared.object->IsActive()) continue;
            spared.object->SetActive(false);
            room_.threatLevel -= spared.threat;
        }
    }

    Level& room_;
    std::vector<Ref<ChooseVariant>> choosers_;
    std::vector<Occupant> occupants_;
};

bool IsAnyOpen(std::initializer_list<GameData::ChallengeType> challenges) {
    return std::ranges::any_of(
        challenges, [](auto type) { return !GameData::FindInstance()->challenges.at(Index(type)).isCompleted; });
}

// Shops get their currency, and masters offer a challenge as long as they have one.
void Brief(const InteractableItem& package, NPCType npc) {
    using enum GameData::ChallengeType;
    using enum InteractableItemUI::Currency;
    if (const Ref<PackageShop> shop = package.GetComponent<PackageShop>())
        shop->shopType = npc == NPCType::GunlordShop || npc == NPCType::Inkmaster ? GoldenInk : Health;
    if (const Ref<PackageLoadoutWeapon> master = package.GetComponent<PackageLoadoutWeapon>())
        master->isChallenge |= npc == NPCType::Gunlord
                                   ? IsAnyOpen({BazookaKills, ShotgunKills, SniperRifleKills})
                                   : IsAnyOpen({MeleeWeaponChallenge1, MeleeWeaponChallenge2, MeleeWeaponChallenge3});
}

// The room's person takes the place of the ordinary package. A page's first room has a point for it instead, and the
// General stands in a room of his own.
void CreatePerson(const Level& room, const Ref<Package>& ordinary) {
    const World& world = *World::FindInstance();
    const Ref<InteractableItem> original = Level::GetReplacedPackage(room.hasNPC);
    Ref<InteractableItem> person = FindFirstIn<PackageGeneral>(*room.loadedScene, Inactive::Include);
    if (original && ordinary) {
        person = Instantiate(original, ordinary->Position(), Rotation(0), ordinary->Object().Parent());
        Brief(*person, room.hasNPC);
        ordinary->Object().SetActive(false);
        Destroy(ordinary->Object());
    } else if (original && &room == world.initialLvl.get() && !world.isTutorial) {
        if (const Ref<SceneObject> point = CommonTools::FindObjectInScene(*room.loadedScene, "SpawnPoint_Package"))
            person = Instantiate(original, point->Position());
    }
    if (person && IsContinuing()) world.GetOverridePackagesFromJson(room.gridPosition.x, room.gridPosition.y, person);
}

bool HasEnemyBudget(const Level& room, const World& world) {
    const bool isWherePageBegins = room.gridPosition == Vec2(0, float(world.worldHeight - 1));
    return !room.forceNoEnemies && !room.levelStatus && !room.HasBoss() && !isWherePageBegins && !room.isSecretLevel;
}

// The logo stands in the room in which a book begins, beside the border of the panel.
void AlignLogoWithBorder(const Level& room, const World& world) {
    const std::string name = "StartPage_Logo_" + WorldPrefix(world.worldIndex);
    if (const Ref<SceneObject> logo = CommonTools::FindObjectInScene(*room.loadedScene, name))
        logo->SetPosition(logo->Position() - Vec3(room.entranceAddOffset, 0));
}

bool IsLeftover(const SceneObject& root) {
    const bool waitsForOptions = NameHasAny(root.name, {"Foreground", "ControlMapper"});
    return (!root.IsActiveSelf() && !waitsForOptions) || root.GetComponent<ParticleSystem>();
}
}

Level::DisabledOnExitGameObjectFromPool::DisabledOnExitGameObjectFromPool(const Ref<SceneObject>& t_gameObject,
                                                                          int t_poolListIdx)
    : gameObjectFromPool(t_gameObject), poolListIdx(t_poolListIdx) {
    if (const Ref<Ammo> shot = gameObjectFromPool->GetComponent<Ammo>()) shot->isLockedOnLevel = true;
}

void Level::StartLoading() {
    AssetBundleLoader::instance->SetCurrentWorld(World::FindInstance()->worldIndex);
    loadingProgress = Scenes::AddInBackground(description.name);
}

void Level::RestoreSceneState() {
    const World& world = *World::FindInstance();
    const bool isCrowded = Random(0, 100) >= 50 && world.worldSubIndex != 0;
    const EnemyBudget budget(Round(gridSize.x * gridSize.y), isCrowded, IsForTrailers());
    const bool hasBudget = HasEnemyBudget(*this, world);
    sizeThreatModifier = budget.sizeThreatModifier;
    if (!hasBudget && !isEditorStartingLevel) maxThreatLevel = 0; // no elites, and no swap for somebody worse
    if (!hasBudget) AlignLogoWithBorder(*this, world);

    LayoutSearch layout(*this);
    CreatePerson(*this, layout.Run(hasBudget ? &budget : nullptr));
    if (hasNPC != NPCType::ChaosPackageMonster) CreateDestructibles();

    if (!levelStatus) {
        levelStatus.emplace();
        for (const Ref<PersistentObject>& kept : FindAllIn<PersistentObject>(*loadedScene))
            levelStatus->push_back(kept->GetStatus());
        // The trap's places come from all layouts, so they are gathered before the others go. A friend's device has a
        // page without them, and gets the host's.
        if (isSketchTrapLevel && sketchTrapSpawnPointsPositions.empty()) GenerateSketchTrapSpawnPoints();
        layout.DestroyUnchosen();
    }
    persistentObjects.clear();
    for (const Ref<PersistentObject>& kept : FindAllIn<PersistentObject>(*loadedScene))
        persistentObjects[kept->SceneUniqueObjectID] = kept;
    CreateSpikes();
    if (isDarkLevel) EnableDarkness();
}

void Level::ApplyStatus() {
    for (const PersistentObject::Status& status : levelStatus.value()) {
        const auto kept = persistentObjects.find(status.SceneUniqueObjectID);
        if (kept != persistentObjects.end() && kept->second) kept->second->ApplyStatus(status);
    }
}

void Level::LevelStart() {
    const World& world = *World::FindInstance();
    if (World::IsInRoom()) {
        if (world.worldIndex == kEpilogue)
            for (const auto& setting : FindAllIn<ChooseEpilogueSettingVariant>(*loadedScene, Inactive::Include))
                setting->Start();
        CreateAIMap();
    }
    if (world.worldLoadedFromSave || !wasVisited || !TorvexMultiplayer::IsHost() ||
        std::exchange(hadLaserVariantChosen, true))
        return;
    replaceLaserTraps = Rolls(50);
    ReplaceW03LaserTrapsMessage::Send(replaceLaserTraps);
}

void Level::StoreSceneState() {
    for (const Ref<Body>& body : FindAllIn<Body>(*loadedScene)) {
        Ref<StoreVelocityOnDisable> memory = body->GetComponent<StoreVelocityOnDisable>();
        if (!memory) memory = body->Object().AddComponent<StoreVelocityOnDisable>();
        memory->velocity = body->velocity;
    }
    if (wasVisited)
        for (const Ref<SceneObject>& root : loadedScene->Roots())
            if (IsLeftover(*root)) Destroy(root);
    disablePlacePlayerUntilLeft = false;
}

void Level::TryToAssignPendingObjectIDs() {
    if (objectIDsPendingAssignment.empty()) return;
    // An enemy that waits behind a door is inactive, and its id must not go to another of its kind.
    std::vector<Ref<SyncedObject>> unbound = FindAllIn<SyncedObject>(Scenes::Active(), Inactive::Include);
    std::erase_if(unbound, [](const Ref<SyncedObject>& synced) { return synced->objectID != -1; });
    if (unbound.empty()) return;
    std::erase_if(objectIDsPendingAssignment, [&](const ObjectIDPendingAssignment& pending) {
        if (syncedObjectsByID.contains(pending.objectID)) return true; // it has come with its object meanwhile
        tempCandidateSyncedObjects.clear();
        for (const Ref<SyncedObject>& synced : unbound)
            if (synced->objectID == -1 && synced->TemplateNumber() == pending.prefabID)
                tempCandidateSyncedObjects.push_back(synced);
        if (tempCandidateSyncedObjects.empty()) return false;
        const Ref<SyncedObject> nearest = std::ranges::min(tempCandidateSyncedObjects, {}, [&](const auto& synced) {
            return (Vec2(synced->Position()) - pending.objectPosition).LengthSquared();
        });
        TorvexMultiplayer::UpdateSyncedObject(*nearest, pending.objectID);
        return true;
    });
}
