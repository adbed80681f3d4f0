#pragma once
#include "engine/objects/component.h"

class BuildVersion;

// Opens the content that isn't needed all the time: the heroes' pictures while the game starts, and one world's
// pictures and scenes at a time. Sprites are kept by name and find their pictures themselves when these come, so
// nothing has to be bound anew.
class AssetBundleLoader : public Component {
public:
    CLASS_ENUM(BundleType, Loading, PlayerAtlases, OtherAtlases, Scenes)

    // A file below the content's AssetBundles.
    struct BundleInfo {
        std::string name;
        bool isLoaded = false;

        void Load();
        void Unload();
        float Progress() const; // 1 when its pictures can be drawn
        std::string_view Pictures() const;
    };

    std::vector<BundleInfo> sceneBundles, playerBundles, atlasBundles;
    int currentlyLoadedWorld = -1;
    float initialLoadingProgress = 0; // 1 when all that is always needed is there

    static inline Ref<AssetBundleLoader> instance;

    void Initialize(const Ref<BuildVersion>& buildVersion);
    Routine LoadInitialAssets(bool async);
    void SetCurrentWorld(int worldIndex); // closes the world that was open before

    static std::vector<BundleInfo> GenerateBundleInfos(BundleType bundleType, bool useLowQuality);
    // The world of a scene, as its name tells: "W02_Room_11_00_01" is of world 1.
    static int WorldOf(std::string_view sceneName);

    void Destroyed() override;

private:
    std::vector<BundleInfo*> AtlasesOf(int worldIndex);
};
