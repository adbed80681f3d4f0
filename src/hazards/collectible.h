#pragma once
#include "engine/objects/component.h"

class Animator;
class Body;
class ParticleSystem;
class PlatformerCharacter2D;
class SoundTrigger;
struct DropCollecitbleMessage;

// A drop of ink, gold or health. It is thrown out, lies for a while, and flies to a hero who comes near. The spawner
// takes it from the pool and then sets its value. Online the host announces it once, and each device decides for itself
// who collects it; a heart that flies by itself says for whom it is.
class Collectible : public Component {
public:
    // Times are in seconds.
    float maxLifeTime = 2.5f, extraLifeTime = 0;
    float velocityYRange = 1110, velocityXRange = 1110; // up, and to either side
    // templates; the first flies to the hero.
    Ref<ParticleSystem> particleConsumed, particleDestroyed, particleOnConsumption;
    int ink = 0; // the amount of ink, or of gold
    bool isGolden = false, isHealer = false;
    int bonusHealth = 0;
    bool hasBeenHealthAmountSet = false; // false: a health drop rolls its own amount
    float scale = 1;
    float timeToEnableCollection = 0;
    bool autoCollection = false; // flies to a hero at any distance after `timeToAutoCollection`
    float timeToAutoCollection = 0;
    Ref<SoundTrigger> soundTriggerBounce, soundTriggerCollect; // when it expires, and when it is collected
    FIELDS(maxLifeTime, extraLifeTime, velocityYRange, velocityXRange, particleConsumed, particleDestroyed,
           particleOnConsumption, ink, isGolden, isHealer, bonusHealth, hasBeenHealthAmountSet, scale,
           timeToEnableCollection, autoCollection, timeToAutoCollection, soundTriggerBounce, soundTriggerCollect)
    NEEDS("states: Ink_Land")

    Ref<Body> rigidbody2D;
    Ref<Animator> animator;
    Ref<PlatformerCharacter2D> collector, overwrittenAutoCollectingPlayer;
    float lifeTime = 0, timeSinceCollected = 0; // the second is 0 until it has been credited
    bool autoCollect = false, isCollected = false, landPlayed = false, multiplayerMsgSent = false;

    void SetInkAmmount(int inkValue, float size);
    void SetHealthAmmount(int health, float size);
    static int HealthFrom(int bonus); // in this mode
    void Consume();                   // credits it to its collector
    static bool NeverFade(); // one of the devil's deals; then they also wait in rooms that the heroes have left
    static void Deliver();   // at once, what flies to a hero or lies beside him: he may move on before he has it
    void TakeHostsValues(const DropCollecitbleMessage& hosts);
    void TakeHostsHeroes(const DropCollecitbleMessage& hosts);

    void Created() override;
    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void BeginAnew();
    void RollValues();
    void MakeUsualHeart();
    void LengthenLife();
    void ThrowOut();

    void ArmAcid();
    void AnnounceOnce();
    void AimHeart();
    void SendToClient() const;

    void WaitForHeroes();
    void ShowLanding();
    void CollectIfInReach();
    bool IsShared() const;
    void CollectFor(const Ref<PlatformerCharacter2D>& hero);
    bool IsInReachOf(const Ref<PlatformerCharacter2D>& hero) const;
    bool IsLeftToOther(const Ref<PlatformerCharacter2D>& hero) const;
    bool IsMeantForAnother() const;
    void Age();

    void FlyToCollector();
    void BurstForCollector();
    void Burst();
    void StreamIntoCollector();
    void DeliverNow();
    void GiveToFallen();
    void ShowGain(int amount, Color color) const;
    void Heal() const;
    void SetSize(float size);

    float startLifeTime = 0, startExtraLifeTime = 0, startCollectionDelay = 0; // the template's
    Ref<SceneObject> light;
    bool hasBurst = false;
    Ref<ParticleSystem> droplets; // they fly to the collector
    std::vector<Vec2> particleTargetOffsetsArray;
};
