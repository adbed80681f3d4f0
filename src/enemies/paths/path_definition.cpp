#include "enemies/paths/path_definition.h"

bool PathDefinition::Enumerator::MoveNext() {
    const std::vector<Ref<SceneObject>>& points = path_->Points;
    const int last = int(points.size()) - 1;
    if (last < 0) return false;
    if (index_ < 1) direction_ = 1;
    if (index_ >= last && last > 0) {
        if (path_->moveType == MoveType::TwoDirection)
            direction_ = -1;
        else
            index_ = -1;
    }
    index_ = std::clamp(index_ + direction_, 0, last);
    current_ = points[size_t(index_)];
    return true;
}
COMPONENT(PathDefinition)
