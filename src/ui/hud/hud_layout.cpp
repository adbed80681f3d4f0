// The HUD is drawn for one hero with keys or a pad. Here it makes room for a second one, and hands its counters to the
// buttons of a touch screen.
#include "common/search.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_rect.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"
#include "ui/widgets/ui_object_scaler.h"

namespace {
using Objects = std::vector<Ref<SceneObject>>;

// How far things move for two heroes, in units of the layout. Those of the second hero move the other way in x.
constexpr Vec2 kArmorShift{23, -8}, kNameShift{11, 0}, kTimeShift{0, -46}, kComboShift{0, 40}, kPowerShift{-20, 0};
constexpr float kInkX = 400, kInkDrop = 13;

// Makes room for a second hero when he comes. When he leaves, the same calls take everything back.
struct Rearrangement {
    bool hasSecondCome;
    float scale; // of what makes room for him

    void Move(SceneObject& part, Vec2 by) const {
        part.SetLocalPosition(part.LocalPosition() + Vec3(hasSecondCome ? by : -by));
    }
    // `by` is for the first hero's widget. The second one's stands on the other side, and moves the other way.
    void MoveWidgetOf(size_t hero, SceneObject& widget, Vec2 by) const {
        const bool isSecond = hero == 1;
        Move(widget, isSecond ? Vec2(-by.x, by.y) : by);
    }
    void Shrink(SceneObject& part) const {
        const float factor = hasSecondCome ? scale : 1 / scale;
        part.SetLocalScale({part.LocalScale().x * factor, part.LocalScale().y * factor, 1});
    }
};

// Shrinks a hero's bar when a second hero comes. Each of its parts shrinks where it stands, so those beside the gauge
// move after it.
void RearrangeHealthBar(const SceneObject& bar, size_t hero, const Rearrangement& change) {
    for (const Ref<SceneObject>& part : bar.Children()) change.Shrink(*part);
    change.MoveWidgetOf(hero, *bar.FindChild("Armour"), kArmorShift);
    const bool isNameInPlace = hero == 1; // the second hero's is only ever seen beside a small bar
    if (!isNameInPlace) change.Move(*bar.FindChild("Names"), kNameShift);
}

void SetMirrored(SceneObject& part, bool isMirrored) {
    const float width = std::abs(part.LocalScale().x);
    part.SetLocalScale({isMirrored ? -width : width, part.LocalScale().y, 1});
}

// One hero sees the ink in the right corner, two see it between their bars. To be called only when that changes: the
// panel moves up or down from where it was for the other number of heroes.
void MoveInk(const SceneObject& panel, bool isForTwo) {
    constexpr Vec2 kLeftCorner{0, 1}, kRightCorner{1, 1};
    UiRect& place = *panel.GetComponent<UiRect>();
    const float y = place.AnchoredPosition().y;
    if (isForTwo) {
        place.SetAnchors(kLeftCorner, kLeftCorner);
        place.SetAnchoredPosition({kInkX, y - kInkDrop});
    } else {
        place.SetAnchors(kRightCorner, kRightCorner);
        place.SetAnchoredPosition({0, y + kInkDrop});
    }
}

// A number turns with its panel. In a mirrored one it is mirrored once more, so that it can be read.
void KeepReadable(const Text& number, bool isPanelMirrored) {
    SetMirrored(number.Object(), isPanelMirrored);
    const Ref<UIObjectScaler> scaler = number.GetComponent<UIObjectScaler>();
    if (scaler) scaler->negativeScale = isPanelMirrored; // or it would turn the number when it sets its size
}

// A counter's text is only written when it changes, so the replacement widget has to copy it.
void CarryOver(const Text& from, Text& to) {
    to.text = from.text;
    to.color = from.color;
    to.Object().SetActive(from.Object().IsActiveSelf());
}
void CarryOver(const Image& from, Image& to) {
    to.sprite = from.sprite;
    to.color = from.color;
    to.fillAmount = from.fillAmount;
}

// Shows `to` in place of `from`, in the middle of the same animation.
void HandOver(const Ref<SceneObject>& from, const Ref<SceneObject>& to) {
    if (!from || !to || from == to) return;
    to->SetActive(true);
    const Ref<Animator> before = from->GetComponent<Animator>();
    const Ref<Animator> after = to->GetComponent<Animator>();
    if (before && after) {
        after->SetBool("Visible", before->GetBool("Visible"));
        if (before->IsLive()) after->Play(before->State().name, 0, before->StateTime());
    }
    from->SetActive(false);
}

// Replaces each hero's widget by the one that has the same name below his new icon, and goes on with the same value.
template <class T> void Rebind(std::vector<Ref<T>>& widgets, const Objects& icons) {
    for (size_t hero = 0; hero < widgets.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const Ref<SceneObject> namesake = CommonTools::FindInHierarchy(icons[hero], widgets[hero]->Object().name);
        const Ref<T> replacement = namesake->template GetComponent<T>();
        CarryOver(*widgets[hero], *replacement);
        widgets[hero] = replacement;
    }
}

// Shows the icons in place of the slots that have the counts until now. A slot is the parent of its count.
void HandOverSlots(const std::vector<Ref<Text>>& counts, const Objects& icons) {
    for (size_t hero = 0; hero < counts.size() && hero < icons.size(); ++hero)
        HandOver(counts[hero]->Object().Parent(), icons[hero]);
}

// The tutorial hides the whole widget of what it has not taught yet. From now on the other widget is hidden instead.
void HandOverHiding(SceneObject& from, SceneObject& to) {
    if (from.IsActiveSelf()) return; // it isn't hidden
    from.SetActive(true);
    to.SetActive(false);
}

// Each hero's mark flashes around his icon. It is replaced by that of the widget in which his new icon is. If the old
// widget was hidden, the new one is hidden from now on.
void RebindMarks(Objects& marks, const Objects& icons) {
    for (size_t hero = 0; hero < marks.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const Ref<SceneObject> mark = marks[hero], widget = mark->Parent(), newWidget = icons[hero]->Parent();
        if (widget == newWidget) continue;
        HandOverHiding(*widget, *newWidget);
        marks[hero] = newWidget->FindChild(mark->name);
        HandOver(mark, marks[hero]);
    }
}

// A badge says that a hero has super grenades. It moves from the widget in which his mark is to that of his new icon.
void HandOverSuperBadges(const Objects& marks, const Objects& icons) {
    for (size_t hero = 0; hero < marks.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const SceneObject &widget = *marks[hero]->Parent(), &newWidget = *icons[hero]->Parent();
        const Ref<SceneObject> badge = widget.FindChild("SuperGrenade");
        if (badge->IsActiveSelf()) HandOver(badge, newWidget.FindChild("SuperGrenade"));
    }
}
}

