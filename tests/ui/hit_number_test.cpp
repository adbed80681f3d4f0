/*
 * Checks the numbers that pop up in the world. A HitNumber rises, fades and is switched off rather
 * than destroyed, several at one spot spread out, and an ExpNumber with three text layers stays in
 * place and is destroyed at the end.
 */
#include "ui/hud/hit_number.h"

#include "engine/ui/text.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
TEST(HitNumberTest, RisesFadesAndIsFreeAgain) {
    GameBench game;
    Ref<HitNumber> number = game.Put<HitNumber>("HitNumber", Vec2{2, 3});
    number->txt = "25";
    number->color = {1, 0, 0};
    number->size = 0.8f;
    number->UpdateTxt();
    EXPECT_EQ(number->text->text, "25");
    EXPECT_FLOAT_EQ(number->text->Object().LocalScale().x, 0.8f);
    // Counts back from the end of its life: 0.42 seconds before it the number is still opaque,
    // 0.12 before it alpha is near 0.72, and 0.08 after it the object is off.
    game.Seconds(number->lifeTime - 0.42f);
    EXPECT_EQ(number->text->color.a, 1);
    const float risen = number->Position().y - 3;
    EXPECT_GT(risen, 3 * (number->lifeTime - 0.42f) - 0.1f);
    game.Seconds(0.3f);
    EXPECT_NEAR(number->text->color.a, 0.72f, 0.03f);
    game.Seconds(0.2f);
    EXPECT_FALSE(number->Object().IsActive());
}

TEST(HitNumberTest, NumbersAtOnePlaceStandBesideEachOther) {
    GameBench game;
    Ref<SceneObject> container = SceneObject::Make("Container");
    std::vector<Ref<SceneObject>> numbers;
    for (int i = 0; i < 20; ++i) {
        numbers.push_back(Instantiate(Templates::Find("HitNumber"), container));
        for (int other = 0; other < i; ++other) {
            // One axis is enough to keep two numbers apart: 0.4 sideways or 0.7 in height.
            const Vec3 way = numbers[size_t(other)]->Position() - numbers.back()->Position();
            EXPECT_TRUE(std::abs(way.x) >= 0.4f || std::abs(way.y) >= 0.7f) << i << " covers " << other;
        }
    }
    EXPECT_LT(numbers.back()->Position().Length(), 20);
}

TEST(HitNumberTest, ALayeredNumberStandsStillAndIsGoneForGood) {
    GameBench game;
    Ref<SceneObject> object = SceneObject::Make("Gain"), canvas = SceneObject::Make("Canvas", object);
    // Stays off until txt is set, since switching it on is what has to bring the text into the
    // layers.
    object->SetActive(false);
    std::vector<Ref<Label>> layers;
    for (const char* name : {"Text", "Text2", "Text3"})
        layers.push_back(SceneObject::Make(name, canvas)->AddComponent<Text>());
    const ClassInfo* info = ClassInfo::Find("ExpNumber");
    ASSERT_TRUE(info);
    Component& number = object->AddComponent(*info);
    *static_cast<std::string*>(info->Fields().Find("txt")->In(&number)) = "+5";
    object->SetActive(true);
    for (const Ref<Label>& layer : layers) EXPECT_EQ(layer->text, "+5");
    game.Seconds(0.8f);
    EXPECT_EQ(object->Position(), Vec3());
    EXPECT_NEAR(layers[2]->color.a, 0.8f, 0.05f);
    game.Seconds(0.3f);
    EXPECT_FALSE(object);
}
}
