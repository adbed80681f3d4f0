/*
 * Indexes a content folder by kind and name, and hands out its YAML documents, drawings and layer
 * numbers on request. The constructor walks the folder once and keeps in definitions_ which file
 * defines what; Find, AdditionsTo and ExpectAsset start from that index. Documents and figures are
 * loaded on first use and stay in maps as long as the Library, so callers may hold the pointers
 * and references they get. Files that Read, GetFigure and ExpectAsset turn to are noted in `used`.
 */
#include "library.h"

#include "engine/data/files.h"
#include "item_rows.h"

#include <filesystem>
#include <nlohmann/json.hpp>

namespace fs = std::filesystem;

namespace {
// Text made of marks alone comes out empty: the first line removes it all, find_last_not_of then
// returns npos, and npos + 1 wraps to 0.
std::string_view Trim(std::string_view text, const char* marks) {
    text.remove_prefix(std::min(text.find_first_not_of(marks), text.size()));
    return text.substr(0, text.find_last_not_of(marks) + 1);
}

// Each document of a YAML file ends before a line that begins with "---".
std::vector<std::string_view> SplitDocuments(std::string_view file) {
    // The documents are views into `file`, so its text must outlive them. An empty file gives one
    // empty document, which ScanHeadings skips for want of a colon.
    const std::string_view border = "\n---";
    std::vector<std::string_view> documents;
    if (file.starts_with("---")) file.remove_prefix(3);
    while (true) {
        const size_t end = file.find(border);
        documents.push_back(file.substr(0, end));
        if (end == file.npos) return documents;
        file.remove_prefix(end + border.size());
    }
}

// Leaves out blanks, empty lines and comments at the beginning.
std::string_view FromFirstWord(std::string_view text) {
    while (true) {
        text.remove_prefix(std::min(text.find_first_not_of(" \r\n"), text.size()));
        if (!text.starts_with('#')) return text;
        text.remove_prefix(std::min(text.find('\n'), text.size()));
    }
}

// Finds "template: Saw" also at the beginning of a document between braces, "{template: Saw, tag: Trap}".
std::string_view FindHeading(std::string_view document) {
    std::string_view heading = FromFirstWord(document);
    const bool isInBraces = heading.starts_with('{');
    if (isInBraces) heading = FromFirstWord(heading.substr(1));
    heading = heading.substr(0, heading.find_first_of(isInBraces ? ",}\n" : "\n"));
    return heading.substr(0, heading.find(" #"));
}

std::vector<Heading> ScanHeadings(const std::string& path) {
    // The views below point into this string, so it must live until the headings are copied.
    // Without a text from ReadFile there are no headings.
    const std::string file = ReadFile(path).value_or("");
    std::vector<Heading> headings;
    for (const std::string_view document : SplitDocuments(file)) {
        const std::string_view heading = FindHeading(document);
        const size_t colon = heading.find(':');
        if (colon == heading.npos) continue;
        const std::string_view kind = heading.substr(0, colon), name = Trim(heading.substr(colon + 1), " \r'\"");
        const auto line = 1 + std::count(file.data(), heading.data(), '\n');
        headings.push_back({std::string(kind), std::string(name), int(line)});
    }
    return headings;
}

// A table of items must be read to know which templates it defines.
std::vector<Heading> HeadingsWithItems(const std::string& path) {
    // Goes past the cache of Library, so a file read here for its headings isn't listed in `used`.
    std::vector<Heading> headings;
    for (const Yaml& document : ReadDocuments(path))
        if (!document.keys.empty()) headings.push_back({document.keys[0], document.items[0].text, document.place.line});
    return headings;
}

// The twin in pencil is what somebody would get who wrote this document himself.
Yaml MakeSketchTwin(const std::string& name, const std::string& inked, const Yaml& original) {
    // The JSON text is read as YAML, so the twin passes through the same parser as a written
    // document. It gets the place of the `sketch` value, by which FindTwin in objects.cpp tells it
    // from a document that stands in a file.
    Json document = {{"template", name}, {"extends", inked}, {"components", {{"InPencil", nullptr}}}};
    if (const Yaml* old = original.Find("formerly")) document["formerly"] = old->Text() + kSketchSuffix;
    Yaml twin = Yaml::Parse(document.dump(), name).at(0);
    twin.MoveTo(original.At("sketch").place);
    return twin;
}
}

