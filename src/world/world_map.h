#pragma once
#include "common/array2d.h"
#include "common/direction.h"
#include "common/types/npc_type.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class Button;
class Canvas;
class TimedChallengeComponent;
class ChooseGameobjectByWorld;
class FastTravelButton;
class Image;
class InputPlayer;
class MapRenderCamera;
class PlatformerCharacter2D;
class RichText;
class SecretEntrance;
class SoundTrigger;
class Text;
class UIButtons;
class World;
struct Level;

// The map of the page: a tile for each cell, the passages between rooms, markers, and fast travel. The game is paused
// while it is open. All its layers share one frame, in which a cell is 64 by 64 and cell [0, 0] starts at the origin.
//
//     map/drawing.cpp      builds it from the page's grid
//     map/discovery.cpp    shows what the heroes have found
//     map/showing.cpp      its keys, opening and closing
//     map/fast_travel.cpp  choosing a passage and going there
class WorldMap : public Component {
public:
    using Hero = Ref<PlatformerCharacter2D>;
    template <class T> using Grid = CommonTools::Array2DWrapper<T>;
    static constexpr float tileSizeX = 64, tileSizeY = 64;

    // A room's marker stands in the slot of its lower left cell.
    struct IntrestPoint {
        Ref<SceneObject> markerObject; // none if the cell has no such marker
        bool visited = false;          // it counts as discovered
        void SetActive(bool state) const;
    };
    // A passage. It is drawn once, by the room below it or to its left.
    struct EntranceImage {
        Ref<Image> image;                          // its first child is the arrow to the unexplored side
        std::shared_ptr<Level> fromLevel, toLevel; // the page's exit has no toLevel
        Vec2 fromCoords, toCoords;                 // the cells on both sides
        Direction direction = Direction::Right;    // or Up
        bool isOpened = false, tpButtonsCreated = false;
        int entranceIndex = 0;   // in fromLevel's description
        Ref<SceneObject> marker; // its fast-travel button
        static constexpr bool kFrom = true, kTo = false;
        bool WereCoordsVisited(bool from) const; // the cell at fromCoords, or that at toCoords
    };
    struct PackageIcon {
        NPCType npc = NPCType::None;
        Ref<SceneObject> iconTemplate;
        FIELDS(npc, iconTemplate)
    };
    struct PageColors {
        std::vector<Color> list; // by page
        FIELDS(list)
    };

    // Its looks.
    std::array<Asset<Sprite>, 16> mapTiles, mapTilesFilled, sketchMapTiles, sketchMapTilesFilled; // see TileIndex
    std::array<Asset<Sprite>, 2> entrancesSprites; // through a wall, through a floor
    Asset<Sprite> exitArrow;
    std::vector<PageColors> openEntrancesColorsByWorld, closedEntrancesColorsByWorld;
    std::vector<PackageIcon> packageIcons;
    Ref<SoundTrigger> soundTriggerMapOn, soundTriggerTeleport, soundTriggerTeleportDirection,
        soundTriggerTeleportSelect;

    // Its parts.
    Ref<Canvas> canvas;         // enabled exactly while the map is open
    Ref<SceneObject> inGameMap; // all that is drawn, with this component
    Ref<Image> backgroundImage;
    Ref<SceneObject> packagesGroup, bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup, playerIconParent;
    Ref<Text> chapterText, teleportUsages, teleportTitleText;
    Ref<RichText> fastTravelPadPrompt;
    Ref<SceneObject> lockedGroup, tutorialEndPageMarker;
    std::vector<Ref<ChooseGameobjectByWorld>> sideComicsChoosers;
    Ref<MapRenderCamera> mapRenderCamera;
    FIELDS(mapTiles, mapTilesFilled, sketchMapTiles, sketchMapTilesFilled, entrancesSprites, exitArrow,
           openEntrancesColorsByWorld, closedEntrancesColorsByWorld, packageIcons, soundTriggerMapOn,
           soundTriggerTeleport, soundTriggerTeleportDirection, soundTriggerTeleportSelect, canvas, inGameMap,
           backgroundImage, packagesGroup, bossesGroup, secretGroup, ninjaMarkerGroup, epilogueDoorGroup,
           playerIconParent, chapterText, teleportUsages, teleportTitleText, fastTravelPadPrompt, lockedGroup,
           tutorialEndPageMarker, sideComicsChoosers, mapRenderCamera)
    NEEDS("inGameMap parameters: Show Hide",
          "inGameMap children: Tiles Entrances Enterances_FastTravelMarkers Tutorial Tutorial_FastTravel",
          "templates: MapTile Entrance FastTravel_Btn Icon_Player Icon_Package Icon_Boss Icon_Secret Icon_EpilogueDoor "
          "Icon_Ninja_Target")

