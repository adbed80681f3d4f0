#include "core/start/asset_bundle_loader.h"

#include "common/current.h"
#include "common/object_pool.h"
#include "core/start/build_version.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/log.h"
#include "engine/render/renderer.h"
#include "engine/scenes/scene.h"

namespace {
constexpr int kLowScreen = 900; // pixels; up to this height nobody sees the full size of the world's pictures

// Returns the size in which the pictures of menus are read, in quarters of the full one. They are drawn for a window
// 1080 pixels high. A lower one can't show them as sharp, and smaller ones save memory.
int ChooseQuartersOfSize(int windowHeight) {
    if (windowHeight > 810) return 4;
    if (windowHeight > 400) return 3;
    return 2;
}

// The size of a window can change at any time.
void FitPicturesToWindow() {
    Atlases::SetSize(ChooseQuartersOfSize(Renderer::Height()));
}

bool IsScreenLow() {
    return Renderer::Height() <= kLowScreen;
}

std::string Folder() {
    return folders::Content() + "/AssetBundles/";
}

// Opens the bundles that the loading screen shows, and begins to read the logo's pictures.
void OpenBundlesOfLogo() {
    using Loader = AssetBundleLoader;
    FitPicturesToWindow(); // says in which size they are read
    for (const Loader::BundleInfo& bundle : Loader::GenerateBundleInfos(Loader::BundleType::Loading, IsScreenLow()))
        Bundles::Open(Folder() + bundle.name);
    Atlases::Load("loadingatlases.splash");
}

constexpr size_t kShared = 0; // the place in `atlasBundles` of what all worlds share

// Returns the place of a world's pictures in `atlasBundles`. After what all worlds share, each has two there: its
// pictures, and then its sketches.
size_t PicturesOf(int worldIndex) {
    return kShared + 1 + 2 * size_t(worldIndex);
}

// The epilogue has no sketches of its own.
size_t SketchesOf(int worldIndex) {
    return PicturesOf(worldIndex) + 1;
}
}

void AssetBundleLoader::BundleInfo::Load() {
    isLoaded = Bundles::Open(Folder() + name);
    if (isLoaded) Atlases::Load(Pictures());
}

void AssetBundleLoader::BundleInfo::Unload() {
    Atlases::Unload(Pictures());
    Bundles::Close(Folder() + name);
    isLoaded = false;
}

// Half-size pictures go by the same names as the full ones.
std::string_view AssetBundleLoader::BundleInfo::Pictures() const {
    std::string_view atlases = name;
    if (atlases.ends_with("low")) atlases.remove_suffix(3);
    return atlases;
}

float AssetBundleLoader::BundleInfo::Progress() const {
    return isLoaded ? Atlases::Progress(Pictures()) : 1;
}

std::vector<AssetBundleLoader::BundleInfo> AssetBundleLoader::GenerateBundleInfos(BundleType bundleType,
                                                                                  bool useLowQuality) {
    // A "+" stands where a low screen takes a file with smaller pictures. It doesn't for the title, guns and items,
    // which menus show large. Of the heroes both are open, and the full ones first, so that these are read when there
    // is room for them.
    static const std::map<BundleType, std::vector<std::string>> kNames{
        {BundleType::Loading, {"loadingatlases"}},
        {BundleType::PlayerAtlases, {"playeratlas", "playeratlaslow"}},
        {BundleType::OtherAtlases,
         {"spriteatlasbundle", "w01atlases+", "w01sketchatlases+", "w02atlases+", "w02sketchatlases+", "w03atlases+",
          "w03sketchatlases+", "w04atlases+"}},
        {BundleType::Scenes,
         {"w01rooms", "w01additional", "w02rooms", "w02additional", "w03rooms", "w03additional", "w04rooms",
          "w04additional"}}};
    std::vector<BundleInfo> bundles;
    for (std::string name : kNames.at(bundleType)) {
        if (name.back() == '+') name.replace(name.size() - 1, 1, useLowQuality ? "low" : "");
        bundles.push_back({name});
    }
    return bundles;
}

// Called when the program starts. The content is in bundles, or lies loose in a folder while the game is made.
void AssetBundleLoader::Initialize(const Ref<BuildVersion>& buildVersion) {
    instance = *this;
    KeepAcrossScenes(Object());
    const bool isContentLoose = buildVersion && buildVersion->editorDisableAssetBundles;
    if (isContentLoose) {
        Bundles::OpenFolder(Folder());
        initialLoadingProgress = 1; // nothing is left to load
        return;
    }
    OpenBundlesOfLogo();
    ListBundles();
    Log("Streaming assets path: ", folders::Content());
}

// They are opened later, when they are needed.
void AssetBundleLoader::ListBundles() {
    playerBundles = GenerateBundleInfos(BundleType::PlayerAtlases, IsScreenLow());
    atlasBundles = GenerateBundleInfos(BundleType::OtherAtlases, IsScreenLow());
    sceneBundles = GenerateBundleInfos(BundleType::Scenes, IsScreenLow());
}

