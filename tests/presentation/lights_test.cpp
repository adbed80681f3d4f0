/*
 * Runs the game frame by frame and checks lamps, flashes, bullet streaks and hot air by what ends
 * up in the scene: scale, alpha, position and active state. Lamps are built on bare objects, while
 * flashes and streaks are pool instances of the originals in the prefab registry. The quality
 * options are shared state that the tests write directly, so after each change they run some
 * frames before they look. The last test compares whole rendered pictures instead of single
 * objects.
 */
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/object_pool.h"
#include "common/prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/render/light2d.h"
#include "engine/render/renderer.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"
#include "fight_test.h"
#include "presentation/lights/bullet_distortion.h"
#include "presentation/lights/explosion_light.h"
#include "presentation/lights/light_source.h"

namespace {
class LightsTest : public FightTest {
protected:
    using Element = GameOptions::GraphicQualityElementsNames;
    // Returns a reference into the shared options, so a test sets a level by assigning to it.
    static int& Quality(Element element) { return GameOptions::FindInstance()->graphicQualities.at(Index(element)); }
    static PrefabReference& Registry() { return *PrefabReference::GetInstance(); }
    template <class T> static Ref<T> Take(const Ref<SceneObject>& original, Vec3 place = {}) {
        return ObjectPool::Get()->GetFromPoolRepositioned(original, place)->GetComponent<T>();
    }
};

TEST_F(LightsTest, ALightFollowsAndPulsesAndOutlivesItsOwnerByHalfASecond) {
    const auto source = SceneObject::Make("Lamp")->AddComponent<LightSource>();
    source->offset = {0, 1};
    game.Frames(1);
    const Ref<SceneObject> light = source->lightObject;
    source->SetPosition({3, 4});
    // The start values lie outside the expected range of 15 to 16.5, so the first frame replaces
    // both. The 130 frames must cover a whole pulse, or the extremes would not come within 0.05.
    float least = 99, most = 0;
    for (int i = 0; i < 130; ++i) {
        game.Frames(1);
        least = std::min(least, light->LocalScale().x);
        most = std::max(most, light->LocalScale().x);
    }
    EXPECT_NEAR(least, 15, 0.05f);
    EXPECT_NEAR(most, 16.5f, 0.05f);
    // The offset {0, 1} on the position {3, 4} gives {3, 5}. The light was taken before the lamp
    // moved, so this shows that the same object followed.
    EXPECT_EQ(light->Position(), Vec3(3, 5));

    // Going off and on without a frame between makes the lamp let go of its light and take
    // another, while the old one fades on its own.
    source->Object().SetActive(false);
    source->Object().SetActive(true);
    game.Seconds(0.25f);
    // A quarter of a second is half of the fade, so half of the full alpha of 0.35 is left. After
    // 0.55 seconds in all the fade is over.
    EXPECT_NEAR(light->GetComponent<SpriteRenderer>()->color.a, 0.35f / 2, 0.02f);
    game.Seconds(0.3f);
    EXPECT_FALSE(light->IsActive());
    EXPECT_TRUE(source->lightObject->IsActive()); // it has taken another
}

TEST_F(LightsTest, LightsThatAreSwitchedOffStayTheirOwners) {
    // Set before the first lamp exists, so that each light is switched off from its beginning.
    Quality(Element::DynamicLights) = 0;
    std::vector<Ref<LightSource>> sources;
    for (int i = 0; i < 8; ++i) {
        sources.push_back(SceneObject::Make("Lamp")->AddComponent<LightSource>());
        // Each lamp has an x of its own. If a light that is switched off were handed to the next
        // lamp as well, two lamps would share it and the comparison of positions below would fail.
        sources.back()->SetPosition({float(i), 0});
        game.Frames(2);
        EXPECT_FALSE(sources.back()->lightObject->GetComponent<SpriteRenderer>()->IsActiveAndEnabled());
    }
    Quality(Element::DynamicLights) = 1;
    game.Frames(1);
    for (const Ref<LightSource>& source : sources) {
        EXPECT_TRUE(source->lightObject->GetComponent<SpriteRenderer>()->IsActiveAndEnabled());
        EXPECT_EQ(source->lightObject->Position(), source->Position());
    }
}

TEST_F(LightsTest, WhoWasAwayWhileLightsWereSwitchedOffComesBackUnlit) {
    const SceneObject& other = SessionData::FindInstance()->players.at(1)->Object();
    // The half second lets the second player arrive or leave before his pictures are counted.
    const auto play = [&](bool plays) {
        GameMaster::SetCoopActive(plays, {}, false);
        game.Seconds(0.5f);
    };
    const auto countLit = [&] {
        return std::ranges::count_if(other.GetComponentsInChildren<SpriteRenderer>(), [](const auto& picture) {
            return picture->MaterialName().starts_with("Sprites-Default-WithLighting");
        });
    };
    play(true);
    // Without lit pictures at first, the zero at the end would prove nothing.
    EXPECT_GT(countLit(), 0);
    play(false);
    // The option changes while the second player is away, so he has to heed it when he returns.
    Quality(Element::DynamicLights) = 0;
    game.Frames(1);
    play(true);
    EXPECT_EQ(countLit(), 0);
}

TEST_F(LightsTest, AGlowAlsoWorksAfterThePoolWasCleared) {
    // The second round is the one that counts: the first has emptied the pool at its end, so the
    // glow and its sprite must be made again.
    for (int book = 0; book < 2; ++book) {
        const auto source = SceneObject::Make("Lamp")->AddComponent<LightSource>();
        source->additive = true;
        game.Frames(1);
        ASSERT_TRUE(source->lightObject) << "in book " << book;
        EXPECT_TRUE(source->lightObject->GetComponent<SpriteRenderer>()->sprite);
        DestroyNow(source->Object());
        ObjectPool::Get()->CleanUp();
    }
}

TEST_F(LightsTest, WhoCarriesALightOutOfARoomGetsANewOne) {
    const auto source = SceneObject::Make("Lamp")->AddComponent<LightSource>();
    game.Frames(2);
    const Ref<SceneObject> light = source->lightObject;
    // The pool switches the light off while the lamp still refers to it. The lamp has to notice
    // this by the next frame.
    ObjectPool::Get()->DisableOnLevelExit();
    EXPECT_FALSE(light->IsActive());
    game.Frames(1);
    EXPECT_TRUE(source->lightObject->IsActive());
    // Unlike a light lost with the room, one that was detached on purpose is not replaced in the
    // next frame.
    source->DetachLightObject();
    game.Frames(1);
    EXPECT_FALSE(source->lightObject);
}

TEST_F(LightsTest, FlashesFadeAndAreAsNewTheNextTime) {
    const auto blast = Take<ExplosionLight>(Registry().explosionLight->Object());
    const auto blow = Take<Light2D>(Registry().meleeHitLight2D->Object());
    // Both rounds use the same two instances, so the second shows that scale and alpha start
    // afresh. The blast needs Explode after it is switched on; the blow starts to fade by being
    // switched on.
    for (int use = 0; use < 2; ++use) {
        blast->Object().SetActive(true);
        blow->Object().SetActive(true);
        blast->Explode();
        game.Frames(13);
        EXPECT_NEAR(blast->Object().LocalScale().x, 9, 0.1f);
        EXPECT_NEAR(blow->color.a, 1 / 3.f, 0.02f);
        EXPECT_TRUE(blow->Object().IsActive());
        // That makes 44 frames: the blast has shrunk from 9 to about 4.5, and both objects have
        // switched themselves off.
        game.Frames(31);
        EXPECT_NEAR(blast->Object().LocalScale().x, 4.5f, 0.2f);
        EXPECT_FALSE(blast->Object().IsActive() || blow->Object().IsActive());
    }
}

TEST_F(LightsTest, AGunHasOneLightHoweverOftenItIsTakenAndItShinesWithAShot) {
    const Ref<Firearm> gun = hero->playerWeaponController->firearms.at(0);
    // The hero takes a gun he already has, which must not add a second light to it.
    hero->playerWeaponController->AssignNewWeapon(gun, gun->slot);
    game.Seconds(1);
    const auto lights = gun->GetComponentsInChildren<Light2D>();
    ASSERT_EQ(lights.size(), 1u);
    EXPECT_EQ(lights[0]->Object().layer, Layers::Find("Light"));
    EXPECT_EQ(lights[0]->color.a, 0);
    game.Hold("Fire1");
    EXPECT_TRUE(game.Until([&] { return lights[0]->color.a > 0.5f; }, 1));
}

TEST_F(LightsTest, AStreakGrowsBehindItsShotAndFadesBeforeItsLight) {
    const Ref<SceneObject> shot = SceneObject::Make("Shot");
    const auto streak = Take<BulletDistortion>(Registry().PlayerBulletDistortion->Object());
    streak->Launch(shot);
    // The length is no fixed share of the way: 5 flown give 3.5, but 20 give 12. It is negative
    // because the streak reaches back from the shot. The light keeps a world width of 3 whatever
    // the streak's scale is.
    for (const auto& [flown, length] : {std::pair{5.f, 3.5f}, {20.f, 12.f}}) {
        shot->SetPosition({flown, 0});
        game.Frames(1);
        EXPECT_FLOAT_EQ(streak->Object().LocalScale().x, -length);
        EXPECT_FLOAT_EQ(streak->lightSpriteRenderer->Object().WorldScale().x, 3);
    }
    // One frame without its shot must be enough to release the streak, since the same shot object
    // may soon fly again.
    shot->SetActive(false);
    game.Frames(1);
    shot->SetActive(true); // it is shot again, with a streak of its own
    game.Seconds(0.35f);
    EXPECT_EQ(streak->spriteRenderer->color.a, 0);
    EXPECT_GT(streak->lightSpriteRenderer->color.a, 0);
    game.Seconds(0.15f);
    EXPECT_FALSE(streak->Object().IsActive());
}

TEST_F(LightsTest, DistortionChangesNoPixelButThoseBehindHotAir) {
    // With time standing still, the pictures should differ by the distortion alone.
    Time::SetScale(0);
    for (const Ref<Animator>& figure : FindAll<Animator>()) figure->SetEnabled(false); // some go on in a pause
    auto picture = [&](int quality) {
        Quality(Element::Distortion) = quality;
        game.Frames(2);
        return Renderer::TakePicture();
    };
    const std::vector<uint8_t> plain = picture(0);
    // An empty picture would also make the share below a division by zero.
    if (plain.empty()) GTEST_SKIP() << "this machine can't draw";
    // Gives the share of bytes, not of pixels, that differ by more than 8, so slight rounding in
    // the drawing does not count.
    auto changed = [&](const std::vector<uint8_t>& other) {
        int count = 0;
        for (size_t i = 0; i < plain.size(); ++i) count += std::abs(plain[i] - other[i]) > 8;
        return float(count) / float(plain.size());
    };
    // With the effect on but no hot air about, fewer than one byte in 2000 may change.
    EXPECT_LT(changed(picture(1)), 0.0005f);

    const Ref<SceneObject> air = SceneObject::Make("Air");
    air->layer = Layers::Find("Distortion");
    air->SetPosition(hero->Position());
    air->SetLocalScale({6, 6, 1});
    air->AddComponent<SpriteRenderer>()->sprite = Asset<Sprite>("effects/lights/lens");
    // The air lies over the hero, so there is something to bend. The lower bound shows that it
    // bends, the upper one that the rest of the picture is left alone.
    const float bent = changed(picture(1));
    EXPECT_GT(bent, 0.002f);
    EXPECT_LT(bent, 0.05f);
}
}