    // What is drawn of this page.
    Grid<Ref<SceneObject>> mapTilesImagesGrid, ninjaTargetMarkers, epilogueDoorMarkers;
    Grid<IntrestPoint> packageMarkers, bossMarkers, secretMarkers;
    std::vector<EntranceImage> entrancesImages;
    std::vector<Ref<Image>> playerIcons;
    std::vector<Ref<Button>> fastTravelButtons;

    bool canShowMap = false;           // it may be opened now
    bool fastTravel = false;           // a passage is being chosen
    bool isDevModeMapRevealed = false; // until the program ends
    bool remotePlayerWantsShowMap = false,
         remotePlayerWantsHideMap = false; // the host acts on these in its next update
    bool willGoToNextLevel = false;        // the heroes stand in an opening, and go through in the next frame

    // Where an object of the current room is, in cells and in the map's frame. The result is always inside that room.
    static Vec3 TransformToGridPosition(const SceneObject& objectTransform);
    static Vec3 TransformToCanvasPosition(const SceneObject& objectTransform);
    static int TileIndex(Vec2 cellInRoom, Vec2 roomSize);

    // Building. A room is drawn only once, so Generate needs the new rooms of a new or continued page.
    void Generate(World& pageOwner);
    void GeneratePlayerIcons();
    void PlaceNinjaChallengeMarker(const std::shared_ptr<Level>& level, int levelX, int levelY);
    void MoveSecretEnterenceOnCanvas(const SecretEntrance& secretEntrance, int iX, int iY);

    // Bringing it up to date.
    void LevelStart() { OnShow(); }
    void OnShow();              // tiles, passages and which markers are seen
    void UpdateObjectMarkers(); // the markers' looks, and their count in the statistics
    void RevealMap();           // shows packages, bosses and passages that the heroes haven't found
    void FollowCompass();       // does that for a hero who has one
    void DevModeRevealMap();

    // Opening and closing. Online, the host does both for both devices.
    bool IsShown() const;
    void ShowMap(const Hero& actualPlayerControllingMap);
    void HideMap();
    void Abandon(); // the page is cleared away while the map shows it, as when an online session is lost
    void OnClickHideMap(bool canBeVisible = true);
    void WorldMapScaling();

    // Fast travel.
    static bool MayLead(); // the player of this device
    static bool CanFastTravel();
    static bool CanAffordFastTravel(); // with a charge left
    void OpenFastTravel(const Hero& hero);
    void CancelFastTravel();
    void LetGo(const Hero& hero); // who leaves chooses no passage any more
    std::shared_ptr<Level> RoomBehind(size_t passageIndex, Direction side) const;
    void OnClickDoTeleportButton();
    static void TravelTo(Vec2 arrival, const std::shared_ptr<Level>& target); // with both devices
    static void FinishDoTeleport(Vec2 entranceWorldPosition, const std::shared_ptr<Level>& targetLevel);
    static bool IsSteeredByPad(const Hero& hero); // else by mouse or finger

    void Created() override;
    void Enabled() override { RefreshDisplayedChapterText(); }
    void Update() override; // World calls it while the map is put away

private:
    Asset<Sprite> GetMapTile(int idx, bool filled) const;
    void BeginEmptyMap();
    void CleanIntrestPoints();
    void DrawCell(int x, int y);
    void PlaceTiles(int levelX, int levelY);
    void PlaceEntrances(const std::shared_ptr<Level>& level);
    void PlacePassage(const std::shared_ptr<Level>& level, int entrance);
    void PlaceMarkers(Level& level, int levelX, int levelY);
    void PlaceEpilogueDoorMarker(Level& level, int levelX, int levelY);

