#include "ui/widgets/ui_buttons.h"

#include "common/button_glyphs.h"
#include "common/search.h"
#include "common/texts.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/log.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/ui_button_android_layout.h"
#include "ui/widgets/localized_text_label.h"

COMPONENT(UIButtons)

namespace {
constexpr float kFingerStep = 60; // prompts above each other stand farther apart for fingers
constexpr float kFingerScale = 1.28f;
constexpr float kKeyOverhang = 6; // so far a key's picture may reach beyond its place, on each side

void SetClickable(const SceneObject& prompt, bool clickable) {
    prompt.GetComponent<Button>()->SetEnabled(clickable);
    prompt.GetComponent<CanvasGroup>()->blocksPointer = clickable;
}
}

Ref<PlatformerCharacter2D> UIButtons::WhoSteers() {
    const SessionData& session = *SessionData::FindInstance();
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events || !session.isLocalCoOp()) return TorvexMultiplayer::GetLocalPlayer();
    if (events->players.size() == 1) return session.players.at(size_t(events->players[0]));
    const auto& second = session.players.at(1); // both steer: who has pressed last?
    const bool isHis =
        second->controller && Input::LastActive() && second->controller->LastActive() == Input::LastActive();
    return isHis ? second : session.players.at(0);
}

InputKind UIButtons::DeviceInUse() {
    if (SessionData::FindInstance()->isLocalCoOp()) return DeviceOf(*WhoSteers()->controller);
    if (GameOptions::FindInstance()->isUsingPad) return InputKind::Pad;
    return Input::LastKind() == InputKind::Touch ? InputKind::Touch : InputKind::KeyboardAndMouse;
}

bool UIButtons::IsHiddenForDevelopers() {
    return DeveloperTools::hidePlatformDependantUI && GameData::FindInstance()->BuildVersion()->GetIsNotPublicBuild();
}

void UIButtons::SetSideButton(const Ref<SceneObject>& button, std::string_view text, int imageIndex, int actionId,
                              int displayedValue) {
    if (!GameMaster::HasSetMainController() || IsHiddenForDevelopers()) return;
    Ref<UIButtonAndroidLayout> layout = button->GetComponent<UIButtonAndroidLayout>();
    layout->imageIdx = imageIndex;
    layout->actionId = actionId;
    SetClickable(*button, true);
    button->GetComponent<Button>()->clicked.RemoveAll();
    button->SetActive(true);

    std::string label = LocalizedText(Join("MainMenu.SideButton.", text));
    CommonTools::ReplaceAll(label, "[#V]", Join("(", displayedValue, ")"));
    // Both looks have it: the player may reach for another device at any time.
    CommonTools::GetComponentInChildrenOnly<Text>(button)->text = layout->touchButtonText->text = label;
    GameOptions::FindInstance()->CheckUsedController();
    RefreshButtonImage(button, imageIndex, actionId, WhoSteers());
}

void UIButtons::Offer(const Ref<SceneObject>& button, const Prompt& prompt, Component& screen,
                      std::function<void()> whenClicked) {
    SetSideButton(button, prompt);
    button->GetComponent<Button>()->clicked.Add(screen, std::move(whenClicked));
}

void UIButtons::RefreshButtonImage(const Ref<SceneObject>& button, int imageIndex, int actionId,
                                   const Ref<PlatformerCharacter2D>& hero) {
    if (IsHiddenForDevelopers()) return;
    DeactivateAdditionalText(button);
    const InputKind device = DeviceInUse();
    if (device == InputKind::Touch) return; // fingers need no picture

    Ref<RichText> glyph = button->GetComponentInChildren<RichText>(kInactiveToo);
    Ref<Image> picture = glyph->GetComponentInParent<Image>(kInactiveToo);
    const bool isFixed = actionId == kNoAction;
    picture->SetEnabled(isFixed);
    if (isFixed) {
        const auto& pictures = device != InputKind::Pad ? keyboardPossibleImages
                               : isPsPad                ? ps4PossibleImages
                                                        : possibleImages;
        picture->sprite = pictures.at(size_t(imageIndex));
        picture->SetNativeSize();
        glyph->text.clear();
    } else if (device == InputKind::Pad) {
        glyph->text = ButtonGlyph(actionId, *hero->controller, ControllerType::Joystick);
    } else {
        glyph->text = ButtonGlyph(actionId, *hero->controller, ControllerType::Keyboard);
        if (glyph->text.empty()) glyph->text = ButtonGlyph(actionId, *hero->controller, ControllerType::Mouse);
    }
    // Wide keys, such as Space, get more room, or they would lie on the words.
    const Vec2 usual = glyph->GetRect().Size();
    picture->GetRect().SetSize({std::max(usual.x, glyph->PreferredSize().x - 2 * kKeyOverhang), usual.y});
}

