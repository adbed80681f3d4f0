/*
 * Gives a hero potions, kits and grenades in a practice room and checks their effect, the slots on
 * the HUD and the counters that limit further drops. Things reach him by three ways: Drop lays one
 * beside him, PickUpItem hands him a bought one, and Kill runs the shared spawner. ActivePotions
 * and ActualPotionsActiveOnPlayers are kept in the session's stats, and many tests check that they
 * go back to 0 when a potion ends or its hero goes. Tests that need a stored run start one and
 * fetch the hero again.
 */
#include "combat/damageable_object_enemy.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/physics/body.h"
#include "hazards/consumable.h"
#include "hazards/spawn_consumables_on_destroy.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/interactable_item.h"
#include "npcs/inventory.h"
#include "run_tools.h"
#include "ui/hud/hit_number.h"
#include "ui/hud/in_game_ui.h"

#include <gtest/gtest.h>

namespace {
class ConsumableTest : public testing::Test {
protected:
    GameBench game;
    Ref<PlatformerCharacter2D> hero;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Plain");
        game.Seconds(1);
        hero = SessionData::FindInstance()->player;
    }

    // Half a second is enough for the hero to take what he can use, so its effect can be checked
    // as soon as this returns. What he has no room for, such as grenades when he is full, stays
    // lying and can be used through the reference.
    Ref<Consumable> Drop(std::string_view name) {
        const int slot = PrefabReference::GetPrefab(name)->GetComponent<PrefabInfo>()->projectUniquePrefabID;
        const Ref<Consumable> dropped =
            SpawnConsumablesOnDestroy::InstantiateConsumable(slot, hero->Position() + Vec3(2, 1));
        game.Seconds(0.5f);
        return dropped;
    }
    // The spawner is called directly, so no enemy has to die, and no frame passes between the
    // kills.
    void Kill(int count) const {
        for (int i = 0; i < count; ++i)
            PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance->OnDestroyCustom(hero->Object(), hero);
    }
    static int& Stat(StatsNames name) { return SessionData::FindInstance()->heroStats[name]; }
    float Item(Modifier modifier) const { return (*hero->inventory)[modifier]; }
    auto SlotsShown() const {
        return std::ranges::count_if(game.The<InGameUI>()->potionInterfaceObjects, [](const Ref<SceneObject>& slot) {
            return slot->GetComponent<Animator>()->GetBool("Visible");
        });
    }
};

TEST_F(ConsumableTest, PotionsOfOneKindAddUpAndElementsReplaceEachOther) {
    Drop("IcePotion");
    Drop("IcePotion");
    // The second potion adds time and not strength: the value stays at 100, in one slot.
    EXPECT_EQ(Item(Modifier::FreezingPotion), 100);
    EXPECT_EQ(SlotsShown(), 1);

    Drop("FirePotion");
    Drop("InkPotion");
    // Fire takes the place of ice, while ink is no element and keeps a slot of its own beside it.
    EXPECT_EQ(Item(Modifier::FreezingPotion), 0);
    EXPECT_EQ(SlotsShown(), 2);
    // Fire was dropped about 28 s before the next checks and still works on the time taken over
    // from the two ice potions. Ink, dropped half a second later with only its own time, has
    // ended.
    game.Seconds(27);
    EXPECT_EQ(Item(Modifier::BonusBaseInk), 0);
    EXPECT_EQ(Item(Modifier::IgnitePotion), 100) << "it has the time of all three";
    game.Seconds(2);
    EXPECT_EQ(Item(Modifier::IgnitePotion), 0);
    EXPECT_EQ(SlotsShown(), 0);
    EXPECT_EQ(Stat(StatsNames::ActualPotionsActiveOnPlayers), 0);
}

TEST_F(ConsumableTest, ABoughtPotionWorksAndJoinsOneOfItsKind) {
    for (int bought = 0; bought < 2; ++bought) {
        InteractableItem::PickUpItem(game.Put("IcePotion", {50, 50}), hero, -1, false);
        game.Frames(3);
        // The value is 100 after the first and after the second, so a bought potion doesn't double
        // the effect either.
        EXPECT_EQ(Item(Modifier::FreezingPotion), 100);
        EXPECT_EQ(SlotsShown(), 1);
    }
}

