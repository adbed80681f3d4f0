#pragma once
#include "engine/objects/component.h"

class Collider;
class TerrainPath;

// The loops on which a room's spiders walk: one round each piece of rock, a little way out in the air. The first spider
// of a room makes them, and they never change.
class SpiderPaths : public Component {
public:
    struct SpiderPath {
        bool isInside = false;      // the rock lies outside the loop, as the room's own walls do
        std::vector<Vec2> vertices; // clockwise, in the world; the last one leads back to the first
    };
    std::vector<SpiderPath> pathsList; // in scene order, so that an index means the same loop on both devices

    static inline bool showsDebugLines = false; // ./play --spider-paths

    static Ref<SpiderPaths> OfActiveScene(); // makes them when they aren't there yet
    static SpiderPath LoopAround(const std::vector<Vec2>& outline, bool isInside);

    void GeneratePaths();
    void GeneratePath(TerrainPath& rock);
    bool HasVertex(int path, int vertex) const;
    int IndexOf(const Ref<Collider>& rock) const; // in `pathsList`; -1 when it has no loop

private:
    void DrawDebugLines(const SpiderPath& loop);

    std::vector<Ref<Collider>> rocks; // that of each loop
};
