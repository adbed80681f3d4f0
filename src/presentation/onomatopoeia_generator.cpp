#include "presentation/onomatopoeia_generator.h"

#include "common/object_pool.h"
#include "engine/data/texts.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "presentation/particle_system_auto_destroy.h"

namespace {
constexpr int kOfEachWord = 2;                                 // that are seen at the same time
constexpr std::string_view kWordOfOneLanguage = "Onoma_Jebut"; // others don't borrow it
}

// A template has words for each language, or only a common list, which all of them share.
void OnomatopoeiaGenerator::Created() {
    const std::vector<std::string> all{"zh-CHS", "en", "fr", "de", "pl", "ru", "es"};
    const bool isLanguageMissing = languagesCodesList.size() < all.size();
    if (isLanguageMissing) languagesCodesList = all;
    const bool hasWordsForEach = OnomapoeiasList.size() >= languagesCodesList.size();
    if (!hasWordsForEach) ListLanguagesWithoutWords();
    LendCommonWords();
}

void OnomatopoeiaGenerator::ListLanguagesWithoutWords() {
    OnomapoeiasList.clear();
    for (const std::string& code : languagesCodesList) OnomapoeiasList.push_back({code, {}});
}

// Languages without words of their own use the common ones, except for one that only its own language knows.
void OnomatopoeiaGenerator::LendCommonWords() {
    std::vector<Ref<ParticleSystem>> commonWords = OnomaList;
    std::erase_if(commonWords, [](const Ref<ParticleSystem>& word) { return word->Name() == kWordOfOneLanguage; });
    for (OnomatopoeiaByLanguage& language : OnomapoeiasList)
        if (language.onomatopoeiaList.empty()) language.onomatopoeiaList = commonWords;
}

// Some generators show a word whenever their object is switched on, and some of these not at the first time.
void OnomatopoeiaGenerator::Enabled() {
    const bool isFirstTime = !initialized;
    initialized = true;
    if (isFirstTime && dontGenerateOnInitialization) return;
    if (generateOnEnable) Generate();
}

void OnomatopoeiaGenerator::Generate() {
    if (Random(0, 100) <= chance) ShowWord();
    if (!GetComponent<ParticleSystem>()) Object().SetActive(false);
}

// Shows one of the words in the player's language, or an English one in a language that the game doesn't know.
void OnomatopoeiaGenerator::ShowWord() const {
    const std::vector<Ref<ParticleSystem>>* words = GetOnomatopoeiaListByLanguageCode(Texts::Language());
    if (!words) words = GetOnomatopoeiaListByLanguageCode("en");
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!words || words->empty() || !pool) return;
    const Ref<ParticleSystem>& word = RandomOf(*words);
    const Ref<SceneObject> shown =
        pool->GetFromPoolRepositioned(word->Object(), Position() + Vec3(offset), Object().WorldRotation());
    if (!shown) return;
    if (const Ref<ParticleSystemAutoDestroy> end = shown->GetComponent<ParticleSystemAutoDestroy>())
        end->disableInstead = true; // back to the pool, instead of destroyed
}

// Returns the words for that language, or null without an entry for it. The code may also name a region, as "de-AT"
// does.
const std::vector<Ref<ParticleSystem>>*
OnomatopoeiaGenerator::GetOnomatopoeiaListByLanguageCode(std::string_view languageCode) const {
    for (const OnomatopoeiaByLanguage& language : OnomapoeiasList)
        if (languageCode.starts_with(language.languageCode)) return &language.onomatopoeiaList;
    return nullptr;
}

// Makes words in stock. On a template `Created` has not run, so a language may still lack the common words.
void OnomatopoeiaGenerator::PreparePools() const {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    const std::vector<Ref<ParticleSystem>>* ownWords = GetOnomatopoeiaListByLanguageCode(Texts::Language());
    const bool hasOwnWords = ownWords && !ownWords->empty();
    for (const Ref<ParticleSystem>& word : hasOwnWords ? *ownWords : OnomaList)
        pool->CreatePrefabsPoolIfNeeded(word->Object(), kOfEachWord);
}
COMPONENT(OnomatopoeiaGenerator)
