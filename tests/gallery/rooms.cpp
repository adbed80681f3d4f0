#include "core/asset_bundle_loader.h"
#include "core/game_options.h"
#include "core/session_data.h"
#include "engine/data/bundle.h"
#include "gallery.h"
#include "hero/platformer_character_2d.h"
#include "world/variants/choose_variant.h"
#include "world/world.h"

namespace {
constexpr float kRoomScale = 11, kPageScale = 9, kEpiloguePageScale = 4; // pixels a unit
constexpr int kBooks = 4, kPagesOfABook = 3;

// Plays until the book's first page is loaded. The heroes then leave the picture, and so do the lamps.
World& OpenBook(GameBench& game, int book) {
    game.Start(book == kBooks ? "W04_Room_12_00_01" : Join("W0", book, "_Room_11_00_01"));
    if (!game.Until([] { return World::FindInstance() && World::FindInstance()->isDoneLoading; }))
        throw GameError(Join("book ", book, " didn't load"));
    GameOptions::dynamicLightsQualityValue = 0;
    for (const auto& hero : SessionData::FindInstance()->players) hero->Object().SetActive(false);
    World& world = *World::FindInstance();
    world.currentLevel->loadedScene->SetRootsActive(false);
    return world;
}

void Enter(World& world, const World::Room& room) {
    world.currentLevel = room;
    Scenes::SetActive(room->loadedScene);
    room->loadedScene->SetRootsActive(true);
}

Image2D ShootRoom(const Level& room, float scale, const std::string& caption) {
    World::ReplaceSpritesDefaultInCurrentLevel();
    const Vec2 size = room.description.size;
    return Shoot({-size.x / 2, -size.y / 2, size.x, size.y}, scale, caption);
}

// The n-th picture shows the n-th alternative of every group, with all openings open. The last one has them walled up.
void AddVariants(Sheet& sheet, World& world, const LevelDescription& description) {
    for (int variant = 0, count = 1; variant < count; ++variant) {
        const World::Room room = world.currentLevel = std::make_shared<Level>(description, Vec2(), Vec2(1, 1));
        room->loadedScene = Scenes::Add(description.name);
        Enter(world, room);
        for (const Ref<ChooseVariant>& chooser : FindAllIn<ChooseVariant>(*room->loadedScene)) {
            count = std::max(count, chooser->Object().ChildCount());
            chooser->testVariant = variant % chooser->Object().ChildCount();
        }
        room->areEntrancesDisabled.assign(description.entrancesPositions.size(), variant > 0 && variant == count - 1);
        room->forceNoEnemies = true; // lifts the enemy budget; the variants are chosen already
        room->removeTrapsPercentage = 0;
        world.FirstSetupLevel(room);
        sheet.Add(ShootRoom(*room, kRoomScale, variant == 0 ? description.name : ""));
        for (const Ref<SceneObject>& root : room->loadedScene->Roots()) DestroyNow(root);
    }
}
}

GALLERY(rooms) {
    for (int book = 1; book <= kBooks; ++book) {
        GameBench game;
        std::vector<LevelDescription> rooms = World::ReadLevelDescriptions();
        std::erase_if(rooms, [&](const LevelDescription& room) {
            return !IsWanted(room.name) || AssetBundleLoader::WorldOf(room.name) != book - 1;
        });
        if (rooms.empty()) continue;
        World& world = OpenBook(game, book);
        Sheet sheet(Join("rooms_W0", book));
        for (const LevelDescription& room : rooms) AddVariants(sheet, world, room);
    }
}

// First pages as the generator makes them. WORD picks a book or a seed: W02, seed1.
GALLERY(pages) {
    for (int book = 1; book <= kBooks; ++book)
        for (int seed = 1; seed <= kPagesOfABook; ++seed) {
            const std::string name = Join("page_W0", book, "_seed", seed);
            if (!IsWanted(name)) continue;
            GameBench game(GameBench::Everything, uint64_t(seed));
            World& world = OpenBook(game, book);
            const float scale = book == kBooks ? kEpiloguePageScale : kPageScale;
            Image2D page;
            for (const World::Room& room : world.RoomsOfGrid()) {
                Enter(world, room);
                const Vec2 corner{room->gridPosition.x, float(world.worldHeight) - room->gridPosition.y - room->gridSize.y};
                const Vec2 place = corner * (LevelDescription::LevelSegmentSize * scale + Vec2(2, 2));
                page.Paste(ShootRoom(*room, scale, ""), Round(place.x), Round(place.y));
                room->loadedScene->SetRootsActive(false);
            }
            Sheet(name).Add(page);
        }
}
