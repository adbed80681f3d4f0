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

// Shrinks a hero's bar when a second hero comes. Parts shrink where they stand, so those beside the gauge move, too.
void RearrangeHealthBar(const SceneObject& bar, size_t hero, const Rearrangement& change) {
    for (const Ref<SceneObject>& part : bar.Children()) change.Shrink(*part);
    change.MoveWidgetOf(hero, *bar.FindChild("Armour"), kArmorShift);
    const bool isNameInPlace = hero == 1; // the second hero's is only ever seen beside a small bar
    if (!isNameInPlace) change.Move(*bar.FindChild("Names"), kNameShift);
}

// The other widgets of a hero shrink, too, and move to where they leave room for those of his friend.
void RearrangeWidgets(size_t hero, SceneObject& combo, SceneObject& grenades, SceneObject& power,
                      const Rearrangement& change) {
    for (SceneObject* widget : {&combo, &grenades, &power}) change.Shrink(*widget);
    change.Move(combo, kComboShift);
    change.MoveWidgetOf(hero, power, kPowerShift);
}

void SetMirrored(SceneObject& part, bool isMirrored) {
    const float width = std::abs(part.LocalScale().x);
    part.SetLocalScale({isMirrored ? -width : width, part.LocalScale().y, 1});
}

// One hero sees the ink in the right corner, two see it between their bars and a little lower. The panel moves there
// from its place for the other number of heroes, so this is only called when that changes.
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

// A readout is only written when it changes, so the one that replaces it has to copy what it shows.
void CopyLook(const Text& from, Text& to) {
    to.text = from.text;
    to.color = from.color;
    to.Object().SetActive(from.Object().IsActiveSelf());
}
void CopyLook(const Image& from, Image& to) {
    to.sprite = from.sprite;
    to.color = from.color;
    to.fillAmount = from.fillAmount;
}

// Hides the old part and shows the new one in its place, in the middle of the same animation.
void SwitchParts(const Ref<SceneObject>& oldPart, const Ref<SceneObject>& newPart) {
    if (!oldPart || !newPart || oldPart == newPart) return;
    newPart->SetActive(true);
    const Ref<Animator> before = oldPart->GetComponent<Animator>();
    const Ref<Animator> after = newPart->GetComponent<Animator>();
    if (before && after) {
        after->SetBool("Visible", before->GetBool("Visible"));
        if (before->IsLive()) after->Play(before->State().name, 0, before->StateTime());
    }
    oldPart->SetActive(false);
}

// From now on each hero's readout is the one that has the same name below his new icon. It goes on with the same value.
template <class T> void MoveReadouts(std::vector<Ref<T>>& readouts, const Objects& icons) {
    for (size_t hero = 0; hero < readouts.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const Ref<SceneObject> namesake = CommonTools::FindInHierarchy(icons[hero], readouts[hero]->Object().name);
        const Ref<T> newReadout = namesake->template GetComponent<T>();
        CopyLook(*readouts[hero], *newReadout);
        readouts[hero] = newReadout;
    }
}

// Shows the new icons in place of the old ones, and moves the counts there. Each old icon is the parent of its count.
void ReplaceIcons(std::vector<Ref<Text>>& counts, const Objects& icons) {
    for (size_t hero = 0; hero < counts.size() && hero < icons.size(); ++hero) {
        const Ref<SceneObject> oldIcon = counts[hero]->Object().Parent();
        SwitchParts(oldIcon, icons[hero]);
    }
    MoveReadouts(counts, icons);
}

// The tutorial hides the widget of what it has not taught yet. If it has hidden the old one, that goes for the new one
// from now on.
void PassHidingOn(SceneObject& oldWidget, SceneObject& newWidget) {
    const bool isHidden = !oldWidget.IsActiveSelf();
    if (!isHidden) return;
    oldWidget.SetActive(true);
    newWidget.SetActive(false);
}

// Each widget has a mark that flashes around the hero's icon. That of the new widget goes on with the same flash, and
// is returned.
Ref<SceneObject> ReplaceMark(const Ref<SceneObject>& oldMark, SceneObject& newWidget) {
    SceneObject& oldWidget = *oldMark->Parent();
    if (&oldWidget == &newWidget) return oldMark;
    PassHidingOn(oldWidget, newWidget);
    const Ref<SceneObject> newMark = newWidget.FindChild(oldMark->name);
    SwitchParts(oldMark, newMark);
    return newMark;
}

