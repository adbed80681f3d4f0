/*
 * Runs a rail boss whose main turret follows the player while a cannon and side rockets fire
 * straight ahead of themselves. Update turns the turret and then settles canShoot from the
 * carriage's place on the rails. Behind the scene the flag is cleared at once; in the open a
 * routine gives it back after a delay. The flag isDelaying links the two, so that Update does not
 * start a routine in each frame of the wait.
 */
#include "bosses/boss_state_machine_2.h"
#include "bosses/move_to_point.h"
#include "combat/firearm.h"
#include "engine/audio/sound_event_emitter.h"

// A gun carriage whose rails lead through the rock. It holds its fire in there, and for a moment after it comes out.
class BossRail01StateMachine : public BossStateMachine2 {
    static constexpr float kQuietAfterTunnel = 1.5f; // seconds

public:
    Ref<SceneObject> mainTurret;        // points left at rest
    // At 40 degrees a second a quarter turn takes 2.25 seconds, and that lag is the player's
    // chance to get out of the line of fire.
    float mainTurretRotationSpeed = 40; // degrees a second
    Ref<MoveToPoint> moveToPoint;
    std::vector<Ref<Firearm>> mainCannonFirearms, sideRocketsFirearms;
    std::vector<Ref<SceneObject>> mainCannonSecondFirePoints, sideRocketsSecondFirePoints;
    int mainCannonBulletMinSpeed = 22, rocketMinSpeed = 18;
    Ref<SoundEventEmitter> cannonShotEventEmitter, rocketsEventEmitter;
    FIELDS(mainTurret, mainTurretRotationSpeed, moveToPoint, mainCannonFirearms, mainCannonSecondFirePoints,
           mainCannonBulletMinSpeed, sideRocketsFirearms, sideRocketsSecondFirePoints, rocketMinSpeed,
           cannonShotEventEmitter, rocketsEventEmitter)

    void Start() override {
        AddTwice<StateInactive>(*this);
        Add<StateShooting>(*this, Volleys{.firearms = mainCannonFirearms,
                                          .aimType = Volleys::AimType::InFrontOfSelf,
                                          .secondFirePoints = mainCannonSecondFirePoints,
                                          .minNumBulletsInRow = 1,
                                          .minSpeed = mainCannonBulletMinSpeed,
                                          .shotSoundEventEmitter = cannonShotEventEmitter});
        Add<StateShooting2>(*this, Volleys{.firearms = sideRocketsFirearms,
                                           .shootingType = Volleys::ShootingType::SingleFirearmSequence,
                                           .aimType = Volleys::AimType::InFrontOfSelf,
                                           .secondFirePoints = sideRocketsSecondFirePoints,
                                           .minNumBulletsInRow = 1,
                                           .minSpeed = rocketMinSpeed,
                                           .shotSoundEventEmitter = rocketsEventEmitter});
        BossStateMachine2::Start();
    }

    void Update() override {
        BossStateMachine2::Update();
        FirearmToPlayerRotation(*mainTurret, mainTurretRotationSpeed);
        // This runs in every frame and so governs canShoot: if other code clears the flag while
        // the carriage is in the open, the routine sets it again once its wait is over.
        if (moveToPoint->isBehindScene)
            canShoot = false;
        else if (!canShoot && !isDelaying)
            StartRoutine(DelayShootWhileBehindScene());
    }

    // The dying boss must not roll into the rock and spill its ink there.
    void OnKill() override {
        BossStateMachine2::OnKill();
        moveToPoint->SetEnabled(false);
    }

private:
    Routine DelayShootWhileBehindScene() {
        // Raised before the wait and lowered after canShoot is settled. If the carriage is back in
        // the rock by then, canShoot stays false, and Update can start a new wait when it comes
        // out.
        isDelaying = true;
        co_await Seconds(kQuietAfterTunnel);
        canShoot = !moveToPoint->isBehindScene; // it may have turned straight back
        isDelaying = false;
    }

    bool isDelaying = false;
};
COMPONENT(BossRail01StateMachine)
