#pragma once
#include "engine/physics/collider.h"

ENUM(TerrainFill, Closed, InvertedClosed, None)

// Room geometry drawn as a path. It is solid all through: inside a closed outline, everywhere outside an inverted
// one. With no fill it is a bare line. Switched off (`enabled: false`) it is only drawn.
//
// Code may edit the lists while playing. The collider and the picture follow when Rebuild() is called.
class TerrainPath : public Collider {
public:
    std::vector<Vec2> vertices; // in the object's space, clockwise
    TerrainFill fill = TerrainFill::Closed;
    // Vertices, by their position, that only the picture has: the collider runs straight from the one before to the
    // one behind. That is how an opening is shut while it stays drawn.
    std::vector<Vec2> excluded;
    FIELDS(vertices, fill, excluded)

    int builds = 0; // counts rebuilds, so that a renderer can detect changes

    void RemoveVertices(std::vector<int> indices); // as numbered before the call, in any order
    virtual void Rebuild();

    // The collider's corners in the world, without excluded, repeated and crowded ones.
    std::vector<Vec2> Outline() const;

protected:
    void Build(Shape& shape) const override;
    size_t Stamp() const override;
};
