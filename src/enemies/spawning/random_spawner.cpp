/*
 * Counts down, picks a point and a kind of enemy, starts an animation, and creates the enemy only
 * when that animation reaches its event. On the host the choice goes from ChooseSpawn to
 * EventTriggerAnimation and then out as a RandomSpawnMessage, whose Process enters the same
 * EventTriggerAnimation on the receiving side. The two chosen indexes link that call to
 * ReceiveEvent, so a new choice made before the event replaces the old one. The brood at death
 * takes another path: its size is drawn at the start, kept in the SyncedObject and read in
 * OnDestroyCustom.
 */
#include "common/current.h"
#include "coop/messages/enemy_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/run/session_data.h"
#include "core/synced_object.h"
#include "enemies/enemy_time.h"
#include "enemies/parts/flippable_object.h"
#include "enemies/shooters/random_direction_shooter.h"
#include "enemies/shooters/shooting_object.h"
#include "enemies/spawning/spawn_counted_on_scene.h"
#include "engine/animation/animator.h"
#include "engine/random.h"
#include "engine/render/particle_system.h"
#include "hero/platformer_character_2d.h"
#include "presentation/in_pencil.h"
#include "presentation/sound/sound_trigger.h"
#include "world/level.h"

// A nest. It lets out an enemy at each event "Spawn" of its animation, and a few more when it dies. The host decides
// when, which and where.
class RandomSpawner : public Component, public IAnimationEventListener, public IOnDestroy {
public:
    Ref<Animator> animator;
    std::vector<Ref<SceneObject>> templates, spawnsList; // the enemies, and the points where they appear
    float timeToSpawn = 3;                               // seconds
    // At 0 the timed spawning stops, even when `limitedObjects` is off and nothing is counted
    // down.
    int objectsInside = 10;
    bool limitedObjects = false;       // each spawn takes one from `objectsInside`
    Ref<ParticleSystem> spawnParticle; // a template
    Ref<SoundTrigger> soundOnSpawn;
    bool controlNumberOfObjectsInScene = false; // it waits while the room is full of SpawnCountedOnScene
    int maximumNumberOfObjectsPer1X1Grid = 10;
    int minNumberOfObjectsToSpawnOnDestroy = 0, maxNumberOfObjectsToSpawnOnDestroy = 0;
    std::vector<Ref<SceneObject>> onDestroySpawnPoints;
    bool headRotation = false;
    Ref<SceneObject> headTransform;
    FIELDS(animator, templates, timeToSpawn, objectsInside, limitedObjects, spawnsList, spawnParticle,
           controlNumberOfObjectsInScene, maximumNumberOfObjectsPer1X1Grid, minNumberOfObjectsToSpawnOnDestroy,
           maxNumberOfObjectsToSpawnOnDestroy, onDestroySpawnPoints, headRotation, headTransform, soundOnSpawn)
    NEEDS("animator parameters: Spawn", "animator events: Spawn")

    void Start() override {
        if (const auto self = GetComponent<SyncedObject>(); self && TorvexMultiplayer::IsHost())
            self->syncedRandomValues = {DrawLastBrood()}; // the other device gets it with the nest's id
        timeToSpawnNow = timeToSpawn;
        const std::shared_ptr<Level> room = CurrentRoom();
        const float cells = room ? room->gridSize.x * room->gridSize.y : 1;
        // The limit grows with the side of the room, not its area: at 10 per cell, a room of 2 by
        // 2 cells allows 20 enemies, not 40.
        maximumNumberOfObjectsOnScene = Round(std::sqrt(cells) * float(maximumNumberOfObjectsPer1X1Grid));
    }

    void Update() override {
        const bool blockSpawn =
            controlNumberOfObjectsInScene && SpawnCountedOnScene::ActiveCount() >= maximumNumberOfObjectsOnScene;
        // This runs on while the room is full, so an overdue spawn starts in the first frame that
        // has space again.
        timeToSpawnNow -= EnemyDelta();
        const bool spawnsNow = timeToSpawnNow <= 0 && objectsInside > 0 && !blockSpawn;
        if (spawnsNow) {
            if (animator && TorvexMultiplayer::IsHost()) ChooseSpawn();
            // Needed outside the host too: there nothing is chosen, and the countdown just starts
            // over while the message brings the choice.
            RestartAndHoldFire();
        } else if (const auto lobber = GetComponent<RandomDirectionShooter>()) {
            lobber->SetEnabled(true);
        }
        if (!GetComponent<ShootingObject>()) WatchNearestHero();
    }