// From now on each hero's mark is that of the widget in which his new icon is.
void MoveMarks(Objects& marks, const Objects& icons) {
    for (size_t hero = 0; hero < marks.size() && hero < icons.size(); ++hero)
        if (icons[hero]) marks[hero] = ReplaceMark(marks[hero], *icons[hero]->Parent());
}

// If a badge in the old widget says that the hero has super grenades, that of the new widget says it from now on.
void MoveSuperBadge(const SceneObject& newWidget, const SceneObject& oldWidget) {
    const Ref<SceneObject> badge = oldWidget.FindChild("SuperGrenade");
    if (badge->IsActiveSelf()) SwitchParts(badge, newWidget.FindChild("SuperGrenade"));
}

// Moves each hero's mark to the widget in which his new icon is, and his badge for super grenades with it.
void MoveMarksAndBadges(Objects& marks, const Objects& icons) {
    for (size_t hero = 0; hero < marks.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        SceneObject &oldWidget = *marks[hero]->Parent(), &newWidget = *icons[hero]->Parent();
        MoveSuperBadge(newWidget, oldWidget);
        marks[hero] = ReplaceMark(marks[hero], newWidget);
    }
}
}

// Called in each frame with whether two heroes play, here or online. Does nothing until that changes.
void InGameUI::ChangeUILayout(bool coop) {
    const bool isLaidOutForTwo = wasLocalCoop; // true online, too
    if (isLaidOutForTwo == coop) return;
    wasLocalCoop = coop;
    MakeRoomForSecondHero(coop);
    if (healthBars.size() > 1) ShowSecondHero(coop);
    for (const Ref<SceneObject>& marker : playerMarkerObjects) marker->SetActive(coop);
    SetScoreUiLook(coop);
}

// Called once when the second hero comes, and once when he leaves: then everything moves the same way back.
void InGameUI::MakeRoomForSecondHero(bool hasCome) const {
    const Rearrangement change{hasCome, coopGuiScaleDown};
    for (size_t hero = 0; hero < healthBars.size(); ++hero) {
        RearrangeHealthBar(healthBars[hero]->Object(), hero, change);
        RearrangeWidgets(hero, *comboGui[hero], *grenadeWidgets_[hero], *powerWidgets_[hero], change);
    }
    if (timeText) change.Move(*timeText->Object().Parent()->Parent(), kTimeShift);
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

// Shows the ink as two heroes see it, or as one does. For two its panel is smaller, mirrored, and on the other side.
void InGameUI::SetScoreUiLook(bool coop) const {
    if (!scoreText) return;
    SceneObject& panel = *scoreText->Object().Parent();
    const bool isLaidOutForTwo = panel.LocalScale().x < 0; // only that look is mirrored
    if (isLaidOutForTwo == coop) return;                   // it would move and shrink once more

    MoveInk(panel, coop);
    Rearrangement{coop, coopGuiScaleDown}.Shrink(panel);
    SetMirrored(panel, coop);
    KeepReadable(*scoreText, coop);
    KeepReadable(*goldenInkText, coop);
    goldenInkText->align = coop ? TextAlign::MiddleLeft : TextAlign::MiddleRight;
}

// Called when the player begins to use a touch screen, with the icons on its buttons, and with the HUD's own when he
// stops. All that is shown of the super powers moves there.
void InGameUI::AssignAndroidSuperpowerIcons(const Objects& icons) {
    ReplaceIcons(superPowerCount, icons);
    MoveReadouts(superPowerTypeIcon, icons);
    MoveReadouts(superPowerCooldown, icons);
    MoveReadouts(superPowerChargesCounter, icons);
    MoveMarks(superPowerAdd, icons);
    MoveMarks(superPowerGuiPopUp, icons);
}

// Called when the player begins to use a touch screen, with the icons on its buttons, and with the HUD's own when he
// stops. All that is shown of the grenades moves there.
void InGameUI::AssignAndroidGrenadesIcons(const Objects& icons) {
    ReplaceIcons(grenadesCount, icons);
    MoveReadouts(grenadesCooldown, icons);
    MoveReadouts(grenadeIcon, icons);
    MoveMarksAndBadges(grenadeAdd, icons);
}
