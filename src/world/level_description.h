#pragma once
#include "common/direction.h"
#include "common/types/damage_source.h"
#include "engine/math.h"

// What is known of a room without loading it. The content builder writes one line for each room into the catalogue.
struct LevelDescription {
    CLASS_ENUM(SecretsAvailable, SecretsNone, SecretsLeft, SecretsRight, SecretsBoth)
    static constexpr Vec2 LevelSegmentSize{35, 27}; // one cell of a page, in world units

    std::string name;                     // of the room's scene
    std::vector<Vec2> entrancesPositions; // in the room's scene
    std::vector<Direction> entrancesDirections;
    std::vector<DamageSource> bosses; // whose fight can take place here
    Vec2 size;                        // world units
    int numPackages = 0;
    int hasWarningSign = 0; // above 0, the room can be the last one before the main boss
    SecretsAvailable secretsAvailable = SecretsAvailable::SecretsNone;
    Vec2 center;
    FIELDS(name, entrancesPositions, entrancesDirections, bosses, size, numPackages, hasWarningSign, secretsAvailable,
           center)

    Vec2 RoundedSize() const; // in cells
    LevelDescription Copy() const { return *this; }
};

// Reads the catalogue's text. A line that can't be read is logged and left out.
std::vector<LevelDescription> ParseLevelDescriptions(std::string_view catalogue);
