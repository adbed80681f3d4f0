#pragma once
#include "engine/objects/component.h"

class Text;

// Thanks the player in front of the title: for completing the game, or before the program ends.
class ThankYouForPlayingPanel : public Component {
public:
    Ref<Text> buttonText, thanksMsgText;
    bool isOnQuit = false;
    // The pages on which a player can share the news. A button without an address is hidden.
    std::string twitterAddress, facebookAddress;
    Ref<SceneObject> twitterButton, facebookButton;
    FIELDS(buttonText, thanksMsgText, isOnQuit, twitterAddress, facebookAddress, twitterButton, facebookButton)

    int completedMode = 0; // of the game; by now a guest has his own back

    void GoBackToMenu();
    void TwitterPostButton();
    void FacebookPostButton();
    OPERATIONS(GoBackToMenu, TwitterPostButton, FacebookPostButton)

    void Enabled() override;
    void Update() override;
    void LateUpdate() override;

private:
    bool isAnswered_ = false;
};
