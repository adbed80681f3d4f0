/*
 * Exercises the components that pick or swap content by game state: room layouts, rock shapes,
 * enemy tables, images per book, colours, and prefabs for traps and saws. Page(), Room() and the
 * GameData instance hold the shared state. A test writes book, page or room flags there, triggers
 * the component by a direct call or by running frames, then reads back what was chosen or which
 * object stands in the scene. Random picks are checked by repetition, either as a share of many
 * draws or as one result that has to recur.
 */
#include "engine/render/sprite_renderer.h"
#include "expected_errors.h"
#include "furnishing_test.h"
#include "hazards/traps/fire_cannon_01.h"
#include "npcs/packages/package_proxy.h"
#include "world/variants/choose_by_world.h"
#include "world/variants/choose_color.h"
#include "world/variants/choose_geometry.h"
#include "world/variants/replace_prefab.h"
#include "world/variants/replacement_info.h"

using VariantsTest = FurnishingTest;

TEST_F(VariantsTest, LayoutsAreWeighedByBookPageAndEnemies) {
    const std::string easy = "W02_Soldier_01", harder = "W02_HeavyGunner_01", hardest = "W02_WallTurretRocket";
    const struct {
        int world, page;
        std::string second; // against a layout with an easy enemy
        // Expected fraction of draws that pick the second layout; 0.75 means it comes up three
        // times as often as the easy one.
        float share;
    } cases[] = {
        {0, 0, harder, 0},
        {0, 1, harder, 0.5f},
        {2, 1, harder, 0.75f},
        {1, 1, harder, 0.5f}, // the factory favours none
        {2, 0, "", 0.5f},
        {2, 1, hardest, 0},
        {2, 2, hardest, 0.5f * 50 / 51}, // a turret rules its layout out half of the time
    };
    constexpr int kDraws = 1000;
    for (const auto& each : cases) {
        Page().worldIndex = each.world;
        Page().worldSubIndex = each.page;
        const Ref<ChooseVariant> chooser = MakeChooser({easy, each.second});
        int count = 0;
        // With two layouts chosenVariant is 0 or 1, so the sum counts the draws of the second one.
        for (int i = 0; i < kDraws; ++i) chooser->ChooseProperVariant(), count += chooser->chosenVariant;
        // A share of 0 gets no tolerance, because one draw of a ruled-out layout is already wrong.
        // For the others, 1000 draws at 0.5 have a standard deviation near 0.016, so 0.05 leaves
        // about three deviations for chance.
        EXPECT_NEAR(float(count) / kDraws, each.share, each.share == 0 ? 0 : 0.05f)
            << "book " << each.world << ", page " << each.page << ", " << each.second;
    }
}

TEST_F(VariantsTest, AChoiceIsStoredByNameAndComesBackInAContinuedRun) {
    const Ref<ChooseVariant> chooser = MakeChooser({"", "", "", ""});
    chooser->SetAndApply();
    const int first = Room().chosenVariants.at("Guards12");
    GameData::FindInstance()->continuingLastGame = true;
    // A fresh draw among four layouts would match the first one ten times running only about once
    // in a million, so a pass means the stored index was used.
    for (int attempt = 0; attempt < 10; ++attempt) {
        chooser->Reset();
        chooser->SetAndApply();
        for (int i = 0; i < 4; ++i) EXPECT_EQ(chooser->variants[size_t(i)]->IsActive(), i == first);
    }
    // The continued run has to end before the room is emptied, so that the last SetAndApply makes
    // a new decision instead of restoring the stored one. That decision must also erase the
    // earlier entry from chosenVariants.
    GameData::FindInstance()->continuingLastGame = false;
    Room().forceNoEnemies = true;
    chooser->Reset();
    chooser->SetAndApply();
    EXPECT_FALSE(Room().chosenVariants.contains("Guards12"));
    EXPECT_FALSE(chooser->variants[size_t(first)]->IsActive());
}

TEST_F(VariantsTest, APackageSpotIsOnlyShownWhenAskedForHoweverDeepItLies) {
    // The inner chooser hangs under the outer one's second layout and the spot under the inner
    // one's second, so two choices lie between the spot and the top.
    const Ref<ChooseVariant> outer = MakeChooser({"", ""}), inner = MakeChooser({"", ""}, outer->variants[1]);
    const Ref<PackageProxy> spot = Make<PackageProxy>("Spot", inner->variants[1]);
    // An even draw would give layout 0 twenty times in a row about once in a million, so the
    // layout holding the spot must be excluded, not merely unlikely.
    for (int i = 0; i < 20; ++i) {
        inner->ChooseProperVariant();
        EXPECT_EQ(inner->chosenVariant, 0);
    }
    Level::ActivateObjectVariant(*spot);
    EXPECT_TRUE(spot->Object().IsActive());
}

