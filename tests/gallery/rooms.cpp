#include "core/run/session_data.h"
#include "core/start/asset_bundle_loader.h"
#include "engine/data/bundle.h"
#include "gallery.h"
#include "hero/crosshair.h"
#include "hero/platformer_character_2d.h"
#include "world/variants/choose_variant.h"
#include "world/world.h"

namespace {
constexpr float kRoomScale = 11, kPageScale = 9, kEpiloguePageScale = 4; // pixels a unit
constexpr int kBooks = 4, kPagesOfABook = 3;
constexpr float kFlashTime = 0.7f; // seconds; a room of the epilogue flashes white when it opens

// Begins a run on a page. The heroes then leave the picture.
World& OpenPage(GameBench& game, int book, int page) {
    game.StartRun(book - 1, page);
    for (const auto& hero : SessionData::FindInstance()->players) {
        hero->Object().SetActive(false);
        hero->crosshair->Object().SetActive(false);
    }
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
        World& world = OpenPage(game, book, 0);
        // A room that isn't the expected one when it is created would begin a page of its own.
        Scenes::WhenPlacing().Add(world, [](Scene& scene) { Scenes::SetActive(scene); });
        Sheet sheet(Join("rooms_W0", book));
        for (const LevelDescription& room : rooms) AddVariants(sheet, world, room);
    }
}

// Pages as the generator makes them. WORD picks some: W02, W02_page3.
GALLERY(pages) {
    for (int book = 1; book <= kBooks; ++book)
        for (int number = 1; number <= (book == kBooks ? 1 : kPagesOfABook); ++number) {
            const std::string name = Join("W0", book, "_page", number);
            if (!IsWanted(name)) continue;
            GameBench game(GameBench::Everything, uint64_t(10 * book + number));
            World& world = OpenPage(game, book, number - 1);
            const float scale = book == kBooks ? kEpiloguePageScale : kPageScale;
            Image2D page;
            for (const World::Room& room : world.RoomsOfGrid()) {
                room->isSketchTrapLevel = false; // its flash would bleach the rooms that follow
                Enter(world, room);
                game.Frames(1); // what doesn't belong on this page removes itself when it starts
                if (book == kBooks) game.Seconds(kFlashTime);
                const Vec2 corner{room->gridPosition.x,
                                  float(world.worldHeight) - room->gridPosition.y - room->gridSize.y};
                const Vec2 place = corner * (LevelDescription::LevelSegmentSize * scale + Vec2(2, 2));
                page.Paste(ShootRoom(*room, scale, ""), Round(place.x), Round(place.y));
                room->loadedScene->SetRootsActive(false);
            }
            Sheet(name).Add(page);
        }
}
