/*
 * Plays with guns in the hero's hands: where they point, when they fire, how pairs, series,
 * charging and reloading run, and what swaps and resets leave behind. Most tests take a gun, hold
 * the trigger and either wait for a shot or let Watch note them. didFireLastFrame tells of a
 * single frame, so a shot's direction is read in the frame it happens. Where a test repeats at 30,
 * 60 and 240 frames a second, the result must not depend on the rate.
 */
#include "combat/gun_test.h"
#include "engine/render/camera.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/crosshair.h"
#include "hero/powers/hand_over.h"
#include "presentation/sound/rhythm_based_time.h"
#include "ui/panels/main_menu.h"

namespace {
using WeaponHandTest = GunTest;

TEST_F(WeaponHandTest, HoweverItIsHeldAGunPointsAtTheCrosshair) {
    for (const char* name : {"Revolver", "SniperRifle", "SMG"}) {
        Take(name);
        for (const Vec2 mouse : {Vec2{1200, 240}, {1000, 700}, {60, 240}, {200, 700}}) {
            Hands::MoveMouse(mouse);
            hands->timeSinceWasInCombat = 0;
            game.Hold("Horizontal", mouse.y > 500 ? 0 : mouse.x > 640 ? 1 : -1); // a run leans the body
            game.Seconds(0.3f);
            const Vec2 muzzle = hands->firePoints[0]->Position();
            // Two points along the barrel give the direction the gun is seen to point in, whatever
            // way a shot would go.
            const Vec2 barrel = Vec2(hands->firePoints_02[0]->Position()) - muzzle;
            const Vec2 wanted = Vec2(hero->crosshair->Position()) - muzzle;
            // Taken the short way round, so that 359 degrees against 1 counts as 2 and not as 358.
            EXPECT_NEAR(Rotation(barrel.Angle() - wanted.Angle()).Signed(), 0, 1.5f) << name << " " << mouse.x;
        }
    }
}

TEST_F(WeaponHandTest, WhoAimsAtSomebodyAboveIsSeenBesideHisPistol) {
    const Vec2 eye{0.28f, 0.33f}; // of the mask, from the neck
    for (const char* name : {"Pistol", "Snubnose", "Buzzer"}) {
        Take(name);
        const Ref<SpriteRenderer> picture =
            hands->firearms[0]->Object().FindChild("Gun_01")->GetComponent<SpriteRenderer>();
        for (const float above : {0.f, 2.f, 4.f}) {
            Hands::MoveMouse(Camera::Main()->WorldToScreen(hero->Position() + Vec3(9, 1.8f + above)));
            hands->timeSinceWasInCombat = 0;
            game.Seconds(0.3f);
            const SceneObject& head = *hero->genderRootTransform->FindChild("HeadGraphics");
            // From the gun's picture to his eye, in world directions. Turned back by the gun's own
            // rotation below, it can be compared with the sprite's upright rectangle, which must
            // not cover the eye.
            const Vec2 seen = Vec2(head.Position() - picture->Position()) + head.WorldRotation() * eye;
            EXPECT_FALSE(picture->sprite->area.Contains(Rotation(-picture->Object().WorldRotation().Degrees()) * seen))
                << name << ", aimed " << above << " up";
        }
    }
}

TEST_F(WeaponHandTest, TheFirstShotAfterPeaceOrReloadingIsAimedToo) {
    const std::pair<const char*, Vec2> cases[] = {
        {"Revolver", {1200, 240}}, {"SniperRifle", {1200, 240}}, {"Revolver", {800, 700}}, {"SniperRifle", {800, 700}}};
    for (const auto& [name, mouse] : cases) {
        Hands::MoveMouse(mouse); // who aims high leans back to reload
        const Ref<Firearm> gun = Take(name);
        gun->playerRecoil = 0;
        game.Seconds(1.5f);
        // One round left: the first shot comes after peace and empties the gun, so the second has
        // to wait for the reload.
        gun->actualClipSize = 1;
        game.Hold("Fire1");
        for (const char* after : {"peace", "reloading"}) {
            ASSERT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 3));
            const Vec2 wanted = hero->crosshair->Position() - gun->firePoint->Position();
            EXPECT_NEAR(gun->shootingDirection.Angle(), wanted.Angle(), 2) << name << " after " << after;
            // Moves past the frame of the shot; else the next wait would find the same shot again.
            game.Frames(1);
        }
        game.Release("Fire1");
    }
}

