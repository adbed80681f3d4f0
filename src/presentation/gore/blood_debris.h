#pragma once
#include "engine/objects/component.h"
#include "engine/render/sprite.h"
#include "presentation/gore/blood_stain.h"

class Body;
class SpriteRenderer;

// A drop of blood in the air. Where it comes down hard it stains the page.
class BloodDebris : public Component {
public:
    static constexpr size_t kMostStains = 400; // per room; further stains replace the oldest

    Ref<SceneObject> bloodStainPrefab, particleOnLand; // templates
    std::vector<Asset<Sprite>> stainSprites;
    Color bloodStainColor, bloodStainColor2; // each stain is somewhere between them
    float reducedAlphaModifier = 0.75f;      // on walls and ceilings
    int destroyAfterNumBounces = 10000;
    bool disableInstead = false;
    FIELDS(bloodStainPrefab, particleOnLand, stainSprites, bloodStainColor, bloodStainColor2, reducedAlphaModifier,
           destroyAfterNumBounces, disableInstead)

    int numBounces = 0;
    int onLandPoolIdx = -1;

    void SetTint(Color tint); // tints the drop, its stain and its particles
    static void InstantiateBloodStain(const BloodDebris& bloodDebris, const BloodStain& bloodStain, int& poolIdx);

    void Created() override;
    void Enabled() override { numBounces = 0; }
    void Start() override;
    void LateUpdate() override;
    void Collided(const Collision& collision) override;

private:
    BloodStain MakeStain(Vec2 point, Vec2 normal) const;
    Color ColorOfStain(bool isOnFloor) const;
    void Splash(const Collision& collision);
    void LeaveStain(const BloodStain& stain);
    void ShowPuff(const BloodStain& stain);

    Ref<Body> body_;
    Ref<SpriteRenderer> picture_;
    Color tint_;
};
