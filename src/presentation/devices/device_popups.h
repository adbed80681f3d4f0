#pragma once
#include "engine/objects/component.h"

#include <map>

class RichText;

// Base of the popups with which a console tells of its users and pads. The menus behind one take no input.
class DevicePopup : public Component {
public:
    Ref<SceneObject> objectSelectedWhenEnabled;

    static bool IsMenuCovered(); // by any notice that waits for an answer: screens behind it read no keys themselves

    void Enabled() override;
    void Disabled() override;
};

// Another user has signed in: the run is given up, and the profile saved.
class UIPlayerChanged : public DevicePopup {
public:
    Ref<RichText> text;
    FIELDS(text)

    void QuitToMenuAction();

    void Enabled() override;
    void Update() override;
};

// Asks for a pad that was pulled out, until it is back or something else is pressed.
class UIGamepadDisconnected : public DevicePopup {
public:
    std::map<int, std::string> disconnectedUsers; // nicknames by id

    void AddDisconnectedUser(int id, const std::string& nickname) { disconnectedUsers.emplace(id, nickname); }
    void RemoveDisconnectedUser(int id) { disconnectedUsers.erase(id); }
    bool ContainsDisconnectedUser(int id) const { return disconnectedUsers.contains(id); }

    static void Show(); // pauses the game

    void Enabled() override;
    void LateUpdate() override; // after the menus behind it, which must not see the same press

private:
    size_t padsLeft_ = 0; // when it was shown
};

// An invitation was meant for another user than the current one.
class UIInvitedUserDiffers : public DevicePopup {
public:
    static inline bool shouldShow = false; // UIRoot shows it in its next update
    Ref<RichText> changeProfileText, cancelText;
    FIELDS(changeProfileText, cancelText)

    static void SetShouldShow() { shouldShow = true; }
    void Show();

    void Enabled() override;
};

// The popup of a streaming site; only a build for that site fills it.
class UIMixerPopup : public Component {
public:
    Ref<RichText> text, cancelText;
    Ref<SceneObject> objectSelectedWhenEnabled, keyboardHint, padHint;
    FIELDS(text, cancelText, keyboardHint, padHint)
};