TEST_F(WeaponHandTest, ShotsGoWhereAMovingMouseIsAndNotWhereItWas) {
    constexpr float kTurn = 4; // degrees a frame
    const Ref<Firearm> gun = Take("AssaultRifle");
    // Without recoil and scatter, what error remains is that of the aim.
    gun->playerRecoil = gun->MaxSpread = 0;
    gun->actualClipSize = 1000;
    float behind = 0, shots = 0;
    game.Hold("Fire1");
    for (int frame = 0; frame < 180; ++frame) { // twice round him
        const Vec2 middle = Camera::Main()->WorldToScreen(hero->playerCenter->Position());
        const Vec2 mouse = middle + Rotation(float(frame) * kTurn) * Vec2(250, 0);
        Hands::MoveMouse(mouse);
        game.Frames(1);
        if (!gun->didFireLastFrame) continue;
        const Vec2 wanted = Camera::Main()->ScreenToWorld(mouse) - gun->firePoint->Position();
        // Signed, so errors to both sides cancel out while a steady lag adds up. Aiming where the
        // mouse was one frame ago would give a mean of 4 degrees; 2 is the limit.
        behind += Rotation(wanted.Angle() - gun->shootingDirection.Angle()).Signed();
        ++shots;
    }
    ASSERT_GT(shots, 10);
    EXPECT_NEAR(behind / shots, 0, kTurn / 2);
}

TEST_F(WeaponHandTest, TheHandThatStruckAimsItsGunOfAPairAgain) {
    hero->ChangeMeleeWeaponTo(Instantiate(Templates::Find("SkullMace"))); // the slowest
    Take("SMG");
    // The second gun of the pair, which is put away during a strike, so its hand has to find the
    // aim again.
    const Ref<Firearm> gun = hands->firearms.at(1);
    gun->MaxSpread = 0;
    game.Hold("Fire1");
    game.Seconds(0.5f);
    game.Tap("Melee");
    ASSERT_TRUE(game.Until([&] { return hands->isAttackingMelee; }, 0.1f));
    ASSERT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 1));
    const Vec2 wanted = hero->crosshair->Position() - gun->firePoint->Position();
    EXPECT_NEAR(gun->shootingDirection.Angle(), wanted.Angle(), 5);
    game.Release("Fire1");
    game.Press("SuperPower2"); // a grenade
    // A throw puts this gun away as well, so first it must vanish and then come back.
    ASSERT_TRUE(game.Until([&] { return !gun->Object().IsActive(); }, 0.5f));
    EXPECT_TRUE(game.Until([&] { return gun->Object().IsActive(); }, 1)) << "the hand that threw has its gun again";
}

TEST_F(WeaponHandTest, APairFiresInEvenTurnsAtAnyFrameRateAndIsFilledAsOne) {
    for (const int rate : {30, 60, 240}) {
        // The trigger is still held from the round before.
        game.Release("Fire1");
        Take("SMG");
        for (const Ref<Firearm>& gun : hands->firearms) gun->fireRate = 7; // half a turn is no whole number of frames
        game.Hold("Fire1");
        const auto shots = Watch(1, rate);
        // Two guns at 7 shots a second each.
        EXPECT_NEAR(float(shots.size()), 14, 1) << rate;
        for (size_t i = 0; i < shots.size(); ++i) {
            // The second gun starts and then they alternate. An even gap is 1/14, about 0.071
            // seconds, so 0.05 leaves room for rounding to frames.
            EXPECT_EQ(shots[i].hand, (i + 1) % 2) << rate;
            EXPECT_GT(i == 0 ? 1 : shots[i].time - shots[i - 1].time, 0.05f) << rate;
        }
    }
    ASSERT_TRUE(game.Until([&] { return hands->firearms[0]->isReloading; }, 3));
    // One gun's reload silences both, and afterwards both fire again. A strike silences them too.
    EXPECT_TRUE(Watch(1).empty());
    EXPECT_GT(Watch(0.6f).size(), 6u);
    hands->MeleeAttack();
    EXPECT_TRUE(Watch(0.3f).empty());
}

