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

// Returns the word of praise for a combo; a short one gets none.
std::string GradeOf(int combo) {
    for (const Grade& grade : kGrades)
        if (combo >= grade.from) return LocalizedText(grade.key) + "!";
    return "";
}

// Returns what a combo does to ink, such as "Ink ×1.5".
std::string MultiplierText(float multiplier) {
    std::string text = LocalizedText("Combo.Multiplier");
    const int tenths = int(multiplier * 10 + 0.5f); // rounded
    CommonTools::ReplaceAll(text, "[%V]", ShownTenths(tenths));
    return text;
}

const ComboSystem& ComboOf(size_t hero) {
    return *SessionData::FindInstance()->players.at(hero)->comboSystem;
}

// Returns the animator that shows and hides a combo's counter.
Animator& AnimatorOf(const Ref<SceneObject>& counter) {
    return *counter->FindChild("Base")->GetComponent<Animator>();
}

// Lets a notice appear, even if it was just about to go.
void Present(const Ref<SceneObject>& notice) {
    Animator& animator = *notice->GetComponent<Animator>();
    animator.ResetTrigger("Hide");
    animator.SetTrigger("Show");
}

// Returns the colour of the bar for the next kill's time. While something makes that longer, it has another one.
Color TimeBarColor(const ComboSystem& combo) {
    if (combo.isMultiKillCombo) return kMultiKillWindow;
    if (combo.isExtendedComboTime || combo.isPotionComboTime) return kLongerWindow;
    return kPlainWindow;
}

// Returns where the "x" and the number of kills stand. Numbers with more digits need more room.
const Lettering& PlacesFor(int kills) {
    return *std::ranges::find_if(kLetterings, [kills](const Lettering& line) { return kills >= line.from; });
}

void SetX(SceneObject& part, float x) {
    part.SetLocalPosition({x, part.LocalPosition().y, part.LocalPosition().z});
}

// Returns the part of that name in each hero's widget.
std::vector<Ref<SceneObject>> PartsNamed(const char* name, const std::vector<Ref<SceneObject>>& widgets) {
    std::vector<Ref<SceneObject>> parts;
    for (const Ref<SceneObject>& widget : widgets) parts.push_back(CommonTools::FindInHierarchy(widget, name));
    return parts;
}

// Returns the first text or image of each object.
template <class T> std::vector<Ref<T>> FirstOfEach(const std::vector<Ref<SceneObject>>& objects) {
    std::vector<Ref<T>> found;
    for (const Ref<SceneObject>& object : objects) found.push_back(object->GetComponentInChildren<T>(kInactiveToo));
    return found;
}
}

// Called when the HUD is created: finds the parts of each hero's counter, and of the summary that follows a combo.
void InGameUI::ReasignComboGui() {
    comboText = FirstOfEach<Text>(comboGui);
    xTextTransform = PartsNamed("x", comboGui);
    comboBar = FirstOfEach<Image>(PartsNamed("comboBar", comboGui));
    comboSketchAdd1 = PartsNamed("SketchAdd_01", comboGui);
    comboSketchAdd2 = PartsNamed("SketchAdd_02", comboGui);
    comboSketchAdd3 = PartsNamed("SketchAdd_03", comboGui);
    comboBreakCount = FirstOfEach<Text>(PartsNamed("comboCount", comboBreak));
    comboBreakComment = FirstOfEach<Text>(PartsNamed("comboGrade_01", comboBreak));
}

// Lets DrawCombo write the multipliers again, which it else does only when they change.
void InGameUI::RewriteMultipliers() {
    constexpr float kNeverWritten = -1;
    comboMultiplayerTextValueSet.assign(comboGui.size(), kNeverWritten);
}

// Shows a hero's combo as it stands: the time that is left for the next kill, the kills, and what they do to ink.
void InGameUI::DrawCombo(size_t hero) {
    const ComboSystem& combo = ComboOf(hero);
    const float timeLeft = combo.actualTime, fullTime = combo.FullWindow();
    comboBar[hero]->fillAmount = fullTime > 0 ? timeLeft / fullTime : 0;
    comboBar[hero]->color = TimeBarColor(combo);
    const int kills = combo.actualCombo;
    if (kills < 1) return; // the combo is over, and its last number fades out

    comboText[hero]->text = std::to_string(kills);
    const Lettering& places = PlacesFor(kills);
    SetX(*xTextTransform[hero], places.signX);
    SetX(comboText[hero]->Object(), places.numberX);

    WriteMultiplier(hero, combo.getInkMultiplier());
}