TEST_F(VariantsTest, AContinuedRunKeepsTheShapeOfItsRock) {
    const Ref<ChooseGeometryVariant> chooser = Make<ChooseGeometryVariant>("Shape");
    // Layout i carries the single number i + 1, which lets the result reveal the layout: index 2
    // leaves a 3 in removedEntranceVerts.
    chooser->variantsVertices = {{{1}}, {{2}}, {{3}}, {{4}}};
    Room().removedEntranceVerts.clear();
    chooser->Apply();
    GameData::FindInstance()->continuingLastGame = true;
    for (int i = 0; i < 9; ++i) chooser->Apply();
    // Apply appends to the list, so one first call and nine continued ones leave ten entries, all
    // equal if the shape was kept.
    EXPECT_EQ(Room().removedEntranceVerts, std::vector<int>(10, Room().chosenVariants.at("Shape") + 1));
}

TEST_F(VariantsTest, ATableOfEnemiesForgetsThoseOfLaterPages) {
    ReplacementInfo table;
    table.possibleReplacementList = {{DamageSource::W02Soldier01, true, 5},
                                     {DamageSource::W02HeavyGunner, true, 2},
                                     {DamageSource::Skeleton01, false, 9}};
    Page().worldSubIndex = 1;
    table.GenerateOddsList();
    // The extra parentheses keep the preprocessor from splitting the macro argument at the comma
    // inside the braces. The entry marked false is left out despite having the highest odds, 9.
    EXPECT_EQ(table.oddsList, (std::vector{5, 2}));
    Page().worldSubIndex = 0;
    table.GenerateOddsList();
    // The second call has to rebuild the lists; appending would leave the sources of the previous
    // page in front.
    EXPECT_EQ(table.replacementDamageSources, std::vector{DamageSource::W02Soldier01});
}

// Next normally adds one to the book and wraps after 2 to 0. If the epilogue is possible, book 2
// leads on to 3, and EpilogueEntered leads to 3 even from book 0. Actual ignores the story and
// gives the current book.
TEST_F(VariantsTest, TheNextBookIsTheEpilogueWhileItsStoryIsTold) {
    using enum ChooseUIImageByWorld::Origin;
    using enum GameData::StoryVariant;
    const struct {
        ChooseUIImageByWorld::Origin origin;
        int world;
        bool isEpiloguePossible;
        GameData::StoryVariant story;
        int shown;
    } cases[] = {{Actual, 1, true, EpilogueEntered, 1}, {Last, 1, false, Tutorial, 0},
                 {Next, 0, true, Tutorial, 1},          {Next, 2, false, EpilogueEntered, 0},
                 {Next, 2, true, Tutorial, 3},          {Next, 0, true, EpilogueEntered, 3},
                 {Next, 0, true, EpilogueMainBoss, 1}};
    for (const auto& each : cases) {
        ChooseGameobjectByWorld chooser;
        chooser.comicOrigin = each.origin;
        chooser.sketchBookPossible = each.isEpiloguePossible;
        Page().worldIndex = each.world;
        GameData::FindInstance()->lastStoryVariantIdx = each.story;
        // The pointer difference prints the index of the failing case.
        EXPECT_EQ(chooser.ChooseGameObject(), each.shown) << &each - cases;
    }
}

TEST_F(VariantsTest, TheBossPageHasTheColoursOfThePageBefore) {
    const Color red{1, 0, 0, 1}, magenta{1, 0, 1, 1};
    // Only the third colour is red, so page index 3 must read entry 2 and not its own, which is
    // left at the default.
    ColorManager::cm->availableColorsList.push_back({"Moss", {{}, {}, red, {}}});
    const Ref<SpriteRenderer> picture = Make<SpriteRenderer>("Moss");
    const Ref<ChooseColor> paint = picture->Object().AddComponent<ChooseColor>();
    Page().worldSubIndex = 3;
    paint->SetColor("Moss");
    EXPECT_EQ(picture->color, red);
    // A name without an entry in the list falls back to magenta.
    paint->SetColor("Mos");
    EXPECT_EQ(picture->color, magenta);
}