void UIButtons::DisableButtonComponent(const Ref<SceneObject>& button) {
    SetClickable(*button, false);
    // A prompt that was clicked before is still selected, and the keys would do nothing.
    if (const Ref<EventSystem> events = EventSystem::Current(); events && events->Selected() == button)
        events->Select({});
}

void UIButtons::ActiveButton(const Ref<SceneObject>& button) {
    button->SetActive(true);
}

void UIButtons::DeactivateButton(const Ref<SceneObject>& button) {
    if (!button->IsActiveSelf()) return;
    DeactivateAdditionalText(button);
    if (Ref<SceneObject> highlight = button->FindChild("HighLight")) highlight->SetActive(false);
    button->SetActive(false);
}

void UIButtons::DeactivateAllButtons() {
    DeactivateLeftButtons();
    DeactivateRightButtons();
}
void UIButtons::DeactivateLeftButtons() {
    for (const Ref<SceneObject>& button : LeftButtons) DeactivateButton(button);
}
void UIButtons::DeactivateRightButtons() {
    for (const Ref<SceneObject>& button : RightButtons) DeactivateButton(button);
}

void UIButtons::ActivateAdditionalTextWithCharges(const Ref<SceneObject>& button, int displayedValue) {
    Ref<SceneObject> line = button->FindChild("AdditionalInfo");
    line->SetActive(true);
    line->GetComponentInChildren<Text>()->text = Join(LocalizedText("PlayerParameter.charges"), ": ", displayedValue);
}

void UIButtons::DeactivateAdditionalText(const Ref<SceneObject>& button) {
    if (Ref<SceneObject> line = button->FindChild("AdditionalInfo")) line->SetActive(false);
}

// Fingers are thick: the band is twice as high as the prompt.
bool UIButtons::CheckScreenPositionCollisionWithButton(Vec3 position, const Ref<SceneObject>& button) const {
    const Rect prompt = button->GetComponent<UiRect>()->Bounds();
    const Vec2 away = Vec2(position) - prompt.Center();
    return std::abs(away.x) < prompt.width / 2 && std::abs(away.y) < prompt.height;
}

void UIButtons::Update() {
    if (!GameMaster::HasSetMainController()) return;
    if (IsHiddenForDevelopers()) DeactivateAllButtons();
    const bool forFingers = DeviceInUse() == InputKind::Touch;
    if (forFingers != mobileView) LayOut(forFingers);
}

void UIButtons::LayOut(bool forFingers) {
    mobileView = forFingers;
    const float edge = LeftButtons.at(0)->LocalPosition().y;
    for (const auto* side : {&LeftButtons, &RightButtons})
        for (size_t i = 0; i < side->size(); ++i) {
            SceneObject& prompt = *side->at(i);
            Vec3 position = prompt.LocalPosition();
            if (position.y > edge) position.y += (forFingers ? 1.f : -1.f) * kFingerStep * float(i);
            prompt.SetLocalPosition(position);
            SceneObject& back = prompt.GetComponent<UIButtonAndroidLayout>()->backgroundImage->Object();
            back.SetLocalScale(back.LocalScale() * (forFingers ? kFingerScale : 1 / kFingerScale));
        }
}
