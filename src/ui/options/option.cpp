#include "ui/options/option.h"

#include "common/texts.h"
#include "core/game_master.h"
#include "core/settings/game_options.h"
#include "core/settings/screen_settings.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "hero/crosshair.h"
#include "presentation/camera/gui_camera.h"
#include "presentation/sound/music_manager.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/options/options_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"

namespace {
GameOptions& Settings() {
    return *GameOptions::FindInstance();
}
OptionsPanel& Options() {
    return *UIRoot::Get()->OptionsPanel();
}

// Returns the text of a slider that counts in tenths.
std::string Tenths(int value) {
    return Join(value * 10, '%');
}

// Makes a row that switches a setting on and off.
template <auto kField> constexpr Option SwitchOf(std::string_view name) {
    return {.name = name,
            .kind = Option::Switch,
            .least = 0,
            .most = 1,
            .get = [] { return int(Settings().*kField); },
            .set = [](int value) { Settings().*kField = value != 0; }};
}

// Returns the word for a level. All rows of levels share those of the aim assist: "High" is the same everywhere.
std::string LevelText(std::string_view level) {
    return LocalizedText(Join("OptionsPanel.AimAssistMode.", level));
}

// Makes a row for a setting that is one of several levels. `last` is the last of them.
template <auto kField, class Level> constexpr Option LevelOf(std::string_view name, Level last) {
    return {.name = name,
            .kind = Option::Choice,
            .least = 0,
            .most = int(last),
            .get = [] { return int(Settings().*kField); },
            .set = [](int value) { Settings().*kField = Level(value); },
            .text = [](int value) { return LevelText(NameOf(Level(value))); }};
}

// The crosshair's colours stand out from the ground and each other in every world. A new hero has the first.
constexpr std::string_view kCrosshairColors[] = {"ffffff", "ffc62e", "f2322b", "5ff2e6", "8fd14f", "f02b74"};

Color CrosshairColor(int index) {
    constexpr int kHexadecimal = 16;
    const unsigned rgb = unsigned(std::stoul(std::string(kCrosshairColors[index]), nullptr, kHexadecimal));
    const unsigned red = rgb >> 16, green = rgb >> 8 & 255, blue = rgb & 255;
    return {float(red) / 255, float(green) / 255, float(blue) / 255, 1};
}

float Difference(const Color& a, const Color& b) {
    return std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b);
}

// Returns the nearest colour of the list, because the save file rounds.
int ChosenCrosshairColor() {
    int nearest = 0;
    float leastDifference = INFINITY;
    for (int i = 0; i < int(std::size(kCrosshairColors)); ++i) {
        const float difference = Difference(CrosshairColor(i), Settings().chosenCrosshairColor);
        if (difference >= leastDifference) continue;
        leastDifference = difference;
        nearest = i;
    }
    return nearest;
}

// Sets the volume, and lets the player hear it.
void SetSoundVolume(int value) {
    Settings().userSoundModifier = float(value) / 10;
    GameMaster::SetSoundVolume(Settings().userSoundModifier);
    if (!Options().testSoundTrigger) return;
    const Ref<GuiCamera> camera = GameMaster::gm->guiCamera;
    const Ref<SceneObject> source = camera ? Ref<SceneObject>(camera->Object()) : nullptr;
    Options().testSoundTrigger->Play(source);
}

// Returns which of the offered languages is chosen; the first one when the game speaks another.
int ShownLanguage() {
    const std::vector<std::string>& languages = Options().supportedLanguages;
    const auto chosen = std::ranges::find(languages, Texts::Language());
    return chosen == languages.end() ? 0 : int(chosen - languages.begin());
}

// Returns which of the screen's sizes is chosen, or the number after the last one for any other size.
int ShownResolution() {
    const std::vector<ScreenSize> sizes = ScreenSettings::GetSystemResolution();
    const auto chosen = std::ranges::find(sizes, ScreenSettings::ChosenSize());
    return int(chosen - sizes.begin());
}

// The screen changes when the options are closed.
void ChooseResolution(int index) {
    const ScreenSize size = ScreenSettings::GetSystemResolution().at(size_t(index));
    Settings().resolutionWidth = size.width;
    Settings().resolutionHeight = size.height;
    ScreenSettings::resolutionWasChanged = true;
}

ENUM(GraphicQualityAdjustment, Auto, On, Off)
ENUM(QualityLevel, Low, Medium, High, Auto, Custom)
using Element = GameOptions::GraphicQualityElementsNames;
const std::vector<int> kQualityPresets[] = {{0, 0, 0, 0, 0}, {0, 1, 1, 1, 0}, {1, 1, 1, 1, 1}}; // by level

bool IsLeftToGame(Element element) {
    return Settings().autoAdjustmentStatuses.at(Index(element)) == 1;
}

