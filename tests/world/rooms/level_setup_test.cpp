/*
 * Puts places, variants, enemies and stored records into an empty room, calls the setup steps of
 * Level on it and looks at what then stands in the scene. RestoreSceneState picks a layout and
 * places packages and persons; ReplaceEnemies swaps enemies or brings stored ones back; PlaceBoss,
 * CreateTeleport, GenerateW03Shields and TryToAssignPendingObjectIDs are called directly. Tests of
 * ReplaceEnemies call RestoreSceneState first, and those that need a certain book or page set the
 * world's index by hand. Templates are changed through the shared prefab references.
 */
#include "bosses/boss_state_machine.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/world_prefab_reference.h"
#include "enemies/machines/wall_turret_shooting_machine.h"
#include "enemies/parts/dependent_on_objects_enemy_shield.h"
#include "engine/objects/component_records.h"
#include "expected_errors.h"
#include "fight_test.h"
#include "npcs/packages/package.h"
#include "npcs/packages/package_proxy.h"
#include "npcs/shops/package_shop.h"
#include "world/variants/choose_variant.h"
#include "world/variants/replaceable_enemy.h"
#include "world/variants/replacement_info.h"

namespace {
// A bare room, which the test furnishes and then sets up as a page would.
struct RoomSetupTest : FightTest {
    static Level& Room() { return *World::FindInstance()->currentLevel; }
    static std::vector<Ref<DamageableObjectEnemy>> Enemies() {
        return FindAllIn<DamageableObjectEnemy>(Scenes::Active());
    }

    void SetUp() override {
        FightTest::SetUp();
        // The base has to be set up first, because Room() goes through the world's current level.
        Room().forceNoEnemies = Room().isEditorStartingLevel = false;
        Room().levelStatus.reset();
        Room().replacedEnemies.clear();
    }
    template <class T> Ref<T> Make(const Ref<SceneObject>& parent = {}) {
        // The number is raised here and used again for the id below, so the first thing is
        // Thing5020 with id 5020, and no two share an id within a test.
        const Ref<SceneObject> object = SceneObject::Make(Join("Thing", number += 20), parent);
        object->AddComponent<PersistentObject>()->SceneUniqueObjectID = number;
        return object->AddComponent<T>();
    }
    Ref<SceneObject> AddVariant(ChooseVariant& chooser) {
        // The variant has to be both a child of the chooser and an entry of its list; the tests
        // count the children that are left.
        return chooser.variants.emplace_back(SceneObject::Make("Variant", chooser.Object()));
    }
    Ref<ReplaceableEnemy> AddPlace(std::string_view enemy, const Ref<SceneObject>& parent = {}) {
        const Ref<ReplaceableEnemy> place = Make<ReplaceableEnemy>(parent);
        place->replacedEnemyPrefab = Templates::Find(enemy);
        return place;
    }
    static void Offer(SceneObject& place, DamageSource kind) {
        // With a single kind on the list, the outcome depends on the room's rules and not on which
        // entry is drawn.
        place.AddComponent<ReplacementInfo>()->possibleReplacementList = {{kind}};
    }
    template <class T> static Ref<T> Keep(const Ref<T>& part) {
        // Returns the component of the kept template, not the one that was passed in, so callers
        // must go on with the result.
        return Templates::Keep(part->Object())->template GetComponent<T>();
    }

    int number = 5000;
};

TEST_F(RoomSetupTest, OfAllLayoutsOneWithinTheBudgetStays) {
    WorldPrefabReference::GetInstance()->destructibleDecorations.clear(); // they would be children of the chooser, too
    const Ref<ChooseVariant> chooser = Make<ChooseVariant>();
    // Just the layout of three is small enough, so index 2 must win wherever the choice begins.
    // Its threat level of 3 shows that each skeleton counts as one.
    for (int count : {9, 7, 3, 5, 6}) {
        const Ref<SceneObject> variant = AddVariant(*chooser);
        for (int i = 0; i < count; ++i) AddPlace("W01_Skeleton_01", variant);
    }
    Room().RestoreSceneState();
    EXPECT_EQ(chooser->chosenVariant, 2);
    EXPECT_EQ(chooser->Object().ChildCount(), 1);
    EXPECT_EQ(Room().threatLevel, 3);
}

TEST_F(RoomSetupTest, ALayoutThatNeverSuitsIsThinnedOut) {
    // There is no chooser and thus no other layout to turn to, so single places are removed: 3 of
    // the 30 go, and the threat level falls along with them.
    for (int i = 0; i < 30; ++i) AddPlace("W01_Skeleton_01");
    Room().RestoreSceneState();
    EXPECT_EQ(Room().threatLevel, 27);
    EXPECT_EQ(FindAllIn<ReplaceableEnemy>(Scenes::Active()).size(), 27u);
}

TEST_F(RoomSetupTest, ThePersonOfARoomStandsOnASpotThatCanBeShown) {
    PrefabReference::GetInstance()->package = Keep(Make<Package>())->Object();
    PrefabReference::GetInstance()->packageShop = Keep(Make<PackageShop>());
    // Five spots under an inactive parent outnumber the one that can be seen, so a choice that
    // ignored visibility would most likely take a wrong one.
    const Ref<SceneObject> never = SceneObject::Make("Never");
    never->SetActive(false);
    for (int i = 0; i < 5; ++i) Make<PackageProxy>(never);
    const Ref<ChooseVariant> chooser = Make<ChooseVariant>();
    // The first variant stays without a spot. The chooser has to keep the second one, or the
    // person would have nowhere to stand.
    AddVariant(*chooser);
    Make<PackageProxy>(AddVariant(*chooser))->SetPosition({3, 4});
    // A package and a person are both due, but there is one usable spot. The person gets it, as
    // the shop found below shows.
    Room().hasPackage = true;
    Room().hasNPC = NPCType::Vlad;
    Room().RestoreSceneState();
    const auto shown = FindAllIn<InteractableItem>(Scenes::Active());
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0]->Position(), Vec3(3, 4));
    EXPECT_EQ(shown[0]->GetComponent<PackageShop>()->shopType, InteractableItemUI::Currency::Health);
}

