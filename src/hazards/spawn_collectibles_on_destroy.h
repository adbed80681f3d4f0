#pragma once
#include "common/types/damage_callbacks.h"
#include "engine/objects/component.h"

class Collectible;
class ComboSystem;
class PlatformerCharacter2D;

// Turns a destroyed enemy, boss or package into drops of ink, gold and health. Only the host decides what falls.
class SpawnCollectiblesOnDestroy : public Component, public IOnDestroy {
public:
    float extraLifeTime = 0.1f;                             // seconds added to all drops; above 1000 gold always drops
    Ref<SceneObject> colleciblesTransform;                  // where they appear; around the object if there is none
    Ref<SceneObject> spawnedCollectible, healthCollectible; // templates
    int enemyBaseInk = 30;                                  // 0: no ink, and no health by chance
    int minNumSpawned = 3;                                  // bubbles that share the ink
    bool isCustomInkDrop = false;                           // drops `externalInkAmmount`, which flies to the hero
    int externalInkAmmount = 0;
    bool isPackage = false; // drops the package's value instead
    bool isElite = false;
    int extraGold = 0; // extra bubbles whenever gold drops
    bool alwaysDropGold = false;
    float minCollectionEnableTime = 0.5f, maxCollectionEnableTime = 0.5f; // seconds before a given amount can be taken
    FIELDS(extraLifeTime, colleciblesTransform, spawnedCollectible, healthCollectible, enemyBaseInk, minNumSpawned,
           isCustomInkDrop, externalInkAmmount, isPackage, isElite, extraGold, alwaysDropGold, minCollectionEnableTime,
           maxCollectionEnableTime)
    NEEDS("fields: spawnedCollectible healthCollectible")

    Ref<PlatformerCharacter2D> killerPlatformerCharacter2D; // set by the damage model
    bool isBoss = false;
    // The values of the last drop.
    Ref<ComboSystem> comboSystem;
    float inkMultiplier = 0;
    int inkToDrop = 0, inkBubbleNumber = 0;

    void OnDestroyCustom() override;
    // Drops gold that flies to the heroes by itself. Times are in seconds.
    void DropGold(int numberOfBubbles, int goldValue, float enableCollectionTime, float autoCollectionTime);

    // These take one drop from the pool, without a value yet, and place it near this object or at `position`.
    Ref<Collectible> InstantiateCollectible(const Ref<SceneObject>& prefab);
    static Ref<Collectible> InstantiateCollectible(const Ref<SceneObject>& prefab, Vec2 position);
    // Makes a boss's drop fly to the hero after a moment, so that it cannot be missed.
    static void BossAutoCollection(const Ref<Collectible>& healthCollectiblesInstance, bool isBoss);
    static void LetFlyToAnyHero(Collectible& drop);

    void Start() override;

private:
    struct Kill;

    void KeepDropsInStock() const;

    // The steps of a drop.
    Kill DescribeKill() const;
    int GivenInk() const;
    int EarnedInk(const Kill& kill) const;
    int CountInkBubbles(const Kill& kill) const;
    void DropInk(int ink, int bubbles);
    float InkSize(int amount) const;
    void HandToKiller(Collectible& drop) const;
    int CountGold(const Kill& kill) const;
    void DropLooseGold(const Kill& kill);
    bool RollHealth(const Kill& kill) const;
    bool HasHealingTime() const;
    int CountBossHealth(const Kill& kill) const;
    void DropHealth(const Kill& kill);
    void DropHearts(const Kill& kill);
    void DropCrumb(const Kill& kill);
    Ref<Collectible> Drop(const Ref<SceneObject>& prefab, float lastsLonger);
    bool WasKilledFromCloseBy() const;
    void LetFlyToKiller(Collectible& drop) const;
};
