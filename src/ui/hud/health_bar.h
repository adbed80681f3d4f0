#pragma once
#include "engine/objects/component.h"

class Animator;
class CanvasGroup;
class Image;
class Text;
class World;

// The health bar of a hero, a boss or an enemy. With `isHiding` it appears when its value changes and fades again, but
// stays while health is low.
class HealthBar : public Component {
public:
    int playerIndex = 0;                                 // the hero whose name it shows in an online session
    Ref<Image> healthBar;                                // the fill
    Ref<Animator> healthBarAnimator, healthIconAnimator; // "Warning" while little is left; "Hurt" at each loss
    bool wasHealthUpdatedOnce = false;
    Ref<Text> healthTxt;
    Ref<CanvasGroup> canvasGroup;
    float healthBarMinimumAlpha = 0; // what is left of it when it has faded
    float healthBarFadeTime = 1, healthBarVisibilityTime = 2, fadeInTime = 0.3f, fadeInDelayTime = 0.1f; // seconds
    float alwaysVisibleHealthThreshold = 0.3f; // a part of the whole
    bool showWhenMapIsVisible = false;         // shows the health as numbers, and stays while the map is open
    bool isHiding = true;
    Ref<Text> extraParams; // a boss's second line
    Ref<SceneObject> playerNameImage;
    Ref<Text> playerNameText;
    float healthBarTimer = kLongAgo; // seconds since it last changed
    Ref<World> world;
    bool isInUse = false; // by a boss
    Ref<SceneObject> healthRegen;
    Color redColor{1, 0.2f, 0.2f, 1}; // of the `healthRegen` mark
    FIELDS(playerIndex, healthBar, healthBarAnimator, healthIconAnimator, healthTxt, canvasGroup, healthBarMinimumAlpha,
           healthBarFadeTime, healthBarVisibilityTime, alwaysVisibleHealthThreshold, fadeInTime, fadeInDelayTime,
           showWhenMapIsVisible, isHiding, extraParams, playerNameImage, playerNameText, healthRegen, redColor)

    void UpdateHealth(int health, int healthMax);
    void HideHealthBar(); // until its value changes
    void HealthRegen(bool enabled);

    void Start() override { Enabled(); }
    void Enabled() override;
    void Disabled() override { HealthRegen(false); }
    void Update() override;

private:
    static constexpr float kLongAgo = 15;

    void StayWhileItMatters();
    void ComeUp();
    float TimeToComeUp() const { return fadeInDelayTime + fadeInTime; }
    float Opacity() const;
    bool IsOfHero() const { return showWhenMapIsVisible; } // no other bar stays on the open map
    bool IsOnOpenMap() const;
    bool IsLow() const;
    void ShowName() const;
    void ColorRegenMark() const;
};

// Places the health bar of an enemy that crawls on walls and ceilings.
class HealthBarPositionByDirection : public Component {
public:
    std::vector<Ref<SceneObject>> healthBarCustomPositions; // on the floor, on the two walls, on the ceiling
    FIELDS(healthBarCustomPositions)

    Vec3 SetHealthBarPositionAfterFrame(float zAngle, int scaleSign) const;
};