std::vector<Heading> ReadHeadings(const std::string& path) {
    const std::vector<Heading> headings = ScanHeadings(path);
    const bool hasItemTable = std::ranges::count(headings, "items", &Heading::kind) > 0;
    return hasItemTable ? HeadingsWithItems(path) : headings;
}

Classes::Classes(Json description) : all_(std::move(description)) {
    // byName_ points into all_. That holds because all_ is const and Classes can't be copied; a
    // copy would keep pointers into the first one.
    for (const auto& [name, info] : all_["classes"].items()) byName_[name] = &info;
}

const Json& Classes::At(const std::string& name, const Place& place) const {
    if (auto found = byName_.find(name); found != byName_.end()) return *found->second;
    std::vector<std::string> names;
    for (const auto& [each, info] : all_["classes"].items()) names.push_back(each);
    Fail(place, "there is no component class '", name, "'", Suggest(name, names));
}

bool Classes::IsA(const std::string& name, const std::string& base) const {
    // The list `bases` is searched flat, so it must name every ancestor, not only the nearest.
    // Unless this line answers first, the class must exist: at() throws for an unknown name.
    if (name == base || base == "Component") return true;
    const Json& bases = byName_.at(name)->at("bases");
    return std::find(bases.begin(), bases.end(), base) != bases.end();
}

int Classes::Member(const std::string& type, const Yaml& name) const {
    const Json& members = Enum(type);
    if (auto found = members.find(name.Text()); found != members.end()) return *found;
    std::vector<std::string> names;
    for (const auto& [member, number] : members.items()) names.push_back(member);
    Fail(name.place, type, " has no member '", name.text, "'", Suggest(name.text, names));
}

Library::Library(std::string folder_, Json description) : folder(std::move(folder_)), classes(std::move(description)) {
    // The standard leaves open in which order a directory is walked, so the files listed for a
    // name come in no fixed order.
    for (const auto& entry : fs::recursive_directory_iterator(folder)) DefineContentsOf(entry.path());
    DefineLayers(folder + "/layers.yaml");
    DefineMaterials(folder + "/materials.yaml", "materials", "material");
    DefineMaterials(folder + "/terrain_materials.yaml", "terrainMaterials", "terrainMaterial");
}

void Library::DefineContentsOf(const fs::path& path) {
    // Fonts go by their file name without extension. Drawings aren't entered: GetFigure and
    // ExpectSprite look for the .svg itself.
    const std::string extension = path.extension();
    if (extension == ".ttf" || extension == ".otf") definitions_["font"][path.stem()].push_back(path);
    if (extension != ".yaml") return;
    for (const Heading& heading : ReadHeadings(path)) definitions_[heading.kind][heading.name].push_back(path);
}

void Library::DefineLayers(const std::string& path) {
    if (!fs::exists(path)) return;
    const Yaml& table = Read(path).at(0);
    const Yaml& numbers = table.At("layers");
    for (size_t i = 0; i < numbers.keys.size(); ++i) layers_[numbers.keys[i]] = numbers.items[i].Whole();
    for (const Yaml& name : table.At("sortingLayers").items) Define("sortingLayer", name);
}

void Library::DefineMaterials(const std::string& path, const char* list, const char* kind) {
    if (!fs::exists(path)) return;
    for (const Yaml& material : Read(path).at(0).At(list).items) Define(kind, material.At("name"));
}

void Library::Define(const std::string& kind, const Yaml& name) {
    definitions_[kind][name.Text()].push_back(*name.place.file);
}

const std::vector<Yaml>& Library::Read(const std::string& path) {
    auto known = files_.find(path);
    if (known != files_.end()) return known->second;
    // Noted before reading, so that a file with a fault in it is listed too.
    used.insert(path);
    // The right side runs first: if reading fails, no empty entry stays behind as if the file were
    // known. References into the map stay valid as it grows.
    return files_[path] = ReadDocuments(path);
}

const Yaml* Library::Find(const std::string& kind, const std::string& name) {
    auto found = definitions_[kind].find(name);
    // A written document wins: the twin is tried only when no file has a heading with this name.
    // Of several files with the same heading, only the first in the list is searched.
    if (found == definitions_[kind].end()) return kind == "template" ? FindSketchTwin(name) : nullptr;
    for (const Yaml& document : Read(found->second.front()))
        if (const Yaml* own = document.Find(kind); own && own->text == name) return &document;
    return nullptr;
}

