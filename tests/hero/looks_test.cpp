/*
 * Checks which pictures and colours the heroes show after a choice of body, head, hair or gender,
 * after putting on items, and in co-op. The choices live in the game data and in the inventory.
 * The tests change them, apply them and then read the sprites of named parts below the hero's
 * genderRootTransform. That root differs between the two genders, so after a change of gender
 * ReinitializeAfterGenderChange has to run before the parts are looked up.
 */
#include "hero_test.h"

#include "common/prefab_reference.h"
#include "core/game_master.h"
#include "engine/animation/animator.h"
#include "engine/render/sprite_renderer.h"
#include "hero/figure/player_sprite_replacer.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/item_info.h"
#include "world/variants/choose_color.h"

namespace {
using Look = GameData::PlayerCustomizableType;
using Paint = GameData::PlayerColorType;

class LooksTest : public HeroTest {
protected:
    void SetUp() override { Enter("Slopes"); }

    // Gives the name of the sprite that a part shows, or an empty string if its renderer has none.
    // The part is looked up anew on each call, so this follows a change of gender.
    static std::string Picture(PlatformerCharacter2D& who, const char* part) {
        const Asset<Sprite> sprite = who.genderRootTransform->FindChild(part)->GetComponent<SpriteRenderer>()->sprite;
        return sprite ? sprite->name : "";
    }
    // Stores the choice and applies it at once, so the pictures can usually be checked without
    // stepping a frame.
    static void Choose(PlatformerCharacter2D& who, Look look, int value) {
        who.GetPlayerCustomizable(look).value = value;
        who.ApplyCustomization();
    }
    // Puts the item into the inventory's list as well as on the hero, because Clear and
    // RecalculateModifiers are called on the inventory later. What was worn before is not taken
    // out of the list. The item is returned so that a test can still change it.
    Ref<InventoryItem> Wear(const char* name) {
        Ref<InventoryItem> item = Instantiate(PrefabReference::GetPrefab(name))->GetComponent<InventoryItem>();
        hero->inventory->inventoryItems.push_back(item);
        item->Assign(hero, false);
        return item;
    }
};

TEST_F(LooksTest, EachHeroWearsTheBodyThatItsPlayerChose) {
    constexpr const char* kUsual = ""; // also under a look that is only a head
    // Each body number stands with the folder of its pictures. Number 1 leads to
    // hero/looks/skeleton/arm, while number 2 leaves the ordinary arm. Special and usual bodies
    // are mixed, so the way back is checked as well.
    const std::pair<int, const char*> cases[] = {{1, "skeleton"},   {2, kUsual},   {3, "robot"},  {4, "jetpacker"},
                                                 {5, kUsual},       {6, "cthulu"}, {7, "furry"},  {8, "necro"},
                                                 {9, "robo_skull"}, {10, "devil"}, {11, "plimo"}, {12, "glass"},
                                                 {13, "dancer"},    {0, kUsual},   {14, kUsual}};
    for (const Ref<PlatformerCharacter2D>& who : SessionData::FindInstance()->players) {
        // Co-op is not active here, so a hero may not have been set up yet.
        if (!who->hasBeenInitialized) who->Initialize();
        // The skin that has to come back when a special body is taken off.
        who->GetPlayerCustomColor(Paint::SavedSkin).value = 3;
        const bool isFemale = who->playerIndex == 1;
        who->GetPlayerCustomizable(Look::Gender).value = isFemale;
        who->ReinitializeAfterGenderChange();
        EXPECT_EQ(who->genderRootTransform->name, isFemale ? "Graphics" : "Graphics_MALE");
        const std::string ordinary = isFemale ? "hero/looks/female/" : "hero/hero/";
        for (const auto& [body, drawing] : cases) {
            SCOPED_TRACE(body);
            Choose(*who, Look::Body, body);
            // An empty name marks the usual body, so its first character decides.
            const bool isCustom = *drawing != 0;
            EXPECT_EQ(Picture(*who, "arm"), isCustom ? Join("hero/looks/", drawing, "/arm") : ordinary + "arm");
            EXPECT_EQ(Picture(*who, "HeadGraphics"), ordinary + "HeadGraphics"); // heads are chosen on their own
            EXPECT_EQ(who->customBody, isCustom);
            const GameData::Choice& skin = who->GetPlayerCustomColor(Paint::Skin);
            // A special body takes the last skin in the list, and a usual one returns to the saved
            // skin 3.
            EXPECT_EQ(skin.value, isCustom ? skin.numElements - 1 : 3);
        }
    }
}

TEST_F(LooksTest, AHeadOfItsOwnTakesThePlaceOfTheUsualOne) {
    // The first child is the usual head and the second is the one for special heads. Exactly one
    // of them may be switched on.
    const Ref<SceneObject> head = hero->genderRootTransform->FindChild("Head");
    struct Case {
        int choice;
        const char* picture; // none: the usual head
    };
    // The 0 between two special heads checks that the usual one returns. The 14 is a choice other
    // than 0 that still has no head of its own.
    for (const Case& each : {Case{1, "skeleton"}, {13, "dancer"}, {0, nullptr}, {2, "pumpkin"}, {14, nullptr}}) {
        Choose(*hero, Look::Head, each.choice);
        EXPECT_EQ(head->Child(0)->IsActiveSelf(), !each.picture) << each.choice;
        EXPECT_EQ(head->Child(1)->IsActiveSelf(), bool(each.picture)) << each.choice;
        EXPECT_TRUE(hero->headAnimator->Object().IsActive());
        if (!each.picture) continue;
        EXPECT_EQ(Picture(*hero, "Base"), Join("hero/looks/", each.picture, "/HeadGraphics"));
    }
}

TEST_F(LooksTest, AllOfAHeroinesHairHasTheChosenColour) {
    hero->GetPlayerCustomizable(Look::Gender).value = 1;
    hero->ReinitializeAfterGenderChange();
    // The second pass goes back to the first colour, so a tint left over from the pass before
    // would be noticed.
    for (const int choice : {3, 0}) {
        hero->GetPlayerCustomColor(Paint::Hair).value = choice;
        hero->ApplyCustomization();
        const Color wanted = GameData::FindInstance()->colorsLists[Index(Paint::Hair)].colors[size_t(choice)];
        for (const char* part : {"Hair", "hood", "scalp"})
            EXPECT_EQ(hero->genderRootTransform->FindChild(part)->GetComponent<SpriteRenderer>()->color, wanted)
                << part;
    }
}

TEST_F(LooksTest, WhatIsWornIsSeenUntilItIsGone) {
    // What the hero shows with nothing on, to compare with after the inventory has been cleared.
    const std::string arm = Picture(*hero, "arm"), hand = Picture(*hero, "hand");
    const Ref<SceneObject> hair = hero->genderRootTransform->FindChild("Hair"),
                           headgear = hero->genderRootTransform->FindChild("HeadAdd"),
                           medal = hero->genderRootTransform->FindChild("Wisor01");
    Wear("Helmet_Viking_01");
    EXPECT_EQ(Picture(*hero, "Hat_Back"), "hero/items/viking/Hat_Back");
    EXPECT_FALSE(hair->IsActiveSelf() || headgear->IsActiveSelf());
    // The flag changes after the item has been put on. The hair, which the first helmet hid, still
    // has to be back once the inventory is cleared.
    Wear("Helmet_Knight_02")->hairOff = false;
    EXPECT_EQ(Picture(*hero, "Hat"), "hero/items/knight/Hat");
    EXPECT_EQ(Picture(*hero, "Hat_Back"), ""); // nothing of the old one stays behind the head
    Wear("Body_Knight_02");
    Wear("Gloves_Lucky_01");
    EXPECT_EQ(Picture(*hero, "arm"), "hero/items/knight/arm");
    // Gloves and body armour change different parts, so the arm keeps the knight's picture while
    // the hand takes the one of the gloves.
    EXPECT_EQ(Picture(*hero, "hand"), "hero/items/viking/hand");
    EXPECT_FALSE(medal->IsActiveSelf());

    hero->inventory->Clear(false);
    EXPECT_EQ(Picture(*hero, "arm"), arm);
    EXPECT_EQ(Picture(*hero, "hand"), hand);
    EXPECT_EQ(Picture(*hero, "Hat"), "");
    EXPECT_TRUE(medal->IsActiveSelf() && hair->IsActiveSelf() && headgear->IsActiveSelf());

    Choose(*hero, Look::Body, 3);
    Wear("Body_Knight_02");
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/robot/arm"); // special bodies hide it
}

TEST_F(LooksTest, TheMeleeWeaponIsOnTheBackWhileBothHandsHoldGuns) {
    const Ref<SceneObject> onBack = hero->genderRootTransform->FindChild("SwordOnBack");
    Wear("Machete");
    // The gun that hides the weapon stands between two that show it, so the weapon has to
    // disappear and also come back.
    for (const auto& [gun, isSeen] : {std::pair("Shotgun", true), {"Revolver", false}, {"SMG", true}}) {
        hero->ChangeWeaponTo(Instantiate(PrefabReference::GetPrefab(gun)));
        EXPECT_EQ(onBack->IsActive(), isSeen) << gun;
        // The picture is right even while the object is hidden, so nothing has to be loaded into
        // it when it shows again.
        EXPECT_EQ(Picture(*hero, "SwordOnBack"), "items/melee/machete");
    }
    game.Press("Melee");
    game.Frames(4);
    // During the blow the weapon is hidden by its scale and not by switching its object off, which
    // is why the check differs from the one above.
    EXPECT_EQ(onBack->LocalScale().x, 0); // it is in the hand
    game.Seconds(1);
    EXPECT_EQ(onBack->LocalScale().x, 1);
}

TEST_F(LooksTest, ADashHasTheColourOfWhatItDoes) {
    // No dash is started in this test, so the search includes inactive objects.
    const Ref<ChooseColor> lines = hero->dashAnimator->GetComponentInChildren<ChooseColor>(kInactiveToo);
    const Ref<ItemInfo> shoes = Wear("Shoes_Jumper_01")->GetComponent<ItemInfo>();
    for (auto [modifier, color] :
         {std::pair(Modifier::FireDash, 1), {Modifier::FreezingDash, 2}, {Modifier::DashTime, 0}}) {
        // The list is replaced and not extended, so one modifier counts at a time. The last one
        // has no colour of its own and must bring back 0.
        shoes->properties = {{modifier, 100}};
        hero->inventory->RecalculateModifiers();
        EXPECT_EQ(lines->chosenColor, color);
    }
}

TEST_F(LooksTest, TwoHeroesTellEachOtherApartByColour) {
    SessionData& session = *SessionData::FindInstance();
    const Ref<PlatformerCharacter2D> other = session.players[1];
    other->Initialize();
    other->GetPlayerCustomizable(Look::Gender).value = 1;
    other->ReinitializeAfterGenderChange();
    const std::string hand = Picture(*hero, "hand");
    Wear("Gloves_Knight_02");
    // The active players are written by hand and co-op is not switched on, so the colouring has to
    // be called for explicitly.
    session.activePlayers = {hero, other};
    session.OverrideDefaultBodyLookWithCoopColored();
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/coop_one/arm");
    EXPECT_EQ(Picture(*other, "arm"), "hero/looks/coop_two_female/arm");
    // The heroine's arm comes from the female folder but her tail from the common one, so a single
    // folder does not serve all her parts.
    EXPECT_EQ(Picture(*other, "tail"), "hero/looks/coop_two/tail");
    // Takes the gloves off the picture but keeps the co-op colours, which count as the default
    // look while two heroes play.
    hero->SetItemsToDefaults();
    EXPECT_EQ(Picture(*hero, "hand"), hand);
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/coop_one/arm");

    // With a special body on the first hero the second loses her colour, and with the usual body
    // she gets it back. The change reaches her although the choice is applied to him.
    for (const auto& [body, arm] : {std::pair(3, "hero/looks/female/arm"), {0, "hero/looks/coop_two_female/arm"}}) {
        Choose(*hero, Look::Body, body); // a special one tells them apart
        EXPECT_EQ(Picture(*other, "arm"), arm);
    }

    const Ref<InventoryItem> vest = SceneObject::Make("Vest")->AddComponent<InventoryItem>();
    // The general arm stands last on purpose. If the entries were simply applied in turn, it would
    // replace the female one, and the heroine would show hero/hero/arm.
    vest->toSwapSprites = {{"arm_Female", Sprite::Find("hero/looks/female/arm")},
                           {"arm", Sprite::Find("hero/hero/arm")}}; // in whatever order
    vest->AssignItemByType(*other, ItemInfo::ItemType::Body);
    EXPECT_EQ(Picture(*other, "arm"), "hero/looks/female/arm");

    session.activePlayers = {hero};
    Wear("Body_Knight_02");
    // With one active player there is nobody to tell apart. The call must take the co-op look away
    // without touching the worn vest.
    session.OverrideDefaultBodyLookWithCoopColored();
    EXPECT_EQ(Picture(*hero, "arm"), "hero/items/knight/arm"); // the vest stays on
    hero->SetItemsToDefaults();
    EXPECT_EQ(Picture(*hero, "arm"), "hero/hero/arm");
}

TEST_F(LooksTest, MenusSeeFinerPicturesUntilTheGameGoesOn) {
    PlayerSpriteReplacer& pictures = *hero->GetComponent<PlayerSpriteReplacer>();
    pictures.ReplaceSprites(true, true);
    EXPECT_EQ(Picture(*hero, "arm"), "hero/hero/arm@close");
    // Applying a choice sets the plain picture at once. The finer one follows within the next two
    // frames, so the order of these checks matters.
    Choose(*hero, Look::Body, 3);
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/robot/arm");
    game.Frames(2);
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/robot/arm@close");
    // Pausing and going on is what ends the finer pictures. The frames in between let the game
    // notice both changes.
    GameMaster::gm->Pause(GameMaster::gm->Object());
    game.Frames(2);
    GameMaster::gm->UnPause(GameMaster::gm->Object());
    game.Frames(2);
    EXPECT_EQ(Picture(*hero, "arm"), "hero/looks/robot/arm");
    EXPECT_EQ(Picture(*hero, "shin"), "hero/looks/robot/shin");
}

// Does without the fixture, since the game is restarted in the middle and a hero kept in a member
// would belong to the earlier run.
TEST(LooksInTheProfileTest, BothHeroesFindTheirLooksAgain) {
    GameBench game;
    game.Start("W01_PracticeRoom_Slopes");
    game.Seconds(0.5f);
    // Asks the session on each call, so no hero from before a restart is used after it.
    auto heroes = [] { return SessionData::FindInstance()->players; };
    for (const Ref<PlatformerCharacter2D>& who : heroes()) {
        // The values depend on the index: the first hero gets hair 2 and gender 1, the second hair
        // 3 and gender 0. If the profile mixed the two up, the checks would fail.
        who->GetPlayerCustomizable(Look::Hair).value = 2 + who->playerIndex;
        who->GetPlayerCustomizable(Look::Gender).value = 1 - who->playerIndex;
    }
    GameData::FindInstance()->Store(false, true);
    for (const char* scene : {"", "W01_PracticeRoom_Slopes"}) {
        game.Restart(scene);
        game.Seconds(3);
        for (const Ref<PlatformerCharacter2D>& who : heroes()) {
            EXPECT_EQ(who->GetPlayerCustomizable(Look::Hair).value, 2 + who->playerIndex) << scene;
            EXPECT_EQ(who->genderRootTransform->name, who->playerIndex == 0 ? "Graphics" : "Graphics_MALE") << scene;
        }
    }
}
}
