#include "enemies/follow_path.h"

#include "core/game_master.h"
#include "engine/time.h"

void FollowPath::Start() {
    if (!Path) return;
    currentPoint = Path->GetPathEnumerator();
    if (!currentPoint->MoveNext()) return currentPoint.reset();
    StartPoint = currentPoint->Current()->Position();
    SetPosition(StartPoint);
}

void FollowPath::Update() {
    if (!currentPoint) return;
    float step = Time::Delta() * Speed * GameMaster::EnemiesGlobalDangerFactor;
    // A fast one passes several points in a frame. As many as there are is enough: they may all be in one place.
    for (size_t passed = 0; step > 0 && passed <= Path->Points.size(); ++passed) {
        const Vec3 way = currentPoint->Current()->Position() - Position();
        const float length = way.Length(), moved = std::min(step, length);
        SetPosition(Position() + way.Unit() * moved);
        step -= moved;
        if (length - moved >= MaxDistanceToGoal) return;
        currentPoint->MoveNext();
    }
}
COMPONENT(FollowPath)