// Returns whether an element is on, off or left to the game.
template <Element kElement> int ShownAdjustment() {
    using enum GraphicQualityAdjustment;
    if (IsLeftToGame(kElement)) return int(Auto);
    const bool isOn = Settings().graphicQualities.at(Index(kElement)) == 1;
    return int(isOn ? On : Off);
}

// On "Auto" an element stays as it is until the game runs too slowly or very smoothly.
template <Element kElement> void ChooseAdjustment(int value) {
    using enum GraphicQualityAdjustment;
    const bool isAuto = value == int(Auto);
    Settings().autoAdjustmentStatuses.at(Index(kElement)) = isAuto ? 1 : 0;
    if (!isAuto) Settings().graphicQualities.at(Index(kElement)) = value == int(On) ? 1 : 0;
}

// Makes a row for an element of the picture that a slow device can do without.
template <Element kElement> constexpr Option ElementOf(std::string_view name) {
    using enum GraphicQualityAdjustment;
    return {.name = name,
            .kind = Option::Choice,
            .least = int(Auto),
            .most = int(Off),
            .get = ShownAdjustment<kElement>,
            .set = ChooseAdjustment<kElement>,
            .text = [](int value) {
                return LocalizedText("OptionsPanel.GraphicQualityAdjustment." +
                                     NameOf(GraphicQualityAdjustment(value)));
            }};
}

// Returns the level to which the five elements come together. "Custom" stands for all that is no level: the player has
// left only some elements to the game, or has chosen others than any level has.
int ShownQuality() {
    using enum Element;
    constexpr Element kAllButDistortion[] = {Background, DynamicLights, Foregrounds, EnviroParticles};
    if (std::ranges::all_of(kAllButDistortion, IsLeftToGame)) return int(QualityLevel::Auto);
    const bool isAnyLeftToGame = std::ranges::count(Settings().autoAdjustmentStatuses, 1) > 0;
    if (isAnyLeftToGame) return int(QualityLevel::Custom);
    const auto preset = std::ranges::find(kQualityPresets, Settings().graphicQualities);
    const bool isPreset = preset != std::end(kQualityPresets);
    return isPreset ? int(preset - kQualityPresets) : int(QualityLevel::Custom);
}

// Sets all elements at once, to one of the levels or to "Auto". "Custom" is only ever shown, and can't be chosen.
void ChooseQuality(int level) {
    const bool isAuto = level == int(QualityLevel::Auto);
    std::ranges::fill(Settings().autoAdjustmentStatuses, isAuto ? 1 : 0);
    if (!isAuto) Settings().graphicQualities = kQualityPresets[level];
}

using Sharing = GameData::StatsSharingFlag;

