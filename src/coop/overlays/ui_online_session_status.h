#pragma once
#include "engine/objects/component.h"

class RichText;
class Text;
class TouchRegion;

// Covers the screen while the game waits for the other player, and says what for. It is the way out of a wait that
// never ends: whoever holds Use, or the middle of a touch screen, gives up. A host then plays on alone, a client
// leaves.
class UIOnlineSessionStatus : public Component {
public:
    Ref<Text> mainMessage;
    Ref<RichText> disconnectMessage;
    Ref<TouchRegion> middleScreenTouchRegion;
    FIELDS(mainMessage, disconnectMessage, middleScreenTouchRegion)

    static constexpr const char* kClientIsLoading = "OnlineSessionStatus.ClientIsLoading";
    std::string lastTagSet;    // the key of the text
    float timeHoldingUse2 = 0; // seconds

    void EnableAndSetMessage(const std::string& tag);

    void Enabled() override { timeHoldingUse2 = 0; }
    void Update() override;

private:
    void LetPlayerGiveUp();
    void NoticeThatClientHasLoaded();
    void RefreshTexts();
    void SayWhatIsAwaited();
    void SayHowToGiveUp();
    bool IsHolding() const;
};
