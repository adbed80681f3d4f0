#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "engine/input/scripted_input.h"
#include "engine/render/camera.h"
#include "fight_test.h"
#include "npcs/item_info.h"
#include "pictures.h"

#include <set>

namespace {
class RangeTest : public FightTest {
protected:
    void SetUp() override { SetUpIn("Range"); }

    void TakeEach(const std::function<void()>& tryOut) {
        for (const Ref<SceneObject>& shelf : FindObject("__Gameplays")->Children()) {
            if (!shelf || shelf->name != "PracticeShelf") continue;
            for (const Ref<SceneObject>& stand : shelf->Children()) {
                Stand(stand->Position());
                game.Press("Use2");
                game.Frames(3);
                tryOut();
            }
        }
    }
};

TEST_F(RangeTest, EveryKindOfGunIsThereAndHurtsWhatItIsAimedAt) {
    std::set<WeaponType> tried;
    const Vec3 line = At("SpawnPoint_01");
    const char* pictures = std::getenv("RANGE_PICTURES"); // a folder, for a strobe picture of each gun
    TakeEach([&] {
        const WeaponType kind = hero->playerWeaponController->firearms.at(0)->weaponType;
        if (!tried.insert(kind).second) return;
        for (const auto& element : hero->inventory->GetAllItemsOfTypeOther()) hero->inventory->Remove(element);
        hero->inventory->RecalculateModifiers();
        Stand(line);
        game.Seconds(0.5f);
        Hands::MoveMouse(Camera::Main()->WorldToScreen(line + Vec3(10, 2)));
        const std::vector<Ref<DamageableObjectEnemy>> targets = FindAll<DamageableObjectEnemy>();
        for (const auto& target : targets) target->lastDamageInfo = {};
        const auto isHurt = [](const auto& target) {
            return target && target->lastDamageInfo.source == DamageSource::Player;
        };
        game.Hold("Fire1");
        pictures ? SaveExposure(game, Join(pictures, "/", NameOf(kind), ".png"), 1.5f, 10) : game.Seconds(1.5f);
        game.Release("Fire1");
        EXPECT_TRUE(game.Until([&] { return std::ranges::any_of(targets, isHurt); }, 3)) << NameOf(kind);
        game.Seconds(pictures ? 5 : 2); // the dummies stand up again
    });
    EXPECT_EQ(tried.size(), 21u);
    EXPECT_EQ(hero->playerWeaponController->firearmsInBackpack.size(), 1u);
}

TEST_F(RangeTest, WhateverIsTakenCanBeUsedAtOnce) {
    TakeEach([&] {
        for (const char* action : {"Melee", "SuperPower1", "SuperPower2", "Swap Weapons"}) game.Press(action);
        game.Seconds(0.4f);
        hero->playerData.Health = hero->playerData.MaxHealth;
    });
    game.Seconds(12);
    EXPECT_FALSE(hero->isDead);
    EXPECT_EQ(hero->inventory->GetAllItemsOfTypeOther().size(), 1u);
}
}
