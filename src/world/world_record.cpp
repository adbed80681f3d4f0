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

// Returns all in the room that can be destroyed: enemies, also those behind doors, and props, also hidden ones.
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

// Returns whether a stored run keeps this enemy. It leaves out the dead, and those who are only a part of something
// else: who rides on a moving platform, a barrier, the drones that keep up an alien's shield, and bats.
bool IsWorthStoring(const Enemy& enemy) {
    if (!enemy || enemy->isDead) return false;
    const DamageSource kind = enemy->damageInfo.source;
    const bool isPartOfOther = enemy->isPlatfromEnemy || kind == DamageSource::PassiveBarrier ||
                               kind == DamageSource::W03SmallShieldDrone || NameHas(enemy->Name(), "Bat");
    return !isPartOfOther;
}

// Returns where the enemy is to be when the run is continued. One without a template of his own is a part of something
// that begins anew, so he is back where he began.
Vec3 PlaceToStore(const DamageableObjectEnemy& enemy) {
    const bool isPartOfMore = !enemy.GetComponent<PrefabInfo>();
    return isPartOfMore ? enemy.initialPosition : enemy.Position();
}

// Text of an enemy: kind*fields*(place)*(angles)
std::string TextOf(const DamageableObjectEnemy& enemy) {
    const Vec3 angles{0, 0, enemy.Object().WorldRotation().Degrees()};
    return std::to_string(int(enemy.damageInfo.source)) + '*' + ToJson(enemy) + '*' +
           CommonTools::ToStringCultureInvariant(PlaceToStore(enemy)) + '*' +
           CommonTools::ToStringCultureInvariant(angles);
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

// Returns whether a stored room still has the size and the openings that it had when it was stored. The catalogue says
// how it is drawn now; if the room isn't in it any more, this throws.
bool IsDrawnAsBefore(const Level& room) {
    const LevelDescription& stored = room.description;
    const LevelDescription& known = FindInCatalogue(stored.name);
    if (stored.size != known.size) return false;
    // Before the story has begun, the first room is stored without its opening in the floor, so it differs from the
    // catalogue. Only a damaged record has a place without a direction.
    if (room.isBeforeStoryInitialLevelClosedDown)
        return stored.entrancesDirections.size() == stored.entrancesPositions.size();
    return stored.entrancesDirections == known.entrancesDirections &&
           stored.entrancesPositions == known.entrancesPositions;
}

// Reads a stored room. If it lies outside the grid of its page and has been drawn anew since, it begins anew.
Room ReadRoom(const std::string& text) {
    const Room stored = Level::CreateLevelFromJson(text);
    const bool isOutsideGrid = stored->isSecretLevel || stored->isStoryLevel;
    if (!isOutsideGrid || IsDrawnAsBefore(*stored)) return stored;
    const Room redrawn = std::make_shared<Level>(FindInCatalogue(stored->description.name), kOffPage, kOffPage);
    redrawn->isSecretLevel = stored->isSecretLevel;
    redrawn->isStoryLevel = stored->isStoryLevel;
    return redrawn;
}

// Throws when the room was drawn anew with another size or other openings: then the stored page can't be played.
void CheckAgainstCatalogue(const Level& room) {
    const size_t openings = room.description.entrancesPositions.size();
    Expect(IsDrawnAsBefore(room) && room.gridSize == room.description.RoundedSize(),
           Join("another room under the name ", room.description.name));
    Expect(room.areEntrancesDisabled.size() >= openings && room.entrancesCastOntoGridPositions.size() >= openings,
           "a room with too few openings");
}

// Throws when the room holds what can't be in one. Lists that a damaged file has made endless would use up all memory.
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

// Reads the rooms of a page. Each is checked as soon as it is read, so that nothing piles up from a damaged text.
std::vector<Room> ReadRooms(std::span<const std::string> texts, const World& stored) {
    std::vector<Room> rooms;
    Cells taken(stored.worldWidth, stored.worldHeight);
    size_t enemies = 0;
    for (const std::string& text : texts) {
        const Room room = ReadRoom(text);
        CheckAgainstCatalogue(*room);
        CheckContents(*room);
        enemies += room->enemiesStringsList.size();
        Expect(enemies <= kMostEnemies, "endless enemies");
        if (HasCells(*room, stored.worldIndex)) TakeCells(taken, *room);
        rooms.push_back(room);
    }
    const auto isFirst = [&](const Room& room) { return room->isLeftTopLevel && HasCells(*room, stored.worldIndex); };
    Expect(std::ranges::count_if(rooms, isFirst) == 1, "no room to begin in");
    return rooms;
}

// Reads a stored page without changing the one that is played. Throws when it can't be played.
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

// Lets the map place the room's markers anew.
void ForgetMapMarkers(Level& room) {
    room.haveEntrancesBeenPlacedOnMap = room.packagePlacedOnMap = room.swapedToNpcOnMap = false;
    room.bossPlacedOnMap = room.secretPlacedOnMap = false;
    room.epilogueDoorMarkerPlacedOnMap = room.ninjaTargetPlacedOnMap = false;
}

// Called when a stored room has an enemy whom a hero has promised to kill. Such a contract is stored with the hero, but
// without the room, so it is told here which one that is. If no hero has a contract any more, the room has no target
// either.
void ReconnectContract(const Room& roomOfTarget) {
    roomOfTarget->hasNinjaTarget = false;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players) {
        const auto contract = hero->GetComponent<ContractKillChallengeComponent>();
        if (!contract) continue;
        contract->chosenTargetLevel = roomOfTarget;
        roomOfTarget->hasNinjaTarget = true;
    }
}

