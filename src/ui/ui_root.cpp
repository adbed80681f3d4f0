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

// The question about lost progress is a quit question, too, and must not be taken for the plain one.
Ref<Component> UIRoot::FindPanel(std::string_view className) const {
    const ClassInfo* wanted = ClassInfo::Find(className);
    if (!wanted) return {};
    Component* found = nullptr;
    auto search = [&](const SceneObject& object, const auto& searchBelow) -> void {
        object.VisitComponents<Component>([&](Component& component) {
            if (!found && &component.Class() == wanted) found = &component;
        });
        object.EachChild([&](const SceneObject& child) {
            if (!found) searchBelow(child, searchBelow);
        });
    };
    search(Object(), search);
    return found;
}

void UIRoot::Created() {
    instance = *this;
    for (const Ref<Button>& button : GetComponentsInChildren<Button>(kInactiveToo))
        button->Object().AddComponent<ButtonHighlightFix>();
    if (AchievementsPanel()) AchievementsPanel()->Setup();
}

void UIRoot::Start() {
    for (const Ref<UIObjectScaler>& scaler : GetComponentsInChildren<UIObjectScaler>(kInactiveToo)) {
        scaler->Awake();
        scaler->SetScale();
    }
}

void UIRoot::Update() {
    HideForRecording();
    if (std::exchange(shouldShowErrorPopup, false) && UIErrorPopup()) UIErrorPopup()->SetActiveTrue();
    if (::UIInvitedUserDiffers::shouldShow && UIInvitedUserDiffers()) UIInvitedUserDiffers()->Show();
}

void UIRoot::HideForRecording() {
    Ref<GameData> profile = GameData::FindInstance();
    bool isRecording = DeveloperTools::disableUI || (profile && profile->BuildVersion()->isTrailerBuild);
    bool hide = isRecording && !Time::IsPaused() && Scenes::Active().name != "MainMenu";
    if (hide == isUIDisabled) return;
    isUIDisabled = hide;
    for (const Ref<Canvas>& canvas : GetComponentsInChildren<Canvas>(kInactiveToo)) canvas->SetEnabled(!hide);
}

void UIRoot::LateUpdate() {
    Ref<EventSystem> events = EventSystem::Current();
    previouslySelectedObject = events ? events->Selected() : nullptr;
}

void UIRoot::Destroyed() {
    if (instance == this) instance = nullptr;
}

bool UIRoot::TellsHowItEnds() const {
    return outroCutscene->IsActive() || endGameGameoverPanel->Object().IsActive();
}

void UIRoot::ActivateDefaultButtonIfNeeded(const Ref<SceneObject>& button) {
    Ref<EventSystem> events = EventSystem::Current();
    if (events && !events->Selected() && GameOptions::FindInstance()->isUsingPad) events->Select(button);
}
