// The package, the boss and the secret entrance that the generator has given to a room find their spots in its scene.
#include "bosses/boss_state_machine.h"
#include "combat/damageable_object_base.h"
#include "common/current.h"
#include "common/world_prefab_reference.h"
#include "engine/log.h"
#include "engine/random.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "npcs/secret_entrance.h"
#include "world/level_entrance.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
using Spots = std::vector<Ref<Component>>;

// Adds every component of a `Kind` to the list.
template <class Kind> void AddSpots(Spots& spots, const Scene& scene, Inactive inactive) {
    for (const Ref<Kind>& found : FindAllIn<Kind>(scene, inactive)) spots.push_back(found);
}

// Finds where the room's package can stand. Some spots have one already, others only a proxy in its place.
Spots FindPackageSpots(const Scene& scene, Inactive inactive) {
    Spots spots;
    AddSpots<Package>(spots, scene, inactive);
    AddSpots<PackageProxy>(spots, scene, inactive);
    return spots;
}

// Takes one of the spots off the list, at random.
Ref<Component> DrawSpot(Spots& spots) {
    const auto drawn = spots.begin() + Random(0, int(spots.size()));
    const Ref<Component> spot = *drawn;
    spots.erase(drawn);
    return spot;
}

// Two things of a `Kind` side by side are a slip of whoever drew the room.
template <class Kind> void MentionDoubles(const Component& spot, const char* plural) {
    const Ref<SceneObject> parent = spot.Object().Parent();
    const bool hasDoubles = parent && parent->GetComponentsInChildren<Kind>().size() > 1;
    if (hasDoubles) Log("Multiple ", plural, " in ", parent->name);
}

// Makes the room choose the layout in which the spot stands. Returns false when the spot stays hidden all the same.
bool TryToShow(const Component& spot) {
    Level::ActivateObjectVariant(spot);
    return spot.Object().IsActive();
}

// Tries the spots in random order, and returns the first one that can be shown; none if all stay hidden. Each attempt
// makes the room choose the layout of that spot, and it stays with the last one. `Kind` only matters for the log, which
// tells of two such things side by side.
template <class Kind> Ref<Component> ShowOneOf(Spots spots) {
    while (!spots.empty()) {
        const Ref<Component> spot = DrawSpot(spots);
        MentionDoubles<Kind>(*spot, "packages");
        if (TryToShow(*spot)) return spot;
    }
    return nullptr;
}

// Called when no spot for a package could be shown. The attempts have left the room with another layout, in which one
// of its packages may show after all.
void TryPackagesAgain(const Scene& scene, Inactive inactive) {
    Spots packages;
    AddSpots<Package>(packages, scene, inactive);
    ShowOneOf<Package>(packages);
}

bool IsOfKind(const Ref<DamageableObjectBase>& fighter, DamageSource kind) {
    return fighter && fighter->damageInfo.source == kind;
}

// Asks whether a spot is for that boss: it is the boss himself, or a place with his template.
bool IsSpotOf(DamageSource boss, const Component& spot) {
    if (IsOfKind(spot.GetComponent<DamageableObjectBase>(), boss)) return true;
    const Ref<ReplaceableEnemy> place = spot.GetComponent<ReplaceableEnemy>();
    const Ref<SceneObject> original = place ? place->replacedEnemyPrefab : nullptr;
    if (!original || !original->GetComponentInChildren<BossStateMachine>(kInactiveToo)) return false;
    return IsOfKind(original->GetComponentInChildren<DamageableObjectBase>(kInactiveToo), boss);
}

Spots FindBossSpots(const Scene& scene, DamageSource boss) {
    Spots spots;
    AddSpots<BossStateMachine>(spots, scene, Inactive::Include);
    AddSpots<ReplaceableEnemy>(spots, scene, Inactive::Include);
    std::erase_if(spots, [boss](const Ref<Component>& spot) { return !IsSpotOf(boss, *spot); });
    return spots;
}

