#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"

class DamageLineToNearbyEnemy;
class Firearm;
class LineToWall;
class PlatformerCharacter2D;

// Sends lightning to every enemy that it can see, or once to the nearest, and for show into the walls. It flies on a
// projectile, or appears where something was hit; who takes it from the pool then tells it whose it is.
class DamageNearbyEnemies : public Component {
public:
    int range = 8;
    int damage = 0;                  // of a strike, with a gun from the first comic book
    Ref<SceneObject> line, wallLine; // templates
    int wallLinesMaxCount = 5;
    bool damageOriginalTarget = true;
    bool damageOnce = false;                   // each line; else it strikes as long as its enemy is near
    Ref<SceneObject> additionalStartParticles; // a template, shown when one that strikes once appears
    bool singleLighting = false;               // one jump, to an enemy that the chain has not been to
    int nextJumpProbablity = 75;               // percent
    FIELDS(range, damage, line, wallLine, wallLinesMaxCount, damageOriginalTarget, damageOnce, additionalStartParticles,
           singleLighting, nextJumpProbablity)

    // Of this use.
    Ref<PlatformerCharacter2D> sourcePlayer;
    DamageInfo damageInfo;
    Ref<DamageableObjectEnemy> originalTargetEnemy; // where it appeared
    std::vector<Ref<DamageLineToNearbyEnemy>> damageLineToNearbyEnemies;
    std::vector<Ref<LineToWall>> linesToWalls;

    // Lets one of that template appear at the enemy, and another at each enemy that its lightning reaches.
    static void StartChain(const Ref<SceneObject>& link, DamageableObjectEnemy& enemy,
                           const Ref<PlatformerCharacter2D>& hero, const DamageInfo& info);
    void PassOn(DamageableObjectEnemy& struck) const;                           // for its lines
    void Disable();                                                             // all its lines end
    bool CheckCollisionShieldRaycast(const DamageableObjectEnemy& enemy) const; // armour is in the way
    float CalculateDistanceToEnemy(const DamageableObjectEnemy& enemy) const;

    void Created() override { authoredProbability_ = nextJumpProbablity; }
    void Enabled() override;
    void Start() override;
    void Update() override;
    void Disabled() override { Disable(); }

private:
    // The steps of a frame.
    void Begin();
    void FindCandidates();
    void ChooseJump();
    void AddLine(const Ref<DamageableObjectEnemy>& enemy);
    void AddWallLines();

    int LineDamage() const;
    template <class Line> Ref<Line> TakeLine(const Ref<SceneObject>& original, int reach);

    std::array<Ref<Collider>, 20> colliders;
    std::vector<Ref<DamageableObjectEnemy>> candidates_;
    Ref<Firearm> originFirearm; // whose colours its lines take
    Ref<SceneObject> nextLink_;
    int authoredProbability_ = 0;
    bool hasBegun_ = false, generated = false; // the one jump is decided
};

// What is left of a strike in a chain that has been to so many enemies.
inline float ChainDamage(float damage, int reached) {
    constexpr float kLossEach = 0.3f; // none yet on the first jump
    return std::max(1.f, damage - damage * kLossEach * float(reached >= 2 ? reached : 0));
}
