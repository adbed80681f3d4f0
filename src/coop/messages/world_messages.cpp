#include "coop/messages/world_messages.h"

#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "engine/log.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "ui/gameplay_tools.h"
#include "world/level.h"
#include "world/level_entrance.h"
#include "world/variants/replace_prefab.h"
#include "world/world.h"

MESSAGE(ItemCollectedMessage, 14, ActsOn::Client)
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

namespace {
// True from the moment the page is left until the next one is there.
bool IsBetweenPages() {
    const World& world = *World::FindInstance();
    return !world.currentLevel || world.goingToNextWorld;
}

Ref<LevelEntrance> FindEntranceAt(Vec2 place) {
    for (const Ref<LevelEntrance>& entrance : FindAllIn<LevelEntrance>(Scenes::Active())) {
        const bool isThere = (Vec2(entrance->Position()) - place).LengthSquared() < 1; // within a unit
        if (isThere) return entrance;
    }
    return nullptr;
}

// Returns an item close to that place. People are items, too.
Ref<InteractableItem> FindItemNear(Vec3 place) {
    constexpr float kWithin = 3; // units
    Ref<InteractableItem> found;
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active()))
        if ((item->Position() - place).Length() < kWithin) found = item;
    return found;
}
}

void EntranceEnteredMessage::Send(const Component& levelEntrance) {
    SendValues(levelEntrance.Position());
}
// The host's heroes leave the room here, and this client's go with them.
void EntranceEnteredMessage::Process() {
    if (IsBetweenPages()) return LogWarning("The host leaves a room between two pages");
    const Ref<LevelEntrance> entrance = FindEntranceAt(entrancePosition);
    if (!entrance) return LogWarning("The host leaves through an entrance that isn't here");
    entrance->EnterEntrance();
    const bool leadsToNextRoom = bool(entrance->loadedLevel);
    if (leadsToNextRoom) TorvexMultiplayer::Get()->ReadOnInNextRoom(); // what the host says now is about that one
}

void NextWorldWaitingForRewardsMessage::Process() {
    if (IsBetweenPages()) return LogWarning("The host waits for rewards between two pages");
    World::FindInstance()->waitingForRewardsCollection = true;
}

// The host goes into the page's story room, or back out of it if it is there, and this client does the same.
void ToggleStoryLevelMessage::Process() {
    World& world = *World::FindInstance();
    if (IsBetweenPages() || !world.storyLevel) return LogWarning("The host goes to a story room that isn't here");
    if (const Ref<InteractableItemUI> window = InteractableItemUI::Shown()) window->ExitUI(); // the host has read on
    world.StartRoutine(GameplayTools::FadeIntoOtherRoom([] { World::FindInstance()->ToggleStoryLevel(); }));
}

// A room has one of two kinds of laser traps, and the host has rolled which. On this client the first kind stands
// already. Each of these traps looks once more, as at its start, whether the other kind has to take its place.
void ReplaceW03LaserTrapsMessage::Process() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (!room) return;
    room->replaceLaserTraps = replaceLaser;
    for (const Ref<OnLevelPrefabReplacement>& trap : FindAllIn<OnLevelPrefabReplacement>(Scenes::Active()))
        trap->Start();
}

void FastTravelMessage::Send(const Level& targetLevel, Vec2 entrancePosition) {
    SendValues(targetLevel.gridPosition.x, targetLevel.gridPosition.y, entrancePosition);
}

// On the host the gunlord of the epilogue introduces herself. Here she will do the same when her shop opens.
void FirstNpcAppearanceMessage::Process() {
    const Ref<InteractableItem> person = FindItemNear(position);
    PackageGunlordShop* gunlord = person ? As<PackageGunlordShop>(person.Get()) : nullptr;
    if (gunlord) gunlord->enableFirstNpcAppearance = true;
}
