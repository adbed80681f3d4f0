#pragma once
#include "engine/objects/component.h"

class Collider;
class Font;
class PlatformerCharacter2D;
class RichText;

// Bubbles in the world that tell which button to use. The button is that of the device in the player's hands, and
// changes with it.

// For things that heroes can use. The thing says when its bubble shows.
class ActionPopUp : public Component {
public:
    Ref<SceneObject> actionPopUp; // the bubble
    Ref<RichText> actionText;
    std::string textToShowSet;

    void EnablePopUp(const Ref<PlatformerCharacter2D>& hero, const std::string& text); // only for one who plays here
    // Without a text there is no bubble, without a hero it speaks to the one who plays here.
    void SetPopupText(Ref<PlatformerCharacter2D> hero, const std::string& text);
    void MoveToTargetPosition(Vec3 position);
    void DisablePopUp();

    void Start() override;
};

// Above a hero: what its player may not think of right now.
class PlayerActionPopup : public Component {
public:
    Ref<RichText> popupText;
    Ref<SceneObject> canvasObject; // the bubble
    Ref<PlatformerCharacter2D> player;
    Asset<Font> fontAsset;
    // Seconds. Whoever strikes, or takes another gun, sets the first or the last to 0.
    float timeSinceLastMeleeAttack = 0, timeSinceHadEnemyInRange = 999, showingChangeWeaponTipTimer = 0;
    std::string textToShowSet;
    FIELDS(popupText, canvasObject, player, fontAsset)

    void SetPopupText(const std::string& text); // none without a text

    void Update() override;

private:
    std::string ChooseHint();
    std::string MapHint(std::string_view key, std::string_view between) const;
    std::string MeleeHint();
    std::string SwapHint();
    bool IsFastTravelDue() const;
    void LookForEnemies();

    std::array<Ref<Collider>, 100> overlapResults;
};
