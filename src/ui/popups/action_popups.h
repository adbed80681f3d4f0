#pragma once
#include "engine/objects/component.h"

class Camera;
class Collider;
class Font;
class PlatformerCharacter2D;
class RichText;

// Bubbles in the world that tell which button to use. The button is that of the device in the player's hands, and
// changes with it.

// The bubble of an object that heroes can use. That object decides when the bubble shows.
class ActionPopUp : public Component {
public:
    Ref<SceneObject> actionPopUp; // the bubble
    Ref<RichText> actionText;
    std::string textToShowSet;

    void EnablePopUp(const Ref<PlatformerCharacter2D>& hero, const std::string& text); // only for a local hero
    // An empty `text` hides the bubble. An empty `hero` means the local hero.
    void SetPopupText(Ref<PlatformerCharacter2D> hero, const std::string& text);
    void MoveToTargetPosition(Vec3 position);
    void DisablePopUp();

    void Start() override;
};

// The bubble above a hero, which reminds the player of an action that is useful right now.
class PlayerActionPopup : public Component {
public:
    Ref<RichText> popupText;
    Ref<SceneObject> canvasObject; // the bubble
    Ref<PlatformerCharacter2D> player;
    Asset<Font> fontAsset;
    // Seconds. A melee attack resets the first, and swapping weapons resets the last.
    float timeSinceLastMeleeAttack = 0, timeSinceHadEnemyInRange = 999, showingChangeWeaponTipTimer = 0;
    std::string textToShowSet;
    FIELDS(popupText, canvasObject, player, fontAsset)

    void SetPopupText(const std::string& text); // an empty text hides the bubble

    void LateUpdate() override;

private:
    struct Hint { // what its text is put together from
        std::string_view action, between, key;
        bool operator==(const Hint&) const = default;
    };
    Vec3 PlaceOfBubble() const;
    Vec3 FreePlaceNear(Vec3 usualPlace, const Camera& camera) const;
    Rect AreaAt(Vec3 placeFromHero, const Rect& bubble) const;
    float WayIntoView(const Rect& bubble, const Camera& camera) const;
    float HighestPlace(const Rect& bubble, const Camera& camera) const;
    Vec3 WayAroundFirstBubble(const Rect& bubble, float mayRise, float middle) const;
    Ref<PlayerActionPopup> FindFirstHerosBubble() const;
    bool IsWrittenByOthers() const;
    void ShowWhatIsUseful();
    Hint ChooseHint();
    Hint FindHintToGoOn() const;
    Hint FindReminder() const;
    const std::string& TextOf(const Hint& hint);
    std::string_view MapButton() const;
    void CountTimeInOpening();
    void CountForMeleeHint();
    bool MayNeedMelee() const;
    bool IsEnemyInReach();
    bool IsSwapDue() const;
    bool IsFastTravelDue() const;

    float timeHeld = 0; // seconds in an opening
    std::array<Ref<Collider>, 100> overlapResults;
    Hint shownHint; // the one that `hintText` is of
    std::string hintText, hintLanguage;
};
