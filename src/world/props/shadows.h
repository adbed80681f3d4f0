#pragma once
#include "engine/math.h"

#include <vector>

class SceneObject;
class TerrainPath;

// The shadows that a room's rock and floors throw on the rock behind them. The light comes from the upper left.
namespace shadows {
void GenerateShadows(const TerrainPath& caster, const TerrainPath& backRock);

// Its steps.
bool IsCastingShadowDirection(Vec2 direction, bool reverse);
void CreateShadowsAlongPath(const std::vector<Vec2>& verts, const TerrainPath& blockades,
                            const TerrainPath& backgroundPath);
bool InsidePolygon(const std::vector<Vec2>& polygon, Vec2 p);
double Angle2D(double x1, double y1, double x2, double y2); // radians from the first direction to the second
void CreateShadowObject(std::vector<Vec2> line, SceneObject& rock);
void RemoveBrokenVerts(std::vector<Vec2>& path);
}