TEST_F(VariantsTest, ACannonChangesItsRhythmInTheDarkAndKeepsItsTwinForTheSketchbook) {
    ExpectedErrors errors{"can't shoot"}; // these cannons have only a rhythm
    auto makeCannon = [](const char* name) {
        const Ref<FireCannon_01> cannon = Make<FireCannon_01>(name);
        cannon->pauseTime = 4;
        cannon->minimumPauseTime = 1;
        Add(cannon->Object(), "ReplaceFireTrap");
        return cannon->GetComponent<ReplacePrefab>();
    };
    const Ref<SceneObject> sketch = Templates::Keep(makeCannon("Sketch")->Object());
    const Ref<ReplacePrefab> dark = makeCannon("Dark"), plain = makeCannon("Plain");
    // The sketch link must be set before Keep takes the dark cannon as a template, since the clone
    // made from it later needs that link to switch.
    dark->sketchPrefab = sketch;
    plain->darkPrefab = Templates::Keep(dark->Object());
    Room().isDarkLevel = true;
    game.Frames(2);
    const Ref<FireCannon_01> inTheDark = FindFirst<FireCannon_01>();
    EXPECT_EQ(inTheDark->Name(), "Dark(Clone)");
    // Vec3 merely bundles three numbers into one comparison. In the dark the pause drops from 4 to
    // 3 while its minimum rises from 1 to 1.5.
    EXPECT_EQ(Vec3(inTheDark->ammoSpeed, inTheDark->pauseTime, inTheDark->minimumPauseTime), Vec3(6, 3, 1.5f));

    // The room stays dark throughout, yet the sketch cannon must keep its pause of 4. Going back
    // to true a second time shows that the switch can be repeated.
    for (bool isSketch : {true, false, true}) {
        Room().isSketchActive = Page().isSketchbook = isSketch;
        game.Frames(2);
        // ASSERT stops the test here, because the lines below dereference the cannon that was
        // found.
        ASSERT_EQ(FindAll<FireCannon_01>().size(), 1u);
        EXPECT_EQ(FindFirst<FireCannon_01>()->Name(), isSketch ? "Sketch(Clone)" : "Dark(Clone)");
        EXPECT_EQ(FindFirst<FireCannon_01>()->pauseTime, isSketch ? 4 : 3);
    }
    // Inactive cannons count too; adding another clone at each switch would push the total past
    // three.
    EXPECT_EQ(FindAll<FireCannon_01>(Inactive::Include).size(), 3u);
}

TEST_F(VariantsTest, LeavesBeforeTheEyeAreWhiteWhileTheRoomIsASketch) {
    const Ref<SpriteRenderer> leaves = Make<SpriteRenderer>("W01_Fore_Palm");
    // Ending on false checks that the tint returns after the sketch, as the colour must again
    // differ from the default.
    for (const bool isSketch : {false, true, false}) {
        Room().isSketchActive = isSketch;
        Room().UpdateLevelColor();
        EXPECT_EQ(leaves->color == Color(), isSketch);
    }
}

TEST_F(VariantsTest, ASawTakesTheMountingThatFitsTheRock) {
    const Vec2 left{-1, 0}, right{1, 0}, up{0, 1}, down{0, -1};
    // Rock on exactly one side selects the side mounting, even with rock above or below. With rock
    // on both sides the side mounting is passed over, so left, right and down give the lower one.
    // Without rock the saw stays as it is, and enclosed on all four sides it vanishes with no
    // replacement.
    const std::pair<std::vector<Vec2>, std::string> cases[] = {{{}, "Saw"},
                                                               {{down}, "Down(Clone)"},
                                                               {{up}, "Top(Clone)"},
                                                               {{left, down}, "Side(Clone)"},
                                                               {{left, right, down}, "Down(Clone)"},
                                                               {{left, up, down}, "Side(Clone)"},
                                                               {{left, right, up, down}, ""}};
    auto mounting = [](const char* name) { return Templates::Keep(Make<IrreplaceableEnemy>(name)->Object()); };
    const Ref<SceneObject> side = mounting("Side"), top = mounting("Top"), bottom = mounting("Down");
    for (const auto& [rocks, expected] : cases) {
        const Ref<SceneObject> walls = SceneObject::Make("Walls");
        for (Vec2 rock : rocks) PutBlock(rock, {0.5f, 0.5f}, "Default", "Collision", walls);
        const Ref<ReplaceDirectionSaw> saw = Make<ReplaceDirectionSaw>("Saw");
        saw->sideSaw = side, saw->topSaw = top, saw->downSaw = bottom;
        game.Frames(2);
        // A replaced saw leaves its Ref empty, and the mounting is then found through the
        // IrreplaceableEnemy component that the three templates were given.
        const Ref<Component> found = saw ? Ref<Component>(saw) : Ref<Component>(FindFirst<IrreplaceableEnemy>());
        EXPECT_EQ(found ? found->Name() : "", expected);
        // Mounting and walls must go before the next case, or its saw would meet old rocks and the
        // search could return the previous mounting.
        if (found) DestroyNow(found->Object());
        DestroyNow(walls);
    }
}
