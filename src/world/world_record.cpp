// The page as a part of a stored run: texts that each end in '|'. The first is the World, the second the visited cells,
// and every further one a room. What is read may come from a damaged file or from another player, so all of it is
// checked before any of it is used.
#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/texts.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "devtools/developer_tools.h"
#include "enemies/doors/w02_door.h"
#include "engine/objects/component_records.h"
#include "hazards/consumable.h"
#include "hero/platformer_character_2d.h"
#include "npcs/interactable_item.h"
#include "presentation/gore/blood_debris.h"
#include "progression/challenge_component.h"
#include "ui/ui_root.h"
#include "world/generator/room_names.h"
#include "world/level_entrance.h"
#include "world/rooms/enemy_count.h"
#include "world/world.h"
#include "world/world_generator.h"
#include "world/world_map.h"

namespace {
using Room = World::Room;
using Enemy = Ref<DamageableObjectEnemy>;
using CommonTools::Split;

constexpr int kLargestPage = 32;      // cells along an edge; the epilogue has 14, the tutorial 15
constexpr size_t kMostInRoom = 500;   // things of one kind
constexpr size_t kMostEnemies = 2000; // on a page; real ones have about 100
constexpr Vec2 kOffPage{-1, -1};      // where rooms outside the grid lie

// The class that a stored package is read into: the first whose name is part of the stored one.
constexpr std::string_view kPackageKinds[] = {"PackageDevil",        "PackageGunlordShop", "PackageArmorerShop",
                                              "PackageEpilogueShop", "InkmasterChest",     "PackageShop",
                                              "PackageChest",        "DoctorChest"};
constexpr std::string_view kPackagesByWholeName[] = {"PackageNinja", "PackageGunlord"};
constexpr std::string_view kNeverRestored[] = {"PackageChallengeStream", "SketchBlueprint", "PackageNinjaChallenge",
                                               "PackageGeneralPageChallenge"};

// What a stored page is must hold, or it can't be played.
void Expect(bool holds, std::string_view what) {
    if (!holds) throw GameError(Join("a stored page has ", what));
}

Ref<Component> ComponentNamed(const SceneObject& object, std::string_view className) {
    const ClassInfo* wanted = ClassInfo::Find(className);
    for (const Ref<Component>& component : object.GetComponents<Component>())
        if (wanted && component->Class().IsA(*wanted)) return component;
    return {};
}

bool IsProp(const DamageableObjectEnemy& thing) {
    const DamageSource kind = thing.damageInfo.source;
    return kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold ||
           DamageInfo::IsPassiveObject(kind);
}

// Returns all in the room that can be destroyed, also hidden props, and enemies that wait behind doors.
std::vector<Enemy> EnemiesAndProps(const Level& room) {
    std::vector<Enemy> found = room.enemiesOnLevel;
    for (const Enemy& enemy : FindAllIn<DamageableObjectEnemy>(*room.loadedScene)) AddOnce(found, enemy);
    for (const Enemy& thing : FindAllIn<DamageableObjectEnemy>(*room.loadedScene, Inactive::Include))
        if (IsProp(*thing)) AddOnce(found, thing);
    const bool areDoorsInUse = World::FindInstance()->worldIndex == kHive;
    if (!areDoorsInUse) return found;
    for (const Ref<W02Door>& door : room.doorsOnLevel)
        if (door && door->enemyInside) AddOnce(found, door->enemyInside->GetComponent<DamageableObjectEnemy>());
    return found;
}

// Returns false for enemies that come back with what they belong to.
bool IsWorthStoring(const Enemy& enemy) {
    if (!enemy || enemy->isDead || enemy->isPlatfromEnemy) return false;
    const DamageSource kind = enemy->damageInfo.source;
    return kind != DamageSource::PassiveBarrier && kind != DamageSource::W03SmallShieldDrone &&
           enemy->Name().find("Bat") == std::string::npos;
}

// Text of an enemy: kind*fields*(place)*(angles)
std::string TextOf(const DamageableObjectEnemy& enemy) {
    const Vec3 place = enemy.GetComponent<PrefabInfo>() ? enemy.Position() : enemy.initialPosition;
    const Vec3 angles{0, 0, enemy.Object().WorldRotation().Degrees()};
    return std::to_string(int(enemy.damageInfo.source)) + '*' + ToJson(enemy) + '*' +
           CommonTools::ToStringCultureInvariant(place) + '*' + CommonTools::ToStringCultureInvariant(angles);
}

// Throws when TextOf can't have written this.
void CheckEnemy(std::string_view text) {
    const std::vector<std::string> parts = Split(text, '*');
    Expect(parts.size() == 4 && !NameOf(DamageSource(std::stoi(parts[0]))).empty(), "an unknown enemy");
    DamageableObjectEnemy scratch;
    FromJson(scratch, std::string_view(parts[1]));
    CommonTools::StringToVector3(parts[2]);
    CommonTools::StringToVector3(parts[3]);
}

const LevelDescription& FindInCatalogue(const std::string& name) {
    const std::vector<LevelDescription>& catalogue = World::FindInstance()->levelDescriptions;
    const auto known = std::ranges::find(catalogue, name, &LevelDescription::name);
    Expect(known != catalogue.end(), Join("the unknown room ", name));
    return *known;
}

// Returns whether a stored room still has the size and the openings that it had.
bool IsDrawnAsBefore(const Level& room) {
    const LevelDescription& stored = room.description;
    const LevelDescription& known = FindInCatalogue(stored.name);
    if (stored.size != known.size) return false;
    // Before the story has begun, the first room is stored without its opening in the floor.
    if (room.isBeforeStoryInitialLevelClosedDown)
        return stored.entrancesDirections.size() == stored.entrancesPositions.size();
    return stored.entrancesDirections == known.entrancesDirections &&
           stored.entrancesPositions == known.entrancesPositions;
}

// Returns a room as it is stored. Outside the grid of its page it may have been drawn anew since: then it begins anew.
Room ReadRoom(const std::string& text) {
    const Room stored = Level::CreateLevelFromJson(text);
    const bool isOutsideGrid = stored->isSecretLevel || stored->isStoryLevel;
    if (!isOutsideGrid || IsDrawnAsBefore(*stored)) return stored;
    const Room redrawn = std::make_shared<Level>(FindInCatalogue(stored->description.name), kOffPage, kOffPage);
    redrawn->isSecretLevel = stored->isSecretLevel;
    redrawn->isStoryLevel = stored->isStoryLevel;
    return redrawn;
}

// A page can be played as long as its rooms have the size and the openings that they had.
void CheckAgainstCatalogue(const Level& room) {
    const size_t openings = room.description.entrancesPositions.size();
    Expect(IsDrawnAsBefore(room) && room.gridSize == room.description.RoundedSize(),
           Join("another room under the name ", room.description.name));
    Expect(room.areEntrancesDisabled.size() >= openings && room.entrancesCastOntoGridPositions.size() >= openings,
           "a room with too few openings");
}

// Lists that a damaged file has made endless would use up all memory.
void CheckContents(const Level& room) {
    for (const size_t count :
         {room.enemiesStringsList.size(), room.w02DoorsStringsList.size(), room.consumablesOnLevel.size(),
          room.sketchTrapSpawnPointsPositions.size(), room.toForceGameplaySettingType.size()})
        Expect(count <= kMostInRoom, "an endless list");
    std::ranges::for_each(room.enemiesStringsList, CheckEnemy);
    for (int setting : room.toForceGameplaySettingType)
        Expect(!NameOf(ChangeLevelSettingMessage::LevelSettingType(setting)).empty(), "an unknown setting");
}

bool HasCells(const Level& room, int worldIndex) {
    return !room.isStoryLevel && !room.isSecretLevel && !(room.isMainBossLevel && worldIndex >= kEpilogue);
}

using Cells = CommonTools::Array2DWrapper<bool>;

struct StoredPage {
    std::string world; // the World's own fields
    Cells visited;
    std::vector<Room> rooms;
};

void CheckPlaceInRun(const World& stored) {
    for (int book : {stored.worldIndex, stored.startingWorldIndex, stored.initialWorldIndex})
        Expect(book >= 0 && book <= kEpilogue, "an unknown book");
    Expect(stored.worldSubIndex >= 0 && stored.worldSubIndex <= kMainBossPage, "an unknown number");
    for (int cells : {stored.worldWidth, stored.worldHeight})
        Expect(cells > 0 && cells <= kLargestPage, "a wrong size");
}

Cells ReadVisitedCells(std::string_view text, const World& stored) {
    Cells visited;
    FromJson(visited, text);
    const bool hasSizeOfPage = visited.sizeX == stored.worldWidth && visited.sizeY == stored.worldHeight &&
                               ssize(visited.array2DAsList) == visited.sizeX * visited.sizeY;
    Expect(hasSizeOfPage, "the visited cells of another page");
    return visited;
}

// Marks the cells that the room covers. They must lie on the page, and no other room may lie there.
void TakeCells(Cells& taken, const Level& room) {
    const Vec2 from = room.gridPosition, to = from + room.gridSize;
    Expect(from.x >= 0 && from.y >= 0 && to.x <= float(taken.sizeX) && to.y <= float(taken.sizeY),
           "a room beyond its edge");
    for (int x = Round(from.x); x < Round(to.x); ++x)
        for (int y = Round(from.y); y < Round(to.y); ++y) {
            Expect(!taken.At(x, y), "two rooms in one place");
            taken.At(x, y) = true;
        }
}

// Each room is checked as soon as it is read, so that nothing piles up from a damaged text.
std::vector<Room> ReadRooms(std::span<const std::string> texts, const World& stored) {
    std::vector<Room> rooms;
    Cells taken(stored.worldWidth, stored.worldHeight);
    size_t enemies = 0;
    int firstRooms = 0;
    for (const std::string& text : texts) {
        const Room room = ReadRoom(text);
        CheckAgainstCatalogue(*room);
        CheckContents(*room);
        enemies += room->enemiesStringsList.size();
        Expect(enemies <= kMostEnemies, "endless enemies");
        rooms.push_back(room);
        if (!HasCells(*room, stored.worldIndex)) continue;
        TakeCells(taken, *room);
        if (room->isLeftTopLevel) ++firstRooms;
    }
    Expect(firstRooms == 1, "no room to begin in");
    return rooms;
}

// Throws when the page can't be played.
StoredPage ReadPage(std::string_view text) {
    const std::vector<std::string> parts = Split(text, '|');
    const bool isWhole = parts.size() > 3 && parts.back().empty(); // behind the last '|'
    Expect(isWhole, "lost its end");
    World stored;
    FromJson(stored, std::string_view(parts[0]));
    CheckPlaceInRun(stored);

    StoredPage page;
    page.world = parts[0];
    page.visited = ReadVisitedCells(parts[1], stored);
    page.rooms = ReadRooms(std::span(parts).subspan(2, parts.size() - 3), stored);
    return page;
}

// The map places its markers anew.
void ForgetMapMarkers(Level& room) {
    room.haveEntrancesBeenPlacedOnMap = room.packagePlacedOnMap = room.swapedToNpcOnMap = false;
    room.bossPlacedOnMap = room.secretPlacedOnMap = false;
    room.epilogueDoorMarkerPlacedOnMap = room.ninjaTargetPlacedOnMap = false;
}

// The target of a contract is still in its room, if a hero still has the contract.
void FindContractOf(const Room& roomOfTarget) {
    roomOfTarget->hasNinjaTarget = false;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const auto contract = hero->GetComponent<ContractKillChallengeComponent>();
        if (!contract) continue;
        contract->chosenTargetLevel = roomOfTarget;
        roomOfTarget->hasNinjaTarget = true;
    }
}

