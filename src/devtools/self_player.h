#pragma once
#include "engine/objects/component.h"

#include <random>

class DamageableObjectEnemy;
class PlatformerCharacter2D;

// Plays the first hero with a person's keys and mouse until no enemy is left in the room. It has more courage than
// skill, so it is healed when it is nearly dead.
class SelfPlayer {
public:
    void Play(); // before each frame
    bool HasWon() const { return peace_ > kRest; }
    std::string Report() const;

private:
    static constexpr float kRest = 2; // seconds without an enemy, for the last drops and effects

    void ChooseTarget(const PlatformerCharacter2D& hero);
    void Attack(const PlatformerCharacter2D& hero, bool isSeen);
    void Walk(const PlatformerCharacter2D& hero, bool isSeen);
    bool Every(float seconds); // by chance, so often on average

    Ref<DamageableObjectEnemy> target_;
    std::minstd_rand whims_; // its own, so that the game's chances are those of a person's run
    float peace_ = 0, sinceSeen_ = 0, jumpHeld_ = 0, detour_ = 0, detourWay_ = 0; // seconds, but for the last
    float lastX_ = 0;
    int healed_ = 0;
};
