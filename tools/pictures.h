#pragma once
#include <set>
#include <string>
#include <vector>

class BundleWriter;

// Draws the parts of an SVG file, each cut to what can be seen of it. The variant is "", "@sketch", pencil on paper,
// or "@close", finer for whoever stands near the camera; its sprites end with it. `used` gets the drawings that this
// one takes parts from.
void DrawPictures(const std::string& contentFolder, const std::string& path, const std::string& variant,
                  BundleWriter& to, std::set<std::string>& used);

// Puts the pictures of such steps together on as few pages as they need: "name/1", "name/2", ...
void PackAtlases(const std::string& name, const std::vector<std::string>& parts, BundleWriter& to);
