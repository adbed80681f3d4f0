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
#include "world/variants/choose_variant.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
constexpr int kLayoutAttempts = 51;
constexpr int kChooserPasses = 5; // a layout may hold further choosers, and so on
constexpr int kMostRemovals = 49;

// A room is set up whenever its scene is loaded. The first time ends when SettleLayout fills `levelStatus`.
bool IsFirstSetup(const Level& room) {
    return !room.levelStatus;
}

// Tries layouts until the enemies in them suit the room, and finds the room's package on the way.
class LayoutSearch {
public:
    explicit LayoutSearch(Level& room)
        : room_(room), choosers_(FindAllIn<ChooseVariant>(*room.loadedScene, Inactive::Include)) {}

    // For rooms that need no enemies: whoever is in the first layout may stay. But nobody worse may come later, neither
    // as an elite nor in the place of another enemy.
    Ref<Package> TakeFirst() {
        if (!room_.isEditorStartingLevel) room_.maxThreatLevel = 0;
        const Ref<Package> package = ChooseLayout();
        room_.threatLevel = 0;
        return package;
    }

    // Chooses layouts by chance until one has as many enemies as the budget allows. If none has, the last one loses
    // enemies until it does.
    Ref<Package> FindWithin(const EnemyBudget& budget) {
        for (int attempt = 1; attempt < kLayoutAttempts; ++attempt) {
            const Ref<Package> package = ChooseLayout();
            const EnemyBudget::Tally enemies = CountEnemies(budget.MaxThreat(attempt));
            // The enemies of a stored run come from its record. So there only the package matters.
            const bool suits = IsContinuing() ? !IsMissed(package) : budget.Allows(enemies, attempt);
            if (suits) return package;
        }
        LogWarning("Unable to generate level within parameters");
        const Ref<Package> package = ChooseLayout();
        CountEnemies(budget.MaxThreat(kLayoutAttempts));
        RemoveSurplusEnemies();
        return package;
    }

    // The chosen variants stay for as long as the page does, so nobody needs the others any more.
    void DestroyUnchosen() const {
        for (const Ref<ChooseVariant>& chooser : choosers_) {
            const bool hasChosen = chooser && chooser->chosenVariant != -1;
            if (!hasChosen) continue;
            for (int i = 0; i < int(chooser->variants.size()); ++i) {
                const Ref<SceneObject>& variant = chooser->variants[i];
                const bool isChosen = i == chooser->chosenVariant;
                if (isChosen || !variant) continue;
                variant->SetActive(false);
                Destroy(variant);
            }
        }
    }

private:
    struct Occupant {
        Ref<SceneObject> object; // an enemy, or its place
        int threat;
    };

    // Returns the package whose place the room's person takes; none where nobody is met.
    Ref<Package> ChooseLayout() {
        const bool isFirstSetup = IsFirstSetup(room_);
        const bool needsPackage = isFirstSetup && room_.hasPackage && room_.hasNPC != NPCType::General;
        const bool hasStoredLayout = IsContinuing() && room_.wasVisited;

        for (const Ref<ChooseVariant>& chooser : choosers_)
            if (chooser) chooser->Reset();
        // Package and boss come first: the choosers then keep the variants in which these stand.
        if (needsPackage) room_.PlacePackages(/*includeInactive=*/!hasStoredLayout);
        if (room_.removePackages) room_.RemovePackages();
        if (isFirstSetup && room_.HasBoss()) room_.PlaceBoss();
        ApplyChoosers();
        if (needsPackage && IsContinuing())
            room_.PlacePackages(/*includeInactive=*/false); // the stored layout shows its spot by now

        if (room_.hasNPC == NPCType::None) return nullptr;
        return FindFirstIn<Package>(*room_.loadedScene);
    }

    void ApplyChoosers() {
        for (int pass = 0; pass < kChooserPasses; ++pass)
            for (const Ref<ChooseVariant>& chooser : choosers_)
                if (chooser && chooser->Object().IsActive()) chooser->SetAndApply();
    }

    // A person needs a package whose place he can take.
    bool IsMissed(const Ref<Package>& package) const {
        return room_.hasPackage && room_.hasNPC != NPCType::None && !package;
    }

    // The room also remembers how dangerous they are together, and how dangerous they may be.
    EnemyBudget::Tally CountEnemies(int maxThreat) {
        EnemyBudget::Tally tally;
        occupants_.clear();
        for (const Ref<SceneObject>& root : room_.loadedScene->Roots())
            ForEachEnemyBelow(*root, [&](SceneObject& object, const DamageableObjectEnemy& enemy) {
                if (!object.IsActive() || enemy.isSpawn) return;
                occupants_.push_back({object, enemy.threatLevel});
                ++tally.count;
                tally.threat += enemy.threatLevel;
                if (enemy.GetComponentInChildren<InvisibleObject>(kInactiveToo)) ++tally.invisible;
            });
        room_.threatLevel = tally.threat;
        room_.maxThreatLevel = maxThreat;
        return tally;
    }

