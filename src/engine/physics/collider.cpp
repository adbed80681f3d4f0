#include "engine/physics/collider.h"

#include "engine/physics/world.h"

namespace {
// Makes one number out of several, which changes whenever one of them does (a hash after Fowler, Noll and Vo).
template <class... Numbers> size_t StampOf(Numbers... numbers) {
    constexpr size_t kStart = 1469598103934665603ull, kPrime = 1099511628211ull;
    size_t stamp = kStart;
    for (const float number : {float(numbers)...}) stamp = (stamp ^ std::bit_cast<uint32_t>(number)) * kPrime;
    return stamp;
}

void AddCorners(Shape& shape, const Placement& world, std::initializer_list<Vec2> corners) {
    for (Vec2 corner : corners) shape.points.push_back(world.ToWorld(corner));
}
}

Collider::Collider() = default;
Collider::~Collider() = default;

void Collider::GoLive() {
    if (PhysicsWorld::current) PhysicsWorld::current->Add(*this);
}

// Called when the collider is switched off or destroyed.
void Collider::GoDark() {
    ForgetIgnored();
    if (PhysicsWorld::current && state_) PhysicsWorld::current->Remove(*this);
}

// Ends every Ignore between this collider and others. Each of the two lists the other one.
void Collider::ForgetIgnored() {
    for (const Ref<Collider>& other : ignored_)
        if (other) std::erase(other->ignored_, Ref<Collider>(*this));
    ignored_.clear();
}

void Collider::Apply() {
    if (PhysicsWorld::current && state_) PhysicsWorld::current->RebuildLater(*this);
}

// Returns the shape in the world as the object and the fields are at this moment. The physics keeps it up to date for
// live colliders. For others it is built here, for each question.
const Shape& Collider::ShapeNow() const {
    if (!state_) state_ = std::make_unique<State>();
    if (state_->isLive) {
        PhysicsWorld::current->NoticeWrittenFields(*this);
        PhysicsWorld::current->BringUpToDate();
    } else {
        Build(state_->shape);
        state_->shape.Finish();
    }
    return state_->shape;
}

Rect Collider::Bounds() const {
    const Box& box = ShapeNow().Bounds();
    return {box.min.x, box.min.y, box.max.x - box.min.x, box.max.y - box.min.y};
}
bool Collider::Contains(Vec2 point) const {
    return ShapeNow().Contains(point);
}
Vec2 Collider::NearestPoint(Vec2 point) const {
    return ShapeNow().NearestPoint(point);
}
bool Collider::Touches(const Collider& other) const {
    const Shape& own = ShapeNow();
    return Overlap(own, other.ShapeNow());
}

// Lets two colliders pass through each other, or no longer. Each of the two lists the other one.
void Collider::Ignore(const Ref<Collider>& other, bool ignore) {
    if (other == this || Ignores(*other) == ignore) return;
    if (ignore) {
        ignored_.emplace_back(other);
        other->ignored_.emplace_back(*this);
    } else {
        std::erase(ignored_, other);
        std::erase(other->ignored_, Ref<Collider>(*this));
    }
    const bool doesPhysicsKnowBoth = PhysicsWorld::current && state_ && other->state_;
    if (!doesPhysicsKnowBoth) return;
    PhysicsWorld::current->FilterChanged(*this);
    PhysicsWorld::current->FilterChanged(*other);
}

// Both list each other, so the shorter list is searched.
bool Collider::Ignores(const Collider& other) const {
    const bool isOwnShorter = ignored_.size() <= other.ignored_.size();
    const std::vector<Ref<Collider>>& list = isOwnShorter ? ignored_ : other.ignored_;
    const Collider& wanted = isOwnShorter ? other : *this;
    for (const Ref<Collider>& each : list)
        if (each == &wanted) return true;
    return false;
}

// The physics remembers which body moves a live collider, and looks for it again when objects got other parents.
Ref<Body> Collider::GetBody() const {
    const bool isLive = state_ && state_->isLive;
    if (!isLive) return Object().GetComponentInParent<Body>(kInactiveToo);
    if (state_->MustFindBody()) PhysicsWorld::current->BringUpToDate();
    return state_->body ? Ref<Body>(*state_->body) : Ref<Body>();
}

// Fills in the shape as it lies in the world now.
void BoxCollider::Build(Shape& shape) const {
    shape.kind = Shape::Area;
    shape.points.clear();
    Vec2 half = size / 2;
    AddCorners(shape, Object().World(),
               {offset - half, offset + Vec2{half.x, -half.y}, offset + half, offset + Vec2{-half.x, half.y}});
}
size_t BoxCollider::Stamp() const {
    return StampOf(offset.x, offset.y, size.x, size.y);
}

// Fills in the shape as it lies in the world now. In a stretched object it stays a circle, as wide as it is long.
void CircleCollider::Build(Shape& shape) const {
    const Placement& world = Object().World();
    shape.kind = Shape::Circle;
    shape.points.clear();
    shape.center = world.ToWorld(offset);
    shape.radius = std::abs(radius) * std::max(std::abs(world.scale.x), std::abs(world.scale.y));
}
size_t CircleCollider::Stamp() const {
    return StampOf(offset.x, offset.y, radius);
}

// Fills in the shape as it lies in the world now.
void PolygonCollider::Build(Shape& shape) const {
    shape.kind = Shape::Area;
    shape.points.clear();
    for (Vec2 point : points) shape.points.push_back(Object().World().ToWorld(offset + point));
}
// Returns another number whenever the fields describe another shape, so that the physics notices it.
size_t PolygonCollider::Stamp() const {
    size_t stamp = StampOf(offset.x, offset.y, points.size());
    for (Vec2 point : points) stamp = stamp * 31 + StampOf(point.x, point.y);
    return stamp;
}

COMPONENT(Collider)
COMPONENT(BoxCollider)
COMPONENT(CircleCollider)
COMPONENT(PolygonCollider)
