#pragma once
#include "engine/scenes/room_drawing.h"
#include "library.h"

Vec2 PointOf(const Yaml* pair, Vec2 usual = {}); // from a list such as [2, 1]; `usual` when there is none

// What stands at one letter of a room's drawing.
struct RoomThing {
    enum class Kind { Other, Spawn, Package, Person, Boss, Enemy };

    char letter;
    Vec2 position;           // with `at` added
    std::vector<Vec2> path;  // the points that `path` names, after `position`
    Yaml meaning;            // as an object of a scene, with the template of the room's look; without `path` and `in`
    std::string root;        // where `in` puts it
    Kind kind = Kind::Other; // known once the things are placed, because their templates tell
};

// One way in which a room can turn out.
struct RoomVariant {
    std::string name;    // the letters of the ground that was chosen, for messages; empty when the room has no choice
    RoomDrawing drawing; // with the chosen rock, floors and spikes among its own
    std::vector<const RoomThing*> things;
};

// A room's document, read and checked: a twin has taken over its original, mirrored if it says so.
class RoomPlan {
public:
    // Of each group one alternative is shown, which is a list of letters.
    struct Group {
        std::string name;
        std::vector<std::string> alternatives;
    };

    RoomPlan(Library& library, const Yaml& source, Faults& faults);

    const Yaml document; // with all that a twin took over
    const std::string name;
    const bool isMirrored;
    const RoomDrawing drawing;
    std::vector<RoomThing> things; // line by line
    std::vector<Group> groups;

    bool IsPractice() const { return name.find("Practice") != std::string::npos; } // and so on no page
    bool IsSecretPossible(RoomDrawing::Side side) const;
    const Group* GroupOf(char letter) const; // none for what is always there

    // Every combination of the groups that change the ground or have a thing that carries heroes. Each variant has the
    // things of all other groups.
    std::vector<RoomVariant> Variants(const std::function<bool(const RoomThing&)>& carriesHeroes) const;
    // Where a point of the room is written, for messages; a column counts from 1 at the drawing's left edge.
    Place PlaceOf(Vec2 point) const;
    int ColumnOf(Vec2 point) const;

private:
    void CheckSize() const;
    void CheckName(int width, int height) const; // in cells
    void CheckOpenings() const;
    void CheckSecrets() const;
    void ReadThing(Library& library, const RoomDrawing::Mark& mark);
    void ChooseTemplate(Library& library, RoomThing& thing) const;
    std::vector<Vec2> ReadPath(const Yaml& letters, Vec2 from) const;
    void ReadGroups();
    void CheckLetters(Faults& faults) const;
    RoomVariant VariantWithout(const std::string& absent, const std::string& variantName) const; // `absent` are letters
};