TEST_F(RoomSetupTest, ABossIsNeverMissingFromARoomThatItShuts) {
    const Ref<BossStateMachine> machine = Make<BossStateMachine>();
    machine->Object().AddComponent<DamageableObjectEnemy>()->damageInfo.source = DamageSource::BossSpider01;
    const Ref<SceneObject> original = Keep(machine)->Object();
    WorldPrefabReference::GetInstance()->bosses = {original};
    const auto place = [&](DamageSource boss) {
        // Bosses of an earlier call must be gone, or FindFirstIn could return one of them instead
        // of the new one.
        for (const auto& former : FindAllIn<BossStateMachine>(Scenes::Active())) DestroyNow(former->Object());
        Room().chosenBoss = boss;
        // Arbitrary entries, so that the last check can tell that PlaceBoss has emptied the list
        // even when no boss came.
        Room().removedColliderVerts = {1, 2};
        Room().PlaceBoss();
        return FindFirstIn<BossStateMachine>(Scenes::Active());
    };
    const Ref<ReplaceableEnemy> spot = Make<ReplaceableEnemy>();
    spot->replacedEnemyPrefab = original;
    spot->SetPosition({7, 1});
    const Ref<BossStateMachine> boss = place(DamageSource::BossSpider01);
    EXPECT_EQ(boss->Position(), Vec3(7, 1));
    EXPECT_EQ(boss->Name(), original->name);

    ExpectedErrors errors{"No boss available"};
    // The first call has used up the spot, so the same boss now appears at the centre of the room.
    EXPECT_EQ(place(DamageSource::BossSpider01)->Position(), Vec3(Room().description.center));
    // NumElements is no kind of boss, so there is nothing to place and the result is null.
    EXPECT_FALSE(place(DamageSource::NumElements));
    EXPECT_TRUE(Room().removedColliderVerts.empty());
}

TEST_F(RoomSetupTest, AnEnemyIsSwappedOnlyForOneThatExistsAndThatTheRoomCanBear) {
    using enum DamageSource;
    Room().RestoreSceneState();
    World::FindInstance()->worldSubIndex = 2;
    const int worse = Templates::Find("W01_Skeleton_03")->GetComponent<DamageableObjectEnemy>()->threatLevel;
    const struct {
        DamageSource offered;
        int mostThreat;
        // The drawn skeleton counts 1 and leaves when it is swapped, so a limit of exactly `worse`
        // admits the other one and `worse - 1` doesn't. A Saw is refused in spite of the generous
        // limit, which leaves the existence of such an enemy as the reason.
        DamageSource met;
    } cases[] = {{Skeleton03, worse, Skeleton03}, {Skeleton03, worse - 1, Skeleton01}, {Saw, 99, Skeleton01}};
    for (const auto& each : cases) {
        SceneObject& drawn = PutAhead("W01_Skeleton_01", 9)->Object();
        const Vec3 place = drawn.Position();
        drawn.AddComponent<PersistentObject>()->SceneUniqueObjectID = 40;
        Offer(drawn, each.offered);
        // Each pass uses id 40 again, so what the pass before left in here must not count for the
        // next one.
        Room().replacedEnemies.clear();
        Room().threatLevel = 1;
        Room().maxThreatLevel = each.mostThreat;
        Room().ReplaceEnemies();
        ASSERT_EQ(Enemies().size(), 1u);
        EXPECT_EQ(Enemies()[0]->damageInfo.source, each.met);
        EXPECT_EQ(Enemies()[0]->Position(), place);
        // After a swap the total is the newcomer's threat alone: 1 - 1 + worse.
        EXPECT_EQ(Room().threatLevel, each.met == Skeleton03 ? worse : 1);
        DestroyNow(Enemies()[0]->Object());
    }
}

