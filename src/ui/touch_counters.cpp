/*
 * Moves the HUD's superpower and grenade widgets over to another set of icons. Each reference is
 * replaced by the object of the same name that is found from the icon at the same index, and the
 * marks are switched on last. Where an icon or a match is lacking, the old reference stays.
 */
#include "common/search.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "ui/in_game_ui.h"

namespace {
using Objects = std::vector<Ref<SceneObject>>;

// What they tell is only written when it changes.
void CarryOver(const Text& from, Text& to) {
    to.text = from.text;
}
void CarryOver(const Image& from, Image& to) {
    // Without a sprite to hand over, the new image keeps its own.
    if (from.sprite) to.sprite = from.sprite;
    to.fillAmount = from.fillAmount;
}

template <class T> void Rebind(std::vector<Ref<T>>& widgets, const Objects& icons) {
    // The shorter list sets the limit: with 3 widgets and 2 icons, the third widget stays bound as
    // before.
    for (size_t i = 0; i < widgets.size() && i < icons.size(); ++i) {
        if (!widgets[i] || !icons[i]) continue;
        const Ref<SceneObject> same = CommonTools::FindInHierarchy(icons[i], widgets[i]->Object().name);
        const Ref<T> widget = same ? same->GetComponent<T>() : nullptr;
        // Binding the same icons again finds the widgets already in use, which need no copy.
        if (!widget || widget == widgets[i]) continue;
        CarryOver(*widgets[i], *widget);
        widgets[i] = widget;
    }
}

// These stand beside the icon.
void RebindMarks(Objects& marks, const Objects& icons) {
    for (size_t i = 0; i < marks.size() && i < icons.size(); ++i) {
        if (!marks[i] || !icons[i]) continue;
        if (const Ref<SceneObject> same = CommonTools::FindInHierarchy(icons[i]->Parent(), marks[i]->name))
            marks[i] = same;
    }
}

void Show(const Objects& marks) {
    for (const Ref<SceneObject>& mark : marks)
        if (mark) mark->SetActive(true);
}
}

void InGameUI::AssignAndroidSuperpowerIcons(const Objects& icons) {
    Rebind(superPowerCount, icons);
    Rebind(superPowerTypeIcon, icons);
    Rebind(superPowerCooldown, icons);
    Rebind(superPowerChargesCounter, icons);
    RebindMarks(superPowerAdd, icons);
    RebindMarks(superPowerGuiPopUp, icons);
    // Must follow RebindMarks, or the replaced marks would be switched on instead.
    Show(superPowerAdd);
}

void InGameUI::AssignAndroidGrenadesIcons(const Objects& icons) {
    Rebind(grenadesCount, icons);
    Rebind(grenadesCooldown, icons);
    Rebind(grenadeIcon, icons);
    RebindMarks(grenadeAdd, icons);
    Show(grenadeAdd);
}
