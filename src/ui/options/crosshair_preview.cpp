/*
 * Copies the chosen crosshair's sprite, colour and size from the settings each frame, so changes
 * show without a notification.
 */
#include "core/settings/game_options.h"
#include "engine/ui/image.h"

// Shows the crosshair as it is chosen now.
class CrosshairPreview : public Component {
public:
    // Indexed by crosshairType, from 0; at() throws if one is missing.
    std::vector<Asset<Sprite>> possibleCrosshairs;
    FIELDS(possibleCrosshairs)

    void Update() override {
        const GameOptions& settings = *GameOptions::FindInstance();
        Image& image = *GetComponent<Image>();
        image.sprite = possibleCrosshairs.at(size_t(settings.crosshairType));
        image.color = settings.chosenCrosshairColor;
        // The slider's 10 is stored as 0.5, giving scale 1, shown as 100%.
        const float scale = 2 * settings.sizeOfCrosshair;
        Object().SetLocalScale({scale, scale, scale});
    }
};
COMPONENT(CrosshairPreview)
