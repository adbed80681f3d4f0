#pragma once
#include "engine/objects/component.h"

class PlatformerCharacter2D;
class Text;

// The hero beside a page of the handbook, with the button that switches to the other hero in local co-op.
class HeroPicture : public Component {
public:
    Ref<Text> playerNumberText;
    Ref<SceneObject> playerChangeArrowRight;
    bool showsMeleeWeapon = false;
    FIELDS(playerNumberText, playerChangeArrowRight, showsMeleeWeapon)

    void Show(const Ref<PlatformerCharacter2D>& hero); // call again whenever that hero has changed
    void ShowAsSilhouette(bool isSilhouette) const;

    void LateUpdate() override;
    void Disabled() override;

private:
    Ref<PlatformerCharacter2D> toShow_; // until the end of the frame, so that many changes make one puppet
    std::vector<Ref<SceneObject>> puppets_;
};

// Selects `last` again when the selection is lost, or else the page's first button. Updates `last`.
void KeepSelectionOn(SceneObject& page, Ref<SceneObject>& last);
