#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/world_messages.h"
#include "devtools/developer_tools.h"
#include "world/props/level_settings.h"
#include "world/rooms/enemy_count.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
void DestroyEnemiesAndTheirPlaces(const Scene& scene) {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(scene, Inactive::Include)) {
        if (!enemy) continue; // it went with another one
        ForgetMeeting(*enemy);
        DestroyEnemyNow(*enemy);
    }
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(scene, Inactive::Include))
        if (place) DestroyNow(place->Object());
}

// The client follows the setting on its way into that room. The world knows by the place which room it is.
void NoteForWayIntoRoom(int gridX, int gridY, int setting) {
    World& world = *World::FindInstance();
    world.toForceGameplaySettingLevelGridPosition = {float(gridX), float(gridY)};
    const World::Room room = world.levelsGrid.Has(gridX, gridY) ? world.levelsGrid.At(gridX, gridY) : nullptr;
    if (room) room->toForceGameplaySettingType.push_back(setting);
}

void DrawInPencil() {
    constexpr bool kWithEnemies = true, kToPencilAlone = true;
    DeveloperTools::EnableSketchSetting(!kWithEnemies, kToPencilAlone);
}
}

// The host has decided how the room that it is in is set up. This client does the same at once. It may not be in that
// room yet, so the decision is also noted, and followed once more on the way in.
void ChangeLevelSettingMessage::Process() {
    const LevelSettingType type{levelSettingType};
    if (NameOf(type).empty()) throw GameError(Join("there is no room setting ", levelSettingType));
    NoteForWayIntoRoom(gridPositionX, gridPositionY, levelSettingType);
    constexpr bool kForceSketch = false;
    ForceLevelSettings(type, kForceSketch);
}

// Sets up the current room as the host has decided. With `forceSketch` the author's room is drawn in pencil, too.
void ChangeLevelSettingMessage::ForceLevelSettings(LevelSettingType type, bool forceSketch) {
    constexpr bool kHasChallenge = true, kHasStory = true;
    const Ref<LevelSettings> settings = FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include);
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!settings || !room) return;
    switch (type) {
    case LevelSettingType::NotSet:
        settings->SetGeneralGameplayVariant(!kHasChallenge);
        settings->SetStoryGameplayVariant(!kHasStory);
        break;
    case LevelSettingType::Challenge:
        settings->SetGeneralGameplayVariant(kHasChallenge);
        DestroyEnemiesAndTheirPlaces(*room->loadedScene);
        break;
    case LevelSettingType::NoChallenge: settings->SetGeneralGameplayVariant(!kHasChallenge); break;
    case LevelSettingType::Story:
        room->AddSketchLevelColor();
        settings->SetStoryGameplayVariant(kHasStory);
        DestroyEnemiesAndTheirPlaces(*room->loadedScene);
        if (forceSketch && room->hasNPC == NPCType::MrScrivo) DrawInPencil();
        break;
    case LevelSettingType::NoStory: settings->SetStoryGameplayVariant(!kHasStory); break;
    case LevelSettingType::HalfSketch: room->isHalfSketchActive = true; break;
    case LevelSettingType::NoHalfSketch: room->isHalfSketchActive = false; break;
    case LevelSettingType::CreateSketchTrap: settings->SetSketchTrapActive(); break;
    case LevelSettingType::SketchTrapActive: settings->fromMessageActivatedTrap = true; break;
    }
}
