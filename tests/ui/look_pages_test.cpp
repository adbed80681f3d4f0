/*
 * Plays the handbook's look and loadout pages through clicks, actions and pad input, and compares
 * what the hero then wears or holds. OpenTab leads there, Click finds a widget by its object name,
 * and Worn and SpriteOf read the result from the heroes in SessionData rather than from the page.
 * Where a choice has to last, Close and Restart follow, so the checks see a hero set up anew.
 * Progress is granted by writing win counts, challenges and skills straight into GameData, after
 * which the tests enter the page again.
 */
#include "combat/firearm.h"
#include "combat/melee_weapon.h"
#include "combat/player_weapon_controller.h"
#include "core/game_master.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/data/files.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/platformer_character_2d.h"
#include "menu_tools.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "ui/handbook/handbook_panel.h"
#include "ui/looks/customize_hero_ui.h"
#include "ui/looks/player_made_heads.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <png.h>

namespace {
class LookPagesTest : public testing::Test {
protected:
    using Option = GameData::PlayerCustomizableType;

    void OpenTab(const char* tab) {
        MenuTools::OpenDesk(game);
        MenuTools::OpenHandbook(game);
        Click(tab);
    }
    // Gives an empty reference when no widget found in the handbook has the name, which tests use
    // to see that a row or button is gone. Click dereferences the result at once, so its widget
    // has to be there.
    static Ref<SceneObject> Widget(std::string_view name) {
        for (const Ref<Selectable>& widget : UIRoot::Get()->HandbookPanel()->GetComponentsInChildren<Selectable>())
            if (widget->Name() == name) return widget->Object();
        return {};
    }
    void Click(std::string_view name) { MenuTools::Click(game, *Widget(name)); }
    void Close() {
        game.Press("Cancel");
        game.Seconds(1.5f);
    }
    void Restart() {
        game.Restart("W01_PracticeRoom_Floors");
        game.Frames(3);
    }
    static PlatformerCharacter2D& Hero(size_t index = 0) { return *SessionData::FindInstance()->players[index]; }
    static int Worn(Option option, size_t hero = 0) { return Hero(hero).GetPlayerCustomizable(option).value; }
    // Reads the name of the sprite that Usual gives for the drawn one, so it can differ from that
    // of the picture on screen. The part must be a child of genderRootTransform with a
    // SpriteRenderer.
    static std::string SpriteOf(const char* part) {
        const Ref<SpriteRenderer> picture = Hero().genderRootTransform->FindChild(part)->GetComponent<SpriteRenderer>();
        return PlayerSpriteReplacer::Usual(picture->sprite)->name;
    }

