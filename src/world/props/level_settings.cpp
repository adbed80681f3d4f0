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

void TellClient(const Level& room, Setting setting) {
    const Vec2 cell = room.gridPosition;
    ChangeLevelSettingMessage::Send(setting, Round(cell.x), Round(cell.y));
}

// Lets a client set the room up in the same way. One who plays now is told at once. One who comes later gets all such
// decisions with the room, which keeps them in `toForceGameplaySettingType`.
void ShareWithClient(Level& room, Setting setting) {
    TellClient(room, setting);
    std::vector<int>& decisions = room.toForceGameplaySettingType;
    std::erase(decisions, int(setting)); // a stored room has it from last time
    decisions.push_back(int(setting));
}

// Hides the General and the narrator, who are among the objects of their event.
void HidePeople(const std::vector<Ref<SceneObject>>& objects) {
    for (const Ref<SceneObject>& object : objects) {
        const Ref<RoomHost> person = object ? object->GetComponentInChildren<RoomHost>(kInactiveToo) : nullptr;
        if (person) person->Object().SetActive(false);
    }
}

// Gives the room to an event, which shows its own objects in place of others, or leaves the room without the event.
void SwitchEvent(LevelSettings& settings, bool takesPlace, const std::vector<Ref<SceneObject>>& objectsOfEvent,
                 const std::vector<Ref<SceneObject>>& objectsWithout) {
    ShowAll(objectsWithout, !takesPlace);
    ShowAll(objectsOfEvent, takesPlace);
    if (!takesPlace) return;
    const bool isOver = CurrentRoom()->hasNPC == NPCType::None; // whoever waited here has left
    if (isOver) HidePeople(objectsOfEvent);
    settings.ForceDisableSaws();
    settings.SetDisableGameplays();
}

// Removes these enemies from the room, and from the statistic of those that are still to be killed in it, for which a
// sketch trap waits. The list is a copy, because it may be the room's own.
void RemoveEnemies(Level& room, std::vector<Ref<DamageableObjectEnemy>> enemies) {
    for (const Ref<DamageableObjectEnemy>& enemy : enemies) {
        if (!enemy) continue;
        const bool wasCounted = std::ranges::count(room.enemiesOnLevel, enemy) != 0;
        if (wasCounted) HeroStats::DecrementStat(StatsNames::EnemiesInRoom);
        std::erase(room.enemiesOnLevel, enemy);
        ForgetMeeting(*enemy);
        DestroyEnemyNow(*enemy);
    }
    ShowEnemiesInRoom();
}

// Asks whether the trap has places at which its enemies come.
bool HasSpawnPoints(const Ref<SketchLevelTrap>& trap) {
    return trap && !trap->waveSystemSpawnPoints.empty();
}

// Nobody fights where the General or the narrator waits.
bool IsRoomOfPeace(const Level& room) {
    return room.hasNPC == NPCType::General || room.hasNPC == NPCType::MrScrivo;
}

// For a room of a stored run. There every event is over, except for a sketch trap, which is yet to come.
bool HasFinishedEvent(const Level& room) {
    const bool hasEvent = room.disableGameplays; // which stands in place of the usual gameplay
    return hasEvent && !room.isSketchTrapLevel;
}

void BringGeneral(Level& room) {
    room.hasNPC = NPCType::General;
    room.hasPackage = true;
}

// Removes the room's enemies, also those that have just been hidden to make way for whoever waits here.
void ClearForPeace(Level& room) {
    RemoveEnemies(room, FindAllIn<DamageableObjectEnemy>(Scenes::Active(), Inactive::Include));
    for (const Ref<Ammo>& shot : FindAllIn<Ammo>(Scenes::Active())) shot->Object().SetActive(false);
}

// A client sets the room up as its host has decided.
void RepeatDecisionsOfHost(const Level& room) {
    for (const int decided : room.toForceGameplaySettingType)
        ChangeLevelSettingMessage::ForceLevelSettings(
            Setting(decided), /*forceSketch=*/false); // that comes when the client enters the room
}