// Returns the template that the comic book's registry has for that boss.
Ref<SceneObject> RegisteredBoss(DamageSource boss) {
    const Ref<WorldPrefabReference> registry = WorldPrefabReference::GetInstance();
    if (!registry) return nullptr;
    for (const Ref<SceneObject>& original : registry->bosses) {
        const Ref<BossStateMachine> machine = original->GetComponentInChildren<BossStateMachine>(kInactiveToo);
        if (machine && IsOfKind(machine->GetComponent<DamageableObjectBase>(), boss)) return original;
    }
    return nullptr;
}

// Makes a boss who has the plain name of his template. A copy's name would end in "(Clone)".
Ref<SceneObject> CreateBoss(const Ref<SceneObject>& original, Vec3 place, const Ref<SceneObject>& parent) {
    const Ref<SceneObject> boss = Instantiate(original, place, Rotation(0), parent);
    boss->name = original->name;
    return boss;
}

// Makes a boss from the comic book's registry in place of this mere place, which is destroyed.
Ref<Component> ReplaceByRegisteredBoss(ReplaceableEnemy& place, const Ref<SceneObject>& registered) {
    const Ref<SceneObject> made = CreateBoss(registered, place.Position(), place.Object().Parent());
    DestroyNow(place.Object());
    return made->GetComponentInChildren<DamageableObjectBase>(kInactiveToo);
}

// Makes the boss for whom the place was drawn, and removes the place. In his template, the whole may be switched off,
// or only he himself within it.
Ref<Component> ReplaceByOwnBoss(ReplaceableEnemy& place) {
    const Ref<SceneObject> whole = place.ReplaceWithPrefab();
    whole->SetActive(true);
    const Ref<BossStateMachine> boss = whole->GetComponentInChildren<BossStateMachine>(kInactiveToo);
    boss->Object().SetActive(true);
    return boss;
}

// Returns the boss who stands on the spot, by any component of his. Where that is only a place for him, he is made
// first: as the comic book's registry has him, if it does.
Ref<Component> FindOrMakeBoss(const Ref<Component>& spot, DamageSource boss) {
    ReplaceableEnemy* place = As<ReplaceableEnemy>(spot.Get());
    if (!place) return spot;
    const Ref<SceneObject> registered = RegisteredBoss(boss);
    return registered ? ReplaceByRegisteredBoss(*place, registered) : ReplaceByOwnBoss(*place);
}

// Tries the boss's spots in random order, until he can be shown on one of them. Where that is only a place for him, he
// is made first, and stays there hidden if the place can't be shown. Returns false if he is shown nowhere.
bool ShowBossOnSpot(const Scene& scene, DamageSource chosenBoss) {
    Spots spots = FindBossSpots(scene, chosenBoss);
    while (!spots.empty()) {
        const Ref<Component> boss = FindOrMakeBoss(DrawSpot(spots), chosenBoss);
        MentionDoubles<BossStateMachine>(*boss, "bosses");
        if (TryToShow(*boss)) return true;
    }
    return false;
}

// The room no longer has a boss. So its openings aren't barred either, which they would be until he is dead.
void GoWithoutBoss(Level& room) {
    room.chosenBoss = DamageSource::NotSet;
    room.removedColliderVerts.clear();
}

// Returns the template of whoever is met, or of his chest; null for those who have none. The registry keeps each as its
// own class, and most of those need not be known here.
Thing* PersonIn(const PrefabReference& all, NPCType npc) {
    using enum NPCType;
    switch (npc) {
    case Inkmaster:
    case Vlad: return all.packageShop.Owner(); // the same shop, but Vlad takes health as payment
    case Doc: return all.packageDoc.Owner();
    case Armorer: return all.packageArmorer.Owner();
    case Gunlord: return all.packageGunlord.Owner();
    case ComboChest: return all.packageCombo.Owner();
    case InkmasterChest: return all.inkmasterChest.Owner();
    case DoctorChest: return all.doctorChest.Owner();
    case Monk: return all.packageMonk.Owner();
    case GeneralChest: return all.generalChest.Owner();
    case VampireChest: return all.vampireChest.Owner();
    case Devil: return all.packageDevil.Owner();
    case Ninja: return all.packageNinja.Owner();
    case NinjaStartPage: return all.packageNinjaChallenge.Owner();
    case GeneralStartPage: return all.packageGeneralPageChallenge.Owner();
    case NinjaChest: return all.ninjaChest.Owner();
    case FateSketchTrap: return all.packageFateSketch.Owner();
    case GunlordShop: return all.packageGunlordShop.Owner();
    case InkmasterUnlocker: return all.packageInkmasterUnlocker.Owner();
    default: return nullptr;
    }
}

