/*
 * Checks what a hero carries and counts: the chosen power and grenade, what a continued run
 * restores, teleports and ink. The tests write choices, skill levels and item values into the
 * shared game and session data, call the hero method that reads them, and compare the outcome.
 * Since those methods read the values when called, the writes have to come first.
 */
#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "coop/messages/hero_messages.h"
#include "coop/two_devices.h"
#include "engine/render/sprite_renderer.h"
#include "hero/powers/granades.h"
#include "hero/powers/powers_test.h"
#include "npcs/inventory_item.h"
#include "world/world.h"

using LoadoutTest = PowersTest;

TEST_F(LoadoutTest, TheChoiceOfPowerGoesRoundAndLeavesOneOfEach) {
    hero->GetPlayerCustomizable(GameData::PlayerCustomizableType::SuperPower).value = 0;
    hero->ResetSuperPower();
    // Starting from 0 the hero gets power 1. Each change moves on by one, and after 6 comes 1
    // again, not 0.
    for (const int expected : {1, 2, 3, 4, 5, 6, 1}) {
        game.Frames(1);
        ASSERT_EQ(hero->GetComponents<SuperPower>(), hero->superPowers);
        EXPECT_EQ(hero->superPowers.at(0)->kind, Powers(expected));
        EXPECT_TRUE(hero->superPowers[0]->isPickedUp);
        EXPECT_EQ(hero->superPowers.at(1)->availableUsages, 3);
        hero->changeSuperPower(hero->power);
    }
    // Seven changes later the inventory still holds a single power, so each swap also took the old
    // item out.
    EXPECT_EQ(std::ranges::count(hero->inventory->inventoryItems, ItemInfo::ItemType::SuperPower,
                                 [](const auto& item) { return item->template GetComponent<ItemInfo>()->itemType; }),
              1);
}

TEST_F(LoadoutTest, ARunThatIsTakenUpKeepsWhatWasLeft) {
    // Zero is a real saved value here: it must come back as an empty power, not as a full one.
    hero->onSaveAvailableUsages = 0;
    hero->onSaveCharges = 7;
    hero->onSaveGrenades = 1;
    GameData::FindInstance()->continuingLastGame = true;
    hero->SetSuperPowers();
    game.Frames(1);
    EXPECT_EQ(hero->superPowers[0]->availableUsages, 0);
    EXPECT_EQ(hero->superPowers[0]->chargingCounter, 7);
    EXPECT_EQ(hero->superPowers[1]->availableUsages, 1);
}

TEST_F(LoadoutTest, TheFriendOfTheNextRunHasTheChosenGrenade) {
    LevelOf(Skill::UnlockIncendiaryGranade) = 1;
    const Hero second = Join();
    // The choice is made by a friend who then leaves. It has to outlive both that hero's stay and
    // the session, as the next one to join gets the fire grenade.
    second->GetPlayerCustomizable(GameData::PlayerCustomizableType::Grenade).value = 1;
    GameMaster::SetCoopActive(false, {}, false);
    SessionData::FindInstance()->newSession();
    EXPECT_EQ(Join()->GetComponent<Granades>()->usedGranade->name, "FireGrenade(Clone)");
}

TEST_F(LoadoutTest, AHeroHasTheChosenGrenadeAsLongAsItsSkillIsBought) {
    hero->GetPlayerCustomizable(GameData::PlayerCustomizableType::Grenade).value = 1;
    // The choice stays at 1 in both rounds. Only the skill level changes, and at 0 the hero falls
    // back to the plain grenade, in the hand as on the belt.
    for (const auto& [level, grenade, onBelt] : {std::tuple{1, "FireGrenade(Clone)", "powers/grenades/fire"},
                                                 {0, "Grenade(Clone)", "powers/grenades/plain"}}) {
        LevelOf(Skill::UnlockIncendiaryGranade) = level; // a hard run begins without it
        hero->ResetPlayer(false);
        EXPECT_EQ(hero->GetComponent<Granades>()->usedGranade->name, grenade);
        EXPECT_EQ(hero->playerWeaponController->changeableGrenades.at(0)->sprite->name, onBelt);
    }
}

TEST_F(LoadoutTest, Teleports) {
    using Mode = GameData::GameMode;
    struct {
        Mode mode;
        int world, upgrade;
        float item;
        int teleports;
    } const cases[] = {{Mode::Normal, 0, 0, 0, 3}, {Mode::Normal, 3, 2, 0, 7}, {Mode::Hard, 0, 2, 1.9f, 10}};
    for (const auto& one : cases) {
        GameData::FindInstance()->gameMode = one.mode;
        World::FindInstance()->worldIndex = one.world;
        LevelOf(Skill::Teleport) = one.upgrade;
        Item(Modifier::Teleport) = one.item;
        hero->SetTeleportUsagesCounter();
        EXPECT_EQ(hero->teleportUsagesCounter, one.teleports);
    }
}

TEST_F(LoadoutTest, InkIsCountedEverywhereAndGoldOnlyByTheHost) {
    GameData& data = *GameData::FindInstance();
    SessionData& session = *SessionData::FindInstance();
    TwoDevices devices;
    devices.client.Use();
    // On the client plain ink goes to a tally of its own, while the 9 golden ones do not reach the
    // session.
    hero->ConsumeInk(4, false);
    hero->ConsumeInk(9, true);
    EXPECT_EQ(data.inkGainedWhileCoopClient, 4);
    EXPECT_EQ(session.goldenInk, 0);

    devices.host.Use();
    const int before = data.ink();
    hero->comboSystem->comboChallengeActive = true;
    hero->ConsumeInk(5, false);
    hero->ConsumeInk(2, true);
    // Plain ink from both devices, 4 + 5 = 9. The challenge began after the first 4, so it counts
    // 5, and gold is in neither sum.
    EXPECT_EQ(session.heroStats.GetInkCollected(), 9);
    EXPECT_EQ(session.heroStats[StatsNames::InkCollectedDuringChallenge], 5);
    // The host's message carries its new totals: 5 more plain ink, and only the 2 golden ones it
    // collected itself.
    EXPECT_EQ(devices.host.The<ResourcesStateMessage>().ink, before + 5);
    EXPECT_EQ(devices.host.The<ResourcesStateMessage>().goldenInk, 2);
}
