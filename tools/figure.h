#pragma once
#include <pugixml.hpp>

#include <set>
#include <string>
#include <vector>

// Reads an SVG file. data-like="hero/hero" on its <svg> takes over that whole drawing: what this one has of its own
// comes on top, parts of the same name take the others' place. `used` gets the files that were read beside it.
void LoadDrawing(const std::string& contentFolder, const std::string& path, pugi::xml_document& drawing,
                 std::set<std::string>& used);

// What a drawing says about its parts; their looks are the picture builder's business.
struct Figure {
    struct Point { // in drawing units, from the upper left corner
        double x = 0, y = 0;
    };
    struct Part {
        std::string id;     // "" when the drawing is one sprite
        std::string sprite; // "hero/hero/arm"
        std::string parent; // id of the part it hangs on
        Point pivot;
        std::vector<std::pair<std::string, Point>> marks; // data-grip, data-muzzle, ...
    };
    std::vector<Part> parts; // in the order of drawing
    double width = 0, height = 0;
    Point origin;        // lies at the figure's own place
    double scale = 100;  // drawing units in one world unit
    double pixels = 100; // pixels in one world unit, in full size

    static Figure Read(const pugi::xml_document& drawing, const std::string& path, const std::string& name);
    const Part* Find(const std::string& id) const;
};
