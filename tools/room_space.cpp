#include "room_space.h"

#include "common/types/enemy_templates.h"
#include "world/reach/clearance.h"
#include "world/rooms/enemy_swaps.h"

namespace {
constexpr float kStep = 0.1f;                          // units: how finely heights are measured
constexpr float kUneven = 0.3f;                        // units above the feet, where a slope may reach in
constexpr float kMostRise = 3, kDeepest = 60;          // units to the ground from where somebody is put
constexpr float kHalfPerson = 1.2f, kHalfFoot = 0.25f; // units
constexpr float kDrop = 0.6f;                          // units: a person may stand so far above a slope
constexpr float kApart = 3;                            // columns between the middles of two who don't overlap
constexpr float kSameFloor = 2, kFloorOfOpening = 4;   // units
constexpr float kCeiling = RoomDrawing::kRow / 2;      // units above a hook: rock is there, however uneven it is

// An enemy that stands on the ground, with the box of its body as seen from its feet.
struct Kind {
    std::string name;
    float left, right, top;
};

// A room with all its openings walled up, as a page may have it.
class Space {
public:
    explicit Space(const RoomDrawing& drawing) : shape_(drawing), clearance_(shape_) {}

    // Returns the height of the ground for somebody who is put here.
    float Ground(float left, float right, float y) const {
        for (float risen = 0; risen < kMostRise && IsRock(left, right, y + kStep / 2); risen += kStep) y += kStep;
        for (float fallen = 0; fallen < kDeepest; fallen += kStep, y -= kStep)
            if (IsRock(left, right, y - kStep / 2) || IsFloor(left, right, y - kStep / 2)) break;
        return y;
    }
    // Returns how much is free above somebody's feet; at least `wanted` if that is.
    float Headroom(float left, float right, float feet, float wanted) const {
        float free = kUneven;
        while (free < wanted && !IsRock(left, right, feet + free) && !IsFloor(left, right, feet + free)) free += kStep;
        return free;
    }
    // Nothing can hang from the wall that closes an opening, because that isn't always there.
    bool IsBelowCeiling(Vec2 hook) const { return clearance_.IsRock(clearance_.ColumnAt(hook.x), hook.y + kCeiling); }

private:
    bool IsRock(float left, float right, float y) const {
        for (int column = clearance_.ColumnAt(left); column < clearance_.ColumnAt(right); ++column)
            if (clearance_.IsRock(column, y)) return true;
        return std::ranges::any_of(shape_.openings, [&](const RoomShape::Opening& opening) {
            const Box& wall = opening.doorway;
            return wall.min.x < right && wall.max.x > left && wall.min.y < y && wall.max.y > y;
        });
    }
    bool IsFloor(float left, float right, float y) const { // in the step above that height
        return std::ranges::any_of(shape_.floors, [&](const RoomShape::Floor& floor) {
            return floor.right > left && floor.left < right && floor.y >= y && floor.y < y + kStep;
        });
    }

    RoomShape shape_;
    Clearance clearance_;
};

class SpaceCheck {
public:
    SpaceCheck(const RoomPlan& plan, const std::vector<Object*>& placed, const Classes& classes,
               const FindTemplate& find)
        : plan_(plan), classes_(classes), find_(find) {
        for (size_t i = 0; i < placed.size(); ++i) {
            if (placed[i]->FindComponent("ReplaceableEnemy", classes))
                kinds_[&plan.things[i]] = KindsAt(*placed[i]);
            else if (placed[i]->FindComponent("BossMainWarningSign", classes))
                signs_.insert(&plan.things[i]);
            else if (HangsFromItsPlace(*placed[i]))
                hooks_[&plan.things[i]] = {float(placed[i]->position[0]), float(placed[i]->position[1])};
        }
    }

    void Check(const RoomVariant& variant) const {
        const Space space(variant.drawing);
        for (const RoomThing* thing : variant.things) {
            if (const auto enemy = kinds_.find(thing); enemy != kinds_.end()) {
                for (const Kind& kind : enemy->second) ExpectHeadroom(space, *thing, kind);
                ExpectFreeArrival(variant.drawing, *thing);
            }
            if (const auto hook = hooks_.find(thing); hook != hooks_.end()) ExpectCeiling(space, *thing, hook->second);
            const bool isSpotForPerson =
                thing->kind == RoomThing::Kind::Package || thing->kind == RoomThing::Kind::Person;
            if (!isSpotForPerson) continue;
            ExpectGround(space, *thing);
            for (const RoomThing* other : variant.things)
                if (kinds_.contains(other) || signs_.contains(other)) ExpectApart(*thing, *other);
        }
    }

private:
    // A lamp swings about its own place. A bell that swings on a post hangs from that, and needs no ceiling.
    bool HangsFromItsPlace(const Object& object) const {
        const Object::Part* animator = object.FindComponent("Animator", classes_);
        const Yaml* controller = animator ? animator->Find("controller") : nullptr;
        if (controller && controller->text == "Swinging") return true;
        return std::ranges::any_of(object.children, [&](const std::unique_ptr<Object>& child) {
            return child->position == std::array<double, 3>{} && HangsFromItsPlace(*child);
        });
    }

