#pragma once
#include "bosses/boss_state_machine.h"
#include "combat/damageable_object_enemy.h"
#include "core/run/session_data.h"
#include "devtools/quick_start.h"
#include "devtools/self_play/self_player.h"
#include "engine/time.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "world/world.h"

// One fight as `--boss` starts it, for tests, pictures and benchmarks.
class BossFight {
public:
    // It ends with the boss's card open. `prepare` may change the profile or add a hero before the room is loaded.
    explicit BossFight(DamageSource kind, uint64_t seed = 1, const std::function<void()>& prepare = {})
        : game(GameBench::Everything, seed) {
        game.Start(QuickStart::kQuickestRoom);
        game.Frames(2);
        if (prepare) prepare();
        QuickStart::BossFight(kind);
        game.Until([] { return World::FindInstance()->isDoneLoading; });
        game.Seconds(1);
        room = World::FindInstance()->currentLevel;
        hero = SessionData::FindInstance()->player;
        machines = FindAllIn<BossStateMachine>(*room->loadedScene);
    }

    void CloseCard() {
        for (int presses = 0; presses < 40 && Time::Scale() == 0; ++presses) {
            game.Press("Submit");
            game.Seconds(0.3f);
        }
    }

    void Heal() const { SessionData::FindInstance()->AddHP(hero, hero->playerData.MaxHealth); }

    // One frame in which the game plays itself. False once it has won and taken the reward, or has failed.
    bool Play() {
        if (!player) player.emplace(SelfPlayOptions{.staysInRoom = true});
        player->Play();
        game.Frames(1);
        if (room->HasBoss()) seconds += Time::Delta();
        return !player->IsOver();
    }

    // Of a pair, what both have together.
    float HealthShare() const {
        float sum = 0;
        for (const Ref<BossStateMachine>& machine : machines)
            if (machine && machine->Body()) sum += std::max(0.f, machine->HealthShare());
        return sum / float(machines.size());
    }

    GameBench game;
    std::shared_ptr<Level> room;
    Ref<PlatformerCharacter2D> hero;
    std::vector<Ref<BossStateMachine>> machines;
    std::optional<SelfPlayer> player;
    float seconds = 0; // that the self-playing hero has fought
};
