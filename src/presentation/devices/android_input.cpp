#include "presentation/devices/android_input.h"

#include "combat/player_weapon_controller.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "engine/input/input.h"
#include "engine/input/touch_controls.h"
#include "engine/render/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "hero/platformer_2d_user_control.h"
#include "hero/platformer_character_2d.h"
#include "ui/hud/in_game_ui.h"
#include "ui/ui_root.h"
#include "world/variants/choose_variant.h"

namespace {
constexpr float kTabletInches = 7.4f;

// How much of a control is seen: enemies stand behind it, but a counter on it must be readable.
struct Opacity {
    float atRest, held;
};
constexpr Opacity kPlain{0.33f, 0.6f}, kWithCounter{0.65f, 0.85f};

Ref<InGameUI> Hud() {
    const Ref<UIRoot> screens = UIRoot::Get();
    return screens ? screens->InGameUI() : nullptr;
}

// Returns 0 or 1. Where two play on one device, the first has its touch screen.
int HeroOfThisScreen() {
    const Ref<TorvexMultiplayer> hub = TorvexMultiplayer::Get();
    return hub && hub->isOnlineMultiplayer ? TorvexMultiplayer::GetLocalPlayerIndex() : 0;
}

// Returns whether anybody plays on the screen: a friend with a pad must not take its buttons from under the thumbs.
bool IsScreenInUse() {
    for (const int player : {0, 1}) {
        const Ref<Controller> last = Input::Player(player).LastActive();
        const bool playsOnScreen = last && last->type == ControllerType::Custom;
        if (playsOnScreen) return true;
    }
    return false;
}

// Returns where each hero's counter belongs when this one's is on the touch screen. A friend's stays on the HUD.
AndroidInput::Objects PlacesOfCounters(const AndroidInput::Objects& onHud, const AndroidInput::Objects& onScreen,
                                       int heroOnScreen) {
    AndroidInput::Objects places = onHud;
    if (heroOnScreen < ssize(places)) places[size_t(heroOnScreen)] = onScreen.at(size_t(heroOnScreen));
    return places;
}

// Returns the objects that hold these counters on the HUD.
AndroidInput::Objects ParentsOf(const std::vector<Ref<Text>>& counters) {
    AndroidInput::Objects parents;
    for (const Ref<Text>& counter : counters) parents.push_back(counter ? counter->Object().Parent() : nullptr);
    return parents;
}
}

void AndroidInput::OfferUseButton(bool isOffered) {
    if (GameMaster::gm && GameMaster::gm->androidInput) GameMaster::gm->androidInput->useButtonActive = isOffered;
}

float AndroidInput::DeviceDiagonalSizeInInches() {
    return Vec2{float(Renderer::Width()), float(Renderer::Height())}.Length() / Renderer::Dpi();
}
AndroidInput::Device_Type AndroidInput::GetDeviceType() {
    return DeviceTypeOf({float(Renderer::Width()), float(Renderer::Height())}, DeviceDiagonalSizeInInches());
}
AndroidInput::Device_Type AndroidInput::DeviceTypeOf(Vec2 pixels, float inches) {
    const bool isLong = std::max(pixels.x, pixels.y) >= 2 * std::min(pixels.x, pixels.y);
    return inches > kTabletInches && !isLong ? Device_Type::Tablet : Device_Type::Phone;
}

void AndroidInput::Created() {
    KeepAcrossScenes(Object());
    GameMaster::gm->androidInput = *this;
    childs = Object().Children(); // all controls
    NoteUsualPlaces();
    FitButtonsToWindow(); // which moves the buttons
}

// Notes where the counters and the buttons belong, before anything moves them.
void AndroidInput::NoteUsualPlaces() {
    if (const Ref<InGameUI> hud = Hud()) {
        originalSuperpowerParents = ParentsOf(hud->superPowerCount);
        originalGrenadeParents = ParentsOf(hud->grenadesCount);
    }
    for (size_t i = 0; i < usualPlaces_.size(); ++i)
        if (movableButtons[i]) usualPlaces_[i] = movableButtons[i]->LocalPosition();
}

void AndroidInput::Start() {
    SetMobileView(IsScreenInUse());
}

// Shows the controls while somebody plays on the screen, and gives them to the hero who is played here.
void AndroidInput::Update() {
    FitButtonsToWindow();
    const bool isTouched = IsScreenInUse();
    if (isTouched != mobileView) SetMobileView(isTouched);
    if (displayedPlayerIdx != HeroOfThisScreen()) SetDisplayedPlayer();
    if (editMode)
        ShowAll(childs, true); // the player arranges all controls, also those that he can't use now
    else if (isTouched)
        ShowWhatIsOfUse();
    if (isTouched) DimControls();
}

// Shows or hides the touch controls. The counters of grenades and super powers change between them and the HUD.
void AndroidInput::SetMobileView(bool isOn) {
    mobileView = isOn;
    ShowAll(childs, true); // or the counters would lose the states of their animators on the way
    SetDisplayedPlayer();  // which moves the counters
    ShowAll(childs, isOn);
}

