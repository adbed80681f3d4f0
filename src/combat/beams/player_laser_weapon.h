#pragma once
#include "combat/beams/laser_weapon.h"

class DamageEnemyOverTime;
class LaserSight;
class SpriteRenderer;

// The hero's beam gun, which fires while the trigger is held. Its clip counts the beam time left, in tenths of a
// second. The clip refills while the gun rests, but an empty clip has to be reloaded.
class PlayerLaserWeapon : public LaserWeapon {
public:
    float coolingTimeModifier = 5; // seconds of beam that a second of rest gives back
    // More beams, each turned by its parent; 90 degrees is along the main one.
    std::vector<Ref<Collider>> additionalBeamCollider;
    std::vector<Ref<Animator>> additionalBeamAnimator;
    Ref<SceneObject> additionalLineGraphics; // shown with the beam
    bool additionalSpritesOnlyInIdle = false;
    std::vector<Ref<SpriteRenderer>> additionalResizableSprites; // tiled along the beam
    bool timeScalingLaser = false;                               // the beam grows out of the muzzle
    FIELDS(coolingTimeModifier, additionalBeamCollider, additionalBeamAnimator, additionalLineGraphics,
           additionalSpritesOnlyInIdle, additionalResizableSprites, timeScalingLaser)
    NEEDS("beamAnimator parameters: Start", "additionalBeamAnimator parameters: Visible Start")

    float Reload(bool animate) override;
    void SetDamage(int tDamage) override;
    int GetDPS(const Ref<PlatformerCharacter2D>& hero) const override;

    void Start() override;
    void Update() override;
    void Disabled() override;

private:
    struct Beam {
        Ref<Collider> collider;
        Ref<DamageEnemyOverTime> zone;
        Ref<Animator> animator;
    };

    // The steps of a frame.
    void Aim();
    void FollowTrigger();
    void ReloadIfEmpty();
    void Tint();
    void StretchBeams();
    float StretchBeam(const Beam& beam) const;
    struct Reach {
        float length;   // of the beam in this frame
        RayHit stopper; // where it ends once it has grown so long
    };
    Reach StretchLine(const Ref<SceneObject>& line, Vec2 way, LayerMask stoppers) const;
    void StretchTiles(float length) const;
    Vec2 DirectionOf(const Beam& beam) const;
    void BeginShot();
    void KeepFiring();
    void Burn();
    void PutOut();
    void Cool();
    void LetBeamsAppear();
    void EndShot();

    void FindBeams();
    void AddBeam(const Ref<Collider>& collider, const Ref<Animator>& animator);
    void AddColorableSparksOf(const Collider& beam);
    void BeginHitBoxAtHand(BoxCollider& hitBox, Vec2 way, LayerMask stoppers) const;
    static void StretchHitBox(BoxCollider& box, float barrel);
    void ShowBeams(bool isVisible) const;
    float Flicker() const;
    bool IsShotOver() const;
    // A tenth of a second of its beam counts as a shot.
    void CountShotsLeft() { actualClipSize = Round(actualShootTime * 10); }
    float FullBeam(const Ref<PlatformerCharacter2D>& hero) const { return float(GetFinalClipSize(hero)) / 10; }

    std::vector<Beam> beams; // the main beam comes first
    std::vector<Ref<ParticleSystem>> colorableParticleSystems;
    Ref<LaserSight> sight;
    float lastBeamLength = 0, scalingTime = 0; // used by `timeScalingLaser`
    bool isFiring = false;
};
