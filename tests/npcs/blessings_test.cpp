/*
 * Plays visits to the givers of blessings (the monk, the devil and the voted one), and to the
 * boxes that a combo or a chaos monster guards. A typical test puts the giver at the hero's feet
 * with Meet, narrows its offers with Keep so that the random draw is known, opens the window with
 * PressUse and answers it. The effect is then read from the gold, the inventory's modifiers and
 * the room. These live in shared session and game data, which SetUp begins anew with a run for
 * each test. Where a result must outlast the session, Store and then ContinueRun come before the
 * check.
 */
#include "combat/combo_system.h"
#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "core/game_master.h"
#include "expected_errors.h"
#include "npc_windows.h"
#include "npcs/blessings/package_monk.h"
#include "npcs/inventory.h"
#include "npcs/packages/chaos_package_monster.h"
#include "npcs/votes/vote_ui.h"
#include "npcs/windows/npc_action_horizontal_button.h"
#include "run_tools.h"
#include "world/generator/room_names.h"

#include <gtest/gtest.h>
#include <set>

namespace {
class BlessingTest : public testing::Test {
protected:
    using Offer = PackageBlessing::BlessingProperty;

    void SetUp() override {
        game.StartRun();
        game.Seconds(0.5f);
    }
    // Looked up on each call, so that a test which continues a run reads the hero of the new
    // session and not one from before.
    static Ref<PlatformerCharacter2D> Hero() { return SessionData::FindInstance()->player; }
    // A reference into the session, so a test can set the gold as well as read it. Donated does
    // the same for the lifetime statistic.
    static int& Gold() { return SessionData::FindInstance()->goldenInk; }
    static int& Donated() { return GameData::FindInstance()->heroStats[StatsNames::InkUsedForBlessings]; }
    static float Value(Modifier modifier) { return (*Hero()->inventory)[modifier]; }
    template <class T> Ref<T> Meet(const char* name) { return PutBesideHero(game, {name, name})->GetComponent<T>(); }
    // Removes every offer but those of one modifier. What is drawn afterwards can differ in its
    // value but not in its kind.
    static void Keep(PackageBlessing& giver, Modifier only) {
        std::erase_if(giver.blessingProperties, [=](const Offer& each) { return each.modifier != only; });
    }
    Ref<PackageBlessingChoice> MeetOffering(const char* name, Modifier only) {
        const Ref<PackageBlessingChoice> giver = Meet<PackageBlessingChoice>(name);
        Keep(*giver, only);
        // The list must be drawn again after Keep, or the window could show offers from the full
        // set.
        giver->chosenPropertiesList = giver->ChooseProperties();
        return giver;
    }
    static auto Buttons() { return InteractableItemUI::Shown()->GetComponentsInChildren<NpcActionHorizontalButton>(); }
    void Answer(const char* action) {
        game.Press(action);
        game.Seconds(0.3f);
    }

