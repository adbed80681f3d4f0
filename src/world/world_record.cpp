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

// The class that a stored package is read into: the first whose name is part of the stored one.
constexpr std::string_view kPackageKinds[] = {"PackageDevil",        "PackageGunlordShop", "PackageArmorerShop",
                                              "PackageEpilogueShop", "InkmasterChest",     "PackageShop",
                                              "PackageChest",        "DoctorChest"};
constexpr std::string_view kPackagesByWholeName[] = {"PackageNinja", "PackageGunlord"};
constexpr std::string_view kNeverRestored[] = {"PackageChallengeStream", "SketchBlueprint", "PackageNinjaChallenge",
                                               "PackageGeneralPageChallenge"};

void Expect(bool holds, std::string_view what) {
    if (!holds) throw GameError(Join("a stored page has ", what));
}

Ref<Component> ComponentNamed(const SceneObject& object, std::string_view className) {
    const ClassInfo* wanted = ClassInfo::Find(className);
    for (const Ref<Component>& component : object.GetComponents<Component>())
        if (wanted && component->Class().IsA(*wanted)) return component;
    return {};
}

std::vector<Enemy> EnemiesAndProps(const Level& room) {
    std::vector<Enemy> found = room.enemiesOnLevel;
    const auto add = [&](const Enemy& enemy) { AddOnce(found, enemy); };
    std::ranges::for_each(FindAllIn<DamageableObjectEnemy>(*room.loadedScene), add);
    for (const Enemy& thing : FindAllIn<DamageableObjectEnemy>(*room.loadedScene, Inactive::Include)) {
        const DamageSource kind = thing->damageInfo.source;
        if (kind == DamageSource::DestroyableItem || kind == DamageSource::DestroyableGold ||
            DamageInfo::IsPassiveObject(kind))
            add(thing);
    }
    if (World::FindInstance()->worldIndex == kHive)
        for (const Ref<W02Door>& door : room.doorsOnLevel)
            if (door && door->enemyInside) add(door->enemyInside->GetComponent<DamageableObjectEnemy>());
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

// Before the story has begun, the first room is stored without its opening in the floor.
bool IsDrawnAsBefore(const Level& room) {
    const LevelDescription &stored = room.description, &known = FindInCatalogue(stored.name);
    const bool hasSameOpenings = room.isBeforeStoryInitialLevelClosedDown
                                     ? stored.entrancesDirections.size() == stored.entrancesPositions.size()
                                     : stored.entrancesDirections == known.entrancesDirections &&
                                           stored.entrancesPositions == known.entrancesPositions;
    return hasSameOpenings && stored.size == known.size;
}

// Returns a room as it is stored. Outside the grid of its page it may have been drawn anew since: then it begins anew.
Room ReadRoom(const std::string& text) {
    const Room stored = Level::CreateLevelFromJson(text);
    if (!(stored->isSecretLevel || stored->isStoryLevel) || IsDrawnAsBefore(*stored)) return stored;
    const Room redrawn = std::make_shared<Level>(FindInCatalogue(stored->description.name), Vec2{-1, -1}, Vec2{-1, -1});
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

struct StoredPage {
    std::string world;
    CommonTools::Array2DWrapper<bool> visited;
    std::vector<Room> rooms;

    explicit StoredPage(std::string_view text) {
        std::vector<std::string> parts = Split(text, '|');
        Expect(parts.size() > 3 && parts.back().empty(), "lost its end");
        world = std::move(parts[0]);
        World head;
        FromJson(head, std::string_view(world));
        for (int book : {head.worldIndex, head.startingWorldIndex, head.initialWorldIndex})
            Expect(book >= 0 && book <= kEpilogue, "an unknown book");
        Expect(head.worldSubIndex >= 0 && head.worldSubIndex <= kMainBossPage, "an unknown number");
        for (int cells : {head.worldWidth, head.worldHeight})
            Expect(cells > 0 && cells <= kLargestPage, "a wrong size");
        FromJson(visited, std::string_view(parts[1]));
        Expect(visited.sizeX == head.worldWidth && visited.sizeY == head.worldHeight &&
                   ssize(visited.array2DAsList) == visited.sizeX * visited.sizeY,
               "the visited cells of another page");

        CommonTools::Array2DWrapper<bool> taken(head.worldWidth, head.worldHeight);
        int firstRooms = 0;
        size_t enemies = 0;
        for (size_t i = 2; i + 1 < parts.size(); ++i) {
            const Level& room = *rooms.emplace_back(ReadRoom(parts[i]));
            CheckAgainstCatalogue(room);
            CheckContents(room);
            enemies += room.enemiesStringsList.size();
            Expect(enemies <= kMostEnemies, "endless enemies");
            if (!HasCells(room, head.worldIndex)) continue;
            Take(taken, room);
            firstRooms += room.isLeftTopLevel;
        }
        Expect(firstRooms == 1, "no room to begin in");
    }

private:
    static void Take(CommonTools::Array2DWrapper<bool>& cells, const Level& room) {
        const Vec2 from = room.gridPosition, to = from + room.gridSize;
        Expect(from.x >= 0 && from.y >= 0 && to.x <= float(cells.sizeX) && to.y <= float(cells.sizeY),
               "a room beyond its edge");
        for (int x = Round(from.x); x < Round(to.x); ++x)
            for (int y = Round(from.y); y < Round(to.y); ++y) {
                Expect(!cells.At(x, y), "two rooms in one place");
                cells.At(x, y) = true;
            }
    }
};

// The map places its markers anew. What isn't stored of a room follows from its name.
void PrepareForPlay(const Room& room) {
    const std::string& name = room->description.name;
    room->doorsOnLevel.clear(); // they enter themselves again
    room->isGoldLevel = std::ranges::count(kGoldRoomByBook, name) > 0;
    if (room->isSecretLevel) room->secretLevelIndex = SecretNumberIn(name);
    room->hadPackage = room->packagePlacedOnMap && !room->hasPackage;
    room->haveEntrancesBeenPlacedOnMap = room->epilogueDoorMarkerPlacedOnMap = room->ninjaTargetPlacedOnMap = false;
    room->packagePlacedOnMap = room->swapedToNpcOnMap = room->bossPlacedOnMap = room->secretPlacedOnMap = false;
    room->removePackages = !room->hasPackage && !room->HasBoss() && !room->isSecretLevel && !room->isStoryLevel;
    if (!std::exchange(room->hasNinjaTarget, false)) return;
    for (const Ref<PlatformerCharacter2D>& hero : SessionData::FindInstance()->players)
        if (const auto contract = hero->GetComponent<ContractKillChallengeComponent>()) {
            contract->chosenTargetLevel = room;
            room->hasNinjaTarget = true;
        }
}

// Returns nothing for items that have no class of their own to be read into.
std::string_view KindOfPackage(std::string_view className) {
    for (const std::string_view kind : kPackageKinds)
        if (NameHas(className, kind)) return kind;
    return std::ranges::count(kPackagesByWholeName, className) ? className : "";
}

void Restore(InteractableItem& item, std::string_view className, std::string_view fields) {
    const auto has = [&](std::string_view name) { return bool(ComponentNamed(item.Object(), name)); };
    const std::string_view kind = KindOfPackage(className);
    if (kind.empty()) {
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
    std::vector<BloodStain> stains = std::exchange(room.BloodStainsStructs, {});
    if (CurrentRoom().get() == &room || room.bloodStainsText.empty()) room.bloodStainsText = ToJson(stains);
    std::string text = ToJson(room);
    room.BloodStainsStructs = std::move(stains);
    text.replace(text.find(kKey) + kKey.size(), kNoStains.size(), room.bloodStainsText);
    return text;
}
}

// Nothing changes in a sleeping scene, so its lists are brought up to date only once. A room that isn't set up yet has
// nothing newer than its lists.
std::string Level::CreateJson() {
    const bool isOnline = IsPlayedOnline();
    const bool isStale = CurrentRoom().get() == this || numVisitedEntrances.empty() || (isOnline && !restoredEnemies);
    if (!loadedScene || !wasSetup || !isStale) return RecordOf(*this);
    numVisitedEntrances.clear();
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(*loadedScene, Inactive::Include))
        numVisitedEntrances.push_back(entrance->numWasUsed);
    chosenVariantsStringsList.clear();
    for (const auto& [chooser, variant] : chosenVariants)
        chosenVariantsStringsList.push_back(chooser + '*' + std::to_string(variant));

    consumablesOnLevel = WhatLiesIn(*this);
    enemiesStringsList.clear();
    if (wasVisited || isOnline) {
        restoredEnemies = true;
        w02DoorsStringsList.clear();
        for (const Ref<W02Door>& door : doorsOnLevel)
            if (door) w02DoorsStringsList.push_back(ToJson(*door));
        for (const Enemy& enemy : EnemiesAndProps(*this))
            if (IsWorthStoring(enemy)) enemiesStringsList.push_back(TextOf(*enemy));
        allEnemiesOnLvlDead = enemiesStringsList.empty();
    }
    return RecordOf(*this);
}

std::shared_ptr<Level> Level::CreateLevelFromJson(std::string_view text) {
    const auto room = std::make_shared<Level>();
    FromJson(*room, text);
    for (const std::string& choice : room->chosenVariantsStringsList) {
        const std::vector<std::string> parts = Split(choice, '*');
        Expect(parts.size() == 2 && room->chosenVariants.emplace(parts[0], std::stoi(parts[1])).second,
               "a broken choice of variants");
    }
    room->BloodStainsStructs.resize(std::min(room->BloodStainsStructs.size(), BloodDebris::kMostStains));
    room->wasSetup = false;
    return room;
}

std::vector<std::string> World::SaveGeneratedWorld() {
    lastLevelBeforeSaveGridPosition = currentLevel->gridPosition;
    std::vector<std::string> parts{::ToJson(*this), ::ToJson(wasLevelFragmentVisited)};
    for (const Room& room : RoomsOfGrid()) parts.push_back(room->CreateJson());
    for (const Room& room : {secretLevel, storyLevel, mrScrivoLevel})
        if (room) parts.push_back(room->CreateJson());
    return parts;
}

std::string World::ToJson() {
    const std::vector<std::string> parts = SaveGeneratedWorld();
    size_t length = 0;
    for (const std::string& part : parts) length += part.size() + 1;
    std::string text;
    text.reserve(length); // growing to some hundred thousand letters would cost more than writing them
    for (const std::string& part : parts) (text += part) += '|';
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

void World::CheckRecord(std::string_view worldText, std::string_view packages) {
    const StoredPage page(worldText);
    for (const std::string& entry : DeveloperTools::JsonGetListValues(packages))
        Expect(Json::accept(entry.substr(entry.rfind('$') + 1)), "a broken package");
}

std::string_view World::HeadOf(std::string_view worldText) {
    return worldText.substr(0, worldText.find('|'));
}

void World::GetSavedWorld() {
    GenerateWorldFromJson(GameData::FindInstance()->jsonSavedWorld);
    World& world = *FindInstance();
    world.FindWorldMap();
    if (world.worldMap) world.worldMap->Generate(world);
    GameMaster::gm->SetGameState(GameMaster::GameState::LoadingWorld);
    additiveElementsLoaded = false;
}

void World::GenerateWorldFromJson(std::string_view worldText) {
    const StoredPage page(worldText);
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
        if (HasCells(*room, world.worldIndex))
            world.worldGenerator->AddLevelToWorld(room);
        else
            (room->isStoryLevel    ? world.storyLevel
             : room->isSecretLevel ? world.secretLevel
                                   : world.mrScrivoLevel) = room;
        if (room->isLeftTopLevel && HasCells(*room, world.worldIndex)) world.currentLevel = world.initialLvl = room;
    }
    const Room last = world.levelsGrid.At(world.worldWidth - 1, 0);
    if (last) last->isExitLevel = world.worldIndex < kEpilogue && world.worldSubIndex < kMainBossPage; // not stored
}

void World::GetOverridePackagesFromJson(float x, float y, const Ref<InteractableItem>& interactableItem) const {
    if (!interactableItem) return LogError("GetOverridePackagesFromJson() interactableItem argument null");
    for (const std::string& entry :
         DeveloperTools::JsonGetListValues(GameData::FindInstance()->jsonSavedPackagesList)) {
        const std::vector<std::string> fields = Split(entry, '$');
        if (fields.size() < 4 || fields[0] != std::to_string(int(x)) || fields[1] != std::to_string(int(y))) continue;
        Restore(*interactableItem, fields[2], fields[3]);
        // The room keeps the text, so that the next record has it, too, even if the heroes don't come by before that.
        if (const Room room = GetLevelFromGridPosition({x, y})) room->visitedPackage = interactableItem;
    }
}

void World::OnLoadChangeScene() {
    if (!HasGrid()) return;
    const Room stored = GetLevelFromGridPosition(lastLevelBeforeSaveGridPosition);
    if (!stored) { // it could not be loaded, and the stored places are those of another room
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
