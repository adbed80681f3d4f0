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

// A change that is made when a second hero comes, and undone when he leaves.
struct Change {
    bool coop;     // he has come
    float smaller; // the scale of what makes room for him

    void Move(SceneObject& part, Vec2 by) const { part.SetLocalPosition(part.LocalPosition() + Vec3(coop ? by : -by)); }
    // The second hero's widgets are a mirror image of the first one's.
    void MoveOf(size_t hero, SceneObject& part, Vec2 by) const { Move(part, hero == 0 ? by : Vec2(-by.x, by.y)); }
    void Shrink(SceneObject& part) const {
        const float factor = coop ? smaller : 1 / smaller;
        part.SetLocalScale({part.LocalScale().x * factor, part.LocalScale().y * factor, 1});
    }
};

void Mirror(SceneObject& part) {
    part.SetLocalScale({-part.LocalScale().x, part.LocalScale().y, 1});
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

// Replaces each widget of the list by the one that has its name below the hero's icon.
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

// Replaces each mark by the one that has its name beside the hero's icon.
void RebindMarks(Objects& marks, const Objects& icons) {
    for (size_t hero = 0; hero < marks.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const Ref<SceneObject> mark = marks[hero];
        const Ref<SceneObject> replacement = icons[hero]->Parent()->FindChild(mark->name);
        const bool isHiddenByTutorial = !mark->Parent()->IsActiveSelf();
        if (replacement != mark && isHiddenByTutorial) { // from now on it hides the replacement
            mark->Parent()->SetActive(true);
            replacement->Parent()->SetActive(false);
        }
        HandOver(mark, replacement);
        marks[hero] = replacement;
    }
}
}

// Makes room for a second hero when he comes, and gives it back when he leaves.
void InGameUI::ChangeUILayout(bool coop) {
    wasLocalCoop = coop;
    const Change change{coop, coopGuiScaleDown};
    for (size_t hero = 0; hero < healthBars.size(); ++hero) {
        const SceneObject& bar = healthBars[hero]->Object();
        for (const Ref<SceneObject>& part : bar.Children()) change.Shrink(*part);
        change.MoveOf(hero, *bar.FindChild("Armour"), kArmorShift);
        if (hero == 0) change.Move(*bar.FindChild("Names"), kNameShift);

        change.Shrink(*comboGui[hero]);
        change.Shrink(*grenadeWidgets_[hero]);
        change.Shrink(*powerWidgets_[hero]);
        change.Move(*comboGui[hero], kComboShift);
        change.MoveOf(hero, *powerWidgets_[hero], kPowerShift);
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
        HideComboGui(kSecond);
        ShowComboShields(kSecond, 0);
    }
}

// For two heroes the panel with the ink stands on the other side, so it is mirrored, and its numbers once more so that
// they can be read.
void InGameUI::SetScoreUiLook(bool coop) const {
    if (!scoreText) return;
    SceneObject& panel = *scoreText->Object().Parent();
    const bool isMirrored = panel.LocalScale().x < 0;
    if (isMirrored == coop) return;

    UiRect& place = *panel.GetComponent<UiRect>();
    const Vec2 corner{coop ? 0.f : 1.f, 1};
    const float y = place.AnchoredPosition().y;
    place.SetAnchors(corner, corner);
    place.SetAnchoredPosition(coop ? Vec2{kInkX, y - kInkDrop} : Vec2{0, y + kInkDrop});
    Change{coop, coopGuiScaleDown}.Shrink(panel);

    Mirror(panel);
    for (const Ref<Text>& number : {scoreText, goldenInkText}) {
        Mirror(number->Object());
        if (const Ref<UIObjectScaler> scaler = number->GetComponent<UIObjectScaler>()) scaler->negativeScale = coop;
    }
    goldenInkText->align = coop ? TextAlign::MiddleLeft : TextAlign::MiddleRight;
}

// Shows the super powers' counters on these icons from now on.
void InGameUI::AssignAndroidSuperpowerIcons(const Objects& icons) {
    HandOverSlots(superPowerCount, icons);
    Rebind(superPowerCount, icons);
    Rebind(superPowerTypeIcon, icons);
    Rebind(superPowerCooldown, icons);
    Rebind(superPowerChargesCounter, icons);
    RebindMarks(superPowerAdd, icons);
    RebindMarks(superPowerGuiPopUp, icons);
}

// Shows the grenades' counters on these icons from now on.
void InGameUI::AssignAndroidGrenadesIcons(const Objects& icons) {
    for (size_t hero = 0; hero < grenadeAdd.size() && hero < icons.size(); ++hero) {
        if (!icons[hero]) continue;
        const Ref<SceneObject> badge = grenadeAdd[hero]->Parent()->FindChild("SuperGrenade");
        if (badge->IsActiveSelf()) HandOver(badge, icons[hero]->Parent()->FindChild("SuperGrenade"));
    }
    HandOverSlots(grenadesCount, icons);
    Rebind(grenadesCount, icons);
    Rebind(grenadesCooldown, icons);
    Rebind(grenadeIcon, icons);
    RebindMarks(grenadeAdd, icons);
}
