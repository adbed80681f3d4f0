#pragma once
#include "world/persistent_object.h"

// Shows one of several layouts of a part of a room. Those with harder enemies come on later pages.
class ChooseVariant : public Component, public PersistentObject::IPersistentStatus {
public:
    std::vector<Ref<SceneObject>> variants;
    int testVariant = -1; // is chosen whatever the odds, to try it out
    int chosenVariant = -1;
    float chosenDifficulty = -1;       // 0 to 1 once it is chosen
    bool autoGenerateVariants = false; // its children are the variants
    std::string originalName;          // before its number was appended
    FIELDS(variants, testVariant, chosenVariant, chosenDifficulty, autoGenerateVariants, originalName)
    static inline int benchmarkCounter = 0;

    void Reset();       // hides all variants and forgets the choice
    void SetAndApply(); // chooses, unless that is done, and shows the choice
    void ChooseProperVariant();
    void Apply(); // shows the choice and tells the room
    void SetVariant(const Ref<SceneObject>& variant);
    void CheckAutogenerateVariants();

    void ApplyStatus(PersistentObject::Status status) override;
    void GetStatus(PersistentObject::Status& status) override;

private:
    void MakeNameUnique();
    void Choose();
    void ChooseForBenchmark();
    void PreferStoredChoice();
};

// What all choosers do. Empty entries of a list are skipped.
void ShowOnly(const std::vector<Ref<SceneObject>>& objects, int index); // an index outside the list hides them all
void ShowAll(const std::vector<Ref<SceneObject>>& objects, bool isShown);
std::optional<int> StoredChoice(const std::string& chooser); // none unless a stored run is being continued
