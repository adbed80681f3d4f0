#pragma once
#include "engine/objects/component.h"

class LevelSettings;
class PlatformerCharacter2D;

struct TemplateListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// Base of everything that a hero can walk up to and use: packages, chests, shops, rewards, portals.
// TODO: being used, rolling items and opening a window; only the fields that others read exist.
class InteractableItem : public Component {
public:
    std::vector<TemplateListWrapper> storedItemsByType; // the catalogue of all items, set on the package's template
    Ref<PlatformerCharacter2D> player;                  // the hero who is using it
    Ref<LevelSettings> levelSettings;                   // of its room
    int packageValue = 0;                               // the ink that it gives in place of an item
    FIELDS(storedItemsByType, packageValue)

    Ref<SceneObject> canvasPopUp;    // the bubble that says how to use it
    Ref<SceneObject> sketchBlockade; // lies over a trapped package until its enemies are dead
    bool showGUI = false;            // a hero stands there
    bool overwrittenValues = false;  // its fields come from a stored run
    std::string popUpText;
    std::vector<Ref<PlatformerCharacter2D>> playersInRange;

    // TODO: all that packages do. So far there is what a secret entrance needs.
    virtual std::string GetPopupText() { return {}; }
    virtual void OpenPackage() {}
    virtual void SetProperGraphics() {}  // shows the look that suits its room
    virtual void NoteItemsForRecord() {} // a shop writes its wares into a field before the run is stored
    void RefreshLocalizedText();
    bool CanOpenInteractableItem(); // a hero asks for it just now, and nothing else is open
    bool CheckPlayerInput();        // whoever asks becomes `player`

    void Enabled() override;
    void Start() override;
    void Disabled() override { playersInRange.clear(); }
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;
};