// Reads what the title and the heroes need. With `async` that takes many frames, in which the loading screen goes on.
// Without it all files are open when this returns, and their pictures are still being read.
Routine AssetBundleLoader::LoadInitialAssets(bool async) {
    const float step = 1 / float(playerBundles.size() + 2); // the first is the logo, and the last the title
    initialLoadingProgress = step;                          // the logo's bundles are open
    for (BundleInfo& bundle : playerBundles) {
        bundle.Load();
        if (async) co_await Until([&bundle] { return bundle.Progress() == 1; });
        initialLoadingProgress += step;
    }
    Atlases::Load("loadingatlases"); // the title's own, while its objects are made
    // The title shows none of what all worlds share, so its 30 MB of pictures come with the first world.
    Bundles::Open(Folder() + atlasBundles.at(kShared).name);
    initialLoadingProgress = 1;
}

void AssetBundleLoader::Update() {
    FitPicturesToWindow();
}

std::vector<AssetBundleLoader::BundleInfo*> AssetBundleLoader::AtlasesOf(int worldIndex) {
    std::vector<BundleInfo*> bundles{&atlasBundles.at(PicturesOf(worldIndex))};
    if (worldIndex == kEpilogue) // it is drawn with the sketches of all three comic books
        for (int book : {kJungle, kFactory, kHive}) bundles.push_back(&atlasBundles.at(SketchesOf(book)));
    else
        bundles.push_back(&atlasBundles.at(SketchesOf(worldIndex)));
    return bundles;
}

// Each world has a bundle with its rooms, and one with the scenes that these share.
std::vector<AssetBundleLoader::BundleInfo*> AssetBundleLoader::ScenesOf(int worldIndex) {
    const size_t rooms = 2 * size_t(worldIndex);
    return {&sceneBundles.at(rooms), &sceneBundles.at(rooms + 1)};
}

void AssetBundleLoader::LoadShared() {
    if (!atlasBundles.empty() && !atlasBundles[kShared].isLoaded) atlasBundles[kShared].Load();
}

// Replaces the pictures and rooms of the former book by those of this one. The rooms are there at once. The pictures
// are read in the background, and CanDrawWorld says when they are there.
void AssetBundleLoader::SetCurrentWorld(int worldIndex) {
    if (IsContentLoose() || worldIndex == currentlyLoadedWorld) return;
    if (IsAnyWorldOpen()) CloseCurrentWorld();
    currentlyLoadedWorld = worldIndex;
    ChooseSizeOfPictures(); // while no book is open, because each size has files of its own
    LoadShared();
    Atlases::Load("core");
    for (BundleInfo* bundle : AtlasesOf(worldIndex)) bundle->Load();
    for (BundleInfo* bundle : ScenesOf(worldIndex)) bundle->Load();
}

void AssetBundleLoader::CloseCurrentWorld() {
    if (Ref<ObjectPool> pool = ObjectPool::Get()) pool->CleanUp(); // its things may show this world's pictures
    for (BundleInfo* bundle : ScenesOf(currentlyLoadedWorld)) bundle->Unload();
    for (BundleInfo* bundle : AtlasesOf(currentlyLoadedWorld)) bundle->Unload();
}

// The window may be larger by now than at the start: full screen comes later. Call it while no world is open.
void AssetBundleLoader::ChooseSizeOfPictures() {
    const auto chosen = GenerateBundleInfos(BundleType::OtherAtlases, IsScreenLow());
    for (size_t i = kShared + 1; i < atlasBundles.size(); ++i) atlasBundles[i] = chosen[i];
}

// Returns whether the pictures are read that every room of the book needs.
bool AssetBundleLoader::CanDrawWorld() const {
    if (!IsAnyWorldOpen()) return true; // then there is nothing to wait for
    return Atlases::Progress("core") == 1 && atlasBundles.at(kShared).Progress() == 1 &&
           atlasBundles.at(PicturesOf(currentlyLoadedWorld)).Progress() == 1;
}

// Returns the book that a scene's name has in it, such as "W02"; the first one when it has none.
int AssetBundleLoader::WorldOf(std::string_view sceneName) {
    for (int world = kEpilogue; world > 0; --world)
        if (sceneName.find(Join("W0", world + 1)) != std::string_view::npos) return world;
    return 0;
}

void AssetBundleLoader::Destroyed() {
    if (instance == this) instance = nullptr;
}
COMPONENT(AssetBundleLoader)

// Lets a screen of the menu show figures of all worlds while it is open. Only the atlases that it draws are read.
class PicturesOfAllWorlds : public Component {
public:
    void Enabled() override {
        const auto& bundles = AssetBundleLoader::instance->atlasBundles;
        for (size_t i = PicturesOf(kJungle); i < bundles.size(); i += 2) { // between them stand the sketches
            if (bundles[i].isLoaded) continue; // for the current book, which closes them itself
            const bool isOpened = Bundles::Open(Folder() + bundles[i].name);
            if (isOpened) borrowed_.push_back(bundles[i]); // to be closed with the screen
        }
    }
    void Disabled() override {
        for (AssetBundleLoader::BundleInfo& bundle : borrowed_) bundle.Unload();
        borrowed_.clear();
    }

private:
    std::vector<AssetBundleLoader::BundleInfo> borrowed_;
};
COMPONENT(PicturesOfAllWorlds)
