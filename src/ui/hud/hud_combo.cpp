// What the HUD shows of a combo: its count, the time that is left, what it does to ink, and a word when it is over.
#include "combat/combo_system.h"
#include "common/search.h"
#include "common/texts.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/shown_number.h"

namespace {
// Both tables are read from the top, to the first line that the combo has reached.
struct Grade {
    int from;
    const char* key;
};
constexpr Grade kGrades[] = {
    {51, "Combo.Awesome"}, {41, "Combo.Amazing"}, {26, "Combo.Fantastic"}, {11, "Combo.Great"}, {6, "Combo.Good"}};

// The "x" makes way for more digits.
struct Lettering {
    int from;
    float signX, numberX;
};
constexpr Lettering kLetterings[] = {{100, 72, 144}, {10, 78.7f, 135.6f}, {1, 90.8f, 135.6f}};

constexpr Color kPlainWindow{1, 1, 1, 1}, kLongerWindow{1, 1, 0, 1}, kMultiKillWindow{1, 0, 0, 1};

std::string GradeOf(int combo) {
    for (const Grade& grade : kGrades)
        if (combo >= grade.from) return LocalizedText(grade.key) + "!";
    return "";
}

std::string MultiplierText(float multiplier) {
    std::string text = LocalizedText("Combo.Multiplier");
    CommonTools::ReplaceAll(text, "[%V]", ShownTenths(int(multiplier * 10 + 0.5f)));
    return text;
}

const ComboSystem& ComboOf(size_t hero) {
    return *SessionData::FindInstance()->players.at(hero)->comboSystem;
}

Animator& BaseOf(const Ref<SceneObject>& counter) {
    return *counter->FindChild("Base")->GetComponent<Animator>();
}

void Present(const Ref<SceneObject>& notice) {
    Animator& animator = *notice->GetComponent<Animator>();
    animator.ResetTrigger("Hide");
    animator.SetTrigger("Show");
}

void SetX(SceneObject& part, float x) {
    part.SetLocalPosition({x, part.LocalPosition().y, part.LocalPosition().z});
}
}

void InGameUI::ReasignComboGui() {
    using CommonTools::FindInHierarchy;
    for (const Ref<SceneObject>& counter : comboGui) {
        comboText.push_back(counter->GetComponentInChildren<Text>(kInactiveToo));
        xTextTransform.push_back(FindInHierarchy(counter, "x"));
        comboBar.push_back(FindInHierarchy(counter, "comboBar")->GetComponent<Image>());
        comboSketchAdd1.push_back(FindInHierarchy(counter, "SketchAdd_01"));
        comboSketchAdd2.push_back(FindInHierarchy(counter, "SketchAdd_02"));
        comboSketchAdd3.push_back(FindInHierarchy(counter, "SketchAdd_03"));
        comboMultiplayerTextValueSet.push_back(-1);
    }
    for (const Ref<SceneObject>& summary : comboBreak) {
        comboBreakCount.push_back(summary->FindChild("comboCount")->GetComponent<Text>());
        comboBreakComment.push_back(summary->FindChild("comboGrade_01")->GetComponent<Text>());
    }
}

void InGameUI::DrawCombo(size_t hero) {
    const ComboSystem& combo = ComboOf(hero);
    const float window = combo.FullWindow();
    comboBar[hero]->fillAmount = window > 0 ? combo.actualTime / window : 0;
    comboBar[hero]->color = combo.isMultiKillCombo                                 ? kMultiKillWindow
                            : combo.isExtendedComboTime || combo.isPotionComboTime ? kLongerWindow
                                                                                   : kPlainWindow;
    if (combo.actualCombo < 1) return;

    comboText[hero]->text = std::to_string(combo.actualCombo);
    const Lettering& lettering =
        *std::ranges::find_if(kLetterings, [&](const Lettering& line) { return combo.actualCombo >= line.from; });
    SetX(*xTextTransform[hero], lettering.signX);
    SetX(comboText[hero]->Object(), lettering.numberX);
    const float multiplier = combo.getInkMultiplier();
    if (std::exchange(comboMultiplayerTextValueSet[hero], multiplier) != multiplier)
        comboMultiplierText.at(hero)->text = MultiplierText(multiplier);
}

void InGameUI::ShowComboGui(int playerIndex) {
    const size_t hero = size_t(playerIndex);
    if (hero >= comboGui.size()) return;
    BaseOf(comboGui[hero]).SetBool("Visible", true);
    comboBreak[hero]->GetComponent<Animator>()->SetTrigger("Hide"); // the two stand in the same place
    comboBreakActive[hero] = false;

    if (ComboOf(hero).actualCombo <= highestComboShown) return;
    highestComboShown = ComboOf(hero).actualCombo;
    if (std::exchange(comboRecordActive[hero], true)) return;
    comboBest[hero]->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("Combo.NewRecord");
    Present(comboBest[hero]);
}

void InGameUI::PunchComboGui(int playerIndex) const {
    if (playerIndex < ssize(comboGui)) BaseOf(comboGui[size_t(playerIndex)]).SetTrigger("Update");
}

void InGameUI::HideComboGui(int playerIndex) {
    const size_t hero = size_t(playerIndex);
    if (hero >= comboBreakCount.size()) return;
    // Called in every frame without a combo; only the end of a combo counts.
    const bool hasEnded = !comboBreakActive[hero] || ComboOf(hero).actualCombo > 0;
    if (hasEnded && std::exchange(comboRecordActive[hero], false))
        comboBest[hero]->GetComponent<Animator>()->SetTrigger("Hide");
    if (!std::exchange(comboBreakActive[hero], true) && ComboOf(hero).actualCombo > 0) {
        comboBreakCount[hero]->text = std::to_string(ComboOf(hero).actualCombo);
        comboBreakComment[hero]->text = GradeOf(ComboOf(hero).actualCombo);
        Present(comboBreak[hero]);
    }
    BaseOf(comboGui[hero]).SetBool("Visible", false);
}

void InGameUI::ShowComboShields(int playerIndex, int count) const {
    if (playerIndex >= ssize(comboShieldsList)) return;
    for (const Ref<SceneObject>& icon : comboShieldsList[size_t(playerIndex)].list)
        icon->GetComponent<Animator>()->SetBool("Visible", count-- > 0);
}

void InGameUI::ResetHighestComboShown() {
    const HeroStats &records = GameData::FindInstance()->heroStats, &run = SessionData::FindInstance()->heroStats;
    highestComboShown = std::max(records.statsValues.empty() ? 0 : records.GetMaxComboAnyDifficulty(),
                                 run.statsValues.empty() ? 0 : run.GetMaxCombo());
}
