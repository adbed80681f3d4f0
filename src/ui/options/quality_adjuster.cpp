#include "ui/options/quality_adjuster.h"

#include "core/settings/game_options.h"
#include "core/start/build_version.h"
#include "core/start/common_elements_loader.h"
#include "engine/log.h"
#include "engine/render/frame_pace.h"
#include "engine/time.h"
#include "presentation/sketch_switches.h"
#include "world/world.h"

namespace {
using Element = GameOptions::GraphicQualityElementsNames;

constexpr Element kDisablingOrder[] = {Element::DynamicLights, Element::Distortion, Element::Background,
                                       Element::Foregrounds, Element::EnviroParticles};
constexpr float kSlowBelow = 50, kSmoothFrom = 59; // frames a second
constexpr float kRoomForMore = 0.5f;               // of a frame's time that its work takes at most
constexpr float kSettlesFor = 3, kSlowFor = 2;     // seconds
constexpr float kLongestPatience = 300;            // seconds

std::array<float, 60> lastFrames; // seconds, the newest last
float disableAutoadjustmentTime = kSettlesFor;
float slowTime = 0, easyTime = 0; // seconds, less those in which it was otherwise
float patience = 2;               // seconds of ease until an element returns; longer with each that was too much

bool IsMeasurementFair() {
    const Ref<World> world = World::FindInstance();
    return QualityAdjuster::hasFocus && world && world->isDoneLoading && Time::Scale() != 0 &&
           !CommonElementsLoader::isMainMenu;
}

bool SwitchOneElement(bool on, bool withBackgrounds) {
    GameOptions& options = *GameOptions::FindInstance();
    for (size_t i = 0; i < std::size(kDisablingOrder); ++i) {
        const Element element = kDisablingOrder[on ? std::size(kDisablingOrder) - 1 - i : i];
        int& quality = options.graphicQualities.at(Index(element));
        if ((element == Element::Background && !withBackgrounds) || quality == int(on) ||
            options.autoAdjustmentStatuses.at(Index(element)) != 1)
            continue;
        quality = on;
        Log("Adjusting ", NameOf(element), " to ", on ? "on" : "off");
        return true;
    }
    return false;
}
}

float QualityAdjuster::Speed() {
    const Ref<GameOptions> options = GameOptions::FindInstance();
    const float most =
        options && options->targetFrameRateValue == 1 ? 30 : float(std::min(60, Renderer::RefreshRate()));
    return CurrentFPS * 60 / most;
}

// Measures the frame rate over the last second, or over the last 60 frames if these took less.
void QualityAdjuster::CountFPS() {
    std::rotate(lastFrames.begin(), lastFrames.begin() + 1, lastFrames.end());
    lastFrames.back() = Time::UnscaledDelta();
    float sum = 0, count = 0;
    for (size_t i = lastFrames.size(); i-- > 0 && sum <= 1; ++count) sum += lastFrames[i];
    if (sum > 0) CurrentFPS = count / sum;
    CheckAutoAdjustment(false);
}

void QualityAdjuster::CheckAutoAdjustment(bool withBackgrounds) {
    if (BuildVersion::runsInEditor) return;
    const float frame = Time::UnscaledDelta(), speed = Speed();
    if (!IsMeasurementFair()) disableAutoadjustmentTime = kSettlesFor;
    if (disableAutoadjustmentTime > 0) {
        disableAutoadjustmentTime -= std::min(0.1f, frame);
        slowTime = easyTime = 0;
        return;
    }
    const auto count = [frame](float& time, bool isSo) { time = std::max(0.f, time + (isSo ? frame : -frame)); };
    count(slowTime, speed < kSlowBelow);
    count(easyTime, speed >= kSmoothFrom && Renderer::WorkTime() < kRoomForMore * frame);
    if (slowTime > kSlowFor && SwitchOneElement(false, withBackgrounds)) {
        slowTime = easyTime = 0;
        patience = std::min(2 * patience, kLongestPatience);
    } else if (easyTime > patience && SwitchOneElement(true, withBackgrounds)) {
        easyTime = 0;
    }
}

void QualityAdjuster::RefreshBackground() {
    if (backgroundElement) backgroundElement->Update();
}
