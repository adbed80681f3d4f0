#pragma once
#include "engine/objects/component.h"

#include <random>

class DamageableObjectEnemy;
class PlatformerCharacter2D;

// A bot that plays the first hero through keyboard and mouse until no enemy is left in the room. It plays badly, so it
// is healed when it is nearly dead.
class SelfPlayer {
public:
    void Play(); // call before each frame
    bool HasWon() const { return peace_ > kRest; }
    std::string Report() const;

private:
    static constexpr float kRest = 2; // seconds without an enemy, for the last drops and effects

    void ChooseTarget(const PlatformerCharacter2D& hero);
    void Attack(const PlatformerCharacter2D& hero, bool isSeen);
    void Walk(const PlatformerCharacter2D& hero, bool isSeen);
    bool Every(float seconds); // true at random, on average once in `seconds`

    Ref<DamageableObjectEnemy> target_;
    std::minstd_rand whims_; // a separate generator, so that the bot does not change the game's rolls
    float peace_ = 0, sinceSeen_ = 0, jumpHeld_ = 0, detour_ = 0, detourWay_ = 0; // seconds, except `detourWay_`
    float lastX_ = 0;
    int healed_ = 0;
};