// The room's packages ask its settings what they may be: which challenge, or whether a trap.
void IntroduceToItems(LevelSettings& settings) {
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(Scenes::Active(), Inactive::Include))
        item->levelSettings = settings;
}

bool IsBelowAny(const std::vector<Ref<SceneObject>>& groups, const SceneObject& object) {
    return std::ranges::any_of(groups, [&](const auto& group) { return group && object.IsBelow(*group); });
}
}

// Called once, when the room's scene starts. Sets the room up for its event, if it has one.
void LevelSettings::Start() {
    Level& room = *CurrentRoom();
    room.isSketchPossible = isSketchVersionPossible;
    halfSketchGraphic = Object().FindChild("__SKETCH_V01"); // pencil that creeps in from the edges

    ShowAll(storyEventEnableGroup, /*isShown=*/false); // until ChangeGp finds that the story is told here
    ChangeGp();
    IntroduceToItems(*this);
    if (IsRoomOfPeace(room)) ClearForPeace(room); // also of what ChangeGp has shown or hidden
}

void LevelSettings::Update() {
    const std::shared_ptr<Level> room = CurrentRoom();
    if (room && halfSketchGraphic) halfSketchGraphic->SetActive(room->isHalfSketchActive);
}

// Sets up the room's gameplay, or "Gp": an event, or else the enemies with which the room was drawn.
void LevelSettings::ChangeGp() {
    Level& room = *CurrentRoom();
    if (TorvexMultiplayer::IsClient())
        RepeatDecisionsOfHost(room);
    else
        DecideEvents(room);
}

// Most rooms have no event. One that has shows it in place of the enemies with which it was drawn.
void LevelSettings::DecideEvents(Level& room) {
    DecideChallenge(room);
    DecideStory(room);
    DecideSketchTrap(room);

    const bool isOfStoredRun = World::FindInstance()->worldLoadedFromSave;
    if (isOfStoredRun && HasFinishedEvent(room)) RestoreFinishedEvent(room);
}

// The General's challenge takes place until it has been won, or whenever somebody starts the game here to try it.
void LevelSettings::DecideChallenge(Level& room) {
    const bool isTriedOut = room.isEditorStartingLevel && challenge != GameData::ChallengeType::None;
    if (isTriedOut) BringGeneral(room); // without whom the challenge would count as over
    const bool isWon = GameData::FindInstance()->challenges[Index(challenge)].isCompleted;
    const bool takesPlace = room.hasNPC == NPCType::General && (isTriedOut || !isWon);
    ShareWithClient(room, takesPlace ? Setting::Challenge : Setting::NoChallenge);
    SetGeneralGameplayVariant(takesPlace);
}

// The author tells a piece of the story in his room, if the room was drawn with an event for that.
void LevelSettings::DecideStory(Level& room) {
    const bool isToldHere = room.hasNPC == NPCType::MrScrivo || room.isMrScrivoStoryLevel;
    const bool hasStory = isToldHere && storyEventActive;
    ShareWithClient(room, hasStory ? Setting::Story : Setting::NoStory);
    SetStoryGameplayVariant(hasStory);
}

// A sketch trap comes where the page has put one, if the room can be drawn in pencil and isn't dark.
void LevelSettings::DecideSketchTrap(Level& room) {
    const bool isTrapHere = isSketchVersionPossible && room.isSketchTrapLevel && !room.isDarkLevel;
    if (!isTrapHere) return;
    ShareWithClient(room, Setting::CreateSketchTrap);
    SetSketchTrapActive();
}

// Sets the room of a stored run up as its event has left it: without enemies, but with the objects of the event. Which
// event it was isn't stored, so both get the room, and show what they have there.
void LevelSettings::RestoreFinishedEvent(Level& room) {
    const bool hasChallenge = challenge != GameData::ChallengeType::None;
    if (hasChallenge) ShareWithClient(room, Setting::Challenge);
    SetGeneralGameplayVariant(/*active=*/true);
    SetStoryGameplayVariant(/*active=*/true);
    RemoveEnemies(room, room.enemiesOnLevel);
}

