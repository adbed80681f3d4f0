#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "coop/messages/world_messages.h"
#include "devtools/developer_tools.h"
#include "world/props/level_settings.h"
#include "world/rooms/enemy_count.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
void RemoveChallenge(LevelSettings& settings) {
    settings.SetGeneralGameplayVariant(/*active=*/false);
}
void RemoveStory(LevelSettings& settings) {
    settings.SetStoryGameplayVariant(/*active=*/false);
}
void RemoveChallengeAndStory(LevelSettings& settings) {
    RemoveChallenge(settings);
    RemoveStory(settings);
}

void DestroyEnemiesAndTheirPlaces(const Scene& scene) {
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(scene, Inactive::Include)) {
        if (!enemy) continue; // it went with another one
        ForgetMeeting(*enemy);
        DestroyEnemyNow(*enemy);
    }
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(scene, Inactive::Include))
        if (place) DestroyNow(place->Object());
}

// Keeps the setting in its room until the client comes there. The world notes which room the host has told of last,
// because only that one is set up then (see ApplyHostsDecisions).
void KeepForEntry(int gridX, int gridY, int setting) {
    World& world = *World::FindInstance();
    world.toForceGameplaySettingLevelGridPosition = {float(gridX), float(gridY)};
    const World::Room room = world.levelsGrid.Has(gridX, gridY) ? world.levelsGrid.At(gridX, gridY) : nullptr;
    if (room) room->toForceGameplaySettingType.push_back(setting);
}

void DrawInPencil() {
    DeveloperTools::EnableSketchSetting(/*withEnemies=*/false, /*forceActive=*/true);
}

void ClearForChallenge(LevelSettings& settings, const Level& room) {
    settings.SetGeneralGameplayVariant(/*active=*/true);
    DestroyEnemiesAndTheirPlaces(*room.loadedScene);
}

// A piece of the story is told in a room without enemies, and in other colours. The author's room turns to pencil for
// his, but only when the heroes come in.
void ClearForStory(LevelSettings& settings, Level& room, bool areHeroesComingIn) {
    room.AddSketchLevelColor();
    settings.SetStoryGameplayVariant(/*active=*/true);
    DestroyEnemiesAndTheirPlaces(*room.loadedScene);
    if (areHeroesComingIn && room.hasNPC == NPCType::MrScrivo) DrawInPencil();
}
}

// The host has decided how the room that it is in is set up, and this client does the same. It may already be there, or
// still be on its way. So it follows the decision at once, and once more when it enters the room.
void ChangeLevelSettingMessage::Process() {
    const LevelSettingType type{levelSettingType};
    if (NameOf(type).empty()) throw GameError(Join("there is no room setting ", levelSettingType));
    KeepForEntry(gridPositionX, gridPositionY, levelSettingType);
    ForceLevelSettings(type, /*forceSketch=*/false); // that comes when the client enters the room
}

// Sets up the current room as the host has decided in one point: about the General's challenge, a piece of the story, a
// half that is drawn in pencil, or a sketch trap. `forceSketch` is true when the heroes come in.
void ChangeLevelSettingMessage::ForceLevelSettings(LevelSettingType type, bool forceSketch) {
    const Ref<LevelSettings> settings = FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include);
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!settings || !room) return;
    switch (type) {
    case LevelSettingType::NotSet: RemoveChallengeAndStory(*settings); break;
    case LevelSettingType::Challenge: ClearForChallenge(*settings, *room); break;
    case LevelSettingType::NoChallenge: RemoveChallenge(*settings); break;
    case LevelSettingType::Story: ClearForStory(*settings, *room, forceSketch); break;
    case LevelSettingType::NoStory: RemoveStory(*settings); break;
    case LevelSettingType::HalfSketch: room->isHalfSketchActive = true; break;
    case LevelSettingType::NoHalfSketch: room->isHalfSketchActive = false; break;
    case LevelSettingType::CreateSketchTrap: settings->SetSketchTrapActive(); break;           // waits to be sprung
    case LevelSettingType::SketchTrapActive: settings->fromMessageActivatedTrap = true; break; // springs it
    }
}
