#include "presentation/onomatopoeia_generator.h"

#include "common/object_pool.h"
#include "engine/data/texts.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "presentation/particle_system_auto_destroy.h"

namespace {
constexpr int kOfEachWord = 2;                         // that are seen at the same time
constexpr std::string_view kNotForAll = "Onoma_Jebut"; // only where a language lists it itself
}

// Gives every language a list of words.
void OnomatopoeiaGenerator::Created() {
    ListLanguages();
    std::vector<Ref<ParticleSystem>> wordsForAll = OnomaList;
    std::erase_if(wordsForAll, [](const Ref<ParticleSystem>& word) { return word->Name() == kNotForAll; });
    for (OnomatopoeiaByLanguage& language : OnomapoeiasList) {
        const bool hasOwnWords = !language.onomatopoeiaList.empty();
        if (!hasOwnWords) language.onomatopoeiaList = wordsForAll;
    }
}

// Gives each language an entry, still without words, unless the template has one for each.
void OnomatopoeiaGenerator::ListLanguages() {
    const std::vector<std::string> all{"zh-CHS", "en", "fr", "de", "pl", "ru", "es"};
    if (languagesCodesList.size() < all.size()) languagesCodesList = all;
    const bool areAllNamed = OnomapoeiasList.size() >= languagesCodesList.size();
    if (areAllNamed) return;
    OnomapoeiasList.clear();
    for (const std::string& code : languagesCodesList) OnomapoeiasList.push_back({code, {}});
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

// Shows one of the words in the player's language, or else an English one.
void OnomatopoeiaGenerator::ShowWord() const {
    const std::vector<Ref<ParticleSystem>>* words = GetOnomatopoeiaListByLanguageCode(Texts::Language());
    if (!words) words = GetOnomatopoeiaListByLanguageCode("en");
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!words || words->empty() || !pool) return;
    const Ref<ParticleSystem>& word = words->at(size_t(Random(0, int(words->size()))));
    const Ref<SceneObject> shown =
        pool->GetFromPoolRepositioned(word->Object(), Position() + Vec3(offset), Object().WorldRotation());
    if (!shown) return;
    if (const Ref<ParticleSystemAutoDestroy> end = shown->GetComponent<ParticleSystemAutoDestroy>())
        end->disableInstead = true; // back to the pool, instead of destroyed
}

// Returns null for a language without an entry. An entry's code may be only the beginning of the player's.
const std::vector<Ref<ParticleSystem>>*
OnomatopoeiaGenerator::GetOnomatopoeiaListByLanguageCode(std::string_view languageCode) const {
    for (const OnomatopoeiaByLanguage& language : OnomapoeiasList)
        if (languageCode.starts_with(language.languageCode)) return &language.onomatopoeiaList;
    return nullptr;
}

// Makes some of each word in stock, in the player's language. Called on templates, whose lists `Created` hasn't
// completed: without words for that language they need those for all.
void OnomatopoeiaGenerator::PreparePools() const {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    const std::vector<Ref<ParticleSystem>>* ownWords = GetOnomatopoeiaListByLanguageCode(Texts::Language());
    const bool hasOwnWords = ownWords && !ownWords->empty();
    for (const Ref<ParticleSystem>& word : hasOwnWords ? *ownWords : OnomaList)
        pool->CreatePrefabsPoolIfNeeded(word->Object(), kOfEachWord);
}
COMPONENT(OnomatopoeiaGenerator)
