#include "core/settings/game_options.h"

#include "common/current.h"
#include "core/run/session_data.h"
#include "core/settings/screen_settings.h"
#include "core/start/common_elements_loader.h"
#include "engine/input/input.h"
#include "engine/log.h"
#include "engine/render/frame_pace.h"
#include "engine/scenes/scene.h"
#include "engine/ui/canvas.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "presentation/devices/controller_manager.h"
#include "presentation/gore/disable_on_no_blood.h"
#include "ui/ui_root.h"
#include "world/world.h"
#include "world/world_map.h"

namespace {
constexpr float kWide = 16.f / 9; // the screen that the pages are drawn for

Ref<PlatformerCharacter2D> MainHero() {
    return SessionData::FindInstance()->player;
}

bool IsPad(const Ref<Controller>& device) {
    return device && device->type == ControllerType::Joystick;
}

bool IsPadUsed(const Ref<Controller>& device) {
    return IsPad(device) && ControllerManager::IsActivityFromJoystick(*device);
}

bool IsKeyboardOrMouseUsed() {
    const bool isMouseUsed = Input::IsMouseHeld(0) || Input::IsMouseHeld(1);
    return isMouseUsed || Input::WasPressed(Key::Space) || Input::WasPressed(Key::Return);
}

void StyleCrosshair(Crosshair& crosshair, int type, float size, Color color) {
    constexpr int kLastType = int(Crosshair::CrosshairType::Crosshair_03);
    const float scale = 2 * size; // it is drawn for the setting 0.5, which is shown as 100%
    crosshair.Object().SetLocalScale({scale, scale, scale});
    crosshair.crosshairType = Crosshair::CrosshairType(std::clamp(type, 0, kLastType));
    crosshair.crosshairColor = color;
    crosshair.OnValidate2(); // draws it anew
}

bool IsRhythmRun() {
    return IsRhythmGame() && !CommonElementsLoader::isMainMenu;
}

// Returns false in the menu, and in rooms that are drawn in pencil, such as all of the epilogue.
bool IsInColor() {
    if (CommonElementsLoader::isMainMenu) return false;
    const std::shared_ptr<Level> room = CurrentRoom();
    const bool isDrawnInPencil = room && (room->isSketchActive || room->isSecretLevel || room->isStoryLevel);
    const Ref<World> world = World::FindInstance();
    const bool isInEpilogue = world && world->worldIndex >= kEpilogue;
    return !isDrawnInPencil && !isInEpilogue;
}

// Called in each frame. Fits the screens to the window when its size has changed.
void FollowWindowSize(GameOptions& options) {
    const int width = Renderer::Width(), height = Renderer::Height();
    const bool hasChanged = width != options.previousResolutionWidth || height != options.previousResolutionHeight;
    if (!hasChanged) return;
    options.previousResolutionWidth = width;
    options.previousResolutionHeight = height;
    GameOptions::aspectRatioModifier = std::max(1.f, Renderer::Aspect() / kWide);
    GameOptions::UpdateCanvasScalers();
}
}

Ref<GameOptions> GameOptions::FindInstance() {
    if (!instance) instance = FindFirst<GameOptions>(Inactive::Include);
    return instance;
}

void GameOptions::Created() {
    instance = *this;
    if (IsTrailerBuild()) toogleHitNumber = false;
    ScreenSettings::Restore(); // the other settings come with the profile
}

void GameOptions::Start() {
    KeepAcrossScenes(Object());
    chosenCrosshairColor = GetCrosshairColor();
}

void GameOptions::Disabled() {
    if (IsTrailerBuild()) toogleHitNumber = false;
}

void GameOptions::Destroyed() {
    if (instance == this) instance = nullptr;
}

// What in the game follows from the window, the devices and the settings is brought up to date in each frame.
void GameOptions::Update() {
    UpdatePauses();
    FollowWindowSize(*this);
    CheckUsedController();
    UpdateDynamicLightsQualityValue();
    OpenCheatsIfAsked();
}

