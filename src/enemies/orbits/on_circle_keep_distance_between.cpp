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
    const std::optional<float> correction = Correction();
    customSpeed = correction.has_value();
    GetComponent<CircularMovement>()->moveSpeed = storedSpeed + correction.value_or(0);
}

// Walks round the list to the first object that still exists. Without one it returns this object's own index.
int OnCircleKeepDistanceBetween::ExistingFrom(int start, int step) const {
    const int count = int(objectsOnCircle.size());
    for (int i = 0; i < count; ++i)
        if (const int at = (start + i * step + count) % count; objectsOnCircle[size_t(at)]) return at;
    return index;
}

std::optional<float> OnCircleKeepDistanceBetween::Correction() {
    if (objectsOnCircle.empty()) return {};
    if (index == -1) SetStartIndex();
    nextIndex = ExistingFrom(std::max(nextIndex, 0), 1);
    previousIndex = ExistingFrom(std::max(previousIndex, 0), -1);
    if (previousIndex == index && nextIndex == index) return {};
    const SceneObject& next = *objectsOnCircle[size_t(nextIndex)];
    if (previousIndex == nextIndex) return CorrectionOfPair(next);

    const float ahead = CalculateAngularDistance(next);
    const float uneven = ahead - CalculateAngularDistance(*objectsOnCircle[size_t(previousIndex)]);
    if (std::max(uneven, ahead - demandedAngle) > kSpacingSlack) return kSpeedADegree * std::max(uneven, 0.f);
    if (std::min(uneven, ahead - demandedAngle) < -kSpacingSlack) return kSpeedADegree * std::min(uneven, 0.f);
    return {};
}

std::optional<float> OnCircleKeepDistanceBetween::CorrectionOfPair(const SceneObject& other) {
    const auto partner = other.GetComponent<OnCircleKeepDistanceBetween>();
    if (partner && !partner->markedFirst && (Position() - lastDeadDronePosition).Length() < radius * kBesideGap)
        markedFirst = true;
    const float off = std::abs(CalculateAngularDistance(other) - demandedAngle);
    if (!markedFirst || off <= kSpacingSlack) return {};
    return (storedSpeed < 0 ? -kSpeedADegree : kSpeedADegree) * off;
}

void OnCircleKeepDistanceBetween::Destroyed() {
    for (const Ref<SceneObject>& object : objectsOnCircle)
        if (const auto other = object ? object->GetComponent<OnCircleKeepDistanceBetween>() : nullptr)
            other->lastDeadDronePosition = Position();
}
COMPONENT(OnCircleKeepDistanceBetween)