// What isn't stored of a room follows from its name, and from what is left in it.
void PrepareForPlay(const Room& room) {
    const std::string& name = room->description.name;
    room->doorsOnLevel.clear(); // they enter themselves again
    room->isGoldLevel = std::ranges::count(kGoldRoomByBook, name) > 0;
    if (room->isSecretLevel) room->secretLevelIndex = SecretNumberIn(name);
    room->hadPackage = room->packagePlacedOnMap && !room->hasPackage;
    room->removePackages = !room->hasPackage && !room->HasBoss() && !room->isSecretLevel && !room->isStoryLevel;
    ForgetMapMarkers(*room);
    if (room->hasNinjaTarget) FindContractOf(room);
}

// The rooms outside the grid have a place of their own in the World.
void PutOnPage(const Room& room, World& world) {
    if (HasCells(*room, world.worldIndex)) {
        world.worldGenerator->AddLevelToWorld(room);
        if (room->isLeftTopLevel) world.currentLevel = world.initialLvl = room;
    } else if (room->isStoryLevel) {
        world.storyLevel = room;
    } else if (room->isSecretLevel) {
        world.secretLevel = room;
    } else {
        world.mrScrivoLevel = room;
    }
}

// Returns nothing for items that have no class of their own to be read into.
std::string_view KindOfPackage(std::string_view className) {
    for (const std::string_view kind : kPackageKinds)
        if (NameHas(className, kind)) return kind;
    return std::ranges::count(kPackagesByWholeName, className) ? className : "";
}