TEST_F(WeaponHandTest, APairKeepsItsSlotAndItsOwnColourThroughSwaps) {
    const Ref<Firearm> revolver = hands->firearms.at(0), pair = Make("SMG");
    const Color own = pair->gunLightColor;
    pair->slot = 2;
    pair->gunLightColor = {0, 0, 1, 1}; // an element's
    pair->Object().SetActive(false);
    hands->firearmsInBackpack = {pair};
    // A second round shows whether a swap leaves an extra gun behind or loses one.
    for (int round = 0; round < 2; ++round) {
        hands->SwapWeapon();
        ASSERT_EQ(hands->firearms.size(), 2u);
        EXPECT_EQ(hands->spreadPoints.size(), 2u);
        EXPECT_TRUE(hands->firearms[1]->Object().IsActive());
        EXPECT_EQ(hands->chosenSlot, 2);
        EXPECT_EQ(hands->firearms[1]->slot, 2);
        // The second gun shows the pair's own colour and not the blue that was put on the first.
        EXPECT_EQ(hands->firearms[1]->gunLightColor, own);
        EXPECT_TRUE(hands->GetFirearm(1) == revolver && hands->GetFirearm(2) == pair);
        // The revolver and the two of the pair, inactive ones included.
        EXPECT_EQ(hero->GetComponentsInChildren<Firearm>(kInactiveToo).size(), 3u);
        hands->SwapWeapon();
        EXPECT_EQ(hands->firePoints.size(), 1u);
        EXPECT_EQ(hero->GetComponentsInChildren<Firearm>().size(), 1u);
    }
}

TEST_F(WeaponHandTest, TheOtherGunNeedNotWaitForAReload) {
    const Ref<Firearm> slow = Take("Minigun"), other = Make("Revolver");
    other->Object().SetActive(false);
    hands->firearmsInBackpack = {other};
    // The reload of the gun that is put away must not hold up the trigger of the new one.
    slow->StartReloading();
    game.Seconds(0.3f);
    hands->SwapWeapon();
    game.Hold("Fire1");
    EXPECT_FALSE(Watch(0.1f).empty());
}

TEST_F(WeaponHandTest, NoScreenOfThePauseMenuSwapsTheGuns) {
    using Panel = MainMenu::Panel;
    const Ref<Firearm> inHand = hands->firearms.at(0), other = Make("SMG");
    other->Object().SetActive(false);
    hands->firearmsInBackpack = {other};
    game.Press("Pause");
    game.Seconds(0.3f);
    for (const Panel screen : {Panel::Pause, Panel::Options, Panel::Controls, Panel::Stats}) {
        Menu().GoToPanel(screen, Panel::Pause, Menu().currentPanelObject);
        game.Press("Swap Weapons");
        game.Frames(2);
        EXPECT_EQ(hands->firearms.at(0), inHand) << NameOf(screen);
    }
}

TEST_F(WeaponHandTest, ASeriesThatHasBegunEndsAndNoOtherFollows) {
    const Ref<Firearm> gun = Take("AssaultRifle");
    game.Hold("Fire1");
    // A series is three shots, so this time holds one series, the pause and two shots of the next.
    // The gap between the third and fourth shot is a normal interval plus that pause. After the
    // release the one shot still owed comes, and nothing more.
    const auto shots = Watch(0.76f);
    ASSERT_EQ(shots.size(), 5u);
    EXPECT_NEAR(shots[2].time - shots[0].time, 0.2f, 0.04f);
    EXPECT_NEAR(shots[3].time - shots[2].time, 1 / gun->fireRate + gun->timeBetweenBursts, 0.03f);
    game.Release("Fire1");
    EXPECT_EQ(Watch(1).size(), 1u);
    Fire(0.35f); // into the pause after a series
    EXPECT_TRUE(Watch(1).empty());
    // Fewer rounds than a series has: it ends at zero and does not go below.
    gun->actualClipSize = 2;
    Fire(0.5f);
    EXPECT_EQ(gun->actualClipSize, 0);
}

