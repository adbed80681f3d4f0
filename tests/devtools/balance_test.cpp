// How much guns, powers and enemies do, each measured alike. The tables are for whoever changes a number in content/:
//     build/tests/torvex_tests --gtest_also_run_disabled_tests --gtest_filter='*Balance*'
// The tests fail when one stands far outside the others.
#include "cast.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/input/scripted_input.h"
#include "fight_test.h"
#include "hero/powers/super_power.h"
#include "npcs/interactable_item.h"
#include "npcs/item_info.h"

namespace {
// Far more than a gun deals in a measurement, so the target outlives it and the health it has lost
// is the whole damage.
constexpr int kEndless = 10000000; // health

class BalanceTest : public FightTest {
protected:
    // Flattens the grouped templates into one list, in the order of the groups. What comes back
    // are the templates themselves, so make an item from one before a hero carries it. Every
    // catalogue entry needs an ItemInfo, because the filter reads it unchecked.
    static std::vector<Ref<SceneObject>> Catalogue(ItemType type) {
        std::vector<Ref<SceneObject>> items;
        for (const TemplateListWrapper& group : InteractableItem::Catalogue())
            std::ranges::copy_if(group.list, std::back_inserter(items), [&](const Ref<SceneObject>& item) {
                return item->GetComponent<ItemInfo>()->itemType == type;
            });
        return items;
    }
    static std::string Rarity(const Ref<SceneObject>& item) {
        return NameOf(item->GetComponent<ItemInfo>()->itemRarity);
    }
    void Take(const Ref<SceneObject>& item) const {
        InteractableItem::PickUpItem(InteractableItem::CreateItem(item, hero, true), hero, -1, true);
        hero->inventory->RecalculateModifiers();
    }
    // What a wall of flesh in front of the hero suffers, while `act` plays one tenth of a second after the other.
    float Damage(float ahead, float seconds, const std::function<void()>& act) {
        Stand(At("SpawnPoint_01"));
        const Ref<DamageableObjectEnemy> target = PutEnemy(ahead, kEndless);
        game.Frames(2);
        const Vec3 place = hero->Position();
        // The loop itself lets no time pass: `act` has to advance the game by about a tenth of a
        // second, or the rates worked out from the result are wrong. Twelve seconds make 120
        // calls.
        for (int tenth = 0; tenth < int(seconds * 10); ++tenth) {
            act();
            SessionData::FindInstance()->AddHP(hero, kEndless); // rockets hurt whoever shoots them
            hero->Object().SetPosition(place);                  // recoil would push him away
        }
        // Has to be read before the target is destroyed on the next line.
        const float dealt = float(kEndless - target->Health);
        DestroyNow(target->Object());
        // Without this wait a late shot could strike the next target and count towards the next
        // measurement.
        game.Seconds(2); // whatever still flies
        return dealt;
    }
};

TEST_F(BalanceTest, DISABLED_Guns) {
    Hands::MoveMouse({1200, 240});
    for (const Ref<SceneObject>& item : Catalogue(ItemType::Firearm)) {
        Take(item);
        const Ref<Firearm> gun = GunInHand(*hero);
        // A reference, so that the lambda below sees the switch to the rhythm mode further down
        // and fires accordingly.
        GameData::GameMode& mode = GameData::FindInstance()->gameMode;
        // The extra frame after the release lets the game see the trigger up before the next hold,
        // which a gun without rapidfire needs to shoot again. With rapidfire, release and next
        // hold follow each other without a frame between them.
        const auto shoot = [&] {
            game.Hold("Fire1");
            game.Seconds(0.1f);
            game.Release("Fire1");
            if (!gun->rapidfire || mode == GameData::GameMode::RhythmBased) game.Frames(1);
        };
        // Both are averages: 1200 health lost in twelve seconds comes out as 100 a second. The far
        // figure is printed but not tested.
        const float near = Damage(5, 12, shoot) / 12, far = Damage(15, 12, shoot) / 12;
        std::printf("%-18s %-10s panel %4d  near %4.0f  far %4.0f a second", item->name.c_str(), Rarity(item).c_str(),
                    gun->GetDPS(hero), double(near), double(far));
        if (item->GetComponent<ItemInfo>()->availableInRhythmBasedMode) {
            // The old mode is put back right after the measurement, before anything is expected,
            // so that the next gun is again measured in the usual mode.
            const GameData::GameMode before = std::exchange(mode, GameData::GameMode::RhythmBased);
            const float onBeat = Damage(5, 12, shoot) / 12;
            mode = before;
            std::printf("  on the beat %4.0f", double(onBeat));
            // The tolerance is half the normal rate: a gun that does 80 a second may do 40 to 120
            // on the beat.
            EXPECT_NEAR(onBeat, near, near / 2) << item->name;
        }
        std::printf("\n");
        EXPECT_GT(near, 40) << item->name;
        EXPECT_LT(near, 130) << item->name;
    }
}

TEST_F(BalanceTest, DISABLED_GrenadesAndPowers) {
    Hands::MoveMouse({1200, 240});
    for (const ItemType type : {ItemType::Grenade, ItemType::SuperPower})
        for (const Ref<SceneObject>& item : Catalogue(type)) {
            const bool isGrenade = type == ItemType::Grenade;
            Take(item);
            game.Seconds(0.2f);
            // The flag doubles as the slot: 0 holds the power and 1 the grenade, which matches the
            // buttons SuperPower1 and SuperPower2 below. One usage is granted, so the figure is
            // for a single use.
            hero->superPowers.at(isGrenade)->availableUsages = 1;
            bool isUsed = false;
            // The button is pressed in the first tenth; later calls just let time pass, so that
            // lingering effects count too. The result is a total and isn't divided by the seconds.
            const float damage = Damage(8, isGrenade ? 8 : 25, [&] {
                if (!std::exchange(isUsed, true)) game.Press(isGrenade ? "SuperPower2" : "SuperPower1");
                game.Seconds(0.1f);
            });
            std::printf("%-18s %-10s %5.0f in one use\n", item->name.c_str(), Rarity(item).c_str(), double(damage));
            // In the hive a helper does four times that, and its mini-bosses have 6000 health.
            EXPECT_LT(damage, isGrenade ? 150 : 500) << item->name;
        }
}

// Each stands before a hero who doesn't move.
TEST(EnemyBalanceTest, DISABLED_Enemies) {
    constexpr float kWatched = 20; // seconds
    for (const CastMember& member : WholeCast()) {
        GameBench game;
        game.Start(Join("W0", member.book, "_PracticeRoom_Stage"));
        game.Seconds(1);
        CurrentRoom()->eliteEnemiesCount = 1; // so that nobody is one by chance
        // Set before the enemy is made, so that the table shows plain values without a global
        // factor.
        GameMaster::gm->enemiesGlobalHealth = GameMaster::gm->enemiesGlobalDamage = 1;
        const Ref<PlatformerCharacter2D> hero = SessionData::FindInstance()->player;
        const Vec3 middle = hero->Position();
        const float side = member.place == CastMember::LeftWall ? -1.f : 1.f;
        const Ref<DamageableObjectEnemy> enemy =
            Instantiate(Level::GetReplacementForIndex(member.kind), member.SpotOnStage(middle, side))
                ->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo);
        CurrentRoom()->enemiesOnLevel.push_back(enemy);
        game.Frames(2);
        const int health = enemy->Health, threat = enemy->threatLevel;
        int lost = 0, most = 0;
        // Health is refilled after each look, so the gap to the maximum is what was lost since the
        // last one. Hits of 10 and 15 between two looks count as one blow of 25. Putting the hero
        // back undoes any push, which would change the distance. Returning false keeps Until going
        // for the whole time.
        const auto watch = [&] {
            const int blow = hero->playerData.MaxHealth - hero->playerData.Health;
            lost += blow;
            most = std::max(most, blow);
            hero->playerData.Health = hero->playerData.MaxHealth;
            hero->ResetMovement();
            hero->SetPosition(middle);
            return false;
        };
        game.Until(watch, kWatched);
        const float harm = float(lost) / kWatched;
        std::printf("%-26s threat %d  health %4d  hurts %4.1f a second, %3d at once\n", NameOf(member.kind).c_str(),
                    threat, health, double(harm), most);
        // At 20 seconds the limit of 14 means that the hero must lose less than 280 health
        // altogether.
        EXPECT_LT(harm, 14) << NameOf(member.kind);
        EXPECT_LT(most, 50) << NameOf(member.kind);
    }
}
}