const Option kOptions[] = {
    SwitchOf<&GameOptions::toogleHitNumber>("DamageNumber"),
    {"NoBlood", Option::Switch, 0, 1, [] { return int(GameOptions::noBloodModeUserSetting); },
     [](int value) { GameOptions::SetNoBloodMode(value != 0); }},
    {"CameraShake", Option::Slider, 0, 10, [] { return Round(Settings().cameraShakeModifier * 10); },
     [](int value) { Settings().cameraShakeModifier = float(value) / 10; }, Tenths},
    {"Language", Option::Choice, 0, 0, ShownLanguage,
     [](int value) { Options().SetLanguage(Options().supportedLanguages.at(size_t(value))); },
     [](int) { return LocalizedText("OptionsPanel.Language.CurrentLanguageName"); },
     [] { return int(Options().supportedLanguages.size()); }},
    {"ShareInformation", Option::Choice, int(Sharing::SharingAnonymous), int(Sharing::NotSharing),
     [] { return int(GameData::FindInstance()->statsSharingFlag); },
     [](int value) { GameData::FindInstance()->statsSharingFlag = Sharing(value); },
     [](int value) { return LocalizedText("OptionsPanel.ShareInformation." + std::string(NameOf(Sharing(value)))); }},

    {"SoundVolume", Option::Slider, 0, 10, [] { return Round(Settings().userSoundModifier * 10); }, SetSoundVolume,
     Tenths},
    {"MusicVolume", Option::Slider, 0, 10, [] { return Round(GameMaster::gm->musicManager->userMusicVolume * 10); },
     [](int value) { GameMaster::gm->musicManager->userMusicVolume = float(value) / 10; }, Tenths},
    {"KeepMusicWhileMinimized", Option::Switch, 0, 1, [] { return int(GameOptions::keepMusicWhileMinimized); },
     [](int value) { GameOptions::keepMusicWhileMinimized = value != 0; }},

    {"Resolution", Option::Choice, 0, 0, ShownResolution, ChooseResolution,
     [](int) { return Join(ScreenSettings::ChosenSize().width, 'x', ScreenSettings::ChosenSize().height); },
     [] { return int(ScreenSettings::GetSystemResolution().size()); }},
    {"Fullscreen", Option::Switch, 0, 1, [] { return int(Settings().fullScreenState); },
     [](int value) {
         Settings().fullScreenState = value != 0;
         ScreenSettings::AcceptResolution();
     }},
    {"VSync", Option::Switch, 0, 1, [] { return int(ScreenSettings::wantsVsync); },
     [](int value) { ScreenSettings::wantsVsync = value != 0; }},
    {"FrameRate", Option::Slider, 1, 5, [] { return Settings().targetFrameRateValue; },
     [](int value) { Settings().SetTargetFrameRate(value); },
     [](int value) { return value < 5 ? Join(30 * value) : "∞"; }},
    SwitchOf<&GameOptions::showRuntimeCounter>("RuntimeCounter"),
    {"UIScaling", Option::Slider, 0, 10, [] { return Settings().uiScalingModifier; },
     [](int value) { Settings().uiScalingModifier = value; }, [](int value) { return Tenths(value + 10); }},

    {"GraphicQuality", Option::Choice, int(QualityLevel::Low), int(QualityLevel::Auto), ShownQuality, ChooseQuality,
     [](int level) {
         return LocalizedText(level == int(QualityLevel::Auto)
                                  ? "OptionsPanel.GraphicQualityAdjustment.Auto"
                                  : "OptionsPanel.QualityLevel." + NameOf(QualityLevel(level)));
     }},
    ElementOf<Element::Background>("Background"),
    ElementOf<Element::DynamicLights>("DynamicLights"),
    ElementOf<Element::Foregrounds>("Foregrounds"),
    ElementOf<Element::EnviroParticles>("EnviroParticles"),
    ElementOf<Element::Distortion>("Distortion"),

    LevelOf<&GameOptions::aimAssistMode>("PadAssistConsole", GameOptions::AimAssistMode::Full),
    LevelOf<&GameOptions::vibrationsLevel>("Vibrations", GameOptions::VibrationsLevel::Disabled),
    SwitchOf<&GameOptions::autoFireEnabled>("AutoFireConsole"),
    SwitchOf<&GameOptions::wallAssistEnabled>("WallAssist"),
    SwitchOf<&GameOptions::autoJumpDownEnabled>("AutoJumpDown"),
    SwitchOf<&GameOptions::leftStickJumpEnabled>("GamepadLeftStickJumpConsole"),
    SwitchOf<&GameOptions::leftStickMapEnabled>("LeftStickMap"),

    {"CrosshairType", Option::Choice, 0, int(Crosshair::CrosshairType::Crosshair_03),
     [] { return Settings().crosshairType; },
     [](int value) {
         Settings().crosshairType = value;
         Settings().SetCrosshairType();
     },
     [](int value) { return Join('0', value + 1); }},
    {"CrosshairSize", Option::Slider, 5, 20, [] { return Round(Settings().sizeOfCrosshair * 20); },
     [](int value) {
         Settings().sizeOfCrosshair = float(value) / 20;
         Settings().SetCrosshairType();
     },
     Tenths},
    {"CrosshairColor", Option::Choice, 0, int(std::size(kCrosshairColors)) - 1, ChosenCrosshairColor,
     [](int value) {
         Settings().chosenCrosshairColor = CrosshairColor(value);
         Settings().SetCrosshairType();
     },
     [](int value) { return Join("<color=#", kCrosshairColors[value], ">■■■</color>"); }},

    LevelOf<&GameOptions::streamBonusFrequencyValue>("StreamFrequency", GameOptions::StreamBonusFrequencyValue::Low),
    {"StreamVotingDuration", Option::Slider, 5, 30, [] { return Settings().communityVotingDuration; },
     [](int value) { Settings().communityVotingDuration = value; },
     [](int value) {
         std::string text = LocalizedText("PlayerParameter.TemporaryInvulnerability.Value");
         CommonTools::ReplaceAll(text, "#V1", std::to_string(value));
         return text;
     }},
};
}

const Option* Option::Find(std::string_view name) {
    auto found = std::ranges::find(kOptions, name, &Option::name);
    return found == std::end(kOptions) ? nullptr : found;
}

// Returns the highest value.
int Option::Most() const {
    return count ? count() - 1 : most;
}

// Returns the value after that many steps.
int Option::After(int steps) const {
    const int value = get() + steps;
    const int last = Most();
    if (kind == Slider) return std::clamp(value, least, last);
    if (value > last) return least; // the others go around
    if (value < least) return last;
    return value;
}

void Option::Change(int value) const {
    if (value != get()) set(value);
}
