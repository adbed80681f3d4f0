/*
 * Uses the hero's powers in a running game and leaves results for a person to look at: pictures of
 * moments in mid-effect, and printed lines that begin with ZZ. Look takes the pictures, LookSteady
 * counts allocations while powers stay active, LookEnd prints what remains after a death, a
 * restart and a return to the menu, and LookPair watches the second gun of a pair. Give places a
 * power in slot 0 and Use sets it off, so that order matters throughout.
 */
#include "hero/powers/powers_test.h"
#include "hero/powers/granades.h"
#include "hero/powers/target_enemies.h"
#include "common/gameplay_tools.h"
#include "core/time_manager.h"
#include "allocations.h"
static void pic(std::string n) { Engine::SavePicture("/work/team/pics/powers/" + n + ".png"); }
TEST_F(PowersTest, Look) {
    PutAhead("PracticeDummy", 10); PutAhead("PracticeDummy", -9);
    Use(hero->superPowers[0]); game.Seconds(0.5f); pic("r_ice"); game.Seconds(6);
    for (std::string n : {"Cluster", "Shrapnel", "Ice"}) {
        Give(n + "Grenade");
        if (n == "Ice") hero->GetComponent<Granades>()->EnableSuperGrenade(true);
        Use(hero->superPowers[1], {8, 0.5f});
        // The wait picks the moment of the effect: 0.5 s for Cluster, 0.13 s for Ice, 0.33 s for
        // Shrapnel. Cluster gets a second picture 0.45 s later.
        game.Seconds(n == "Cluster" ? 0.5f : n == "Ice" ? 0.13f : 0.33f); pic("r_" + n + "1");
        game.Seconds(0.45f); if (n == "Cluster") pic("r_" + n + "2");
        game.Seconds(4);
    }
    auto second = Join();
    Give("OverchargePower"); Give("AutoDronePower", second);
    Use(hero->superPowers[0]); Use(second->superPowers[0]);
    game.Hold("Horizontal", -1); game.Seconds(0.4f); game.Release("Horizontal"); game.Seconds(0.5f); pic("r_coop");
}
TEST_F(PowersTest, LookSteady) {
    // The first second passes before the count is read, so that the start of a power is left out
    // and only two steady seconds are measured.
    auto count=[&](const char* w){ game.Seconds(1); size_t b = Allocations(); game.Seconds(2); printf("ZZ %s %zu\n", w, Allocations() - b); };
    count("base"); Give("OverchargePower"); Use(hero->superPowers[0]); count("rage"); Give("AutoDronePower"); Use(hero->superPowers[0]); count("drone");
    // The condition makes Give finish before superPowers[0] is read, so Use gets the new power.
    Use(Give("AutoTurretPower") ? hero->superPowers[0] : nullptr, {-10, 3}); game.Seconds(2);
    for (auto t : FindAll<TargetEnemies>()) printf("ZZ turret %f %f hero %f %f\n", t->Position().x, t->Position().y, hero->Position().x, hero->Position().y);
    Give("AutoDronePower"); Use(hero->superPowers[0]); game.Seconds(2);
    size_t a = Allocations(); game.Seconds(2); printf("ZZ alloc %zu\n", Allocations() - a);
}
TEST_F(PowersTest, LookEnd) {
    for (auto n : {"BulletTimePower", "AutoDronePower", "AutoTurretPower"}) {
        hero = SessionData::FindInstance()->player;
        Give(n); Use(hero->superPowers[0]); game.Press("SuperPower2"); game.Seconds(0.5f);
        hero->DamagePlayer(5000, {}, {}); game.Seconds(5);
        GameplayTools::CleanGame(); GameplayTools::RestartGameCutScene(0, true); game.Seconds(4);
        printf("ZZ helpers %zu bt %f grenades %d kind %d dead %d\n", FindAll<TargetEnemies>(Inactive::Include).size(), GameMaster::gm->timeManager->bulletTimeModifier, hero->superPowers[1]->availableUsages, int(hero->superPowers[0]->kind), hero->isDead);
    }
    Give("AutoDronePower"); Use(hero->superPowers[0]); game.Seconds(0.5f);
    GameplayTools::QuitGameAndGotoMenu(false, true); game.Seconds(4);
    printf("ZZ helpers %zu\n", FindAll<TargetEnemies>(Inactive::Include).size());
}
TEST_F(PowersTest, LookPair) {
    hero->ChangeWeaponTo(Instantiate(PrefabReference::GetPrefab("SMG")));
    game.Seconds(0.3f);
    auto& guns = hero->playerWeaponController->firearms;
    printf("ZZ guns %zu\n", guns.size());
    // guns[1] is read below, which needs at least two firearms.
    if (guns.size() < 2) return;
    game.Press("SuperPower2"); game.Seconds(0.1f); printf("ZZ on %d\n", guns[1]->Object().IsActive());
    game.Seconds(0.4f); printf("ZZ on %d\n", guns[1]->Object().IsActive());
}
