#pragma once
#include "engine/objects/component.h"

class BuildVersion;

// Loads the content that is not always needed: the heroes' atlases at start-up, and the atlases and scenes of one world
// at a time. Sprites find their atlas by name once it is loaded, so nothing has to be bound again.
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
    int currentlyLoadedWorld = -1;    // -1: none
    float initialLoadingProgress = 0; // 1 when the permanent bundles are loaded

    static inline Ref<AssetBundleLoader> instance;

    void Initialize(const Ref<BuildVersion>& buildVersion);
    Routine LoadInitialAssets(bool async);
    void LoadShared();                    // what all worlds show, guns and grenades among it
    void SetCurrentWorld(int worldIndex); // closes the world that was open before
    bool CanDrawWorld() const;            // in colour: the sketches may come later

    static std::vector<BundleInfo> GenerateBundleInfos(BundleType bundleType, bool useLowQuality);
    // Returns the world index from a scene's name: "W02_Room_11_00_01" gives 1.
    static int WorldOf(std::string_view sceneName);

    void Update() override;
    void Destroyed() override;

private:
    bool IsContentLoose() const { return sceneBundles.empty(); } // in a folder, of which all is open
    bool IsAnyWorldOpen() const { return currentlyLoadedWorld != -1; }
    void ListBundles();
    std::vector<BundleInfo*> AtlasesOf(int worldIndex);
    std::vector<BundleInfo*> ScenesOf(int worldIndex);
    void CloseCurrentWorld();
    void ChooseSizeOfPictures();
};
