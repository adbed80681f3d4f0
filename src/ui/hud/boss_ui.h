#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class FigureImage;
class Image;
class Text;
struct DamageInfo;

// The card that introduces a mini-boss. The game stands while it is open, and closing it begins the fight.
class BossUI : public Component {
public:
    Ref<Image> bossImage;
    Ref<FigureImage> bossFigure; // shows the boss's entry in "Portraits" when the boss brings no picture
    Ref<Text> bossName, playerWinStat, playerLoseStat;
    Ref<Text> comicCommentText; // its parent is the speech bubble
    std::vector<Ref<Text>> windowTitle;

    // The terms of the harder fight, which a developer may choose against a boss who was beaten before.
    float challengeHealthModifier = 2.5f, challengeBonusInk = 1.5f; // factors on the boss's health and ink
    float challengeHealthFactorModifier = 1.5f, challengeRageFactorModifier = 1.5f;
    int challengeHealtBubblesCount = 5;
    FIELDS(bossImage, bossFigure, bossName, playerWinStat, playerLoseStat, comicCommentText, windowTitle,
           challengeHealthModifier, challengeBonusInk, challengeHealthFactorModifier, challengeRageFactorModifier,
           challengeHealtBubblesCount)
    OPERATIONS(OnClickReturnToGameButton)
    NEEDS("parameters: Show")

    bool queuedReturnToGame = false; // the host closed its card before this one had opened

    // `name` chooses the boss's comment, and `distance` is the camera's during the fight.
    virtual void DisplayBoss(const DamageInfo& boss, Asset<Sprite> interfaceImage, const std::string& name,
                             int distance);
    virtual void ReturnToGame();
    void OnClickReturnToGameButton(); // a client asks the host, who closes the card for both
    static constexpr bool kThenFight = true;
    void ChallengeBoss(bool returnToGame); // chooses the harder fight

    void Enabled() override;
    void Update() override;
    void Disabled() override;

protected:
    void OpenCard();
    void Introduce(const DamageInfo& boss, Asset<Sprite> picture) const;
    static bool MayBeChallenged(const DamageInfo& boss);
    void OfferHarderFight();
    void ShowPicture(Asset<Sprite> picture, const Ref<SceneObject>& figure) const;
    void ShowComment(std::string_view name) const;
    bool IsHarderFightChosen() const; // in this frame

    bool canChallengeBoss = false; // the harder fight may be chosen
    int cameraDistance = 0;        // in the fight; 0 until a boss has named one

private:
    void MoveCameraForFight();
};
