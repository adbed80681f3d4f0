#include "library.h"

#include "engine/data/files.h"

#include <filesystem>

namespace fs = std::filesystem;

const Json& Classes::At(const std::string& name, const Place& place) const {
    const Json& classes = all_["classes"];
    auto found = classes.find(name);
    if (found != classes.end()) return *found;
    std::vector<std::string> names;
    for (const auto& [each, info] : classes.items()) names.push_back(each);
    Fail(place, "there is no component class '", name, "'", Suggest(name, names));
}

bool Classes::IsA(const std::string& name, const std::string& base) const {
    if (name == base || base == "Component") return true;
    const Json& bases = all_["classes"].at(name)["bases"];
    return std::find(bases.begin(), bases.end(), base) != bases.end();
}

Library::Library(std::string folder_, Json description) : folder(std::move(folder_)), classes(std::move(description)) {
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.path().extension() != ".yaml") continue;
        std::string text = ReadFile(entry.path()).value_or("");
        int line = 1;
        for (size_t from = 0; from < text.size(); ++line) {
            size_t to = std::min(text.find('\n', from), text.size());
            std::string_view words(text.data() + from, to - from);
            for (const char* kind : {"template", "scene", "room", "animator"}) {
                std::string start = std::string(kind) + ": ";
                if (!words.starts_with(start)) continue;
                std::string_view name = words.substr(start.size());
                name = name.substr(0, name.find(" #"));
                while (!name.empty() && std::strchr(" '\"\r", name.back())) name.remove_suffix(1);
                while (!name.empty() && std::strchr(" '\"", name.front())) name.remove_prefix(1);
                definitions_[kind][std::string(name)].push_back({entry.path(), line});
            }
            from = to + 1;
        }
    }
    if (std::string path = folder + "/layers.yaml"; fs::exists(path)) {
        const Yaml& list = Read(path).at(0).At("layers");
        for (size_t i = 0; i < list.keys.size(); ++i) layers[list.keys[i]] = list.items[i].Whole();
    }
}

const std::vector<Yaml>& Library::Read(const std::string& path) {
    auto known = files_.find(path);
    if (known != files_.end()) return known->second;
    used.insert(path);
    return files_[path] = Yaml::Read(path);
}

const Yaml* Library::Find(const std::string& kind, const std::string& name) {
    auto found = definitions_[kind].find(name);
    if (found == definitions_[kind].end()) return nullptr;
    const std::vector<Definition>& places = found->second;
    if (places.size() > 1)
        Fail({std::make_shared<const std::string>(places[1].path), places[1].line}, "there is another ", kind, " '",
             name, "' in ", places[0].path, ":", places[0].line, ": rename one of them");
    for (const Yaml& document : Read(places[0].path))
        if (const Yaml* own = document.Find(kind); own && own->text == name) return &document;
    return nullptr;
}

std::vector<std::string> Library::Names(const std::string& kind) const {
    std::vector<std::string> names;
    if (auto found = definitions_.find(kind); found != definitions_.end())
        for (const auto& [name, places] : found->second) names.push_back(name);
    return names;
}

const Figure& Library::GetFigure(const std::string& name, const Place& place) {
    if (auto known = figures_.find(name); known != figures_.end()) return known->second;
    std::string path = folder + "/" + name + ".svg";
    if (!fs::exists(path)) Fail(place, "there is no drawing ", path);
    used.insert(path);
    return figures_[name] = Figure::Read(path, name);
}

void Library::ExpectAsset(const std::string& kind, const std::string& name, const Place& place) {
    if (kind == "sprite") {
        // A sprite is a whole drawing or a part of one.
        if (fs::exists(folder + "/" + name + ".svg") && GetFigure(name, place).parts.size() == 1) return;
        std::string file = name.substr(0, name.rfind('/'));
        if (!fs::exists(folder + "/" + file + ".svg"))
            Fail(place, "there is no drawing for the sprite '", name, "': it would be ", folder, "/", name,
                 ".svg, or a part of ", folder, "/", file, ".svg");
        std::vector<std::string> sprites;
        for (const Figure::Part& part : GetFigure(file, place).parts) sprites.push_back(part.sprite);
        if (std::find(sprites.begin(), sprites.end(), name) == sprites.end())
            Fail(place, folder, "/", file, ".svg has no part for the sprite '", name, "'", Suggest(name, sprites));
    } else if (kind == "animator" && !Find(kind, name)) {
        Fail(place, "there is no animator '", name, "'", Suggest(name, Names(kind)));
    }
}
