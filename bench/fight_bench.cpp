/*
 * Builds one crowded fight and times either its whole frames or only the preparing of its picture.
 * The constructor of FullFight sets the scene and plays 900 frames, so the loops start in the
 * thick of it. Each Frame sets the heroes' input and refills the missing shots before the game
 * moves on. Fight also counts allocations and fails if a hero or an enemy has gone by the end.
 */
#include "allocations.h"
#include "combat/damageable_object_enemy.h"
#include "combat/gameplay_tools.h"
#include "combat/projectiles/ammo.h"
#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/physics/body.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "engine/render/renderer.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/hand_over.h"
#include "hero/powers/super_power.h"

#include <benchmark/benchmark.h>

namespace {
// No rocket soldier: he blows up when he is touched, whatever his health.
constexpr const char* kKinds[] = {"W01_Skeleton_01",  "W01_Skeleton_03", "W02_Soldier_01",    "W02_HeavyGunner_01",
                                  "W03_Alien_01",     "W03_Alien_02",    "W03_AlienLaser_01", "W01_Wasp_04",
                                  "W02_Jetpacker_01", "W03_Drone_02",    "W01_Spider_02",     "W02_SpiderBot_01"};
constexpr const char* kTraps[] = {"JungleVent",  "JungleCannon",  "JungleFloorTrap",
                                  "FactoryVent", "FactoryCannon", "HiveFloorTrap"};
constexpr const char* kPowers[] = {"AutoTurretPower",  "AutoDronePower",  "IceBlastPower",
                                   "HealingTimePower", "OverchargePower", "BulletTimePower"};
constexpr size_t kEnemies = 40, kProjectiles = 400;
constexpr int kParticles = 1000;

// The measure of the whole game: two heroes who run and shoot, 40 enemies who shoot back and can't die, six traps, and
// on top of what these make 400 projectiles and 1000 particles, under the HUD.
class FullFight {
public:
    explicit FullFight(bool hasEverything) : hasEverything_(hasEverything) {
        game_.Start("W01_PracticeRoom_Flat");
        game_.Frames(5);
        GameMaster::SetCoopActive(true, {}, false);
        for (size_t i = 0; i < kEnemies; ++i) {
            // A row 1.5 apart, from -30 for the first to 28.5 for the last of the 40, at the
            // height of the first hero.
            const Vec2 place{-30 + 1.5f * float(i), Heroes()[0]->Position().y};
            enemies_.push_back(game_.Put<DamageableObjectEnemy>(kKinds[i % std::size(kKinds)], place));
            enemies_.back()->Health = 10'000'000;
        }
        // Six traps 9 apart, from 22 left of the first hero to 23 right of him.
        for (size_t i = 0; i < std::size(kTraps); ++i)
            game_.Put(kTraps[i], Heroes()[0]->Position() + Vec3(9 * float(i) - 22, 0));
        ofHeroes_.original = PrefabReference::GetPrefab("RevolverBullet");
        ofEnemies_.original = PrefabReference::GetPrefab("SpatSeed");
        ParticleSystem& dust = *SceneObject::Make("Dust")->AddComponent<ParticleSystem>();
        dust.sprites = {Asset<Sprite>("effects/dust/dust")};
        dust.loop = true;
        dust.rate = kParticles;
        dust.speed = {2, 12};
        for (int i = 0; i < 900; ++i) Frame(); // until everybody attacks and the pools are full
    }

    // With fewer of them a frame has less to do, and its time would look better than it is.
    bool IsWhole() const { return Heroes().size() == 2 && std::ranges::count(enemies_, nullptr) == 0; }

    void Frame() {
        for (const Ref<PlatformerCharacter2D>& hero : Heroes()) Steer(*hero);
        // A slot is filled again once its shot is gone or switched off, so the game's step starts
        // with all 400 in flight.
        for (size_t i = 0; i < kProjectiles; ++i)
            if (!shots_[i] || !shots_[i]->IsActive()) Shoot(i);
        // Comes round every 30 frames, in the warm-up too, so the timed frames don't meet fire and
        // powers for the first time.
        if (hasEverything_ && frame_ % 30 == 0) Escalate();
        game_.Frames(1);
        ++frame_;
    }

private:
    // The heroes and the enemies have one each, so the prefab and the pool number stay together
    // from shot to shot.
    struct Bullets {
        Ref<SceneObject> original;
        int pool = -1;
    };

