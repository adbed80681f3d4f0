#include "ui/ui_root.h"

#include "core/profile/game_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "presentation/devices/device_popups.h"
#include "progression/records/achievements_panel.h"
#include "ui/panels/game_over_panel.h"
#include "ui/popups/ui_error_popup.h"
#include "ui/widgets/selection_helpers.h"
#include "ui/widgets/ui_object_scaler.h"

COMPONENT(UIRoot, Order{order::kManager})

namespace {
// Searches the object and all below it for a component of exactly this class. Those derived from it don't count: the
// question about lost progress is a quit question, too, and must not be taken for the plain one.
Component* FindExactly(const ClassInfo& wanted, const SceneObject& object) {
    Component* found = nullptr;
    object.VisitComponents<Component>([&](Component& component) {
        if (!found && &component.Class() == &wanted) found = &component;
    });
    object.EachChild([&](const SceneObject& child) {
        if (!found) found = FindExactly(wanted, child);
    });
    return found;
}
}

// Returns the panel of this class, inactive or not; none when there is no such panel.
Ref<Component> UIRoot::FindPanel(std::string_view className) const {
    const ClassInfo* wanted = ClassInfo::Find(className);
    if (!wanted) return {};
    return FindExactly(*wanted, Object());
}

// Sets up what all screens need. From now on the mouse selects every button at which it points, as keys do.
void UIRoot::Created() {
    instance = *this;
    for (const Ref<Button>& button : GetComponentsInChildren<Button>(kInactiveToo))
        button->Object().AddComponent<ButtonHighlightFix>();
    if (AchievementsPanel()) AchievementsPanel()->Setup();
}

// Every widget that the player may enlarge has its size from the beginning, also on screens that are closed.
void UIRoot::Start() {
    for (const Ref<UIObjectScaler>& scaler : GetComponentsInChildren<UIObjectScaler>(kInactiveToo)) {
        scaler->Awake(); // on a closed screen nobody else has called it yet; a second call does nothing
        scaler->SetScale();
    }
}

void UIRoot::Update() {
    HideWhileRecording();
    ShowWaitingPopups();
}

// Shows the popups for which others have asked since the last frame. The second one notes by itself that it was shown.
void UIRoot::ShowWaitingPopups() {
    if (shouldShowErrorPopup) {
        shouldShowErrorPopup = false;
        if (UIErrorPopup()) UIErrorPopup()->SetActiveTrue();
    }
    if (::UIInvitedUserDiffers::shouldShow && UIInvitedUserDiffers()) UIInvitedUserDiffers()->Show();
}

// Films of the game are recorded without its interface, except in menus and pauses. Called in each frame: hides all
// canvases when such a film begins or goes on, and shows them when it pauses or ends.
void UIRoot::HideWhileRecording() {
    const Ref<GameData> profile = GameData::FindInstance();
    const bool isRecording = DeveloperTools::disableUI || (profile && profile->BuildVersion()->isTrailerBuild);
    const bool isToBeHidden = isRecording && !Time::IsPaused() && Scenes::Active().name != "MainMenu";
    if (isToBeHidden == isUIDisabled) return; // nothing has changed
    isUIDisabled = isToBeHidden;
    for (const Ref<Canvas>& canvas : GetComponentsInChildren<Canvas>(kInactiveToo)) canvas->SetEnabled(!isToBeHidden);
}

void UIRoot::LateUpdate() {
    const Ref<EventSystem> events = EventSystem::Current();
    previouslySelectedObject = events ? events->Selected() : nullptr;
}

void UIRoot::Destroyed() {
    if (instance == this) instance = nullptr;
}

bool UIRoot::TellsHowItEnds() const {
    return outroCutscene->IsActive() || endGameGameoverPanel->Object().IsActive();
}

// A pad can only go on from a button that is selected.
void UIRoot::ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button) {
    const Ref<EventSystem> events = EventSystem::Current();
    const bool hasNoSelection = events && !events->Selected();
    if (hasNoSelection && GameOptions::FindInstance()->isUsingPad) events->Select(button);
}
