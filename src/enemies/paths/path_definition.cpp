#include "enemies/paths/path_definition.h"

// Goes on to the next point. After the last one comes the first again or, on a path in two directions, the way back.
// Returns false only if the path has no points.
bool PathDefinition::Enumerator::MoveNext() {
    const std::vector<Ref<SceneObject>>& points = path_->Points;
    if (points.empty()) return false;
    const int last = int(points.size()) - 1;
    if (path_->moveType == MoveType::TwoDirection) {
        if (index_ <= 0)
            direction_ = 1;
        else if (index_ >= last)
            direction_ = -1;
        index_ = std::clamp(index_ + direction_, 0, last); // the path may have become shorter
    } else {
        index_ = index_ < last ? index_ + 1 : 0;
    }
    current_ = points[size_t(index_)];
    return true;
}
COMPONENT(PathDefinition)
