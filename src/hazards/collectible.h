#pragma once
#include "engine/objects/component.h"

class Animator;
class Body;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;

// A drop of ink, gold or health. It bursts out of something, lies about for a while, and streams into a hero who comes
// near. It is taken from the pool as new; whoever drops it then writes on it what it is worth. Online the host tells of
// it once, and each device decides for itself who takes it.
class Collectible : public Component {
public:
    // Times are in seconds.
    float maxLifeTime = 2.5f, extraLifeTime = 0;
    float velocityYRange = 1110, velocityXRange = 1110;                             // up, and to either side
    Ref<ParticleSystem> particleConsumed, particleDestroyed, particleOnConsumption; // templates; the first streams
    int ink = 0;                                                                    // or gold
    bool isGolden = false, isHealer = false;
    int bonusHealth = 0;
    bool hasBeenHealthAmountSet = false; // else a health drop rolls its own
    float scale = 1;
    float timeToEnableCollection = 0;
    bool autoCollection = false; // it goes to a hero however far away, after
    float timeToAutoCollection = 0;
    Ref<SoundTrigger> soundTriggerBounce, soundTriggerCollect; // when nobody came, and when somebody did
    FIELDS(maxLifeTime, extraLifeTime, velocityYRange, velocityXRange, particleConsumed, particleDestroyed,
           particleOnConsumption, ink, isGolden, isHealer, bonusHealth, hasBeenHealthAmountSet, scale,
           timeToEnableCollection, autoCollection, timeToAutoCollection, soundTriggerBounce, soundTriggerCollect)

    Ref<Body> rigidbody2D;
    Ref<Animator> animator;
    Ref<PlatformerCharacter2D> collector, overwrittenAutoCollectingPlayer;
    float lifeTime = 0, timeSinceCollected = 0; // the second is 0 until it has been credited
    bool autoCollect = false, isCollected = false, landPlayed = false, multiplayerMsgSent = false;

    void SetInkAmmount(int inkValue, float size);
    void SetHealthAmmount(int health, float size);
    void Consume(); // credits it to its collector

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void Launch();
    void RollHealth();
    void ArmAcid();
    void Announce() const;
    void LookForHeroes();
    bool IsLeftToOther(const Ref<PlatformerCharacter2D>& hero) const;
    void MarkCollected();
    void Age();
    void Burst();
    void StreamIntoCollector();
    void Heal() const;
    void SetSize(float size);

    float startLifeTime = 0, startExtraLifeTime = 0, startCollectionDelay = 0; // the template's
    Ref<SceneObject> light_;
    bool hasBurst_ = false;
    Ref<ParticleSystem> ps; // its droplets on their way
    std::vector<Vec2> particleTargetOffsetsArray;
};