    void RemoveSurplusEnemies() {
        for (int i = 0; i < kMostRemovals; ++i) {
            const bool isSurplus = room_.threatLevel > room_.maxThreatLevel && !occupants_.empty();
            if (!isSurplus) return;
            const Occupant& chosen = RandomOf(occupants_);
            if (!chosen.object->IsActive()) continue; // he has been removed already
            chosen.object->SetActive(false);
            room_.threatLevel -= chosen.threat;
        }
    }

    Level& room_;
    std::vector<Ref<ChooseVariant>> choosers_;
    std::vector<Occupant> occupants_;
};

bool IsAnyOpen(std::initializer_list<GameData::ChallengeType> challenges) {
    for (const GameData::ChallengeType type : challenges)
        if (!GameData::FindInstance()->challenges.at(Index(type)).isCompleted) return true;
    return false;
}

// Asks whether one of the challenges is left that this master of weapons gives.
bool HasChallengeToOffer(NPCType master) {
    using enum GameData::ChallengeType;
    if (master == NPCType::Gunlord) return IsAnyOpen({BazookaKills, ShotgunKills, SniperRifleKills});
    return IsAnyOpen({MeleeWeaponChallenge1, MeleeWeaponChallenge2, MeleeWeaponChallenge3});
}

// Tells a shop what it takes as payment: gold, or health as Vlad does.
void SetCurrency(PackageShop& shop, NPCType owner) {
    using enum InteractableItemUI::Currency;
    const bool takesGold = owner == NPCType::GunlordShop || owner == NPCType::Inkmaster;
    shop.shopType = takesGold ? GoldenInk : Health;
}

// Makes a person from his template where the ordinary package stood, and removes that. The person is ready to trade, or
// to give his challenge if the player hasn't won it yet.
Ref<InteractableItem> ReplacePackage(const Ref<Package>& ordinary, const Ref<InteractableItem>& original, NPCType npc) {
    const Ref<InteractableItem> person =
        Instantiate(original, ordinary->Position(), Rotation(0), ordinary->Object().Parent());
    if (const Ref<PackageShop> shop = person->GetComponent<PackageShop>()) SetCurrency(*shop, npc);
    const Ref<PackageLoadoutWeapon> masterOfWeapons = person->GetComponent<PackageLoadoutWeapon>();
    if (masterOfWeapons && HasChallengeToOffer(npc)) masterOfWeapons->isChallenge = true;
    ordinary->Object().SetActive(false); // at once: Destroy only acts at the end of the frame
    Destroy(ordinary->Object());
    return person;
}

// Whoever is met in a page's first room has a point of his own there.
Ref<InteractableItem> PutPersonAtHisPoint(const Scene& scene, const Ref<InteractableItem>& original) {
    const Ref<SceneObject> point = CommonTools::FindObjectInScene(scene, "SpawnPoint_Package");
    return point ? Instantiate(original, point->Position()) : nullptr;
}

// Makes a person from his template: in place of the room's ordinary package or, in the first room of a page, at a point
// that is drawn for that. Returns none if the room has neither.
Ref<InteractableItem> MakePerson(const Level& room, const Ref<Package>& ordinary,
                                 const Ref<InteractableItem>& original) {
    if (ordinary) return ReplacePackage(ordinary, original, room.hasNPC);
    const World& world = *World::FindInstance();
    const bool isFirstOfPage = &room == world.initialLvl.get() && !world.isTutorial;
    return isFirstOfPage ? PutPersonAtHisPoint(*room.loadedScene, original) : nullptr;
}

// Brings whoever is met in the room. Only the General has no template: his rooms are drawn with him. In a stored run
// the person gets his values from the record, as the heroes left him.
void BringPerson(const Level& room, const Ref<Package>& ordinary) {
    const Ref<InteractableItem> original = Level::GetReplacedPackage(room.hasNPC);
    Ref<InteractableItem> person = original ? MakePerson(room, ordinary, original) : nullptr;
    if (!person) person = FindFirstIn<PackageGeneral>(*room.loadedScene, Inactive::Include);
    const bool goesOnAsStored = person && IsContinuing();
    if (goesOnAsStored)
        World::FindInstance()->GetOverridePackagesFromJson(room.gridPosition.x, room.gridPosition.y, person);
}

// Decides how many enemies the room may have. From the second page on, half of the rooms are crowded.
EnemyBudget RollBudget(const Level& room, const World& world) {
    const int cells = Round(room.gridSize.x * room.gridSize.y);
    const bool rollsCrowd = Random(0, 100) >= 50;
    const bool isFirstPage = world.worldSubIndex == 0;
    const bool isCrowded = rollsCrowd && !isFirstPage;
    return EnemyBudget(cells, isCrowded, IsForTrailers());
}

