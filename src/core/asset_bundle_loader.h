#pragma once
#include "engine/objects/component.h"

class BuildVersion;
class Image;
class SpriteRenderer;

// Opens the content that isn't needed all the time: the heroes' pictures while the game starts, and one world's
// pictures and scenes at a time.
class AssetBundleLoader : public Component {
public:
    CLASS_ENUM(BundleType, Loading, PlayerAtlases, OtherAtlases, Scenes)

    static inline Ref<AssetBundleLoader> instance;
    int currentlyLoadedWorld = -1;
    float initialLoadingProgress = 0; // 1 when all that is always needed is there

    void Initialize(const Ref<BuildVersion>& buildVersion);
    Routine LoadInitialAssets(bool async);
    void SetCurrentWorld(int worldIndex);
};