    // Begins the spawn that the host has chosen.
    void EventTriggerAnimation(int spawnPointIdx, int templateIdx) {
        // The cast turns a negative index into a huge one, so one comparison rejects both ends; an
        // empty list rejects every index.
        if (size_t(spawnPointIdx) >= spawnsList.size() || size_t(templateIdx) >= templates.size()) return;
        chosenSpawnPointIdx = spawnPointIdx;
        chosenTemplateIdx = templateIdx;
        if (animator) animator->SetTrigger("Spawn");
        RestartAndHoldFire();
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Spawn") return;
        const Vec3 place = spawnsList.at(size_t(chosenSpawnPointIdx))->Position();
        Breed(templates.at(size_t(chosenTemplateIdx)), place);
        if (spawnParticle) Instantiate(spawnParticle, place);
        if (soundOnSpawn) soundOnSpawn->Play(Object());
        // Counted at the event, not at the choice, so an animation that never gets this far uses
        // up nothing.
        if (limitedObjects) --objectsInside;
    }

    void OnDestroyCustom() override {
        if (templates.empty() || onDestroySpawnPoints.empty()) return;
        const auto self = GetComponent<SyncedObject>();
        const int brood = self && !self->syncedRandomValues.empty() ? self->syncedRandomValues[0] : DrawLastBrood();
        for (int i = 0; i < std::min(brood, maxNumberOfObjectsToSpawnOnDestroy); ++i) {
            // The first enemies get a point each, in order; only the surplus shares. With 2 points
            // and a brood of 3, the third appears at either.
            const Ref<SceneObject>& point =
                i < ssize(onDestroySpawnPoints) ? onDestroySpawnPoints[size_t(i)] : RandomOf(onDestroySpawnPoints);
            Breed(RandomOf(templates), point->Position());
        }
    }

private:
    static void Breed(const Ref<SceneObject>& kind, Vec3 place) {
        const Ref<SceneObject> young = Instantiate(kind, place);
        if (IsSketchRoom()) DrawInPencil(*young);
    }

    // The bound is drawn anew before each enemy, which makes small broods the more likely.
    int DrawLastBrood() const {
        // The result stays within both bounds, since no draw is below the minimum or above the
        // maximum. For 0 to 3, the chance of 0 is 1/4, of 1 it is 3/4 * 1/2 = 3/8, and of 3 only
        // 3/32.
        int brood = 0;
        while (brood < Random(minNumberOfObjectsToSpawnOnDestroy, maxNumberOfObjectsToSpawnOnDestroy + 1)) ++brood;
        return brood;
    }

    void ChooseSpawn() {
        const int point = Random(0, int(spawnsList.size())), kind = Random(0, int(templates.size()));
        EventTriggerAnimation(point, kind);
        if (const auto synced = GetComponent<SyncedObject>()) RandomSpawnMessage::Send(*synced, point, kind);
    }

    void RestartAndHoldFire() {
        timeToSpawnNow = timeToSpawn;
        const Ref<ShootingObject> shooter = GetComponent<ShootingObject>();
        if (!shooter) return;
        shooter->canShoot = false;
        // Lasts until the next Update in which no spawn is due, which switches it on again.
        if (const auto lobber = GetComponent<RandomDirectionShooter>()) lobber->SetEnabled(false);
    }

    void WatchNearestHero() const {
        const Ref<FlippableObject> facing = GetComponent<FlippableObject>();
        const auto hero = SessionData::FindInstance()->GetClosestPlayer(Object());
        if (!facing || !hero) return;
        facing->FlipToPlayer(hero);
        // Each call covers half of the remaining angle, so the head eases in: 40 degrees off
        // becomes 20, then 10.
        if (headRotation) ShootingObject::HeadRotation(headTransform, hero->playerCenter);
    }

    float timeToSpawnNow = 0;
    int maximumNumberOfObjectsOnScene = 0;
    int chosenSpawnPointIdx = 0, chosenTemplateIdx = 0;
};
COMPONENT(RandomSpawner)

void RandomSpawnMessage::Send(const SyncedObject& spawner, int spawnPointIdx, int templateIdx) {
    SendValues(spawner.objectID, spawnPointIdx, templateIdx);
}

void RandomSpawnMessage::Process() {
    const Ref<SyncedObject> object = TorvexMultiplayer::GetSyncedObjectFromID(objectID);
    // An unknown id, or an object without a nest, drops the message. Calling EventTriggerAnimation
    // rather than ChooseSpawn keeps it from being sent on again.
    if (const Ref<RandomSpawner> spawner = object ? object->GetComponent<RandomSpawner>() : nullptr)
        spawner->EventTriggerAnimation(chosenSpawnPointIdx, chosenTemplateIdx);
}
