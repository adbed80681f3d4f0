#include "enemies/orbits/on_circle_keep_distance_between.h"

#include "enemies/orbits/circular_movement.h"

namespace {
constexpr float kSpacingSlack = 2;     // degrees
constexpr float kSpeedADegree = 0.02f; // radians a second for each degree that the spacing is off
constexpr float kBesideGap = 1.67f;    // radii; a little less than a third of the circle
}

void OnCircleKeepDistanceBetween::SetStartIndex() {
    const int count = int(objectsOnCircle.size());
    const auto found = std::ranges::find(objectsOnCircle, Ref<SceneObject>(Object()));
    index = found == objectsOnCircle.end() ? -1 : int(found - objectsOnCircle.begin());
    nextIndex = index + 1 < count ? index + 1 : 0;
    previousIndex = index > 0 ? index - 1 : count - 1;
}

float OnCircleKeepDistanceBetween::CalculateAngularDistance(const SceneObject& drone2) const {
    // Rounding can put opposite objects a little more than a diameter apart.
    return 2 * std::asin(std::min(1.f, (Position() - drone2.Position()).Length() / 2 / radius)) / kDegrees;
}

void OnCircleKeepDistanceBetween::Update() {
    std::optional<float> correction;
    if (!objectsOnCircle.empty()) {
        FindNeighbours();
        if (IsOneOfTwo() && !markedFirst) markedFirst = ShouldLeadPair();
        correction = Correction();
    }
    customSpeed = correction.has_value();
    GetComponent<CircularMovement>()->moveSpeed = storedSpeed + correction.value_or(0);
}

// A neighbour that was destroyed is replaced by the one behind it.
void OnCircleKeepDistanceBetween::FindNeighbours() {
    if (index == -1) SetStartIndex();
    nextIndex = ExistingFrom(std::max(nextIndex, 0), 1);
    previousIndex = ExistingFrom(std::max(previousIndex, 0), -1);
}

bool OnCircleKeepDistanceBetween::IsOneOfTwo() const {
    return nextIndex == previousIndex && nextIndex != index;
}

// Of the last two objects only one changes its speed: the one that was next to the object destroyed last. If both were,
// the first to ask does it.
bool OnCircleKeepDistanceBetween::ShouldLeadPair() const {
    const auto partner = objectsOnCircle[size_t(nextIndex)]->GetComponent<OnCircleKeepDistanceBetween>();
    const bool canLead = partner && !partner->markedFirst;
    const bool isBesideLastGap = (Position() - lastDeadDronePosition).Length() < radius * kBesideGap;
    return canLead && isBesideLastGap;
}

// Walks round the list to the first object that still exists. Without one it returns this object's own index.
int OnCircleKeepDistanceBetween::ExistingFrom(int start, int step) const {
    const int count = int(objectsOnCircle.size());
    for (int i = 0; i < count; ++i)
        if (const int at = (start + i * step + count) % count; objectsOnCircle[size_t(at)]) return at;
    return index;
}

std::optional<float> OnCircleKeepDistanceBetween::Correction() const {
    const bool isAlone = nextIndex == index && previousIndex == index;
    if (isAlone) return {};
    const float ahead = CalculateAngularDistance(*objectsOnCircle[size_t(nextIndex)]);
    if (IsOneOfTwo()) return CorrectionOfPair(ahead);
    return CorrectionBetween(ahead, CalculateAngularDistance(*objectsOnCircle[size_t(previousIndex)]));
}

// `distance` is the angle between the last two, in degrees. The one that leads moves faster, whether it is too near or
// too far: on a circle both bring it to its place.
std::optional<float> OnCircleKeepDistanceBetween::CorrectionOfPair(float distance) const {
    const bool leadsPair = markedFirst;
    const float off = std::abs(distance - demandedAngle);
    if (!leadsPair || off <= kSpacingSlack) return {};
    const bool movesBackward = storedSpeed < 0;
    return (movesBackward ? -kSpeedADegree : kSpeedADegree) * off;
}

// With a gap ahead the object hurries, and when it is too near to the next one it slows down, until it is in the middle
// between its neighbours. In the middle it isn't done yet while the gaps are wrong: the correction is then 0, and not
// nothing. The gaps are in degrees.
std::optional<float> OnCircleKeepDistanceBetween::CorrectionBetween(float gapAhead, float gapBehind) const {
    const float offMiddle = gapAhead - gapBehind, tooWide = gapAhead - demandedAngle;
    const bool hasGapAhead = offMiddle > kSpacingSlack || tooWide > kSpacingSlack;
    if (hasGapAhead) return kSpeedADegree * std::max(offMiddle, 0.f);
    const bool isTooNear = offMiddle < -kSpacingSlack || tooWide < -kSpacingSlack;
    if (isTooNear) return kSpeedADegree * std::min(offMiddle, 0.f);
    return {};
}

void OnCircleKeepDistanceBetween::Destroyed() {
    for (const Ref<SceneObject>& object : objectsOnCircle)
        if (const auto other = object ? object->GetComponent<OnCircleKeepDistanceBetween>() : nullptr)
            other->lastDeadDronePosition = Position();
}
COMPONENT(OnCircleKeepDistanceBetween)