TEST_F(RoomSetupTest, ASwappedTurretKeepsItsPlaceAndItsAngles) {
    Room().RestoreSceneState();
    World::FindInstance()->worldSubIndex = 2;
    for (const auto& [name, kind] : {std::pair("W02_WallTurret_Left", DamageSource::W02AcidWallTurretLeft),
                                     std::pair("W02_MovinglTurret", DamageSource::W02RocketWallTurretMoving)}) {
        SceneObject& gun = PutAhead(name, 9)->Object();
        // The gun may hang below a mount, so place and removal go by the root; destroying just the
        // gun would leave the rest for the next pass.
        const Vec3 place = gun.Root()->Position();
        // Limits that this one turret was given by hand; a new turret made from its template
        // wouldn't have them unless they are carried over.
        gun.GetComponent<WallTurretShootingMachine>()->angleLimits = {-11, 22};
        gun.AddComponent<PersistentObject>();
        Offer(gun, kind);
        Room().replacedEnemies.clear();
        Room().ReplaceEnemies();
        ASSERT_EQ(Enemies().size(), 1u);
        const Ref<DamageableObjectEnemy> swapped = Enemies()[0];
        EXPECT_EQ(swapped->damageInfo.source, kind);
        EXPECT_EQ(swapped->Object().Root()->Position(), place);
        EXPECT_EQ(swapped->GetComponent<WallTurretShootingMachine>()->angleLimits[1], 22);
        DestroyNow(swapped->Object().Root());
    }
}

TEST_F(RoomSetupTest, StoredEnemiesComeBackAsTheyWereAndTheOthersStayDead) {
    // The factor of 2 shows whether restoring applies it a second time: initialHealth would then
    // be twice `whole`, and the 7 would not stay 7.
    GameMaster::gm->enemiesGlobalHealth = 2;
    const Ref<DamageableObjectEnemy> wounded = PutAhead("W01_Skeleton_01", 18);
    game.Frames(2);
    const int whole = wounded->Health;
    wounded->Health = 7;
    // A record is the kind, the enemy as JSON and its position, parted by asterisks.
    const std::string record = Join(int(DamageSource::Skeleton01), '*', ToJson(*wounded), "*(5, 2, 0)");
    // Written before a frame has passed, unlike the record above, yet this enemy must also end up
    // with the full health of one that has started.
    const std::string unmet = ToJson(*PutAhead("W01_Skeleton_01", -18));
    Room().RestoreSceneState();
    Room().restoredEnemies = true;
    // The first record has JSON that breaks off after the brace, the third has none of the fields,
    // and the last carries a further position. Bad records are reported and skipped without
    // costing the good ones: two enemies remain of the four entries.
    Room().enemiesStringsList = {"5*{*(0, 0, 0)", record, "3*{}*(0, 0, 0)", "5*" + unmet + "*(9, 2, 0)*(0, 0, 0)"};
    ExpectedErrors errors{"can't be restored"};
    Room().ReplaceEnemies();
    ASSERT_EQ(Enemies().size(), 2u);
    EXPECT_EQ(Enemies()[0]->Position(), Vec3(5, 2));
    game.Frames(2);
    EXPECT_EQ(Enemies()[0]->Health, 7);
    EXPECT_EQ(Enemies()[0]->initialHealth, whole);
    EXPECT_EQ(Enemies()[1]->Health, whole);
}

TEST_F(RoomSetupTest, StoredThingsOfARoomsOwnComeBackWithAllThatBelongsToThem) {
    World::FindInstance()->worldIndex = 2;
    const Ref<DamageableObjectEnemy> inPencil = PutAhead("UninkedSpitter", 9), beaten = PutAhead("UninkedSpitter", 25),
                                     barrel = PutAhead("FactoryAcidBarrel", 18);
    Room().RestoreSceneState();
    Room().restoredEnemies = true;
    // The flags are raised just for writing the record and lowered again below, so they can be
    // true at the end only if the record brought them back.
    inPencil->counted = inPencil->isNinjaContractTarget = true;
    Room().enemiesStringsList = {Join(Index(DamageSource::W03Alien01), '*', ToJson(*inPencil), "*(5, 2, 0)"),
                                 Join(Index(DamageSource::W02ExplosiveBarrelAcid), '*', ToJson(*barrel), "*(7, 2, 0)")};
    inPencil->counted = inPencil->isNinjaContractTarget = false; // as a new scene has it
    Room().ReplaceEnemies();
    // The room's own enemy is kept as the same object and filled from its record; the other one
    // has no record and is taken away as dead.
    ASSERT_TRUE(inPencil && !beaten);
    EXPECT_TRUE(inPencil->counted && inPencil->isNinjaContractTarget);
    std::multiset<DamageSource> kinds;
    for (const Ref<DamageableObjectEnemy>& enemy : Enemies()) kinds.insert(enemy->damageInfo.source);
    using enum DamageSource;
    // The drone has no record of its own, but must be there along with the enemies that have one.
    EXPECT_EQ(kinds, (std::multiset{W03Alien01, W03SmallShieldDrone, W02ExplosiveBarrelAcid}));
}

