#pragma once
#include "engine/math.h"

#include <map>
#include <vector>

class Collider;
class PlatformerCharacter2D;
struct Bot;

// Looks a moment ahead, and runs or jumps out of the way of shots, flames and bodies that would hurt the hero. Its
// hands stay free to shoot.
class Dodge {
public:
    void Play(Bot& bot); // in each frame of a fight, before anybody else steers

private:
    struct Threat {
        const Collider* collider;
        Vec2 velocity;
    };
    struct Way {
        float onward; // 1 where the hero is heading, -1 back
        bool jumps;
    };
    // The first of equals is taken: whoever turns back before a saw never gets past it.
    static constexpr Way kWays[] = {{1, false}, {1, true}, {0, false}, {0, true}, {-1, false}, {-1, true}};

    void FindThreats(const PlatformerCharacter2D& hero);
    const Way* FindSaferWay(const Bot& bot) const;
    bool IsBarred(const PlatformerCharacter2D& hero) const;
    float Harm(const PlatformerCharacter2D& hero, Vec2 velocity, float ahead) const;

    std::vector<Threat> threats_;
    std::map<const Collider*, Vec2> centers_; // a frame ago
    float heading_ = 1;                       // where the hero would go without it
    bool hasSteered_ = false;
};
