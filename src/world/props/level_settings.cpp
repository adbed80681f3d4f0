#include "world/props/level_settings.h"

#include "combat/damageable_object_enemy.h"
#include "combat/projectiles/ammo.h"
#include "common/current.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "engine/log.h"
#include "hazards/platforms/moving_platform.h"
#include "hazards/sketch_level_trap.h"
#include "npcs/interactable_item.h"
#include "world/rooms/enemy_count.h"
#include "world/variants/choose_variant.h"
#include "world/variants/replace_prefab.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

namespace {
using Setting = ChangeLevelSettingMessage::LevelSettingType;

void Tell(Setting setting) {
    const Vec2 cell = CurrentRoom()->gridPosition;
    ChangeLevelSettingMessage::Send(setting, Round(cell.x), Round(cell.y));
}

// Applies a setting, which the room remembers for a client who comes later.
void Decide(Setting setting) {
    Tell(setting);
    std::vector<int>& decided = CurrentRoom()->toForceGameplaySettingType;
    std::erase(decided, int(setting)); // a stored room has it from last time
    decided.push_back(int(setting));
}

void SwitchVariant(LevelSettings& settings, bool active, const std::vector<Ref<SceneObject>>& shown,
                   const std::vector<Ref<SceneObject>>& hidden) {
    ShowAll(hidden, !active);
    ShowAll(shown, active);
    if (!active) return;
    if (CurrentRoom()->hasNPC == NPCType::None) // whoever waited here has left
        for (const Ref<SceneObject>& object : shown)
            if (const Ref<RoomHost> host = object ? object->GetComponentInChildren<RoomHost>(kInactiveToo) : nullptr)
                host->Object().SetActive(false);
    settings.ForceDisableSaws();
    settings.SetDisableGameplays();
}

// The enemies were counted when the heroes came in, and a sketch trap waits for that count to reach 0.
void RemoveEnemies(Level& room, std::vector<Ref<DamageableObjectEnemy>> enemies) {
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) {
        if (!enemy) continue;
        if (std::erase(room.enemiesOnLevel, enemy)) HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
        ForgetMeeting(*enemy);
        DestroyEnemyNow(*enemy);
    }
    ShowEnemiesInRoom();
}

// Some enemies have just been hidden to make way, and were counted before that.
void ClearForPeace(Level& room) {
    RemoveEnemies(room, FindAllIn<DamageableObjectEnemy>(Scenes::Active(), Inactive::Include));
    for (const Ref<Ammo>& shot : FindAllIn<Ammo>(Scenes::Active())) shot->Object().SetActive(false);
}
}

void LevelSettings::Start() {
    Level& room = *CurrentRoom();
    room.isSketchPossible = isSketchVersionPossible;
    ShowAll(storyEventEnableGroup, false);
    ChangeGp();
    halfSketchGraphic = Object().FindChild("__SKETCH_V01");
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active(), Inactive::Include))
        item->levelSettings = *this;
    if (room.hasNPC == NPCType::General || room.hasNPC == NPCType::MrScrivo) ClearForPeace(room);
}

void LevelSettings::Update() {
    if (const auto room = CurrentRoom(); room && halfSketchGraphic)
        halfSketchGraphic->SetActive(room->isHalfSketchActive);
}

