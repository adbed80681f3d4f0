#pragma once
#include "engine/objects/component.h"

class CanvasGroup;
class Text;

// The slip that tells who joined or left.
class UIOnlineSessionNotification : public Component {
public:
    Ref<Text> message;
    Ref<CanvasGroup> slip;
    FIELDS(message, slip)

    std::string lastTagSet;                // the key of the text
    float currentNotificationProgress = 0; // from 0 to 1

    // Begins anew when another one is still to be read.
    void EnableAndSetMessage(const std::string& tag, const std::string& playerName);

    void Update() override;

private:
    void Place() const;

    float length_ = 0; // seconds
};
