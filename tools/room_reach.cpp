/*
 * Checks that a hero can get around in a room, whichever of its alternatives are shown. For each
 * variant of the plan, the floors, lifts and jump pads among its things are added to the drawn
 * ground, and its things also give the goals. The search for a place where a hero is stranded runs
 * on that shape. The first one found ends the check with a message that names both ends by line
 * and column.
 */
#include "room_reach.h"

#include "world/reach/reach_proof.h"

namespace {
constexpr float kUsualPadSpeed = 60; // units a second: PlatformJump's own

// What the things of a room add to its drawing: floors, lifts and jump pads.
class ThingSurvey {
public:
    ThingSurvey(RoomShape& shape, const Classes& classes, int floorLayer)
        : shape_(shape), classes_(classes), floorLayer_(floorLayer) {}

    // Saws have a path, too, but nobody rides on them.
    static bool IsLift(const Object& object, const Classes& classes) {
        // A path in the drawing isn't enough: the object must have the path component, or a moving
        // platform in itself or below it.
        return object.FindComponent("MovingPlatformPathDefinition", classes) || Moves(object, classes);
    }

    void Add(const RoomThing& thing, const Object& object) {
        // The object's position already says where it is in the room, so the walk starts at zero
        // and at full scale.
        if (!IsLift(object, classes_)) return AddFixed(object, {}, {1, 1});
        const Object::Part* stream = object.FindComponent("MovingPlatformPathDefinition", classes_);
        const Yaml* field = stream ? stream->Find("moveDirection") : nullptr;
        // A lift without the component or the field counts as going both ways.
        const std::string direction = field ? field->Text() : "TwoWay";
        if (thing.path.empty() || direction == "Random") return; // nobody can rely on it
        // The path starts where the thing stands, followed by its points. With the points a and b,
        // "Backward" turns it into b, a, start. The flag is true for all directions but "TwoWay".
        RoomShape::Lift lift{{thing.position}, direction != "TwoWay"};
        lift.path.insert(lift.path.end(), thing.path.begin(), thing.path.end());
        if (direction == "Backward") std::ranges::reverse(lift.path);
        shape_.lifts.push_back(lift);
    }

private:
    static bool Moves(const Object& object, const Classes& classes) {
        return object.FindComponent("MovingPlatform", classes) ||
               std::ranges::any_of(object.children, [&](const auto& child) { return Moves(*child, classes); });
    }

    // Floors that vanish count as floors, since they come back.
    void AddFixed(const Object& object, Vec2 origin, Vec2 scale) {
        // The position counts in the scale of the parent, so it must be used before the object's
        // own scale is multiplied in. Below a parent at 10 with scale 2, a child at 3 lies at 16.
        origin += Vec2(float(object.position[0]), float(object.position[1])) * scale;
        scale = scale * Vec2(float(object.scale[0]), float(object.scale[1]));
        if (const Object::Part* pad = object.FindComponent("PlatformJump", classes_)) {
            const Yaml* speed = pad->Find("jumpVelocityY");
            shape_.springs.push_back({origin, speed ? float(speed->Number()) : kUsualPadSpeed});
        }
        if (const std::optional<Box> floor = FloorOf(object)) {
            const Box placed = Box::Of(origin + floor->min * scale, origin + floor->max * scale);
            // Only the upper edge is kept. A box 4 wide and 1 high, with scale 2 around (10, 5),
            // becomes a floor from 6 to 14 at height 6.
            shape_.floors.push_back({placed.min.x, placed.max.x, placed.max.y});
        }
        // An inactive child is left out with everything below it.
        for (const auto& child : object.children)
            if (child->active) AddFixed(*child, origin, scale);
    }

    std::optional<Box> FloorOf(const Object& object) const {
        const Object::Part* collider =
            object.layer == floorLayer_ ? object.FindComponent("Collider", classes_) : nullptr;
        if (!collider) return {};
        if (const Yaml* isTrigger = collider->Find("isTrigger"); isTrigger && isTrigger->Flag()) return {};
        // A line of points gives its box from the first and last point alone; those between aren't
        // looked at.
        if (const Yaml* line = collider->Find("vertices"); line && !line->items.empty())
            return Box::Of(PointOf(&line->items.front()), PointOf(&line->items.back()));
        // Without a size the box is 1 by 1, and without an offset it lies around the object's
        // position.
        const Vec2 middle = PointOf(collider->Find("offset")), half = PointOf(collider->Find("size"), {1, 1}) / 2;
        return Box::Of(middle - half, middle + half);
    }

    RoomShape& shape_;
    const Classes& classes_;
    const int floorLayer_;
};

// People who wait are goals just as package spots are, and bosses just as enemies. The kind must
// be known by now, so the things have to be placed before.
void AddGoal(RoomGoals& goals, const RoomThing& thing) {
    const auto called = [&](const char* what) { return Landmark{Join(what, " '", thing.letter, "'"), thing.position}; };
    switch (thing.kind) {
    case RoomThing::Kind::Spawn: return goals.spawnPoints.push_back(called("the spawn point"));
    case RoomThing::Kind::Package: return goals.packages.push_back(called("the package spot"));
    case RoomThing::Kind::Person: return goals.packages.push_back(called("whoever waits at"));
    case RoomThing::Kind::Boss: return goals.enemies.push_back(called("a shot at the boss"));
    case RoomThing::Kind::Enemy: return goals.enemies.push_back(called("a shot at the enemy"));
    case RoomThing::Kind::Other: return;
    }
}

std::string Describe(const Landmark& landmark, const RoomPlan& plan) {
    return Join(landmark.name, " (line ", plan.PlaceOf(landmark.position).line, ", column ",
                plan.ColumnOf(landmark.position), ")");
}
}

void CheckReach(const RoomPlan& plan, const std::vector<Object*>& placed, Library& library) {
    const int floorLayer = library.Layer("CollisionOneWay", plan.document.place);
    const auto objectOf = [&](const RoomThing& thing) -> const Object& {
        // The index comes from the address, so this works only for the plan's own things, never
        // for a copy. Variants hands out just such references and pointers.
        const auto index = size_t(&thing - plan.things.data());
        return *placed[index]; // it has as many as there are things, in the same order
    };
    const auto isLift = [&](const RoomThing& thing) { return ThingSurvey::IsLift(objectOf(thing), library.classes); };
    for (const RoomVariant& variant : plan.Variants(isLift)) {
        // Each variant needs a new shape, or the floors and lifts of one would help in the next.
        RoomShape shape(variant.drawing);
        RoomGoals goals;
        ThingSurvey survey(shape, library.classes, floorLayer);
        for (const RoomThing* thing : variant.things) {
            survey.Add(*thing, objectOf(*thing));
            AddGoal(goals, *thing);
        }
        // The shape is moved away here, so the survey, which refers to it, must not be used after
        // this line.
        const std::optional<Stranding> stranding = FindStranding(ReachGraph(std::move(shape)), goals);
        if (!stranding) continue;
        Fail(plan.PlaceOf(stranding->to.position), "in ", plan.name,
             variant.name.empty() ? "" : " with '" + variant.name + "'", " a hero can't get from ",
             Describe(stranding->from, plan), " to ", Describe(stranding->to, plan), ": ", stranding->hint);
    }
}
