/*
 * Checks the drawn sound words: a generator taken from the object pool picks a word of the current
 * language and spawns it as an effect that ends by itself. The tests read the words back from the
 * names of the living effects. The pool must exist before a generator is taken, so SetUp makes it
 * first.
 */
#include "common/object_pool.h"
#include "engine/data/texts.h"
#include "engine/render/particle_system.h"
#include "game_bench.h"
#include "presentation/onomatopoeia_generator.h"
#include "presentation/particle_system_auto_destroy.h"

#include <gtest/gtest.h>

namespace {
// Takes the word out of the object's name: in "Onoma_Bam(" the bracket is at index 9, so 9 - 6 = 3
// characters are kept after the prefix, "Bam". A set is returned, so a word seen twice counts
// once.
std::set<std::string> WordsSeen() {
    std::set<std::string> seen;
    for (const Ref<ParticleSystemAutoDestroy>& effect : FindAll<ParticleSystemAutoDestroy>())
        if (effect->Name().starts_with("Onoma_")) seen.insert(effect->Name().substr(6, effect->Name().find('(') - 6));
    return seen;
}

class SoundWordsTest : public testing::Test {
protected:
    void SetUp() override {
        SceneObject::Make("ObjectPool")->AddComponent<ObjectPool>();
        words = Templates::Find("SoundWords");
    }
    Ref<OnomatopoeiaGenerator> Take() {
        return ObjectPool::Get()->GetFromPoolRepositioned(words, {3, 2})->GetComponent<OnomatopoeiaGenerator>();
    }

    GameBench game;
    Ref<SceneObject> words;
};

TEST_F(SoundWordsTest, EachLanguageHasItsWordsAndAllComeBackToThePool) {
    const std::set<std::string> english{"Bam", "Krak", "Wham", "Thud"}, german{"Rumms", "Knall", "Wumm", "Patsch"};
    for (const auto& [language, expected] : {std::pair("en", english), std::pair("de", german)}) {
        ASSERT_TRUE(Texts::SetLanguage(language));
        // If the four words are equally likely, 40 draws miss a given one about once in 100,000
        // times.
        for (int i = 0; i < 40; ++i) {
            Ref<OnomatopoeiaGenerator> generator = Take();
            generator->Generate();
            EXPECT_FALSE(generator->Object().IsActive());
        }
        EXPECT_EQ(WordsSeen(), expected);
        // The words must be gone before the next language, or they would be counted among its own.
        game.Seconds(1.2f);
        EXPECT_TRUE(WordsSeen().empty());
    }
}

TEST_F(SoundWordsTest, ALanguageIsFoundByTheBeginningOfItsCode) {
    Ref<OnomatopoeiaGenerator> generator = Take();
    const auto* german = generator->GetOnomatopoeiaListByLanguageCode("de");
    ASSERT_TRUE(german);
    // Both calls must return the very same list, as the pointers are compared.
    EXPECT_EQ(generator->GetOnomatopoeiaListByLanguageCode("de-AT"), german);
    EXPECT_FALSE(generator->GetOnomatopoeiaListByLanguageCode("zh"));
    EXPECT_FALSE(generator->GetOnomatopoeiaListByLanguageCode("it"));
}

TEST_F(SoundWordsTest, ThePoolIsFilledWithTheWordsOfTheLanguage) {
    ASSERT_TRUE(Texts::SetLanguage("de"));
    words->GetComponent<OnomatopoeiaGenerator>()->PreparePools();
    const int slot = ObjectPool::Get()->GetObjectsListIdx(Templates::Find("Onoma_Rumms"));
    ASSERT_TRUE(ObjectPool::Get()->defaultPoolGroup.contains(slot));
    EXPECT_EQ(ObjectPool::Get()->GetObjectsListFromPool(slot).size(), 2u);
}

TEST_F(SoundWordsTest, OneThatSpeaksByItselfMayKeepSilentTheFirstTime) {
    for (const bool isSilentAtFirst : {false, true}) {
        Ref<SceneObject> object = SceneObject::Make("Bang");
        // Inactive while the component is added, so that both flags are set before it is enabled
        // for the first time.
        object->SetActive(false);
        Ref<OnomatopoeiaGenerator> generator = object->AddComponent<OnomatopoeiaGenerator>();
        generator->OnomaList = words->GetComponent<OnomatopoeiaGenerator>()->OnomaList;
        generator->generateOnEnable = true;
        generator->dontGenerateOnInitialization = isSilentAtFirst;
        object->SetActive(true);
        EXPECT_EQ(WordsSeen().empty(), isSilentAtFirst);
        object->SetActive(false);
        object->SetActive(true);
        EXPECT_FALSE(WordsSeen().empty());
        game.Seconds(1.2f);
    }
}
}