    // Returns whoever may stand on the ground at this spot.
    std::vector<Kind> KindsAt(const Object& spot) const {
        std::vector<Kind> kinds;
        for (const std::string& name : TemplatesFor(spot))
            if (const auto kind = StandingKind(find_(name, spot.place), name)) kinds.push_back(*kind);
        return kinds;
    }

    // The page may put any of these there: the enemy that the room names, or one that replaces him.
    std::vector<std::string> TemplatesFor(const Object& spot) const {
        const Yaml* link = spot.FindComponent("ReplaceableEnemy", classes_)->Find("replacedEnemyPrefab");
        if (!link) return {};
        const std::string named = link->Text().substr(1); // without the $
        std::vector<std::string> names{named};
        const auto add = [&](DamageSource kind) { names.emplace_back(EnemyTemplateOf(kind)); };

        const Object::Part* table = spot.FindComponent("ReplacementInfo", classes_);
        const Yaml* ownList = table ? table->Find("possibleReplacementList") : nullptr;
        const bool isPlainest =
            named == EnemyTemplateOf(DamageSource::Skeleton01) || named == EnemyTemplateOf(DamageSource::W02Soldier01);
        if (ownList) {
            for (const Yaml& entry : ownList->items)
                add(DamageSource(classes_.Member("DamageSource", entry.At("source"))));
        } else if (isPlainest) {
            const int book = plan_.name[2] - '1';
            for (const StockKind& stock : kStockKinds)
                if (stock.worldIndex == book) add(stock.kind);
        }
        return names;
    }

    std::optional<Kind> StandingKind(const Object& enemy, const std::string& name) const {
        const Object::Part* body = enemy.FindComponent("Body", classes_);
        const Object::Part* box = enemy.FindComponent("BoxCollider", classes_);
        const Yaml* gravity = body ? body->Find("gravityScale") : nullptr;
        if (!box || !gravity || gravity->Number() <= 0) return {};
        const Vec2 half = PointOf(box->Find("size")) / 2, middle = PointOf(box->Find("offset"));
        return Kind{name, middle.x - half.x, middle.x + half.x, middle.y + half.y};
    }

    std::string Describe(const RoomThing& thing) const {
        return Join("'", thing.letter, "' (column ", plan_.ColumnOf(thing.position), ")");
    }

    void ExpectHeadroom(const Space& space, const RoomThing& thing, const Kind& kind) const {
        const float left = thing.position.x + kind.left, right = thing.position.x + kind.right;
        const float feet = space.Ground(left, right, thing.position.y);
        if (space.Headroom(left, right, feet, kind.top) < kind.top)
            Fail(plan_.PlaceOf(thing.position), "in ", plan_.name, " ", kind.name, " can stand at ", Describe(thing),
                 " and would be in the rock: it needs ", kind.top, " units above the ground and ", right - left,
                 " across");
    }

    // Heroes come up onto the floor above an opening.
    void ExpectFreeArrival(const RoomDrawing& drawing, const RoomThing& thing) const {
        for (const RoomDrawing::Opening& opening : drawing.openings) {
            const Vec2 way = thing.position - opening.position;
            if (opening.side == RoomDrawing::Side::Down && std::abs(way.x) < kApart && way.y < kFloorOfOpening)
                Fail(plan_.PlaceOf(thing.position), Describe(thing),
                     " stands where heroes come up through the floor: put it ", kApart,
                     " columns or more from the opening's middle");
        }
    }

    void ExpectCeiling(const Space& space, const RoomThing& thing, Vec2 hook) const {
        if (!space.IsBelowCeiling(hook))
            Fail(plan_.PlaceOf(thing.position), Describe(thing), " hangs from nothing: put it right below rock");
    }

    void ExpectGround(const Space& space, const RoomThing& thing) const {
        for (const float aside : {-kHalfPerson, 0.f, kHalfPerson}) {
            const float x = thing.position.x + aside;
            if (thing.position.y - space.Ground(x - kHalfFoot, x + kHalfFoot, thing.position.y) > kDrop)
                Fail(plan_.PlaceOf(thing.position), "whoever waits at ", Describe(thing),
                     " would stand in the air: he needs ground for 3 columns");
        }
    }

    void ExpectApart(const RoomThing& person, const RoomThing& other) const {
        const Vec2 way = other.position - person.position;
        if (std::abs(way.x) < kApart && std::abs(way.y) < kSameFloor)
            Fail(plan_.PlaceOf(other.position), Describe(other), " stands in whoever waits at ", Describe(person),
                 ": leave 2 columns between them");
    }

    const RoomPlan& plan_;
    const Classes& classes_;
    const FindTemplate& find_;
    std::map<const RoomThing*, std::vector<Kind>> kinds_; // of each place for an enemy
    std::set<const RoomThing*> signs_;
    std::map<const RoomThing*, Vec2> hooks_; // of what hangs from the ceiling
};
}

void CheckSpace(const RoomPlan& plan, const std::vector<Object*>& placed, const Classes& classes,
                const FindTemplate& find) {
    const SpaceCheck check(plan, placed, classes, find);
    for (const RoomVariant& variant : plan.Variants([](const RoomThing&) { return false; })) check.Check(variant);
}