// Finds out whether the first player plays with a gamepad or with keyboard and mouse, because screens name its buttons.
void GameOptions::CheckUsedController() {
    InputPlayer& player = Input::Player(0);
    const bool isPadHeld = std::ranges::any_of(player.Controllers(), IsPadUsed);
    const bool isPressNew = isPadHeld && !wasPadInput; // or he may be turning to the keyboard
    wasPadInput = isPadHeld;                           // for the next frame

    if (!IsPad(player.LastActive()))
        isUsingPad = false;
    else if (isPressNew)
        isUsingPad = true;
    else if (IsKeyboardOrMouseUsed())
        isUsingPad = false;
}

void GameOptions::UpdateCanvasScaler(Canvas& canvasScaler) {
    canvasScaler.matchHeight = Renderer::Aspect() > kWide ? 1 : 0;
}

// Screens are fitted to the window's height when it is wide, and else to its width.
void GameOptions::UpdateCanvasScalers() {
    if (Ref<UIRoot> screens = UIRoot::Get())
        for (const Ref<Canvas>& canvas : screens->GetComponentsInChildren<Canvas>(kInactiveToo))
            UpdateCanvasScaler(*canvas);
    Ref<World> world = World::FindInstance();
    if (world && world->worldMap && world->worldMap->canvas) UpdateCanvasScaler(*world->worldMap->canvas);
}

// The player's setting for moving lights counts in coloured rooms alone. Everywhere else they are off.
void GameOptions::UpdateDynamicLightsQualityValue() {
    constexpr int kOff = 0;
    const int chosen = FindInstance()->graphicQualities.at(Index(GraphicQualityElementsNames::DynamicLights));
    dynamicLightsQualityValue = IsInColor() ? chosen : kOff;
}

void GameOptions::SetCrosshairType() {
    StyleCrosshairs(crosshairType);
}

// Takes over the whole crosshair from the save file, where its type is counted from 1.
void GameOptions::SetCrosshairType(int type, float size, float colorR, float colorG, float colorB) {
    sizeOfCrosshair = size;
    chosenCrosshairColor = {colorR, colorG, colorB, 1};
    StyleCrosshairs(type - 1);
}

// Gives both heroes' crosshairs the chosen size and colour, and this type, counted from 0.
void GameOptions::StyleCrosshairs(int type) const {
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) { // the second may join later
        if (!hero->crosshair) continue;
        Log("Size of crosshair: ", sizeOfCrosshair);
        StyleCrosshair(*hero->crosshair, type, sizeOfCrosshair, chosenCrosshairColor);
    }
}

int GameOptions::GetCrosshairTypeAsNumber() const {
    return int(MainHero()->crosshair->crosshairType) + 1;
}

Color GameOptions::GetCrosshairColor() const {
    return MainHero()->crosshair->crosshairColor;
}

// Notes whether the player wants to see no blood, and shows or hides all of it at once. Runs of the rhythm mode never
// show any, so this is also called as a run begins or ends.
void GameOptions::SetNoBloodMode(bool wantsNoBlood) {
    noBloodModeUserSetting = wantsNoBlood;
    noBloodMode = wantsNoBlood || IsRhythmRun();
    for (const Ref<DisableOnNoBlood>& bloody : FindAll<DisableOnNoBlood>(Inactive::Include))
        bloody->Object().SetActive(!noBloodMode);
    if (const std::shared_ptr<Level> room = CurrentRoom()) room->CreateBloodStains(); // none without blood
}

// Follows the player's setting: 1 to 4 stand for 30 to 120 frames a second, 5 for twice as many as the screen shows.
void GameOptions::SetTargetFrameRate(int value) {
    constexpr int kTwiceTheScreens = 5;
    targetFrameRateValue = value;
    const int framesPerSecond = value < kTwiceTheScreens ? 30 * value : 2 * Renderer::RefreshRate();
    Renderer::SetFrameLimit(framesPerSecond);
}

COMPONENT(GameOptions)
