#include "library.h"

#include "engine/data/files.h"
#include "item_rows.h"

#include <filesystem>
#include <nlohmann/json.hpp>

namespace fs = std::filesystem;

namespace {
std::string_view Trim(std::string_view text, const char* marks) {
    text.remove_prefix(std::min(text.find_first_not_of(marks), text.size()));
    return text.substr(0, text.find_last_not_of(marks) + 1);
}
}

std::vector<Heading> ReadHeadings(const std::string& path) {
    std::vector<Heading> headings;
    std::istringstream file(ReadFile(path).value_or(""));
    bool isAtStart = true, isInBraces = false;
    std::string text;
    for (int line = 1; std::getline(file, text); ++line) {
        std::string_view words = text;
        if (words.starts_with("---")) {
            words.remove_prefix(3);
            isAtStart = true;
            isInBraces = false;
        }
        if (!isAtStart) continue;
        words = Trim(words.substr(0, words.find(" #")), " \r");
        isInBraces |= words.starts_with('{');
        if (isInBraces) words = Trim(words.substr(0, words.find_first_of(",}")), "{ ");
        if (words.empty() || words.starts_with('#')) continue;
        isAtStart = false;
        if (const size_t colon = words.find(':'); colon != words.npos)
            headings.push_back(
                {std::string(words.substr(0, colon)), std::string(Trim(words.substr(colon + 1), " '\"")), line});
    }
    if (std::ranges::count(headings, "items", &Heading::kind) == 0) return headings;
    headings.clear(); // a table of items must be read to know what it defines
    for (const Yaml& document : ReadDocuments(path))
        if (!document.keys.empty()) headings.push_back({document.keys[0], document.items[0].text, document.place.line});
    return headings;
}

Classes::Classes(Json description) : all_(std::move(description)) {
    for (const auto& [name, info] : all_["classes"].items()) byName_[name] = &info;
}

const Json& Classes::At(const std::string& name, const Place& place) const {
    if (auto found = byName_.find(name); found != byName_.end()) return *found->second;
    std::vector<std::string> names;
    for (const auto& [each, info] : all_["classes"].items()) names.push_back(each);
    Fail(place, "there is no component class '", name, "'", Suggest(name, names));
}

bool Classes::IsA(const std::string& name, const std::string& base) const {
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
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        const std::string extension = entry.path().extension();
        if (extension == ".ttf" || extension == ".otf")
            definitions_["font"][entry.path().stem()].push_back(entry.path());
        if (extension != ".yaml") continue;
        for (const Heading& heading : ReadHeadings(entry.path()))
            definitions_[heading.kind][heading.name].push_back(entry.path());
    }
    if (std::string path = folder + "/layers.yaml"; fs::exists(path)) {
        const Yaml& table = Read(path).at(0);
        const Yaml& list = table.At("layers");
        for (size_t i = 0; i < list.keys.size(); ++i) layers_[list.keys[i]] = list.items[i].Whole();
        for (const Yaml& name : table.At("sortingLayers").items) Define("sortingLayer", name);
    }
    for (const auto& [file, list, kind] : {std::array{"/materials.yaml", "materials", "material"},
                                           {"/terrain_materials.yaml", "terrainMaterials", "terrainMaterial"}})
        if (std::string path = folder + file; fs::exists(path))
            for (const Yaml& material : Read(path).at(0).At(list).items) Define(kind, material.At("name"));
}

void Library::Define(const std::string& kind, const Yaml& name) {
    definitions_[kind][name.Text()].push_back(*name.place.file);
}

const std::vector<Yaml>& Library::Read(const std::string& path) {
    auto known = files_.find(path);
    if (known != files_.end()) return known->second;
    used.insert(path);
    return files_[path] = ReadDocuments(path);
}

const Yaml* Library::Find(const std::string& kind, const std::string& name) {
    auto found = definitions_[kind].find(name);
    if (found == definitions_[kind].end()) return kind == "template" ? FindSketchTwin(name) : nullptr;
    for (const Yaml& document : Read(found->second.front()))
        if (const Yaml* own = document.Find(kind); own && own->text == name) return &document;
    return nullptr;
}

const Yaml* Library::FindSketchTwin(const std::string& name) {
    if (!name.ends_with(kSketchSuffix)) return nullptr;
    const std::string inked = name.substr(0, name.size() - kSketchSuffix.size());
    const Yaml* original = Find("template", inked);
    const Yaml* wish = original ? original->Find("sketch") : nullptr;
    if (!wish || !wish->Flag()) return nullptr;
    auto [twin, isNew] = sketchTwins_.try_emplace(name);
    if (isNew) {
        Json document = {{"template", name}, {"extends", inked}, {"components", {{"InPencil", nullptr}}}};
        if (const Yaml* old = original->Find("formerly")) document["formerly"] = old->Text() + kSketchSuffix;
        twin->second = Yaml::Parse(document.dump(), name).at(0);
        twin->second.MoveTo(wish->place);
    }
    return &twin->second;
}

std::vector<const Yaml*> Library::AdditionsTo(const std::string& name) {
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
    if (fs::exists(folder + "/" + name + ".svg") && GetFigure(name, place).parts.front().id.empty()) return;
    const std::string file = name.substr(0, name.rfind('/'));
    if (!fs::exists(folder + "/" + file + ".svg"))
        Fail(place, "there is no drawing for the sprite '", name, "': it would be ", folder, "/", name,
             ".svg, or a part of ", folder, "/", file, ".svg");
    std::vector<std::string> sprites;
    for (const Figure::Part& part : GetFigure(file, place).parts) sprites.push_back(part.sprite);
    if (std::find(sprites.begin(), sprites.end(), name) == sprites.end())
        Fail(place, folder, "/", file, ".svg has no part for the sprite '", name, "'", Suggest(name, sprites));
}
