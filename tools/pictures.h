#pragma once
#include <string>

class BundleWriter;

// Draws the parts of an SVG file, each cut to what can be seen of it. `isSketch` draws them as pencil on paper.
void DrawPictures(const std::string& contentFolder, const std::string& path, bool isSketch, BundleWriter& to);