    static const std::vector<Ref<PlatformerCharacter2D>>& Heroes() { return SessionData::FindInstance()->alivePlayers; }

    void Steer(PlatformerCharacter2D& hero) {
        // Whole-number division turns a hero round every 90 frames. In frame 0 player 0 goes left
        // and player 1 right, and in frame 90 they change over.
        const float way = (frame_ / 90 + hero.playerIndex) % 2 ? 1.f : -1.f;
        // Set anew in each frame, so the damage of a long fight can't add up.
        hero.playerData.Health = hero.playerData.MaxHealth = 10'000;
        game_.Hold("Horizontal", way, hero.playerIndex);
        game_.Hold("AimX", way, hero.playerIndex);
        game_.Hold("Fire1", 1, hero.playerIndex);
        // Held for 10 frames and let go for 40, so that there is a new press every 50 frames.
        game_.Hold("Jump", frame_ % 50 < 10, hero.playerIndex);
    }

    // Half of them the heroes'. They cross the air above the fight, and some come down into it.
    void Shoot(size_t slot) {
        const bool isHeroes = slot % 2 == 0;
        Bullets& bullets = isHeroes ? ofHeroes_ : ofEnemies_;
        const Vec2 place{Random(-30.f, 30.f), Random(-4.f, 9.f)};
        shots_[slot] =
            GameplayTools::InstantiateOrRestoreAmmoObject(bullets.original, place, Rotation(0), bullets.pool);
        // Slots 0 and 1 fly right, 2 and 3 left, and so on. As even slots are the heroes', both
        // sides shoot both ways.
        shots_[slot]->GetComponent<Body>()->velocity = {slot % 4 < 2 ? 15.f : -15.f, Random(-6.f, 3.f)};
        if (isHeroes) shots_[slot]->GetComponent<Ammo>()->sourcePlayer = Heroes()[0];
    }

    // Everybody burns or is poisoned, and the heroes go through their powers faster than these end, with a grenade each
    // time.
    void Escalate() {
        const DamageInfo hit{.source = DamageSource::Player};
        for (size_t i = 0; i < kEnemies; ++i) i % 2 ? enemies_[i]->Ignite(5, 10, hit) : enemies_[i]->Poison(5, 10, hit);
        // The hero changes every 30 frames and the power with him: frame 60 gives the first hero
        // kPowers[2], frame 90 the second one kPowers[3].
        PlatformerCharacter2D& hero = *Heroes()[size_t(frame_ / 30 % 2)];
        HandOver(hero, PrefabReference::GetPrefab(kPowers[size_t(frame_ / 30) % std::size(kPowers)]));
        // Must come before the presses below, so that a power used up earlier has a usage again.
        for (const Ref<SuperPower>& power : hero.superPowers) power->availableUsages = 1;
        for (const char* action : {"SuperPower1", "SuperPower2"}) game_.Press(action, hero.playerIndex);
    }

    // Declared first and so destroyed last, after the references to its objects below.
    GameBench game_;
    const bool hasEverything_;
    std::vector<Ref<DamageableObjectEnemy>> enemies_;
    std::array<Ref<SceneObject>, kProjectiles> shots_;
    Bullets ofHeroes_, ofEnemies_;
    int frame_ = 0;
};

void Fight(benchmark::State& state, bool hasEverything) {
    FullFight fight(hasEverything);
    // Read after the fight is built, so the warm-up's allocations don't count. The counter is the
    // average for one frame.
    const size_t before = Allocations();
    for (auto _ : state) fight.Frame();
    state.counters["allocations"] = double(Allocations() - before) / double(state.iterations());
    if (!fight.IsWhole()) state.SkipWithError("somebody is missing");
}
// 360 frames are four runs of 90 in alternating directions and, in the second benchmark, twelve
// rounds of Escalate. The fixed count also spares the library's trial runs, each of which would
// play the 900 frames of warm-up again.
BENCHMARK_CAPTURE(Fight, Full, false)->Iterations(360)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Fight, WithFirePoisonAndPowers, true)->Iterations(360)->Unit(benchmark::kMillisecond);

// Up to the last call to the graphics card.
void FightPicture(benchmark::State& state) {
    FullFight fight(true);
    for (auto _ : state) {
        state.PauseTiming();
        // The fight must go on for the picture to change, but its time is kept out.
        fight.Frame();
        state.ResumeTiming();
        Renderer::Prepare();
    }
}
BENCHMARK(FightPicture)->Iterations(120)->Unit(benchmark::kMillisecond);
}
