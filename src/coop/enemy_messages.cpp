/*
 * Carries a machine's place from one device to its copy on another, and lists the messages about
 * enemies and bosses with their numbers. Send names the machine by its scene ID, by which Process
 * finds the local copy and moves it. Where the list has a third argument, it names the side that
 * acts.
 */
#include "coop/enemy_messages.h"

#include "coop/torvex_multiplayer.h"
#include "hazards/fire_cannon_01.h"
#include "world/persistent_object.h"

void MachineSyncMessage::Send(const PersistentObject& persistentObject) {
    SendValues(persistentObject.SceneUniqueObjectID, persistentObject.Position());
}

void MachineSyncMessage::Process() {
    constexpr float kJustShot = 0.2f; // seconds
    const Ref<PersistentObject> machine = TorvexMultiplayer::GetPersistentObjectFromID(persistentObjectID);
    // Both checks come before any change, so an unknown ID, NaN or infinity leaves the machine as
    // it was.
    if (!machine || !std::isfinite(position.x) || !std::isfinite(position.y)) return;
    // A cannon's clock at 1.5 goes back to 0, but one at 0.1 runs on, because it has just
    // restarted by itself.
    if (const auto cannon = machine->GetComponent<FireCannon_01>(); cannon && cannon->currentTime > kJustShot)
        cannon->currentTime = 0;
    machine->SetPosition(position);
}

MESSAGE(ObjectPositionMessage, 1)
MESSAGE(EnemyKilledMessage, 5)
MESSAGE(SpiderJumpMessage, 36)
MESSAGE(SpiderLandMessage, 37)
MESSAGE(SpiderWalkingMessage, 39)
MESSAGE(PlayerPositionMessage, 42)
MESSAGE(MachineSyncMessage, 44, ActsOn::Client)
MESSAGE(BossFightStartedMessage, 51)
MESSAGE(BossStateChangedMessage, 52, ActsOn::Client)
MESSAGE(EnemyTargetChangedMessage, 53, ActsOn::Client)
MESSAGE(CircularMovementSyncMessage, 54, ActsOn::Client)
MESSAGE(HeadAnimationSyncMessage, 55, ActsOn::Client)
MESSAGE(RandomValuesMessage, 56, ActsOn::Client)
MESSAGE(AssignObjectIDMessage, 57, ActsOn::Client)
MESSAGE(MakeEliteMessage, 64, ActsOn::Client)
MESSAGE(FinalBossFightProgressMessage, 66, ActsOn::Client)
MESSAGE(DoorsEnemyExitMessage, 89)
MESSAGE(ChosenBossFirearmMessage, 90, ActsOn::Client)
MESSAGE(ChosenPathPointMessage, 92, ActsOn::Client)
MESSAGE(BossFightClientClickedMessage, 96, ActsOn::Host)
MESSAGE(RandomSpawnMessage, 97, ActsOn::Client)
MESSAGE(TankPathSyncMessage, 101, ActsOn::Client)
