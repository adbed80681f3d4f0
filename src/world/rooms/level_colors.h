#pragma once

class Scene;
class TerrainPath;

// The part of a room's backdrop that small machines do without, and the lair of the first book's main boss, too.
constexpr const char* kFarTerrainGroup = "Bgr_FarTerrain";

// Gives the page's look to rock that is seen behind the front. Any other terrain is left as it is.
void ColorRockBehind(TerrainPath& path);
// Turns the ground of a room, and all that stands on it, into pencil for good: secret and story rooms are never seen in
// colour.
void DrawGroundInPencil(const Scene& scene);