// Asks whether the room is to be given enemies now. Later set-ups show what the first one has chosen.
bool NeedsEnemies(const Level& room, const World& world) {
    const bool isWherePageBegins = room.gridPosition == Vec2(0, float(world.worldHeight - 1));
    return IsFirstSetup(room) && !room.forceNoEnemies && !room.HasBoss() && !room.isSecretLevel && !isWherePageBegins;
}

// The logo stands in the room in which a book begins, beside the border of the panel.
void AlignLogoWithBorder(const Level& room, const World& world) {
    const std::string name = "StartPage_Logo_" + WorldPrefix(world.worldIndex);
    if (const Ref<SceneObject> logo = CommonTools::FindObjectInScene(*room.loadedScene, name))
        logo->SetPosition(logo->Position() - Vec3(room.entranceAddOffset, 0));
}

// Shows one of the layouts that the room was drawn with, and so decides who fights there: as many enemies as the room
// may have, if it needs any. Returns the package in whose place somebody is met; none where nobody is.
Ref<Package> ShowLayout(Level& room, LayoutSearch& layouts) {
    const World& world = *World::FindInstance();
    const EnemyBudget budget = RollBudget(room, world);
    room.sizeThreatModifier = budget.sizeThreatModifier; // also for enemies who come in waves
    return NeedsEnemies(room, world) ? layouts.FindWithin(budget) : layouts.TakeFirst();
}

std::vector<PersistentObject::Status> StatusesIn(const Scene& scene) {
    std::vector<PersistentObject::Status> statuses;
    for (const Ref<PersistentObject>& kept : FindAllIn<PersistentObject>(scene)) statuses.push_back(kept->GetStatus());
    return statuses;
}

// Called in a room's first set-up. What it has chosen stays for as long as the page does, and the rest goes.
void SettleLayout(Level& room, const LayoutSearch& layouts) {
    room.levelStatus = StatusesIn(*room.loadedScene);
    // A trap takes its places from all layouts, while they are there. A client has got these places from its host.
    const bool needsTrapPlaces = room.isSketchTrapLevel && room.sketchTrapSpawnPointsPositions.empty();
    if (needsTrapPlaces) room.GenerateSketchTrapSpawnPoints();
    layouts.DestroyUnchosen();
}

// Lists what keeps its state while the heroes are away, by the numbers that the scene gives.
void ListPersistentObjects(Level& room) {
    room.persistentObjects.clear();
    for (const Ref<PersistentObject>& kept : FindAllIn<PersistentObject>(*room.loadedScene))
        room.persistentObjects[kept->SceneUniqueObjectID] = kept;
}

// Decides which of two kinds all laser traps of the room are. The host rolls that once, and tells the client.
void ChooseLaserTraps(Level& room) {
    room.hadLaserVariantChosen = true;
    room.replaceLaserTraps = Rolls(50);
    ReplaceW03LaserTrapsMessage::Send(room.replaceLaserTraps);
}

// Returns the room's objects that the host knows by a number, and this device doesn't yet. Inactive ones count, too: an
// enemy that waits behind a door is inactive, and its number must not go to another of its kind.
std::vector<Ref<SyncedObject>> FindObjectsWithoutID() {
    constexpr int kNoID = -1;
    std::vector<Ref<SyncedObject>> found = FindAllIn<SyncedObject>(Scenes::Active(), Inactive::Include);
    std::erase_if(found, [](const Ref<SyncedObject>& object) { return object->objectID != kNoID; });
    return found;
}

std::vector<Ref<SyncedObject>> MadeFrom(int prefabID, const std::vector<Ref<SyncedObject>>& objects) {
    std::vector<Ref<SyncedObject>> found;
    for (const Ref<SyncedObject>& object : objects)
        if (object->TemplateNumber() == prefabID) found.push_back(object);
    return found;
}

// Returns none if there are no objects.
Ref<SyncedObject> NearestTo(Vec2 place, const std::vector<Ref<SyncedObject>>& objects) {
    if (objects.empty()) return nullptr;
    return std::ranges::min(objects, {}, [&](const Ref<SyncedObject>& object) {
        return (Vec2(object->Position()) - place).LengthSquared();
    });
}

// Gives the number that the host has announced to the nearest object of that kind. Returns false if there is none.
bool AssignID(Level& room, const Level::ObjectIDPendingAssignment& announced,
              std::vector<Ref<SyncedObject>>& withoutID) {
    room.tempCandidateSyncedObjects = MadeFrom(announced.prefabID, withoutID); // nobody else reads this list
    const Ref<SyncedObject> object = NearestTo(announced.objectPosition, room.tempCandidateSyncedObjects);
    if (!object) return false;
    TorvexMultiplayer::UpdateSyncedObject(*object, announced.objectID);
    std::erase(withoutID, object); // no other announcement can mean it
    return true;
}

