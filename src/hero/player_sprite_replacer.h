#pragma once
#include "core/asset_bundle_loader.h"
#include "engine/render/sprite.h"

// On a hero. Menus show heroes from near, where the pictures for rooms are too coarse: while a menu wants it, each part
// has a finer picture of the same name. Those are only in memory meanwhile.
class PlayerSpriteReplacer : public Component {
public:
    bool x = false; // which ones a developer asked for last
    float previousTimeScale = 1;
    bool needUpdateHighResolutionNextFrame = false;

    // The second: once more in the next frame, when what a menu changes about the hero is on it.
    void ReplaceSprites(bool highResolution, bool reapplyHighResolutionNextFrame);
    static Asset<Sprite> Usual(const Asset<Sprite>& sprite); // the one for rooms

    void Update() override;
    void Destroyed() override;

private:
    void Use(bool fine);

    bool isFine_ = false;
    static inline int users_ = 0;
    static inline AssetBundleLoader::BundleInfo fine_{"playercloseatlas"};
};
