// The handbook's tabs for enemies and bosses: how often each was killed, and how often it killed a hero.
#include "common/types/damage_info.h"
#include "core/profile/game_data.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/portrait.h"

namespace {
// Kinds that count as one enemy; the first of each group stands for the whole.
constexpr DamageSource kEnemyGroups[][4] = {
    {DamageSource::Sundew01, DamageSource::Sundew02, DamageSource::Sundew03, DamageSource::Sundew04},
    {DamageSource::W02WallTurret, DamageSource::W02WallTurretLeft, DamageSource::W02WallTurretRight,
     DamageSource::W02WallTurretMoving},
    {DamageSource::W02AcidWallTurret, DamageSource::W02AcidWallTurretLeft, DamageSource::W02AcidWallTurretRight,
     DamageSource::W02AcidWallTurretMoving},
    {DamageSource::W02RocketWallTurret, DamageSource::W02RocketWallTurretLeft, DamageSource::W02RocketWallTurretRight,
     DamageSource::W02RocketWallTurretMoving}};

// Other enemies bring these along, and their kills aren't counted.
constexpr DamageSource kCompanions[] = {DamageSource::W03SpawnerSmall, DamageSource::W03SmallShieldDrone};

// Maps an enemy to the kind that its whole group is counted under. W02WallTurretLeft gives
// W02WallTurret, and an enemy outside the groups gives itself, so a second call on the result
// changes nothing.
DamageSource HeadOfGroup(DamageSource enemy) {
    for (const auto& group : kEnemyGroups)
        if (std::ranges::count(group, enemy)) return group[0];
    return enemy;
}
}

class EnemyStatBtn : public Component, public SelectHandler {
public:
    DamageSource enemy = DamageSource::NotSet;
    Ref<FigureImage> iconImage;
    Ref<SceneObject> unknownSign, selected2;
    FIELDS(enemy, iconImage, unknownSign, selected2)

    bool isVisible = false; // the heroes have met this enemy

    int GetWinCount() const { return GetStatValue(enemy, GameData::FindInstance()->heroStats.winCount); }
    int GetLoseCount() const { return GetStatValue(enemy, GameData::FindInstance()->heroStats.lossCount); }
    // Adds up the counts of the kinds whose head is `source`; the index in `counts` is the number
    // of the kind. If the four Sundew kinds have 3, 0, 2 and 1, Sundew01 gets 6. Sundew02 would
    // get 0, since its own count goes to Sundew01, so `source` has to be the head of its group. An
    // empty list gives 0.
    static int GetStatValue(DamageSource source, const std::vector<int>& counts) {
        int sum = 0;
        for (size_t i = 1; i < counts.size(); ++i)
            if (HeadOfGroup(DamageSource(i)) == source) sum += counts[i];
        return sum;
    }

    // Has to run before the page looks for its first button, because that search reads
    // `isVisible`. A single kill on either side is enough to reveal the enemy.
    void Refresh() {
        isVisible = GetWinCount() > 0 || GetLoseCount() > 0;
        iconImage->SetEnabled(isVisible);
        unknownSign->SetActive(!isVisible);
    }

    // Defined at the end of the file, where EnemiesStats is complete and can be called.
    void OnSelectClickAction();
    void Selected() override { OnSelectClickAction(); } // a click selects, too
};
COMPONENT(EnemyStatBtn)

// The page of enemies or of bosses. It has a button for each enemy with a portrait, so a new enemy appears here by
// itself.
class EnemiesStats : public Component {
public:
    bool listsBosses = false;
    Ref<SceneObject> grid;
    Ref<EnemyStatBtn> buttonPrefab;
    Ref<Label> winText, loseText, enemyName;
    Ref<FigureImage> previewImage;
    Ref<SceneObject> defaultImage, enemyStatsFrame;
    FIELDS(listsBosses, grid, buttonPrefab, winText, loseText, enemyName, previewImage, defaultImage, enemyStatsFrame)

    void Created() override {
        // The buttons follow the order of the enum, which also decides which known enemy is
        // selected when the page opens.
        for (size_t i = 0; i < Index(DamageSource::NumElements); ++i) {
            const auto enemy = DamageSource(i);
            const Ref<SceneObject> portrait = IsListed(enemy) ? Portrait::Find(enemy, 0) : nullptr;
            if (!portrait || portrait->GetComponent<SpriteRenderer>()) continue; // a trap has a picture, not a figure
            EnemyStatBtn& button = *buttons.emplace_back(Instantiate(buttonPrefab, grid));
            button.enemy = enemy;
            // ShowEnemyPreview takes the name from the first figure, so a button can't go without
            // one.
            button.iconImage->figures = {portrait};
        }
    }

    void Enabled() override {
        // The buttons are made once, but the counts go on rising between visits, so what is
        // revealed is worked out again whenever the page opens.
        for (const Ref<EnemyStatBtn>& button : buttons) button->Refresh();
        SelectFirstEnemyButton();
    }

    void ShowEnemyPreview(const EnemyStatBtn& shown) const {
        // Has to come first: ShowDetails also clears the name and the figures, and would wipe them
        // if it ran after the lines below.
        ShowDetails(true);
        enemyName->text = Portrait::NameOf(*shown.iconImage->figures.at(0));
        winText->text = std::to_string(shown.GetWinCount());
        loseText->text = std::to_string(shown.GetLoseCount());
        previewImage->figures = shown.iconImage->figures;
        // Compares addresses, so the mark moves to the shown button and leaves the one that had it
        // before.
        for (const Ref<EnemyStatBtn>& button : buttons) button->selected2->SetActive(button == &shown);
    }

private:
    bool IsListed(DamageSource source) const {
        if (source == DamageSource::Player || DamageInfo::IsPassiveObject(source)) return false;
        if (std::ranges::count(kCompanions, source)) return false;
        // Keeps one button for a group: Sundew03 has the head Sundew01 and is left out, while its
        // kills still count on the button of Sundew01. The boss check then splits the rest between
        // the two pages.
        return HeadOfGroup(source) == source && DamageInfo::IsBossSource(source) == listsBosses;
    }

    void SelectFirstEnemyButton() const {
        const auto first = std::ranges::find_if(buttons, [](const auto& button) { return button->isVisible; });
        // With no enemy met yet, the default picture takes the place of the details.
        if (first == buttons.end()) return ShowDetails(false);
        (*first)->GetComponent<Button>()->Select();
        // Fills the preview directly, so that it doesn't depend on Select reaching Selected.
        // Running it twice gives the same result.
        ShowEnemyPreview(**first);
    }

    // Clears the old name and figures in both cases, so nothing of the former enemy is left when
    // the default picture appears.
    void ShowDetails(bool isShown) const {
        enemyName->text.clear();
        previewImage->figures.clear();
        enemyStatsFrame->SetActive(isShown);
        defaultImage->SetActive(!isShown);
    }

    std::vector<Ref<EnemyStatBtn>> buttons;
};
COMPONENT(EnemiesStats)

void EnemyStatBtn::OnSelectClickAction() {
    // A button of an unknown enemy can still be selected, but then the preview stays as it was.
    if (isVisible) GetComponentInParent<EnemiesStats>(kInactiveToo)->ShowEnemyPreview(*this);
}
