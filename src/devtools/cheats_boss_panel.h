#pragma once
#include "common/types/damage_source.h"
#include "devtools/developer_panel.h"

class Button;

// One picture for each boss: a click begins a page in that boss's room. With `normalEnemies` it shows the ordinary
// enemies instead, and a click puts one beside the hero, stunned, or a hundred with a shift key.
class CheatsBossPanel : public DeveloperPanel {
public:
    struct BossElement {
        DamageSource bossSource = DamageSource::NotSet;
        std::vector<std::string> scenesNames; // the rooms in which it fights
        Ref<Button> button;
    };

    Ref<SceneObject> bossLayoutElementTemplate, listsGrid;
    bool normalEnemies = false;
    FIELDS(bossLayoutElementTemplate, listsGrid, normalEnemies)

    std::vector<BossElement> bossElements; // what can be chosen since the panel opened

    static bool IsCurrentWorldDamageSource(DamageSource damageSource);

    void Enabled() override;

private:
    void OfferEnemies();
    void OfferBosses();
    Ref<Button> AddButton();
    void Offer(DamageSource source, const Ref<Button>& button);
    void OnButtonClick(const BossElement& element);

    std::vector<Ref<SceneObject>> listOfBossElements;
    bool wasClicked = false; // since the panel opened
};