// Works out whether the room's package is still to come, was used up, or never was.
void PreparePackage(Level& room, bool wasPackageOnMap) {
    const bool mayHavePackage = room.hasPackage || room.HasBoss() || room.isSecretLevel || room.isStoryLevel;
    room.removePackages = !mayHavePackage;                 // when its scene is set up, the places for one go
    room.hadPackage = wasPackageOnMap && !room.hasPackage; // the map goes on showing one that was used up
}

// Fills in what a record lacks of a room, because it follows from the rest.
void PrepareForPlay(const Room& room, int book) {
    if (book != kEpilogue) room->isSketchActive = false; // whatever was to end the pencil has happened
    const std::string& name = room->description.name;
    room->isGoldLevel = std::ranges::count(kGoldRoomByBook, name) > 0;
    if (room->isSecretLevel) room->secretLevelIndex = SecretNumberIn(name);
    PreparePackage(*room, /*wasPackageOnMap=*/room->packagePlacedOnMap);
    ForgetMapMarkers(*room);    // the map is drawn anew
    room->doorsOnLevel.clear(); // its doors enter themselves again
    if (room->hasNinjaTarget) ReconnectContract(room);
}

// Puts a room of the page's grid into its cells. The page begins in one of them, which is loaded first.
void PutOnGrid(const Room& room, World& world) {
    world.worldGenerator->AddLevelToWorld(room);
    if (!room->isLeftTopLevel) return;
    world.initialLvl = room;
    world.currentLevel = room;
}

// Gives a room that has been read its place in the World: on the grid, or as the one special room of its kind.
void GiveToWorld(const Room& room, World& world) {
    const bool isOnGrid = HasCells(*room, world.worldIndex);
    if (isOnGrid)
        PutOnGrid(room, world);
    else if (room->isStoryLevel)
        world.storyLevel = room;
    else if (room->isSecretLevel)
        world.secretLevel = room;
    else
        world.mrScrivoLevel = room; // the arena of the epilogue's last boss: HasCells names no others
}

// Notes in which room the page ends, because that isn't stored: it is always the one in the lower right corner.
void MarkExit(const World& page) {
    const Room& lowerRight = page.levelsGrid.At(page.worldWidth - 1, 0);
    const bool hasExit = page.worldIndex < kEpilogue && page.worldSubIndex < kMainBossPage;
    if (lowerRight) lowerRight->isExitLevel = hasExit;
}

// Returns the class as which a stored package is read. A "PackageChestTwitch" counts as a "PackageChest", for example.
// Returns nothing for items that aren't on the lists.
std::string_view KindOfPackage(std::string_view className) {
    for (const std::string_view kind : kPackageKinds)
        if (NameHas(className, kind)) return kind;
    return std::ranges::count(kPackagesByWholeName, className) ? className : "";
}

// Gives a chest, a shop or another package with a class of its own what was stored of it. Nothing happens if another
// kind of package stands there now, or a chest whose offers are chosen by the audience of a stream.
void RestorePackage(InteractableItem& item, std::string_view storedKind, std::string_view fields) {
    const Ref<Component> package = ComponentNamed(item.Object(), storedKind);
    const bool isForVotes = storedKind == "PackageChest" && ComponentNamed(item.Object(), "PackageChestTwitch");
    if (!package || isForVotes) return;
    FromJson(*package, fields);
    item.overwrittenValues = true; // so it rolls no offers of its own
}