    GameBench game;
};

// The threshold is 100 for size 0, 200 for size 1 and 300 for size 2. One ink below it the worst
// value is absent: size 1 draws 0, 8 or 12 at 199, and 4 joins them at 200.
TEST_F(BlessingTest, TheWorstOutcomeOfADonationWaitsUntilEnoughWasGiven) {
    const Ref<PackageMonk> monk = Meet<PackageMonk>("Monk");
    Keep(*monk, Modifier::FireRate);
    const struct {
        int size, donated;
        std::set<float> values;
    } cases[] = {{0, 99, {4, 8, 12}},     {0, 100, {0, 4, 8, 12}}, {1, 199, {0, 8, 12}},
                 {1, 200, {0, 4, 8, 12}}, {2, 299, {8, 12}},       {2, 300, {4, 8, 12}}};
    for (const auto& [size, donated, values] : cases) {
        Donated() = donated;
        std::set<float> drawn;
        // An empty draw counts as the value of a default Offer. The 400 draws give each possible
        // value ample chance to turn up, and comparing whole sets also catches a value that should
        // not be there.
        for (int i = 0; i < 400; ++i) drawn.insert(monk->ChooseProperty(size).value_or(Offer()).modifierValue);
        EXPECT_EQ(drawn, values) << size << ' ' << donated;
    }
}

TEST_F(BlessingTest, TheMonksBlessingsAddUpToTheirCap) {
    const Ref<PackageMonk> monk = Meet<PackageMonk>("Monk");
    Keep(*monk, Modifier::FireRate); // 12 at most, up to 48
    // Three times 12 makes 36, held as one merged property rather than three. Another 12 still
    // fits under 48, so a draw is expected. After 4 more the sum is 40, where 12 would lead to 52,
    // and no draw is expected.
    for (int i = 0; i < 3; ++i) monk->Accept(ItemInfo::Property{Modifier::FireRate, 12});
    EXPECT_EQ(Value(Modifier::FireRate), 36);
    EXPECT_EQ(monk->playerBlessingItem->GetComponent<ItemInfo>()->properties.size(), 1u);
    EXPECT_TRUE(monk->ChooseProperty(PackageMonk::Large));
    monk->Accept(ItemInfo::Property{Modifier::FireRate, 4});
    EXPECT_FALSE(monk->ChooseProperty(PackageMonk::Large));
}

TEST_F(BlessingTest, TheMonkTakesOneDonationAndGoesOnlyAfterIt) {
    const Ref<PackageMonk> monk = Meet<PackageMonk>("Monk");
    Gold() = 200;
    PressUse(game);
    // Leaving without a donation must not use up the visit, so the window has to open a second
    // time.
    Answer("Cancel");
    ASSERT_TRUE(PressUse(game));
    const auto buttons = Buttons();
    // With 200 gold, size 2 cannot be paid and size 1 takes 150. Size 0 costs 50, which is just
    // what is left, so its refusal comes from the donation already made and not from a lack of
    // gold.
    for (const size_t size : {2, 1, 0}) buttons[size]->AcceptItem(); // too dear, paid, too late
    EXPECT_EQ(Gold(), 50);
    EXPECT_EQ(Donated(), 150);
    EXPECT_TRUE(SessionData::FindInstance()->wasMonkPaidLastTime);
    Answer("Cancel");
    game.Seconds(1);
    EXPECT_FALSE(monk);
}

TEST_F(BlessingTest, InTheEpilogueTheMonkTakesNothing) {
    Meet<PackageMonk>("Monk");
    RunTools::TheWorld().worldIndex = kEpilogue;
    PressUse(game);
    // The largest donation is chosen without any gold having been set by the test, and the
    // blessing is expected all the same.
    Buttons()[2]->AcceptItem();
    EXPECT_EQ(Gold(), 0);
    EXPECT_TRUE(Hero()->inventory->GetItemByType(ItemType::Blessing));
}

TEST_F(BlessingTest, ThePeersDonationGivesItsDrawIfTheMonkHasIt) {
    const ExpectedErrors errors{"the other player's action"};
    Meet<PackageMonk>("Monk");
    Gold() = 500;
    const Ref<InteractableItemUI> window = PressUse(game);
    Hero()->isLocalPlayer = false;
    const auto fireRate = [](float value) { return ToJson(ItemInfo::Property{Modifier::FireRate, value}); };
    // Each text has one thing wrong: a value the monk does not offer, a size beyond 0 to 2, a
    // missing property, and JSON that breaks off. None may cost gold or give a blessing.
    for (const std::string& text : {"0|" + fireRate(999), "3|" + fireRate(8), std::string("0"), std::string("0|{")})
        window->ReceiveAction(kDonateAction, text);
    EXPECT_EQ(Gold(), 500);
    // The same good message comes twice but may count once: 500 gold becomes 450, and the fire
    // rate is 8, not 16.
    for (int twice = 0; twice < 2; ++twice) window->ReceiveAction(kDonateAction, "0|" + fireRate(8));
    EXPECT_EQ(Gold(), 450);
    EXPECT_EQ(Value(Modifier::FireRate), 8);
    Hero()->isLocalPlayer = true;
}

TEST_F(BlessingTest, TheDevilTakesHisShareForGoodAndOffersNothingTwice) {
    const int before = Hero()->playerData.MaxHealth;
    const Ref<PackageBlessingChoice> devil = MeetOffering("Devil", Modifier::DevilBonusGold);
    PressUse(game);
    EXPECT_EQ(Buttons().size(), 1u);
    Answer("Submit");
    // Keep left him a single offer and the hero now has it, so nothing remains to be drawn.
    EXPECT_TRUE(devil->ChooseProperties().empty());
    game.Seconds(1);
    EXPECT_FALSE(devil);
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    // The share is a whole number, rounded down: from 100 health he takes 20 and leaves 80.
    // Reading it after ContinueRun shows that the loss is kept in the stored run.
    EXPECT_EQ(Hero()->playerData.MaxHealth, before - before * 20 / 100);
    EXPECT_EQ(Value(Modifier::DevilBonusGold), 30);
}

TEST_F(BlessingTest, TheDevilsGoldIsPaidAtOnce) {
    MeetOffering("Devil", Modifier::DevilInstantGold);
    PressUse(game);
    Answer("Submit");
    EXPECT_TRUE(game.Until([] { return Gold() == 1000; })) << Gold();
    // This offer turns into gold and must leave no modifier behind in the inventory.
    EXPECT_EQ(Value(Modifier::DevilInstantGold), 0);
}

TEST_F(BlessingTest, AHeroWithAllBlessingsOfAGiverKeepsThemInTheRecord) {
    for (const char* name : {"Monk", "Devil", "VotedBlessing"}) {
        const Ref<PackageBlessing> giver = Meet<PackageBlessing>(name);
        const Ref<SceneObject> item = giver->CreateItem(giver->blessingItemPrefab);
        ItemInfo& info = *item->GetComponent<ItemInfo>();
        // Builds the fullest item a giver could lead to: every modifier it has, each at the
        // largest of its three values. The item must come back from its stored text with the same
        // properties.
        for (const Offer& each : giver->blessingProperties)
            info.properties.push_back({each.modifier, std::max({each.modifierValue, each.largestModifierValue,
                                                                float(each.maxBlessingValue)})});
        const ItemInfo::ParsedItem stored(ItemInfo::GetItemJsonString(item, NameOf(info.itemType)));
        EXPECT_EQ(ToJson(stored.properties), ToJson(info.properties)) << name;
    }
}

TEST_F(BlessingTest, HealthForKillsGetsCheaperFromBookToBook) {
    const Ref<PackageBlessingChoice> devil = MeetOffering("Devil", Modifier::DevilMaxHpAfterKills);
    for (int book = 0; const int price : {80, 70, 50}) {
        RunTools::TheWorld().worldIndex = book++;
        // Called for its side effect on blessingPriceList. The comparison with a list of one price
        // also shows that each call fills it anew instead of adding to it.
        devil->ChooseProperties();
        EXPECT_EQ(devil->blessingPriceList, std::vector{price});
    }
}

TEST_F(BlessingTest, ThePeersOffersReplaceOursIfTheDevilHasThem) {
    const ExpectedErrors errors{"the other player's action"};
    const Ref<PackageBlessingChoice> devil = MeetOffering("Devil", Modifier::DevilBonusGold);
    const std::string theirs = devil->GetBlessingContentJson();
    // Changes our own list too, so the bonus gold can be taken below only if the peer's first
    // message has replaced it. The forged message, which offers Armor, must then be refused.
    devil->chosenPropertiesList[0].modifier = Modifier::Armor;
    const std::string forged = devil->GetBlessingContentJson();
    const Ref<InteractableItemUI> window = PressUse(game);
    Hero()->isLocalPlayer = false;
    for (const std::string& text : {theirs, forged}) window->ReceiveAction(kBlessingsAction, text);
    // With one offer, buttons 1 and 3 point past the end and must do nothing. Button 0 comes twice
    // but counts once, hence 30 and not 60.
    for (const int button : {1, 3, 0, 0}) window->ReceiveAction(kFirstButtonAction + button, "");
    EXPECT_EQ(Value(Modifier::DevilBonusGold), 30);
    Hero()->isLocalPlayer = true;
}

TEST_F(BlessingTest, AVotedBlessingCostsWhatThereIsAndOpensTheRoom) {
    // The first two blessings cost 50, or all the gold there is if that is less: 30 leaves 0, and
    // 80 leaves 30. The handicap is free.
    const struct {
        Modifier modifier;
        int gold, left;
    } cases[] = {{Modifier::StreamBonusCritical, 30, 0},
                 {Modifier::StreamBonusBonusGold, 80, 30},
                 {Modifier::StreamBonusChallengeNoHealing, 80, 80}};
    for (const auto& [modifier, gold, left] : cases) {
        Gold() = gold;
        MeetOffering("VotedBlessing", modifier);
        EXPECT_TRUE(CurrentRoom()->hasBlockedEnterances);
        PressUse(game)->GetComponent<VoteUI>()->OnVotingGiveChosenItem({}, "3"); // only one is offered
        Answer("Submit");
        EXPECT_GT(Value(modifier), 0);
        EXPECT_EQ(Gold(), left);
        EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances);
        game.Seconds(1);
    }
}