// The General's challenge gets the room, or leaves it alone.
void LevelSettings::SetGeneralGameplayVariant(bool active) {
    SwitchEvent(*this, active, challengeEnableObjects, challengeDisableObjects);
}

// A piece of the story gets the room, or leaves it alone.
void LevelSettings::SetStoryGameplayVariant(bool active) {
    SwitchEvent(*this, active, storyEventEnableGroup, storyEventDisableGroup);
}

// Destroys saws and whatever else runs along a path, because an event has no room for them. Lifts stay, and so does
// what belongs to the challenge itself.
void LevelSettings::ForceDisableSaws() {
    const Ref<Scene> scene = CurrentRoom()->loadedScene;
    if (!scene) return;
    for (const Ref<ReplaceFollowPathObject>& runner : FindAllIn<ReplaceFollowPathObject>(*scene)) {
        const bool isGone = !runner; // destroyed with another one, of which it was a part
        if (isGone) continue;
        const bool isLift = bool(runner->GetComponent<MovingPlatform>()); // the way through the room may need it
        const bool isOfChallenge = IsBelowAny(challengeEnableObjects, runner->Object());
        if (!isLift && !isOfChallenge) DestroyNow(runner->Object());
    }
}

// Marks the room as taken by an event, which disables the enemies with which it was drawn.
void LevelSettings::SetDisableGameplays() {
    CurrentRoom()->disableGameplays = true;
}

// Makes the room's sketch trap, once. TrapPlayerInSketch then waits for the moment in which it springs.
void LevelSettings::SetSketchTrapActive() {
    if (trapCreated) return;
    trapCreated = true;
    SetDisableGameplays(); // marks the room as taken by an event
    const int book = World::FindInstance()->worldIndex;
    const bool hasTemplate = book < kEpilogue;
    if (!hasTemplate) return;
    sketchLevelTrap = Instantiate(Templates::Find(Join("W0", book + 1, "_SketchLevelTrap")), Object());
    StartLastingRoutine(TrapPlayerInSketch());
}

// Waits until the trap may spring, and springs it.
Routine LevelSettings::TrapPlayerInSketch() {
    co_await EndOfFrame(); // the trap has to set itself up first
    const Ref<SketchLevelTrap> trap = sketchLevelTrap->GetComponent<SketchLevelTrap>();
    while (!MaySketchTrapStart(trap)) co_await NextFrame();
    const bool canTrapFight = HasSpawnPoints(trap); // a client may have no place for its enemies
    if (canTrapFight) SpringSketchTrap();
}

void LevelSettings::SpringSketchTrap() {
    if (TorvexMultiplayer::IsHost()) TellClient(*CurrentRoom(), Setting::SketchTrapActive);
    isMimicTrapPackagePossible = false; // now the room's package can't turn out to be a trap, too
    isSkullTrapPackagePossible = false;
    sketchLevelTrap->SetActive(true); // it begins when it is switched on
}

// A client waits for its host's word. There the trap springs once the room's own enemies are dead.
bool LevelSettings::MaySketchTrapStart(const Ref<SketchLevelTrap>& trap) const {
    if (TorvexMultiplayer::IsClient()) return fromMessageActivatedTrap;
    if (!HasSpawnPoints(trap)) return false;
    const bool isRoomClear = SessionData::FindInstance()->heroStats[StatsNames::EnemiesInRoom] == 0;
    return CurrentRoom()->sketchTrapInstantStart || isRoomClear;
}

// Warns of the main boss, and so only stays in the last room before its page.
class BossMainWarningSign : public Component {
public:
    void Start() override {
        constexpr Vec2 kLowerRightCorner{1, -1};
        const World& world = *World::FindInstance();
        const bool isBossNext = world.worldSubIndex == kMainBossPage - 1;
        const bool isLastRoom = world.currentLevel->getBorders() == kLowerRightCorner;
        if (!isBossNext || !isLastRoom) Destroy(Object());
    }
};

COMPONENT(LevelSettings)
COMPONENT(RoomHost)
COMPONENT(BossMainWarningSign)
