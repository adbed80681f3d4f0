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
    for (const Ref<DamageableObjectEnemy>& enemy : FindAllIn<DamageableObjectEnemy>(scene, Inactive::Include))
        if (enemy) {
            ForgetMeeting(*enemy);
            DestroyEnemyNow(*enemy);
        }
    for (const Ref<ReplaceableEnemy>& place : FindAllIn<ReplaceableEnemy>(scene, Inactive::Include))
        if (place) DestroyNow(place->Object());
}
}

void ChangeLevelSettingMessage::Process() {
    const LevelSettingType type{levelSettingType};
    if (NameOf(type).empty()) throw GameError(Join("there is no room setting ", levelSettingType));
    World& world = *World::FindInstance();
    world.toForceGameplaySettingLevelGridPosition = {float(gridPositionX), float(gridPositionY)};
    if (world.levelsGrid.Has(gridPositionX, gridPositionY))
        if (const World::Room room = world.levelsGrid.At(gridPositionX, gridPositionY))
            room->toForceGameplaySettingType.push_back(levelSettingType);
    ForceLevelSettings(type, false);
}

void ChangeLevelSettingMessage::ForceLevelSettings(LevelSettingType type, bool forceSketch) {
    using enum LevelSettingType;
    const Ref<LevelSettings> settings = FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include);
    const std::shared_ptr<Level> current = CurrentRoom();
    if (!settings || !current) return;
    Level& room = *current;
    if (type == Story) room.AddSketchLevelColor();
    if (type == NotSet || type == Challenge || type == NoChallenge)
        settings->SetGeneralGameplayVariant(type == Challenge);
    if (type == NotSet || type == Story || type == NoStory) settings->SetStoryGameplayVariant(type == Story);
    if (type == Challenge || type == Story) DestroyEnemiesAndTheirPlaces(*room.loadedScene);
    if (type == Story && forceSketch && room.hasNPC == NPCType::MrScrivo)
        DeveloperTools::EnableSketchSetting(false, true);
    if (type == HalfSketch || type == NoHalfSketch) room.isHalfSketchActive = type == HalfSketch;
    if (type == CreateSketchTrap) settings->SetSketchTrapActive();
    if (type == SketchTrapActive) settings->fromMessageActivatedTrap = true;
}
