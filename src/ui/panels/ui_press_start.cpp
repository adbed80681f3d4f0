#include "common/button_glyphs.h"
#include "common/common_tools.h"
#include "common/texts.h"
#include "core/game_master.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "engine/render/kept_picture.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/panels/main_panel.h"
#include "ui/ui_root.h"
#include "ui/widgets/localized_text_label.h"
#include "ui/widgets/ui_buttons.h"

// Waits for somebody to press a button, and takes that device for the first player.
class UIPressStart : public Component {
public:
    Ref<SceneObject> pressStartObject, loadingProfileObject;
    FIELDS(pressStartObject, loadingProfileObject)

    void OnFinishLoadingProfile(bool success);

    void Enabled() override;
    void Update() override;

private:
    void ShowHowToStart();
    void StartWith(const Ref<InputPlayer>& player);

    Ref<Image> backgroundImage;
    bool hasPlayerPressed = false; // only the profile is still missing
};
COMPONENT(UIPressStart)

namespace {
// Whoever has the mouse may also click, and a finger belongs to the first player.
Ref<InputPlayer> FindJoiningPlayer() {
    if (const Ref<InputPlayer> player = CommonTools::GetJoiningPlayer()) return player;
    if (!Input::WasPointerPressed()) return {};
    const bool isSecondsMouse = Input::Player(1).HasMouse() && !Input::Player(0).HasMouse();
    return Input::Player(isSecondsMouse ? 1 : 0);
}
}

// Only this screen can be seen until somebody presses a button.
void UIPressStart::Enabled() {
    backgroundImage = GetComponent<Image>();
    if (backgroundImage) backgroundImage->SetEnabled(true);
    pressStartObject->SetActive(true);
    loadingProfileObject->SetActive(false);
    UIRoot::Get()->MainPanel()->Object().SetActive(false);
    GameplayTools::InGameUI(false);
    Menu().buttons->DeactivateAllButtons();
}

// Everybody sees the button of the device that was used last.
void UIPressStart::ShowHowToStart() {
    const InputKind device = Input::LastKind();
    std::string text = LocalizedText(device == InputKind::Touch ? "MainMenu.PressStart.Touch" : "MainMenu.PressStart");
    const ControllerType glyphs = device == InputKind::Pad ? ControllerType::Joystick : ControllerType::Keyboard;
    CommonTools::ReplaceAll(text, "#UI Accept#", ButtonGlyph("Submit", Input::Player(0), glyphs));
    pressStartObject->GetComponentInChildren<RichText>()->text = text;
}

// Waits for a press. The profile is loaded at the program's start, and so it is usually there one frame after that.
void UIPressStart::Update() {
    if (hasPlayerPressed) {
        const bool isProfileThere = bool(GameData::FindInstance());
        OnFinishLoadingProfile(isProfileThere);
        return;
    }
    ShowHowToStart();
    GameplayTools::InGameUI(false);
    if (const Ref<InputPlayer> player = FindJoiningPlayer()) StartWith(player);
}

// This player leads through the menus, and steers the first hero. His profile may still have to be loaded.
void UIPressStart::StartWith(const Ref<InputPlayer>& player) {
    hasPlayerPressed = true;
    GameMaster::gm->controllerPlayer = player;
    SessionData::FindInstance()->player->controller = player;
    pressStartObject->SetActive(false);
    loadingProfileObject->SetActive(true);
    Renderer::SkipFirstPicture(); // usually the profile is there in the next frame, and nobody need read that
}

// Leads to the title, or asks for another press while there is no profile.
void UIPressStart::OnFinishLoadingProfile(bool success) {
    hasPlayerPressed = false;
    loadingProfileObject->SetActive(false);
    if (!success) return pressStartObject->SetActive(true);
    if (backgroundImage) backgroundImage->SetEnabled(false);
    Menu().GoToMainMenu(/*disableCoop=*/true);
    UIRoot::Get()->MainPanel()->HighlightFirstButton();
    Object().SetActive(false);
}
