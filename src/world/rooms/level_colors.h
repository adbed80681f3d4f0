#pragma once

class TerrainPath;

// Gives the page's look to rock that is seen behind the front. Any other terrain is left as it is.
void ColorRockBehind(TerrainPath& path);
