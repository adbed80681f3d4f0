#pragma once
#include "engine/objects/component.h"

class CheckPlayerTrigger;
class ParticleSystem;
class PlatformerCharacter2D;

// A pad that throws each hero high who jumps on it.
class PlatformJump : public Component {
public:
    bool pressFToJump = false; // it waits for the use button instead
    int jumpVelocityY = 60;    // units a second
    Ref<ParticleSystem> actionParticles;
    FIELDS(pressFToJump, jumpVelocityY, actionParticles)
    NEEDS("parameters: Push?")

    void Start() override;
    void Update() override;
    void Disabled() override { playersPushed.clear(); }

private:
    bool IsThrown(const Ref<PlatformerCharacter2D>& player) const; // in this frame
    Routine Push(Ref<PlatformerCharacter2D> player);
    void ShowThrow() const;

    Ref<CheckPlayerTrigger> checkPlayerTrigger;
    std::vector<Ref<PlatformerCharacter2D>> playersPushed; // a moment ago
};