TEST_F(ConsumableTest, APotionDrunkBesideAFriendIsOnTheHudOnceHeHasLeft) {
    GameMaster::SetCoopActive(true, {}, false);
    InteractableItem::PickUpItem(game.Put("IcePotion", {50, 50}), hero, -1, false);
    game.Frames(3);
    // With a friend in the game no slot is shown, though the potion works. It has to appear once
    // he has left, without being drunk again.
    EXPECT_EQ(SlotsShown(), 0);
    GameMaster::SetCoopActive(false, {}, false);
    game.Frames(3);
    EXPECT_EQ(SlotsShown(), 1);
}

TEST_F(ConsumableTest, AKitHealsNobodyWhoseOwnDeviceTellsOfIt) {
    for (const bool isLocal : {true, false}) {
        hero->isLocalPlayer = isLocal;
        hero->playerData.Health = 40;
        Drop("MedKit");
        // The kit is worth 15, so 40 becomes 55 on the hero's own device and stays 40 for a hero
        // who is played on another.
        EXPECT_EQ(hero->playerData.Health, isLocal ? 55 : 40);
    }
}

TEST_F(ConsumableTest, TheAmountRisesBelowTheKitsName) {
    hero->playerData.Health = 40;
    Drop("MedKit");
    game.Seconds(0.2f);
    const std::vector<Ref<HitNumber>> signs = FindAll<HitNumber>();
    ASSERT_EQ(signs.size(), 2u);
    const auto amount = std::ranges::find(signs, "+15", &HitNumber::txt);
    ASSERT_NE(amount, signs.end());
    // There are exactly two signs, so the comparison gives the index of the other one: 1 if the
    // amount comes first, otherwise 0.
    const Ref<HitNumber>& name = signs[amount == signs.begin()];
    // With the same speed the two signs keep their distance while they rise.
    EXPECT_EQ((*amount)->randSpeed, name->randSpeed);
    EXPECT_GT(name->Position().y, (*amount)->Position().y + 1);
}

TEST_F(ConsumableTest, KitsThatWereUsedNoLongerHoldBackOtherDrops) {
    const auto spawner = PrefabReference::GetInstance()->spawnConsumablesOnDestroyInstance;
    spawner->consumablesPrefabs = {PrefabReference::GetPrefab("MedKit"), PrefabReference::GetPrefab("BigMedKit")};
    SessionData::FindInstance()->ReduceHP(hero, 90);
    const int hurt = hero->playerData.Health;
    Kill(200);
    // No frame has passed since the kills, so nothing is picked up yet and the limit shows: 200
    // kills leave 3.
    EXPECT_EQ(FindAllIn<Consumable>(Scenes::Active()).size(), 3u);
    game.Seconds(1);
    EXPECT_EQ(hero->playerData.Health, hurt + 3 * 15) << "the large one needs the skill";
    EXPECT_EQ(Stat(StatsNames::ActivePotions), 0);
    EXPECT_FALSE(GameData::FindInstance()->achievements[Index(GameData::AchievementName::Addicted)].conditionMet);
    // Once the three are used up the count is back at 0, and a single kill can drop something
    // again.
    Kill(1);
    EXPECT_EQ(Stat(StatsNames::ActivePotions), 1);
}

TEST_F(ConsumableTest, APotionInAHeroWhoIsGoneHoldsBackNoOthers) {
    Drop("IcePotion");
    // Without this the zeros below would also pass if the potion had never been taken.
    ASSERT_EQ(Stat(StatsNames::ActualPotionsActiveOnPlayers), 1);
    hero->Object().SetActive(false);
    for (const StatsNames count : {StatsNames::ActivePotions, StatsNames::ActualPotionsActiveOnPlayers})
        EXPECT_EQ(Stat(count), 0);
}

TEST_F(ConsumableTest, AContinuedRunHasNeitherItsPotionsNorTheirCount) {
    game.StartRun(0, 1);
    // StartRun has replaced the session the fixture began with, so Drop needs the hero of the new
    // one.
    hero = SessionData::FindInstance()->player;
    Drop("IcePotion");
    Drop("InkPotion");
    EXPECT_EQ(Stat(StatsNames::ActualPotionsActiveOnPlayers), 2);
    RunTools::GoTo(game, RunTools::RoomsNextTo(*RunTools::TheWorld().currentLevel)[0]);
    ASSERT_TRUE(game.ContinueRun());
    for (const StatsNames count : {StatsNames::ActivePotions, StatsNames::ActualPotionsActiveOnPlayers})
        EXPECT_EQ(Stat(count), 0);
}

