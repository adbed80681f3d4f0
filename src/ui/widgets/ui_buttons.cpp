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

void EnlargePrompt(const SceneObject& prompt, float times) {
    SceneObject& background = prompt.GetComponent<UIButtonAndroidLayout>()->backgroundImage->Object();
    background.SetLocalScale(background.LocalScale() * times);
}

// Prompts above each other move apart: the second one rises by a step, the third by two. Those beside each other stay.
void SpreadUpwards(const std::vector<Ref<SceneObject>>& prompts, float lowest, float step) {
    for (size_t i = 0; i < prompts.size(); ++i) {
        const Vec3 place = prompts[i]->LocalPosition();
        const bool standsAboveOthers = place.y > lowest;
        if (standsAboveOthers) prompts[i]->SetLocalPosition(place + Vec3(0, step * float(i)));
    }
}

// Widens the place of a prompt's key for one that is wide, such as Space. It would lie on the prompt's words.
void MakeRoomForKey(const Image& picture, const RichText& glyph) {
    const Vec2 usual = glyph.GetRect().Size();
    const float widthOfKey = glyph.PreferredSize().x - 2 * kKeyOverhang;
    picture.GetRect().SetSize({std::max(usual.x, widthOfKey), usual.y});
}

// Returns the picture of the button that does an action. Without a key for it, the mouse may have one.
std::string GlyphOf(int actionId, const InputPlayer& player, InputKind device) {
    if (device == InputKind::Pad) return ButtonGlyph(actionId, player, ControllerType::Joystick);
    const std::string key = ButtonGlyph(actionId, player, ControllerType::Keyboard);
    return key.empty() ? ButtonGlyph(actionId, player, ControllerType::Mouse) : key;
}

// Returns the second of two heroes if his player's device was used last, or else the first.
const Ref<PlatformerCharacter2D>& WhoPressedLast(const SessionData& session) {
    const Ref<PlatformerCharacter2D>& second = session.players.at(1);
    const auto lastDevice = Input::LastActive();
    const bool isSeconds = lastDevice && second->controller && second->controller->LastActive() == lastDevice;
    return isSeconds ? second : session.players.at(0);
}
}

// Returns the hero whose player uses the menus now, because the prompts show the buttons of his device. Two players on
// one device both do, except in a window that belongs to one of them.
Ref<PlatformerCharacter2D> UIButtons::WhoSteers() {
    const SessionData& session = *SessionData::FindInstance();
    const Ref<EventSystem> events = EventSystem::Current();
    if (!events || !session.isLocalCoOp()) return TorvexMultiplayer::GetLocalPlayer();
    const std::vector<int>& playersWhoSteer = events->players;
    const bool isWindowOfOne = playersWhoSteer.size() == 1;
    return isWindowOfOne ? session.players.at(size_t(playersWhoSteer[0])) : WhoPressedLast(session);
}

// Returns what kind of device the player holds who uses the menus now. Two players on one device have one each.
InputKind UIButtons::DeviceInUse() {
    if (SessionData::FindInstance()->isLocalCoOp()) return DeviceOf(*WhoSteers()->controller);
    if (GameOptions::FindInstance()->isUsingPad) return InputKind::Pad;
    return Input::LastKind() == InputKind::Touch ? InputKind::Touch : InputKind::KeyboardAndMouse;
}

bool UIButtons::IsHiddenForDevelopers() {
    return DeveloperTools::hidePlatformDependantUI && GameData::FindInstance()->BuildVersion()->GetIsNotPublicBuild();
}

// Writes a prompt anew, and forgets what a click on it did.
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
    layout->touchButtonText->text = label;
    CommonTools::GetComponentInChildrenOnly<Text>(button)->text = label;
    GameOptions::FindInstance()->CheckUsedController();
    RefreshButtonImage(button, imageIndex, actionId, WhoSteers());
}

// Sets a prompt of a screen, and what a click on it does.
void UIButtons::Offer(const Ref<SceneObject>& button, const Prompt& prompt, Component& screen,
                      std::function<void()> whenClicked) {
    SetSideButton(button, prompt);
    button->GetComponent<Button>()->clicked.Add(screen, std::move(whenClicked));
}

// Shows with which button of the hero's device a prompt is pressed. `actionId` is that button's action, or kNoAction
// for a fixed picture.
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
        picture->sprite = FixedPictures(device).at(size_t(imageIndex));
        picture->SetNativeSize();
        glyph->text.clear();
    } else {
        glyph->text = GlyphOf(actionId, *hero->controller, device);
    }
    MakeRoomForKey(*picture, *glyph);
}

const std::vector<Asset<Sprite>>& UIButtons::FixedPictures(InputKind device) const {
    if (device != InputKind::Pad) return keyboardPossibleImages;
    return isPsPad ? ps4PossibleImages : possibleImages;
}

// The prompt stays, but only tells something.
void UIButtons::DisableButtonComponent(const Ref<SceneObject>& button) {
    SetClickable(*button, false);
    // A prompt that was clicked before is still selected, and the keys would do nothing.
    const Ref<EventSystem> events = EventSystem::Current();
    if (events && events->Selected() == button) events->Select({});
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

// Adds a line that tells how often the prompt can still be used.
void UIButtons::ActivateAdditionalTextWithCharges(const Ref<SceneObject>& button, int displayedValue) {
    Ref<SceneObject> line = button->FindChild("AdditionalInfo");
    line->SetActive(true);
    line->GetComponentInChildren<Text>()->text = Join(LocalizedText("PlayerParameter.charges"), ": ", displayedValue);
}

void UIButtons::DeactivateAdditionalText(const Ref<SceneObject>& button) {
    if (Ref<SceneObject> line = button->FindChild("AdditionalInfo")) line->SetActive(false);
}

// Returns whether a finger there touches the prompt. Fingers are thick, so the band is twice as high as the prompt.
bool UIButtons::CheckScreenPositionCollisionWithButton(Vec3 position, const Ref<SceneObject>& button) const {
    const Rect prompt = button->GetComponent<UiRect>()->Bounds();
    const Vec2 away = Vec2(position) - prompt.Center();
    return std::abs(away.x) < prompt.width / 2 && std::abs(away.y) < prompt.height;
}

// The prompts change when the player takes another kind of device.
void UIButtons::Update() {
    if (!GameMaster::HasSetMainController()) return;
    if (IsHiddenForDevelopers()) DeactivateAllButtons();
    LayOut(DeviceInUse() == InputKind::Touch);
}

// Called in each frame, but only acts when the player takes up a touch screen, or another device after that. For
// fingers the prompts become larger and move apart. For other devices they go the same way back.
void UIButtons::LayOut(bool forFingers) {
    const bool hasDeviceChanged = forFingers != mobileView;
    if (!hasDeviceChanged) return;
    mobileView = forFingers;
    const float step = forFingers ? kFingerStep : -kFingerStep;
    const float growth = forFingers ? kFingerScale : 1 / kFingerScale;
    const float lowest = LeftButtons.at(0)->LocalPosition().y;
    for (const auto* side : {&LeftButtons, &RightButtons}) {
        SpreadUpwards(*side, lowest, step);
        for (const Ref<SceneObject>& prompt : *side) EnlargePrompt(*prompt, growth);
    }
}
