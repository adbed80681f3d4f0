#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class DamageLineToNearbyEnemy;
class Firearm;
class LineToWall;
class PlatformerCharacter2D;

// Sends lightning to every enemy in sight, or once to the nearest, and harmless bolts into the walls. It rides on a
// projectile or appears where something was hit. The caller that takes it from the pool sets its owner.
class DamageNearbyEnemies : public Component {
public:
    int range = 8;
    int damage = 0;                  // of one strike, before scaling by comic book
    Ref<SceneObject> line, wallLine; // templates
    int wallLinesMaxCount = 5;
    bool damageOriginalTarget = true;
    bool damageOnce = false;                   // each bolt strikes once, instead of while its enemy is near
    Ref<SceneObject> additionalStartParticles; // a template, shown at the start when `damageOnce` is set
    bool singleLighting = false;               // jumps once, to an enemy that the chain has not hit yet
    int nextJumpProbablity = 75;               // percent
    FIELDS(range, damage, line, wallLine, wallLinesMaxCount, damageOriginalTarget, damageOnce, additionalStartParticles,
           singleLighting, nextJumpProbablity)

    // Set anew each time it is taken from the pool.
    Ref<PlatformerCharacter2D> sourcePlayer;
    DamageInfo damageInfo;
    Ref<DamageableObjectEnemy> originalTargetEnemy; // the enemy at which the lightning started
    std::vector<Ref<DamageLineToNearbyEnemy>> damageLineToNearbyEnemies;
    std::vector<Ref<LineToWall>> linesToWalls;

    // Spawns `link` at the enemy, and another `link` at each enemy that its lightning reaches.
    static void StartChain(const Ref<SceneObject>& link, DamageableObjectEnemy& enemy,
                           const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info);
    void PassOn(DamageableObjectEnemy& struck) const; // continues the chain from an enemy that a bolt has struck
    void Disable();                                   // ends all bolts
    bool CheckCollisionShieldRaycast(const DamageableObjectEnemy& enemy) const; // true when armour is in the way
    float CalculateDistanceToEnemy(const DamageableObjectEnemy& enemy) const;

    void Created() override { authoredProbability = nextJumpProbablity; }
    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override { Disable(); }

private:
    bool IsChain() const { return singleLighting; }

    // The steps of a frame.
    void FindOwner();
    void ReachForEnemies();
    void JumpOnce();
    void FindCandidates();
    Ref<DamageableObjectEnemy> ChooseNextOfChain();
    bool CanJumpTo(const Ref<DamageableObjectEnemy>& enemy) const;
    void AddBoltTo(const Ref<DamageableObjectEnemy>& enemy);
    void AddBoltsToWalls();
    void AddBoltToWall(const Ref<Collider>& wall, int reach);

    int DamageOfBolt() const;
    template <class Bolt> Ref<Bolt> TakeBolt(const Ref<SceneObject>& original, int reach);

    std::array<Ref<Collider>, 20> colliders;
    std::vector<Ref<DamageableObjectEnemy>> candidates;
    Ref<Firearm> originFirearm; // the bolts take this gun's colours
    Ref<SceneObject> nextLink;
    int authoredProbability = 0;
    bool hasBegun = false;
    bool generated = false; // a chain has had its one try to jump
};

// Returns the damage of a strike in a chain that has already reached `reached` enemies.
inline float ChainDamage(float damage, int reached) {
    constexpr float kLossEach = 0.3f; // the first jump loses nothing
    return std::max(1.f, damage - damage * kLossEach * float(reached >= 2 ? reached : 0));
}