    void ShowTile(const Level& room, int x, int y);
    void ShowMarkers(const Level& room, int x, int y);
    void ShowExit(const EntranceImage& exit);
    void ShowPassage(EntranceImage& passage);
    void PointToUnvisitedSide(const EntranceImage& passage);
    void MarkPackageWhereItStands();
    Color PassageColor(const std::vector<PageColors>& colorsByWorld) const;
    void UpdateMarkersOf(Level& room, int x, int y);
    void UpdatePackageMarker(Level& room, IntrestPoint& package);
    void ShowNpcOfPackage(Level& room, IntrestPoint& package);
    void ReplacePackageMarker(IntrestPoint& package, const Ref<SceneObject>& icon);
    void UpdateSecretMarker(const Level& room, IntrestPoint& secret);
    void UpdateTimeOfContract();
    void UpdatePlayerIcons();
    void RemoveIconsOfDead();
    void ConnectTimer(const SceneObject& ninjaMarker);

    Hero ControllingHero() const;
    void FollowMapKeys();
    void FollowTapOrLongPress(const Hero& holder, bool wasKeyHeld);
    void OpenOrCloseByPress(const PlatformerCharacter2D& presser);
    void FollowPeek(const Hero& peeker);
    bool IsCancelPressed() const;
    bool IsPressForSomethingElse(const Hero& presser) const;
    bool CanBeVisible(const PlatformerCharacter2D& hero) const;
    void OpenOrClose();
    void ForgetPressInVain();
    void OpenForBoth(const Hero& opener);
    void CloseForBoth();
    void FollowFriendsWish();
    void OfferFastTravel();
    void OfferFastTravelByPad(const Hero& hero);
    void BeginFastTravelByPointer(const Hero& hero);
    void ShowWhatHeroesFound();
    void LayOutSheet();
    void ShowHints();
    void RefreshDisplayedChapterText();
    static UIButtons& Prompts();

    void RefreshFastTravel(const Hero& hero);
    void RefreshFastTravelCounter();
    void ShowWhyLocked(bool isLocked);
    void ShowHowToBegin(const Hero& hero, bool canBegin);
    void EndChoice(const Hero& hero);
    void ShowFastTravelPrompts(const Hero& hero);
    void ShowFastTravelHint(const Hero& hero);
    void CreateFastTravelButtons(const Hero& hero);
    void CreateFastTravelButton(int passageIndex, const Hero& hero);
    static bool CanBeChosen(const EntranceImage& passage);
    void ClearFastTravelButtons();
    void DeactivateArrows();
    void ActivateArrows();
    void UpdateFastTravel();
    bool IsChoiceOver(const Hero& hero) const;
    void ChooseByPad(const InputPlayer& controller);
    void ChooseByPointer();
    void UpdateFastTravelButtonsPadNavigation(const InputPlayer& controller);
    void SetDefaultFastTravelButtonSelection();
    Ref<FastTravelButton> ChosenArrow() const;
    void DeselectArrows();
    void DoTeleport(const FastTravelButton& selectedfastTravelButton);

    Ref<World> world; // none until a page is drawn
    Ref<SceneObject> tilesGroup, entrancesGroup, entrancesGroupFastTravel;
    std::vector<Hero> iconOwners; // of playerIcons
    Ref<Text> ninjaMarkerTimer;
    Ref<TimedChallengeComponent> connectedChallengeComponent;

    int activePlayerIdx = 0;
    bool showMap = false;   // a player wants it open
    float showMapTimer = 0; // real seconds for which its key has been held
    bool wasShowMapInput = false, wasQuickViewMapInput = false;

    std::vector<Ref<SceneObject>> arrowsList; // hidden while a passage is chosen
    Vec2 previousPadInput;
};
