/*
 * Turns SVG drawings into measured figures in two steps. LoadDrawing comes first: it follows
 * data-like down to a drawing that builds on no other, then lays each drawing's changes over that
 * one on the way back. Figure::Read takes the merged document, reads size and origin, and makes a
 * part of each top-level g element with an id. The origin must be known before the parts, as it is
 * their pivot unless they name one.
 */
#include "figure.h"

#include "yaml.h"

#include <sstream>

namespace {
constexpr double kWorldPixels = 64;          // in one world unit: a screen of 1080 lines shows 40 of them
constexpr double kSheet = 800, kFloor = 740; // characters are drawn on a sheet of this size and stand on this line

Figure::Point ReadPoint(const pugi::xml_attribute& attribute, const Place& place) {
    std::istringstream text(attribute.value());
    Figure::Point point;
    std::string rest;
    // The last read has to fail: "3 4" passes, while "3 4 5" leaves something for rest and is
    // refused.
    if (!(text >> point.x >> point.y) || text >> rest)
        Fail(place, attribute.name(), "=\"", attribute.value(), "\" must be two numbers: \"x y\"");
    return point;
}

// Reads how large the figure is, on its sheet and in the game.
void ReadMeasures(Figure& figure, const pugi::xml_node& svg, const Place& place) {
    std::istringstream box(svg.attribute("viewBox").value());
    double left, top;
    if (!(box >> left >> top >> figure.width >> figure.height) || left != 0 || top != 0)
        Fail(place, "the <svg> needs viewBox=\"0 0 width height\"");
    figure.scale = svg.attribute("data-scale").as_double(100);
    // Text that is no number reads as 0 and is refused here too; only a missing attribute gives
    // 100.
    if (figure.scale <= 0) Fail(place, "data-scale must be the number of drawing units in one world unit");
    // What has a scale of its own stands in the world; the rest is for the screen, pixel by pixel.
    const double usualPixels = svg.attribute("data-scale") ? kWorldPixels : figure.scale;
    // With data-scale="50" a world unit gets 64 pixels. Without data-scale both values are 100, so
    // one drawing unit is one pixel.
    figure.pixels = svg.attribute("data-pixels").as_double(usualPixels);
}

Figure::Point ReadOrigin(const Figure& figure, const pugi::xml_node& svg, const Place& place) {
    if (const auto origin = svg.attribute("data-origin")) return ReadPoint(origin, place);
    const bool isCharacter = figure.width == kSheet && figure.height == kSheet;
    // A sheet of 800 x 800 gives (400, 740), a drawing of 200 x 100 its middle, (100, 50).
    return {figure.width / 2, isCharacter ? kFloor : figure.height / 2};
}

// Each attribute data-NAME="x y" marks a point of the part, such as the muzzle of a gun.
void ReadPoints(Figure::Part& part, const pugi::xml_node& group, const Place& place) {
    const std::string prefix = "data-";
    for (const pugi::xml_attribute attribute : group.attributes()) {
        const std::string name = attribute.name();
        // data-parent holds an id. Whatever else begins with data- must be a point, or ReadPoint
        // fails.
        if (!name.starts_with(prefix) || name == "data-parent") continue;
        const Figure::Point point = ReadPoint(attribute, place);
        if (name == "data-pivot")
            part.pivot = point;
        else
            part.marks.emplace_back(name.substr(prefix.size()), point);
    }
}

// Follows the part from parent to parent, up to one that hangs on nothing.
void CheckParents(const Figure& figure, const Figure::Part& part, const Place& place) {
    const Figure::Part* at = &part;
    for (size_t steps = 0; !at->parent.empty(); ++steps) {
        const Figure::Part* parent = figure.Find(at->parent);
        if (!parent) Fail(place, "'", at->id, "' hangs on '", at->parent, "', which is no part of this drawing");
        // A chain without a circle has fewer links than there are parts. Two parts that hang on
        // each other are caught when steps reaches 3.
        const bool isCircle = steps > figure.parts.size();
        if (isCircle) Fail(place, "'", part.id, "' hangs on itself: look at data-parent");
        at = parent;
    }
}
}

// The pointer leads into parts, so it holds only until that vector grows.
const Figure::Part* Figure::Find(const std::string& id) const {
    for (const Part& part : parts)
        if (part.id == id) return &part;
    return nullptr;
}

void LoadDrawing(const std::string& contentFolder, const std::string& path, pugi::xml_document& drawing,
                 std::set<std::string>& used) {
    const Place place{std::make_shared<const std::string>(path)};
    pugi::xml_document own;
    if (auto result = own.load_file(path.c_str(), pugi::parse_default | pugi::parse_ws_pcdata); !result)
        Fail(place, "this is not a readable SVG file: ", result.description(), " at byte ", result.offset);
    const pugi::xml_node changes = own.child("svg");
    const std::string like = changes.attribute("data-like").value();
    if (like.empty()) {
        drawing.reset(own);
        return;
    }
    const std::string other = contentFolder + "/" + like + ".svg";
    // A set that already holds the other file fails here as well, so each drawing needs a fresh
    // one.
    if (other == path || !used.insert(other).second) Fail(place, "data-like leads back to this drawing");
    LoadDrawing(contentFolder, other, drawing, used);
    pugi::xml_node svg = drawing.child("svg");
    if (const pugi::xml_attribute pixels = changes.attribute("data-pixels")) {
        // Without this there would be two attributes of that name, and a lookup finds the first.
        svg.remove_attribute("data-pixels");
        svg.append_copy(pixels);
    }
    for (pugi::xml_node node : changes.children()) {
        pugi::xml_node old = svg.find_child_by_attribute("g", "id", node.attribute("id").value());
        // What has no counterpart goes to the end, and SVG paints later elements on top.
        if (!node.attribute("id") || !old) {
            svg.append_copy(node);
            continue;
        }
        // Standing right behind the old part keeps its turn in the order of drawing. The old one
        // goes last, since its attributes are still read.
        pugi::xml_node part = svg.insert_copy_after(node, old);
        for (pugi::xml_attribute attribute : old.attributes()) // its place in the figure, unless it says otherwise
            if (!part.attribute(attribute.name())) part.append_copy(attribute);
        svg.remove_child(old);
    }
}

Figure Figure::Read(const pugi::xml_document& drawing, const std::string& path, const std::string& name) {
    const Place place{std::make_shared<const std::string>(path)};
    const pugi::xml_node svg = drawing.child("svg");
    Figure figure;
    ReadMeasures(figure, svg, place);
    figure.origin = ReadOrigin(figure, svg, place);

    for (const pugi::xml_node group : svg.children("g")) {
        const std::string id = group.attribute("id").value();
        if (!group.attribute("id")) continue;
        if (figure.Find(id)) Fail(place, "two parts are named '", id, "'");
        Part part{id, name + "/" + id, group.attribute("data-parent").value(), figure.origin, {}};
        ReadPoints(part, group, place);
        figure.parts.push_back(std::move(part));
    }
    // This waits for the whole list because a part may hang on one that is drawn after it.
    for (const Part& part : figure.parts) CheckParents(figure, part, place);

    const bool isOneSprite = figure.parts.empty();
    if (isOneSprite) figure.parts.push_back({"", name, "", figure.origin, {}});
    return figure;
}