TEST_F(RoomSetupTest, SomeAliensOfTheHiveWaitInTeleports) {
    Room().RestoreSceneState();
    World::FindInstance()->worldIndex = kHive;
    constexpr int kAliens = 15;
    for (int i = 0; i < kAliens; ++i) PutAhead("W03_Alien_01", 20);
    Room().ReplaceEnemies();
    int waiting = 0;
    // Waiting aliens are inactive, so a plain search would miss them. The draw is random, hence
    // the bounds instead of a fixed number.
    for (const auto& alien : FindAllIn<DamageableObjectEnemy>(Scenes::Active(), Inactive::Include))
        waiting += alien->isInsideTeleport && !alien->Object().IsActive();
    EXPECT_TRUE(waiting > 0 && waiting < kAliens) << waiting;
}

TEST_F(RoomSetupTest, AStoredAlienWaitsInItsTeleportWhileTheHeroesAreAway) {
    World::FindInstance()->worldIndex = 2;
    const Ref<DamageableObjectEnemy> alien = PutAhead("W03_Alien_01", 20);
    Room().CreateTeleport(alien, true);
    game.Frames(2);
    Room().wasVisited = true;
    Room().StoreSceneState();
    game.Frames(1);
    // Storing the room must leave the waiting alien alive and hidden, so that it can still come
    // out once the hero is near.
    ASSERT_TRUE(alien);
    EXPECT_FALSE(alien->Object().IsActive());
    hero->SetPosition(alien->Position() - Vec3(6, 0));
    EXPECT_TRUE(game.Until([&] { return alien->Object().IsActive(); }));
}

TEST_F(RoomSetupTest, SomeAliensGetShieldsUnlessADroneGivesThem) {
    std::vector<Ref<DamageableObjectEnemy>> aliens;
    for (int i = 0; i < 4; ++i) {
        aliens.push_back(PutEnemy(9));
        // An ordinary enemy is passed off as an alien, since GenerateW03Shields is handed the list
        // directly.
        aliens.back()->damageInfo.source = DamageSource::W03Alien01;
        aliens.back()->Object().AddComponent<DependentOnObjectsEnemyShield>();
    }
    const auto mostShielded = [&] {
        int most = 0;
        // Each draw is random, so the greatest number of 30 draws is taken as the limit that the
        // room allows.
        for (int i = 0; i < 30; ++i) {
            Room().GenerateW03Shields(aliens);
            int shielded = 0;
            // The exchange reads the number and resets it at once; otherwise shields of earlier
            // draws would add up.
            for (const auto& alien : aliens) shielded += std::exchange(alien->numberOfShieldDrone, 0) > 0;
            most = std::max(most, shielded);
        }
        return most;
    };
    // One of four aliens at most in the small room, three in one of {2, 2} cells, and none as soon
    // as one of the four is a drone.
    EXPECT_EQ(mostShielded(), 1);
    Room().gridSize = {2, 2};
    EXPECT_EQ(mostShielded(), 3);
    aliens[0]->damageInfo.source = DamageSource::W03ShieldDrone;
    EXPECT_EQ(mostShielded(), 0);
}

TEST_F(RoomSetupTest, AClientGivesTheHostsNumberToTheNearestOfItsKindOnceThereIsOne) {
    const int kind = Templates::Find("W01_Skeleton_01")->GetComponent<PrefabInfo>()->projectUniquePrefabID;
    Room().objectIDsPendingAssignment = {{777, hero->Position() + Vec3(-9, 0), kind}};
    // It stands exactly where the host's enemy is, but is of another kind, so the first call must
    // leave the number pending.
    PutAhead("W01_Skeleton_03", -9)->objectID = -1;
    Room().TryToAssignPendingObjectIDs();
    // The number belongs 9 to the left of the hero: `near` is 3 away from there and `far` 18.
    const Ref<DamageableObjectEnemy> far = PutAhead("W01_Skeleton_01", 9), near = PutAhead("W01_Skeleton_01", -6);
    far->objectID = near->objectID = -1;
    Room().TryToAssignPendingObjectIDs();
    EXPECT_EQ(Room().syncedObjectsByID[777], near);
    EXPECT_TRUE(Room().objectIDsPendingAssignment.empty());
}
}
