#pragma once
#include "engine/objects/component.h"

#include <optional>

// Speeds up or slows the CircularMovement beside it, so that the objects of one circle stay evenly spaced and close the
// gap that a destroyed one leaves. Their owner fills in the fields.
class OnCircleKeepDistanceBetween : public Component {
public:
    float demandedAngle = 0;                       // degrees between two neighbours
    std::vector<Ref<SceneObject>> objectsOnCircle; // in the same order for all; destroyed ones stay as empty entries
    float storedSpeed = 0;                         // the speed while the spacing is right
    float radius = 0;
    FIELDS(demandedAngle, objectsOnCircle, storedSpeed, radius)

    int index = -1, previousIndex = 0, nextIndex = 0; // in `objectsOnCircle`
    bool customSpeed = false;                         // it is correcting its place
    bool markedFirst = false;                         // of the last two, this one does the correcting
    Vec3 lastDeadDronePosition;

    void SetStartIndex();
    float CalculateAngularDistance(const SceneObject& drone2) const; // degrees, 0 to 180

    void Update() override;
    void Destroyed() override;

private:
    int ExistingFrom(int start, int step) const;
    void FindNeighbours();
    bool LeadsPair() const { return markedFirst; }
    void LeadPair() { markedFirst = true; }
    void ChooseLeaderOfPair();
    // These return what to add to the speed, or nothing while the spacing is right.
    std::optional<float> CorrectPlace();
    std::optional<float> CorrectPair(float degreesApart);
    std::optional<float> CorrectionBetween(float gapAhead, float gapBehind) const;
};
