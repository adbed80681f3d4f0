#include "figure.h"

#include "yaml.h"

#include <sstream>

namespace {
constexpr double kWorldPixels = 64;          // in one world unit: a screen of 1080 lines shows 40 of them
constexpr double kSheet = 800, kFloor = 740; // characters are drawn on a sheet of this size and stand on this line

std::pair<double, double> ReadPoint(const pugi::xml_attribute& attribute, const Place& place) {
    std::istringstream text(attribute.value());
    double x, y;
    std::string rest;
    if (!(text >> x >> y) || text >> rest)
        Fail(place, attribute.name(), "=\"", attribute.value(), "\" must be two numbers: \"x y\"");
    return {x, y};
}
}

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
    if (other == path || !used.insert(other).second) Fail(place, "data-like leads back to this drawing");
    LoadDrawing(contentFolder, other, drawing, used);
    pugi::xml_node svg = drawing.child("svg");
    if (const pugi::xml_attribute pixels = changes.attribute("data-pixels")) {
        svg.remove_attribute("data-pixels");
        svg.append_copy(pixels);
    }
    for (pugi::xml_node node : changes.children()) {
        pugi::xml_node old = svg.find_child_by_attribute("g", "id", node.attribute("id").value());
        if (!node.attribute("id") || !old) {
            svg.append_copy(node);
            continue;
        }
        pugi::xml_node part = svg.insert_copy_after(node, old);
        for (pugi::xml_attribute attribute : old.attributes()) // its place in the figure, unless it says otherwise
            if (!part.attribute(attribute.name())) part.append_copy(attribute);
        svg.remove_child(old);
    }
}

Figure Figure::Read(const pugi::xml_document& drawing, const std::string& path, const std::string& name) {
    const Place place{std::make_shared<const std::string>(path)};
    const pugi::xml_node svg = drawing.child("svg");
    std::istringstream box(svg.attribute("viewBox").value());
    double left, top;
    Figure figure;
    if (!(box >> left >> top >> figure.width >> figure.height) || left != 0 || top != 0)
        Fail(place, "the <svg> needs viewBox=\"0 0 width height\"");
    figure.scale = svg.attribute("data-scale").as_double(100);
    if (figure.scale <= 0) Fail(place, "data-scale must be the number of drawing units in one world unit");
    // What has a scale of its own stands in the world; the rest is for the screen, pixel by pixel.
    figure.pixels = svg.attribute("data-pixels").as_double(svg.attribute("data-scale") ? kWorldPixels : figure.scale);
    figure.originX = figure.width / 2;
    figure.originY = figure.width == kSheet && figure.height == kSheet ? kFloor : figure.height / 2;
    if (auto origin = svg.attribute("data-origin")) std::tie(figure.originX, figure.originY) = ReadPoint(origin, place);

    for (pugi::xml_node group : svg.children("g")) {
        if (!group.attribute("id")) continue;
        Part part{group.attribute("id").value()};
        part.sprite = name + "/" + part.id;
        part.parent = group.attribute("data-parent").value();
        part.x = figure.originX;
        part.y = figure.originY;
        if (figure.Find(part.id)) Fail(place, "two parts are named '", part.id, "'");
        for (pugi::xml_attribute attribute : group.attributes()) {
            std::string mark = attribute.name();
            if (!mark.starts_with("data-") || mark == "data-parent") continue;
            std::pair<double, double> point = ReadPoint(attribute, place);
            if (mark == "data-pivot")
                std::tie(part.x, part.y) = point;
            else
                part.marks.emplace_back(mark.substr(5), point);
        }
        figure.parts.push_back(std::move(part));
    }
    for (const Part& part : figure.parts) {
        const Part* above = &part;
        for (size_t steps = 0; !above->parent.empty(); ++steps) {
            const Part* next = figure.Find(above->parent);
            if (!next)
                Fail(place, "'", above->id, "' hangs on '", above->parent, "', which is no part of this drawing");
            if (steps > figure.parts.size()) Fail(place, "'", part.id, "' hangs on itself: look at data-parent");
            above = next;
        }
    }
    if (figure.parts.empty()) figure.parts.push_back({"", name, "", figure.originX, figure.originY, {}});
    return figure;
}
