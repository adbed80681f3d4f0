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

template <class... Kinds> Spots FindSpots(const Scene& scene, Inactive inactive) {
    Spots spots;
    (std::ranges::copy(FindAllIn<Kinds>(scene, inactive), std::back_inserter(spots)), ...);
    return spots;
}

// Draws spots until one can be made to show, and returns it. `prepare` gives what shall stand on a spot. A second
// `Kind` beside it is a slip of whoever drew the room, and is mentioned.
template <class Kind, class Prepare> Ref<Component> ShowOneOf(Spots spots, const char* plural, const Prepare& prepare) {
    while (!spots.empty()) {
        const auto drawn = spots.begin() + Random(0, int(spots.size()));
        const Ref<Component> spot = prepare(*drawn);
        const Ref<SceneObject> parent = spot->Object().Parent();
        if (parent && parent->GetComponentsInChildren<Kind>().size() > 1)
            Log("Multiple ", plural, " in ", parent->name);
        Level::ActivateObjectVariant(*spot);
        if (spot->Object().IsActive()) return spot;
        spots.erase(drawn);
    }
    return nullptr;
}

bool IsOfKind(const Ref<DamageableObjectBase>& fighter, DamageSource kind) {
    return fighter && fighter->damageInfo.source == kind;
}

bool IsSpotOf(DamageSource boss, const Component& spot) {
    if (IsOfKind(spot.GetComponent<DamageableObjectBase>(), boss)) return true;
    const Ref<ReplaceableEnemy> place = spot.GetComponent<ReplaceableEnemy>();
    const Ref<SceneObject> original = place ? place->replacedEnemyPrefab : nullptr;
    return original && IsOfKind(original->GetComponentInChildren<DamageableObjectBase>(kInactiveToo), boss) &&
           original->GetComponentInChildren<BossStateMachine>(kInactiveToo);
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

Ref<SceneObject> CreateBoss(const Ref<SceneObject>& original, Vec3 place, const Ref<SceneObject>& parent) {
    const Ref<SceneObject> boss = Instantiate(original, place, Rotation(0), parent);
    boss->name = original->name;
    return boss;
}

Ref<Component> ReplaceWithBoss(ReplaceableEnemy& place, DamageSource boss) {
    if (const Ref<SceneObject> original = RegisteredBoss(boss)) {
        const Ref<SceneObject> made = CreateBoss(original, place.Position(), place.Object().Parent());
        DestroyNow(place.Object());
        return made->GetComponentInChildren<DamageableObjectBase>(kInactiveToo);
    }
    const Ref<SceneObject> made = place.ReplaceWithPrefab();
    made->SetActive(true);
    const Ref<BossStateMachine> machine = made->GetComponentInChildren<BossStateMachine>(kInactiveToo);
    machine->Object().SetActive(true);
    return machine;
}

// The registries keep each template as its own class, and most of those need not be known here.
Thing* BookPackage(const PrefabReference& all, NPCType npc) {
    using enum NPCType;
    switch (npc) {
    case Inkmaster:
    case Vlad: return all.packageShop.Owner();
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

Thing* EpiloguePackage(NPCType npc) {
    using enum NPCType;
    constexpr std::string_view kPortal = "EpilogComicPortal_NPCS";
    if (npc == ChooseNPCEpilog) return Templates::Find(kPortal)->GetComponent<InteractableItem>().Owner();
    const Ref<WorldPrefabReference> registry = WorldPrefabReference::GetInstance();
    const bool comesAlong = npc == Doc || npc == Armorer || npc == Gunlord || npc == Monk || npc == Ninja;
    return registry && comesAlong ? BookPackage(*registry, npc) : nullptr;
}
}

Ref<InteractableItem> Level::GetReplacedPackage(NPCType npc) {
    const bool isEpilogue = World::FindInstance()->worldIndex >= kEpilogue;
    return dynamic_cast<InteractableItem*>(isEpilogue ? EpiloguePackage(npc)
                                                      : BookPackage(*PrefabReference::GetInstance(), npc));
}

void Level::PlacePackages(Inactive inactive) {
    const Spots spots = FindSpots<Package, PackageProxy>(*loadedScene, inactive);
    if (const Ref<Component> shown = ShowOneOf<PackageProxy>(spots, "packages", std::identity())) {
        if (PackageProxy* proxy = As<PackageProxy>(shown.Get())) proxy->ReplaceWithPackage();
        return;
    }
    LogWarning("No package available in level ", loadedScene->name);
    ShowOneOf<Package>(FindSpots<Package>(*loadedScene, inactive), "packages", std::identity());
}

void Level::RemovePackages() {
    removePackages = false;
    for (const Ref<Component>& spot : FindSpots<Package, PackageProxy>(*loadedScene, Inactive::Include)) {
        spot->Object().SetActive(false);
        Destroy(spot->Object());
    }
    LogWarning("No package available in level ", loadedScene->name);
}

void Level::PlaceBoss() {
    if (chosenBoss == DamageSource::W04FinalBoss && FindFirstIn<BossStateMachine>(*loadedScene, Inactive::Include))
        return; // its room holds it
    Spots spots = FindSpots<BossStateMachine, ReplaceableEnemy>(*loadedScene, Inactive::Include);
    std::erase_if(spots, [this](const Ref<Component>& spot) { return !IsSpotOf(chosenBoss, *spot); });
    const auto fill = [this](const Ref<Component>& spot) {
        ReplaceableEnemy* place = As<ReplaceableEnemy>(spot.Get());
        return place ? ReplaceWithBoss(*place, chosenBoss) : spot;
    };
    if (ShowOneOf<BossStateMachine>(spots, "bosses", fill)) return;

    // Without its boss the room would stay shut for ever.
    LogError("No boss available in level ", loadedScene->name);
    if (const Ref<SceneObject> original = RegisteredBoss(chosenBoss)) {
        CreateBoss(original, description.center, nullptr);
    } else {
        chosenBoss = DamageSource::NotSet;
        removedColliderVerts.clear();
    }
}

void Level::CreateSecretEntrance(const Ref<LevelEntrance>& entrance) {
    const Ref<SecretEntrance> original = PrefabReference::GetInstance()->secretEntrance;
    if (!original) return;
    secretEntrance = Instantiate(original, entrance->Position(), Rotation(0), entrance->Object().Parent());
    secretEntrance->entrance = entrance;
}