// Gives a package what its record holds, if it is still of the same kind.
void Restore(InteractableItem& item, std::string_view className, std::string_view fields) {
    const auto has = [&](std::string_view name) { return bool(ComponentNamed(item.Object(), name)); };
    const std::string_view kind = KindOfPackage(className);
    const bool isOrdinaryItem = kind.empty();
    if (isOrdinaryItem) {
        if (std::ranges::none_of(kNeverRestored, has)) FromJson(item, fields);
        return;
    }
    const bool isForVotes = kind == "PackageChest" && has("PackageChestTwitch"); // its offers come from the audience
    if (!has(kind) || isForVotes) return;
    FromJson(*ComponentNamed(item.Object(), kind), fields);
    item.overwrittenValues = true;
}

// Notes kits, potions and grenade packs that nobody has taken.
std::vector<Level::LyingConsumable> WhatLiesIn(const Level& room) {
    std::vector<Level::LyingConsumable> found;
    for (const Ref<Consumable>& lying : FindAllIn<Consumable>(*room.loadedScene, Inactive::Include)) {
        const std::string name = lying->Object().name;
        if (lying->canBeCollected) found.push_back({name.substr(0, name.find("(Clone)")), Vec2(lying->Position())});
    }
    return found;
}

// Stains are most of a page's text, so those of a sleeping room are put in as they were written when it was left.
std::string RecordOf(Level& room) {
    constexpr std::string_view kKey = "\"BloodStainsStructs\":", kNoStains = "[]";
    const bool mayHaveNewStains = CurrentRoom().get() == &room || room.bloodStainsText.empty();
    if (mayHaveNewStains) room.bloodStainsText = ToJson(room.BloodStainsStructs);

    std::vector<BloodStain> stains;
    stains.swap(room.BloodStainsStructs);
    std::string text = ToJson(room);
    stains.swap(room.BloodStainsStructs);
    text.replace(text.find(kKey) + kKey.size(), kNoStains.size(), room.bloodStainsText);
    return text;
}