TEST_F(WeaponHandTest, AMinigunSpinsUpFirstAndThenGetsFasterAndWider) {
    const Ref<Firearm> gun = Take("Minigun");
    game.Hold("Fire1");
    EXPECT_TRUE(Watch(0.5f).empty());
    EXPECT_EQ(gun->actualSpread, 0);
    // Counted from 0.5 to 1 second and compared with 1.5 to 2, when at least three more shots must
    // fit into the same time.
    const size_t early = Watch(0.5f).size();
    game.Seconds(0.5f);
    EXPECT_GT(Watch(0.5f).size(), early + 2);
    EXPECT_GT(gun->actualSpread, 0.8f);
}

TEST_F(WeaponHandTest, AShotgunThrowsItsHeroBackAsFarAtAnyFrameRate) {
    for (const int rate : {30, 60, 240}) {
        Take("Shotgun");
        const float before = hero->Position().x;
        game.Hold("Fire1");
        Watch(0.4f, rate);
        game.Release("Fire1");
        // He aims right and is thrown left, so the way is before minus after. A push given per
        // frame would differ between the rates.
        EXPECT_NEAR(before - hero->Position().x, 1.6f, 0.3f) << rate;
    }
}

TEST_F(WeaponHandTest, WhoAimsWithAStickSeesAReloadOverTheHead) {
    const Ref<Firearm> gun = Take("Shotgun");
    ScriptedPad pad;
    for (const bool usesPad : {false, true}) {
        // A button held on the pad makes him count as a pad player.
        pad.Set("A", usesPad);
        game.Frames(2);
        ASSERT_EQ(hero->usesPad, usesPad);
        gun->StartReloading();
        game.Seconds(gun->reloadTime * 0.75f);
        EXPECT_EQ(hands->reloadBar_02->IsActive(), usesPad);
        // After three quarters of the reload the second bar is a quarter as wide as the first, and
        // it keeps up even while hidden.
        EXPECT_NEAR(hands->reloadBar_02->LocalScale().x / hands->reloadBar_01->LocalScale().x, 0.25f, 0.02f);
        // Together 1.05 reload times, so just past the end.
        game.Seconds(gun->reloadTime * 0.3f);
        EXPECT_FALSE(hands->reloadBar_01->IsActive() || hands->reloadBar_02->IsActive());
    }
}

TEST_F(WeaponHandTest, WhoLosesControlLetsGoOfTheTrigger) {
    const Ref<Firearm> gun = Take("ChargeGun");
    game.Hold("Fire1");
    game.Seconds(0.4f);
    ASSERT_TRUE(gun->isAccelerating);
    // The trigger is still held down. Without control the charge has to stop with its particles,
    // and the input record must not take up the held key again.
    hero->isInControl = false;
    hero->userControl->playerInput.Clear();
    EXPECT_TRUE(Watch(1).empty());
    EXPECT_FALSE(gun->isAccelerating || gun->acceleratingParticleSystem->IsPlaying());
    EXPECT_FALSE(hero->userControl->playerInput.shoot); // nor on a friend's device
}

TEST_F(WeaponHandTest, ALongFrameDoesNotMakeTwoShotsOfOneCharge) {
    const Ref<Firearm> gun = Take("ChargeGun");
    game.Hold("Fire1");
    // Caught early in a charge, so that the long frame can carry the rest of it at once. One round
    // may go, not two.
    ASSERT_TRUE(game.Until([&] { return gun->isAccelerating && gun->actualAccelerationTime < 0.1f; }, 1));
    const int clip = gun->actualClipSize;
    Engine::Frame(0.3f);
    game.Frames(2);
    EXPECT_EQ(clip - gun->actualClipSize, 1);
}