TEST_F(ConsumableTest, AContinuedRunHasWhatWasLeftLying) {
    game.StartRun(0, 1);
    hero = SessionData::FindInstance()->player;
    const World::Room room = RunTools::TheWorld().currentLevel;
    const Vec2 place(Drop("GrenadesPack")->Position()); // he has room for no grenade
    RunTools::GoTo(game, RunTools::RoomsNextTo(*room)[0]);
    ASSERT_TRUE(game.ContinueRun());
    // After the restart there is a new world. Only the grid position is carried over, and the room
    // is looked up again by it.
    RunTools::GoTo(game, RunTools::TheWorld().GetLevelFromGridPosition(room->gridPosition));
    const auto lying = FindAllIn<Consumable>(Scenes::Active());
    ASSERT_EQ(lying.size(), 1u);
    EXPECT_TRUE(lying[0]->canBeCollected);
    EXPECT_LT((Vec2(lying[0]->Position()) - place).Length(), 3);
}

TEST_F(ConsumableTest, OnANewPageOnlyThePotionsOfTheHeroCountUntilTheyEnd) {
    const Ref<Consumable> carried = Drop("IcePotion"), left = Drop("GrenadesPack"); // he has room for no grenade
    left->countsAsDropped = true;
    ASSERT_TRUE(carried && left);
    hero->Object().SetActive(false); // one who has fallen comes back with the page, and his potion goes on
    hero->Object().SetActive(true);
    World::OnGoToNextWorld();
    EXPECT_EQ(Stat(StatsNames::ActivePotions), 1);
    // The page may have removed the pack already. If not, its end must not lower the count a
    // second time, which would take away the 1 that belongs to the potion he carries.
    if (left) DestroyNow(left->Object());
    EXPECT_EQ(Stat(StatsNames::ActivePotions), 1);
    carried->DestroyConsumable(hero);
    game.Frames(2);
    EXPECT_EQ(Stat(StatsNames::ActivePotions), 0);
    EXPECT_EQ(Stat(StatsNames::ActualPotionsActiveOnPlayers), 0);
}

TEST_F(ConsumableTest, GrenadesWaitForRoomOrAreSmashedForInk) {
    Granades& grenades = *hero->GetComponent<Granades>();
    const int most = grenades.availableUsages;
    Ref<Consumable> pack = Drop("GrenadesPack");
    game.Seconds(2);
    // Two seconds beside a hero with full grenades must leave the pack lying; only the room made
    // in the next line lets him take it.
    ASSERT_TRUE(pack);
    grenades.availableUsages = 0;
    pack->Object().SetPosition(hero->Position() + Vec3(2, 1));
    game.Seconds(1);
    EXPECT_FALSE(pack);
    EXPECT_EQ(grenades.availableUsages, 2);

    grenades.availableUsages = most;
    pack = Drop("GrenadesPack");
    pack->Object().SetPosition(hero->Position() + Vec3(2, 1));
    // The pack is put back and stopped, so that it lies within reach of the blow.
    pack->GetComponent<Body>()->velocity = {};
    hero->inventory->modifiers[Index(Modifier::HealerDropFromEnemies)] = 3; // what is struck also gives health
    const int ink = GameData::FindInstance()->ink();
    game.Press("Melee");
    game.Seconds(3);
    EXPECT_FALSE(pack);
    EXPECT_EQ(GameData::FindInstance()->ink(), ink + 30);
}

TEST_F(ConsumableTest, AHostCanDropNothingButConsumablesWhichTheClientCountsToo) {
    ConsumableSpawnedMessage& message = ConsumableSpawnedMessage::instance();
    for (const auto& [name, count] : {std::pair{"GrenadesPack", 0}, {"IcePotion", 1}}) {
        message.prefabID = PrefabReference::GetPrefab(name)->GetComponent<PrefabInfo>()->projectUniquePrefabID;
        // The message is handled as if it had just arrived. Grenades leave the count at 0, and a
        // potion raises it to 1.
        message.Process();
        EXPECT_EQ(Stat(StatsNames::ActivePotions), count);
    }
    // Taken after the two valid messages, so any further root object must come from the slots
    // below. The last of them is a real prefab, but no consumable.
    const size_t objects = Scenes::Active().Roots().size();
    for (const int slot :
         {-1, 5, PrefabReference::GetPrefab("InkDrop")->GetComponent<PrefabInfo>()->projectUniquePrefabID}) {
        message.prefabID = slot;
        message.Process();
    }
    EXPECT_EQ(Scenes::Active().Roots().size(), objects);
}
}