TEST_F(BlessingTest, AVotedHandicapLastsUntilTheNextBookAndIsPaidThere) {
    // Starts one page before the main boss. The first turn stays within the book, where the
    // handicap still holds, and the second leads to 2-1, where it ends and its reward waits to be
    // opened.
    RunTools::TheWorld().worldSubIndex = kMainBossPage - 1;
    MeetOffering("VotedBlessing", Modifier::StreamBonusChallengeNoHealing);
    PressUse(game)->GetComponent<VoteUI>()->OnVotingGiveChosenItem({}, "1");
    Answer("Submit");
    RunTools::TurnPage(game);
    EXPECT_EQ(Value(Modifier::StreamBonusChallengeNoHealing), 100);
    RunTools::TurnPage(game);
    EXPECT_EQ(RunTools::TheWorld().GetCurrentSessionProgress(), "2-1");
    EXPECT_EQ(Value(Modifier::StreamBonusChallengeNoHealing), 0);
    game.Press("Use2");
    game.Frames(3);
    ASSERT_TRUE(InteractableItemUI::Shown());
    game.Press("Submit");
    EXPECT_TRUE(game.Until([] { return Gold() >= 100; }));
}

TEST_F(BlessingTest, AContinuedRunKeepsTheBlessingsOfTheMonkAndOfAVote) {
    const Ref<PackageMonk> monk = Meet<PackageMonk>("Monk");
    monk->Accept(ItemInfo::Property{Modifier::FireRate, 12});
    // The monk stands at the hero's place, where the voted blessing is put next. With him gone,
    // the use button can only reach the second giver.
    DestroyNow(monk->Object());
    MeetOffering("VotedBlessing", Modifier::StreamBonusCritical);
    PressUse(game)->GetComponent<VoteUI>()->OnVotingGiveChosenItem({}, "1");
    Answer("Submit");
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    EXPECT_EQ(Value(Modifier::FireRate), 12);
    EXPECT_EQ(Value(Modifier::StreamBonusCritical), 20);
}

