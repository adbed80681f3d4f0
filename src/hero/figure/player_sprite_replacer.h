#pragma once
#include "core/start/asset_bundle_loader.h"
#include "engine/render/sprite.h"

// Swaps a hero's sprites for high-resolution ones of the same name while a menu shows the hero close up. Those are
// loaded only while they are in use.
class PlayerSpriteReplacer : public Component {
public:
    bool x = false; // the resolution that a developer toggled last
    float previousTimeScale = 1;
    bool needUpdateHighResolutionNextFrame = false;

    static constexpr bool kFinePictures = true, kUsualPictures = false; // for ReplaceSprites

    static void LoadAhead() { fine_.Load(); } // for who will soon be shown
    // `reapplyHighResolutionNextFrame` repeats the swap in the next frame, to catch sprites that the menu changes
    // meanwhile.
    void ReplaceSprites(bool highResolution, bool reapplyHighResolutionNextFrame = false);
    static Asset<Sprite> Usual(const Asset<Sprite>& sprite); // returns the normal-resolution version

    void Update() override;
    void Destroyed() override;

private:
    void TakeFinePictures();
    void ReturnFinePictures();
    void ShowPictures(bool areFine);
    void ToggleByKey();

    bool isFine_ = false;
    static inline int users_ = 0;
    static inline AssetBundleLoader::BundleInfo fine_{"playercloseatlas"};
};
