/*
 * Checks that what a hero takes from a Package works in his hands. Items are made by the box with
 * CreateItem, handed over with Accept, and then judged by the hero's health, his inventory's
 * modifiers or the damage done to an enemy. The box must know its hero before Accept is called.
 */
#include "combat/gun_test.h"
#include "npcs/item_info.h"
#include "npcs/packages/package.h"

namespace {
class HandOverTest : public GunTest {
protected:
    // Each item of that type comes out of a box, and is used on an enemy after the box has gone.
    void ExpectAllToHurt(ItemType type, const char* action, float distance, float seconds) {
        constexpr int kHealth = 100000;
        const Vec3 place = hero->Position();
        const InteractableItem::Items& all = InteractableItem::Catalogue().at(Index(type)).list;
        // With an empty list the loop would not run and the test would pass without trying
        // anything.
        ASSERT_FALSE(all.empty());
        for (const Ref<SceneObject>& original : all) {
            const Ref<Package> box = game.Put<Package>("Package", Vec2(place));
            box->player = hero;
            box->Accept(box->CreateShopItem(box->CreateItem(original)));
            DestroyNow(Ref<SceneObject>(box->Object()));
            // Back to the same spot with full health, so that one weapon's effects do not spoil
            // the next one's round.
            Stand(place);
            hero->playerData.Health = hero->playerData.MaxHealth;
            EXPECT_TRUE(hero->inventory->GetItemByType(type)->name.starts_with(original->name));

            const Ref<DamageableObjectEnemy> enemy = PutEnemy(distance, kHealth);
            game.Press(action);
            game.Seconds(seconds);
            EXPECT_LT(enemy->Health, kHealth) << original->name;
            DestroyNow(Ref<SceneObject>(enemy->Object()));
        }
    }
};

TEST_F(HandOverTest, WhoChangesArmourKeepsHisShareOfHealth) {
    const Ref<Package> box = game.Put<Package>("Package", Vec2(hero->Position()));
    const Ref<SceneObject> original = InteractableItem::Catalogue().at(Index(ItemType::Body)).list[0];
    box->player = hero;
    // At half health, armour of 20 gives 60 of 120, then 30 gives 65 of 130. The second 30 changes
    // nothing, which shows that the old bonus is replaced and not added to.
    for (const int share : {1, 2}) {
        hero->playerData.Health = hero->playerData.MaxHealth / share;
        for (const int health : {20, 30, 30}) {
            const Ref<SceneObject> armour = box->CreateItem(original);
            armour->GetComponent<ItemInfo>()->properties = {{Modifier::BonusHealth, float(health)}};
            box->Accept(armour);
            EXPECT_EQ(hero->playerData.MaxHealth, 100 + health);
            EXPECT_EQ(hero->playerData.Health, hero->playerData.MaxHealth / share);
        }
    }
}

TEST_F(HandOverTest, AGunsEffectCountsAsSoonAsItIsTaken) {
    const Ref<Package> box = game.Put<Package>("Package", Vec2(hero->Position()));
    box->player = hero;
    const Ref<SceneObject> gun = box->CreateItem(PrefabReference::GetPrefab("SMG"));
    gun->GetComponent<ItemInfo>()->properties = {{Modifier::FireRate, 12}};
    box->Accept(gun);
    // Read straight after Accept, with no frame in between.
    EXPECT_EQ((*hero->inventory)[Modifier::FireRate], 12);
}

TEST_F(HandOverTest, EveryMeleeWeaponStrikes) {
    ExpectAllToHurt(ItemType::Melee, "Melee", 2, 1);
}

TEST_F(HandOverTest, EveryGrenadeExplodes) {
    // Farther away and longer than a blow, as a grenade has to fly and go off before the enemy's
    // health is read.
    ExpectAllToHurt(ItemType::Grenade, "SuperPower2", 9, 3);
}
}