// Notes who comes back when the run is continued.
void ListEnemies(Level& room) {
    room.restoredEnemies = true;
    room.w02DoorsStringsList.clear();
    for (const Ref<W02Door>& door : room.doorsOnLevel)
        if (door) room.w02DoorsStringsList.push_back(ToJson(*door));
    room.enemiesStringsList.clear();
    for (const Enemy& enemy : EnemiesAndProps(room))
        if (IsWorthStoring(enemy)) room.enemiesStringsList.push_back(TextOf(*enemy));
    room.allEnemiesOnLvlDead = room.enemiesStringsList.empty();
}

// Brings up to date what the room's record says of its scene.
void ListContents(Level& room) {
    room.numVisitedEntrances.clear();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene, Inactive::Include))
        room.numVisitedEntrances.push_back(entrance->numWasUsed);
    room.chosenVariantsStringsList.clear();
    for (const auto& [chooser, variant] : room.chosenVariants)
        room.chosenVariantsStringsList.push_back(chooser + '*' + std::to_string(variant));
    room.consumablesOnLevel = WhatLiesIn(room);

    // Offline, a room that nobody has seen gets its enemies when it is set up again.
    const bool areEnemiesStored = room.wasVisited || IsPlayedOnline();
    if (areEnemiesStored)
        ListEnemies(room);
    else
        room.enemiesStringsList.clear();
}
}

