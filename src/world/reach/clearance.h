#pragma once
#include "world/reach/room_shape.h"

// Where the feet of a hero can be. The room is cut into narrow upright columns, and its rock is grown by the hero's
// size, so that the hero is a point and each question costs a few comparisons.
class Clearance {
public:
    static constexpr float kColumn = 0.25f; // units

    struct Span {
        float low, high;
    };

    explicit Clearance(const RoomShape& shape);

    int Columns() const { return int(columns_.size()); }
    int ColumnAt(float x) const { return int((x - left_) / kColumn + 0.5f); }
    float Middle(int column) const { return left_ + float(column) * kColumn; }

    // From the rock below up to where the head meets rock; null when the hero doesn't fit at that height.
    const Span* GapAt(int column, float y) const;
    // The highest floor or rock in that gap that is not above `y`.
    float SupportBelow(int column, const Span& gap, float y) const;
    bool Hurts(int column, float y) const;
    // The heights at which the hero stands with its middle over ground, and not on an edge with its toes.
    std::vector<float> Footholds(int column) const;
    bool IsRock(int column, float y) const;   // right of the column's middle, whether or not a hero fits there
    bool IsInSight(Vec2 from, Vec2 to) const; // no rock lies between the two points

private:
    struct Column {
        std::vector<Span> rock;                  // as it is, in the slice right of the column's middle
        std::vector<Span> gaps, spikes;          // for the feet
        std::vector<float> floors, middleFloors; // under some part of the hero, and under its middle
    };

    using HeightsBySlice = std::vector<std::vector<float>>;

    void AddRockAround(const std::vector<Vec2>& walls);
    int SliceBeyond(float x) const;
    float MiddleOfSlice(int slice) const;
    HeightsBySlice FindCrossings(const std::vector<Vec2>& outline) const;
    void AddRockBetween(HeightsBySlice crossings);
    bool IsMiddleOverRock(int column, float feet) const;
    void FindGaps(int column);
    void AddFloor(const RoomShape::Floor& floor);
    void AddSpikes(const Box& spikes);

    float left_ = 0;
    std::vector<Column> columns_;
};
