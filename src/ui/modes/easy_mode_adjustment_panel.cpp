/*
 * Lets the player tune four values of the easy mode with sliders. A table ties each slider to a
 * float in GameMaster and converts linearly between the two. Opening the page loads the sliders
 * from these floats; while it is open, each frame writes the positions back and refreshes the
 * percentages. Closing it applies the values, and a host also sends them.
 */
#include "coop/messages/session_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/run_life_cycle.h"
#include "engine/log.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "ui/panels/main_menu.h"
#include "ui/ui_root.h"
#include "ui/widgets/ui_buttons.h"

namespace {
// One value of the easy mode, and how its slider stands for it.
struct EasySetting {
    // A pointer to a member lets the table be constant and still reach the current GameMaster,
    // which must exist whenever a value is used.
    float GameMaster::*field;
    float atZero, perStep; // the value by the slider's position
    bool isSlowdown;       // the player reads the speed that is left
    const char* logged;

    float& Value() const { return (*GameMaster::gm).*field; }
    float SliderPosition() const { return (Value() - atZero) / perStep; }
    void SetByPosition(float position) const { Value() = atZero + perStep * position; }
    // At position 16 the game speed's value is 1 - 0.05 * 16 = 0.2, shown as 80%.
    int Percent() const { return Round(100 * (isSlowdown ? 1 - Value() : Value())); }
};
constexpr EasySetting kEasySettings[] = {
    {&GameMaster::easyGlobalGameSpeedValue, 1, -0.05f, true, "GameSpeed"},
    {&GameMaster::easyDamageReduction, 0, 0.1f, false, "Damage dealt to player"},
    {&GameMaster::easyHealingValue, 1, 0.25f, false, "Healing value"},
    {&GameMaster::easyEnemiesGlobalHealth, 0, 0.1f, false, "Enemies health value"}};
}

// Sliders for how easy the easy mode is.
class EasyModeAdjustmentPanel : public Component {
public:
    // Sliders, texts and kEasySettings are matched by index, so all three must keep the same
    // order.
    std::array<Ref<Slider>, std::size(kEasySettings)> sliders; // game speed, damage taken, healing, enemy health
    std::array<Ref<Text>, std::size(kEasySettings)> valueTexts;
    FIELDS(sliders, valueTexts)

    void Enabled() override {
        for (size_t i = 0; i < sliders.size(); ++i) {
            const EasySetting& setting = kEasySettings[i];
            // Must happen before Update, which would otherwise overwrite the stored value with the
            // slider's old position.
            sliders[i]->SetValue(setting.SliderPosition());
            Log(setting.logged, " = ", setting.Percent(), "% of normal");
        }
        sliders.front()->Select();
        Menu().buttons->DeactivateAllButtons();
        Menu().ShowHowToGoBack(*this, [this] { Menu().Back(Object()); });
    }

    void Update() override {
        for (size_t i = 0; i < sliders.size(); ++i) {
            const EasySetting& setting = kEasySettings[i];
            setting.SetByPosition(sliders[i]->Value());
            valueTexts[i]->text = Join(setting.Percent(), "%");
        }
        UIRoot::ActivateDefaultButtonIfNeeded(sliders.front()->Object());
        if (MainMenu::WasCancelPressed()) Menu().Back(Object());
    }

    // The values count however the page was closed.
    void Disabled() override {
        // The page is also disabled at shutdown, when these objects may already be gone.
        const bool isProgramEnding = !GameMaster::gm || !GameData::FindInstance() || !TorvexMultiplayer::Get();
        if (isProgramEnding) return;
        GameplayTools::SetGlobalValues();
        if (TorvexMultiplayer::IsHost()) EasyModeSettingsMessage::Send();
    }
};
COMPONENT(EasyModeAdjustmentPanel)