TEST_F(WeaponHandTest, TheFarHandsShotDoesNotGrazeAWallBehindIt) {
    Take("SMG");
    const Ref<Firearm> twin = hands->firearms.at(1);
    hands->timeSinceWasInCombat = 0;
    game.Seconds(0.2f);
    const Ref<SceneObject> wall = SceneObject::Make("Wall");
    const Ref<BoxCollider> box = wall->AddComponent<BoxCollider>();
    box->size = {0.1f, 0.3f};
    box->isTrigger = true; // else it would push the hero away
    // A wall 1.2 behind the gun leaves the shot's collider on. At 0.5 it is off at first, so that
    // the shot gets away from the wall, and 0.12 seconds later it is on.
    for (const auto& [behind, isSpared] : {std::pair{1.2f, false}, {0.5f, true}}) {
        wall->SetPosition(twin->Position() - Vec3(behind, 0));
        game.Hold("Fire1");
        ASSERT_TRUE(game.Until([&] { return twin->didFireLastFrame; }, 1));
        game.Release("Fire1");
        const Ref<Collider> shot = LastShot(twin).GetComponent<Collider>();
        EXPECT_EQ(shot->IsEnabled(), !isSpared);
        game.Seconds(0.12f);
        EXPECT_TRUE(shot->IsActiveAndEnabled());
    }
}

TEST_F(WeaponHandTest, EachOfTwoHeroesHasATriggerAndShotsOfItsOwn) {
    GameMaster::SetCoopActive(true, {}, false);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    game.Seconds(1);
    const Ref<Firearm> guns[] = {hands->firearms.at(0), other->playerWeaponController->firearms.at(0)};
    // An item of the first hero only: 100 doubles his damage, and the other's shots keep the plain
    // value.
    Item(Modifier::BulletDamage) = 100;
    for (const int player : {0, 1}) {
        game.Hold("Fire1", 1, player);
        ASSERT_TRUE(game.Until([&] { return guns[player]->didFireLastFrame; }, 1));
        game.Release("Fire1", player);
        const Ammo& shot = LastShot(guns[player]);
        EXPECT_TRUE(shot.sourcePlayer == (player == 0 ? hero : other));
        EXPECT_EQ(shot.hitDamage, guns[player]->damage * (player == 0 ? 2 : 1));
        game.Seconds(1.5f);
    }
    // One round gone from each gun, so neither trigger fired the other's.
    for (const Ref<Firearm>& gun : guns) EXPECT_EQ(gun->actualClipSize, gun->gunClipSize - 1);
}

TEST_F(WeaponHandTest, AFriendsHeroShootsAndReloadsAsItsRecordSays) {
    GameMaster::SetCoopActive(true, {}, true);
    const Ref<PlatformerCharacter2D> other = SessionData::FindInstance()->players[1];
    // From now on this hero follows its input record and not the devices here, so the key held
    // next must leave its gun full.
    other->isLocalPlayer = false;
    game.Seconds(1);
    const Ref<Firearm> gun = other->playerWeaponController->firearms.at(0);
    Fire(0.3f);
    EXPECT_EQ(gun->actualClipSize, gun->gunClipSize);
    auto& record = other->userControl->playerInput;
    for (const float degrees : {150.f, 20.f}) {
        game.Seconds(1.5f);
        record.aimDirection = Rotation(degrees) * Vec2{1, 0};
        record.shoot = true;
        ASSERT_TRUE(game.Until([&] { return gun->didFireLastFrame; }, 1));
        // Else the trigger in the record would stay pulled while the next direction is set.
        record.Clear();
        EXPECT_NEAR(gun->shootingDirection.Angle(), degrees, 3);
    }
    record.reload = true;
    game.Frames(1);
    EXPECT_TRUE(gun->isReloading);
}

