#pragma once
#include "figure.h"
#include "yaml.h"

#include <filesystem>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <unordered_map>

// The game's component classes, as the game itself describes them.
class Classes {
public:
    explicit Classes(Json description);
    Classes(const Classes&) = delete;

    bool Has(const std::string& name) const { return byName_.contains(name); }
    const Json& At(const std::string& name, const Place& place) const; // faults when there is none
    bool IsA(const std::string& name, const std::string& base) const;
    const Json& Record(const std::string& name) const { return all_["records"].at(name); } // its fields
    int Member(const std::string& type, const Yaml& name) const; // the number of an enum's member
    const Json& Enum(const std::string& name) const { return all_["enums"].at(name); }
    const Json& All() const { return all_; }

private:
    const Json all_;
    std::unordered_map<std::string, const Json*> byName_;
};

inline const std::string kSketchSuffix = "_SKETCH";

// The first key of a document and its value: "template: Saw".
struct Heading {
    std::string kind, name;
    int line;
};
// Returns the headings of a YAML file without parsing it, which would take many times as long.
std::vector<Heading> ReadHeadings(const std::string& path);

// Everything in the content folder that files may refer to by name. Finding a name costs a glance at the files'
// headings; a file is read whole only when it is needed, and is then listed in `used`.
class Library {
public:
    Library(std::string folder, Json classes);

    const std::string folder;
    const Classes classes;
    std::set<std::string> used;

    const std::vector<Yaml>& Read(const std::string& path);
    // The document that begins with `kind: name`; null when there is none. For a template that says `sketch: true` it
    // also finds NAME_SKETCH, the twin in pencil.
    const Yaml* Find(const std::string& kind, const std::string& name);
    // The documents that begin with `addTo: name`, in the order of their files' paths.
    std::vector<const Yaml*> AdditionsTo(const std::string& name);
    std::vector<std::string> Names(const std::string& kind) const;
    int Layer(const std::string& name, const Place& place) const;         // its number
    const Figure& GetFigure(const std::string& name, const Place& place); // "hero/hero"
    // Faults when no picture, sound, ... of this name exists.
    void ExpectAsset(const std::string& kind, const std::string& name, const Place& place);

private:
    const Yaml* FindSketchTwin(const std::string& name);
    void ExpectSprite(std::string name, const Place& place);
    void DefineContentsOf(const std::filesystem::path& path);
    void DefineLayers(const std::string& path);
    void DefineMaterials(const std::string& path, const char* list, const char* kind);
    void Define(const std::string& kind, const Yaml& name);
    std::map<std::string, std::map<std::string, std::vector<std::string>>> definitions_; // files, by kind and name
    std::map<std::string, std::vector<Yaml>> files_;
    std::map<std::string, Yaml> sketchTwins_;
    std::map<std::string, Figure> figures_;
    std::map<std::string, int> layers_;
};
