#include "ui/options/quality_adjuster.h"

#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/render/frame_pace.h"
#include "engine/time.h"
#include "presentation/sketch_switches.h"
#include "world/world.h"

#include <optional>
#include <ranges>

namespace {
using Element = GameOptions::GraphicQualityElementsNames;

constexpr Element kDisablingOrder[] = {Element::DynamicLights, Element::Distortion, Element::Background,
                                       Element::Foregrounds, Element::EnviroParticles};
constexpr bool kOn = true, kOff = false;
constexpr float kSlowBelow = 50, kSmoothFrom = 59; // frames a second
constexpr float kRoomForMore = 0.5f;               // of a frame's time that its work takes at most
constexpr float kSettlesFor = 3, kSlowFor = 2;     // seconds
constexpr float kMostEasyTimeNeeded = 300;         // seconds

std::array<float, 60> lastFrames; // seconds, the newest last
float disableAutoadjustmentTime = kSettlesFor;
float slowTime = 0, easyTime = 0; // seconds, less those in which it was otherwise
float easyTimeNeeded = 2;         // seconds until an element returns; twice as long after each that was too much

// In menus, pauses and while something loads, the frame rate says nothing about the device.
bool IsMeasurementFair() {
    const Ref<World> world = World::FindInstance();
    const bool isPlaying = world && world->isDoneLoading && Time::Scale() != 0 && !CommonElementsLoader::isMainMenu;
    return isPlaying && QualityAdjuster::hasFocus;
}

// Returns whether an element could be switched on, or off: it isn't so yet, and the player has left it on "Auto".
bool CanSwitch(Element element, bool on) {
    const GameOptions& options = *GameOptions::FindInstance();
    const bool isAuto = options.autoAdjustmentStatuses.at(Index(element)) == 1;
    const bool isSoAlready = options.graphicQualities.at(Index(element)) == int(on);
    return isAuto && !isSoAlready;
}

// Returns which element to switch off next; none when all are off that may be.
std::optional<Element> NextToSwitchOff(bool withBackgrounds) {
    for (const Element element : kDisablingOrder) {
        if (element == Element::Background && !withBackgrounds) continue;
        if (CanSwitch(element, kOff)) return element;
    }
    return std::nullopt;
}

// Returns which element to switch on next. They come back in the opposite order.
std::optional<Element> NextToSwitchOn(bool withBackgrounds) {
    for (const Element element : std::views::reverse(kDisablingOrder)) {
        if (element == Element::Background && !withBackgrounds) continue;
        if (CanSwitch(element, kOn)) return element;
    }
    return std::nullopt;
}

void SwitchElement(Element element, bool on) {
    GameOptions::FindInstance()->graphicQualities.at(Index(element)) = on ? 1 : 0;
    Log("Adjusting ", NameOf(element), " to ", on ? "on" : "off");
}

// Counts the seconds in which something is so, and takes back those in which it isn't.
void CountIf(bool isSo, float& seconds) {
    const float frame = Time::UnscaledDelta();
    seconds = std::max(0.f, seconds + (isSo ? frame : -frame));
}

// Begins to measure again from nothing.
void ForgetSpeed() {
    slowTime = 0;
    easyTime = 0;
}

// Called in each frame while the game settles, after something in which its speed said nothing.
void Settle() {
    constexpr float kMostOfOneFrame = 0.1f; // a long frame of loading is no time in which the game settles
    disableAutoadjustmentTime -= std::min(kMostOfOneFrame, Time::UnscaledDelta());
    ForgetSpeed();
}

// Counts how long the game has been slow, and how long it has been so easy for the device that it could show more.
void CountSlowAndEasyTime() {
    const bool isSlow = QualityAdjuster::Speed() < kSlowBelow;
    const bool isSmooth = QualityAdjuster::Speed() >= kSmoothFrom;
    const bool isEasy = isSmooth && Renderer::WorkTime() < kRoomForMore * Time::UnscaledDelta();
    CountIf(isSlow, slowTime);
    CountIf(isEasy, easyTime);
}

void NoteTimeOfFrame() {
    std::rotate(lastFrames.begin(), lastFrames.begin() + 1, lastFrames.end());
    lastFrames.back() = Time::UnscaledDelta();
}

// Returns the frame rate over the last second, or over the last 60 frames if these took less.
float FrameRate() {
    float seconds = 0;
    int frames = 0;
    for (const float frame : std::views::reverse(lastFrames)) {
        if (seconds > 1) break;
        seconds += frame;
        ++frames;
    }
    return seconds > 0 ? float(frames) / seconds : QualityAdjuster::CurrentFPS;
}

// Switches off what is too much for the device. From now on the game has to be easy for twice as long before anything
// comes back, or this would come and go all the time.
void SwitchOffForLong(Element element) {
    SwitchElement(element, kOff);
    ForgetSpeed();
    easyTimeNeeded = std::min(2 * easyTimeNeeded, kMostEasyTimeNeeded);
}

void BringBack(Element element) {
    SwitchElement(element, kOn);
    easyTime = 0;
}

// Switches one element off when the game has been slow for a while, or one on when it has been easy for longer.
void AdjustOneElement(bool withBackgrounds) {
    std::optional<Element> tooMuch, affordable;
    if (slowTime > kSlowFor) tooMuch = NextToSwitchOff(withBackgrounds);
    if (easyTime > easyTimeNeeded) affordable = NextToSwitchOn(withBackgrounds);
    if (tooMuch)
        SwitchOffForLong(*tooMuch);
    else if (affordable)
        BringBack(*affordable);
}
}

// Returns the frame rate as it would be where 60 frames can be shown.
float QualityAdjuster::Speed() {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    const bool isLimitedTo30 = options && options->targetFrameRateValue == 1;
    const float most = isLimitedTo30 ? 30 : float(std::min(60, Renderer::RefreshRate()));
    return CurrentFPS * 60 / most;
}

// Called in each frame: measures how fast the game runs, and adjusts the graphics to that.
void QualityAdjuster::CountFPS() {
    NoteTimeOfFrame();
    CurrentFPS = FrameRate();
    CheckAutoAdjustment(/*withBackgrounds=*/false);
}

// Called in each frame, and once more as a room is entered: adjusts the graphics to how fast the game has been. Only
// the second call may change the backgrounds.
void QualityAdjuster::CheckAutoAdjustment(bool withBackgrounds) {
    if (BuildVersion::runsInEditor) return;
    if (!IsMeasurementFair()) disableAutoadjustmentTime = kSettlesFor;
    const bool isSettling = disableAutoadjustmentTime > 0;
    if (isSettling) return Settle();

    CountSlowAndEasyTime();
    AdjustOneElement(withBackgrounds);
}

// Shows or hides the backdrop as its element is switched now.
void QualityAdjuster::RefreshBackground() {
    if (backgroundElement) backgroundElement->Update();
}
