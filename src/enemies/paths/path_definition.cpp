#include "enemies/paths/path_definition.h"

bool PathDefinition::Enumerator::MoveNext() {
    const std::vector<Ref<SceneObject>>& points = path_->Points;
    const int last = int(points.size()) - 1;
    if (last < 0) return false;
    const bool isAtEnd = index_ >= last && last > 0;
    const bool startsAgain = isAtEnd && path_->moveType != MoveType::TwoDirection;
    if (startsAgain) {
        index_ = 0;
    } else {
        if (index_ <= 0) direction_ = 1;
        if (isAtEnd) direction_ = -1;
        index_ = std::clamp(index_ + direction_, 0, last); // the path may have become shorter
    }
    current_ = points[size_t(index_)];
    return true;
}
COMPONENT(PathDefinition)
