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

// Each change is made for two heroes, and undone for one.
struct Change {
    bool coop;
    float smaller;

    void Move(SceneObject& part, Vec2 by, size_t hero = 0) const {
        if (hero > 0) by.x = -by.x;
        part.SetLocalPosition(part.LocalPosition() + Vec3(coop ? by : -by));
    }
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
void HandOver(const Ref<SceneObject>& from, const Ref<SceneObject>& to) {
    if (!from || !to || from == to) return;
    to->SetActive(true);
    const Ref<Animator> before = from->GetComponent<Animator>(), after = to->GetComponent<Animator>();
    if (before && after) {
        after->SetBool("Visible", before->GetBool("Visible"));
        if (before->IsLive()) after->Play(before->State().name, 0, before->StateTime());
    }
    from->SetActive(false);
}

template <class T> void Rebind(std::vector<Ref<T>>& widgets, const Objects& icons) {
    for (size_t i = 0; i < widgets.size() && i < icons.size(); ++i) {
        if (!icons[i]) continue;
        const Ref<T> same =
            CommonTools::FindInHierarchy(icons[i], widgets[i]->Object().name)->template GetComponent<T>();
        CarryOver(*widgets[i], *same);
        widgets[i] = same;
    }
}

// A slot is the parent of its count.
void HandOverSlots(const std::vector<Ref<Text>>& counts, const Objects& icons) {
    for (size_t i = 0; i < counts.size() && i < icons.size(); ++i) HandOver(counts[i]->Object().Parent(), icons[i]);
}

// Marks stand beside the slot of their icon.
void RebindMarks(Objects& marks, const Objects& icons) {
    for (size_t i = 0; i < marks.size() && i < icons.size(); ++i) {
        if (!icons[i]) continue;
        const Ref<SceneObject> same = icons[i]->Parent()->FindChild(marks[i]->name);
        if (same != marks[i] && !marks[i]->Parent()->IsActiveSelf()) { // the tutorial is hiding this power
            marks[i]->Parent()->SetActive(true);
            same->Parent()->SetActive(false);
        }
        HandOver(marks[i], same);
        marks[i] = same;
    }
}
}

void InGameUI::ChangeUILayout(bool coop) {
    wasLocalCoop = coop;
    const Change change{coop, coopGuiScaleDown};
    for (size_t hero = 0; hero < healthBars.size(); ++hero) {
        const SceneObject& bar = healthBars[hero]->Object();
        for (const Ref<SceneObject>& part : bar.Children()) change.Shrink(*part);
        change.Move(*bar.FindChild("Armour"), kArmorShift, hero);
        if (hero == 0) change.Move(*bar.FindChild("Names"), kNameShift);

        for (const Objects* widgets : {&comboGui, &grenadeWidgets_, &powerWidgets_}) change.Shrink(*widgets->at(hero));
        change.Move(*comboGui[hero], kComboShift);
        change.Move(*powerWidgets_[hero], kPowerShift, hero);
    }
    if (healthBars.size() > 1) {
        healthBars[1]->Object().SetActive(coop);
        for (const Objects* widgets : {&grenadeWidgets_, &powerWidgets_}) (*widgets)[1]->SetActive(coop);
        if (coop) {
            GameMaster::gm->UpdatePlayerHealthBarValue(SessionData::FindInstance()->activePlayers.at(1));
        } else {
            HideComboGui(1);
            ShowComboShields(1, 0);
        }
    }
    for (const Ref<SceneObject>& marker : playerMarkerObjects) marker->SetActive(coop);
    if (timeText) change.Move(*timeText->Object().Parent()->Parent(), kTimeShift);
    SetScoreUiLook(coop);
}

// The panel is mirrored, and its numbers once more so that they can be read.
void InGameUI::SetScoreUiLook(bool coop) const {
    if (!scoreText) return;
    SceneObject& panel = *scoreText->Object().Parent();
    if (coop == (panel.LocalScale().x < 0)) return;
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

void InGameUI::AssignAndroidSuperpowerIcons(const Objects& icons) {
    HandOverSlots(superPowerCount, icons);
    Rebind(superPowerCount, icons);
    Rebind(superPowerTypeIcon, icons);
    Rebind(superPowerCooldown, icons);
    Rebind(superPowerChargesCounter, icons);
    RebindMarks(superPowerAdd, icons);
    RebindMarks(superPowerGuiPopUp, icons);
}

void InGameUI::AssignAndroidGrenadesIcons(const Objects& icons) {
    for (size_t i = 0; i < grenadeAdd.size() && i < icons.size(); ++i) {
        if (!icons[i]) continue;
        const Ref<SceneObject> before = grenadeAdd[i]->Parent()->FindChild("SuperGrenade");
        if (before->IsActiveSelf()) HandOver(before, icons[i]->Parent()->FindChild("SuperGrenade"));
    }
    HandOverSlots(grenadesCount, icons);
    Rebind(grenadesCount, icons);
    Rebind(grenadesCooldown, icons);
    Rebind(grenadeIcon, icons);
    RebindMarks(grenadeAdd, icons);
}