// A template that says `sketch: true` has a twin in pencil, which no file holds. It is made when somebody asks for it.
const Yaml* Library::FindSketchTwin(const std::string& name) {
    if (!name.ends_with(kSketchSuffix)) return nullptr;
    const std::string inked = name.substr(0, name.size() - kSketchSuffix.size());
    // Find and this method call each other. "Saw_SKETCH_SKETCH" asks for "Saw_SKETCH", and that
    // for "Saw". A made twin has no `sketch` key, so there is no twin of a twin.
    const Yaml* original = Find("template", inked);
    const Yaml* wish = original ? original->Find("sketch") : nullptr;
    if (!wish || !wish->Flag()) return nullptr;
    if (!sketchTwins_.contains(name)) sketchTwins_[name] = MakeSketchTwin(name, inked, *original);
    return &sketchTwins_[name];
}

std::vector<const Yaml*> Library::AdditionsTo(const std::string& name) {
    // The set sorts the paths and holds a file once, even if it has several additions to this
    // name; otherwise they would be returned more than once.
    std::set<std::string> paths;
    if (auto found = definitions_["addTo"].find(name); found != definitions_["addTo"].end())
        paths.insert(found->second.begin(), found->second.end());
    std::vector<const Yaml*> additions;
    for (const std::string& path : paths)
        for (const Yaml& document : Read(path))
            if (const Yaml* target = document.Find("addTo"); target && target->text == name)
                additions.push_back(&document);
    return additions;
}

std::vector<std::string> Library::Names(const std::string& kind) const {
    std::vector<std::string> names;
    if (auto found = definitions_.find(kind); found != definitions_.end())
        for (const auto& [name, places] : found->second) names.push_back(name);
    return names;
}

int Library::Layer(const std::string& name, const Place& place) const {
    auto layer = layers_.find(name);
    if (layer != layers_.end()) return layer->second;
    std::vector<std::string> names;
    for (const auto& [each, number] : layers_) names.push_back(each);
    Fail(place, "layers.yaml has no layer '", name, "'", Suggest(name, names));
}

const Figure& Library::GetFigure(const std::string& name, const Place& place) {
    if (auto known = figures_.find(name); known != figures_.end()) return known->second;
    std::string path = folder + "/" + name + ".svg";
    if (!fs::exists(path)) Fail(place, "there is no drawing ", path);
    used.insert(path);
    pugi::xml_document drawing;
    std::set<std::string> others;
    LoadDrawing(folder, path, drawing, others);
    // Whatever LoadDrawing adds to `others` counts as used along with the drawing, even if
    // Figure::Read fails afterwards.
    used.merge(others);
    return figures_[name] = Figure::Read(drawing, path, name);
}

void Library::ExpectAsset(const std::string& kind, const std::string& name, const Place& place) {
    if (kind == "sprite") return ExpectSprite(name, place);
    if (kind == "material" && name.starts_with("Sprites-Default")) return; // always there
    const auto& known = definitions_[kind];
    if (auto found = known.find(name); found != known.end())
        used.insert(found->second[0]); // look again when it may have gone
    else
        Fail(place, "there is no ", kind, " '", name, "'", Suggest(name, Names(kind)));
}

// A sprite is a whole drawing or a part of one.
void Library::ExpectSprite(std::string name, const Place& place) {
    for (std::string_view variant : {"@sketch", "@close"})
        if (name.ends_with(variant)) name.erase(name.size() - variant.size());
    // A first part without an id means that the drawing is undivided, so its own name is a sprite.
    // A drawing with parts offers only those.
    if (fs::exists(folder + "/" + name + ".svg") && GetFigure(name, place).parts.front().id.empty()) return;
    // "hero/hero/arm" leaves "hero/hero". Without a slash rfind gives npos and the name stays
    // whole.
    const std::string file = name.substr(0, name.rfind('/'));
    if (!fs::exists(folder + "/" + file + ".svg"))
        Fail(place, "there is no drawing for the sprite '", name, "': it would be ", folder, "/", name,
             ".svg, or a part of ", folder, "/", file, ".svg");
    std::vector<std::string> sprites;
    for (const Figure::Part& part : GetFigure(file, place).parts) sprites.push_back(part.sprite);
    if (std::find(sprites.begin(), sprites.end(), name) == sprites.end())
        Fail(place, folder, "/", file, ".svg has no part for the sprite '", name, "'", Suggest(name, sprites));
}
