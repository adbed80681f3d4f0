#pragma once
#include "engine/input/input.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class PlatformerCharacter2D;

// What a prompt says, which fixed picture it has and which action presses it.
struct Prompt {
    std::string_view text; // a key below "MainMenu.SideButton."
    int image, action;

    static const Prompt Confirm, Continue, Select, Back, ResetDefaults;
    constexpr Prompt Saying(std::string_view other) const { return {other, image, action}; }
};
inline constexpr Prompt Prompt::Confirm{"Confirm", 0, 4},
    Prompt::Continue = Confirm.Saying("Continue"), Prompt::Select = Confirm.Saying("Select"),
    Prompt::Back{"Back", 1, 5}, Prompt::ResetDefaults{"ResetDefaults", 3, 13};

// The prompts along the lower edge: what can be done now, and with which button. A screen offers its prompts when it
// opens, as MainMenu::ShowHowToGoBack does for the usual one.
class UIButtons : public Component {
public:
    static constexpr int kNoAction = 1000; // the prompt shows a fixed picture

    std::vector<Ref<SceneObject>> LeftButtons, RightButtons; // the first of each list is Back, and Confirm
    // Fixed pictures by image index: 0 confirms, 1 goes back.
    std::vector<Asset<Sprite>> possibleImages, keyboardPossibleImages, ps4PossibleImages;
    bool isPsPad = false;
    bool mobileView = false; // laid out for fingers
    FIELDS(LeftButtons, RightButtons, possibleImages, keyboardPossibleImages, ps4PossibleImages, isPsPad)

    // Returns the hero whose buttons are shown: the one whose window it is, if two play on one device.
    static Ref<PlatformerCharacter2D> WhoSteers();
    static InputKind DeviceInUse(); // the kind of his device
    static bool IsHiddenForDevelopers();

    // Sets a prompt and removes its previous click listeners.
    void SetSideButton(const Ref<SceneObject>& button, std::string_view text, int imageIndex, int actionId = kNoAction,
                       int displayedValue = 0);
    void SetSideButton(const Ref<SceneObject>& button, const Prompt& prompt) {
        SetSideButton(button, prompt.text, prompt.image, prompt.action);
    }
    // Sets a prompt of a screen, and what a click on it does.
    void Offer(const Ref<SceneObject>& button, const Prompt& prompt, Component& screen,
               std::function<void()> whenClicked);
    void RefreshButtonImage(const Ref<SceneObject>& button, int imageIndex, int actionId,
                            const Ref<PlatformerCharacter2D>& platformerCharacter2D);
    void DisableButtonComponent(const Ref<SceneObject>& button); // keeps the prompt visible but not clickable
    void ActiveButton(const Ref<SceneObject>& button);
    void DeactivateButton(const Ref<SceneObject>& button);
    void DeactivateAllButtons();
    void DeactivateLeftButtons();
    void DeactivateRightButtons();
    void ActivateAdditionalTextWithCharges(const Ref<SceneObject>& button, int displayedValue);
    void DeactivateAdditionalText(const Ref<SceneObject>& button);
    bool CheckScreenPositionCollisionWithButton(Vec3 position, const Ref<SceneObject>& button) const;

    void Update() override;

private:
    const std::vector<Asset<Sprite>>& FixedPictures(InputKind device) const;
    void LayOut(bool forFingers);
};