// Returns the room's part of a stored run. Nothing changes in a sleeping scene, so its lists are brought up to date
// only once. A room that isn't set up yet has nothing newer than its lists.
std::string Level::CreateJson() {
    const bool isAwake = CurrentRoom().get() == this;
    const bool isListed = !numVisitedEntrances.empty();
    const bool lacksEnemiesForFriend = IsPlayedOnline() && !restoredEnemies;
    const bool isStale = isAwake || !isListed || lacksEnemiesForFriend;
    if (isStale && wasSetup && loadedScene) ListContents(*this);
    return RecordOf(*this);
}

// Reads a room from its record. Its scene is still to be loaded and set up.
std::shared_ptr<Level> Level::CreateLevelFromJson(std::string_view text) {
    const auto room = std::make_shared<Level>();
    FromJson(*room, text);
    for (const std::string& choice : room->chosenVariantsStringsList) {
        const std::vector<std::string> parts = Split(choice, '*');
        const bool isUsable = parts.size() == 2 && !room->chosenVariants.contains(parts[0]);
        Expect(isUsable, "a broken choice of variants");
        room->chosenVariants[parts[0]] = std::stoi(parts[1]);
    }
    room->BloodStainsStructs.resize(std::min(room->BloodStainsStructs.size(), BloodDebris::kMostStains));
    room->wasSetup = false;
    return room;
}

// Returns the parts of the stored page: this object, the visited cells, then every room.
std::vector<std::string> World::SaveGeneratedWorld() {
    lastLevelBeforeSaveGridPosition = currentLevel->gridPosition;
    std::vector<std::string> parts{::ToJson(*this), ::ToJson(wasLevelFragmentVisited)};
    for (const Room& room : RoomsOfGrid()) parts.push_back(room->CreateJson());
    for (const Room& room : {secretLevel, storyLevel, mrScrivoLevel})
        if (room) parts.push_back(room->CreateJson());
    return parts;
}

// Returns the whole page as one text.
std::string World::ToJson() {
    const std::vector<std::string> parts = SaveGeneratedWorld();
    size_t length = 0;
    for (const std::string& part : parts) length += part.size() + 1;
    std::string text;
    text.reserve(length); // growing to some hundred thousand letters would cost more than writing them
    for (const std::string& part : parts) {
        text += part;
        text += '|';
    }
    return text;
}

// Writes x$y$class$fields; for each cell
std::string World::PackagesOnLevelsToJson() const {
    std::string text;
    for (int x = 0; x < levelsGrid.sizeX; ++x)
        for (int y = 0; y < levelsGrid.sizeY; ++y) {
            const Room& room = levelsGrid.At(x, y);
            if (!room || !room->visitedPackage) continue;
            InteractableItem& package = *room->visitedPackage;
            package.NoteItemsForRecord();
            text += Join(x, '$', y, '$', package.Class().name, '$', ::ToJson(package), ';');
        }
    return text;
}