TEST_F(WeaponHandTest, InRhythmModeEachBeatTakesOnePress) {
    GameData::FindInstance()->gameMode = GameData::GameMode::RhythmBased;
    const Ref<RhythmBasedTime> clock = SceneObject::Make("Clock")->AddComponent<RhythmBasedTime>();
    clock->SetEnabled(false); // the test moves its hands
    GameMaster::gm->rhythmBasedTime = clock;
    const int damagePerSecond = hands->firearms.at(0)->GetDPS(hero);
    // Off the beat no shot comes. Near it there is one, however long the key is held, and a second
    // press on the same beat gives none; the next beat allows one again.
    const struct {
        int beat;
        float proximity;
        size_t shots;
    } presses[] = {{1, 0, 0}, {1, 0.8f, 1}, {1, 0.8f, 0}, {2, 0.8f, 1}};
    for (const auto& press : presses) {
        clock->currentBeat = press.beat;
        clock->beatProximity = press.proximity;
        game.Hold("Fire1");
        EXPECT_EQ(Watch(0.3f).size(), press.shots) << press.beat;
        game.Release("Fire1");
        game.Frames(2);
    }
    EXPECT_EQ(hands->firearms.at(0)->GetDPS(hero), damagePerSecond) << "boxes compare guns by it";
}

TEST_F(WeaponHandTest, AnElementShowsOnTheGunAndItsShots) {
    const std::pair<const char*, size_t> items[] = {{"IceBullets", 1}, {"FireBullets", 2}, {"PoisonBullets", 3}};
    const Ref<Firearm> gun = Take("AssaultRifle");
    for (const auto& [item, element] : items) {
        EquipPowerItem(*hero, PrefabReference::GetPrefab(item));
        hero->inventory->RecalculateModifiers();
        Fire(0.7f);
        // Gun and shot must both have the colour at the element's place in this list.
        const Color color = hands->ammoModifierColors[element];
        EXPECT_EQ(gun->Object().FindChild("Gun_Elemental")->GetComponent<SpriteRenderer>()->color, color) << item;
        EXPECT_EQ(LastShot(gun).GetComponentInChildren<SpriteRenderer>(kInactiveToo)->color, color) << item;
    }
}

TEST_F(WeaponHandTest, ARunBeginsWithTheChosenGunIfAnyIsPaidFor) {
    int& choice = hero->GetPlayerCustomizable(GameData::PlayerCustomizableType::Weapon).value;
    // Choice 2 is the sniper rifle; as long as it is not unlocked, the hero gets the revolver.
    choice = 2;
    hero->ResetDefaultWeapon();
    EXPECT_EQ(hands->firearms.at(0)->weaponType, WeaponType::Revolver);
    LevelOf(Skill::UnlockSniperRifle) = 1;
    choice = 2;
    hero->ResetDefaultWeapon();
    // A second reset must add nothing: one gun on the hero and no double entry among the unlocked
    // ones.
    hero->ResetDefaultWeapon();
    EXPECT_EQ(hands->firearms.at(0)->weaponType, WeaponType::SniperRifle);
    EXPECT_EQ(hero->unlockedFirearms, (std::vector{hero->defaultFirearm[0], hero->defaultFirearm[2]}));
    EXPECT_EQ(hero->GetComponentsInChildren<Firearm>(kInactiveToo).size(), 1u);
}

TEST_F(WeaponHandTest, ASavedGunComesBackAsItWasOnTheOtherFigureToo) {
    Take("SMG")->damage = 77;
    hero->saveItem = true;
    hero->ResetPlayer(false);
    hero->GetPlayerCustomizable(GameData::PlayerCustomizableType::Gender).value = 1;
    hero->ReinitializeAfterGenderChange();
    // After the reset he has the revolver; the saved pair comes back only with RestoreSavedWeapon.
    EXPECT_EQ(hands->firearms.at(0)->weaponType, WeaponType::Revolver);
    hero->RestoreSavedWeapon();
    ASSERT_EQ(hands->firearms.size(), 2u);
    Fire(0.3f);
    for (const Ref<Firearm>& gun : hands->firearms) {
        // Both guns must hang under the new figure's graphics, and 77 on both shows that the
        // second has the saved damage too.
        EXPECT_TRUE(gun->Object().IsBelow(*hero->Object().FindChild("Graphics")));
        EXPECT_EQ(LastShot(gun).hitDamage, 77);
    }
}
}
