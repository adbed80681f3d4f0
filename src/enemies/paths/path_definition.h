#pragma once
#include "engine/objects/component.h"

// An ordered list of places to walk along, for saws, platforms, enemies and parts of bosses.
class PathDefinition : public Component {
public:
    // OneDirection restarts; TwoDirection turns back at the ends.
    CLASS_ENUM(MoveType, OneDirection, TwoDirection, Circle)
    MoveType moveType = MoveType::TwoDirection;
    std::vector<Ref<SceneObject>> Points;
    FIELDS(moveType, Points)

    // Walks over the points without end. Changes of the path count from the next step on.
    class Enumerator {
    public:
        Enumerator() = default;
        explicit Enumerator(PathDefinition& path) : path_(path) {}
        bool MoveNext(); // false only for a path without points
        const Ref<SceneObject>& Current() const { return current_; }

    private:
        Ref<PathDefinition> path_;
        Ref<SceneObject> current_;
        int direction_ = 1, index_ = -1;
    };
    Enumerator GetPathEnumerator() { return Enumerator(*this); }
    int GetMoveType() const { return int(moveType) + 1; } // from 1, because followers use 0 for no path
};
