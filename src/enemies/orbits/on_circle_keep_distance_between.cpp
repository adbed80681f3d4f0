#include "enemies/orbits/on_circle_keep_distance_between.h"

#include "enemies/orbits/circular_movement.h"

namespace {
constexpr float kSpacingSlack = 2;     // degrees
constexpr float kSpeedADegree = 0.02f; // radians a second for each degree that the spacing is off
constexpr float kBesideGap = 1.67f;    // radii; a little less than a third of the circle
}

// Finds this object's place on the list of its circle, and with it its two neighbours.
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

// Called in each frame. Moves the object faster or slower until it has the right distance to its neighbours.
void OnCircleKeepDistanceBetween::Update() {
    const std::optional<float> correction = CorrectPlace();
    const bool isInPlace = !correction;
    customSpeed = !isInPlace; // for the owner of the circle
    GetComponent<CircularMovement>()->moveSpeed = storedSpeed + correction.value_or(0);
}

// A neighbour that was destroyed is replaced by the one behind it.
void OnCircleKeepDistanceBetween::FindNeighbours() {
    if (index == -1) SetStartIndex();
    nextIndex = ExistingFrom(std::max(nextIndex, 0), 1);
    previousIndex = ExistingFrom(std::max(previousIndex, 0), -1);
}

// Only one of two changes its speed, or they would chase each other: the one beside which the third was destroyed.
void OnCircleKeepDistanceBetween::ChooseLeaderOfPair() {
    const auto partner = objectsOnCircle[size_t(nextIndex)]->GetComponent<OnCircleKeepDistanceBetween>();
    const bool hasLeader = LeadsPair() || !partner || partner->LeadsPair();
    const bool wasThirdBesideIt = (Position() - lastDeadDronePosition).Length() < radius * kBesideGap;
    if (!hasLeader && wasThirdBesideIt) LeadPair(); // the first to ask, if it was near both
}

// Walks round the list to the first object that still exists. Without one it returns this object's own index.
int OnCircleKeepDistanceBetween::ExistingFrom(int start, int step) const {
    const int count = int(objectsOnCircle.size());
    for (int i = 0; i < count; ++i) {
        const int at = (start + i * step + count) % count;
        if (objectsOnCircle[size_t(at)]) return at;
    }
    return index;
}

// Returns what to add to the object's speed, or nothing while it is in its place.
std::optional<float> OnCircleKeepDistanceBetween::CorrectPlace() {
    if (objectsOnCircle.empty()) return {};
    FindNeighbours();
    const bool isAlone = nextIndex == index && previousIndex == index;
    if (isAlone) return {};
    const float gapAhead = CalculateAngularDistance(*objectsOnCircle[size_t(nextIndex)]);
    const bool isOneOfTwo = nextIndex == previousIndex;
    if (isOneOfTwo) return CorrectPair(gapAhead);
    const float gapBehind = CalculateAngularDistance(*objectsOnCircle[size_t(previousIndex)]);
    return CorrectionBetween(gapAhead, gapBehind);
}

// On a circle, going faster helps two that are too near to each other as well as two that are too far apart.
std::optional<float> OnCircleKeepDistanceBetween::CorrectPair(float degreesApart) {
    ChooseLeaderOfPair();
    const float degreesOff = std::abs(degreesApart - demandedAngle);
    const bool isInPlace = degreesOff <= kSpacingSlack;
    if (!LeadsPair() || isInPlace) return {};
    const float faster = kSpeedADegree * degreesOff;
    return storedSpeed < 0 ? -faster : faster; // a negative speed leads the other way round
}

// Takes the object to the middle between its neighbours. Returns nothing once both gaps, in degrees, are right.
std::optional<float> OnCircleKeepDistanceBetween::CorrectionBetween(float gapAhead, float gapBehind) const {
    const float surplusAhead = gapAhead - gapBehind, gapError = gapAhead - demandedAngle;
    const bool isInMiddle = std::abs(surplusAhead) <= kSpacingSlack;
    const bool isGapRight = std::abs(gapError) <= kSpacingSlack;
    if (isInMiddle && isGapRight) return {};

    const float towardMiddle = kSpeedADegree * surplusAhead;
    if (surplusAhead > kSpacingSlack) return towardMiddle;
    // With too wide a gap ahead it never brakes, and else it never speeds up.
    const bool isGapTooWide = gapError > kSpacingSlack;
    return isGapTooWide ? std::max(towardMiddle, 0.f) : std::min(towardMiddle, 0.f);
}

// Tells the others where this object was. Of the last two, the one beside that place leads: see ChooseLeaderOfPair.
void OnCircleKeepDistanceBetween::Destroyed() {
    for (const Ref<SceneObject>& object : objectsOnCircle) {
        if (!object) continue;
        const auto other = object->GetComponent<OnCircleKeepDistanceBetween>();
        if (other) other->lastDeadDronePosition = Position();
    }
}
COMPONENT(OnCircleKeepDistanceBetween)