// Returns the template of whoever is met in the epilogue; null for those who don't come along there. The people have
// other templates than in the books before. At a portal, the heroes choose who comes.
Thing* PersonOfEpilogue(NPCType npc) {
    using enum NPCType;
    constexpr std::string_view kPortal = "EpilogComicPortal_NPCS";
    if (npc == ChooseNPCEpilog) return Templates::Find(kPortal)->GetComponent<InteractableItem>().Owner();
    const bool comesAlong = npc == Doc || npc == Armorer || npc == Gunlord || npc == Monk || npc == Ninja;
    const Ref<WorldPrefabReference> ofEpilogue = WorldPrefabReference::GetInstance(); // that of the book that is played
    return ofEpilogue && comesAlong ? PersonIn(*ofEpilogue, npc) : nullptr;
}
}

// Returns the template of whoever is met in a room, or of his chest: of what replaces the ordinary package with which
// the room was drawn. Returns none for those who have no template.
Ref<InteractableItem> Level::GetReplacedPackage(NPCType npc) {
    const bool isEpilogue = World::FindInstance()->worldIndex >= kEpilogue;
    Thing* original = isEpilogue ? PersonOfEpilogue(npc) : PersonIn(*PrefabReference::GetInstance(), npc);
    return dynamic_cast<InteractableItem*>(original);
}

// Shows the room's package on one of the spots that were drawn for it. With `includeInactive` that may be a hidden one.
void Level::PlacePackages(bool includeInactive) {
    const Inactive inactive = includeInactive ? Inactive::Include : Inactive::Skip;
    const Ref<Component> spot = ShowOneOf<PackageProxy>(FindPackageSpots(*loadedScene, inactive));
    if (!spot) {
        LogWarning("No package available in level ", loadedScene->name);
        TryPackagesAgain(*loadedScene, inactive);
        return;
    }
    PackageProxy* proxy = As<PackageProxy>(spot.Get()); // some spots have one, in whose place the package is made
    if (proxy) proxy->ReplaceWithPackage();
}

// Empties all spots for a package. Called once for a room of a stored run that has no package left.
void Level::RemovePackages() {
    removePackages = false; // the stored run had asked for this
    for (const Ref<Component>& spot : FindPackageSpots(*loadedScene, Inactive::Include)) {
        spot->Object().SetActive(false);
        Destroy(spot->Object());
    }
    LogWarning("No package available in level ", loadedScene->name);
}

// Shows the chosen boss on one of his spots or, if none can be shown, in the middle of the room. If that isn't possible
// either, the room goes without a boss.
void Level::PlaceBoss() {
    const bool isLastBoss = chosenBoss == DamageSource::W04FinalBoss; // with whom his room was drawn
    const bool isHereAlready = isLastBoss && FindFirstIn<BossStateMachine>(*loadedScene, Inactive::Include);
    if (isHereAlready) return;
    const bool isShown = ShowBossOnSpot(*loadedScene, chosenBoss);
    if (isShown) return;
    LogError("No boss available in level ", loadedScene->name);
    if (const Ref<SceneObject> original = RegisteredBoss(chosenBoss))
        CreateBoss(original, description.center, nullptr);
    else
        GoWithoutBoss(*this);
}

// Hides the way to the secret room where an opening was walled up.
void Level::CreateSecretEntrance(const Ref<LevelEntrance>& entrance) {
    const Ref<SecretEntrance> original = PrefabReference::GetInstance()->secretEntrance;
    if (!original) return;
    secretEntrance = Instantiate(original, entrance->Position(), Rotation(0), entrance->Object().Parent());
    secretEntrance->entrance = entrance;
}
