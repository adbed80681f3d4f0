#pragma once
#include "engine/objects/component.h"

class ParticleSystem;

// Shows a random drawn sound word, in the player's language, at its own position. It is pooled.
class OnomatopoeiaGenerator : public Component {
public:
    struct OnomatopoeiaByLanguage {
        std::string languageCode;
        std::vector<Ref<ParticleSystem>> onomatopoeiaList; // templates
        FIELDS(languageCode, onomatopoeiaList)
    };

    std::vector<Ref<ParticleSystem>> OnomaList;          // the templates of all words, for filling the pool
    std::vector<std::string> languagesCodesList;         // a short list is completed
    std::vector<OnomatopoeiaByLanguage> OnomapoeiasList; // a language without its own words uses `OnomaList`
    int chance = 100;                                    // percent
    bool generateOnEnable = false, dontGenerateOnInitialization = false;
    Vec2 offset; // of the word; without one it stands above the generator's place
    FIELDS(offset, OnomaList, languagesCodesList, OnomapoeiasList, chance, generateOnEnable,
           dontGenerateOnInitialization)

    void Generate();
    // Returns the words of the first language whose code is a prefix of `languageCode`, or null.
    const std::vector<Ref<ParticleSystem>>* GetOnomatopoeiaListByLanguageCode(std::string_view languageCode) const;
    void PreparePools() const; // so that showing a word creates no object

    void Created() override;
    void Enabled() override;

private:
    void ListLanguagesWithoutWords();
    void LendCommonWords();
    void ShowWord() const;

    bool initialized = false;
};
