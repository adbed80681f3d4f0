/*
 * Sends hits at the hero and checks what is left of them: health, combo, armor, tint, time scale,
 * numbers on the screen and the ways back from death. Each test starts in a practice room with a
 * hero whom MakeWhole has put into a known state. Hit delivers one blow and returns the health it
 * cost at once, while effects that take time are checked after running the game for a while.
 * Modifiers are either written directly through Item or come from a worn item through Wear, which
 * is needed where the item itself matters.
 */
#include "combat/combo_system.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/time_manager.h"
#include "engine/physics/body.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/death/death_ui.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "ui/hud/hit_number.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "world/world.h"

#include <gtest/gtest.h>

namespace {
class DamageTest : public testing::Test {
protected:
    using Hero = PlatformerCharacter2D;
    GameBench game;
    Ref<SessionData> session;
    Ref<Hero> hero;

    void SetUp() override {
        game.Start("W01_PracticeRoom_Pit");
        game.Seconds(0.5f);
        session = SessionData::FindInstance();
        hero = session->player;
        MakeWhole();
    }
    // Undoes what an earlier hit or table row left behind, so the next blow meets no old
    // protection. The combo gets 5, not 0, so that losing it can be seen.
    void MakeWhole() {
        hero->playerData = {100, 100};
        hero->inventory->modifiers.assign(Index(Modifier::NumModifiers), 0);
        hero->isInvulnerable = hero->isDashing = hero->isStomping = false;
        hero->invulnerabilityTime = hero->skillInvulnerabilityTime = 0;
        hero->damageTimeAvoidance = hero->damageTimeReduction = 0;
        hero->comboShieldCounter = hero->armorDamageCounter = 0;
        hero->comboSystem->actualCombo = 5;
        hero->comboSystem->comboChallengeActive = false;
        GameMaster::gm->enemiesGlobalDamage = 1;
    }
    // Writes into the hero's modifiers without any item behind them. Use the reference at once,
    // since MakeWhole refills the list it points into.
    float& Item(Modifier modifier) { return hero->inventory->modifiers[Index(modifier)]; }
    // The result is the change in health, not the damage dealt: it includes what a bottle gives
    // back or a revival restores.
    int Hit(int damage, bool isChaos = false) {
        const int before = hero->playerData.Health;
        hero->DamagePlayer(damage, {5, 10}, {}, 1, isChaos, false);
        return before - hero->playerData.Health;
    }
    // The properties have to be set before the recalculation, which is what makes them count for
    // the hero. The returned info lets a test see wear on the item, or that it is gone.
    Ref<ItemInfo> Wear(Modifier modifier, float value) {
        Ref<SceneObject> object = SceneObject::Make("Item");
        Ref<ItemInfo> info = object->AddComponent<ItemInfo>();
        info->properties = {{modifier, value}};
        hero->inventory->inventoryItems.push_back(object->AddComponent<InventoryItem>());
        hero->inventory->RecalculateModifiers();
        return info;
    }
};

TEST_F(DamageTest, TheFlashOfAHitLeavesAllTintsAsTheyWere) {
    const Color tint{0.2f, 0.4f, 1, 0.25f};
    auto addPart = [&] {
        const auto part = SceneObject::Make("Part", hero->genderRootTransform)->AddComponent<SpriteRenderer>();
        part->color = tint;
        return part;
    };
    // One part for each way a tint can be treated: visible and flashing, inactive, and listed as
    // not to be coloured.
    const Ref<SpriteRenderer> shown = addPart(), hidden = addPart(), spared = addPart();
    hidden->Object().SetActive(false);
    hero->nonColorableSpritesList.push_back(spared);
    // A second flash that took the current colour for the original would leave the part in the
    // flash colour for good.
    for (int i = 0; i < 2; ++i) { // the second comes while the first still flashes
        MakeWhole();
        Hit(10);
    }
    EXPECT_NE(shown->color, tint);
    EXPECT_EQ(hidden->color, tint);
    EXPECT_EQ(spared->color, tint);
    game.Seconds(1);
    EXPECT_EQ(shown->color, tint);
    MakeWhole();
    Hit(10);
    // Switching the object off in mid-flash may cut short whatever would have restored the tint,
    // so this way out has to restore it too.
    hero->Object().SetActive(false); // set aside
    hero->Object().SetActive(true);
    game.Seconds(1);
    EXPECT_EQ(shown->color, tint);
}

TEST_F(DamageTest, TheBottleGivesWhatWasPutIntoItOnce) {
    Item(Modifier::HealthDropBottle) = 20;
    // A volume of 15 turns a loss of 60 into 45. The next hit costs its full 20, which shows that
    // the bottle was emptied.
    session->heroStats[StatsNames::HealthDropBottleVolume] = 15;
    EXPECT_EQ(Hit(60), 45);
    hero->invulnerabilityTime = 0;
    EXPECT_EQ(Hit(20), 20);
    session->heroStats[StatsNames::HealthDropBottleVolume] = 15;
    const int health = hero->playerData.Health;
    session->ReduceHP(hero, 10); // as the price of a missed shot
    // The bottle helps against a price as well: 15 come in and 10 go out, so health ends 5 higher.
    EXPECT_EQ(hero->playerData.Health, health + 5);
}

// The table says who is safe from what, and how much is left of a hit of 10. Chaos passes all that only protects for a
// while.
TEST_F(DamageTest, HitsPassDodgesShieldsAndArmorInTheirOrder) {
    struct Case {
        const char* what;
        std::function<void()> before;
        int loss, chaosLoss;
        bool keepsCombo = false;
    };
    // Fractions are cut off: 10 * 0.65 gives 6. Armor is subtracted before the percentage, so 4
    // armor and 25 percent leave 6 * 0.75, cut to 4. A weak enemy or heavy armor still lets 1
    // through, while a full percentage lets nothing through. That last hit still lands, so it
    // costs the combo although it takes no health.
    const Case cases[] = {
        {"plain", [] {}, 10, 10},
        {"easier run", [] { GameMaster::gm->enemiesGlobalDamage = 0.65f; }, 6, 10},
        {"no run is that easy", [] { GameMaster::gm->enemiesGlobalDamage = 0.01f; }, 1, 10},
        {"armor", [&] { Item(Modifier::Armor) = 4; }, 6, 10},
        {"heavy armor", [&] { Item(Modifier::Armor) = 40; }, 1, 10},
        {"percent after armor", [&] { Item(Modifier::Armor) = 4, Item(Modifier::DamageReduction) = 25; }, 4, 10},
        {"all percent", [&] { Item(Modifier::DamageReduction) = 100; }, 0, 10},
        {"stomping", [&] { hero->isStomping = true, Item(Modifier::StompDamageReduction) = 50; }, 5, 10},
        {"not stomping", [&] { Item(Modifier::StompDamageReduction) = 50; }, 10, 10},
        {"for a while", [&] { hero->damageTimeReduction = 1, Item(Modifier::TemporaryDamageReduction) = 30; }, 7, 10},
        {"evasion", [&] { Item(Modifier::DamageEvasionChance) = 100; }, 0, 10, true},
        {"just hit", [&] { hero->invulnerabilityTime = 0.06f; }, 0, 10, true},
        {"avoidance", [&] { hero->damageTimeAvoidance = 0.1f; }, 0, 10, true},
        {"skill", [&] { hero->skillInvulnerabilityTime = 0.1f; }, 0, 10, true},
        {"invulnerable", [&] { hero->isInvulnerable = true; }, 0, 0, true},
        {"combo shield", [&] { hero->comboShieldCounter = 1; }, 0, 0, true},
        {"combo challenge", [&] { hero->comboSystem->comboChallengeActive = true; }, 0, 0},
        {"speed challenge", [&] { hero->speedChallengeActive = true; }, 0, 0, true},
    };
    for (const Case& c : cases)
        for (bool isChaos : {false, true}) {
            // The reset has to come first, because a row only adds its own change. It doesn't
            // touch speedChallengeActive, so the row that sets it stands last.
            MakeWhole();
            c.before();
            EXPECT_EQ(Hit(10, isChaos), isChaos ? c.chaosLoss : c.loss) << c.what << isChaos;
            // The combo survives only when the hit was avoided altogether. Chaos that gets past an
            // evasion costs 10 health and the combo with it.
            const bool isUntouched = c.keepsCombo && (isChaos ? c.chaosLoss : c.loss) == 0;
            EXPECT_EQ(hero->comboSystem->actualCombo, isUntouched ? 5 : 0) << c.what << isChaos;
        }
}

TEST_F(DamageTest, OneBlowCountsTwiceAtMost) {
    EXPECT_EQ(Hit(10), 10);
    EXPECT_EQ(Hit(10), 10);
    // No frame runs between the three hits, so they count as one blow: the first two cost 10 each
    // and the third nothing.
    EXPECT_EQ(Hit(10), 0);
    game.Seconds(0.4f);
    EXPECT_EQ(Hit(10), 10);
}

TEST_F(DamageTest, AvoidanceBeginsWithTheHitThatIsEvaded) {
    Item(Modifier::DamageEvasionChance) = 100;
    Item(Modifier::TemporaryDamageAvoidanceDuration) = 0.5f;
    EXPECT_EQ(Hit(10), 0);
    EXPECT_FLOAT_EQ(hero->damageTimeAvoidance, 0.5f);
    // With evasion gone, only the avoidance that the first hit started can stop this one.
    Item(Modifier::DamageEvasionChance) = 0;
    EXPECT_EQ(Hit(10), 0);
    game.Seconds(0.6f);
    EXPECT_EQ(Hit(10), 10);
}

TEST_F(DamageTest, ArmorWearsByWhatItAbsorbs) {
    const Ref<ItemInfo> vest = Wear(Modifier::Armor, 2);
    // Fixed here so that the amount armor absorbs before it wears doesn't depend on the player's
    // parameters.
    GameData::FindInstance()->GetPlayerParameter(GameData::PlayerParameterType::ArmorDurability).value = 0;
    auto wear = [&] {
        const ItemInfo::Property* worn = vest->GetProperty(Modifier::ArmorDamage);
        return worn ? worn->modifierValue : 0;
    };
    // The protection after a hit is cleared each time, or the third hit would not count. Each hit
    // of 10 loses 2 to the vest, and so adds 2 points of wear.
    for (int i = 0; i < 3; ++i, hero->invulnerabilityTime = 0) EXPECT_EQ(Hit(10), 8);
    EXPECT_EQ(wear(), 0); // 6 points so far
    EXPECT_EQ(Hit(10), 8);
    // The fourth hit brings the total to 8 points, which costs the vest one of its 2 armor.
    EXPECT_EQ(wear(), 1);
    EXPECT_EQ(hero->inventory->GetArmor(), 1);
    // Far more wear than the single point of armor left, to show that armor stops at 0 and the
    // counter starts afresh.
    hero->armorDamageCounter = 100;
    hero->ProcessArmorDamage();
    EXPECT_EQ(hero->inventory->GetArmor(), 0); // and no less
    EXPECT_EQ(hero->armorDamageCounter, 0);
}

TEST_F(DamageTest, AHitIsFelt) {
    Hit(10);
    EXPECT_FLOAT_EQ(hero->thisRigidbody->velocity.x, 5);
    // The upward push of 10 arrives as only 2, while the sideways 5 is taken in full.
    EXPECT_FLOAT_EQ(hero->externalHitVelocity.y, 2);
    game.Frames(2);
    EXPECT_LT(Time::Scale(), 0.1f); // the blow itself
    game.Seconds(0.1f);
    Hit(7);
    game.Frames(2);
    EXPECT_GT(Time::Scale(), 0.1f); // a burst doesn't stop the game
    // The second hit came while the first number was still shown, so both add up: 10 + 7.
    EXPECT_EQ(FindFirst<HitNumber>()->txt, "17");
    game.Seconds(0.1f);
    EXPECT_GT(Time::Scale(), 0.4f);
    EXPECT_LT(Time::Scale(), 1);
    game.Seconds(1.5f);
    EXPECT_EQ(Time::Scale(), 1);
}

TEST_F(DamageTest, AHitIsNotAddedToTheNumberOfSomethingElse) {
    Hit(10);
    const Ref<HitNumber> number = FindFirst<HitNumber>();
    game.Seconds(2);
    ASSERT_FALSE(number->Object().IsActive());
    // Numbers are used again after they vanish. Pickups are shown until this very object is on the
    // screen again, now with a pickup's text. A hit that still held on to it would add its 10
    // there.
    while (!number->Object().IsActive()) // until its turn comes again
        hero->StartRoutine(hero->ShowPickupAmount(7, false, true, {}, true, false));
    Hit(10);
    EXPECT_EQ(number->txt, "+7");
}

TEST_F(DamageTest, WithoutHitNumbersWhatIsPickedUpIsStillCounted) {
    GameOptions::FindInstance()->toogleHitNumber = false;
    Hit(10);
    EXPECT_FALSE(FindFirst<HitNumber>());
    // The option hides the numbers of hits only, so the same call still has to show a pickup.
    hero->StartRoutine(hero->ShowPickupAmount(7, false, true, {}, true, false));
    ASSERT_TRUE(FindFirst<HitNumber>());
    EXPECT_EQ(FindFirst<HitNumber>()->txt, "+7");
}

TEST_F(DamageTest, RevivedHeroesAreSafeForASecond) {
    for (const bool isHiddenMeanwhile : {false, true}) {
        hero->ResurrectPlayer(30, false, false);
        EXPECT_EQ(hero->playerData.Health, 30);
        // Chaos passes the protections that last for a while after a hit or a skill, so a loss of
        // 0 shows that the revived hero can't be hurt at all.
        EXPECT_EQ(Hit(10, true), 0);
        // The protection has to run out in the second round too, although the hero is inactive for
        // the whole wait.
        if (isHiddenMeanwhile) hero->Object().SetActive(false);
        game.Seconds(1.1f);
        hero->Object().SetActive(true);
        game.Frames(1);
        EXPECT_EQ(Hit(10, true), 10) << isHiddenMeanwhile;
    }
}

TEST_F(DamageTest, AnItemMayBringTheHeroBack) {
    // A copy taken before the charm is added, to show later that the charm alone was used up.
    const auto others = hero->inventory->inventoryItems;
    const Ref<ItemInfo> charm = Wear(Modifier::ResurrectionChanceWithItems, 100);
    EXPECT_GT(Hit(150), 0);
    EXPECT_FALSE(hero->isDead);
    // Of 100 health he comes back with at least 20 and less than 40.
    EXPECT_GE(hero->playerData.Health, hero->playerData.MaxHealth / 5);
    EXPECT_LT(hero->playerData.Health, hero->playerData.MaxHealth * 2 / 5);
    // The charm is destroyed with the end of a frame, so its reference is empty only after one has
    // run.
    game.Frames(1);
    EXPECT_FALSE(charm);
    EXPECT_EQ(hero->inventory->inventoryItems, others);

    const Ref<SceneObject> cutscene = GameMaster::gm->inGameUi->itemUseCutscene;
    EXPECT_TRUE(cutscene->IsActive());
    EXPECT_EQ(Time::Scale(), 0);
    // The game's time stands still at scale 0, so the cutscene has to end by a clock that runs on
    // regardless.
    game.Seconds(4);
    EXPECT_FALSE(cutscene->IsActive());
    EXPECT_EQ(Time::Scale(), 1);
    EXPECT_TRUE(hero->isInControl);
}

TEST_F(DamageTest, WhoLosesHealthWithoutHittingKeepsItWhileThereIsNobodyToHit) {
    Item(Modifier::ReduceHpWhenIdle) = 2;
    const auto lost = [&] {
        ComboSystem::RefreshCombos();
        hero->playerData.Health = 100;
        game.Seconds(6.5f);
        return 100 - hero->playerData.Health;
    };
    // In 6.5 seconds the loss of 2 comes twice.
    EXPECT_EQ(lost(), 4);
    ComboSystem::Hold(ComboHold::Boss);
    EXPECT_EQ(lost(), 0);
    // The boss's hold has to be lifted first, so that the last measurement shows the effect of the
    // cutscene alone.
    ComboSystem::Release(ComboHold::Boss);
    SessionData::CutsceneTakeoverControl(false);
    EXPECT_EQ(lost(), 0);
}

// Two hits of one blow count: the second must not take back what the first one's end had offered.
TEST_F(DamageTest, NobodyIsHitWhileDeathWaitsForAnAnswer) {
    const Ref<DeathUI> offer = game.The<DeathUI>();
    // This item asks the player instead of reviving him at once, so after a deadly hit the hero is
    // neither dead nor back. The second hit has to cost nothing as long as the offer is open.
    Wear(Modifier::ResurrectionDeathAnkh, 1);
    Hit(150);
    ASSERT_EQ(offer->player, hero);
    EXPECT_EQ(Hit(150), 0);
    EXPECT_FALSE(hero->isDead);
}
}