// Gives any other item its stored fields, unless it is of a kind that always begins anew.
void RestorePlainItem(InteractableItem& item, std::string_view fields) {
    const bool beginsAnew = std::ranges::any_of(
        kNeverRestored, [&](std::string_view kind) { return bool(ComponentNamed(item.Object(), kind)); });
    if (!beginsAnew) FromJson(item, fields);
}

struct StoredPackage {
    std::string className, fields;
};

// Returns what the stored run keeps of the package in this cell, if the heroes had opened one there.
// PackagesOnLevelsToJson writes the list.
std::optional<StoredPackage> FindStoredPackage(int column, int row) {
    const std::string& storedPackages = GameData::FindInstance()->jsonSavedPackagesList;
    for (const std::string& entry : DeveloperTools::JsonGetListValues(storedPackages)) {
        const std::vector<std::string> parts = Split(entry, '$'); // column$row$class$fields
        const bool isOfCell =
            parts.size() >= 4 && parts[0] == std::to_string(column) && parts[1] == std::to_string(row);
        if (isOfCell) return StoredPackage{parts[2], parts[3]};
    }
    return {};
}

// Gives the item back what its record holds: the name of the class that it had, and its fields.
void Restore(InteractableItem& item, std::string_view className, std::string_view fields) {
    const std::string_view storedKind = KindOfPackage(className);
    const bool isPlainItem = storedKind.empty();
    if (isPlainItem)
        RestorePlainItem(item, fields);
    else
        RestorePackage(item, storedKind, fields);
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

// Writes the room as if it had no stains, which InsertStains adds.
std::string TextWithoutStains(Level& room) {
    std::vector<BloodStain> setAside;
    setAside.swap(room.BloodStainsStructs);
    std::string text = ToJson(room);
    setAside.swap(room.BloodStainsStructs);
    return text;
}

// Puts the text of a room's stains in the place of the empty list that TextWithoutStains has left for them.
void InsertStains(std::string& roomText, const std::string& stains) {
    constexpr std::string_view kField = "\"BloodStainsStructs\":", kEmptyList = "[]";
    const size_t list = roomText.find(kField) + kField.size();
    roomText.replace(list, kEmptyList.size(), stains);
}

std::vector<std::string> TextsOfDoors(const Level& room) {
    std::vector<std::string> texts;
    for (const Ref<W02Door>& door : room.doorsOnLevel)
        if (door) texts.push_back(ToJson(*door));
    return texts;
}

std::vector<std::string> TextsOfEnemies(const Level& room) {
    std::vector<std::string> texts;
    for (const Enemy& enemy : EnemiesAndProps(room))
        if (IsWorthStoring(enemy)) texts.push_back(TextOf(*enemy));
    return texts;
}

// Writes the room's enemies, and the doors from which they come, into its record.
void RecordEnemies(Level& room) {
    room.w02DoorsStringsList = TextsOfDoors(room);
    room.enemiesStringsList = TextsOfEnemies(room);
    room.allEnemiesOnLvlDead = room.enemiesStringsList.empty();
    room.restoredEnemies = true; // tells a run that is continued to make no new ones, even if all are dead
}

// Returns how often each opening was used. The scene always has them in the same order.
std::vector<int> UsesOfOpenings(const Level& room) {
    std::vector<int> uses;
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*room.loadedScene, Inactive::Include))
        uses.push_back(entrance->numWasUsed);
    return uses;
}

std::vector<std::string> TextsOfVariants(const Level& room) {
    std::vector<std::string> texts;
    for (const auto& [chooser, variant] : room.chosenVariants) texts.push_back(chooser + '*' + std::to_string(variant));
    return texts;
}

// Brings up to date what the room's record says of its scene.
void RecordContents(Level& room) {
    room.numVisitedEntrances = UsesOfOpenings(room);
    room.chosenVariantsStringsList = TextsOfVariants(room);
    room.consumablesOnLevel = WhatLiesIn(room);
    // A room that nobody has seen gets new enemies when it is set up again. But two devices must have the same.
    const bool areEnemiesStored = room.wasVisited || IsPlayedOnline();
    if (areEnemiesStored)
        RecordEnemies(room);
    else
        room.enemiesStringsList.clear();
}

// Returns whether the room holds something that its record lacks. In the heroes' room things change all the time, in a
// sleeping one nothing does: there it is enough that RecordContents has written the record once.
bool IsRecordOutOfDate(const Level& room, bool isAwake) {
    const bool isSetUp = room.wasSetup && room.loadedScene;
    if (!isSetUp) return false;                               // it has nothing newer than what it was stored with
    const bool hasRecord = !room.numVisitedEntrances.empty(); // RecordContents lists all openings
    const bool lacksEnemies = IsPlayedOnline() && !room.restoredEnemies; // which RecordEnemies sets
    return isAwake || !hasRecord || lacksEnemies;
}

