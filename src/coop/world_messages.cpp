/*
 * Sends changes in the world to the other device and carries some of them out there. Places travel
 * as positions or grid cells, because a pointer means nothing on another device. The handlers here
 * search the active scene for their own counterpart, so its room must be loaded first; without a
 * match they do nothing.
 */
#include "coop/world_messages.h"

#include "common/current.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "world/level.h"
#include "world/level_entrance.h"
#include "world/variants/replace_prefab.h"

// Each number is the type's place in TorvexMultiplayer::MessageType, counted from 0, so a type
// inserted there shifts all later ones.
MESSAGE(EntranceEnteredMessage, 38, ActsOn::Client)
MESSAGE(FastTravelMessage, 41)
MESSAGE(ChangeLevelSettingMessage, 61, ActsOn::Client)
MESSAGE(ToggleStoryLevelMessage, 65, ActsOn::Client)
MESSAGE(ViewingMapMessage, 69)
MESSAGE(ActiveWavePointMessage, 70, ActsOn::Client)
MESSAGE(PreInstantiateEnemiesWavePointMessage, 71, ActsOn::Client)
MESSAGE(ConsumableSpawnedMessage, 77, ActsOn::Client)
MESSAGE(SketchTrapEndMessage, 78, ActsOn::Client)
MESSAGE(NextWorldWaitingForRewardsMessage, 82, ActsOn::Client)
MESSAGE(ReplaceW03LaserTrapsMessage, 88, ActsOn::Client)
MESSAGE(FirstNpcAppearanceMessage, 98, ActsOn::Client)
MESSAGE(OnStartSpawnMessage, 100, ActsOn::Client)
MESSAGE(DropCollecitbleMessage, 103, ActsOn::Client)

void EntranceEnteredMessage::Send(const Component& levelEntrance) {
    SendValues(levelEntrance.Position());
}
void EntranceEnteredMessage::Process() {
    // The length is squared: an offset of (0.6, 0.6) gives 0.72 and matches, (1, 0) doesn't. Only
    // the first match is entered.
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active()))
        if ((Vec2(entrance->Position()) - entrancePosition).LengthSquared() < 1) return entrance->EnterEntrance();
}
void ReplaceW03LaserTrapsMessage::Process() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    // Set before the loop, so that each Start runs with the new value on the room.
    room->replaceLaserTraps = replaceLaser;
    for (const Ref<OnLevelPrefabReplacement>& trap : FindAllIn<OnLevelPrefabReplacement>(Scenes::Active()))
        trap->Start();
}
void FastTravelMessage::Send(const Level& targetLevel, Vec2 entrancePosition) {
    SendValues(targetLevel.gridPosition.x, targetLevel.gridPosition.y, entrancePosition);
}

void FirstNpcAppearanceMessage::Process() {
    constexpr float kWithin = 3; // units
    // Nothing returns early here, so every shop in range is flagged.
    for (const Ref<PackageGunlordShop>& shop : FindAllIn<PackageGunlordShop>(Scenes::Active()))
        if (Vec2(shop->Position() - position).Length() < kWithin) shop->enableFirstNpcAppearance = true;
}