// Writes what the combo does to ink, but only when that has changed: it is called in each frame.
void InGameUI::WriteMultiplier(size_t hero, float multiplier) {
    float& written = comboMultiplayerTextValueSet[hero];
    if (multiplier == written) return;
    written = multiplier;
    comboMultiplierText.at(hero)->text = MultiplierText(multiplier);
}

// Called for each kill of a combo: shows its counter, and the badge if it is a record.
void InGameUI::ShowComboGui(int playerIndex) {
    const size_t hero = size_t(playerIndex);
    if (hero >= comboGui.size()) return;
    Animator& summaryOfLastCombo = *comboBreak[hero]->GetComponent<Animator>();
    summaryOfLastCombo.SetTrigger("Hide"); // it may still stand in the counter's place
    AnimatorOf(comboGui[hero]).SetBool("Visible", true);
    comboBreakActive[hero] = false; // the break of this combo hasn't been shown yet
    AnnounceRecord(hero);
}

// A combo that is longer than any before, of both heroes, is a record. Its hero gets a badge, once for each combo.
void InGameUI::AnnounceRecord(size_t hero) {
    const int combo = ComboOf(hero).actualCombo;
    if (combo <= highestComboShown) return;
    highestComboShown = combo;
    if (comboRecordActive[hero]) return;
    comboRecordActive[hero] = true;
    comboBest[hero]->GetComponentInChildren<Text>(kInactiveToo)->text = LocalizedText("Combo.NewRecord");
    Present(comboBest[hero]);
}

void InGameUI::HideRecord(size_t hero) {
    if (!comboRecordActive[hero]) return;
    comboRecordActive[hero] = false;
    comboBest[hero]->GetComponent<Animator>()->SetTrigger("Hide");
}

// Lets the counter jump, for one more kill.
void InGameUI::PunchComboGui(int playerIndex) const {
    if (playerIndex < ssize(comboGui)) AnimatorOf(comboGui[size_t(playerIndex)]).SetTrigger("Update");
}

// Called when a combo breaks, while the hero still has its count, and in every frame without a combo. The first call
// sums the combo up in place of his counter.
void InGameUI::HideComboGui(int playerIndex) {
    const size_t hero = size_t(playerIndex);
    if (hero >= comboBreakCount.size()) return;
    AnimatorOf(comboGui[hero]).SetBool("Visible", false);

    const bool isBreaking = ComboOf(hero).actualCombo > 0;
    const bool wasSummedUp = comboBreakActive[hero];
    if (wasSummedUp && !isBreaking) return; // a frame without a combo
    HideRecord(hero);
    if (isBreaking && !wasSummedUp) SumUpCombo(hero);
    comboBreakActive[hero] = true; // until ShowComboGui begins the next combo
}

// Shows in place of the counter how many kills it were, and how good that is.
void InGameUI::SumUpCombo(size_t hero) {
    const int kills = ComboOf(hero).actualCombo;
    comboBreakCount[hero]->text = std::to_string(kills);
    comboBreakComment[hero]->text = GradeOf(kills);
    Present(comboBreak[hero]);
}

// Shows how many shields a combo has. Each keeps it going once.
void InGameUI::ShowComboShields(int playerIndex, int count) const {
    if (playerIndex >= ssize(comboShieldsList)) return;
    const std::vector<Ref<SceneObject>>& shields = comboShieldsList[size_t(playerIndex)].list;
    for (int i = 0; i < ssize(shields); ++i)
        shields[size_t(i)]->GetComponent<Animator>()->SetBool("Visible", i < count);
}

// From now on a combo is a record when it is longer than all of this run and of the profile.
void InGameUI::ResetHighestComboShown() {
    const HeroStats& profile = GameData::FindInstance()->heroStats;
    const HeroStats& run = SessionData::FindInstance()->heroStats;
    const int longestEver = profile.statsValues.empty() ? 0 : profile.GetMaxComboAnyDifficulty();
    const int longestOfRun = run.statsValues.empty() ? 0 : run.GetMaxCombo();
    highestComboShown = std::max(longestEver, longestOfRun);
}