TEST_F(BlessingTest, TheComboBoxOpensAtThirty) {
    Meet<Package>("ComboPackage");
    // 29 has to come first, since a window opened at 30 would still be showing in the next round.
    for (const int combo : {29, 30}) {
        Hero()->comboSystem->actualCombo = combo;
        Hero()->comboSystem->actualTime = 1;
        EXPECT_EQ(bool(PressUse(game)), combo == 30);
    }
}

TEST_F(BlessingTest, TheChaosMonsterHoldsItsBoxAndItsRoomUntilItDies) {
    RunTools::TheWorld().worldIndex = 2;
    const Ref<Package> box = Meet<Package>("Package");
    const auto monster = game.Put<DamageableObjectEnemy>("ChaosMonster", Vec2(box->Position()) + Vec2(9, 0));
    // Health and place are noted before the fight begins. By the first shot the health has grown
    // to three times this value, scaled by the global factor, and after the death the box must
    // stand at this place.
    const int health = monster->Health;
    const Vec3 place = monster->Position();
    Hero()->isInvulnerable = true;
    ASSERT_TRUE(game.Until([] { return bool(FindFirst<Ammo>()); }));
    EXPECT_NEAR(float(monster->Health), 3 * float(health) * GameMaster::gm->enemiesGlobalHealth, 3);
    EXPECT_TRUE(!box->Object().IsActive() && CurrentRoom()->hasBlockedEnterances && CurrentRoom()->isHalfSketchActive);
    monster->Kill({}, Hero());
    game.Frames(5);
    EXPECT_FALSE(FindFirst<Ammo>());
    EXPECT_TRUE(box->Object().IsActive() && box->Position() == place && CurrentRoom()->hasPackage);
    EXPECT_FALSE(CurrentRoom()->hasBlockedEnterances || CurrentRoom()->isHalfSketchActive);
}

TEST_F(BlessingTest, ABeatenChaosMonsterLeavesItsBoxAlsoInAContinuedRun) {
    GameData::FindInstance()->heroStats[StatsNames::Deaths] = 1;
    // The modifier has to be in the inventory before the page is turned, because the rooms
    // searched below belong to the new page.
    Meet<PackageMonk>("Monk")->Accept(ItemInfo::Property{Modifier::StreamBonusChallengeMoreChaos, 100});
    RunTools::TurnPage(game);
    const auto rooms = RunTools::TheWorld().RoomsOfGrid();
    const auto den = std::ranges::find(rooms, NPCType::ChaosPackageMonster, &Level::hasNPC);
    ASSERT_NE(den, rooms.end());
    RunTools::GoTo(game, *den);
    EXPECT_FALSE(FindFirstIn<Package>(Scenes::Active()));
    FindFirst<ChaosPackageMonster>()->GetComponent<DamageableObjectEnemy>()->Kill({}, Hero());
    game.Seconds(0.5f);
    GameData::FindInstance()->Store(true, false);
    ASSERT_TRUE(game.ContinueRun());
    game.Frames(5);
    // Confirms that the run continues in the monster's room. In another room the missing monster
    // would prove nothing.
    EXPECT_TRUE(NameHas(CurrentRoom()->description.name, kChaosRoom));
    EXPECT_FALSE(FindFirst<ChaosPackageMonster>());
    EXPECT_TRUE(FindFirstIn<Package>(Scenes::Active()));
}
}