// Takes the heroes of a stored run back into the room in which they were. If that can't be loaded, they begin where the
// page begins, because their stored places are in the lost room.
void ReturnToStoredRoom(World& world) {
    const Room roomOfHeroes = world.GetLevelFromGridPosition(world.lastLevelBeforeSaveGridPosition);
    const bool isLost = !roomOfHeroes;
    const bool areThereAlready = world.worldSubIndex == kMainBossPage; // which has only one room
    if (isLost) {
        world.PlacePlayerAtSpawnPoint();
    } else if (!areThereAlready) {
        world.ChangeRoom(roomOfHeroes);
        world.PlacePlayer();
    }
}

// Shows the end of the story to a player who closed the game after his heroes had won, and before he saw it.
void ShowOutroIfDue() {
    const bool isOutroDue = SessionData::FindInstance()->isLastBossBeaten;
    if (isOutroDue) UIRoot::Get()->outroCutscene->SetActive(true);
}
}

// Brings up to date what a stored run keeps of the room's scene.
void Level::UpdateRecord() {
    const bool isAwake = CurrentRoom().get() == this;
    if (IsRecordOutOfDate(*this, isAwake)) RecordContents(*this);
    if (isAwake || bloodStainsText.empty()) bloodStainsText = ToJson(BloodStainsStructs);
}

// Returns the room's part of a stored run. Blood stains are most of it, and to write them again for each room of the
// page would take too long. So their text is kept, which is as old as the last visit, and only the rest is written.
std::string Level::CreateJson() {
    UpdateRecord(); // also that text
    std::string text = TextWithoutStains(*this);
    InsertStains(text, bloodStainsText);
    return text;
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

// Writes the page for a stored run. Returns its parts: this object, the visited cells, then every room.
std::vector<std::string> World::SaveGeneratedWorld() {
    lastLevelBeforeSaveGridPosition = currentLevel->gridPosition; // a field of this object, where the run goes on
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

// Writes what a stored run keeps of packages: column$row$class$fields; for each cell whose room has one to store. A
// large room has several cells, and reading takes the entry of the first.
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

// Puts the page of the stored run in the place of the present one, and draws its map. Its rooms are loaded later,
// beginning with the one that WorldGenerator::initialLevel names.
void World::GetSavedWorld() {
    GenerateWorldFromJson(GameData::FindInstance()->jsonSavedWorld);
    FindWorldMap();
    if (worldMap) worldMap->Generate(*this);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    WorldGenerator::initialLevel = initialLvl->description.name;
}

// Makes the page from its record, as the generator makes a new one. Throws before any change if it can't be played.
void World::GenerateWorldFromJson(std::string_view worldText) {
    const StoredPage page = ReadPage(worldText);
    FromJson(*this, std::string_view(page.world)); // now this object has the page's size, book and number
    BeginEmptyPage();
    wasLevelFragmentVisited = page.visited;
    worldLoadedFromSave = true;
    for (const Room& room : page.rooms) {
        PrepareForPlay(room, worldIndex);
        GiveToWorld(room, *this);
    }
    MarkExit(*this);
}

// Makes a grid without rooms, of the size that the World has read, and the generator that puts rooms on it.
void World::BeginEmptyPage() {
    worldGenerator = std::make_shared<WorldGenerator>(*this);
    levelsGrid = {worldWidth, worldHeight};
    loadedWorldArea = 0; // it grows with each room
}

// Called as a stored run is continued, when the package of the room in this cell has just been made. Gives it back what
// was stored of it, such as its offers.
void World::GetOverridePackagesFromJson(float x, float y, const Ref<InteractableItem>& interactableItem) const {
    if (!interactableItem) return LogError("GetOverridePackagesFromJson() interactableItem argument null");
    const std::optional<StoredPackage> stored = FindStoredPackage(/*column=*/int(x), /*row=*/int(y));
    if (!stored) return;
    Restore(*interactableItem, stored->className, stored->fields);
    const Room room = GetLevelFromGridPosition({x, y});
    if (room) room->visitedPackage = interactableItem; // so that it is stored again
}

// Called when all rooms of a stored run's page are loaded. Takes its heroes to where they were. From then on it is
// played like any other run.
void World::OnLoadChangeScene() {
    if (!HasGrid()) return;
    ReturnToStoredRoom(*this);
    GameData::FindInstance()->continuingLastGame = false; // only now, or they wouldn't get their stored places
    if (worldMap) worldMap->UpdateObjectMarkers();
    ShowOutroIfDue();
}