    GameBench game;
};

TEST_F(LookPagesTest, ALockedPresetIsOnlyTriedOnUntilItIsEarned) {
    OpenTab("TabLook");
    // Pumpkin brings head 2 and is kept: it is the look to which the hero has to fall back once
    // the locked Robot, worn while the page is open, comes off.
    Click("Pumpkin");
    Click("Robot");
    EXPECT_EQ(Worn(Option::Body), 3);
    EXPECT_TRUE(CustomizeHeroUI::Find()->unlockConditionsGameObject->IsActive());
    Close();
    EXPECT_EQ(Worn(Option::Head), 2);
    EXPECT_EQ(SpriteOf("UpperBody"), "hero/hero/UpperBody");

    GameData::FindInstance()->heroStats.winCount[Index(DamageSource::W02BossMain01)] = 1;
    MenuTools::OpenHandbook(game);
    EXPECT_TRUE(Widget("TabLook")->FindChild("Txt_NewSkin")->IsActive());
    Click("TabLook");
    Click("Robot");
    Click("Fox");
    SessionData::FindInstance()->Quitting(); // with the locked fox on
    Restart();
    // Head 3 is Robot's, the last earned choice; the locked Fox that was on at the end must not be
    // stored.
    EXPECT_EQ(Worn(Option::Head), 3);
    EXPECT_EQ(SpriteOf("UpperBody"), "hero/looks/robot/UpperBody");
}

TEST_F(LookPagesTest, RowsWrapAndWhatTheyChoseOutlastsARestart) {
    OpenTab("TabLook");
    Click("Gender");
    EXPECT_FALSE(Widget("Beard"));
    MenuTools::Click(game, *Widget("Hair")->FindChild("Next"));
    for (int i = 0; i < 3; ++i) game.Press("MenuAdditionalAction"), game.Frames(2);
    MenuTools::Click(game, *Widget("SkinColor")->FindChild("Previous"));
    Close();
    Restart();
    EXPECT_EQ(Hero().chosenGender, 1);
    EXPECT_EQ(Worn(Option::Hair), 6); // only a heroine has it
    EXPECT_EQ(Hero().GetPlayerCustomColor(GameData::PlayerColorType::Skin).value, 5);
}

TEST_F(LookPagesTest, TryingALockedHeroOnCostsAHeroineNoHairButBecomingAHeroDoes) {
    OpenTab("TabLook");
    Click("Heroine");
    for (int hair = 1; hair >= 0; --hair) MenuTools::Click(game, *Widget("Hair")->FindChild("Previous"));
    // The order is the test: Robot is locked and merely tried on, so hair 6 stays and is still
    // there under Heroine, while really becoming Hero replaces it with 5. The first pair is
    // spelled out because the type of the list is deduced from it.
    for (const auto& [preset, hair] : {std::pair("Robot", 6), {"Heroine", 6}, {"Hero", 5}}) {
        Click(preset);
        EXPECT_EQ(Worn(Option::Hair), hair) << preset;
    }
}

TEST_F(LookPagesTest, ARandomLookGivesNothingThatHasToBeEarned) {
    OpenTab("TabLook");
    // Collects the hair numbers met, because a random look may repeat an earlier one; twelve tries
    // must show at least three.
    std::set<int> styles;
    for (int i = 0; i < 12; ++i) {
        game.Press("MenuAdditionalAction2");
        game.Frames(2);
        styles.insert(Worn(Option::Hair));
        // A random look has to leave these at 0, since a pick among them could hand out something
        // not yet earned.
        for (const Option kept : {Option::Body, Option::Head, Option::Gender, Option::SuperPower, Option::Grenade})
            ASSERT_EQ(Worn(kept), 0) << NameOf(kept);
    }
    EXPECT_GT(styles.size(), 2u);
}

TEST_F(LookPagesTest, AModesOwnHeroGivesThePlayersLookBack) {
    OpenTab("TabLook");
    Click("Screen");
    Close();
    using Mode = GameData::GameMode;
    // Normal comes last, so the player's own head 5 must have outlived two foreign heroes, heads
    // 12 and 13, with a store and a restart under each.
    for (const auto& [mode, head] : {std::pair(Mode::TimeShift, 12), {Mode::RhythmBased, 13}, {Mode::Normal, 5}}) {
        GameData::FindInstance()->gameMode = mode;
        CustomizeHeroUI::Find()->DressForGameMode();
        EXPECT_EQ(Worn(Option::Head), head);
        GameData::FindInstance()->StoreKeepingRun(); // and then the program is killed
        Restart();
        EXPECT_EQ(Worn(Option::Head), head);
        EXPECT_EQ(Hero().chosenGender, mode == Mode::RhythmBased);
    }
}

TEST_F(LookPagesTest, TheDevelopersKeysEquipTheHeroWithoutARoom) {
    OpenTab("TabLook");
    GameData::FindInstance()->BuildVersion()->isDevBuild = true;
    for (const auto& [key, holding] : {std::pair(Key::Digit5, Firearm::kPair),
                                       {Key::Digit6, Firearm::kTwoHands},
                                       {Key::Digit7, Firearm::kOneHand}}) {
        for (const bool isDown : {true, false}) {
            Hands::SetKey(key, isDown);
            game.Frames(2);
        }
        EXPECT_EQ(Hero().playerWeaponController->firearms.at(0)->handHolding, holding);
    }
    EXPECT_GT(Hero().inventory->GetTotalArmor(), 0);
    Close();
    game.StartRun();
}

TEST_F(LookPagesTest, EachHeroOfTwoKeepsTheirOwnChoices) {
    MenuTools::OpenDesk(game);
    GameMaster::SetCoopActive(true, nullptr, false);
    GameData::FindInstance()->challenges[Index(GameData::ChallengeType::ComboChallenge)].isCompleted = true;
    MenuTools::OpenHandbook(game);
    // The clicks alternate between the heroes: the first Switch lets the second take OverCharge,
    // TabLook begins with the first again, who takes Screen and tries the locked Fox, and the next
    // Switch gives Pumpkin to the second. So the first ends with head 5 and the second with head
    // 2.
    for (const char* name : {"TabLoadout", "Switch", "OverCharge", "TabLook", "Screen", "Fox", "Switch", "Pumpkin"})
        Click(name);
    Close();
    EXPECT_EQ(std::pair(Worn(Option::Head), Hero().power), std::pair(5, Powers::IceBlast));
    EXPECT_EQ(std::pair(Worn(Option::Head, 1), Hero(1).power), std::pair(2, Powers::OverCharge));
}

TEST_F(LookPagesTest, EarnedGearIsInTheHerosHandsInTheNextRun) {
    using Challenge = GameData::ChallengeType;
    const std::tuple<const char*, Challenge, const char*> blades[] = {
        {"FireAxe", Challenge::MeleeWeaponChallenge1, "weapons/melee/axe"},
        {"SkullMace", Challenge::MeleeWeaponChallenge2, "weapons/melee/mace"},
        {"FryingPan", Challenge::MeleeWeaponChallenge3, "items/melee/pan"}};
    OpenTab("TabLoadout");
    GameData& data = *GameData::FindInstance();
    const auto held = [] { return Hero().meleeWeapon->GetComponent<ItemInfo>()->nameOfItem; };
    for (const auto& [name, challenge, sprite] : blades) {
        Click(name);
        EXPECT_NE(held(), name);
        data.challenges[Index(challenge)].isCompleted = true;
        // The page is left and entered again to take up the new challenge, and the change of
        // gender in between means that the blade has to be shown on the other figure.
        for (const char* widget : {"TabLook", "Gender", "TabLoadout", name}) Click(widget);
        EXPECT_EQ(held(), name);
        EXPECT_EQ(SpriteOf("Sword_01"), sprite);
    }
    for (const Challenge won : {Challenge::ShotgunKills, Challenge::SpeedChallenge2})
        data.challenges[Index(won)].isCompleted = true;
    using Skill = GameData::PlayerParameterType;
    for (const Skill skill : {Skill::UnlockShotgun, Skill::UnlockIncendiaryGranade})
        data.GetPlayerParameter(skill).value = 1;
    for (const char* widget : {"TabLook", "TabLoadout", "Shotgun", "BulletTime", "FireGrenade", "TabLook", "Pumpkin"})
        Click(widget);
    Close();
    Restart();
    game.StartRun();
    EXPECT_EQ(held(), "FryingPan");
    EXPECT_EQ(SpriteOf("Sword_01"), "items/melee/pan");
    // Compares the objects themselves: the inventory must hold the very weapon in the hero's hand,
    // not a second one of the same kind.
    EXPECT_EQ(Hero().inventory->GetItemByType(ItemType::Melee), &Hero().meleeWeapon->Object());
    EXPECT_EQ(Hero().playerWeaponController->firearms.at(0)->weaponType, WeaponType::Shotgun);
    EXPECT_EQ(Hero().power, Powers::BulletTime);
    EXPECT_EQ(Hero().inventory->GetItemByType(ItemType::Grenade)->GetComponent<ItemInfo>()->nameOfItem, "FireGrenade");
}

TEST_F(LookPagesTest, APadReachesEveryButton) {
    OpenTab("TabLook");
    // Each round checks the page that is open and then clicks on to the next: looks, more heads,
    // own heads, loadout. The last click leads back to a page already checked.
    for (const char* next : {"MoreHeads", "ToOwn", "TabLoadout", "TabLook"}) {
        game.Frames(2);
        ASSERT_TRUE(EventSystem::Current()->Selected()) << "before " << next;
        std::vector reached{EventSystem::Current()->Selected()->GetComponent<Selectable>()};
        // Walks the neighbours breadth first. The list grows while it is read, hence the index
        // instead of iterators and the size asked anew in each pass; a widget already in it is not
        // added again, which ends the walk.
        for (size_t i = 0; i < reached.size(); ++i)
            for (const Direction4 way : {Direction4::Left, Direction4::Right, Direction4::Up, Direction4::Down})
                if (const auto other = reached[i]->Neighbour(way); other && !std::ranges::count(reached, other))
                    reached.push_back(other);
        std::set<std::string> names, wanted;
        for (const Ref<Selectable>& widget : reached) names.insert(widget->Name());
        for (const Ref<Selectable>& widget : UIRoot::Get()->HandbookPanel()->GetComponentsInChildren<Selectable>())
            if (widget->navigation != Selectable::Navigation::None) wanted.insert(widget->Name());
        EXPECT_EQ(names, wanted) << "before " << next;
        Click(next);
    }
}

TEST_F(LookPagesTest, ThePicturesOfThePadsTriggersLeafThroughTheHeads) {
    ScriptedPad pad("Pro Controller");
    const auto press = [&](const char* button) {
        for (const float amount : {1.f, 0.f}) {
            pad.Set(button, amount);
            game.Frames(3);
        }
    };
    OpenTab("TabLook");
    Click("MoreHeads");
    EXPECT_FALSE(Widget("ToOwn")->FindChild("Trigger")->IsActive()) << "the mouse was used last";
    press("D-Pad Down");
    // The right trigger, picture 3, turns to the own heads, where ToOwn is no longer found; there
    // the left trigger, picture 2, turns back to the gallery.
    for (const auto& [turn, trigger, picture] :
         {std::tuple("ToOwn", "Right Trigger", "3"), {"ToGallery", "Left Trigger", "2"}}) {
        const Ref<SceneObject> shown = Widget(turn)->FindChild("Trigger");
        ASSERT_TRUE(shown->IsActive());
        EXPECT_EQ(shown->GetComponent<RichText>()->text, Join("<sprite=\"KeyIcons_Switch\" index=", picture, ">"));
        press(trigger);
        EXPECT_FALSE(Widget(turn));
    }
}

TEST_F(LookPagesTest, APlayerMadeHeadIsWornWhileItsFileIsSound) {
    const auto draw = [](const std::string& name, unsigned side) {
        const std::string folder = PlayerMadeHeadsFolder() + "/" + name;
        std::filesystem::create_directories(folder);
        // libpng's simplified writer wants the structure zeroed and its version set first. The
        // format takes one byte per pixel, and with a row stride of 0 the library works out the
        // row length itself.
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = image.height = side;
        image.format = PNG_FORMAT_GRAY;
        const std::vector<uint8_t> pixels(side * side, 200);
        png_image_write_to_file(&image, (folder + "/Head_Normal.png").c_str(), 0, pixels.data(), 0, nullptr);
        return folder;
    };
    WriteFile(draw("damaged", 8) + "/Head_Normal.png", "not a picture");
    draw("huge", 600);
    WriteFile(draw("plain", 8) + "/Skin.txt", "300 0 0 F");
    const std::string red = draw("red", 8);
    WriteFile(red + "/Skin.txt", "255 0 0 F");

    OpenTab("TabLook");
    // Of the four folders, the one with an unreadable picture and the one of 600 pixels are left
    // out; plain still counts although its Skin.txt holds 300, which leaves 2.
    EXPECT_EQ(CustomizeHeroUI::Find()->yourOwnHeadsCount, 2);
    EXPECT_EQ(Hero().chosenGender, 0);
    for (const char* widget : {"MoreHeads", "ToOwn", "Own2"}) Click(widget);
    Widget("Size")->GetComponent<Slider>()->SetValue(10);
    Close();
    // Own2 was red, after plain. With a third head in the folder the numbers can shift, so the
    // choice has to be found again by something other than its number.
    WriteFile(draw("new", 8) + "/Skin.txt", "0 255 0"); // takes its place
    Restart();
    EXPECT_EQ(SpriteOf("Base"), "heads/red/Head_Normal.png");
    EXPECT_EQ(Hero().chosenGender, 1);
    EXPECT_EQ(Hero().customHeadSkinColor, (Color{1, 0, 0}));
    const auto headSize = [] { return Hero().headAnimator->Object().Parent()->LocalScale().x; };
    // A mode's own hero has a head of plain size; back in Normal mode the slider's 10 shows again
    // as 1.25.
    for (const auto& [mode, size] :
         {std::pair(GameData::GameMode::TimeShift, 1.f), {GameData::GameMode::Normal, 1.25f}}) {
        GameData::FindInstance()->gameMode = mode;
        CustomizeHeroUI::Find()->DressForGameMode();
        EXPECT_FLOAT_EQ(headSize(), size) << NameOf(mode);
    }

    std::filesystem::remove_all(red);
    Restart();
    EXPECT_EQ(Worn(Option::Head), 0);
    EXPECT_EQ(Hero().headScale, 1);
    // The checks above are EXPECTs, which do not end the test, so the folder is removed also after
    // a failed one.
    std::filesystem::remove_all(PlayerMadeHeadsFolder());
}
}