// Throws when a stored page or its packages can't be played, and changes nothing.
void World::CheckRecord(std::string_view worldText, std::string_view packages) {
    ReadPage(worldText);
    for (const std::string& entry : DeveloperTools::JsonGetListValues(packages))
        Expect(Json::accept(entry.substr(entry.rfind('$') + 1)), "a broken package");
}

std::string_view World::HeadOf(std::string_view worldText) {
    return worldText.substr(0, worldText.find('|'));
}

// Takes up the stored page and draws its map. Its rooms are loaded later.
void World::GetSavedWorld() {
    GenerateWorldFromJson(GameData::FindInstance()->jsonSavedWorld);
    World& world = *FindInstance();
    world.FindWorldMap();
    if (world.worldMap) world.worldMap->Generate(world);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    additiveElementsLoaded = false;
}

// Makes the page from its record, as the generator makes a new one.
void World::GenerateWorldFromJson(std::string_view worldText) {
    const StoredPage page = ReadPage(worldText);
    World& world = *FindInstance();
    FromJson(world, std::string_view(page.world));
    world.loadLevelOverride = {-1, -1};
    world.worldGenerator = std::make_shared<WorldGenerator>(world);
    world.levelsGrid = {world.worldWidth, world.worldHeight};
    world.wasLevelFragmentVisited = page.visited;
    world.worldLoadedFromSave = true;
    world.loadedWorldArea = 0;
    for (const Room& room : page.rooms) {
        if (world.worldIndex != kEpilogue) room->isSketchActive = false; // whatever was to end the pencil has happened
        PrepareForPlay(room);
        PutOnPage(room, world);
    }
    const Room lowerRight = world.levelsGrid.At(world.worldWidth - 1, 0);
    const bool hasExit = world.worldIndex < kEpilogue && world.worldSubIndex < kMainBossPage;
    if (lowerRight) lowerRight->isExitLevel = hasExit; // not stored
}

// Looks up what is stored of the package in that cell, and gives it to the item.
void World::GetOverridePackagesFromJson(float x, float y, const Ref<InteractableItem>& interactableItem) const {
    if (!interactableItem) return LogError("GetOverridePackagesFromJson() interactableItem argument null");
    for (const std::string& entry :
         DeveloperTools::JsonGetListValues(GameData::FindInstance()->jsonSavedPackagesList)) {
        const std::vector<std::string> fields = Split(entry, '$'); // as PackagesOnLevelsToJson writes them
        const bool isOfCell =
            fields.size() >= 4 && fields[0] == std::to_string(int(x)) && fields[1] == std::to_string(int(y));
        if (!isOfCell) continue;
        Restore(*interactableItem, fields[2], fields[3]);
        // The room keeps the text, so that the next record has it, too, even if the heroes don't come by before that.
        if (const Room room = GetLevelFromGridPosition({x, y})) room->visitedPackage = interactableItem;
    }
}

// All rooms of a stored page are loaded. The heroes go into the one in which they were.
void World::OnLoadChangeScene() {
    if (!HasGrid()) return;
    const Room stored = GetLevelFromGridPosition(lastLevelBeforeSaveGridPosition);
    const bool isLost = !stored; // it could not be loaded, and the stored places are those of another room
    if (isLost) {
        PlacePlayerAtSpawnPoint();
    } else if (worldSubIndex < kMainBossPage) {
        LoadLevel(stored);
        OnEnterLevel();
        PlacePlayer();
    }
    GameData::FindInstance()->continuingLastGame = false;
    if (worldMap) worldMap->UpdateObjectMarkers();
    if (SessionData::FindInstance()->isLastBossBeaten) UIRoot::Get()->outroCutscene->SetActive(true);
}
