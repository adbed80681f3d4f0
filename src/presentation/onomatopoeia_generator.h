#pragma once
#include "engine/objects/component.h"

class ParticleSystem;

// Shows one of the drawn sound words of the player's language where it stands. It comes from the pool.
class OnomatopoeiaGenerator : public Component {
public:
    struct OnomatopoeiaByLanguage {
        std::string languageCode;
        std::vector<Ref<ParticleSystem>> onomatopoeiaList; // templates
        FIELDS(languageCode, onomatopoeiaList)
    };

    std::vector<Ref<ParticleSystem>> OnomaList;          // templates of all words, for those who pool them
    std::vector<std::string> languagesCodesList;         // a short list is completed
    std::vector<OnomatopoeiaByLanguage> OnomapoeiasList; // a language without words of its own gets those above
    int chance = 100;                                    // percent
    bool generateOnEnable = false, dontGenerateOnInitialization = false;
    FIELDS(OnomaList, languagesCodesList, OnomapoeiasList, chance, generateOnEnable, dontGenerateOnInitialization)

    void Generate();
    // The words of the first language whose code the argument begins with, or none.
    const std::vector<Ref<ParticleSystem>>* GetOnomatopoeiaListByLanguageCode(std::string_view languageCode) const;
    void PreparePools() const; // so that the first words make nothing new

    void Created() override;
    void Enabled() override;

private:
    void ShowWord() const;

    bool initialized = false;
};