// Asks whether an object of the scene is of no more use when the heroes leave. That is so for effects, and for all that
// is switched off, which means that it is used up. Only what the player's options may switch on again is kept.
bool IsLeftover(const SceneObject& root) {
    const bool isEffect = bool(root.GetComponent<ParticleSystem>());
    const bool isUsedUp = !root.IsActiveSelf() && !NameHasAny(root.name, {"Foreground", "ControlMapper"});
    return isEffect || isUsedUp;
}

void DestroyLeftovers(const Scene& scene) {
    for (const Ref<SceneObject>& root : scene.Roots())
        if (IsLeftover(*root)) Destroy(root);
}

// A body that is switched off loses its speed, and gets it back from this memory.
void StoreVelocity(const Body& body) {
    Ref<StoreVelocityOnDisable> memory = body.GetComponent<StoreVelocityOnDisable>();
    if (!memory) memory = body.Object().AddComponent<StoreVelocityOnDisable>();
    memory->velocity = body.velocity;
}
}

Level::DisabledOnExitGameObjectFromPool::DisabledOnExitGameObjectFromPool(const Ref<SceneObject>& t_gameObject,
                                                                          int t_poolListIdx)
    : gameObjectFromPool(t_gameObject), poolListIdx(t_poolListIdx) {
    if (const Ref<Ammo> shot = gameObjectFromPool->GetComponent<Ammo>()) shot->isLockedOnLevel = true;
}

// The room's scene is loaded in the background. See loadingProgress.
void Level::StartLoading() {
    AssetBundleLoader::instance->SetCurrentWorld(World::FindInstance()->worldIndex);
    loadingProgress = Scenes::AddInBackground(description.name);
}

// Furnishes a room once its scene is loaded: a layout with enemies, whoever is met there, things to smash and spikes. A
// room of a stored run gets what it had.
void Level::RestoreSceneState() {
    if (isLeftTopLevel) AlignLogoWithBorder(*this, *World::FindInstance()); // only a page's first room has a logo
    LayoutSearch layouts(*this);
    const Ref<Package> package = ShowLayout(*this, layouts);
    BringPerson(*this, package); // he takes the package's place
    if (hasNPC != NPCType::ChaosPackageMonster) CreateDestructibles();

    if (IsFirstSetup(*this)) SettleLayout(*this, layouts); // which ends the first set-up
    ListPersistentObjects(*this);                          // of all that has come by now
    CreateSpikes();
    if (isDarkLevel) EnableDarkness();
}

// Tells each object of the scene what was chosen for it, or what had become of it.
void Level::ApplyStatus() {
    for (const PersistentObject::Status& status : levelStatus.value()) {
        const auto kept = persistentObjects.find(status.SceneUniqueObjectID);
        const bool isStillThere = kept != persistentObjects.end() && kept->second;
        if (isStillThere) kept->second->ApplyStatus(status);
    }
}

// Called each time that the heroes have come in.
void Level::LevelStart() {
    const World& world = *World::FindInstance();
    if (world.worldIndex == kEpilogue) ChooseEpilogueVariants();
    CreateAIMap();
    const bool hasLaserKind = hadLaserVariantChosen || world.worldLoadedFromSave; // a stored run brings it along
    if (!hasLaserKind && TorvexMultiplayer::IsHost()) ChooseLaserTraps(*this);
}

// Called when the heroes leave: prepares the room to sleep until they come back. Most of its objects' state needs no
// storing, because they stay as they are. Only their speed would be lost.
void Level::StoreSceneState() {
    for (const Ref<Body>& body : FindAllIn<Body>(*loadedScene)) StoreVelocity(*body);
    if (wasVisited) DestroyLeftovers(*loadedScene);
    disablePlacePlayerUntilLeft = false; // that was for heroes whom a stored run had put into the room
}

// Gives a client's objects the numbers by which the host knows them. The host announces each one with the object's kind
// and place. If no such object is there yet, the number waits until the next call.
void Level::TryToAssignPendingObjectIDs() {
    if (objectIDsPendingAssignment.empty()) return;
    std::vector<Ref<SyncedObject>> withoutID = FindObjectsWithoutID();
    std::vector<ObjectIDPendingAssignment> stillPending;
    for (const ObjectIDPendingAssignment& announced : objectIDsPendingAssignment) {
        const bool hasComeWithObject = syncedObjectsByID.contains(announced.objectID);
        if (hasComeWithObject) continue;
        const bool isAssigned = AssignID(*this, announced, withoutID);
        if (!isAssigned) stillPending.push_back(announced);
    }
    objectIDsPendingAssignment = stillPending;
}
