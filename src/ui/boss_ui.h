#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Image;
class Text;
struct DamageInfo;

// The window before a boss fight. The game stands while it is open.
// TODO: the card of a mini-boss with its comment and record, the harder challenge, and telling the boss and the other
// device that the fight begins.
class BossUI : public Component {
public:
    Ref<Image> bossImage;
    Ref<Text> bossName;
    std::vector<Ref<Text>> windowTitle;
    float challengeBonusInk = 1; // the factor on the boss's ink
    int challengeHealtBubblesCount = 0;
    float challengeHealthFactorModifier = 1.5f, challengeRageFactorModifier = 1.5f;
    bool queuedReturnToGame = false;
    FIELDS(bossImage, bossName, windowTitle, challengeBonusInk, challengeHealtBubblesCount)

    // `distance` is the camera's during the fight.
    virtual void DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string& name,
                             int distance);
    virtual void ReturnToGame();

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    bool wasPaused = false;
    int cameraDistance = 0; // 0 until a boss has named one
};
