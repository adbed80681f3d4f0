#pragma once
#include <set>
#include <string>
#include <vector>

class BundleWriter;

// Draws the parts of an SVG file, each cut to what can be seen of it. `isSketch` draws them as pencil on paper. `used`
// gets the drawings that it takes parts from.
void DrawPictures(const std::string& contentFolder, const std::string& path, bool isSketch, BundleWriter& to,
                  std::set<std::string>& used);

// Puts the pictures of such steps together on as few pages as they need: "name/1", "name/2", ...
void PackAtlases(const std::string& name, const std::vector<std::string>& parts, BundleWriter& to);