// Called in each frame: makes room for a second hero when he comes, here or online, and gives it back when he leaves.
// Everything moves from where it is, so that must be done once for each change.
void InGameUI::ChangeUILayout(bool coop) {
    const bool isLaidOutForTwo = wasLocalCoop;
    if (isLaidOutForTwo == coop) return;
    wasLocalCoop = coop;
    const Rearrangement change{coop, coopGuiScaleDown};
    for (size_t hero = 0; hero < healthBars.size(); ++hero) {
        RearrangeHealthBar(healthBars[hero]->Object(), hero, change);
        change.Shrink(*comboGui[hero]);
        change.Shrink(*grenadeWidgets_[hero]);
        change.Shrink(*powerWidgets_[hero]);
        change.Move(*comboGui[hero], kComboShift);
        change.MoveWidgetOf(hero, *powerWidgets_[hero], kPowerShift);
    }
    if (healthBars.size() > 1) ShowSecondHero(coop);
    for (const Ref<SceneObject>& marker : playerMarkerObjects) marker->SetActive(coop);
    if (timeText) change.Move(*timeText->Object().Parent()->Parent(), kTimeShift);
    SetScoreUiLook(coop);
}

// Shows the second hero's bar, grenades and power, or takes away all that is left of him.
void InGameUI::ShowSecondHero(bool isShown) {
    constexpr int kSecond = 1;
    healthBars[kSecond]->Object().SetActive(isShown);
    grenadeWidgets_[kSecond]->SetActive(isShown);
    powerWidgets_[kSecond]->SetActive(isShown);
    if (isShown) {
        GameMaster::gm->UpdatePlayerHealthBarValue(SessionData::FindInstance()->activePlayers.at(kSecond));
    } else {
        HideComboGui(kSecond); // he may leave in the middle of a combo
        ShowComboShields(kSecond, 0);
    }
}

// Shows the ink as two heroes see it, or as one does. For two its panel is smaller, and a mirror image on the other
// side.
void InGameUI::SetScoreUiLook(bool coop) const {
    if (!scoreText) return;
    SceneObject& panel = *scoreText->Object().Parent();
    const bool isMirrored = panel.LocalScale().x < 0;
    const bool looksSoAlready = isMirrored == coop;
    if (looksSoAlready) return; // it would move and shrink once more

    MoveInk(panel, coop);
    Rearrangement{coop, coopGuiScaleDown}.Shrink(panel);
    SetMirrored(panel, coop);
    KeepReadable(*scoreText, coop);
    KeepReadable(*goldenInkText, coop);
    goldenInkText->align = coop ? TextAlign::MiddleLeft : TextAlign::MiddleRight;
}

// Shows the super powers' counters on these icons from now on. Called when the player begins to use a touch screen,
// with the icons of its buttons, and when he stops, with the HUD's own.
void InGameUI::AssignAndroidSuperpowerIcons(const Objects& icons) {
    HandOverSlots(superPowerCount, icons); // before the counts change, which tell where the slots are
    Rebind(superPowerCount, icons);
    Rebind(superPowerTypeIcon, icons);
    Rebind(superPowerCooldown, icons);
    Rebind(superPowerChargesCounter, icons);
    RebindMarks(superPowerAdd, icons);
    RebindMarks(superPowerGuiPopUp, icons);
}

// Shows the grenades' counters on these icons from now on. Called when the player begins to use a touch screen, with
// the icons of its buttons, and when he stops, with the HUD's own.
void InGameUI::AssignAndroidGrenadesIcons(const Objects& icons) {
    HandOverSuperBadges(grenadeAdd, icons); // before the marks change, which tell where the badges are
    HandOverSlots(grenadesCount, icons);    // before the counts change, which tell where the slots are
    Rebind(grenadesCount, icons);
    Rebind(grenadesCooldown, icons);
    Rebind(grenadeIcon, icons);
    RebindMarks(grenadeAdd, icons);
}