// Hides the two buttons that often would do nothing, as long as that is so.
void AndroidInput::ShowWhatIsOfUse() {
    const Ref<PlatformerCharacter2D> hero = TorvexMultiplayer::GetLocalPlayer();
    const Ref<PlayerWeaponController> weapons = hero ? hero->playerWeaponController : nullptr;
    const bool canSwap = weapons && !weapons->firearmsInBackpack.empty();
    Movable(MovableButton::SwapWeapon)->SetActive(canSwap);
    Movable(MovableButton::Use)->SetActive(useButtonActive);
}

// Enemies stand behind the controls, so these are seen through until a finger is on them.
void AndroidInput::DimControls() const {
    for (const Ref<SceneObject>& control : childs) {
        const Ref<TouchRegion> region = control->GetComponent<TouchRegion>();
        const Ref<CanvasGroup> look = control->GetComponent<CanvasGroup>();
        if (!region || !look) continue;
        const bool hasCounter =
            control == Movable(MovableButton::Grenade) || control == Movable(MovableButton::SuperPower);
        const Opacity& opacity = hasCounter ? kWithCounter : kPlain;
        look->alpha = region->IsHeld() ? opacity.held : opacity.atRest;
    }
}

bool AndroidInput::IsMeasured() const {
    const Ref<UiRect> canvas = GetComponent<UiRect>();
    return canvas && canvas->Bounds().Max() == screenSize;
}

// Called in each frame, because the window of a computer can change while the game runs.
void AndroidInput::FitButtonsToWindow() {
    const Ref<UiRect> canvas = GetComponent<UiRect>();
    const Vec2 size = canvas ? canvas->Bounds().Max() : Vec2();
    const bool hasChanged = size.y >= 1 && size != screenSize;
    if (hasChanged) MoveButtonsToNewScreen(size);
}

// Puts the buttons where the player wants them on a screen of that size, or at their usual places if it is the first.
void AndroidInput::MoveButtonsToNewScreen(Vec2 size) {
    const Vec2 formerScreen = screenSize;
    screenSize = size; // first, because all places are kept inside it
    PlaceButtonsAsInLayout();
    const bool isFirstScreen = formerScreen == Vec2();
    if (isFirstScreen)
        customPositions = defaultPositions;
    else
        AdaptCustomPositions(formerScreen);
    PlaceButtons(customPositions);
}

// Puts the buttons where they are if the player hasn't moved them, and notes where that is on this screen.
void AndroidInput::PlaceButtonsAsInLayout() {
    for (size_t i = 0; i < movableButtons.size(); ++i) {
        const Ref<SceneObject>& button = movableButtons[i];
        if (!button) continue;
        button->SetLocalPosition(usualPlaces_[i]);
        defaultPositions[i] = OnScreen(button->Position());
    }
}

void AndroidInput::PlaceButtons(const ByButton<Vec2>& places) const {
    for (size_t i = 0; i < places.size(); ++i)
        if (movableButtons[i]) movableButtons[i]->SetPosition(OnScreen(places[i]));
}

Vec2 AndroidInput::OnScreen(Vec2 place) const {
    const bool isKnown = screenSize.x > 0 && screenSize.y > 0;
    return isKnown ? Vec2{std::clamp(place.x, 0.f, screenSize.x), std::clamp(place.y, 0.f, screenSize.y)} : place;
}

// Moves the places to the present screen: the layout grows with its height, and each button keeps to its corner.
void AndroidInput::AdaptCustomPositions(Vec2 formerScreen) {
    if (formerScreen.y < 1) return;
    const float growth = screenSize.y / formerScreen.y;
    for (size_t i = 0; i < customPositions.size(); ++i) {
        const Ref<UiRect> button = movableButtons[i] ? movableButtons[i]->GetComponent<UiRect>() : nullptr;
        const Vec2 corner = button ? button->AnchorMin() : Vec2(); // 0 is left and below, 1 right and above
        const Vec2 fromCorner = customPositions[i] - corner * formerScreen;
        customPositions[i] = corner * screenSize + fromCorner * growth;
    }
}

// Moves the counters of the hero who is played on the screen from the HUD to the buttons.
void AndroidInput::AssignTouchScreenUIButtonIcons() {
    const Ref<InGameUI> hud = Hud();
    if (!hud) return;
    hud->AssignAndroidSuperpowerIcons(
        PlacesOfCounters(originalSuperpowerParents, superPowerIconObjects, displayedPlayerIdx));
    hud->AssignAndroidGrenadesIcons(PlacesOfCounters(originalGrenadeParents, grenadeIconObjects, displayedPlayerIdx));
}

// Puts all counters back on the HUD, where `AssignTouchScreenUIButtonIcons` took them from.
void AndroidInput::AssignOriginalButtonIcons() {
    if (const Ref<InGameUI> hud = Hud()) {
        hud->AssignAndroidSuperpowerIcons(originalSuperpowerParents);
        hud->AssignAndroidGrenadesIcons(originalGrenadeParents);
    }
}

// Gives the touch screen to the hero who is played on this device now. Another hero had it before, or nobody.
void AndroidInput::SetDisplayedPlayer() {
    displayedPlayerIdx = HeroOfThisScreen();
    TorvexMultiplayer::GetLocalPlayer()->GetComponent<Platformer2DUserControl>()->AssignTouchRegion();
    AssignOriginalButtonIcons(); // also takes those of another hero off the buttons
    const bool areButtonsShown = mobileView;
    if (areButtonsShown) AssignTouchScreenUIButtonIcons();
}
COMPONENT(AndroidInput)