void LevelSettings::ChangeGp() {
    Level& room = *CurrentRoom();
    if (TorvexMultiplayer::IsClient()) {
        for (int setting : room.toForceGameplaySettingType)
            ChangeLevelSettingMessage::ForceLevelSettings(Setting(setting), false);
        return;
    }

    // A room with a challenge shows it to whoever starts the game there. Other rooms keep their saws.
    const bool isOpen = !GameData::FindInstance()->challenges[Index(challenge)].isCompleted;
    const bool isTriedOut = room.isEditorStartingLevel && challenge != GameData::ChallengeType::None;
    if (isTriedOut) {
        room.hasNPC = NPCType::General;
        room.hasPackage = true;
    }
    const bool hasChallenge = (room.hasNPC == NPCType::General && isOpen) || isTriedOut;
    Decide(hasChallenge ? Setting::Challenge : Setting::NoChallenge);
    SetGeneralGameplayVariant(hasChallenge);

    const bool hasStory = (room.hasNPC == NPCType::MrScrivo || room.isMrScrivoStoryLevel) && storyEventActive;
    Decide(hasStory ? Setting::Story : Setting::NoStory);
    SetStoryGameplayVariant(hasStory);

    if (isSketchVersionPossible && room.isSketchTrapLevel && !room.isDarkLevel) {
        Decide(Setting::CreateSketchTrap);
        SetSketchTrapActive();
    }

    // In a stored run this is a room whose event is over, unless its sketch trap is yet to come.
    if (!World::FindInstance()->worldLoadedFromSave || !room.disableGameplays || room.isSketchTrapLevel) return;
    if (challenge != GameData::ChallengeType::None) Decide(Setting::Challenge); // the course stays, for a friend too
    SetGeneralGameplayVariant(true);
    SetStoryGameplayVariant(true);
    RemoveEnemies(room, room.enemiesOnLevel);
}

void LevelSettings::SetGeneralGameplayVariant(bool active) {
    SwitchVariant(*this, active, challengeEnableObjects, challengeDisableObjects);
}

void LevelSettings::SetStoryGameplayVariant(bool active) {
    SwitchVariant(*this, active, storyEventEnableGroup, storyEventDisableGroup);
}

// Lifts follow paths too, but the way through the room may need them. A challenge keeps its own saws.
void LevelSettings::ForceDisableSaws() {
    const auto isOfChallenge = [this](const SceneObject& saw) {
        return std::ranges::any_of(challengeEnableObjects,
                                   [&](const auto& group) { return group && saw.IsBelow(*group); });
    };
    if (const Ref<Scene> scene = CurrentRoom()->loadedScene)
        for (const Ref<ReplaceFollowPathObject>& saw : FindAllIn<ReplaceFollowPathObject>(*scene))
            if (saw && !saw->GetComponent<MovingPlatform>() && !isOfChallenge(saw->Object())) DestroyNow(saw->Object());
}

void LevelSettings::SetDisableGameplays() {
    CurrentRoom()->disableGameplays = true;
}

void LevelSettings::SetSketchTrapActive() {
    if (trapCreated) return;
    const int world = World::FindInstance()->worldIndex;
    SetDisableGameplays();
    trapCreated = true;
    if (world >= kEpilogue) return;
    sketchLevelTrap = Instantiate(Templates::Find(Join("W0", world + 1, "_SketchLevelTrap")), Object());
    StartLastingRoutine(TrapPlayerInSketch());
}

Routine LevelSettings::TrapPlayerInSketch() {
    co_await EndOfFrame();
    const Ref<SketchLevelTrap> trap = sketchLevelTrap->GetComponent<SketchLevelTrap>();
    auto hasPoints = [&] { return trap && !trap->waveSystemSpawnPoints.empty(); };
    auto mayStart = [&] {
        if (TorvexMultiplayer::IsClient() || !hasPoints()) return fromMessageActivatedTrap;
        return CurrentRoom()->sketchTrapInstantStart ||
               SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] == 0;
    };
    while (!mayStart()) co_await NextFrame();
    if (!hasPoints()) co_return;
    if (TorvexMultiplayer::IsHost()) Tell(Setting::SketchTrapActive);
    isMimicTrapPackagePossible = isSkullTrapPackagePossible = false;
    sketchLevelTrap->SetActive(true);
}

// Warns of the main boss, and so only stays in the last room before its page.
class BossMainWarningSign : public Component {
public:
    void Start() override {
        const World& world = *World::FindInstance();
        if (world.currentLevel->getBorders() != Vec2(1, -1) || world.worldSubIndex != kMainBossPage - 1)
            Destroy(Object());
    }
};

COMPONENT(LevelSettings)
COMPONENT(RoomHost)
COMPONENT(BossMainWarningSign)
